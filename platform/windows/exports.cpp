// The exported functions of orvex/windows.h.
#include "orvex/windows.h"

#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"
#include "platform/windows/queue.h"

namespace {

constexpr std::u16string_view hostClass = u"orvexhost";

// The procedure of a window that the program is making. It is replaced by the program's own procedure, which also gets
// the first message.
std::intptr_t startProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    // Messages that come before the create message get the default handling, as the program's
    // procedure is not known yet.
    if (message != messageCreate) return defaultProcedure(window, message, word, value);
    const auto procedure = reinterpret_cast<WindowProcedure>(value);
    // Without a procedure the window keeps this one, and so gets the default handling for all its
    // messages.
    if (!procedure) return 0;
    replaceProcedure(window, procedure);
    // `value` carried the procedure from vxMakeWindow() to here. The program gets 0 instead, as
    // this is no data of its own.
    return procedure(window, message, word, 0);
}

Rect inMiddle(int width, int height) {
    const Rect screen = screenAt({});
    // The size is taken from nearestArea() first, so that the window is centered with the size it
    // will really have. On a screen from 0 to 800, a width of 300 gives 250 as the left edge.
    const Size size = nearestArea({}, {width, height}).size();
    return rectAt({screen.left + (screen.width() - size.width) / 2, screen.top + (screen.height() - size.height) / 2},
                  size);
}

}  // namespace

intptr_t vxDefaultProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    return defaultProcedure(window, message, word, value);
}

VX_HANDLE vxMakeWindow(const char16_t* title, int width, int height, VX_WINDOW_PROCEDURE procedure) {
    // All windows made here share one class, registered with the first of them. The program's
    // procedure therefore can't be in the class, and travels in `creation` to startProcedure().
    if (!isWindowClass(hostClass))
        registerWindowClass({.name = hostClass, .procedure = startProcedure, .background = colorButtonFace});
    return createWindow({.className = hostClass,
                         .text = title ? title : u"",
                         .area = inMiddle(width, height),
                         .creation = reinterpret_cast<void*>(procedure)});
}
int vxDestroyWindow(VX_HANDLE window) { return destroyWindow(window); }
int vxShowWindow(VX_HANDLE window, int visible) {
    // Send the size again, because the program may have added child windows since the window was made.
    if (visible && !isVisible(window) && topLevelOf(window) == window) {
        const Size size = clientRect(window).size();
        sendMessage(window, messageSize, 0, packWords(size.width, size.height));
    }
    showWindow(window, visible != 0);
    // Asked last, because the program's procedure can destroy the window while it handles the
    // messages sent above.
    return isWindow(window);
}
int vxSetTitle(VX_HANDLE window, const char16_t* title) {
    setWindowText(window, title ? title : u"");
    return isWindow(window);
}
int vxMoveWindow(VX_HANDLE window, int x, int y, int width, int height) {
    moveWindow(window, nearestArea({x, y}, {width, height}));
    return isWindow(window);
}
int vxSetFocus(VX_HANDLE window) {
    // Both windows must be found before the focus moves, since `before` would otherwise be the new
    // one.
    const WindowHandle before = topLevelOf(focusWindow()), now = topLevelOf(window);
    // Raises the window only if the focus really went from one top-level window of the program to
    // another. Nothing is raised if no window had the focus before, if it stayed within the same
    // top-level window, or if there is no display.
    setFocusForProgram(window);
    // Raise the window on the desktop, too, so that the user can see where the focus is.
    if (Display* shown = before && before != now && topLevelOf(focusWindow()) == now ? display() : nullptr)
        shown->raise(now);
    return focusWindow() == window;
}
VX_HANDLE vxGetFocus() { return focusWindow(); }
intptr_t vxSend(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    return sendMessage(window, message, word, value);
}
int vxPost(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    return postFromAnywhere(window, message, word, value);
}
int vxAskPerson(VX_HANDLE window, const char16_t* title, const char16_t* text, int buttons) {
    // The number is converted to BoxButtons below without a check, so values outside the range
    // must stop here. They give 0, and no box is shown.
    if (buttons < VX_BOX_OK || buttons > VX_BOX_YES_NO_CANCEL) return 0;
    return showMessageBox({.caption = title, .text = text, .buttons = BoxButtons(buttons), .owner = window});
}
int vxRunMessages() { return runMessages(); }
int vxQuit(int value) {
    quitMessages(value);
    return 1;
}
int vxHasDisplay() { return display() != nullptr; }
