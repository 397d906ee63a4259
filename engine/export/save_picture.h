// Saves a report as one picture, which is normally large enough for all rows.
#pragma once

#include "engine/export/save_as.h"
#include "platform/draw/metafile_surface.h"

#include <optional>

struct ReportPicture {
    std::vector<std::byte> file;
    Size size;  // in pixels of the screen
};
// Draws the report in the size `wanted`. If `wanted` is empty, draws it in its own size, which for a chart has the
// width of its window. A report with OLE objects always gets the size of its window, and a rich text report that of a
// page. Returns std::nullopt if the picture would be too large, or if it can't be drawn.
std::optional<ReportPicture> drawPicture(VX_INSTANCE& instance, MetafileKind kind, Size wanted = {});

SaveReport saveEnhancedMetafile, saveMetafile;
