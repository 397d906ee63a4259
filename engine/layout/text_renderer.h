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
    // Once: the band stands around the rows, not with each of them. The limit is the row at which to stop.
    virtual void RenderRow(int row, bool isOnce, int limit) = 0;
};

class CvxTextRenderer {
public:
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
    virtual void RenderBand(VX_BAND& band, int row, bool isOnce) = 0;
    virtual void breakPage() {}  // behind a group whose next one begins a page
    virtual std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) = 0;
    virtual void EndDocument(std::u16string& output) = 0;
};

struct TextRendering {
    bool closingIsOnce = false;  // the summary and the footer are written like headers, not like rows
    bool breaksPages = true;     // a web page has none
};
void vxTextRenderDriverRun(CvxTextRenderer& renderer, VX_INSTANCE& instance, std::u16string& output,
                           TextRendering how = {});
