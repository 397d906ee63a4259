/*
 * Computes how far objects move on a page and how many lines their texts take, in the page's unit
 * of length. Both calculations install a temporary layout scale before they measure.
 */
#include "engine/markup/page_places.h"

#include "engine/layout/autosize.h"

#include <algorithm>

namespace {

LayoutScale scaleFor(const VX_INSTANCE& instance, PageUse use) {
    const int perInch = positionsPerInch(instance);
    LayoutScale scale = LayoutScale::ofPage(instance, {perInch, perInch});
    if (use == PageUse::typing) scale.medium = Medium::screen;
    return scale;
}

}  // namespace

int positionsPerInch(const VX_INSTANCE& instance) { return instance.units == DisplayUnits::pixels ? 96 : 1000; }

PagePlaces::PagePlaces(VX_INSTANCE& instance, const VX_BAND& band, int row, PageUse use)
    : instance_(instance), band_(band), row_(row), scale_(scaleFor(instance, use)), boxes_(instance, band, row) {}

Point PagePlaces::slidBy(const VX_GOB& object) {
    // Must exist until the return value is computed, so that the box and the designed position are
    // in the same unit.
    const TemporaryLayoutScale page(instance_, scale_);
    const Rect box = boxes_[boxes_.placeOf(object)];
    return {box.left - vxGetObjectX(instance_, object), box.top - vxGetObjectY(instance_, object)};
}

TextSize sizeOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text) {
    const TemporaryLayoutScale page(instance, scaleFor(instance, PageUse::reading));
    const int line = std::max(1, heightOfText(instance, object, u"x")), height = heightOfText(instance, object, text);
    // Rounds to the nearest line: with a line height of 10, a height of 24 gives 2 lines and 26
    // gives 3. The result is at least 1, even for an empty text.
    return {std::max(1, (height + line / 2) / line), height};
}
