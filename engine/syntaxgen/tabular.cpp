// Places columns side by side under their headings, or below each other without headings.
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// A text without a line feed, even an empty one, counts as one line; "a\nb" counts as two.
constexpr int lineCount(std::u16string_view text) { return static_cast<int>(std::ranges::count(text, u'\n')) + 1; }

}  // namespace

// Returns at least 1, so the heading band keeps room for a line even if there are no columns.
int headingLines(const GeneratedReport& report) {
    int lines = 1;
    for (const GeneratedColumn& column : report.table.columns) lines = std::max(lines, lineCount(column.heading));
    return lines;
}

// Returns one box for each column, in the same order, so that callers can use the column's index
// for both. The boxes are those of the values in the detail band; headings take their x and least
// width from them.
std::vector<Box> placesSideBySide(const GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    const bool isGrid = wanted.processing == Processing::grid || wanted.processing == Processing::crosstab;
    std::vector<Box> places;
    int x = wanted.leftMargin.units;
    for (const GeneratedColumn& column : report.table.columns) {
        const int own = report.widthOf(column, !column.total.empty());
        int heading = report.textFont.sizeOf(column.heading).width;
        // If there is only one column with row keys, it must be wide enough for the name of the grand total, which is
        // below it, and for the name of the value, which is above it.
        if (places.empty() && wanted.style == Style::crosstab && wanted.crosstab.rowCount == 1) {
            heading = std::max(heading, report.boldSizeOf(column, u"Grand Total").width);
            if (!column.above.empty()) heading = std::max(heading, report.textFont.sizeOf(column.above[0].text).width);
        }
        // Only in a grid or crosstab does the value grow to the width of its heading, but the next
        // column makes room for the wider of the two in any case. With x = 5, a value 50 wide, a
        // heading 80 wide and a spread of 10, the box is 50 wide, or 80 in a grid, and the next
        // column starts at 95.
        places.push_back({x, wanted.detailTop.units, isGrid ? std::max(own, heading) : own, report.heightOf(column)});
        x += wanted.acrossSpread.units + std::max(own, heading);
    }
    return places;
}

namespace {

// Sets the heights of the header bands and the detail band. Bands are numbered from 1, there is at
// least one, and the last holds the column headings. Those above have room for a single line of
// text.
void makeBands(GeneratedReport& report) {
    const int margins = report.wanted.headerTop.units + report.wanted.headerBottom.units;
    const int headers = std::max(1, report.wanted.headers);
    for (int level = 1; level <= headers; ++level) {
        const bool hasHeadings = level == headers;
        const int lines = report.textFont.heightOfLines(hasHeadings ? headingLines(report) : 1);
        const int texts = std::max(lines, hasHeadings ? report.wanted.least.heading : 0);
        // The margins are added to the texts, but not to the smallest height: texts of 16 with
        // margins of 2 and 2 need 20, and a least height of 30 gives 30.
        report.header(level).height = std::max(report.wanted.least.header, texts + margins);
    }
    report.definition.detail.height = std::max(report.wanted.least.detail, report.detailHeight());
}

// Adds the heading of a column, and the texts above it, which can cover several columns. Returns the right edge of the
// heading.
int addHeadings(GeneratedReport& report, std::size_t index, const std::vector<Box>& places, int shift, int row) {
    const Presentation& wanted = report.wanted;
    const GeneratedColumn& column = report.table.columns[index];
    const int headings = std::max(1, wanted.headers);  // the number of the header band in which the column headings are
    const auto add = [&](int level, std::u16string_view text, int minWidth, int aligned) {
        const Size size = report.textFont.sizeOf(text);
        // A text wider than the space asked for widens its box, so the right edge can lie beyond
        // that of the column.
        const Box box = {places[index].x + shift, wanted.headerTop.units, std::max(minWidth, size.width),
                         std::max(size.height, level == headings ? wanted.least.heading : 0)};
        report.label(report.header(level), text, box, aligned, report.nameFor(column, u"_t", row));
        return box.x + box.width;
    };
    for (std::size_t level = 0; level < column.above.size(); ++level) {
        const GeneratedColumn::Above& above = column.above[level];
        if (above.text.empty()) continue;
        // The last column covered, where `above.columns` includes this one. It is limited to the
        // columns that exist: at index 2 of 4 columns, a text over 3 columns ends at index 3.
        const Box& last = places[std::min(places.size(), index + static_cast<std::size_t>(above.columns)) - 1];
        add(static_cast<int>(level) + 1, above.text, last.x + last.width - places[index].x, 0);
    }
    // Only this edge is returned; texts above the heading don't affect where the next row begins.
    return add(headings, column.heading, places[index].width, report.headingAlignment(column));
}

}  // namespace

// Places `rowsPerDetail` copies of all columns beside each other in one detail band, each with its
// own headings. `shift` is the distance by which a copy is moved to the right.
void makeTabular(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    makeBands(report);
    const std::vector<Box> places = placesSideBySide(report);
    int shift = 0;
    for (int row = 0; row < wanted.rowsPerDetail; ++row) {
        int end = shift;
        for (std::size_t i = 0; i < places.size(); ++i) {
            Box box = places[i];
            box.x += shift;
            report.value(report.definition.detail, i, box, row);
            // Each column overwrites `end`, so the last one decides. If its heading ends at 300
            // and the spread is 10, the next copy is shifted by 310. Its first column starts
            // further right by the left margin, which is already part of `places`.
            end = addHeadings(report, i, places, shift, row) + wanted.acrossSpread.units;
        }
        shift = end;
    }
}

// The spread is added after the last column too: a top of 4, a spread of 2 and two columns of
// height 16 give 4 + 18 + 18 = 40. Without columns, the width is 0 and the height is the top
// margin.
Size sizeOfStack(const GeneratedReport& report) {
    Size size = {0, report.wanted.detailTop.units};
    for (const GeneratedColumn& column : report.table.columns) {
        size.width = std::max(size.width, report.wanted.leftMargin.units + report.widthOf(column));
        size.height += report.wanted.downSpread.units + report.heightOf(column);
    }
    return size;
}

// Steps down exactly as sizeOfStack() does, which then gives the height of the band. If one of
// them changes, the other must follow, or the band no longer fits its values.
void makeStack(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    int y = wanted.detailTop.units;
    for (std::size_t i = 0; i < report.table.columns.size(); ++i) {
        const GeneratedColumn& column = report.table.columns[i];
        const int height = report.heightOf(column);
        report.value(report.definition.detail, i, {wanted.leftMargin.units, y, report.widthOf(column), height});
        y += wanted.downSpread.units + height;
    }
    report.definition.detail.height = sizeOfStack(report).height;
}
