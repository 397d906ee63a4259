/*
 * Keeps the windows of the program by handle and carries them from creation through moving,
 * showing and enabling to their end. Functions look the handle up with findWindow, and an unknown
 * one gives 0, something empty or no effect. A window with a parent is in that parent's list of
 * children; one without has a surface of its own, is shown on the display and may have an owner.
 * Procedures may destroy windows during any message, so functions hold a WindowRef across
 * sendMessage and test isDead before they go on.
 */
#include "platform/windows/window.h"

#include "platform/text/unicode.h"
#include "platform/windows/display.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <deque>
#include <string>
#include <utility>

namespace {

// Windows point at the classes in byName, and each class has a view of its name in names. Neither
// container moves its elements when it grows, so both stay valid.
struct Classes {
    std::unordered_map<Text, WindowClass, NameHash, SameName> byName;
    std::deque<std::u16string> names;
};
Classes& classes() {
    // Never freed, so it can still be used while other static objects are being destroyed.
    static Classes* const all = new Classes;
    return *all;
}

// Counts up before each use, so 0 stays free to mean no window and an old handle does not come to
// mean a newer window.
WindowHandle lastHandle = 0;

int barWidth(const WindowRecord& window, ScrollDirection direction) {
    // A window that is a scroll bar itself gives up no room for its bars.
    const bool takesRoom = window.bars[static_cast<std::size_t>(direction)].visible && !window.windowClass->isScrollBar;
    return takesRoom ? scrollBarWidth : 0;
}
// Returns the width of the frame that we draw. Windows with a caption get theirs from the desktop.
int frameWidth(const WindowRecord& window) {
    return (window.parent || (window.style & stylePopup)) && (window.style & styleBorder) ? borderWidth : 0;
}

void detach(WindowRecord& window) {
    if (window.parent) std::erase(window.parent->children, &window);
    window.parent = nullptr;
}

void markDead(WindowRecord& window) {
    window.isDead = true;
    // If the user returns to the top-level window later, the parent gets the focus instead.
    if (WindowRecord& top = topLevel(window); window.parent && top.lastFocus == window.handle)
        top.lastFocus = window.parent->handle;
    forgetWindow(window.handle);
    // This may drop the last reference but the caller's, so the caller must hold one.
    allWindows().erase(window.handle);
}

// Sends messageDestroy to the window first, and then to its children. Their procedures may destroy other windows, too.
void destroyTree(const WindowRef& window) {
    // Marked before the message, so a second call for the same window does nothing. The window
    // stays in allWindows until markDead, so its procedure can still use the handle during
    // messageDestroy.
    if (std::exchange(window->isDead, true)) return;
    sendMessage(window->handle, messageDestroy);
    // Takes the last child anew each time, because procedures may change the list meanwhile.
    while (!window->children.empty()) {
        WindowRecord* const child = window->children.back();
        if (const WindowRef kept = findWindow(child->handle)) destroyTree(kept);
        // The child may be gone by now, so its address is only compared. The loop relies on this
        // line to come to an end.
        std::erase(window->children, child);
    }
    markDead(*window);
}

}  // namespace

std::map<WindowHandle, WindowRef>& allWindows() {
    static auto* const all = new std::map<WindowHandle, WindowRef>;
    return *all;
}

WindowRef findWindow(WindowHandle window) {
    // Reports of other threads have no window. They must not read the list of windows, because it may be changing.
    if (window == 0) return nullptr;
    const auto found = allWindows().find(window);
    return found == allWindows().end() ? nullptr : found->second;
}

void registerWindowClass(const WindowClass& windowClass) {
    Classes& all = classes();
    // Registering a name again changes the class in place. Existing windows then see its new
    // cursor, but keep the procedure they have.
    WindowClass& kept = all.byName[lowerCase(Text(windowClass.name))];
    kept = windowClass;
    // The view copied from the caller may not last, so the name is kept here, in lower case.
    kept.name = all.names.emplace_back(lowerCase(Text(windowClass.name)).view());
}
bool isWindowClass(std::u16string_view name) { return classes().byName.contains(Text(name)); }

