// An area of any shape, made of whole pixels. Regions say what has to be painted, and limit what drawing may change.
#pragma once

#include "platform/draw/geometry.h"

#include <span>
#include <vector>

class Region {
public:
    Region() = default;
    Region(const Rect& area) : bounds_(area.empty() ? Rect() : area) {}

    bool empty() const { return bounds_.empty(); }
    const Rect& bounds() const { return bounds_; }
    // The region as rectangles that don't overlap, sorted from top to bottom and from left to right.
    std::span<const Rect> rects() const;

    bool contains(Point point) const;
    bool contains(const Rect& area) const;
    bool meets(const Rect& area) const;

    Region& operator|=(const Region& other);
    Region& operator&=(const Region& other);
    Region& operator-=(const Region& other);
    Region movedBy(Point by) const;

    friend Region operator|(Region a, const Region& b) { return a |= b; }
    friend Region operator&(Region a, const Region& b) { return a &= b; }
    friend Region operator-(Region a, const Region& b) { return a -= b; }
    friend bool operator==(const Region&, const Region&) = default;

private:
    template <class Combine>
    void combine(const Region& other, Combine operation);

    Rect bounds_;
    std::vector<Rect> parts_;  // the rectangles of the region, if it has several; otherwise empty
};
