#include "platform/windows/display.h"

#include "platform/settings/settings.h"
#include "platform/windows/record.h"

#include <dlfcn.h>

#include <cstdlib>
#include <string>

namespace {

struct Screen {
    Display* display = nullptr;
    bool isKnown = false;
    Display* lost = nullptr;  // its library cannot even be closed
};
Screen screen;

// The module lies beside the library that asks for it.
std::string modulePath() {
    Dl_info library{};
    if (!dladdr(reinterpret_cast<void*>(&display), &library) || !library.dli_fname) return "orvex-display.so";
    const std::string path = library.dli_fname;
    const std::size_t end = path.rfind('/');
    return (end == path.npos ? "" : path.substr(0, end + 1)) + "orvex-display.so";
}

void closeWindow(std::uintptr_t window) {
    if (isEnabled(window)) postMessage(window, messageClose);  // a dialog waits above the others
}

WindowHandle placedByDisplay = 0;
void placeWindow(std::uintptr_t window, const Rect& area) {
    placedByDisplay = window;
    moveWindow(window, area);
    placedByDisplay = 0;
}

const DisplayInput input = {
    [](Point at, unsigned message, int wheel) {
        mouseInput({at, message, wheel});
    },
    keyInput,
    closeWindow,
    activateWindow,
    placeWindow,
};

Display* openDisplay() {
    if (!environmentVariable("DISPLAY") && !environmentVariable("WAYLAND_DISPLAY")) return nullptr;
    if (environmentVariable("ORVEX_NO_DISPLAY")) return nullptr;
    void* const module = dlopen(modulePath().c_str(), RTLD_NOW | RTLD_LOCAL);
    const auto make = module ? reinterpret_cast<MakeDisplay>(dlsym(module, makeDisplayName)) : nullptr;
    return make ? make(input) : nullptr;
}

}  // namespace

Display* display() {
    if (!screen.isKnown) {
        screen.isKnown = true;
        screen.display = openDisplay();
    }
    return screen.display;
}
void useNoDisplay() { screen = {nullptr, true, screen.display ? screen.display : screen.lost}; }

Size screenSize() {
    constexpr Size assumed{1920, 1080};
    return display() ? display()->screenSize() : assumed;
}

void showOnDisplay(WindowHandle window, bool activate) {
    const WindowRef record = findWindow(window);
    Display* const shown = record ? display() : nullptr;
    if (!shown) return;
    shown->show({.window = window,
                 .area = record->area,
                 .owner = topLevelOf(record->owner),
                 .isPopup = (record->style & stylePopup) != 0,
                 .isDialog = (record->style & styleDialogFrame) != 0,
                 .activate = activate});
    shown->setTitle(window, record->text);
}
void hideOnDisplay(WindowHandle window) {
    if (Display* shown = display()) shown->hide(window);
}
void moveOnDisplay(WindowHandle window) {
    if (isVisible(window) && window != placedByDisplay) showOnDisplay(window, false);
}