WindowHandle createWindow(const NewWindow& wanted) {
    // Must come before the class is looked up, or the controls' own classes might not be found.
    registerControls();
    claimWindowThread();
    const auto named = classes().byName.find(Text(wanted.className));
    const WindowRef parent = findWindow(wanted.parent);
    const bool isChild = (wanted.style & styleChild) != 0;
    // A child needs an existing parent. For other windows the parent asked for becomes the owner
    // and may be 0.
    if (named == classes().byName.end() || (isChild && !parent)) return 0;

    const WindowRef window = new WindowRecord;
    window->handle = ++lastHandle;
    window->windowClass = &named->second;
    window->procedure = named->second.procedure;
    window->style = wanted.style;
    // Keeps width and height from being negative: left 10 and right 5 become 10 and 10.
    window->area = {wanted.area.left, wanted.area.top, std::max(wanted.area.left, wanted.area.right),
                    std::max(wanted.area.top, wanted.area.bottom)};
    window->id = wanted.id;
    window->text = Text(wanted.text);
    window->enabled = !(wanted.style & styleDisabled);
    window->bars[0].visible = (wanted.style & styleHorizontalScroll) != 0;
    window->bars[1].visible = (wanted.style & styleVerticalScroll) != 0;
    if (isChild) {
        window->parent = parent.get();
        parent->children.push_back(window.get());
    } else {
        // Kept as a handle and looked up when needed, so an owner that is gone is simply not
        // found.
        window->owner = wanted.parent;
        window->surface = std::make_unique<PixelSurface>(window->area.size());
    }
    // Must come before messageCreate, because the procedure already uses the handle.
    allWindows().emplace(window->handle, window);

    const std::intptr_t answer =
        sendMessage(window->handle, messageCreate, 0, reinterpret_cast<std::intptr_t>(wanted.creation));
    // The procedure may have destroyed its own window. An answer of -1 refuses the creation, and
    // the window is then destroyed here.
    if (window->isDead) return 0;
    if (answer == -1) {
        destroyWindow(window->handle);
        return 0;
    }
    // Measured only now, as messageCreate may have changed the area. Each window hears its size
    // and place once at the start, even if nothing has moved.
    const Size size = clientArea(*window).size();
    sendMessage(window->handle, messageSize, 0, packWords(size.width, size.height));
    sendMessage(window->handle, messageMove, 0, packWords(window->area.left, window->area.top));
    if (wanted.style & styleVisible) showWindow(window->handle, true, !isChild);
    return window->isDead ? 0 : window->handle;
}

// The windows that are owned by this one, or by a window in it, such as the list of a control.
static std::vector<WindowHandle> ownedBelow(const WindowRecord& window) {
    // Handles are collected first, because what callers do with them can change allWindows.
    std::vector<WindowHandle> owned;
    for (const auto& [handle, record] : allWindows()) {
        // Climbs from the owner through its parents. A list owned by a drop-down in a dialog is
        // found for the dialog, since the drop-down's parent is the dialog. Owners of owners are
        // not followed; destroyWindow reaches those by calling itself.
        const WindowRecord* owner = record->owner ? findWindow(record->owner).get() : nullptr;
        while (owner && owner != &window) owner = owner->parent;
        if (owner) owned.push_back(handle);
    }
    return owned;
}

bool destroyWindow(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    if (!window || std::exchange(window->isGoing, true)) return false;  // its procedure may call this function again
    // Hidden while it is still whole, so that showWindow can hand the focus on to its parent or
    // owner.
    if (window->visible) showWindow(handle, false);
    // A procedure may have destroyed the parent during the hiding, and this window with it.
    if (window->isDead) return true;
    for (const WindowHandle owned : ownedBelow(*window)) destroyWindow(owned);
    destroyTree(window);
    // Must come before detach, which clears the parent and would make a child look like a
    // top-level window.
    if (!window->parent) hideOnDisplay(handle);
    detach(*window);
    return true;
}

bool isWindow(WindowHandle window) { return bool(findWindow(window)); }

// Each window up to the top must be visible, but owners do not count. An unknown handle gives
// false.
bool isVisible(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    for (const WindowRecord* each = window.get(); each; each = each->parent)
        if (!each->visible) return false;
    return bool(window);
}

// A control in a disabled dialog counts as disabled, even if its own flag is set.
bool isEnabled(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    for (const WindowRecord* each = window.get(); each; each = each->parent)
        if (!each->enabled) return false;
    return bool(window);
}

WindowHandle parentOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    // The owner is given only if there is no parent, so a result other than 0 does not prove that
    // the window is a child.
    return !window ? 0 : window->parent ? window->parent->handle : window->owner;
}

WindowRecord& topLevel(WindowRecord& window) { return window.parent ? topLevel(*window.parent) : window; }

WindowHandle topLevelOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? topLevel(*window).handle : 0;
}

