// Columns side by side under their headings, and columns below each other without any.
#include "engine/syntaxgen/generated_report.h"

#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr int lineCount(std::u16string_view text) { return static_cast<int>(std::ranges::count(text, u'\n')) + 1; }

}  // namespace

int headingLines(const GeneratedReport& report) {
    int lines = 1;
    for (const GeneratedColumn& column : report.table.columns) lines = std::max(lines, lineCount(column.heading));
    return lines;
}

std::vector<Box> placesSideBySide(const GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    const bool isGrid = wanted.processing == Processing::grid || wanted.processing == Processing::crosstab;
    std::vector<Box> places;
    int x = wanted.leftMargin.units;
    for (const GeneratedColumn& column : report.table.columns) {
        const int own = report.widthOf(column), heading = report.textFont.sizeOf(column.heading).width;
        places.push_back({x, wanted.detailTop.units, isGrid ? std::max(own, heading) : own, report.lineHeight});
        x += wanted.acrossSpread.units + std::max(own, heading);
    }
    return places;
}

void writeTabular(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    const int headerMargins = wanted.headerTop.units + wanted.headerBottom.units;
    const int headingHeight = report.textFont.heightOfLines(headingLines(report));
    if (wanted.headers < 2) report.out(u"\r\nheader(height=%d)", headingHeight + headerMargins);
    for (int level = 1; wanted.headers >= 2 && level <= wanted.headers; ++level)
        report.out(u"\r\nheader[%d](height=%d)", level, report.textFont.heightOfLines(1) + headerMargins);
    report.out(u"\r\ndetail(height=%d)", wanted.detailTop.units + report.lineHeight + wanted.detailBottom.units);

    std::u16string header = u"header";
    if (wanted.headers >= 2) {
        header += u'[';
        appendNumber(header, wanted.headers);
        header += u']';
    }
    const std::vector<Box> places = placesSideBySide(report);
    int shift = 0;
    for (int row = 0; row < wanted.rowsPerDetail; ++row) {
        int end = 0;
        for (std::size_t i = 0; i < places.size(); ++i) {
            const GeneratedColumn& column = report.table.columns[i];
            Box box = places[i];
            box.x += shift;
            if (column.isComputed())
                report.field(u"detail", box,
                             {std::u16string(column.expression.view()), int{column.isNumeric()}, column.format,
                              report.nameFor(column, u"", row), column.looksAs});
            else
                report.column(u"detail", i, box, row);
            const Size heading = report.textFont.sizeOf(column.heading);
            const int headingWidth = std::max(box.width, heading.width);
            report.label(header, column.heading, {box.x, wanted.headerTop.units, headingWidth, heading.height},
                         report.nameFor(column, u"_t", row));
            end = box.x + headingWidth + wanted.acrossSpread.units;
        }
        shift = end;
    }
}

Size sizeOfStack(const GeneratedReport& report) {
    Size size = {0, report.wanted.detailTop.units};
    for (const GeneratedColumn& column : report.table.columns) {
        size.width = std::max(size.width, report.wanted.leftMargin.units + report.widthOf(column));
        size.height += report.wanted.downSpread.units + report.lineHeight;
    }
    return size;
}

void writeStack(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    int y = wanted.detailTop.units;
    for (std::size_t i = 0; i < report.table.columns.size(); ++i) {
        const int width = report.widthOf(report.table.columns[i]);
        report.column(u"detail", i, {wanted.leftMargin.units, y, width, report.lineHeight});
        y += wanted.downSpread.units + report.lineHeight;
    }
    report.out(u"\r\ndetail(height=%d)", sizeOfStack(report).height);
}
