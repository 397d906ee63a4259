// The caret of the control with the focus. It blinks only if there is a display.
#include "platform/windows/control_base.h"
#include "platform/windows/display.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int blinkTime = 530;  // milliseconds

WindowHandle owner = 0;
Rect place;
bool isOn = true;

void blink() {
    if (owner != focusWindow()) return callEvery(0, blink);
    isOn = !isOn;
    invalidate(owner, Region(place));
}

// Draws the unfinished text of an input method at the caret, and moves the text after it aside. Near the end of the
// field it begins further left, so that more of it is visible.
void drawComposed(WindowHandle window, DeviceContext& device, const Rect& caret) {
    const bool isSecret = classOf(window) == u"edit" && (styleOf(window) & editPassword);
    const Text text = isSecret ? Text(std::u16string(composedText().size(), passwordMark)) : composedText();
    const int width = static_cast<int>(std::ceil(device.state().font->widthOf(text)));
    const int end = clientRect(window).right, left = std::max(0, std::min(caret.left, end - width - 1));
    const Rect area = {left, caret.top, left + width, caret.bottom};
    device.scroll({caret.left, caret.top, end, caret.bottom}, {area.right - caret.left, 0});
    const Color color = device.state().textColor;
    device.fill({area.left, area.top, area.right + 1, area.bottom}, device.state().backgroundColor);
    drawLine(device, {area.left, area.top}, text);
    device.fill({area.left, area.bottom - 1, area.right, area.bottom}, color);
    device.fill({area.right, area.top, area.right + 1, area.bottom}, color);
}

}  // namespace

void restartCaret() {
    isOn = true;
    callEvery(display() ? blinkTime : 0, blink);
}

void drawCaret(WindowHandle window, DeviceContext& device, const Rect& area) {
    if (owner != window) restartCaret();
    if (owner != window || place != area) {
        const Point corner = toClient(topLevelOf(window), toScreen(window, {area.left, area.top}));
        if (Display* shown = display()) shown->setTextPlace(rectAt(corner, area.size()));
    }
    owner = window;
    place = area;
    if (!composedText().empty()) return drawComposed(window, device, area);
    if (isOn) device.fill(area, systemColor(colorWindowText));
}
