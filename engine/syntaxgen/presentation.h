// How a report that is yet to be written should look: a short text, read into settings.
//
//     style(type=group report=yes) orvex(units=1) group(2 newpage) title("Orders")
//     column(font.face="Arial" font.height=-9) text(font.face="Arial" font.height=-9 font.weight=700)
//
// Statements, keys and words may be written in any case. What is not said has a default; lengths are in the units of
// the new report.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/rich_text.h"

#include <string_view>
#include <vector>

enum class Style : std::uint8_t { tabular, form, label, graph, crosstab, group, nested, ole, richText };

struct GeneratedFont {
    Text face = u"Tahoma";
    double height = 13;  // in pixels, as FontDescription takes it
    int width = 0;
    int weight = 400, charset = 0, pitch = 2, family = 2;
    bool italic = false, underline = false, strikethrough = false;
};

struct GeneratedLook {  // of columns, and of the texts beside or above them
    GeneratedFont font;
    int color = 0, border = 0, backgroundMode = 1, backgroundColor = 0x20000000;
    int alignment = 2;                   // of the texts
    static constexpr int asColumn = -1;  // text(alignment=-1): each heading stands like its column
};

struct Length {
    int units = 0;
    bool isGiven = false;
};

struct Presentation {
    Style style = Style::tabular;
    Processing processing = Processing::form;
    DisplayUnits units = DisplayUnits::own;
    bool forCriteria = false;  // people type conditions into the columns
    bool readOnly = false, qualifiesNames = false;

    Length leftMargin, acrossSpread, downSpread, maxHeight;  // of a run of fields, before another one begins beside it
    Length headerTop, headerBottom, detailTop, detailBottom;
    int headers = 0;

    GeneratedLook column, text;
    struct Heights {  // of another report that the new one looks like: it has as much air
        int header = 0, detail = 0, summary = 0, column = 0, heading = 0;
    } least;
    bool autoSelect = true, autoHScroll = true, autoVScroll = false, focusRectangle = false;

    int color = 0x40000000;
    int timerInterval = 0, rowResize = 0, rowsPerDetail = 1;
    Text messageTitle;
    PrintSettings print;
    LabelSettings label;
    RichTextOptions richText;
    Text richTextFile;

    struct Crosstab {
        Text columns, rows, values, sourceNames;
        bool isOnly = false, isDynamic = false;
        int rowCount = 0, valueCount = 0, columnCount = 0;
        std::vector<Text> computations;  // the total of each value
    } crosstab;

    std::vector<int> groupColumns;
    bool newPage = false, resetsPageCount = false;
    Text title;

    struct HtmlTable {
        int border = 0, cellPadding = 1, cellSpacing = 1;
        bool generatesCss = false, noWrap = false;
    } htmlTable;
};

// What is given goes into the settings, also when a mistake follows; false for a mistake. The units of a report whose
// looks are taken, and its colour, may be there before.
struct SourceSettings {
    DisplayUnits units;
    int color;
};
bool vxGenParseDescription(Presentation& presentation, std::u16string_view description,
                           const SourceSettings* source = nullptr);
