// Makes a report with a title, a group, totals of its numbers, the date and page numbers.
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// Creates the bands with their heights first and then fills them. make() must keep this order:
// addColumn() needs the group that makeBands() adds, and the rules need both the height of the
// header and the final width. The object refers to parts of the report, which must outlive it.
class GroupedReport {
public:
    // `titleLines_` counts the lines above the first rule: those of the title and one for the
    // date. Without a title it is 1, and a title with one line feed gives 3.
    explicit GroupedReport(GeneratedReport& report)
        : report_(report),
          wanted_(report.wanted),
          definition_(report.definition),
          line_(std::max(report.textFont.heightOfLines(1), report.columnFont.heightOfLines(1))),
          titleLines_(wanted_.title.empty() ? 1
                                            : 2 + static_cast<int>(std::ranges::count(wanted_.title.view(), u'\n'))) {}

    void make() {
        makeBands();
        addPageNumber();
        // After the loop, `x` is the right edge of the last column plus one gap. Both rules extend
        // from the left edge of the band to this position.
        int x = wanted_.leftMargin.units;
        for (std::size_t i = 0; i < report_.table.columns.size(); ++i)
            x += addColumn(i, x) + wanted_.acrossSpread.units;
        addRule(titleLines_ * line_ + report_.ruler.down(1), x);
        addRule(definition_.header.height - report_.ruler.down(ruleHeight + 1), x);
        addTitle();
    }

private:
    // The numbers in groupColumns count from 1, but the index counts from 0.
    bool isKey(std::size_t index) const {
        return std::ranges::find(wanted_.groupColumns, static_cast<int>(index) + 1) != wanted_.groupColumns.end();
    }
    bool hasTotal(std::size_t index) const {
        const GeneratedColumn& column = report_.table.columns[index];
        return !isKey(index) && column.isNumeric() && !column.isIdentifier;
    }

    void makeBands() {
        bool hasTotals = false;
        for (std::size_t i = 0; i < report_.table.columns.size(); ++i) hasTotals |= hasTotal(i);
        const int headerMargins = wanted_.headerTop.units + wanted_.headerBottom.units;
        const int detailHeight = report_.detailHeight();
        // The height of a row without the margins of the detail band, because the header of the
        // group has margins of its own.
        const int lineHeight = detailHeight - wanted_.detailTop.units - wanted_.detailBottom.units;
        definition_.header.height =
            (titleLines_ + headingLines(report_)) * line_ + report_.ruler.down(2 * ruleHeight) + headerMargins;
        definition_.detail.height = detailHeight;
        definition_.footer.height = line_ + report_.ruler.down(1);
        // Without totals, the summary keeps its default height and the trailer of the group gets
        // 0, since addColumn() puts nothing into them.
        if (hasTotals) definition_.summary.height = detailHeight;

        std::vector<std::u16string> keys;
        for (const int number : wanted_.groupColumns)
            keys.push_back(report_.nameOf(static_cast<std::size_t>(number) - 1));
        // addColumn() places keys at detailTop in the header of the group as well, so the margins
        // there must not be smaller than that.
        const int keyMargins = std::max(headerMargins, wanted_.detailTop.units);
        VX_GROUP& group = report_.addGroup(keyMargins + lineHeight, hasTotals ? detailHeight : 0, keys);
        group.newPage = wanted_.newPage;
        group.resetPageCount = wanted_.resetsPageCount;
    }

    // Adds a column, and returns its width.
    int addColumn(std::size_t index, int x) {
        const GeneratedColumn& column = report_.table.columns[index];
        const Size heading = report_.textFont.sizeOf(column.heading);
        // The value, its totals and its heading share this width, so they line up. It fits the
        // widest of them.
        const Box box = {x, wanted_.detailTop.units, std::max(report_.widthOf(column, hasTotal(index)), heading.width),
                         report_.heightOf(column)};
        VX_GROUP& group = *definition_.groups.front();
        report_.value(isKey(index) ? group.header : definition_.detail, index, box);
        if (hasTotal(index)) {
            const std::u16string name = report_.nameOf(index);
            // There is only one group, so its number is 1. The box fits into the trailer and the
            // summary, because both are as high as the detail band.
            report_.field(group.trailer, box, {u"sum(" + name + u" for group 1)", 1, column.format});
            report_.field(definition_.summary, box, {u"sum(" + name + u" for all)", 1, column.format});
        }
        // The first rule begins one pixel below the title lines and is ruleHeight pixels high, so
        // the headings start after both.
        const int top = titleLines_ * line_ + report_.ruler.down(ruleHeight + 1) + wanted_.headerTop.units;
        report_.label(definition_.header, column.heading, {x, top, box.width, heading.height},
                      report_.headingAlignment(column), report_.nameFor(column, u"_t"));
        return box.width;
    }

    void addPageNumber() {
        const std::u16string begin(messageTemplate(MessageName::page)), middle(messageTemplate(MessageName::of));
        // Leaves space for page numbers of five digits.
        const Size size = report_.columnFont.sizeOf(begin + u" 99999 " + middle + u" 99999");
        const Box box = {report_.ruler.across(1), report_.ruler.down(1), size.width, size.height};
        // With the messages "Page" and "of", the expression is 'Page ' + page() + ' of ' +
        // pagecount().
        report_.field(definition_.footer, box, {u"'" + begin + u" ' + page() + ' " + middle + u" ' + pagecount()"});
    }

    void addRule(int y, int width) {
        constexpr int noColor = 0x20FFFFFF, noPen = 5, solid = 6;
        // These are references into the rectangle that add() has already put into the header, so
        // the assignments change that object.
        auto& [pen, brush, background] =
            report_.add<VX_GOB_RECTANGLE>(definition_.header, {0, y, width, report_.ruler.down(ruleHeight)}).shape;
        pen = {asWritten(noPen), asWritten(10), asWritten(noColor)};
        brush = {asWritten(solid), asWritten(0)};
        background = {asWritten(1), asWritten(noColor)};
    }

    void addTitle() {
        const int left = 0;
        if (!wanted_.title.empty()) {
            // Measured in the normal font, although title() shows the text in bold. The doubled
            // width leaves space for the wider letters.
            const Size size = report_.columnFont.sizeOf(wanted_.title);
            report_.title(definition_.header, wanted_.title,
                          {left, report_.ruler.down(1), 2 * size.width, size.height});
        }
        const Size date = report_.columnFont.sizeOf(u"January 16, 1992         ");
        // The date is in the last of the title lines. Below a title of one line, this is the
        // second line.
        const int y = (titleLines_ - 1) * line_ + report_.ruler.down(1);
        report_.field(definition_.header, {left, y, date.width, date.height}, {u"today()", 0, u"[shortdate]"});
    }

    static constexpr int ruleHeight = 4;  // pixels

    GeneratedReport& report_;
    const Presentation& wanted_;
    VX_INSTANCE& definition_;
    const int line_, titleLines_;
};

}  // namespace

void makeGroups(GeneratedReport& report) { GroupedReport(report).make(); }
