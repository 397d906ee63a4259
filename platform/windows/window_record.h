// What the window system keeps of a window. Only its own files look here.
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
    WindowHandle owner = 0;  // of a top-level window
    std::vector<WindowRecord*> children;

    std::uint32_t style = 0;
    Rect area;                   // within the parent's client area, or on the screen
    std::optional<Rect> within;  // the part of the parent's client area that it is cut by
    int id = 0;
    Text text, accessibleName;  // the second only where another one is heard
    void* data = nullptr;
    std::unordered_map<std::u16string, std::intptr_t> properties;
    std::shared_ptr<WindowControl> control;  // null: it is none
    bool visible = false, enabled = true, redraw = true;
    bool isGoing = false, isDead = false;  // somebody destroys it; it is gone
    ScrollBar bars[2];

    std::unique_ptr<PixelSurface> surface;  // of a top-level window
    Region update;                          // of the client area
    std::vector<Rect> overlay;
    WindowHandle lastFocus = 0;  // within a top-level window
    bool changed = false;        // a top-level window has to be shown again
    int holders = 0;
};

// Keeps the record until the last call on it has returned. Every message makes one, so it counts by itself: windows
// belong to one thread, and a shared_ptr would pay for more.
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
std::map<WindowHandle, WindowRef>& allWindows();  // in the order of their making

// Places in pixels of the top-level window's surface.
Point clientCorner(const WindowRecord& window);
Rect clientArea(const WindowRecord& window);  // size only
WindowRecord& topLevel(WindowRecord& window);
Rect seenArea(const WindowRecord& window);       // what nothing cuts off of its area
Rect areaOnSurface(const WindowRecord& window);  // with its scroll bars, as far as it is seen
Region visibleRegion(WindowRecord& window, bool withoutChildren);
bool isOnScreen(const WindowRecord& window);            // and painted
void setClientSize(WindowRecord& window, Size before);  // tells the procedure when it is another one

// Scroll bars. The input functions answer whether a bar took it.
void drawScrollBars(WindowRecord& window);
bool scrollBarInput(WindowRecord& window, Point at, unsigned message);
bool isOnScrollBar(WindowRecord& window, Point at);
bool heldScrollBarInput(Point at, unsigned message);  // the bar that the mouse holds, wherever it is

// Calls a function again and again, apart from the timers of windows. 0: no more.
void callEvery(int milliseconds, void (*step)());

void endTyping();                          // she does something else, which comes neither as key nor as click
int newestInputStep();                     // of a person: one that came, though it may wait
void activateWindow(WindowHandle window);  // a person goes to another top-level window, or with 0 to another program
void claimWindowThread();                  // they belong to this thread
void forgetWindow(WindowHandle window);    // focus, capture, timers and messages of a dead one
bool paintWindows();                       // whether something was to paint

// Tells whether this thread has the windows. If no thread has any yet, they belong to this one until the end of the
// scope, so that it can ask the user something.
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
