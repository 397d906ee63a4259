// Scroll bars: those of windows, and the scroll bar control. They send messages to their window, or to the parent of
// the control. The receiver scrolls, and sets the new position. Only the control handles keys.
#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

namespace {

// The scroll bar on which the user holds down the mouse button. `code` says where the button was pressed: on an arrow,
// beside the thumb, or on the thumb itself.
struct Held {
    WindowHandle window = 0;
    bool isVertical = false;
    int code = 0;
    int grip = 0;  // distance from the start of the thumb to the mouse
    int position = 0;
    Point mouse;
};
Held held;

constexpr int firstRepeat = 400, nextRepeat = 50;  // milliseconds

struct BarParts {
    Rect back, forth, track, thumb;
};

int farthest(const ScrollBar& bar) { return std::max(0, bar.most - bar.least + 1 - std::max(1, bar.page)); }

BarParts partsOf(const ScrollBar& bar, const Rect& area, bool isVertical) {
    const auto cut = [&](int from, int to) {
        return isVertical ? Rect{area.left, area.top + from, area.right, area.top + to}
                          : Rect{area.left + from, area.top, area.left + to, area.bottom};
    };
    const int length = isVertical ? area.height() : area.width();
    const int arrow = std::min(scrollBarWidth, length / 2), track = length - 2 * arrow;
    const double range = std::max(1.0, static_cast<double>(bar.most) - bar.least + 1),
                 most = std::max(1, farthest(bar));
    const int smallest = std::min(track, 20);
    const int thumb =
        std::clamp(static_cast<int>(track * std::min(1.0, bar.page / range)), smallest, std::max(smallest, track));
    const double moved = std::clamp((bar.position - bar.least) / most, 0.0, 1.0);
    const int start = arrow + static_cast<int>(std::lround((track - thumb) * moved));
    return {cut(0, arrow), cut(length - arrow, length), cut(arrow, length - arrow), cut(start, start + thumb)};
}

Rect barArea(const WindowRecord& window, bool isVertical) {
    const Rect client = clientArea(window);
    if (window.windowClass->isScrollBar) return client;
    return isVertical ? Rect{client.right, 0, client.right + scrollBarWidth, client.bottom}
                      : Rect{0, client.bottom, client.right, client.bottom + scrollBarWidth};
}

bool hasBar(const WindowRecord& window, bool isVertical) {
    if (window.windowClass->isScrollBar) return isVertical == ((window.style & 1) != 0);
    return window.bars[isVertical].visible;
}

// The bar as it is drawn. While the user drags the thumb, the mouse decides its position, not the window.
ScrollBar barShown(const WindowRecord& window, bool isVertical) {
    ScrollBar bar = window.bars[isVertical];
    if (held.window == window.handle && held.isVertical == isVertical && held.code == scrollTrack)
        bar.position = held.position;
    return bar;
}

int along(bool isVertical, Point at) { return isVertical ? at.y : at.x; }
int startOf(bool isVertical, const Rect& area) { return isVertical ? area.top : area.left; }

int positionAt(const ScrollBar& bar, const Rect& area, Point at) {
    const BarParts parts = partsOf(bar, area, held.isVertical);
    const int way =
        held.isVertical ? parts.track.height() - parts.thumb.height() : parts.track.width() - parts.thumb.width();
    const int place = along(held.isVertical, at) - startOf(held.isVertical, parts.track) - held.grip;
    if (way <= 0) return bar.least;
    return bar.least + static_cast<int>(std::int64_t{std::clamp(place, 0, way)} * farthest(bar) / way);
}

void tell(const WindowRecord& window, int code, int position = 0) {
    const bool isControl = window.windowClass->isScrollBar;
    sendMessage(isControl ? parentOf(window.handle) : window.handle,
                held.isVertical ? messageVerticalScroll : messageHorizontalScroll,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(packWords(code, position))),
                isControl ? static_cast<std::intptr_t>(window.handle) : 0);
}

void redraw(WindowRecord& window) {
    if (window.windowClass->isScrollBar)
        invalidate(window.handle);
    else if (isOnScreen(window))
        drawScrollBars(window);
}

