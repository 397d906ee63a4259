/*
 * Calculates with areas made of rectangles. A region with one rectangle has it in `bounds_` and
 * leaves `parts_` empty; only with several does `parts_` list them, and `bounds_` is then the box
 * around them. The operators handle simple cases with `bounds_` alone and leave the others to
 * combine(), which converts both regions for cairo and restores this form from the result.
 */
#include "platform/draw/region.h"

#include <cairo.h>

#include <memory>

namespace {

struct FreeRegion {
    void operator()(cairo_region_t* region) const { cairo_region_destroy(region); }
};
using Bands = std::unique_ptr<cairo_region_t, FreeRegion>;

cairo_rectangle_int_t boxOf(const Rect& area) { return {area.left, area.top, area.width(), area.height()}; }
Rect rectOf(const cairo_rectangle_int_t& box) { return {box.x, box.y, box.x + box.width, box.y + box.height}; }

Bands bandsOf(const Region& region) {
    std::vector<cairo_rectangle_int_t> boxes;
    for (const Rect& rect : region.rects()) boxes.push_back(boxOf(rect));
    return Bands(cairo_region_create_rectangles(boxes.data(), static_cast<int>(boxes.size())));
}

}  // namespace

std::span<const Rect> Region::rects() const {
    if (!parts_.empty()) return parts_;
    // For a single rectangle the span points to `bounds_` itself, so it is valid only while the
    // region exists and isn't changed.
    return {&bounds_, bounds_.empty() ? 0u : 1u};
}

bool Region::contains(Point point) const {
    if (!bounds_.contains(point)) return false;
    return parts_.empty() || std::ranges::any_of(parts_, [&](const Rect& part) { return part.contains(point); });
}

bool Region::contains(const Rect& area) const {
    if (area.empty() || !bounds_.contains(area)) return false;
    // Several parts can cover the area together although none contains it alone. So subtract the
    // region and see whether anything is left.
    return parts_.empty() || (Region(area) - *this).empty();
}

bool Region::meets(const Rect& area) const {
    if (!meet(bounds_, area)) return false;
    return parts_.empty() || std::ranges::any_of(parts_, [&](const Rect& part) { return meet(part, area); });
}

template <class Combine>
void Region::combine(const Region& other, Combine operation) {
    // Both are copies, and the operation stores its result in the first.
    const Bands mine = bandsOf(*this), others = bandsOf(other);
    operation(mine.get(), others.get());
    const int count = cairo_region_num_rectangles(mine.get());
    cairo_rectangle_int_t box;
    cairo_region_get_extents(mine.get(), &box);
    bounds_ = count ? rectOf(box) : Rect();
    parts_.clear();
    // A single rectangle stays out of `parts_`, as the shortcuts and the comparison of regions
    // depend on it.
    for (int i = 0; count > 1 && i < count; ++i) {
        cairo_region_get_rectangle(mine.get(), i, &box);
        parts_.push_back(rectOf(box));
    }
}

// Most regions are a single rectangle, before and after these operations. Handle the simplest cases without cairo,
// which is slower.

Region& Region::operator|=(const Region& other) {
    // Nothing is added if this region is one rectangle that already covers the other region.
    if (other.empty() || (parts_.empty() && bounds_.contains(other.bounds_) && !empty())) return *this;
    if (empty() || (other.parts_.empty() && other.bounds_.contains(bounds_))) return *this = other;
    combine(other, cairo_region_union);
    return *this;
}

Region& Region::operator&=(const Region& other) {
    if (other.parts_.empty() && other.bounds_.contains(bounds_)) return *this;
    // Two rectangles overlap in one rectangle or not at all, which the constructor turns into an
    // empty region.
    if (parts_.empty() && other.parts_.empty()) return *this = Region(intersection(bounds_, other.bounds_));
    combine(other, cairo_region_intersect);
    return *this;
}

Region& Region::operator-=(const Region& other) {
    if (!meet(bounds_, other.bounds_)) return *this;
    if (other.parts_.empty() && other.bounds_.contains(bounds_)) return *this = Region();
    combine(other, cairo_region_subtract);
    return *this;
}

Region Region::movedBy(Point by) const {
    Region moved = *this;
    // An empty region keeps the default rectangle, so that it still equals other empty regions
    // after a move.
    moved.bounds_ = empty() ? Rect() : bounds_.movedBy(by);
    for (Rect& part : moved.parts_) part = part.movedBy(by);
    return moved;
}
