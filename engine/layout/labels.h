// Labels: each row of a report fills a cell of a sheet, which is one line of rows.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/scale.h"
#include "platform/draw/surface.h"

#include <algorithm>

inline bool isLabelReport(const VX_INSTANCE& instance) { return instance.processing == Processing::label; }

// Of which exporters write one after another: a label is a row of its own.
inline int rowsInDetail(const VX_INSTANCE& instance) {
    return isLabelReport(instance) ? 1 : std::max(1, instance.rowsPerDetail);
}

inline bool hasLabels(const VX_INSTANCE& instance) { return instance.label.columns > 0 && instance.label.rows > 0; }

// Others store labels with copies of each object, and hide all objects themselves. For a report that begins.
void showDesignedObjects(VX_INSTANCE& instance);

// Makes the line of rows a sheet of labels, without headers, footer or summary. Labels are always shown on paper.
void vxSetupLabelLayout(VX_INSTANCE& instance);

// The cell of a row in its sheet, in pixels from the corner of the first one. Lines around labels run on its right and
// bottom edge.
Rect labelCell(const ScaledReport& report, int row);

// The outlines of all labels on a sheet, as the preview shows where they are cut. They count from the first one.
void vxDrawLabelOutlines(const ScaledReport& report, DeviceContext& device, Point corner);
