#include "engine/web/html/placed_bands.h"

#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/rows/rows.h"

#include <algorithm>

namespace {

class PlacedRegion final : public CvxTextRegion {
public:
    PlacedRegion(PlacedBands& bands, const VX_BAND& band) : bands_(bands), band_(band) {}
    void RenderRow(int row, bool isOnce, int limit) override { bands_.render(band_, row, isOnce, limit); }

private:
    PlacedBands& bands_;
    const VX_BAND& band_;
};

}  // namespace

std::unique_ptr<CvxTextRegion> PlacedBands::CreateRegion(VX_BAND& band) {
    return std::make_unique<PlacedRegion>(*this, band);
}

void PlacedBands::render(const VX_BAND& shown, int row, bool isOnce, int limit) {
    if (shown.objects.empty() && shown.height == 0) return;
    VX_INSTANCE& instance = page_.instance();
    Band band{shown, row, isOnce, std::min(limit, instance.rows.set->count())};
    band.style = page_.styleOfBand(shown, band.color);
    place(band);
    measure(band);
    // The objects of a band without height are only used in calculations, so hide them.
    if (band.style.height == 0 && !isLayer(shown)) band.style.overflow = HtmlStyle::Overflow::hidden;
    page_.BeginBand(shown, row, band.style);
    isLabelReport(instance) && &shown == &instance.detail ? renderLabels(band) : renderRow(band);
    page_.EndBand();
}

// Whether the band is the background or the foreground of the page. If these have no height of their own, they don't
// follow the other bands, but lie behind or in front of them.
bool PlacedBands::isLayer(const VX_BAND& band) const {
    return &band == page_.instance().background.get() || &band == page_.instance().foreground.get();
}

void PlacedBands::place(Band& band) {
    band.style.width = 100;
    band.style.widthIsPercent = true;
    if (band.band.height == 0 && isLayer(band.band)) {
        // If the foreground covered the page, the user could not click the controls below it.
        const bool isBefore = &band.band == page_.instance().foreground.get();
        band.style.top = 0;
        band.style.height = isBefore ? 0 : page_.clientSize().height;
    } else {
        band.style.top = height_;
        height_ += band.style.height;
    }
}

// Makes the band higher if its nested reports need more height. The texts of a detail band with an automatic height can
// make it higher, too.
void PlacedBands::measure(Band& band) {
    const auto isReport = [](const auto& object) { return object->kind == ObjectKind::report; };
    const bool grows = band.band.heightAutosize && !band.isOnce;
    if (!grows && std::ranges::none_of(band.band.objects, isReport)) return;
    const int designed = band.style.height;
    page_.extraRowHeight = 0;
    std::vector<HtmlStyle> objects;
    // Use indexes, here and below: expressions may run code that adds or removes objects.
    for (std::size_t i = 0; i < band.band.objects.size(); ++i) {
        const VX_GOB& object = *band.band.objects[i];
        HtmlStyle& style = objects.emplace_back();
        if (object.kind != ObjectKind::report) {
            if (grows) page_.RenderObject(object, style, band.row, band.color);
            continue;
        }
        const int growth = page_.growthOfReport(object, style, band.row);
        band.style.height = std::max(band.style.height, style.top + style.height);
        if (growth > 0) band.growers.push_back({style, growth});
    }
    for (const HtmlStyle& object : objects)
        if (const int moved = movedDownBy(band, object); moved > 0)
            band.style.height = std::max({band.style.height, designed + moved, object.top + moved + object.height});
    // Assume that texts that grow are beside the nested reports, not below them. So the band needs the larger of the
    // two heights, not their sum.
    if (grows) band.style.height = std::max(band.style.height, designed + page_.extraRowHeight);
    height_ += band.style.height - designed;
}

void PlacedBands::renderLabels(const Band& band) {
    const VX_INSTANCE& instance = page_.instance();
    for (int label = band.row; label < std::min(band.end, band.row + instance.rowsPerDetail); ++label) {
        page_.BeginRow(label, false);
        const Rect cell = labelCell(page_.onPage(), label);
        for (std::size_t i = 0; i < band.band.objects.size(); ++i)
            renderObject(band, *band.band.objects[i], label, {cell.left, cell.top});
    }
}

// Writes the objects of a band. It may show several rows side by side, and each of them has its own objects.
void PlacedBands::renderRow(const Band& band) {
    int begun = band.row;
    for (std::size_t i = 0; i < band.band.objects.size(); ++i) {
        const VX_GOB& object = *band.band.objects[i];
        const int shown = rowShownBy(page_.instance(), object, band.row);
        if (shown > begun && shown >= band.end) continue;
        if (shown > begun) page_.BeginRow(begun = shown, false);
        renderObject(band, object, band.row, {});
    }
}

void PlacedBands::renderObject(const Band& band, const VX_GOB& object, int row, Point corner) {
    HtmlStyle style;
    const Text text = page_.RenderObject(object, style, row, band.color);
    style.left += corner.x;
    style.top += corner.y + movedDownBy(band, style);
    if (band.band.height == 0 && !isLayer(band.band)) style.height = 0;
    const EvaluationRow scope(page_.instance(), std::max(0, rowShownBy(page_.instance(), object, row)));
    page_.beginObject(object);
    const bool isShown = page_.IsObjectShown(object, style, &band.style);
    if (isShown) {
        style.isHeading = band.isOnce && object.kind == ObjectKind::text;
        page_.RenderObjectByKind(object, style, text);
        width_ = std::max(width_, std::max(0, style.left) + std::max(0, style.width));
    }
    page_.endObject(isShown ? &style : nullptr);
}

// Returns how far an object moves down because nested reports above it have grown. Objects to the left or right of such
// a report don't move.
int PlacedBands::movedDownBy(const Band& band, const HtmlStyle& object) {
    int moved = 0;
    for (const Grower& grower : band.growers) {
        const bool isBeside = object.left >= grower.style.left + grower.style.width ||
                              object.left + std::max(0, object.width) <= grower.style.left;
        if (grower.style.top < object.top && !isBeside) moved += grower.growth;
    }
    return moved;
}
