// Saves a report as one picture, which is normally large enough for all rows.
#pragma once

#include "engine/export/save_as.h"
#include "platform/draw/metafile_surface.h"

#include <optional>

struct ReportPicture {
    std::vector<std::byte> file;
    Size size;  // in pixels of the screen
};
// Draws the report in its own size, or in the size `wanted`. If the report is a chart in a window, its own width is
// that of the window. A report with OLE objects normally gets the size of its window, and a rich text report that of a
// page. Returns std::nullopt if the picture would be too large, or if it can't be drawn.
std::optional<ReportPicture> drawPicture(VX_INSTANCE& instance, MetafileKind kind, Size wanted = {});

SaveReport saveEnhancedMetafile, saveMetafile;
