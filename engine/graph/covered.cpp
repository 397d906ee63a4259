#include "engine/graph/covered.h"

#include "engine/graph/symbols.h"

#include <algorithm>

namespace {

constexpr int wordBits = 64;

void addBox(auto& columns, const Rect& box) {
    for (int x = box.left; x < box.right; ++x) columns.push_back({x, box.top, box.bottom});
}

}  // namespace

PixelColumns::PixelColumns(Size size)
    : size_(size),
      wordsOfColumn_(static_cast<std::size_t>(size.height + wordBits - 1) / wordBits),
      words_(static_cast<std::size_t>(size.width) * wordsOfColumn_) {}

// The pixels of a column are stored as bits in words of 64 bits. Visits the words for the rows from `top` up to the one
// before `bottom`. Calls `use` with the index of the word in the column, and with the bits of these rows. Stops when a
// call returns false.
template <class Use>
bool PixelColumns::forEachWord(int top, int bottom, Use use) {
    for (int row = top; row < bottom;) {
        const int bit = row % wordBits, count = std::min(wordBits - bit, bottom - row);
        const std::uint64_t bits = ~std::uint64_t{0} >> (wordBits - count) << bit;
        if (!use(static_cast<std::size_t>(row / wordBits), bits)) return false;
        row += count;
    }
    return true;
}

bool PixelColumns::holds(int x, int top, int bottom) const {
    if (top >= bottom) return true;
    if (x < 0 || x >= size_.width || top < 0 || bottom > size_.height) return false;
    const std::uint64_t* const column = &words_[static_cast<std::size_t>(x) * wordsOfColumn_];
    return forEachWord(top, bottom,
                       [&](std::size_t word, std::uint64_t bits) { return (column[word] & bits) == bits; });
}

void PixelColumns::add(int x, int top, int bottom) {
    if (x < 0 || x >= size_.width) return;
    std::uint64_t* const column = &words_[static_cast<std::size_t>(x) * wordsOfColumn_];
    forEachWord(std::max(0, top), std::min(bottom, size_.height), [&](std::size_t word, std::uint64_t bits) {
        column[word] |= bits;
        return true;
    });
}

bool CgrCoveredPixels::hides(const CgrPrimitive& part) {
    extent_.touched.clear();
    extent_.filled.clear();
    extent_.soft.clear();
    extent_.clicked.clear();
    extent_.isKnown = false;
    measure(part);
    if (!extent_.isKnown) return false;
    const auto isIn = [](const PixelColumns& pixels) {
        return [&](const Column& column) { return pixels.holds(column.x, column.top, column.bottom); };
    };
    if (std::ranges::all_of(extent_.touched, isIn(seen_)) && std::ranges::all_of(extent_.clicked, isIn(clicked_)))
        return true;
    for (const auto& [x, top, bottom] : extent_.filled) seen_.add(x, top, bottom);
    for (const Point& pixel : extent_.soft) addSoft(pixel);
    for (const auto& [x, top, bottom] : extent_.clicked) clicked_.add(x, top, bottom);
    return false;
}

// Counts how often a pixel was covered partly. After eight times, it counts as covered completely.
void CgrCoveredPixels::addSoft(Point pixel) {
    constexpr int enough = 8;
    if (pixel.x < 0 || pixel.x >= size_.width || pixel.y < 0 || pixel.y >= size_.height) return;
    std::uint8_t& count = soft_[static_cast<std::size_t>(pixel.y) * size_.width + pixel.x];
    if (count < enough && ++count == enough) seen_.add(pixel.x, pixel.y, pixel.y + 1);
}

void CgrCoveredPixels::measure(const CgrPrimitive& part) {
    if (part.is3D) return;
    if (part.kind == CgrPrimitive::Kind::symbol) return measureSymbol(part);
    if (part.kind == CgrPrimitive::Kind::polygon && part.points.size() == 4 && !part.painter.isHidden)
        return measureArea(part);
    // A hidden vertical line can't be seen, but it takes clicks up to two pixels beside it.
    if (part.kind == CgrPrimitive::Kind::lines && part.painter.isHidden && part.points.size() == 2 &&
        part.points[0].x == part.points[1].x) {
        addBox(extent_.clicked, part.bounds.grownBy(2));
        extent_.isKnown = true;
    }
}

// Measures an upright rectangle, such as a bar. Also measures a piece of an area that is so narrow that only its
// outline is drawn.
void CgrCoveredPixels::measureArea(const CgrPrimitive& part) {
    const Rect& bounds = part.bounds;
    const bool isBar = part.isUpright(), isLine = bounds.width() == 1;
    if (!isBar && !isLine) return;
    extent_.isKnown = true;
    addBox(extent_.touched, bounds);
    addBox(extent_.clicked, bounds);
    if (isBar) {
        addBox(extent_.filled, bounds);
    } else {  // the ends of the line are drawn with soft edges
        addBox(extent_.filled, {bounds.left, bounds.top + 1, bounds.right, bounds.bottom - 1});
        extent_.soft = {{bounds.left, bounds.top}, {bounds.left, bounds.bottom - 1}};
    }
}

void CgrCoveredPixels::measureSymbol(const CgrPrimitive& part) {
    const Rect& bounds = part.bounds;
    extent_.isKnown = true;
    addBox(extent_.clicked, bounds);
    const Shape& shape = shapeOf(part.symbol, bounds.size());
    const auto place = [&](const std::vector<Column>& from, std::vector<Column>& to) {
        for (const auto& [x, top, bottom] : from)
            to.push_back({bounds.left + x, bounds.top + top, bounds.top + bottom});
    };
    place(shape.touched, extent_.touched);
    place(shape.filled, extent_.filled);
}

const CgrCoveredPixels::Shape& CgrCoveredPixels::shapeOf(GraphSymbol symbol, Size size) {
    const auto [found, isNew] = shapes_.try_emplace({symbol, {size.width, size.height}});
    Shape& shape = found->second;
    if (!isNew) return shape;
    const Bitmap picture = grSymbolPicture(symbol, size, black);
    const auto add = [&](std::vector<Column>& columns, unsigned fewest) {
        for (int x = 0; x < picture.width; ++x) {
            for (int y = 0; y < picture.height; ++y) {
                if (picture.row(y)[x] >> 24 < fewest) continue;
                const int left = x - grAroundSymbol, top = y - grAroundSymbol;
                if (!columns.empty() && columns.back().x == left && columns.back().bottom == top)
                    ++columns.back().bottom;
                else
                    columns.push_back({left, top, top + 1});
            }
        }
    };
    add(shape.touched, 1);
    add(shape.filled, 255);
    return shape;
}
