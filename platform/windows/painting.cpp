// What is seen of windows: parts that have to be painted, and scroll bars.
#include "platform/draw/controls.h"
#include "platform/windows/display.h"
#include "platform/windows/record.h"

#include <algorithm>
#include <utility>

namespace {

constexpr Color overlayColor = rgb(47, 111, 181);

Rect areaOnSurface(const WindowRecord& window) {  // with its scroll bars
    if (!window.parent) return rectAt({}, window.area.size());
    const Point corner = clientCorner(*window.parent);
    return window.area.movedBy(corner);
}

bool isOnScreen(const WindowRecord& window) {
    for (const WindowRecord* each = &window; each; each = each->parent)
        if (!each->visible || !each->redraw) return false;
    return true;
}

// The next window with something to paint, parents before their children.
WindowRecord* nextToPaint(WindowRecord& window) {
    if (!window.visible || !window.redraw) return nullptr;
    if (!window.update.empty()) return &window;
    for (WindowRecord* child : window.children)
        if (WindowRecord* found = nextToPaint(*child)) return found;
    return nullptr;
}

void drawBorder(WindowRecord& window) {
    const Rect area = areaOnSurface(window);
    if (!(window.style & styleBorder) || clientCorner(window) == Point{area.left, area.top}) return;
    Region visible(area);
    if (window.parent) visible &= visibleRegion(*window.parent, false);
    DeviceContext device(*topLevel(window).surface, {}, visible);
    device.fill(Region(area) -= Region(area.grownBy(-borderWidth)), systemColor(colorButtonShadow));
}

void paintOne(WindowRecord& window) {
    const WindowHandle handle = window.handle;
    drawBorder(window);
    drawScrollBars(window);
    sendMessage(handle, messagePaint);
    if (const WindowRef alive = findWindow(handle))
        alive->update = Region();  // one that does not paint is not asked again
}

void drawOverlays(WindowRecord& window, PixelSurface& onto) {
    DeviceContext device(onto, clientCorner(window), visibleRegion(window, false));
    for (const Rect& line : window.overlay) device.fill(line, overlayColor);
    for (WindowRecord* child : window.children)
        if (child->visible) drawOverlays(*child, onto);
}

bool hasOverlay(const WindowRecord& window) {
    return !window.overlay.empty() ||
           std::ranges::any_of(window.children, [](const WindowRecord* c) { return hasOverlay(*c); });
}

void present(WindowRecord& window) {
    const Rect changed = window.surface->takeChanged();
    Display* const shown = display();
    if (!shown || (changed.empty() && !std::exchange(window.changed, false))) return;
    if (!hasOverlay(window)) {
        shown->present(window.handle, window.surface->bitmap(), changed.empty() ? window.surface->area() : changed);
        return;
    }
    PixelSurface together(window.area.size());
    DeviceContext(together).draw(window.surface->bitmap(), Point());
    drawOverlays(window, together);
    shown->present(window.handle, together.bitmap(), together.area());
}

}  // namespace

Region visibleRegion(WindowRecord& window, bool withoutChildren) {
    const Point corner = clientCorner(window);
    Region visible = clientArea(window).movedBy(corner);
    if (withoutChildren)
        for (const WindowRecord* child : window.children)
            if (child->visible) visible -= Region(areaOnSurface(*child));
    for (WindowRecord* each = &window; each->parent; each = each->parent) {
        visible &= Region(clientArea(*each->parent).movedBy(clientCorner(*each->parent)));
        const auto& siblings = each->parent->children;
        for (auto above = std::ranges::find(siblings, each); above != siblings.end(); ++above)
            if (*above != each && (*above)->visible) visible -= Region(areaOnSurface(**above));
    }
    return visible;
}

void invalidate(WindowHandle handle, const Region& area) {
    const WindowRef window = findWindow(handle);
    if (!window || !window->visible) return;
    window->update |= area & Region(clientArea(*window));
    for (WindowRecord* child : window->children) {  // they lie in the same pixels
        const Region inner = area.movedBy({-child->area.left, -child->area.top});
        if (child->visible && inner.meets(rectAt({}, child->area.size()))) invalidate(child->handle, inner);
    }
}
void invalidate(WindowHandle handle) { invalidate(handle, Region(clientRect(handle))); }
void validate(WindowHandle handle) {
    if (const WindowRef window = findWindow(handle)) window->update = Region();
}
Region updateRegion(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? window->update : Region();
}

