// The style of a report that is to be generated: a short text, which is read into settings.
//
//     style(type=group report=yes) orvex(units=1) group(2 newpage) title("Orders")
//     column(font.face="Arial" font.height=-9) text(font.face="Arial" font.height=-9 font.weight=700)
//
// Upper and lower case are the same in statements, keys and words. Settings that are missing have defaults. Lengths are
// in the units of the new report, but a negative font height is in points.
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
    int alignment = 2;  // of the texts
    // text(alignment=-1) puts the headings of numeric columns on the right, and others on the left. Forms and crosstabs
    // don't support it.
    static constexpr int asColumn = -1;
};

struct Length {
    int units = 0;
    bool isGiven = false;
};

struct Presentation {
    Style style = Style::tabular;
    Processing processing = Processing::form;
    DisplayUnits units = DisplayUnits::own;
    bool forCriteria = false;  // the user types conditions into the columns
    bool readOnly = false, qualifiesNames = false;

    // In a form, fields are placed below each other until they reach maxHeight. Then the next column of fields begins
    // on their right.
    Length leftMargin, acrossSpread, downSpread, maxHeight;
    Length headerTop, headerBottom, detailTop, detailBottom;
    int headers = 0;

    GeneratedLook column, text;
    struct Heights {  // smallest heights, taken from another report whose style is used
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
        std::vector<Text> computations;  // the function for the total of each value
    } crosstab;

    std::vector<int> groupColumns;
    bool newPage = false, resetsPageCount = false;
    Text title;

    struct HtmlTable {
        int border = 0, cellPadding = 1, cellSpacing = 1;
        bool generatesCss = false, noWrap = false;
    } htmlTable;
};

// Reads the description of a style into `presentation`. Returns false if the description has a mistake; the settings of
// the statements before the mistake are kept. If the new report takes its style from an existing report, `source` has
// the units and the color of that report.
struct SourceSettings {
    DisplayUnits units;
    int color;
};
bool vxGenParseDescription(Presentation& presentation, std::u16string_view description,
                           const SourceSettings* source = nullptr);
