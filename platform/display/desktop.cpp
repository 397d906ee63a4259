/*
 * Asks the X server directly for what SDL does not tell, and writes some window properties itself.
 * Functions that take a window get SDL's connection and window number from onServer(), and give a
 * neutral answer or do nothing if the window is not on X11. Events take another path: the filter
 * set by listenToServer() sees them before SDL queues them, makes up lost mouse releases, and
 * drops the server's events other than keys and presses. keyOfServer() and pressTimeOfServer()
 * later read those with the same helpers.
 */
#include "platform/display/desktop.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <unistd.h>
#include <xkbcommon/xkbcommon.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

namespace {

struct OnServer {
    Display* display = nullptr;
    Window window = None;
};

OnServer onServer(SDL_Window* window) {
    SDL_SysWMinfo info;
    // SDL_GetWindowWMInfo() fails unless the caller has filled in the version first.
    SDL_VERSION(&info.version);
    const bool isKnown = window && SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
    return isKnown ? OnServer{info.info.x11.display, info.info.x11.window} : OnServer();
}

struct Close {
    void operator()(Display* display) const { XCloseDisplay(display); }
};
using Connection = std::unique_ptr<Display, Close>;

struct Free {
    void operator()(unsigned char* data) const { XFree(data); }
};

struct Property {
    std::unique_ptr<unsigned char, Free> data;
    Atom type = None;
    int bits = 0;
    unsigned long items = 0;

    // Xlib delivers items of 32 bits as an array of long, even where a long has 8 bytes, so the
    // cast must not be to a 32-bit type. A missing property, an index past the end and items of
    // another width all give 0, which is also None.
    unsigned long number(unsigned long at = 0) const {
        return at < items && bits == 32 ? reinterpret_cast<const unsigned long*>(data.get())[at] : 0;
    }
};

Property readProperty(Display* display, Window window, Atom name) {
    constexpr long all = 0x1FFFFFFF;  // in units of four bytes
    Property property;
    unsigned char* data = nullptr;
    unsigned long rest = 0;
    XGetWindowProperty(display, window, name, 0, all, False, AnyPropertyType, &property.type, &property.bits,
                       &property.items, &rest, &data);
    property.data.reset(data);
    return property;
}

const XEvent* toldBy(const SDL_Event& event) {
    const bool isOfServer = event.type == SDL_SYSWMEVENT && event.syswm.msg->subsystem == SDL_SYSWM_X11;
    return isOfServer ? &event.syswm.msg->msg.x11.event : nullptr;
}

const XKeyEvent* keyEventIn(const SDL_Event& event) {
    const XEvent* const told = toldBy(event);
    return told && (told->type == KeyPress || told->type == KeyRelease) ? &told->xkey : nullptr;
}

// Wheel movements come as buttons 4 and above, so the limit leaves only the left, middle and right
// buttons.
const XButtonEvent* pressIn(const SDL_Event& event) {
    const XEvent* const told = toldBy(event);
    return told && told->type == ButtonPress && told->xbutton.button <= Button3 ? &told->xbutton : nullptr;
}

// Adds the release of a mouse button that SDL has missed. If a button is released where one of our windows has just
// closed, SDL does not notice it, and would ignore the next press of this button. But events of mouse movements say
// which buttons are down.
void tellLostReleases(const XEvent& told) {
    if (told.type != MotionNotify && told.type != EnterNotify) return;
    // The server's button bits start at Button1Mask, those of SDL at bit 0. The division aligns
    // them: with only the right button down, 0x400 / 0x100 is 4, which is SDL_BUTTON(3).
    const unsigned down = (told.type == MotionNotify ? told.xmotion.state : told.xcrossing.state) / Button1Mask;
    const Uint32 believed = SDL_GetMouseState(nullptr, nullptr);
    for (const unsigned button : {Button1, Button2, Button3}) {
        if (!(believed & ~down & SDL_BUTTON(button))) continue;
        XEvent release = told;  // window, time and position are at the same offsets in all mouse events
        release.type = ButtonRelease;
        release.xbutton.button = button;
        XPutBackEvent(told.xany.display, &release);
    }
}

// Returns the visible character that a key types, or the name of the key if there is none.
std::string textOf(KeySym symbol) {
    std::array<char, 64> text = {};
    const auto code = static_cast<xkb_keysym_t>(symbol);
    const int size = xkb_keysym_to_utf8(code, text.data(), text.size());
    const auto first = static_cast<unsigned char>(text[0]);
    // The size includes the zero at the end, so 1 or less means no character. Enter gives a
    // control character, so its name "Return" is used. "ä" begins with 0xC3 and is kept, but as a
    // signed char that byte would be negative and fail the test.
    if (size <= 1 || first <= ' ' || first == 0x7F) xkb_keysym_get_name(code, text.data(), text.size());
    return text.data();
}

}  // namespace

