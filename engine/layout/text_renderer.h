// Writes the bands of reports as text documents, such as web pages. Each exporter that uses this is a CvxTextRenderer.
// vxTextRenderDriverRun() goes through the bands and rows in the order of the page and passes them to the exporter. So
// all these documents have the same headers and groups.
//
//     before the rows    the headers
//     for each row       the headers of groups that begin, the row, the trailers of groups that end
//     after the rows     the summary, if the last row of the report was written, and the footer
//
// The first row that is written always gets the headers of all its groups, even if they began earlier.
#pragma once

#include "engine/model/instance.h"

#include <limits>
#include <memory>
#include <string>

// Writes one band of a report.
class CvxTextRegion {
public:
    static constexpr int noLimit = std::numeric_limits<int>::max();

    virtual ~CvxTextRegion() = default;
    // Writes the band for a row. For the detail band, writes all rows of the line, from `row` to the one before
    // `limit`. For other bands, `limit` is noLimit. `isOnce` is true for bands that are written once, such as headers,
    // and false for rows and groups. For the summary and the footer, it is TextRendering::closingIsOnce.
    virtual void RenderRow(int row, bool isOnce, int limit) = 0;
};

class CvxTextRenderer {
public:
    struct RowRange {
        int first = 0, end = 0;
        int step = 1;  // how many rows are written as one line at most
    };

    virtual ~CvxTextRenderer() = default;
    virtual void Begin(VX_INSTANCE& instance) = 0;
    virtual RowRange GetRowRange() = 0;
    virtual void BeginDocument() = 0;
    virtual void BeginRow(int row, bool outer) = 0;  // `outer` is true for the bands around the rows
    virtual void EndRow(int row, bool outer) = 0;
    virtual bool WantsBackground() { return false; }
    virtual bool WantsForeground() { return false; }
    virtual void RenderBand(VX_BAND& band, int row, bool isOnce) = 0;
    virtual void breakPage() {}  // called after a group if the next one begins a new page
    virtual std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) = 0;
    virtual void EndDocument(std::u16string& output) = 0;
};

struct TextRendering {
    // The value of `isOnce` when the summary and the footer are written (see CvxTextRegion::RenderRow()). It is false
    // for web pages, because there the texts of a band with `isOnce` become headings.
    bool closingIsOnce = false;
    bool breaksPages = true;  // false for web pages, which have no page breaks
};
void vxTextRenderDriverRun(CvxTextRenderer& renderer, VX_INSTANCE& instance, std::u16string& output,
                           TextRendering how = {});
