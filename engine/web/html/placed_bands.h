// Writes bands one below the other, with their objects positioned as in the report.
//
// The page (CvxHTMLRenderer) writes the elements that enclose each band and each object. Nested reports, and texts that
// grow, can make a band higher than designed.
#pragma once

#include "engine/web/html/renderer.h"

#include <memory>
#include <vector>

class PlacedBands {
public:
    explicit PlacedBands(CvxHTMLRenderer& page) : page_(page) {}

    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band);
    void render(const VX_BAND& band, int row, bool isOnce, int limit);

    // The total height of the bands that are one below the other, and the right edge of the object that extends
    // farthest to the right. Both are in the page's unit of length, and grow while the page is written.
    int height() const { return height_; }
    int width() const { return width_; }

private:
    struct Grower {  // a nested report that is higher than designed
        HtmlStyle style;
        int growth;
    };
    struct Band {
        const VX_BAND& band;
        int row;
        bool isOnce;
        int end;  // the row after the last one that may be shown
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
    int height_ = 0, width_ = 0;
};