double scaleOfDesktop() {
    constexpr double usual = 96, largest = 4;
    const Connection display(XOpenDisplay(nullptr));
    const char* const dots = display ? XGetDefault(display.get(), "Xft", "dpi") : nullptr;
    // 144 dots per inch give 1.5, and 480 give 4 rather than 5. Text that is no number reads as 0
    // and gives 1. The string belongs to the connection, which closes only after this line.
    return dots ? std::clamp(std::atof(dots) / usual, 1.0, largest) : 1;
}

Frame frameOf(SDL_Window* shown) {
    const auto [display, window] = onServer(shown);
    if (!display) return {};
    const Property sides = readProperty(display, window, XInternAtom(display, "_NET_FRAME_EXTENTS", False));
    const auto side = [&](unsigned long number) { return static_cast<int>(sides.number(number)); };
    // The property holds left, right, top and bottom in this order, as Frame does. Without it all
    // four are 0.
    return {side(0), side(1), side(2), side(3)};
}

bool hasWindowManager(SDL_Window* ofOurs) {
    Display* const display = onServer(ofOurs).display;
    if (!display) return true;
    const Atom itsWindow = XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False);
    return readProperty(display, DefaultRootWindow(display), itsWindow).number() != None;
}

bool isOtherProgramActive(SDL_Window* ofOurs) {
    Display* const display = onServer(ofOurs).display;
    if (!display) return false;
    const Atom activeWindow = XInternAtom(display, "_NET_ACTIVE_WINDOW", False),
               process = XInternAtom(display, "_NET_WM_PID", False);
    const Window active = readProperty(display, DefaultRootWindow(display), activeWindow).number();
    if (active == None) return false;
    // The window may have been closed in the meantime. Then assume that no other program is active.
    XWindowAttributes attributes;
    // Xlib's default error handler would end the program here if the window is gone. The test
    // counts on a handler that returns, such as that of surviveLostConnection().
    if (!XGetWindowAttributes(display, active, &attributes)) return false;
    // A window that does not state its process reads as 0, which is never ours, and so counts as
    // another program.
    return readProperty(display, active, process).number() != static_cast<unsigned long>(getpid());
}

void showsUnasked(SDL_Window* shown) {
    const auto [display, window] = onServer(shown);
    if (!display) return;
    // Time 0 tells the window manager not to focus the window when it appears. Xlib expects items
    // of 32 bits as long, hence the type.
    const unsigned long never = 0;
    XChangeProperty(display, window, XInternAtom(display, "_NET_WM_USER_TIME", False), XA_CARDINAL, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(&never), 1);
}

void leavesKeys(SDL_Window* shown) {
    const auto [display, window] = onServer(shown);
    if (!display) return;
    XWMHints hints = {};
    hints.flags = InputHint;  // `input` is false, so the window takes no keys
    XSetWMHints(display, window, &hints);
    // Support closing, but not WM_TAKE_FOCUS, with which the window manager would offer the focus.
    Atom canBeClosed = XInternAtom(display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(display, window, &canBeClosed, 1);
    showsUnasked(shown);
}

bool takesKeys(SDL_Window* shown) {
    const auto [display, window] = onServer(shown);
    if (!display) return false;
    Window focus = None;
    int afterwards = 0;
    XGetInputFocus(display, &focus, &afterwards);
    return focus == window;
}

void setTitleOfAnyLetters(SDL_Window* shown, const std::string& title) {
    const auto [display, window] = onServer(shown);
    if (!display) return;
    XChangeProperty(display, window, XInternAtom(display, "_NET_WM_NAME", False),
                    XInternAtom(display, "UTF8_STRING", False), 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(title.data()), static_cast<int>(title.size()));
}

void listenToServer() {
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    // A filter that returns 0 drops the event. Lost releases have to be found here, because the
    // server's mouse movements that reveal them are dropped right after.
    SDL_SetEventFilter(
        [](void*, SDL_Event* event) {
            if (const XEvent* told = toldBy(*event)) tellLostReleases(*told);
            // Of the server's own events, pass on only keys and presses of mouse buttons.
            return int{event->type != SDL_SYSWMEVENT || keyEventIn(*event) || pressIn(*event)};
        },
        nullptr);
}

std::optional<RawKeyEvent> keyOfServer(const SDL_Event& event) {
    const XKeyEvent* const told = keyEventIn(event);
    if (!told) return {};
    // XLookupString() takes a pointer that is not const, so it gets a copy.
    XKeyEvent key = *told;
    KeySym symbol = NoSymbol;
    XLookupString(&key, nullptr, 0, &symbol, nullptr);
    return RawKeyEvent{.isPressed = key.type == KeyPress,
                       .symbol = static_cast<unsigned>(symbol),
                       .modifiers = key.state,
                       .code = static_cast<int>(key.keycode),
                       .time = static_cast<unsigned>(key.time),
                       .text = textOf(symbol)};
}

std::uint32_t pressTimeOfServer(const SDL_Event& event) {
    const XButtonEvent* const press = pressIn(event);
    return press ? static_cast<std::uint32_t>(press->time) : 0;
}
