#include "platform/display/lost_connection.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <dlfcn.h>

namespace {
bool isLost = false;
}

bool isConnectionLost() { return isLost; }

#ifdef SDL_VIDEO_DRIVER_X11
void surviveLostConnection(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    static void* const library = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);  // the one that SDL has loaded
    if (!library) return;
    const auto setReport = reinterpret_cast<decltype(&XSetIOErrorHandler)>(dlsym(library, "XSetIOErrorHandler"));
    const auto setExit = reinterpret_cast<decltype(&XSetIOErrorExitHandler)>(dlsym(library, "XSetIOErrorExitHandler"));
    // A request about a window that is gone by now is no reason to end the program either.
    if (const auto setMistake = reinterpret_cast<decltype(&XSetErrorHandler)>(dlsym(library, "XSetErrorHandler")))
        setMistake([](Display*, XErrorEvent*) { return 0; });
    if (!setReport || !setExit) return;
    setReport([](Display*) { return 0; });
    setExit(
        info.info.x11.display, [](Display*, void*) { isLost = true; }, nullptr);
}
#else
void surviveLostConnection(SDL_Window*) {}
#endif
