// Windows: a tree of rectangles, each with a procedure that gets its messages.
//
// A message about a change, such as messageSize, is handled before the function that makes the change returns. A window
// procedure may destroy any window, even its own. The handle is invalid from then on, and is never used again. All
// functions accept invalid handles, and usually return 0, false or an empty value for them. All work is done on one
// thread.
//
// Without a display, windows work the same, on a screen of 1920 by 1080 pixels at 96 dots per inch. With a display,
// each top-level window is shown as a native window (see display.h).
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
    styleDialogFrame = 0x00400000,  // for top-level windows: has a fixed size, and stays above its owner
    // With styleDialogFrame: the window gets clicks, but its owner gets the keys. If the user cancels the window with
    // Escape, it gets messageCommand with answerCancel.
    styleLeavesKeys = 0x00080000,
    styleVerticalScroll = 0x00200000,
    styleHorizontalScroll = 0x00100000,
    styleGroup = 0x00020000,  // begins a group of controls; the arrow keys move the focus between its buttons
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
    busy  // work in the background: the user can go on
};

struct WindowClass {
    std::u16string_view name;  // upper and lower case are the same
    WindowProcedure procedure = nullptr;
    bool doubleClicks = false;
    bool repaintWhenSized = false;
    CursorShape cursor = CursorShape::arrow;
    int background = -1;       // number of a system colour; -1 if the procedure paints everything
    bool isScrollBar = false;  // the window is a scroll bar, vertical with style 1, and scrolls its parent
    bool isLabel = false;      // mouse events go to the window behind this one, unless this one has children
};
void registerWindowClass(const WindowClass& windowClass);
bool isWindowClass(std::u16string_view name);

struct NewWindow {
    std::u16string_view className;
    std::u16string_view text;
    std::uint32_t style = 0;
    Rect area;                // in the parent's client area, or on the screen
    WindowHandle parent = 0;  // for windows without styleChild: the owner
    int id = 0;
    void* creation = nullptr;  // passed on with messageCreate
};
WindowHandle createWindow(const NewWindow& window);  // 0 on failure; the procedure can refuse with -1 for messageCreate
bool destroyWindow(WindowHandle window);             // with its children, and the windows that it owns

// Properties of a window. 0, empty or false if it does not exist.
bool isWindow(WindowHandle window);
bool isVisible(WindowHandle window);  // also false inside a hidden window
bool isEnabled(WindowHandle window);
WindowHandle parentOf(WindowHandle window);
WindowHandle topLevelOf(WindowHandle window);
std::vector<WindowHandle> childrenOf(WindowHandle window);  // the topmost one is last
Text classOf(WindowHandle window);                          // in lower case
int idOf(WindowHandle window);
std::uint32_t styleOf(WindowHandle window);
void setStyle(WindowHandle window, std::uint32_t style);
CursorShape classCursorOf(WindowHandle window);

// Data that other code stores with a window: a pointer, and numbers with names.
void* windowData(WindowHandle window);
void setWindowData(WindowHandle window, void* data);
std::intptr_t windowProperty(WindowHandle window, std::u16string_view name);
void setWindowProperty(WindowHandle window, std::u16string_view name, std::intptr_t value);  // 0 removes it

// Replaces the procedure of a window. Returns the previous one, to which the new procedure can pass messages.
WindowProcedure replaceProcedure(WindowHandle window, WindowProcedure procedure);
WindowProcedure classProcedureOf(WindowHandle window);

// Positions. Those in a client area count from its upper left corner.
Rect windowRect(WindowHandle window);  // on the screen, including scroll bars
Rect clientRect(WindowHandle window);
Point toScreen(WindowHandle window, Point client);
Point toClient(WindowHandle window, Point screen);
// The window that is visible at this position, 0 for none. Ignores labels (see WindowClass::isLabel). If top-level
// windows overlap, only the display knows which one is visible, and passes it as `seenThere`. Without `seenThere`, the
// newest window counts. Open lists are in front of all other windows.
WindowHandle windowAt(Point screen, WindowHandle seenThere = 0);
void moveWindow(WindowHandle window, const Rect& area);
// Moves a child window, and makes it visible only in the area `within` of its parent.
void moveWindow(WindowHandle window, const Rect& area, const Rect& within);
// Limits a position and a size to what fits into messages, which have 16 bits for each number.
Rect nearestArea(Point corner, Size size);
void raiseWindow(WindowHandle window);
void showWindow(WindowHandle window, bool visible = true, bool activate = true);
void enableWindow(WindowHandle window, bool enabled);
Text windowText(WindowHandle window);
void setWindowText(WindowHandle window, std::u16string_view text);
Rect screenAt(Point place);  // the screen at this position, without the part that the desktop uses

// These functions say which parts of a window have to be painted. It is painted when no more messages are waiting, or
// at once with updateWindow().
void invalidate(WindowHandle window);
void invalidate(WindowHandle window, const Region& area);
void validate(WindowHandle window);
Region updateRegion(WindowHandle window);
void updateWindow(WindowHandle window);
void setRedraw(WindowHandle window, bool redraw);
void scrollWindow(WindowHandle window, const Rect& area, Point by);  // also invalidates the parts that become visible

// To paint in response to messagePaint. The device is limited to the parts that have to be painted, without child
// windows.
class WindowPaint {
public:
    explicit WindowPaint(WindowHandle window);
    DeviceContext device;
    Rect area;  // a rectangle around everything that has to be painted
};
DeviceContext deviceOf(WindowHandle window);  // for drawing while no messagePaint is being handled

// Shows frames and lines in front of a window. They can change without painting the window again.
void setOverlay(WindowHandle window, std::vector<Rect> lines);

// Scroll bars of a window. Showing or hiding one changes the client area, and the window gets messageSize before the
// call returns.
struct ScrollBar {
    int least = 0, most = 0, page = 0, position = 0;
    bool visible = false;
    friend bool operator==(const ScrollBar&, const ScrollBar&) = default;
};
enum class ScrollDirection : std::uint8_t { horizontal, vertical };
ScrollBar scrollBar(WindowHandle window, ScrollDirection direction);
void setScrollBar(WindowHandle window, ScrollDirection direction, const ScrollBar& bar);
// Returns the exact position of the thumb. Call this when a message reports that the user drags or releases the thumb,
// because the message has only 16 bits for the position.
int heldScrollPosition();

// Sizes of frames and scroll bars, in pixels.
constexpr int sizingFrameWidth = 4, borderWidth = 1, scrollBarWidth = 16, captionButtonWidth = 18;
