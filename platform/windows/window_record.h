// The properties of a window. Only files of this folder, tests and benchmarks use this.
#pragma once

#include "platform/windows/queue.h"

#include <map>
#include <optional>
#include <unordered_map>
#include <utility>

struct WindowControl;

struct WindowRecord {
    WindowHandle handle = 0;
    const WindowClass* windowClass = nullptr;
    WindowProcedure procedure = nullptr;
    WindowRecord* parent = nullptr;
    WindowHandle owner = 0;  // only for top-level windows
    std::vector<WindowRecord*> children;

    std::uint32_t style = 0;
    Rect area;                   // within the parent's client area, or on the screen
    std::optional<Rect> within;  // the window is visible only in this part of the parent's client area
    int id = 0;
    // `text` is the text of the window, unless its control stores the text itself (see WindowControl::ownText()). If
    // `accessibleName` is not empty, screen readers read it as the name of the window.
    Text text, accessibleName;
    void* data = nullptr;
    std::unordered_map<std::u16string, std::intptr_t> properties;
    std::shared_ptr<WindowControl> control;  // null if the window is not a control
    bool visible = false, enabled = true, redraw = true;
    // `isGoing`: destroyWindow() was called; `isDead`: messageDestroy was sent, or is being handled
    bool isGoing = false, isDead = false;
    ScrollBar bars[2];

    std::unique_ptr<PixelSurface> surface;  // only for top-level windows; child windows are drawn on it, too
    Region update;                          // the part of the client area that has to be painted
    std::vector<Rect> overlay;
    // For top-level windows: which window in it had the focus last. If that window is destroyed, this becomes its
    // parent.
    WindowHandle lastFocus = 0;
    bool changed = false;  // for top-level windows: has to be shown again, even if nothing was painted
    int holders = 0;
};

// A reference to a window. The record exists until the last reference is gone, even if the window was destroyed before.
// Each message makes a reference, so the counter must be fast. That of std::shared_ptr is slower, because it also works
// for several threads.
class WindowRef {
public:
    WindowRef(WindowRecord* window = nullptr) : window_(window) {
        if (window_) ++window_->holders;
    }
    WindowRef(const WindowRef& other) : WindowRef(other.window_) {}
    WindowRef(WindowRef&& other) noexcept : window_(std::exchange(other.window_, nullptr)) {}
    WindowRef& operator=(WindowRef other) noexcept {
        std::swap(window_, other.window_);
        return *this;
    }
    ~WindowRef() {
        if (window_ && --window_->holders == 0) delete window_;
    }

    WindowRecord* get() const { return window_; }
    WindowRecord& operator*() const { return *window_; }
    WindowRecord* operator->() const { return window_; }
    explicit operator bool() const { return window_ != nullptr; }

private:
    WindowRecord* window_;
};

WindowRef findWindow(WindowHandle window);
std::map<WindowHandle, WindowRef>& allWindows();  // in the order in which they were created

// Positions and areas of windows. Functions with "surface" or "visible" in their names, and clientCorner(), count in
// pixels of the top-level window's surface.
Point clientCorner(const WindowRecord& window);
Rect clientArea(const WindowRecord& window);  // begins at 0, 0
WindowRecord& topLevel(WindowRecord& window);
Rect seenArea(const WindowRecord& window);       // the part of WindowRecord::area that is inside WindowRecord::within
Rect areaOnSurface(const WindowRecord& window);  // as seenArea(), but on the surface; both areas include scroll bars
Region visibleRegion(WindowRecord& window, bool withoutChildren);
bool isOnScreen(const WindowRecord& window);  // whether the window is visible and setRedraw() allows painting
// Notifies the window if the size of its client area has changed.
void setClientSize(WindowRecord& window, Size before);

// Scroll bars. The functions for input return whether a bar has handled it.
void drawScrollBars(WindowRecord& window);
bool scrollBarInput(WindowRecord& window, Point at, unsigned message);
bool isOnScrollBar(WindowRecord& window, Point at);
// Passes mouse input on to the scroll bar on which the mouse button is held down, wherever the mouse is now. Returns
// false if there is no such scroll bar, and for messageMouseWheel.
bool heldScrollBarInput(Point at, unsigned message);

// Calls a function at regular intervals, without a timer of a window. 0 stops it.
void callEvery(int milliseconds, void (*step)());

// Keys that the user types one after the other count as one text (see typingStep()). Ends this text, so that later keys
// do not belong to it. Call this for an action that is neither a key nor a click, such as closing the window.
void endTyping();
int newestInputStep();  // number of the newest key or click, even if it is still waiting
// Gives the focus to the top-level window to which the user has changed, or to the dialog that blocks it. 0 stands for
// another application.
void activateWindow(WindowHandle window);
void claimWindowThread();  // from now on, windows belong to the calling thread
// Removes the timers, messages and waiting input of a destroyed window, and ends its focus and mouse capture.
void forgetWindow(WindowHandle window);
bool paintWindows();  // returns whether anything had to be painted

// Finds out whether windows belong to the calling thread. If they belong to no thread yet, they belong to this one
// until the end of the scope, so that it can show a message to the user.
class WindowThread {
public:
    WindowThread();
    ~WindowThread();
    WindowThread(const WindowThread&) = delete;
    WindowThread& operator=(const WindowThread&) = delete;
    bool isThis() const { return isThis_; }

private:
    bool isThis_ = false, isBorrowed_ = false;
};
