// The definition that is being generated, and the functions that add parts to it. It is never used as a report, but
// only written as a text.
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/instance.h"
#include "engine/model/names.h"
#include "engine/model/shapes.h"
#include "engine/syntaxgen/columns.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"
#include "platform/draw/font.h"

#include <string>
#include <string_view>
#include <vector>

// Makes an attribute value from the text that the generated definition will contain for it. Does not compile the text.
Attr asWritten(std::u16string_view text);
Attr asWritten(int number);

// The measures of a font on the screen, in the units of the report.
class MeasuredFont {
public:
    MeasuredFont(const GeneratedFont& font, const Ruler& ruler);

    Size sizeOf(std::u16string_view text) const;  // of all its lines
    int heightOfLines(int lines) const { return ruler_.down(lines * prepared_->metrics().lineHeight()); }
    int widthOfLetters(int letters) const { return ruler_.across(letters * prepared_->metrics().averageWidth); }
    int points() const { return points_; }
    const Text& face() const { return prepared_->description().face; }

private:
    const Ruler& ruler_;
    FontHandle prepared_;
    int points_;
};

struct Box {
    int x, y, width, height;
};

struct ComputedField {
    std::u16string expression;
    int alignment = 0;
    Text format, name;
    const GeneratedLook* look = nullptr;  // null for the style of the columns
};

struct GeneratedReport {
    GeneratedReport(const Presentation& asWanted, GeneratedTable ofTable);

    const Presentation wanted;
    const Ruler ruler;
    const MeasuredFont columnFont, textFont;
    const int lineHeight;  // of a column, unless it has a height of its own
    GeneratedTable table;
    VX_INSTANCE definition;

    int widthOf(const GeneratedColumn& column, bool hasTotal = false) const;
    int heightOf(const GeneratedColumn& column) const { return column.height > 0 ? column.height : lineHeight; }
    Size boldSizeOf(const GeneratedColumn& column, std::u16string_view text) const;  // in the bold font of its totals
    int detailHeight() const;                                                        // if the columns are side by side
    // The name of the column in expressions.
    std::u16string nameOf(std::size_t index) const;
    int headingAlignment(const GeneratedColumn& column) const;
    // Returns a unique name for an object. If several rows are side by side, each row has objects of its own.
    Text nameFor(const GeneratedColumn& column, std::u16string_view ending, int rowAcross = 0);

    // header() adds the band if it is missing. addGroup() always adds a group.
    VX_BAND& header(int level);  // from 1
    VX_GROUP& addGroup(int headerHeight, int trailerHeight, const std::vector<std::u16string>& keys);

    template <class Object>
    Object& add(VX_BAND& band, const Box& box) {
        auto object = std::make_unique<Object>();
        Object& added = *object;
        place(band, std::move(object), box);
        return added;
    }
    // Adds the object for the column with this index.
    void value(VX_BAND& band, std::size_t index, const Box& box, int rowAcross = 0);
    void label(VX_BAND& band, std::u16string_view text, const Box& box, int alignment, const Text& name);
    void title(VX_BAND& band, std::u16string_view text, const Box& box);
    void field(VX_BAND& band, const Box& box, const ComputedField& field);

private:
    void place(VX_BAND& band, std::unique_ptr<VX_GOB> object, const Box& box);
    void column(VX_BAND& band, std::size_t index, const Box& box, int rowAcross);

    UniqueNames names_;
    int stops_ = 0;
};

int headingLines(const GeneratedReport& report);  // the number of lines in the tallest heading
// Returns the positions of the columns in the detail band if they are side by side. If the band shows several rows
// beside each other, these are the positions for the first row.
std::vector<Box> placesSideBySide(const GeneratedReport& report);
// Returns the size that the columns need if they are placed below each other.
Size sizeOfStack(const GeneratedReport& report);

// The parts that every definition has
void makeSettings(GeneratedReport& report);
void makeTable(GeneratedReport& report);
void makeHtmlTable(GeneratedReport& report);

// The bands and objects of each style
void makeTabular(GeneratedReport& report);  // columns side by side, with headings
void makeStack(GeneratedReport& report);    // columns below each other
void makeForm(GeneratedReport& report);     // columns below each other, with labels beside them
void makeGroups(GeneratedReport& report);   // columns side by side, with a group, totals, title and page numbers
void makeCrosstab(GeneratedReport& report);
void makeGraph(GeneratedReport& report);
void makeOle(GeneratedReport& report);
void makeRichText(GeneratedReport& report);
