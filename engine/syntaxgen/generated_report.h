// A definition in the making: its text, and what all writers of its parts share.
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "engine/syntaxgen/columns.h"
#include "engine/syntaxgen/presentation.h"
#include "engine/syntaxgen/ruler.h"
#include "platform/draw/font.h"

#include <string>
#include <string_view>
#include <vector>

// "%d" takes a number, "%s" a text that stands between quotes, "%n" a name. Whatever comes from outside is escaped
// here: it cannot end the quotes around it.
class SyntaxText {
public:
    template <class... Values>
    void operator()(std::u16string_view form, const Values&... values) {
        fill(form, {MessageValue(values)...});
    }
    std::u16string text;

private:
    void fill(std::u16string_view form, std::initializer_list<MessageValue> values);
};

inline const char16_t* yesNo(bool flag) { return flag ? u"yes" : u"no"; }

// A font as it is on the screen. Sizes are in the units of the report.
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

// A value that the report computes
struct Field {
    std::u16string expression;
    int alignment = 0;
    Text format, name;
    const GeneratedLook* look = nullptr;  // another one than that of the columns
};

struct GeneratedReport {
    GeneratedReport(const Presentation& asWanted, GeneratedTable ofTable, VX_INSTANCE* like);

    const Presentation wanted;
    const Ruler ruler;
    VX_INSTANCE* const model;  // whose looks it takes, or none
    const MeasuredFont columnFont, textFont;
    const int lineHeight;  // of a column, unless it has a height of its own
    GeneratedTable table;
    SyntaxText out;

    int widthOf(const GeneratedColumn& column) const;
    int heightOf(const GeneratedColumn& column) const { return column.height > 0 ? column.height : lineHeight; }
    Size boldSizeOf(const GeneratedColumn& column, std::u16string_view text) const;  // in the font of its totals
    int detailHeight() const;                                                        // with one line of columns
    std::u16string nameOf(std::size_t index) const;                                  // as expressions call the column
    int headingAlignment(const GeneratedColumn& column) const;
    // A name that nobody has. With several rows side by side each has its objects.
    Text nameFor(const GeneratedColumn& column, std::u16string_view ending, int rowAcross = 0);

    // Objects
    void value(std::u16string_view band, std::size_t index, const Box& box, int rowAcross = 0);  // of a column
    void label(std::u16string_view band, std::u16string_view text, const Box& box, int alignment, const Text& name);
    void title(std::u16string_view band, std::u16string_view text, const Box& box);
    void field(std::u16string_view band, const Box& box, const Field& field);

private:
    void column(std::u16string_view band, std::size_t index, const Box& box, int rowAcross);
    void look(const GeneratedLook& look, const MeasuredFont& font, int weight);

    UniqueNames names_;
    int stops_ = 0;
};

int headingLines(const GeneratedReport& report);                   // of the highest heading
std::vector<Box> placesSideBySide(const GeneratedReport& report);  // of the columns in the detail, for one row
Size sizeOfStack(const GeneratedReport& report);                   // of the columns below each other

// The parts of the text
void writeHead(GeneratedReport& report);
void writeTable(GeneratedReport& report);
void writeHtmlTable(GeneratedReport& report);

// The bands and objects of each style
void writeTabular(GeneratedReport& report);  // side by side, with headings
void writeStack(GeneratedReport& report);    // below each other
void writeForm(GeneratedReport& report);     // the same, with labels, in runs
void writeGroups(GeneratedReport& report);   // side by side, with a group, totals, title and page numbers
void writeCrosstab(GeneratedReport& report);
void writeGraph(GeneratedReport& report);
void writeOle(GeneratedReport& report);
void writeRichText(GeneratedReport& report);