std::vector<WindowHandle> childrenOf(WindowHandle handle) {
    // A copy, so callers may destroy windows while they go through it. The order is that of
    // creation, except where raiseWindow has moved one to the end.
    std::vector<WindowHandle> children;
    if (const WindowRef window = findWindow(handle))
        for (const WindowRecord* child : window->children) children.push_back(child->handle);
    return children;
}

Text classOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? Text(window->windowClass->name) : Text();
}
int idOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? window->id : 0;
}
std::uint32_t styleOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? window->style : 0;
}
void setStyle(WindowHandle handle, std::uint32_t style) {
    // Only the bits change. Visibility, enabling and scroll bars were taken from the style at
    // creation and stay as they are, and nothing is redrawn.
    if (const WindowRef window = findWindow(handle)) window->style = style;
}
CursorShape classCursorOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? window->windowClass->cursor : CursorShape::arrow;
}

void* windowData(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? window->data : nullptr;
}
void setWindowData(WindowHandle handle, void* data) {
    if (const WindowRef window = findWindow(handle)) window->data = data;
}
std::intptr_t windowProperty(WindowHandle handle, std::u16string_view name) {
    const WindowRef window = findWindow(handle);
    if (!window) return 0;
    const auto found = window->properties.find(std::u16string(name));
    return found == window->properties.end() ? 0 : found->second;
}
void setWindowProperty(WindowHandle handle, std::u16string_view name, std::intptr_t value) {
    const WindowRef window = findWindow(handle);
    if (!window) return;
    // A value of 0 is the same as no property, so it is removed and not stored.
    if (value)
        window->properties[std::u16string(name)] = value;
    else
        window->properties.erase(std::u16string(name));
}

WindowProcedure replaceProcedure(WindowHandle handle, WindowProcedure procedure) {
    const WindowRef window = findWindow(handle);
    // The caller gets the old procedure and can pass messages on to it. classProcedureOf still
    // gives that of the class.
    return window ? std::exchange(window->procedure, procedure) : nullptr;
}
WindowProcedure classProcedureOf(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? window->windowClass->procedure : nullptr;
}

// Positions

Rect clientArea(const WindowRecord& window) {
    // The frame counts on both sides. If frame and bar need more than there is, the size is 0 and
    // not negative.
    const int frame = 2 * frameWidth(window);
    return {0, 0, std::max(0, window.area.width() - frame - barWidth(window, ScrollDirection::vertical)),
            std::max(0, window.area.height() - frame - barWidth(window, ScrollDirection::horizontal))};
}

// Measured from the corner of the top-level window. Without frames, a child at (10, 20) with a
// window at (5, 5) in it gives (15, 25) for the inner one.
Point clientCorner(const WindowRecord& window) {
    const int frame = frameWidth(window);
    if (!window.parent) return {frame, frame};
    const Point corner = clientCorner(*window.parent);
    return {corner.x + window.area.left + frame, corner.y + window.area.top + frame};
}

Rect clientRect(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    return window ? clientArea(*window) : Rect();
}

Point toScreen(WindowHandle handle, Point client) {
    const WindowRef window = findWindow(handle);
    if (!window) return client;
    const Point corner = clientCorner(*window);
    const Rect& frame = topLevel(*window).area;
    return {client.x + corner.x + frame.left, client.y + corner.y + frame.top};
}
Point toClient(WindowHandle handle, Point screen) {
    // The corner of an unknown window is (0, 0), so the point comes back unchanged.
    const Point corner = toScreen(handle, {});
    return {screen.x - corner.x, screen.y - corner.y};
}

Rect windowRect(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    if (!window) return {};
    // The area of a child counts from its parent's client corner, that of a top-level window from
    // the screen's.
    return rectAt(window->parent ? toScreen(window->parent->handle, {window->area.left, window->area.top})
                                 : Point{window->area.left, window->area.top},
                  window->area.size());
}

void setClientSize(WindowRecord& window, Size before) {
    // The caller must measure the size before its change and pass it in. The message is sent only
    // if the client size really differs.
    const Size now = clientArea(window).size();
    if (now == before) return;
    invalidate(window.handle);
    sendMessage(window.handle, messageSize, 0, packWords(now.width, now.height));
}

Rect nearestArea(Point corner, Size size) {
    // Messages carry places as signed and lengths as unsigned 16-bit words, so x 40000 becomes
    // 32767 and a width of 70000 becomes 65535.
    const auto place = [](int wanted) { return std::clamp(wanted, -0x8000, 0x7FFF); };
    const auto length = [](int wanted) { return std::clamp(wanted, 0, 0xFFFF); };
    return rectAt({place(corner.x), place(corner.y)}, {length(size.width), length(size.height)});
}

