// The focus, the mouse capture and the shape of the mouse pointer.
#include "platform/windows/display.h"
#include "platform/windows/queue_state.h"
#include "platform/windows/window_record.h"

#include <map>
#include <utility>

WindowHandle focusWindow() { return queue().focus; }

static bool canHaveFocus(WindowHandle window) { return isVisible(window) && isEnabled(window); }

void setFocus(WindowHandle window) {
    Queue& all = queue();
    if (window == all.focus) return;
    endComposing();  // this may run any code, so check the focus again
    if (window == all.focus || (window && !canHaveFocus(window))) return;
    const WindowHandle before = std::exchange(all.focus, window), left = topLevelOf(before),
                       entered = topLevelOf(window);
    if (const WindowRef top = findWindow(entered)) top->lastFocus = window;
    if (left != entered) {
        Display* const shown = entered ? display() : nullptr;
        if (shown) shown->giveKeys(entered);
        sendMessage(left, messageActivate, 0);
        if (all.focus == window) sendMessage(entered, messageActivate, 1);
    }
    sendMessage(before, messageKillFocus, window);
    // The window that has lost the focus may have given it to another one.
    if (all.focus == window) sendMessage(window, messageSetFocus, before);
}

void setFocusForProgram(WindowHandle window) {
    ++queue().focusesFromProgram;
    setFocus(window);
}
unsigned focusesFromProgram() { return queue().focusesFromProgram; }

// Gives the focus back to the window that had it last in this top-level window. If that window can't have it now, its
// parents are tried. The edit of a report, for example, can be hidden while the report does not have the focus.
void returnFocus(WindowHandle topLevel) {
    const WindowRef top = findWindow(topLevel);
    if (!top) return;
    WindowHandle window = top->lastFocus ? top->lastFocus : topLevel;
    while (isWindow(window) && window != topLevel && !canHaveFocus(window)) window = parentOf(window);
    setFocus(window);
}

WindowHandle waitingAbove(WindowHandle topLevel) {
    if (isEnabled(topLevel)) return topLevel;
    for (const auto& [each, record] : allWindows())
        if ((record->style & (styleDialogFrame | styleLeavesKeys)) == styleDialogFrame && record->visible &&
            topLevelOf(record->owner) == topLevel)
            return waitingAbove(each);
    return topLevel;
}

void activateWindow(WindowHandle handle) {
    if (!isWindow(handle)) return setFocus(0);
    if (styleOf(handle) & styleLeavesKeys) handle = topLevelOf(parentOf(handle));
    if (topLevelOf(focusWindow()) != handle) returnFocus(waitingAbove(handle));
}

WindowHandle captureWindow() { return queue().capture; }
void setCapture(WindowHandle window) {
    const WindowHandle before = std::exchange(queue().capture, isWindow(window) ? window : 0);
    if (before && before != window) sendMessage(before, messageCaptureLost, window);
}
void releaseCapture() { setCapture(0); }
Point cursorPosition() { return queue().cursor; }
bool isLeftButtonDown() { return queue().leftButton; }
double penPressure() { return display() ? display()->penPressure() : 1; }
void trackMouseLeave(WindowHandle window) { queue().tracked = window; }

bool isKeyDown(int key) { return key >= 0 && key < 256 && queue().keys[key]; }
bool isKeyRepeated() { return queue().isKeyRepeated; }

UserActivity userActivity() { return queue().does; }
int inputStep() { return queue().answered; }
int typingStep() { return queue().handledTypingStep; }
int newestInputStep() { return queue().steps; }
void markAsTyping() {
    if (queue().does == UserActivity::acts) queue().does = UserActivity::types;
}

int keyOf(char16_t character) {
    if (character >= u'a' && character <= u'z') return character - u'a' + 'A';
    const bool isItself =
        (character >= u'A' && character <= u'Z') || (character >= u'0' && character <= u'9') || character == u' ';
    return isItself || character == keyTab || character == keyEnter || character == keyBackspace ||
                   character == keyEscape
               ? character
               : 0;
}

char16_t latinLetterOfKey() {
    const int key = queue().pressedKey;
    return key >= 'A' && key <= 'Z' ? static_cast<char16_t>(key - 'A' + 'a') : u'\0';
}

// Displays don't have all shapes of the mouse pointer, so we have pictures for some of them. Returns the picture for a
// shape, or null if there is none.
static const CursorPicture* drawnShape(CursorShape shape) {
    static const std::map<CursorShape, CursorPicture> drawn = {{CursorShape::column, stockCursor(3)},
                                                               {CursorShape::split, stockCursor(4)},
                                                               {CursorShape::row, stockCursor(5)},
                                                               {CursorShape::up, stockCursor(8)}};
    const auto found = drawn.find(shape);
    return found == drawn.end() ? nullptr : &found->second;
}

Cursor setCursor(const Cursor& cursor) {
    const Cursor before = std::exchange(queue().shape, cursor);
    if (Display* shown = before != cursor ? display() : nullptr)
        shown->setCursor(cursor.shape, cursor.picture ? cursor.picture.get() : drawnShape(cursor.shape));
    return before;
}
