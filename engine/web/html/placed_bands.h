// Bands that lie below each other on a page, each with its objects where the report has them.
//
// The page writes what encloses a band and an object (CvxHTMLRenderer). Each is as high as its content needs.
#pragma once

#include "engine/web/html/renderer.h"

#include <memory>
#include <vector>

class PlacedBands {
public:
    explicit PlacedBands(CvxHTMLRenderer& page) : page_(page) {}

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
    int height_ = 0, width_ = 0;
};
