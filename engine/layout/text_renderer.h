// Reports as texts. Every exporter that writes a document is a CvxTextRenderer; the driver walks the bands and rows in
// the order of the page and hands them over, so that all have the same headers, groups and page breaks.
//
//     around the rows    headers before them, summary and footer behind
//     for each row       the headers of groups that begin, the row, the trailers of groups that end
#pragma once

#include "engine/model/instance.h"

#include <limits>
#include <memory>
#include <string>

// Writes a band that comes again with every row.
class CvxTextRegion {
public:
    static constexpr int noLimit = std::numeric_limits<int>::max();

    virtual ~CvxTextRegion() = default;
    virtual void RenderRow(int row, int flag, int limit) = 0;  // the limit is the row at which to stop
};

class CvxTextRenderer {
public:
    static constexpr int pageBreak = -99999;  // as row of the detail band

    struct RowRange {
        int first = 0, end = 0;
        int step = 1;  // rows that stand side by side
    };

    virtual ~CvxTextRenderer() = default;
    virtual void Begin(VX_INSTANCE& instance) = 0;
    virtual RowRange GetRowRange() = 0;
    virtual void BeginDocument() = 0;
    virtual void BeginRow(int row, bool outer) = 0;  // outer: the bands around the rows
    virtual void EndRow(int row, bool outer) = 0;
    virtual bool WantsBackground() { return false; }
    virtual bool WantsForeground() { return false; }
    virtual void RenderBand(VX_BAND& band, int row, int flag) = 0;
    virtual std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) = 0;
    virtual void EndDocument(std::u16string& output) = 0;
};

struct TextRendering {
    int closingFlag = 0;      // for the summary and the footer
    bool breaksPages = true;  // a web page has none
};
void vxTextRenderDriverRun(CvxTextRenderer& renderer, VX_INSTANCE& instance, std::u16string& output,
                           TextRendering how = {});
