// Which parts of windows are visible, and which have to be painted.
#include "platform/windows/display.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <utility>

namespace {

constexpr Color overlayColor = rgb(47, 111, 181);

// The next window with something to paint, parents before their children.
WindowRecord* nextToPaint(WindowRecord& window) {
    // A window that is hidden or has its redrawing turned off also holds back its children. Their
    // update regions remain until it can be painted again.
    if (!window.visible || !window.redraw) return nullptr;
    if (!window.update.empty()) return &window;
    for (WindowRecord* child : window.children)
        if (WindowRecord* found = nextToPaint(*child)) return found;
    return nullptr;
}

// Draws the border outside the client area, where the window's own painting can't reach. If the
// client area begins at the very corner of the window, there is no room for a border.
void drawBorder(WindowRecord& window) {
    const Rect area = areaOnSurface(window);
    if (!(window.style & styleBorder) || clientCorner(window) == Point{area.left, area.top}) return;
    Region visible(area);
    // The children of the parent must not be cut out here, because this window is one of them.
    if (window.parent) visible &= visibleRegion(*window.parent, false);
    DeviceContext device(*topLevel(window).surface, {}, visible);
    // The whole area without its inner part leaves a frame of borderWidth pixels.
    device.fill(Region(area) -= Region(area.grownBy(-borderWidth)),
                systemColor(focusWindow() == window.handle ? colorHighlight : colorButtonShadow));
}

// The procedure may destroy the window while it handles the message, so the record is looked up
// again by its handle before it is changed.
void paintOne(WindowRecord& window) {
    const WindowHandle handle = window.handle;
    drawBorder(window);
    drawScrollBars(window);
    sendMessage(handle, messagePaint);
    if (const WindowRef alive = findWindow(handle))
        alive->update = Region();  // nothing is left to paint, even if the window has not painted itself
}

// Children are not cut out of the visible region, so the lines of a window also run across its
// children. The lines of the children come later and lie on top.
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
    // `changed` of the window is set by setOverlay(), which alters no pixels of the surface. It is
    // only read and reset if the surface has no changes. In that case the whole area is presented
    // below, so that old lines disappear.
    if (!shown || (changed.empty() && !std::exchange(window.changed, false))) return;
    if (!hasOverlay(window)) {
        shown->present(window.handle, window.surface->bitmap(), changed.empty() ? window.surface->area() : changed);
        return;
    }
    // The lines are drawn on a copy. The surface keeps the pixels under them, so lines can move or
    // vanish without any window being painted again.
    PixelSurface together(window.area.size());
    DeviceContext(together).draw(window.surface->bitmap(), Point());
    drawOverlays(window, together);
    shown->present(window.handle, together.bitmap(), together.area());
}

}  // namespace

Rect seenArea(const WindowRecord& window) {
    return window.within ? intersection(window.area, *window.within) : window.area;
}

// The surface belongs to the top-level window and begins at its corner. The area of a child is
// relative to the client area of its parent, so that corner is added.
Rect areaOnSurface(const WindowRecord& window) {
    if (!window.parent) return rectAt({}, window.area.size());
    return seenArea(window).movedBy(clientCorner(*window.parent));
}

bool isOnScreen(const WindowRecord& window) {
    for (const WindowRecord* each = &window; each; each = each->parent)
        if (!each->visible || !each->redraw) return false;
    return true;
}

// Returns the part of the client area that can be seen, in coordinates of the surface. Climbs to
// the top-level window, and at each level clips to the parent and cuts out the siblings that lie
// above.
Region visibleRegion(WindowRecord& window, bool withoutChildren) {
    const Point corner = clientCorner(window);
    Region visible = clientArea(window).movedBy(corner);
    if (withoutChildren)
        for (const WindowRecord* child : window.children)
            if (child->visible) visible -= Region(areaOnSurface(*child));
    for (WindowRecord* each = &window; each->parent; each = each->parent) {
        if (each->within) visible &= Region(areaOnSurface(*each));
        visible &= Region(clientArea(*each->parent).movedBy(clientCorner(*each->parent)));
        const auto& siblings = each->parent->children;
        // Later siblings lie above earlier ones. Of the children A, B and C, B loses the area of
        // C, but not that of A.
        for (auto above = std::ranges::find(siblings, each); above != siblings.end(); ++above)
            if (*above != each && (*above)->visible) visible -= Region(areaOnSurface(**above));
    }
    return visible;
}

