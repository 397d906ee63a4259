// What steers an HTML page, with the writer of its elements.
#pragma once

#include "engine/web/gen_args.h"
#include "engine/web/html/tag_writer.h"

#include <memory>

struct CvxHTMLGenArgs : CvxWebGenArgs {
    explicit CvxHTMLGenArgs(VX_INSTANCE& instance);

    // What a caller may change before the page begins
    bool webOrvex;                // a page with scripts that talks to its server, not a plain form
    Text actionUrl;               // of a plain form
    int firstRow = -1, end = -1;  // the rows of a plain form; -1: all, to the last one

    bool isIE() const { return browser_.isIE; }
    bool isNetscape() const { return browser_.isNetscape; }
    bool isOldNetscape() const { return browser_.isOldNetscape(); }
    bool isModern() const;  // shows fields that take no input as such
    int browserVersion() const { return browser_.browserVersion; }

    bool generateCss = false, netscapeLayers = false;
    bool positionedLayout = true;  // objects keep their places; false: they stand in the cells of a table
    bool htmlTableNoWrap = false;
    int htmlTableBorder = VX_GOB_STYLE::notGiven, htmlTableCellSpacing = VX_GOB_STYLE::notGiven,
        htmlTableCellPadding = VX_GOB_STYLE::notGiven, htmlTableWidth = 0;

    std::unique_ptr<CvxHTML32> tagWriter;

private:
    void readTableSettings(VX_INSTANCE& instance);
    void adaptToBrowser(VX_INSTANCE& instance);

    HtmlTarget browser_;
};