// Moves the open lists of controls in this window along with it.
static void moveListsOf(const WindowRecord& window, Point by) {
    for (const WindowHandle owned : ownedBelow(window))
        if (const WindowRef list = findWindow(owned); list && list->visible && (list->style & stylePopup))
            moveWindow(owned, list->area.movedBy(by));
}

void moveWindow(WindowHandle handle, const Rect& area) {
    const WindowRef window = findWindow(handle);
    if (!window || window->area == area) return;
    // Must be taken before the area changes, for setClientSize below.
    const Size before = clientArea(*window).size();
    const Rect old = std::exchange(
        window->area, {area.left, area.top, std::max(area.left, area.right), std::max(area.top, area.bottom)});
    if (window->surface) window->surface->resize(window->area.size());
    // The old place is included, since the parent has to repaint what the window uncovers.
    if (window->parent && window->visible) invalidate(window->parent->handle, Region(old) | Region(window->area));
    if (window->surface) moveOnDisplay(handle);
    const Point by = {area.left - old.left, area.top - old.top};
    // Only top-level windows have a surface, so moving a child leaves open lists where they are.
    if (by != Point() && window->surface) moveListsOf(*window, by);
    if (by != Point()) sendMessage(handle, messageMove, 0, packWords(area.left, area.top));
    // The procedure may have destroyed the window during messageMove.
    if (!window->isDead) setClientSize(*window, before);
}

void moveWindow(WindowHandle handle, const Rect& area, const Rect& within) {
    const WindowRef window = findWindow(handle);
    if (!window || !window->parent) return;
    // moveWindow below does nothing if the area is the same, so a change of the limits alone must
    // ask for the repaint here.
    if (std::exchange(window->within, within) != within && window->visible)
        invalidate(window->parent->handle, window->area);
    moveWindow(handle, area);
}

void raiseWindow(WindowHandle handle) {
    const WindowRef window = findWindow(handle);
    if (!window || !window->parent) return;
    auto& siblings = window->parent->children;
    std::erase(siblings, window.get());
    // Being last among the siblings is what raises it.
    siblings.push_back(window.get());
    invalidate(handle);
}

void showWindow(WindowHandle handle, bool visible, bool activate) {
    const WindowRef window = findWindow(handle);
    if (!window || window->visible == visible) return;
    // Sent before the flag changes, so the procedure still finds the old state. If it destroys the
    // window, nothing more is done.
    sendMessage(handle, messageShow, visible);
    if (window->isDead) return;
    window->visible = visible;
    if (window->parent) invalidate(window->parent->handle, window->area);
    if (visible) invalidate(handle);
    if (!window->parent) visible ? showOnDisplay(handle, activate) : hideOnDisplay(handle);
    if (visible && activate && !window->parent) returnFocus(handle);
    // The focus must not stay in a hidden window.
    if (visible || !focusWindow() || isVisible(focusWindow())) return;
    // A hidden window that is no popup returns the focus to its owner's top-level window. A popup,
    // such as a list, gives it to the owner itself below.
    if (!window->parent && window->owner && !(window->style & stylePopup))
        return returnFocus(topLevelOf(window->owner));
    setFocus(window->parent ? window->parent->handle : window->owner);
}

void enableWindow(WindowHandle handle, bool enabled) {
    const WindowRef window = findWindow(handle);
    if (!window || window->enabled == enabled) return;
    // Unlike in showWindow, the procedure finds the new state during the message.
    window->enabled = enabled;
    sendMessage(handle, messageEnable, enabled);
    invalidate(handle);
    // isEnabled looks at the parents too, so the focus is also taken from a control inside the
    // disabled window.
    if (!enabled && focusWindow() && !isEnabled(focusWindow())) setFocus(0);
}

Text windowText(WindowHandle handle) {
    Text text;
    // Asked by message and not read from the record, so a control can answer with a text that it
    // keeps itself.
    sendMessage(handle, messageGetText, 0, reinterpret_cast<std::intptr_t>(&text));
    return text;
}
void setWindowText(WindowHandle handle, std::u16string_view text) {
    // The message carries a pointer to a Text, which has to live until sendMessage returns.
    const Text kept(text);
    sendMessage(handle, messageSetText, 0, reinterpret_cast<std::intptr_t>(&kept));
}