// `area` is in client coordinates. An invisible window records nothing, and neither do its
// children.
void invalidate(WindowHandle handle, const Region& area) {
    const WindowRef window = findWindow(handle);
    if (!window || !window->visible) return;
    window->update |= area & Region(clientArea(*window));
    for (WindowRecord* child : window->children) {  // children are drawn on the same pixels
        // Converts to the coordinates of the child: for a child at (10, 20), the point (15, 25)
        // becomes (5, 5).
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
    // Painting a window can make it necessary to paint others. Stop after a number of paintings and leave the rest to
    // the next call, so that the user can still type.
    constexpr std::size_t timesEach = 4;
    // With 3 windows, this allows 12 paintings.
    std::size_t left = timesEach * allWindows().size();
    for (;;) {
        // Looked up again each time, because the last painting may have destroyed or hidden the
        // window.
        const WindowRef window = findWindow(handle);
        if (!window || !isOnScreen(*window)) return;
        WindowRecord* const next = left-- > 0 ? nextToPaint(*window) : nullptr;
        if (!next) {
            // Also reached if nothing had to be painted, because scrolling or drawing outside of
            // messagePaint may have changed the surface.
            WindowRecord& top = topLevel(*window);
            return present(top);
        }
        paintOne(*next);
    }
}

bool paintWindows() {
    bool wasPainted = false;
    // Goes through a copy, because painting may create or destroy windows, which would change the
    // map during the loop.
    for (const auto& [handle, window] : std::map(allWindows())) {
        if (window->parent || window->isDead || !window->visible) continue;
        // Must be asked before updateWindow(), which empties the update regions.
        wasPainted |= nextToPaint(*window) != nullptr;
        updateWindow(handle);
    }
    return wasPainted;
}

void setRedraw(WindowHandle window, bool redraw) { sendMessage(window, messageSetRedraw, redraw); }

// Moves the pixels that are already there, and marks for painting only what they leave uncovered.
void scrollWindow(WindowHandle handle, const Rect& area, Point by) {
    const WindowRef window = findWindow(handle);
    if (!window || !isOnScreen(*window)) return;
    const Region waiting = window->update & Region(area);  // not painted yet, so this part moves, too
    // Taken out at the old place and added again at the new one. If rows 50 to 60 are waiting and
    // the content moves up by 20, rows 30 to 40 have to be painted afterwards. What moves out of
    // `area` is dropped.
    window->update -= waiting;
    Region uncovered = deviceOf(handle).scroll(area, by);
    uncovered |= waiting.movedBy(by) & Region(area);
    window->update |= uncovered & Region(clientArea(*window));
}

namespace {

// For a window that is not on the screen, the device draws on an empty surface, so callers can
// draw without checking first.
DeviceContext deviceFor(WindowHandle handle, bool onlyUpdate) {
    static PixelSurface nowhere({0, 0});
    const WindowRef window = findWindow(handle);
    if (!window || !isOnScreen(*window)) return DeviceContext(nowhere);
    const Point corner = clientCorner(*window);
    // Children share the surface with their parent, so they are cut out to keep the parent from
    // drawing over them.
    Region visible = visibleRegion(*window, true);
    if (onlyUpdate) visible &= window->update.movedBy(corner);
    return DeviceContext(*topLevel(*window).surface, corner, visible);
}

}  // namespace

DeviceContext deviceOf(WindowHandle window) { return deviceFor(window, false); }

// Both members read the update region, so it can only be cleared once they are initialized.
WindowPaint::WindowPaint(WindowHandle window) : device(deviceFor(window, true)), area(updateRegion(window).bounds()) {
    validate(window);
}

void setOverlay(WindowHandle handle, std::vector<Rect> lines) {
    const WindowRef window = findWindow(handle);
    if (!window || window->overlay == lines) return;
    window->overlay = std::move(lines);
    // Without this, present() would return early, as no pixels of the surface have changed.
    topLevel(*window).changed = true;
    present(topLevel(*window));
}

// A popup under the point wins over other windows, whatever `seenThere` is. For the others,
// `seenThere` restricts the search to that window, unless it is 0.
static WindowRecord* topLevelAt(Point screen, WindowHandle seenThere) {
    WindowRecord *found = nullptr, *list = nullptr;
    for (const auto& [handle, window] : allWindows()) {
        if (window->parent || !window->visible || !window->area.contains(screen)) continue;
        if (window->style & stylePopup)
            list = window.get();
        else if (seenThere == 0 || handle == seenThere)
            found = window.get();
    }
    return list ? list : found;
}

// Descends from the top-level window to the innermost child at the point, converting the point to
// client coordinates at each level.
WindowHandle windowAt(Point screen, WindowHandle seenThere) {
    WindowRecord* found = topLevelAt(screen, seenThere);
    while (found) {
        const Point corner = toClient(found->handle, screen);
        WindowRecord* inner = nullptr;
        // The scroll bars of a window hide the parts of its children that are below them.
        for (WindowRecord* child : found->children) {
            // Labels without children are passed over, so that the point belongs to what is behind
            // them, such as the parent.
            const bool letsThrough = child->windowClass->isLabel && child->children.empty();
            const bool isThere = seenArea(*child).contains(corner) && clientArea(*found).contains(corner);
            // The last match stays, since later children lie above earlier ones, as in
            // visibleRegion().
            if (child->visible && isThere && !letsThrough) inner = child;
        }
        if (!inner) return found->handle;
        found = inner;
    }
    return 0;
}
