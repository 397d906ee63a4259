// Bands that lie below each other on a page, each with its objects where the report has them.
//
// The page writes what encloses a band and an object (CvxHTMLRenderer). One that measures its bands first opens each
// with the height that its content needs; others only leave room below it.
#pragma once

#include "engine/web/html/renderer.h"

#include <memory>
#include <vector>

class PlacedBands {
public:
    PlacedBands(CvxHTMLRenderer& page, bool measuresFirst) : page_(page), measuresFirst_(measuresFirst) {}

    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band);
    void render(const VX_BAND& band, int row, bool isOnce, int limit);

    // Of everything shown so far, positions of the page
    int height() const { return height_; }
    int width() const { return width_; }

private:
    struct Grower {  // an object that needs more room than it has
        HtmlStyle style;
        int growth;
    };
    struct Band {
        const VX_BAND& band;
        int row;
        bool isOnce;
        int end;  // the row at which to stop
        std::uint32_t color = 0;
        HtmlStyle style;
        std::vector<Grower> growers;
    };
    void place(Band& band);
    void measure(Band& band);
    void renderLabels(const Band& band);
    void renderRow(const Band& band);
    void renderObject(const Band& band, const VX_GOB& object, int row, Point corner);
    static int movedDownBy(const Band& band, const HtmlStyle& object);
    bool isLayer(const VX_BAND& band) const;

    CvxHTMLRenderer& page_;
    const bool measuresFirst_;
    int height_ = 0, width_ = 0;
};