int codeAt(const BarParts& parts, bool isVertical, Point at) {
    if (parts.back.contains(at)) return scrollLineUp;
    if (parts.forth.contains(at)) return scrollLineDown;
    if (parts.thumb.contains(at)) return scrollTrack;
    return along(isVertical, at) < startOf(isVertical, parts.thumb) ? scrollPageUp : scrollPageDown;
}

// Repeats a step while the mouse button is held down. Pauses if the mouse leaves the arrow that was pressed, or if the
// thumb reaches the mouse.
void repeat() {
    callEvery(nextRepeat, repeat);
    const WindowRef window = findWindow(held.window);
    if (!window) return callEvery(0, repeat);
    const Rect area = barArea(*window, held.isVertical);
    if (codeAt(partsOf(window->bars[held.isVertical], area, held.isVertical), held.isVertical, held.mouse) == held.code)
        tell(*window, held.code);
}

void press(WindowRecord& window, bool isVertical, Point at) {
    const ScrollBar& bar = window.bars[isVertical];
    const BarParts parts = partsOf(bar, barArea(window, isVertical), isVertical);
    const int code = codeAt(parts, isVertical, at);
    held = {window.handle, isVertical, code, along(isVertical, at) - startOf(isVertical, parts.thumb),
            bar.position,  at};
    if (code == scrollTrack) return redraw(window);
    callEvery(firstRepeat, repeat);
    tell(window, code);
}

void letGo() {
    callEvery(0, repeat);
    const WindowRef window = findWindow(held.window);
    if (window && held.code == scrollTrack) tell(*window, scrollThumb, held.position);
    if (window && !window->isDead) tell(*window, scrollEnd);
    held = {};
    if (window && !window->isDead) redraw(*window);
}

void drag(WindowRecord& window, Point at) {
    const int position = positionAt(window.bars[held.isVertical], barArea(window, held.isVertical), at);
    if (std::exchange(held.position, position) == position) return;
    redraw(window);
    tell(window, scrollTrack, position);
}

void draw(DeviceContext& device, const WindowRecord& window, bool isVertical) {
    const Rect area = barArea(window, isVertical);
    const ScrollBar bar = barShown(window, isVertical);
    const bool isHeld = held.window == window.handle && held.isVertical == isVertical,
               scrolls = window.enabled && farthest(bar) > 0;
    const BarParts parts = partsOf(bar, area, isVertical);
    device.fill(area, systemColor(colorScrollBar));
    if (scrolls) {
        const KeepState keep(device);
        const Rect thumb = parts.thumb.grownBy(isVertical ? -4 : -1, isVertical ? -1 : -4);
        const int round = std::min(thumb.width(), thumb.height());
        device.setPen(noPen);
        device.setBrush(
            {BrushStyle::solid, systemColor(isHeld && held.code == scrollTrack ? colorGrayText : colorButtonShadow)});
        device.roundRectangle(thumb, {round, round});
    }
    const auto arrow = [&](const Rect& place, ArrowDirection direction, int code) {
        const bool isPressed = isHeld && held.code == code;
        constexpr int margin = 5, smallest = 6;  // in a short bar, the margin shrinks, not the arrow
        drawArrow(device, place.grownBy(-std::min(margin, (std::min(place.width(), place.height()) - smallest) / 2)),
                  direction,
                  systemColor(!scrolls    ? colorButtonShadow
                              : isPressed ? colorHighlight
                                          : color3DDarkShadow));
    };
    arrow(parts.back, isVertical ? ArrowDirection::up : ArrowDirection::left, scrollLineUp);
    arrow(parts.forth, isVertical ? ArrowDirection::down : ArrowDirection::right, scrollLineDown);
}

}  // namespace

