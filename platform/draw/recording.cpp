#include "platform/draw/primitives.h"

#include <algorithm>
#include <variant>

namespace {

struct Fill {
    Rect area;
    Color color;
};

struct Writing {
    TextLine line;  // its text and font lie beside it
    FontHandle font;
    Text text;

    TextLine toDraw() const {
        TextLine whole = line;
        whole.font = font.get();
        whole.text = text;
        return whole;
    }
};

struct Placing {
    Bitmap bitmap;
    Rect from, to;
};

Rect boundsOf(const PaintedShape& shape) {
    if (shape.points.empty()) return shape.box;
    const auto [left, right] = std::ranges::minmax(shape.points, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(shape.points, {}, &Point::y);
    return {left.x, top.y, right.x + 1, bottom.y + 1};
}

}  // namespace

struct Recording::Step {
    Region clip;
    std::variant<Fill, PaintedShape, Writing, Placing> what;
};

Recording::Recording(const DeviceTraits& traits) : Surface(traits) {}
Recording::~Recording() = default;

void Recording::fill(const Region& clip, const Rect& area, Color color) { steps_.push_back({clip, Fill{area, color}}); }

void Recording::paint(const Region& clip, const PaintedShape& shape) { steps_.push_back({clip, shape}); }

void Recording::write(const Region& clip, const TextLine& line) {
    steps_.push_back({clip, Writing{line, line.font->shared_from_this(), Text(line.text)}});
}

void Recording::place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    steps_.push_back({clip, Placing{bitmap, from, to}});
}

std::shared_ptr<Recording> Recording::take() {
    auto taken = std::make_shared<Recording>(traits_);
    taken->steps_.swap(steps_);
    return taken;
}

std::vector<Recording::Drawn> Recording::everything() const {
    std::vector<Drawn> things;
    for (const Step& step : steps_) {
        Drawn thing = {};
        if (const auto* fill = std::get_if<Fill>(&step.what))
            thing = {Kind::fill, fill->area, fill->color, {}};
        else if (const auto* writing = std::get_if<Writing>(&step.what))
            thing = {Kind::text, boxOf(writing->toDraw()), writing->line.color, writing->text};
        else if (const auto* placing = std::get_if<Placing>(&step.what))
            thing = {Kind::picture, placing->to, black, {}};
        else if (const auto& shape = std::get<PaintedShape>(step.what); true)
            thing = {Kind::shape, boundsOf(shape), shape.brush.color, {}};
        thing.box = (step.clip & Region(thing.box)).bounds();
        if (!thing.box.empty()) things.push_back(std::move(thing));
    }
    return things;
}

std::vector<Recording::DrawnText> Recording::texts() const {
    std::vector<DrawnText> texts;
    for (Drawn& thing : everything())
        if (thing.kind == Kind::text) texts.push_back({thing.box, std::move(thing.text)});
    return texts;
}

void Recording::play(DeviceContext& onto) const {
    const Point by = onto.offset();
    Surface& surface = onto.surface();
    for (const Step& step : steps_) {
        const Region clip = step.clip.movedBy(by) & onto.state_.clip;
        if (clip.empty()) continue;
        if (const auto* fill = std::get_if<Fill>(&step.what)) {
            surface.fill(clip, fill->area.movedBy(by), fill->color);
        } else if (const auto* writing = std::get_if<Writing>(&step.what)) {
            TextLine line = writing->toDraw();
            line.left += by.x;
            line.top += by.y;
            surface.write(clip, line);
        } else if (const auto* placing = std::get_if<Placing>(&step.what)) {
            surface.place(clip, placing->bitmap, placing->from, placing->to.movedBy(by));
        } else {
            surface.paint(clip, std::get<PaintedShape>(step.what).movedBy(by));
        }
    }
}
