#include "engine/layout/labels.h"

#include "engine/layout/objects.h"
#include "engine/model/units.h"

#include <algorithm>
#include <vector>

namespace {

// Returns the objects of the rows if all of them are hidden, otherwise none. Objects that are only there for
// expressions do not count, nor do those that were hidden together with their column.
std::vector<VX_GOB*> objectsIfAllAreHidden(VX_INSTANCE& instance) {
    std::vector<VX_GOB*> hidden;
    for (const auto& object : instance.detail.objects) {
        if (object->isHiddenWithColumn || isForComputing(instance, *object)) continue;
        if (!isHidden(instance, *object)) return {};
        hidden.push_back(object.get());
    }
    return hidden;
}

// If all objects of the rows are hidden, showDesignedObjects() shows them when the report is loaded again. But it does
// nothing if one of them is hidden by an expression. So if all of them are hidden now, this function gives the first
// one an expression that hides it. Then all of them stay hidden after the report has been stored and loaded.
void hideAsOwn(VX_INSTANCE& instance) {
    const std::vector<VX_GOB*> hidden = objectsIfAllAreHidden(instance);
    if (hidden.empty()) return;
    Attr visible = Attr::make(*hidden.front()->visible);
    visible->source = u"0\t0";
    hidden.front()->visible = visible;
}

}  // namespace

void showDesignedObjects(VX_INSTANCE& instance) {
    for (VX_GOB* object : objectsIfAllAreHidden(instance)) object->visible = {};
}

void vxSetupLabelLayout(VX_INSTANCE& instance) {
    LabelSettings& label = instance.label;
    for (int* number : {&label.width, &label.height, &label.columns, &label.rows, &label.columnsSpacing,
                        &label.rowsSpacing}) {  // with larger numbers, the size of a sheet would overflow
        constexpr int most = std::numeric_limits<std::int16_t>::max();
        *number = std::clamp(*number, -most, most);
    }
    instance.print.preview = true;
    hideAsOwn(instance);
    for (VX_BAND* band : {&instance.header, &instance.footer, &instance.summary}) band->height = 0;
    for (const auto& header : instance.furtherHeaders) header->height = 0;
    for (const auto& group : instance.groups) group->header.height = group->trailer.height = 0;
    instance.rowsPerDetail = static_cast<int>(std::clamp<std::int64_t>(std::int64_t{label.columns} * label.rows, 1,
                                                                       std::numeric_limits<std::int16_t>::max()));
    instance.detail.height = (label.rowsSpacing + label.height) * label.rows;
    vxComputeReportWidth(instance);
    vxLayoutRows(instance);
}

Rect labelCell(const ScaledReport& report, int row) {
    const VX_INSTANCE& instance = report.instance;
    const LabelSettings& label = instance.label;
    const int down = std::max(1, label.rows), across = std::max(1, label.columns);
    const int number = row % std::max(1, instance.rowsPerDetail);
    const int columnNumber = label.topDown ? number / down : number % across;
    const int rowNumber = label.topDown ? number % down : number / across;
    const int left = vxUnitsToPixelsX(report, (label.width + label.columnsSpacing) * columnNumber);
    const int top = vxUnitsToPixelsY(report, (label.height + label.rowsSpacing) * rowNumber);
    return {left, top, left + vxUnitsToPixelsX(report, label.width), top + vxUnitsToPixelsY(report, label.height)};
}

void vxDrawLabelOutlines(const ScaledReport& report, DeviceContext& device, Point corner) {
    const VX_INSTANCE& instance = report.instance;
    if (!hasLabels(instance)) return;
    enum Shape { oval = 3, rectangle = 5 };
    const LabelSettings& label = instance.label;
    const Size round = {vxUnitsToPixelsX(report, label.ellipseWidth), vxUnitsToPixelsY(report, label.ellipseHeight)};
    const int sheetEnd = labelCell(report, instance.rowsPerDetail - 1).bottom;
    const KeepState keep(device);
    device.setPen(Pen());
    device.setBrush(noBrush);
    for (int number = 0; number < instance.rowsPerDetail; ++number) {
        const Rect cell = labelCell(report, number);
        const int below = cell.bottom < sheetEnd ? 1 : 0;  // the last outlines must not be below the sheet
        const Rect outline = Rect{cell.left, cell.top, cell.right + 1, cell.bottom + below}.movedBy(corner);
        if (!device.reaches(outline)) continue;
        if (label.shape == oval)
            device.ellipse(outline);
        else if (label.shape == rectangle)
            device.rectangle(outline);
        else
            device.roundRectangle(outline, round);
    }
}