void drawScrollBars(WindowRecord& window) {
    if (window.windowClass->isScrollBar || (!window.bars[0].visible && !window.bars[1].visible)) return;
    Region visible(areaOnSurface(window));
    if (window.parent) visible &= visibleRegion(*window.parent, false);
    DeviceContext device(*topLevel(window).surface, clientCorner(window), visible);
    for (const bool isVertical : {false, true})
        if (window.bars[isVertical].visible) draw(device, window, isVertical);
    const Rect client = clientArea(window);
    if (window.bars[0].visible && window.bars[1].visible)
        device.fill(rectAt({client.right, client.bottom}, {scrollBarWidth, scrollBarWidth}),
                    systemColor(colorScrollBar));
}

bool heldScrollBarInput(Point at, unsigned message) {
    if (!held.window || message == messageMouseWheel) return false;
    const WindowRef window = findWindow(held.window);
    held.mouse = toClient(held.window, at);
    if (!window || message == messageLeftUp)
        letGo();
    else if (held.code == scrollTrack)
        drag(*window, held.mouse);
    return bool(window);
}

bool isOnScrollBar(WindowRecord& window, Point at) {
    const Point place = toClient(window.handle, at);
    return std::ranges::any_of(std::array{false, true}, [&](bool isVertical) {
        return hasBar(window, isVertical) && barArea(window, isVertical).contains(place);
    });
}

bool scrollBarInput(WindowRecord& window, Point at, unsigned message) {
    const Point place = toClient(window.handle, at);
    for (const bool isVertical : {false, true}) {
        if (!hasBar(window, isVertical) || !barArea(window, isVertical).contains(place)) continue;
        setCursor(CursorShape::arrow);
        const bool isDouble = message == messageLeftDouble || message == messageRightDouble;
        const bool isLeft = message == messageLeftDown || message == messageLeftDouble;
        const bool isPress = isLeft || message == messageRightDown || message == messageRightDouble;
        if (isPress && !window.windowClass->isScrollBar) {
            const unsigned told = !isLeft    ? messageFrameRightDown
                                  : isDouble ? messageFrameLeftDouble
                                             : messageFrameLeftDown;
            if (sendMessage(window.handle, told, 0, packWords(at.x, at.y)) != 0 || window.isDead) return true;
        }
        if (isLeft) press(window, isVertical, place);
        return message != messageMouseWheel && message != messageWheelAcross;
    }
    return false;
}

int heldScrollPosition() { return held.position; }

ScrollBar scrollBar(WindowHandle handle, ScrollDirection direction) {
    const WindowRef window = findWindow(handle);
    return window ? window->bars[static_cast<std::size_t>(direction)] : ScrollBar();
}

void setScrollBar(WindowHandle handle, ScrollDirection direction, const ScrollBar& bar) {
    const WindowRef window = findWindow(handle);
    if (!window) return;
    ScrollBar& kept = window->bars[static_cast<std::size_t>(direction)];
    if (kept == bar) return;
    const Size before = clientArea(*window).size();
    kept = bar;
    redraw(*window);
    setClientSize(*window, before);
}

namespace {

struct ScrollBarControl final : WindowControl {
    using WindowControl::WindowControl;

    bool isVertical() const { return has(1); }
    AccessibleRole role() const override { return AccessibleRole::scrollBar; }
    void paint() override {
        WindowPaint paint(window);
        if (const WindowRef record = findWindow(window)) draw(paint.device, *record, isVertical());
        if (hasFocus()) paint.device.focusRectangle(clientRect(window));
    }
    int dialogKeys() const override { return wantsArrows; }
    void keyPressed(int key) override {
        static constexpr struct {
            int key, code;
        } codes[] = {{keyUp, scrollLineUp},      {keyLeft, scrollLineUp},   {keyDown, scrollLineDown},
                     {keyRight, scrollLineDown}, {keyPageUp, scrollPageUp}, {keyPageDown, scrollPageDown}};
        const auto found = std::ranges::find(codes, key, [](const auto& each) { return each.key; });
        if (found == std::end(codes)) return;
        sendMessage(parentOf(window), isVertical() ? messageVerticalScroll : messageHorizontalScroll,
                    static_cast<std::uintptr_t>(found->code), static_cast<std::intptr_t>(window));
    }
};

}  // namespace

constinit const WindowProcedure scrollBarProcedure = procedureOf<ScrollBarControl>;
