// Fields with their labels, one below the other; when a run of them is full, the next one begins beside it.
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

void writeForm(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    const std::vector<GeneratedColumn>& columns = report.table.columns;
    const int between = wanted.acrossSpread.units, most = wanted.mostHeight.units;
    int x = wanted.leftMargin.units, bottom = 0;
    for (int row = 0; row < wanted.rowsPerDetail; ++row) {
        for (std::size_t first = 0, next = 0; first < columns.size(); first = next) {
            int labelWidth = 0, fieldWidth = 0;
            for (std::size_t i = first; i < columns.size(); ++i) {
                labelWidth = std::max(labelWidth, report.textFont.sizeOf(columns[i].label).width);
                fieldWidth = std::max(fieldWidth, report.widthOf(columns[i]));
            }
            int y = wanted.detailTop.units;
            for (next = first; next < columns.size() && (next == first || most < 1 || y < most); ++next) {
                const GeneratedColumn& column = columns[next];
                const int height = std::max(report.lineHeight, report.textFont.sizeOf(column.label).height);
                report.label(u"detail", column.label, {x, y, labelWidth, height}, wanted.text.alignment,
                             report.nameFor(column, u"_t", row));
                const Box box = {x + labelWidth + between / 2, y, report.widthOf(column), report.lineHeight};
                report.value(u"detail", next, box, row);
                y += wanted.downSpread.units + height;
            }
            bottom = std::max(bottom, y);
            x += labelWidth + fieldWidth + between;
        }
        x += wanted.leftMargin.units;
    }
    report.out(u"\r\ndetail(height=%d)", wanted.detailBottom.units + bottom);
}
