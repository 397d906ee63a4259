// The caret of the control that has the focus. It blinks only where somebody sees it.
#include "platform/windows/control_base.h"
#include "platform/windows/display.h"
#include "platform/windows/record.h"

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
    if (isOn) device.fill(area, systemColor(colorWindowText));
}
