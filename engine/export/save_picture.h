// Saves a report as one picture, which is large enough for all rows.
#pragma once

#include "engine/export/save_as.h"
#include "platform/draw/metafile_surface.h"

#include <optional>

struct ReportPicture {
    std::vector<std::byte> file;
    Size size;  // in pixels of the screen
};
// Draws the report in its own size, unless another one is wanted. Returns std::nullopt if the picture would be too
// large, or if it can't be drawn.
std::optional<ReportPicture> drawPicture(VX_INSTANCE& instance, MetafileKind kind, Size wanted = {});

SaveReport saveEnhancedMetafile, saveMetafile;
