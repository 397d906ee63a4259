#include "platform/display/lost_connection.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>

namespace {
bool isLost = false;
}

bool isConnectionLost() { return isLost; }

void surviveLostConnection(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    // Ignore errors, such as a request for a window that no longer exists. Otherwise Xlib would end the program after
    // each of them.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    XSetIOErrorHandler([](Display*) { return 0; });
    XSetIOErrorExitHandler(
        info.info.x11.display, [](Display*, void*) { isLost = true; }, nullptr);
}
