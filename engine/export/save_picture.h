// A report as one picture: all its rows, on a sheet as large as they need.
#pragma once

#include "engine/export/save_as.h"
#include "platform/draw/metafile_surface.h"

#include <optional>

struct ReportPicture {
    std::vector<std::byte> file;
    Size size;  // in pixels of the screen
};
// In its own size, unless one is given. Nothing when a side would be too long.
std::optional<ReportPicture> drawPicture(VX_INSTANCE& instance, MetafileKind kind, Size wanted = {});

SaveReport saveEnhancedMetafile, saveMetafile;
