// The frames around objects.
#include "engine/expr/attr_value.h"
#include "engine/layout/objects.h"
#include "engine/paint/context.h"

#include <algorithm>
#include <cstdlib>

namespace {

struct Shades {
    int from, to;  // system colours at the outer and at the inner edge of a frame
};

Color between(Color from, Color to, int step, int steps) {
    if (steps < 2) return from;
    const auto mixed = [&](auto channel) {
        const int a = static_cast<int>(channel(from)), b = static_cast<int>(channel(to));
        return static_cast<unsigned>(a + (b - a) * step / (steps - 1));
    };
    return rgb(mixed(redOf), mixed(greenOf), mixed(blueOf));
}

class FramePainter {
public:
    FramePainter(DeviceContext& device, const Rect& gap) : device_(device), gap_(gap) {}

    void fill(const Rect& area, Color color) {
        if (gap_.empty())
            device_.fill(area, color);
        else
            device_.fill(Region(area) - Region(gap_), color);
    }
    // Draws one ring of a frame. Its top and left side can have another colour than its bottom and right side.
    void ring(const Rect& outside, Color topLeft, Color bottomRight) {
        const auto [left, top, right, bottom] = outside;
        fill({left, bottom - 1, right, bottom}, bottomRight);
        fill({right - 1, top, right, bottom}, bottomRight);
        fill({left, top, right - 1, top + 1}, topLeft);
        fill({left, top, left + 1, bottom - 1}, topLeft);
    }
    void shaded(const Rect& outside, int width, Shades topLeft, Shades bottomRight) {
        const auto color = [&](const Shades& shades, int step) {
            return between(systemColor(shades.from), systemColor(shades.to), step, width);
        };
        for (int step = 0; step < width; ++step)
            ring(outside.grownBy(-step), color(topLeft, step), color(bottomRight, step));
    }

private:
    DeviceContext& device_;
    const Rect gap_;
};

void drawShadowBox(FramePainter& painter, const Rect& box, const Margins& insets) {
    const Rect frame = box.grownBy(1);
    painter.ring(frame, black, black);
    const int across = insets.right - insets.left, down = insets.bottom - insets.top;
    const Color shadow = systemColor(colorButtonShadow);
    painter.fill({frame.left + across, frame.bottom, frame.right + across, frame.bottom + down}, shadow);
    painter.fill({frame.right, frame.top + down, frame.right + across, frame.bottom}, shadow);
}

void drawResizeFrame(FramePainter& painter, const Rect& outside, int width) {
    const int bevel = std::min(2, width);
    painter.shaded(outside, bevel, {color3DLight, colorButtonHighlight}, {color3DDarkShadow, colorButtonShadow});
    const Color middle = systemColor(colorInactiveBorder), inner = systemColor(color3DLight);
    for (int step = bevel; step < width; ++step) {
        const Color color = step == width - 1 ? inner : middle;
        painter.ring(outside.grownBy(-step), color, color);
    }
}

}  // namespace

int borderOf(VX_PAINT_CONTEXT& context, const VX_GOB& object) { return numberOf(context.instance, object.border); }

void vxDrawBorder(VX_PAINT_CONTEXT& context, const Rect& box, int border, bool isGroupBox, Rect gap) {
    if (border < Border::shadowBox || border > Border::lowered3D || box.empty()) return;
    FramePainter painter(context.device, gap);
    const Margins insets = vxBorderInsets(context.instance, border);
    const Rect outside = {box.left - insets.left, box.top - insets.top, box.right + insets.right,
                          box.bottom + insets.bottom};
    switch (border) {
        case Border::shadowBox:
            return drawShadowBox(painter, box, insets);
        case Border::box:
            return painter.ring(outside, black, black);
        case Border::resizable:
            return drawResizeFrame(painter, outside, insets.left);
        case Border::underlined:
            return painter.fill({box.left, box.bottom, box.right, box.bottom + std::max(1, insets.bottom)}, black);
        case Border::lowered:
            if (isGroupBox)
                return painter.shaded(outside, insets.left, {colorButtonShadow, colorButtonHighlight},
                                      {colorButtonHighlight, colorButtonShadow});
            return painter.shaded(outside, insets.left, {colorButtonShadow, color3DDarkShadow},
                                  {colorButtonHighlight, color3DLight});
        case Border::raised:
            if (isGroupBox)
                return painter.shaded(outside, insets.left, {colorButtonHighlight, colorButtonShadow},
                                      {colorButtonShadow, colorButtonHighlight});
            return painter.shaded(outside, insets.left, {color3DLight, colorButtonHighlight},
                                  {color3DDarkShadow, colorButtonShadow});
        case Border::raised3D:
            return painter.shaded(outside, insets.left, {colorButtonHighlight, color3DLight},
                                  {color3DDarkShadow, colorButtonShadow});
        default:
            return painter.shaded(outside, insets.left, {colorButtonShadow, color3DLight},
                                  {colorButtonShadow, color3DLight});
    }
}