void updateWindow(WindowHandle handle) {
    for (;;) {
        const WindowRef window = findWindow(handle);
        if (!window || !isOnScreen(*window)) return;
        WindowRecord* const next = nextToPaint(*window);
        if (!next) {
            WindowRecord& top = topLevel(*window);
            return present(top);
        }
        paintOne(*next);
    }
}

bool paintWindows() {
    bool wasPainted = false;
    for (const auto& [handle, window] : std::map(allWindows())) {
        if (window->parent || window->isDead || !window->visible) continue;
        wasPainted |= nextToPaint(*window) != nullptr;
        updateWindow(handle);
    }
    return wasPainted;
}

void setRedraw(WindowHandle window, bool redraw) { sendMessage(window, messageSetRedraw, redraw); }

void scrollWindow(WindowHandle handle, const Rect& area, Point by) {
    const WindowRef window = findWindow(handle);
    if (!window || !isOnScreen(*window)) return;
    const Region waiting = window->update & Region(area);  // not painted yet: moves along
    window->update -= waiting;
    Region uncovered = deviceOf(handle).scroll(area, by);
    uncovered |= waiting.movedBy(by) & Region(area);
    window->update |= uncovered & Region(clientArea(*window));
}

namespace {

DeviceContext deviceFor(WindowHandle handle, bool onlyUpdate) {
    static PixelSurface nowhere({0, 0});
    const WindowRef window = findWindow(handle);
    if (!window || !isOnScreen(*window)) return DeviceContext(nowhere);
    const Point corner = clientCorner(*window);
    Region visible = visibleRegion(*window, true);
    if (onlyUpdate) visible &= window->update.movedBy(corner);
    return DeviceContext(*topLevel(*window).surface, corner, visible);
}

}  // namespace

DeviceContext deviceOf(WindowHandle window) { return deviceFor(window, false); }

WindowPaint::WindowPaint(WindowHandle window) : device(deviceFor(window, true)), area(updateRegion(window).bounds()) {
    validate(window);
}

void setOverlay(WindowHandle handle, std::vector<Rect> lines) {
    const WindowRef window = findWindow(handle);
    if (!window || window->overlay == lines) return;
    window->overlay = std::move(lines);
    topLevel(*window).changed = true;
    present(topLevel(*window));
}

WindowHandle windowAt(Point screen) {
    WindowRecord* found = nullptr;
    for (const auto& [handle, window] : allWindows())  // the newest lies on top
        if (!window->parent && window->visible && window->area.contains(screen)) found = window.get();
    while (found) {
        const Point corner = toClient(found->handle, screen);
        WindowRecord* inner = nullptr;
        for (WindowRecord* child : found->children)
            if (child->visible && child->area.contains(corner)) inner = child;
        if (!inner) return found->handle;
        found = inner;
    }
    return 0;
}

// Scroll bars

namespace {

struct BarParts {
    Rect back, forth, track, thumb;
};

BarParts partsOf(const ScrollBar& bar, const Rect& area, bool isVertical) {
    const auto cut = [&](int from, int to) {
        return isVertical ? Rect{area.left, area.top + from, area.right, area.top + to}
                          : Rect{area.left + from, area.top, area.left + to, area.bottom};
    };
    const int length = isVertical ? area.height() : area.width();
    const int arrow = std::min(scrollBarWidth, length / 2);
    const int track = length - 2 * arrow;
    const double range = std::max(1, bar.most - bar.least + 1);
    const int smallest = std::min(track, 20);
    const int thumb =
        std::clamp(static_cast<int>(track * std::min(1.0, bar.page / range)), smallest, std::max(smallest, track));
    const double most = std::max(1.0, range - std::max(1, bar.page));
    const int start =
        arrow + static_cast<int>((track - thumb) * std::clamp((bar.position - bar.least) / most, 0.0, 1.0));
    return {cut(0, arrow), cut(length - arrow, length), cut(arrow, length - arrow), cut(start, start + thumb)};
}

Rect barArea(const WindowRecord& window, bool isVertical) {
    const Rect client = clientArea(window);
    return isVertical ? Rect{client.right, 0, client.right + scrollBarWidth, client.bottom}
                      : Rect{0, client.bottom, client.right, client.bottom + scrollBarWidth};
}

int positionAt(const ScrollBar& bar, const Rect& area, bool isVertical, Point at) {
    const BarParts parts = partsOf(bar, area, isVertical);
    const int way =
        isVertical ? parts.track.height() - parts.thumb.height() : parts.track.width() - parts.thumb.width();
    const int place = isVertical ? at.y - parts.track.top - parts.thumb.height() / 2
                                 : at.x - parts.track.left - parts.thumb.width() / 2;
    const int most = std::max(0, bar.most - bar.least + 1 - std::max(1, bar.page));
    return way <= 0 ? bar.least : bar.least + static_cast<int>(std::int64_t{std::clamp(place, 0, way)} * most / way);
}

struct Dragged {  // the thumb that the mouse holds
    WindowHandle window = 0;
    bool isVertical = false;
} dragged;

void sendScroll(const WindowRecord& window, bool isVertical, int code, int position = 0) {
    sendMessage(window.handle, isVertical ? messageVerticalScroll : messageHorizontalScroll,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(halves(code, position))));
}

