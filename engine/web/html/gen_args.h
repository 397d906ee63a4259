// The settings for an HTML page, and the writer of its elements.
#pragma once

#include "engine/web/gen_args.h"
#include "engine/web/html/tag_writer.h"

#include <memory>

struct CvxHTMLGenArgs : CvxWebGenArgs {
    explicit CvxHTMLGenArgs(VX_INSTANCE& instance);

    // Only for plain forms: the address to which the browser sends them, and their rows
    Text actionUrl;
    // The rows from `firstRow` up to, but not including, `end`, counted from 0. -1 means no limit. If `firstRow` is -1,
    // `end` has no effect.
    int firstRow = -1, end = -1;

    bool generateCss = false, netscapeLayers = false;
    bool htmlTableNoWrap = false;
    int htmlTableBorder = VX_GOB_STYLE::notGiven, htmlTableCellSpacing = VX_GOB_STYLE::notGiven,
        htmlTableCellPadding = VX_GOB_STYLE::notGiven, htmlTableWidth = 0;

    std::unique_ptr<CvxHTML32> tagWriter;

private:
    void readTableSettings(VX_INSTANCE& instance);
    void adaptToBrowser(VX_INSTANCE& instance);
};
