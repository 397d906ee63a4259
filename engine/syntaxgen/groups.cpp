// A report with a title, a group, totals of its numbers, the date and page numbers.
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

class GroupedReport {
public:
    explicit GroupedReport(GeneratedReport& report)
        : report_(report),
          wanted_(report.wanted),
          line_(report.textFont.heightOfLines(1)),
          titleLines_(wanted_.title.empty() ? 1
                                            : 2 + static_cast<int>(std::ranges::count(wanted_.title.view(), u'\n'))) {}

    void write() {
        writeBands();
        writePageNumber();
        int x = wanted_.leftMargin.units;
        for (std::size_t i = 0; i < report_.table.columns.size(); ++i)
            x += writeColumn(i, x) + wanted_.acrossSpread.units;
        writeRule(titleLines_ * line_ + report_.ruler.down(1), x);
        writeRule(headerHeight_ - report_.ruler.down(ruleHeight + 1), x);
        writeTitle();
    }

private:
    bool isKey(std::size_t index) const {
        return std::ranges::find(wanted_.groupColumns, static_cast<int>(index) + 1) != wanted_.groupColumns.end();
    }
    bool hasTotal(std::size_t index) const {
        const GeneratedColumn& column = report_.table.columns[index];
        return !isKey(index) && column.isNumeric() && !column.isIdentifier;
    }

    void writeBands() {
        bool hasTotals = false;
        for (std::size_t i = 0; i < report_.table.columns.size(); ++i) hasTotals |= hasTotal(i);
        SyntaxText& out = report_.out;
        const int headerMargins = wanted_.headerTop.units + wanted_.headerBottom.units;
        headerHeight_ =
            (titleLines_ + headingLines(report_)) * line_ + report_.ruler.down(2 * ruleHeight) + headerMargins;
        const int detailHeight = report_.detailHeight();
        const int lineHeight = detailHeight - wanted_.detailTop.units - wanted_.detailBottom.units;
        if (hasTotals) out(u"\r\nsummary(height=%d)", detailHeight);
        out(u"\r\nfooter(height=%d)\r\nheader(height=%d)", line_, headerHeight_);
        out(u"\r\ngroup(level=1 header.height=%d trailer.height=%d newpage=%s resetpagecount=%s by=(",
            headerMargins + lineHeight, hasTotals ? detailHeight : 0, yesNo(wanted_.newPage),
            yesNo(wanted_.resetsPageCount));
        for (const int number : wanted_.groupColumns)
            out(u" \"%s\"", report_.nameOf(static_cast<std::size_t>(number) - 1));
        out(u"))\r\ndetail(height=%d)", detailHeight);
    }

    // Answers how much room the column takes.
    int writeColumn(std::size_t index, int x) {
        const GeneratedColumn& column = report_.table.columns[index];
        const Size heading = report_.textFont.sizeOf(column.heading);
        const Box box = {x, wanted_.detailTop.units, std::max(report_.widthOf(column), heading.width),
                         report_.heightOf(column)};
        report_.value(isKey(index) ? u"header.1" : u"detail", index, box);
        if (hasTotal(index)) {
            const std::u16string name = report_.nameOf(index);
            report_.field(u"trailer.1", box, {u"sum(" + name + u" for group 1)", 1, column.format});
            report_.field(u"summary", box, {u"sum(" + name + u" for all)", 1, column.format});
        }
        const int top = titleLines_ * line_ + report_.ruler.down(ruleHeight + 1) + wanted_.headerTop.units;
        report_.label(u"header", column.heading, {x, top, box.width, heading.height}, report_.headingAlignment(column),
                      report_.nameFor(column, u"_t"));
        return box.width;
    }

    void writePageNumber() {
        const std::u16string begin(vxMessageText(MessageName::page)), middle(vxMessageText(MessageName::of));
        const Size size = report_.columnFont.sizeOf(begin + u" 99999 " + middle + u" 99999");
        const Box box = {report_.ruler.across(1), report_.ruler.down(1), size.width, size.height};
        report_.field(u"footer", box, {u"'" + begin + u" ' + page() + ' " + middle + u" ' + pagecount()"});
    }

    void writeRule(int y, int width) {
        report_.out(
            u"\r\nrectangle(band=header x=\"0\" y=\"%d\" height=\"%d\" width=\"%d\" brush.hatch=\"6\" "
            u"brush.color=\"0\" "
            u"pen.style=\"5\" pen.width=\"10\" pen.color=\"553648127\" background.mode=\"1\" "
            u"background.color=\"553648127\")",
            y, report_.ruler.down(ruleHeight), width);
    }

    void writeTitle() {
        const int left = 0;
        if (!wanted_.title.empty()) {
            const Size size = report_.columnFont.sizeOf(wanted_.title);
            report_.title(u"header", wanted_.title, {left, report_.ruler.down(1), 2 * size.width, size.height});
        }
        const Size date = report_.columnFont.sizeOf(u"January 16, 1992         ");
        const int y = (titleLines_ - 1) * line_ + report_.ruler.down(1);
        report_.field(u"header", {left, y, date.width, date.height}, {u"today()", 0, u"[shortdate]"});
    }

    static constexpr int ruleHeight = 4;  // pixels

    GeneratedReport& report_;
    const Presentation& wanted_;
    const int line_, titleLines_;
    int headerHeight_ = 0;
};

}  // namespace

void writeGroups(GeneratedReport& report) { GroupedReport(report).write(); }
