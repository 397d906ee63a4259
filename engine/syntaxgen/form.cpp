// Places fields below each other, with labels beside them. Such a run of fields ends as soon as it reaches the greatest
// height that is allowed, and the next run begins on its right.
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// The widths of three areas in a run of fields below each other: the labels on the left of the fields, the fields, and
// the labels on their right. Each area is as wide as the widest label or field from column `first` on.
struct RunWidths {
    RunWidths(const GeneratedReport& report, std::size_t first) {
        const std::vector<GeneratedColumn>& columns = report.table.columns;
        for (std::size_t i = first; i < columns.size(); ++i) {
            int& label = columns[i].hasLabelAfter ? labelBehind : labelBefore;
            label = std::max(label, report.textFont.sizeOf(columns[i].label).width);
            field = std::max(field, report.widthOf(columns[i]));
        }
    }
    int labelBefore = 0, field = 0, labelBehind = 0;
};

// Adds a field and its label below the previous ones. `left` is the left edge of all these fields with their labels.
// Returns the height that the new ones need.
int addField(GeneratedReport& report, std::size_t index, int left, int y, const RunWidths& widths, int row) {
    const GeneratedColumn& column = report.table.columns[index];
    const int between = report.wanted.acrossSpread.units / 2, height = report.heightOf(column);
    const int fieldLeft = left + widths.labelBefore + between;
    const int lineHeight = std::max(height, report.textFont.sizeOf(column.label).height);
    const Box label = column.hasLabelAfter ? Box{fieldLeft + widths.field + between, y, widths.labelBehind, lineHeight}
                                           : Box{left, y, widths.labelBefore, lineHeight};
    const int alignment = column.hasLabelAfter ? 0 : report.wanted.text.alignment;
    report.label(report.definition.detail, column.label, label, alignment, report.nameFor(column, u"_t", row));
    report.value(report.definition.detail, index, {fieldLeft, y, report.widthOf(column), height}, row);
    return lineHeight;
}

}  // namespace

void makeForm(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    const std::size_t columns = report.table.columns.size();
    const int most = wanted.maxHeight.units;
    int x = wanted.leftMargin.units, bottom = 0;
    for (int row = 0; row < wanted.rowsPerDetail; ++row) {
        for (std::size_t first = 0, next = 0; first < columns; first = next) {
            const RunWidths widths(report, first);
            int y = wanted.detailTop.units;
            for (next = first; next < columns && (next == first || most < 1 || y < most); ++next)
                y += wanted.downSpread.units + addField(report, next, x, y, widths, row);
            bottom = std::max(bottom, y);
            x += widths.labelBefore + widths.field + widths.labelBehind + wanted.acrossSpread.units;
        }
        x += wanted.leftMargin.units;
    }
    report.definition.detail.height = wanted.detailBottom.units + bottom;
}
