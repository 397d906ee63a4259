/*
 * Converts between pixels and the units of ink, and finds the strokes of an item. InkScale derives
 * its factors once from the layout scale, then converts both ways relative to the box of the
 * object. inkOf() prefers the strokes in progress, kept in the documents state of the report, to
 * those stored in the row.
 */
#include "engine/documents/ink_picture.h"

#include "engine/documents/state.h"
#include "engine/model/units.h"

#include <algorithm>
#include <cmath>

constexpr int longLength = 100000;  // so long that rounding to pixels does not matter

double pixelsPerInchAcross(const LayoutScale& scale) {
    return positionToPixelsX(scale, longLength) / unitsToInchesX(scale, longLength);
}
double pixelsPerInchDown(const LayoutScale& scale) {
    return positionToPixelsY(scale, longLength) / unitsToInchesY(scale, longLength);
}

InkScale::InkScale(const LayoutScale& scale, const VX_GOB_INKPIC& picture, const Rect& ofBox)
    : box(ofBox),
      across(pixelsPerInchAcross(scale) / 2540),
      down(pixelsPerInchDown(scale) / 2540),
      pixelOfScreen(pixelsPerInchDown(scale) / std::max(1, scale.screen.down)) {
    const auto inPixels = [this](int margin) {  // the margins in stored reports can be any number
        // The limit is applied to the double, because converting a value outside the range of int
        // is undefined. If this medium has 192 pixels per inch and the screen 96, a margin of 10
        // becomes 20.
        constexpr double farthest = 32767;
        return static_cast<int>(std::clamp(margin * pixelOfScreen, -farthest, farthest));
    };
    const int marginX = inPixels(picture.marginX), marginY = inPixels(picture.marginY);
    paper = {box.left + marginX, box.top + marginY, box.right - marginX, box.bottom - marginY};
}

// Uses the middle of the pixel. Coordinates start at the box, not at the paper, so the margins do
// not move strokes.
InkPoint InkScale::at(Point pixel) const {
    return {static_cast<float>((pixel.x + 0.5 - box.left) / across),
            static_cast<float>((pixel.y + 0.5 - box.top) / down)};
}

// Rounds outwards to include partly covered pixels: offsets of 10.2 and 12.1 become 10 and 13.
Rect InkScale::pixelsOf(const InkBox& ink) const {
    return {box.left + static_cast<int>(std::floor(ink.left * across)),
            box.top + static_cast<int>(std::floor(ink.top * down)),
            box.left + static_cast<int>(std::ceil(ink.right * across)),
            box.top + static_cast<int>(std::ceil(ink.bottom * down))};
}

InkPen penOf(const VX_GOB_INKPIC& picture) {
    const InkSettings& ink = picture.ink;
    InkPen pen;
    pen.color = static_cast<Color>(ink.color);
    if (ink.width > 0) pen.width = pen.height = static_cast<float>(ink.width);
    // A round tip is as high as it is wide.
    if (ink.height > 0 && ink.penTip == 1) pen.height = static_cast<float>(ink.height);
    pen.isRectangular = ink.penTip == 1;
    pen.ignoresPressure = ink.ignorePressure;
    pen.hasSmoothEdges = ink.antialiased;
    // Without the clamp, 300 would wrap to 44.
    pen.transparency = static_cast<std::uint8_t>(std::clamp(ink.transparency, 0, 255));
    return pen;
}

InkInWork& inkInWork(VX_INSTANCE& instance) { return documentsState(instance).inWork; }

std::optional<Ink> inkOf(VX_INSTANCE& instance, const VX_GOB_INKPIC& picture, RowId row) {
    const int column = picture.source.column;
    const InkInWork& work = inkInWork(instance);
    if (work.ink && work.isIn(*instance.rows.set, row, column)) return work.ink;
    const LargeObject* held = instance.rows.set->largeObject(row, column);
    // An empty item gives a drawing without strokes, as distinct from std::nullopt.
    if (!held || held->content.size() == 0) return Ink();
    return readInk(held->content.read());
}
