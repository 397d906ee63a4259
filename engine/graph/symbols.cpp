/*
 * Draws the symbols of points from a table of vector shapes. A series gets its symbol by its
 * number, and the code of a symbol leads to its shape.
 */
#include "engine/graph/symbols.h"

#include <iterator>

namespace {

constexpr double frame = 2.2, stroke = 3;
// The order matters: code 1 is the first shape. The assertion below stops the build if a shape is
// added without moving GraphSymbol::last.
constexpr Icon signs[] = {
    {"M 2 2 L 14 2 L 14 14 L 2 14 Z", frame},
    {"M 2.5 2.5 L 13.5 13.5 M 13.5 2.5 L 2.5 13.5", stroke},
    {"M 8 0 L 10 5.6 L 16 5.8 L 11.2 9.4 L 12.9 15.2 L 8 11.8 L 3.1 15.2 L 4.8 9.4 L 0 5.8 L 6 5.6 Z"},
    {"M 8 2 L 14.5 13.5 L 1.5 13.5 Z", frame},
    {"M 1.5 2.5 L 14.5 2.5 L 8 14 Z", frame},
    {"O 8 8 6.5", frame},
    {"M 8 1.5 L 14.5 8 L 8 14.5 L 1.5 8 Z", frame},
    {"M 1 1 L 15 1 L 15 15 L 1 15 Z"},
    {"M 0.5 1.5 L 15.5 1.5 L 8 15 Z"},
    {"M 8 1 L 15.5 14.5 L 0.5 14.5 Z"},
    {"M 8 0.5 L 15.5 8 L 8 15.5 L 0.5 8 Z"},
    {"O 8 8 7.5"},
    {"M 8 1 L 8 15 M 1 8 L 15 8", stroke},
};
constexpr int last = static_cast<int>(GraphSymbol::last);
static_assert(std::size(signs) == last);

}  // namespace

const Icon* grSymbol(GraphSymbol code) {
    return code > GraphSymbol::none && code <= GraphSymbol::last ? &signs[static_cast<int>(code) - 1] : nullptr;
}

GraphSymbol grDefaultSymbol(int position) {
    if (position < 0) return GraphSymbol::missing;
    // The 13 symbols repeat: position 13 gets 13, and position 14 gets 13 % 13 + 1 = 1.
    return GraphSymbol{position <= last ? position : (position - 1) % last + 1};
}

Bitmap grSymbolPicture(GraphSymbol code, Size size, Color color) {
    PixelSurface surface({size.width + 2 * grAroundSymbol, size.height + 2 * grAroundSymbol});
    surface.makeTransparent();
    // Without a shape, the picture stays transparent but has its full size.
    if (const Icon* sign = grSymbol(code))
        DeviceContext(surface).draw(*sign, surface.area().grownBy(-grAroundSymbol), color);
    return surface.bitmap();
}
