#include "engine/layout/labels.h"

#include "engine/layout/objects.h"
#include "engine/model/units.h"

#include <algorithm>

void vxSetupLabelLayout(VX_INSTANCE& instance) {
    const LabelSettings& label = instance.label;
    instance.print.preview = true;
    for (VX_BAND* band : {&instance.header, &instance.footer, &instance.summary}) band->height = 0;
    for (const auto& header : instance.furtherHeaders) header->height = 0;
    for (const auto& group : instance.groups) group->header.height = group->trailer.height = 0;
    instance.rowsPerDetail = static_cast<int>(std::clamp<std::int64_t>(std::int64_t{label.columns} * label.rows, 1,
                                                                       std::numeric_limits<std::int16_t>::max()));
    instance.detail.height = (label.rowsSpacing + label.height) * label.rows;
    vxComputeReportWidth(instance);
    vxLayoutRows(instance);
}

Rect labelCell(const VX_INSTANCE& instance, int row) {
    const LabelSettings& label = instance.label;
    const int down = std::max(1, label.rows), across = std::max(1, label.columns);
    const int number = row % std::max(1, instance.rowsPerDetail);
    const int columnNumber = label.topDown ? number / down : number % across;
    const int rowNumber = label.topDown ? number % down : number / across;
    const int left = vxUnitsToPixelsX(instance, (label.width + label.columnsSpacing) * columnNumber);
    const int top = vxUnitsToPixelsY(instance, (label.height + label.rowsSpacing) * rowNumber);
    return {left, top, left + vxUnitsToPixelsX(instance, label.width), top + vxUnitsToPixelsY(instance, label.height)};
}
