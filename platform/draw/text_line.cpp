/*
 * Draws one line of text, which may be turned, with its background, underline and strikeout.
 * DeviceContext::write() shifts a copy of the line by the device's offset, leaves early if its box
 * can't touch the clip, and then draws from back to front: background, glyphs, strokes. The
 * strokes get the line without the offset, because they go through the device and not directly to
 * the surface.
 */
#include "platform/draw/face_font.h"

#include <cmath>

namespace {

// Draws an underline or strikeout. It fills whole pixels if the text is not turned.
void drawStroke(DeviceContext& device, const TextLine& line, int position) {
    const FaceFont& font = faceFont(line);
    const double perUnit = font.size / font.face.unitsPerEm;
    const int thick = std::max(1, static_cast<int>(std::lround(font.face.underlineThickness * perUnit)));
    // `position` counts upwards from the baseline, `down` downwards from the top of the line. With
    // an ascent of 15, a position of -2 pixels gives 17, which is below the baseline.
    const int down = font.metrics().ascent - static_cast<int>(std::lround(position * perUnit));
    const int escapement = font.description().escapement;
    if (!escapement) {
        const int left = static_cast<int>(std::lround(line.left)), top = line.top + down - thick / 2;
        return device.fill({left, top, left + static_cast<int>(std::lround(line.width)), top + thick}, line.color);
    }
    const double across = std::cos(radians(escapement)), up = std::sin(radians(escapement));
    const auto place = [&](double along) {
        // y grows downwards, so rising text subtracts from it. After a quarter turn, the stroke
        // runs from (left + down, top) to (left + down, top - width).
        return Point{static_cast<int>(std::lround(line.left + along * across + down * up)),
                     static_cast<int>(std::lround(line.top - along * up + down * across))};
    };
    const KeepState keep(device);
    device.setPen({PenStyle::solid, thick, line.color});
    device.line(place(0), place(line.width));
}

}  // namespace

// The box is relative to the start of the line, which is the corner that stays in place. For a
// width of 100, a height of 20 and a quarter turn, the corners give {0, -100, 20, 0}.
TurnedBox turnedBox(double width, double height, int escapement) {
    if (!escapement) return {0, 0, width, height};
    const double across = std::cos(radians(escapement)), up = std::sin(radians(escapement));
    const double x1 = width * across, x2 = height * up, y1 = -width * up, y2 = height * across;
    return {std::min({0.0, x1, x2, x1 + x2}), std::min({0.0, y1, y2, y1 + y2}), std::max({0.0, x1, x2, x1 + x2}),
            std::max({0.0, y1, y2, y1 + y2})};
}

Rect boxOf(const TextLine& line) {
    const TurnedBox box = turnedBox(line.width, line.font->metrics().height, line.font->description().escapement);
    // Limit positions to this many pixels. In very long texts, they could otherwise overflow.
    constexpr double farAway = 1e8;
    const auto pixel = [=](double place) { return static_cast<int>(std::clamp(place, -farAway, farAway)); };
    return {pixel(std::floor(line.left + box.left)), pixel(std::floor(line.top + box.top)),
            pixel(std::ceil(line.left + box.right)), pixel(std::ceil(line.top + box.bottom))};
}

void DeviceContext::write(const TextLine& line) {
    const FontDescription& font = line.font->description();
    TextLine placed = line;
    placed.left += offset().x;
    placed.top += offset().y;
    const Rect box = boxOf(placed);
    // Letters can extend beyond the box of their line, and glyphs of other faces can be higher.
    if (!meet(box.grownBy(line.font->metrics().height), state_.clip.bounds())) return;
    // The box is upright, so behind turned text it would cover more than the text itself.
    if (state_.opaque && !font.escapement) surface_->fill(state_.clip, box, state_.backgroundColor);
    surface_->write(state_.clip, placed);
    if (font.underline) drawStroke(*this, line, faceFont(line).face.underlinePosition);
    if (font.strikeOut) drawStroke(*this, line, faceFont(line).face.strikeOutPosition);
}