void pressBar(const WindowRecord& window, bool isVertical, Point at) {
    const BarParts parts = partsOf(window.bars[isVertical], barArea(window, isVertical), isVertical);
    if (parts.thumb.contains(at))
        dragged = {window.handle, isVertical};
    else if (parts.back.contains(at))
        sendScroll(window, isVertical, scrollLineUp);
    else if (parts.forth.contains(at))
        sendScroll(window, isVertical, scrollLineDown);
    else
        sendScroll(window, isVertical,
                   (isVertical ? at.y < parts.thumb.top : at.x < parts.thumb.left) ? scrollPageUp : scrollPageDown);
}

}  // namespace

void drawScrollBar(DeviceContext& device, const ScrollBar& bar, const Rect& area, bool isVertical) {
    const BarParts parts = partsOf(bar, area, isVertical);
    device.fill(area, systemColor(colorScrollBar));
    device.fill(parts.thumb.grownBy(isVertical ? -4 : -2, isVertical ? -2 : -4), systemColor(colorButtonShadow));
    const Color arrow = systemColor(colorGrayText);
    drawArrow(device, parts.back.grownBy(-4), isVertical ? ArrowDirection::up : ArrowDirection::left, arrow);
    drawArrow(device, parts.forth.grownBy(-4), isVertical ? ArrowDirection::down : ArrowDirection::right, arrow);
}

void drawScrollBars(WindowRecord& window) {
    if (!window.bars[0].visible && !window.bars[1].visible) return;
    const Point corner = clientCorner(window);
    Region visible(areaOnSurface(window));
    if (window.parent) visible &= visibleRegion(*window.parent, false);
    DeviceContext device(*topLevel(window).surface, corner, visible);
    for (const bool isVertical : {false, true})
        if (window.bars[isVertical].visible)
            drawScrollBar(device, window.bars[isVertical], barArea(window, isVertical), isVertical);
    const Rect client = clientArea(window);
    if (window.bars[0].visible && window.bars[1].visible)
        device.fill(rectAt({client.right, client.bottom}, {scrollBarWidth, scrollBarWidth}),
                    systemColor(colorScrollBar));
}

bool scrollBarInput(WindowRecord& window, Point at, unsigned message) {
    const Point place = toClient(window.handle, at);
    if (dragged.window) {
        const WindowRef held = findWindow(dragged.window);
        if (!held || message == messageLeftUp) {
            const Dragged ended = std::exchange(dragged, {});
            if (held) sendScroll(*held, ended.isVertical, scrollEnd);
        } else {
            const bool isVertical = dragged.isVertical;
            sendScroll(
                *held, isVertical, scrollTrack,
                positionAt(held->bars[isVertical], barArea(*held, isVertical), isVertical, toClient(held->handle, at)));
        }
        return true;
    }
    for (const bool isVertical : {false, true}) {
        if (!window.bars[isVertical].visible || !barArea(window, isVertical).contains(place)) continue;
        if (message == messageLeftDown) pressBar(window, isVertical, place);
        return message != messageMouseWheel;
    }
    return false;
}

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
    if (isOnScreen(*window)) drawScrollBars(*window);
    setClientSize(*window, before);
}
