// Label reports. Each row fills one cell of a sheet, and the rows of a whole sheet are one line of the layout.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/scale.h"
#include "platform/draw/surface.h"

#include <algorithm>

inline bool isLabelReport(const VX_INSTANCE& instance) { return instance.processing == Processing::label; }

// The number of rows side by side that are edited, and usually exported, as one line. Always 1 for label reports,
// because each row has a label of its own there.
inline int rowsInDetail(const VX_INSTANCE& instance) {
    return isLabelReport(instance) ? 1 : std::max(1, instance.rowsPerDetail);
}

inline bool hasLabels(const VX_INSTANCE& instance) { return instance.label.columns > 0 && instance.label.rows > 0; }

// Call this for a report that has just been loaded. Other programs store a label report with copies of each object, and
// hide the objects themselves. If all are hidden, this function shows them again.
void showDesignedObjects(VX_INSTANCE& instance);

// Sets up the bands of a label report, and switches its preview on. The detail band becomes a sheet of labels. Headers,
// footer, group bands and summary get no height.
void vxSetupLabelLayout(VX_INSTANCE& instance);

// The cell of a row in its sheet, in pixels from the corner of the first cell. The outline of a label is drawn along
// its left and top edge, and just outside its right and bottom edge. At the end of the sheet, it is drawn inside the
// bottom edge.
Rect labelCell(const ScaledReport& report, int row);

// Draws the outlines of all labels on a sheet. In the preview, they show where the labels are cut. `corner` is that of
// the first label.
void vxDrawLabelOutlines(const ScaledReport& report, DeviceContext& device, Point corner);
