// Points, sizes and rectangles in whole numbers, usually pixels of a device; y grows downwards.
#pragma once

#include <algorithm>

struct Point {
    int x = 0, y = 0;
    friend bool operator==(const Point&, const Point&) = default;
};

struct Size {
    int width = 0, height = 0;
    friend bool operator==(const Size&, const Size&) = default;
};

// A rectangle does not include the pixels at `right` and `bottom`. If its width or height is 0 or less, it is empty,
// whatever its position.
struct Rect {
    int left = 0, top = 0, right = 0, bottom = 0;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    Size size() const { return {width(), height()}; }
    bool empty() const { return right <= left || bottom <= top; }
    bool contains(Point point) const {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }
    bool contains(const Rect& inner) const {
        return inner.left >= left && inner.right <= right && inner.top >= top && inner.bottom <= bottom;
    }

    Rect movedBy(int across, int down) const { return {left + across, top + down, right + across, bottom + down}; }
    Rect movedBy(Point by) const { return movedBy(by.x, by.y); }
    Rect grownBy(int across, int down) const { return {left - across, top - down, right + across, bottom + down}; }
    Rect grownBy(int everywhere) const { return grownBy(everywhere, everywhere); }

    friend bool operator==(const Rect&, const Rect&) = default;
};

inline Rect rectAt(Point corner, Size size) {
    return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
}

inline Rect intersection(const Rect& a, const Rect& b) {
    const Rect common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                         std::min(a.bottom, b.bottom)};
    return common.empty() ? Rect() : common;
}

inline bool meet(const Rect& a, const Rect& b) { return !intersection(a, b).empty(); }

// The smallest rectangle that contains both rectangles. Empty rectangles are ignored.
inline Rect boundsOf(const Rect& a, const Rect& b) {
    if (a.empty()) return b.empty() ? Rect() : b;
    if (b.empty()) return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}
