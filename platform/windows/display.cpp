/*
 * Connects the windows of this folder with a display module, which is loaded the first time that
 * display() is asked for it. Input comes from the module through the table `input` and is passed
 * on to functions such as mouseInput and keyInput. Changes of windows go the other way, through
 * showOnDisplay, hideOnDisplay and moveOnDisplay, which do nothing if there is no display. The
 * record `screen` remembers the result of opening, even a failure.
 */
#include "platform/windows/display.h"

#include "platform/settings/settings.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/module.h"
#include "platform/windows/window_record.h"

namespace {

struct Screen {
    Display* display = nullptr;
    bool isKnown = false;
    Display* lost = nullptr;  // the display whose connection was lost; it can't even be closed
};
Screen screen;

void closeWindow(std::uintptr_t window) {
    endTyping();
    // A window is disabled while it has an open modal dialog, which must be closed first.
    if (isEnabled(window)) postMessage(window, messageClose);
}

// While placeWindow runs, moveOnDisplay ignores this window, so that an area that came from the
// display is not sent back to it.
WindowHandle placedByDisplay = 0;
void placeWindow(std::uintptr_t window, const Rect& area) {
    placedByDisplay = window;
    moveWindow(window, area);
    placedByDisplay = 0;
}

const DisplayInput input = {
    [](std::uintptr_t window, Point within, unsigned message, int wheel, std::uint32_t pressedAt) {
        // `within` counts from the corner of the window: for a window at (100, 50), the point (5,
        // 8) becomes (105, 58).
        const Rect area = windowRect(window);
        mouseInput({{area.left + within.x, area.top + within.y}, message, wheel, window, pressedAt});
    },
    [](std::uintptr_t window, int key, bool down, std::u16string_view characters) {
        keyInput(key, down, characters, window);
        updateScreenReaders();  // so that screen readers get the change of each key separately
    },
    [](std::uintptr_t window, std::u16string_view text) { composeInput(text, window); },
    closeWindow,
    activateWindow,
    placeWindow,
    isTakenByScreenReader,
    isMessagePosted,
};

Display* openDisplay() {
    if (!environmentVariable("DISPLAY") || environmentVariable("ORVEX_NO_DISPLAY")) return nullptr;
    const auto make = reinterpret_cast<MakeDisplay>(moduleSymbol("orvex-display.so", makeDisplayName));
    return make ? make(input) : nullptr;
}

}  // namespace

Display* display() {
    if (!screen.isKnown) {
        // Set before opening, so that a failed attempt is not repeated.
        screen.isKnown = true;
        screen.display = openDisplay();
    }
    return screen.display;
}
// A second call finds no display, and keeps the pointer that the first call stored in `lost`.
void useNoDisplay() { screen = {nullptr, true, screen.display ? screen.display : screen.lost}; }

Rect screenAt(Point place) {
    constexpr Rect assumed{0, 0, 1920, 1080};
    return display() ? display()->screenAt(place) : assumed;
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
                 .leavesKeys = (record->style & styleLeavesKeys) != 0,
                 .activate = activate});
    shown->setTitle(window, record->text);
}
void hideOnDisplay(WindowHandle window) {
    if (Display* shown = display()) shown->hide(window);
}
void moveOnDisplay(WindowHandle window) {
    // Hidden windows are left out because showOnDisplay would make them appear.
    if (isVisible(window) && window != placedByDisplay) showOnDisplay(window, false);
}
