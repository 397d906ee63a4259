#include "platform/display/desktop.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

struct OnServer {
    Display* display = nullptr;
    Window window = None;
};

OnServer onServer(SDL_Window* window) {
    SDL_SysWMinfo info;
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

    unsigned long number(unsigned long at = 0) const {
        return at < items && bits == 32 ? reinterpret_cast<const unsigned long*>(data.get())[at] : 0;
    }
};

Property readProperty(Display* display, Window window, Atom name, bool takesAway = false) {
    constexpr long all = 0x1FFFFFFF;  // in units of four bytes
    Property property;
    unsigned char* data = nullptr;
    unsigned long rest = 0;
    XGetWindowProperty(display, window, name, 0, all, takesAway, AnyPropertyType, &property.type, &property.bits,
                       &property.items, &rest, &data);
    property.data.reset(data);
    return property;
}

// A text comes at once or, when it is long, in pieces: each is there when the property changes, and the next one comes
// when it was taken away. An empty one is the last.
class ClipboardReader {
public:
    explicit ClipboardReader(Display* display)
        : display_(display), window_(XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0)) {
        XSelectInput(display_, window_, PropertyChangeMask);
    }

    std::optional<std::string> read() {
        XConvertSelection(display_, atom("CLIPBOARD"), atom("UTF8_STRING"), place_, window_, CurrentTime);
        XEvent event;
        if (!waitFor(event, [](const XEvent& e) { return e.type == SelectionNotify; })) return {};
        if (event.xselection.property == None) return {};
        const Property first = readProperty(display_, window_, place_, true);
        std::string text;
        if (first.type != atom("INCR")) return append(text, first), text;
        for (;;) {
            const bool hasMore = waitFor(event, [this](const XEvent& e) {
                return e.type == PropertyNotify && e.xproperty.atom == place_ && e.xproperty.state == PropertyNewValue;
            });
            if (!hasMore) return {};  // half a text is none
            const Property piece = readProperty(display_, window_, place_, true);
            if (piece.items == 0) return text;
            append(text, piece);
        }
    }

private:
    static constexpr int patience = 2000;  // milliseconds for each piece

    Atom atom(const char* name) const { return XInternAtom(display_, name, False); }

    static void append(std::string& text, const Property& piece) {
        if (piece.bits == 8) text.append(reinterpret_cast<const char*>(piece.data.get()), piece.items);
    }

    template <class Wanted>
    bool waitFor(XEvent& event, Wanted isWanted) {
        const Uint32 end = SDL_GetTicks() + patience;
        for (;;) {
            while (XPending(display_) > 0) {
                XNextEvent(display_, &event);
                if (isWanted(event)) return true;
            }
            const int left = static_cast<int>(end - SDL_GetTicks());
            pollfd server = {ConnectionNumber(display_), POLLIN, 0};
            if (left <= 0 || poll(&server, 1, left) <= 0) return false;
        }
    }

    Display* const display_;
    const Window window_;
    const Atom place_ = atom("ORVEX_CLIPBOARD");
};

}  // namespace

double scaleOfDesktop() {
    constexpr double usual = 96, largest = 4;
    const Connection display(XOpenDisplay(nullptr));
    const char* const dots = display ? XGetDefault(display.get(), "Xft", "dpi") : nullptr;
    return dots ? std::clamp(std::atof(dots) / usual, 1.0, largest) : 1;
}

Frame frameOf(SDL_Window* shown) {
    const auto [display, window] = onServer(shown);
    if (!display) return {};
    const Property sides = readProperty(display, window, XInternAtom(display, "_NET_FRAME_EXTENTS", False));
    const auto side = [&](unsigned long number) { return static_cast<int>(sides.number(number)); };
    return {side(0), side(1), side(2), side(3)};
}

bool isOtherProgramActive(SDL_Window* ofOurs) {
    Display* const display = onServer(ofOurs).display;
    if (!display) return false;
    const Atom activeWindow = XInternAtom(display, "_NET_ACTIVE_WINDOW", False),
               process = XInternAtom(display, "_NET_WM_PID", False);
    const Window active = readProperty(display, DefaultRootWindow(display), activeWindow).number();
    if (active == None) return false;
    // One that was closed in this moment is none either.
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(display, active, &attributes)) return false;
    return readProperty(display, active, process).number() != static_cast<unsigned long>(getpid());
}

void showsUnasked(SDL_Window* shown) {
    const auto [display, window] = onServer(shown);
    if (!display) return;
    const unsigned long never = 0;
    XChangeProperty(display, window, XInternAtom(display, "_NET_WM_USER_TIME", False), XA_CARDINAL, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(&never), 1);
}

unsigned long clipboardOwner(SDL_Window* ofOurs) {
    Display* const display = onServer(ofOurs).display;
    return display ? XGetSelectionOwner(display, XInternAtom(display, "CLIPBOARD", False)) : None;
}

std::optional<std::string> clipboardOfOthers() {
    const Connection display(XOpenDisplay(nullptr));
    return display ? ClipboardReader(display.get()).read() : std::nullopt;
}
