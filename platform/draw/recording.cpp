/*
 * Records what is drawn as a list of things with a kind, box, colour and text, without painting
 * any pixels. The drawing methods all pass through add(), which keeps only what the clip leaves
 * visible. take() moves the list into a new recording and leaves this one empty.
 */
#include "platform/draw/primitives.h"

#include <algorithm>

namespace {

Rect boundsOf(const PaintedShape& shape) {
    if (shape.points.empty()) return shape.box;
    const auto [left, right] = std::ranges::minmax(shape.points, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(shape.points, {}, &Point::y);
    // Points are pixels, while the right and bottom edges of a box lie behind its last pixel:
    // points at x = 3 and 7 give a box from 3 to 8.
    return {left.x, top.y, right.x + 1, bottom.y + 1};
}

}  // namespace

void Recording::add(const Region& clip, Drawn thing) {
    // This is the box around the visible part. If the clip has several rectangles, it can include
    // pixels between them.
    thing.box = (clip & Region(thing.box)).bounds();
    if (!thing.box.empty()) everything_.push_back(std::move(thing));
}

void Recording::fill(const Region& clip, const Rect& area, Color color) { add(clip, {Kind::fill, area, color, {}}); }

void Recording::paint(const Region& clip, const PaintedShape& shape) {
    add(clip, {Kind::shape, boundsOf(shape), shape.brush.color, {}});
}

void Recording::write(const Region& clip, const TextLine& line) {
    add(clip, {Kind::text, boxOf(line), line.color, Text(line.text)});
}

void Recording::place(const Region& clip, const Bitmap&, const Rect&, const Rect& to) {
    add(clip, {Kind::picture, to, black, {}});
}

std::shared_ptr<Recording> Recording::take() {
    auto taken = std::make_shared<Recording>(traits_);
    taken->everything_.swap(everything_);
    return taken;
}

std::vector<Recording::DrawnText> Recording::texts() const {
    std::vector<DrawnText> texts;
    for (const Drawn& thing : everything_)
        if (thing.kind == Kind::text) texts.push_back({thing.box, thing.text});
    return texts;
}
