#include "platform/display/enlarged.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::uint32_t whole = 256;

// The two columns of the picture from which a column of pixels on the screen (dots) is mixed. They are neighbours, or
// the same column twice. The rows of the picture are mixed in the same way.
struct Place {
    int first = 0, second = 0;
    std::uint32_t share = 0;  // how much the second pixel counts, from 0 to `whole`
};

Place placeIn(int size, double scale, int dot) {
    const double middle = (dot + 0.5) / scale;
    const int last = size - 1;
    if (scale == std::floor(scale)) {
        const int pixel = std::clamp(static_cast<int>(middle), 0, last);
        return {pixel, pixel, 0};
    }
    const double from = middle - 0.5;
    const int before = static_cast<int>(std::floor(from));
    return {std::clamp(before, 0, last), std::clamp(before + 1, 0, last),
            static_cast<std::uint32_t>((from - before) * whole)};
}

// Mixes two pixels. Two colour channels are computed at a time, each with free bits above it.
std::uint32_t blend(std::uint32_t a, std::uint32_t b, std::uint32_t share) {
    constexpr std::uint32_t every = 0x00FF00FF;
    const auto mix = [&](std::uint32_t c, std::uint32_t d) {
        return ((c & every) * (whole - share) + (d & every) * share) >> 8 & every;
    };
    return a == b ? a : mix(a, b) | mix(a >> 8, b >> 8) << 8;
}

}  // namespace

std::vector<std::uint32_t> enlarged(const Bitmap& picture, double scale, const Rect& part) {
    std::vector<Place> columns;
    for (int x = part.left; x < part.right; ++x) columns.push_back(placeIn(picture.width, scale, x));
    std::vector<std::uint32_t> dots;
    dots.reserve(columns.size() * static_cast<std::size_t>(part.height()));
    for (int y = part.top; y < part.bottom; ++y) {
        const Place down = placeIn(picture.height, scale, y);
        const std::uint32_t *const above = picture.row(down.first), *const below = picture.row(down.second);
        for (const Place& across : columns)
            dots.push_back(blend(blend(above[across.first], above[across.second], across.share),
                                 blend(below[across.first], below[across.second], across.share), down.share));
    }
    return dots;
}
