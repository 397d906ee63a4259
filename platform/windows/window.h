// Windows: a tree of rectangles, each with a procedure that gets its messages.
//
// Messages arrive before the call that causes them returns, so a program can rely on them. A window procedure may
// destroy any window, also its own: a handle is dead from then on, is never used again, and every function here takes
// dead and invented handles and answers its failure. All work runs on one thread.
//
// Without a display everything works the same on a screen of 1920 by 1080 pixels at 96 dots per inch. With one, each
// top-level window is shown as a native window (see display.h).
#pragma once

#include "platform/draw/surface.h"
#include "platform/text/text.h"
#include "platform/windows/messages.h"

#include <cstdint>
#include <string_view>
#include <vector>

using WindowHandle = std::uintptr_t;
using WindowProcedure = std::intptr_t (*)(WindowHandle window, unsigned message, std::uintptr_t word,
                                          std::intptr_t value);

enum WindowStyle : std::uint32_t {
    styleChild = 0x40000000,
    stylePopup = 0x80000000,
    styleVisible = 0x10000000,
    styleDisabled = 0x08000000,
    styleBorder = 0x00800000,
    styleDialogFrame = 0x00400000,  // of a top-level window: keeps its size, and stays above its owner
    styleLeavesKeys = 0x00080000,   // such a window above its owner takes clicks, and of the keys only Escape
    styleVerticalScroll = 0x00200000,
    styleHorizontalScroll = 0x00100000,
    styleGroup = 0x00020000,  // begins a group of controls that the arrow keys move in
    styleTabStop = 0x00010000,
};

enum class CursorShape : std::uint8_t {
    arrow,
    text,
    wait,
    cross,
    sizeAcross,
    sizeDown,
    sizeRising,
    sizeFalling,
    sizeAll,
    hand,
    no,
    help,
    split,
    column,
    row,
    up,
    busy  // an arrow: other work may go on
};

struct WindowClass {
    std::u16string_view name;  // in any case
    WindowProcedure procedure = nullptr;
    bool doubleClicks = false;
    bool repaintWhenSized = false;
    CursorShape cursor = CursorShape::arrow;
    int background = -1;       // index of a system colour; -1: the procedure paints everything
    bool isScrollBar = false;  // it is one itself, vertical with style 1, and scrolls its parent
    bool isLabel = false;      // the mouse passes through it to what lies behind
};
void registerWindowClass(const WindowClass& windowClass);
bool isWindowClass(std::u16string_view name);

struct NewWindow {
    std::u16string_view className;
    std::u16string_view text;
    std::uint32_t style = 0;
    Rect area;                // within the parent's client area, or on the screen
    WindowHandle parent = 0;  // of a window that is no child: its owner
    int id = 0;
    void* creation = nullptr;  // value of messageCreate
};
WindowHandle createWindow(const NewWindow& window);  // 0 when its procedure answered -1 to messageCreate
bool destroyWindow(WindowHandle window);             // with its children

// What is known of a window. 0, empty or false for a dead one.
bool isWindow(WindowHandle window);
bool isVisible(WindowHandle window);  // and all its parents
bool isEnabled(WindowHandle window);
WindowHandle parentOf(WindowHandle window);
WindowHandle topLevelOf(WindowHandle window);
std::vector<WindowHandle> childrenOf(WindowHandle window);  // the top one last
Text classOf(WindowHandle window);                          // lower case
int idOf(WindowHandle window);
std::uint32_t styleOf(WindowHandle window);
void setStyle(WindowHandle window, std::uint32_t style);
CursorShape classCursorOf(WindowHandle window);

// A word for whoever made the window, and values by name.
void* windowData(WindowHandle window);
void setWindowData(WindowHandle window, void* data);
std::intptr_t windowProperty(WindowHandle window, std::u16string_view name);
void setWindowProperty(WindowHandle window, std::u16string_view name, std::intptr_t value);  // 0 removes it

// The procedure can be replaced by one that calls the old one.
WindowProcedure replaceProcedure(WindowHandle window, WindowProcedure procedure);
WindowProcedure classProcedureOf(WindowHandle window);

// Places. Client areas count from their upper left corner.
Rect windowRect(WindowHandle window);  // on the screen, with scroll bars
Rect clientRect(WindowHandle window);
Point toScreen(WindowHandle window, Point client);
Point toClient(WindowHandle window, Point screen);
// What is seen at a place, 0 for none. Where top-level windows overlap, only the display knows which one that is;
// without its word the newest lies on top. Lists lie above all of them.
WindowHandle windowAt(Point screen, WindowHandle seenThere = 0);
void moveWindow(WindowHandle window, const Rect& area);
void moveWindow(WindowHandle window, const Rect& area, const Rect& within);  // a child that is seen only there
Rect nearestArea(Point corner, Size size);  // for what a program wants: messages tell places and sizes in 16 bits
void raiseWindow(WindowHandle window);
void showWindow(WindowHandle window, bool visible = true, bool activate = true);
void enableWindow(WindowHandle window, bool enabled);
Text windowText(WindowHandle window);
void setWindowText(WindowHandle window, std::u16string_view text);
Rect screenAt(Point place);  // what programs may use of the screen on which it lies

// What has to be painted again. Painting happens when the queue is empty, or at once with updateWindow.
void invalidate(WindowHandle window);
void invalidate(WindowHandle window, const Region& area);
void validate(WindowHandle window);
Region updateRegion(WindowHandle window);
void updateWindow(WindowHandle window);
void setRedraw(WindowHandle window, bool redraw);
void scrollWindow(WindowHandle window, const Rect& area, Point by);  // and invalidates what comes into view

// In the answer to messagePaint: the device reaches what has to be painted, without the children.
class WindowPaint {
public:
    explicit WindowPaint(WindowHandle window);
    DeviceContext device;
    Rect area;  // around all that has to be painted
};
DeviceContext deviceOf(WindowHandle window);  // at any other time

// Frames and lines over a window that come and go without painting it again.
void setOverlay(WindowHandle window, std::vector<Rect> lines);

// Scroll bars of a window. Hiding or showing one changes the client area, which is told before the call returns.
struct ScrollBar {
    int least = 0, most = 0, page = 0, position = 0;
    bool visible = false;
    friend bool operator==(const ScrollBar&, const ScrollBar&) = default;
};
enum class ScrollDirection : std::uint8_t { horizontal, vertical };
ScrollBar scrollBar(WindowHandle window, ScrollDirection direction);
void setScrollBar(WindowHandle window, ScrollDirection direction, const ScrollBar& bar);
// Where somebody holds the thumb, while it is told and when it is let go: messages carry only 16 bits of it.
int heldScrollPosition();

// Sizes of what windows are made of, in pixels.
constexpr int sizingFrameWidth = 4, borderWidth = 1, scrollBarWidth = 16, captionButtonWidth = 18;
