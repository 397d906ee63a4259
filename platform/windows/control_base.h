// The base class of all controls, and functions that they share. Controls in `engine/` use them, too.
#pragma once

#include "platform/windows/accessibility.h"
#include "platform/windows/controls.h"

#include <memory>
#include <optional>
#include <vector>

// A control overrides the functions of the events that it needs. The object exists as long as its window, and while one
// of its functions runs.
struct WindowControl {
    explicit WindowControl(WindowHandle ofWindow) : window(ofWindow) {}
    virtual ~WindowControl() = default;
    WindowControl(const WindowControl&) = delete;
    WindowControl& operator=(const WindowControl&) = delete;

    const WindowHandle window;
    FontHandle font = prepareFont({});

    bool has(std::uint32_t style) const { return (styleOf(window) & style) != 0; }  // whether it has any of these bits
    bool hasFocus() const { return focusWindow() == window; }

    // Appearance
    virtual void paint() = 0;
    virtual void fontChanged() {}
    virtual void sizeChanged() { invalidate(window); }
    virtual void enabledChanged() {}
    virtual CursorShape cursor() const { return classCursorOf(window); }

    // For controls that store their text themselves, instead of leaving it to the window
    virtual std::optional<Text> ownText() const { return {}; }
    virtual bool takeText(const Text&) { return false; }

    // For screen readers. The entries of a list are its children. Entries count from 0, and -1 means none.
    virtual AccessibleRole role() const = 0;
    virtual std::vector<Text> entries() const { return {}; }
    virtual int chosenEntry() const { return -1; }
    virtual void takeEntry(int) {}  // chooses the entry, as a click does

    // Focus and keys
    virtual void focusGot() { invalidate(window); }
    virtual void focusLost() { invalidate(window); }
    virtual int dialogKeys() const { return 0; }  // a combination of DialogKeys
    virtual void keyPressed(int) {}
    virtual void systemKeyPressed(int) {}  // with Alt
    virtual void typed(char16_t) {}
    virtual void copy() {}
    virtual void cut() {}
    virtual void paste() {}
    virtual void clear() {}
    virtual void undo() {}

    // The mouse
    virtual bool canBeActivated() const { return true; }
    virtual void leftDown(Point) {}
    virtual void leftUp(Point) {}
    virtual void leftDouble(Point) {}
    virtual void rightUp(Point) {}
    virtual void mouseMoved(Point) {}
    virtual void mouseLeft() {}
    virtual void captureLost() {}
    virtual bool wheelTurned(int) { return false; }  // 120 for each step; false if the parent may scroll instead

    // Other events
    virtual void scrolled(ScrollDirection, int, int) {}  // a ScrollCode, and 16 bits of the position of a dragged thumb
    virtual void timerRang() {}
    virtual void childNotified(WindowHandle, int) {}  // the control that has sent a notice, and the notice
    virtual void windowWillClose() {}
};

// The window procedure of all controls. Creates a control together with its window, and passes messages on to the
// functions of the control.
using MakeControl = std::shared_ptr<WindowControl> (*)(WindowHandle window);
std::intptr_t controlProcedure(MakeControl make, WindowHandle window, unsigned message, std::uintptr_t word,
                               std::intptr_t value);
template <class Control>
std::intptr_t procedureOf(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    constexpr MakeControl make = [](WindowHandle made) -> std::shared_ptr<WindowControl> {
        return std::make_shared<Control>(made);
    };
    return controlProcedure(make, window, message, word, value);
}

// These functions return the control in a window. They return null if the window does not exist, or has no control of
// this class.
std::shared_ptr<WindowControl> anyControlIn(WindowHandle window);
template <class Control>
std::shared_ptr<Control> controlIn(WindowHandle window) {
    return std::dynamic_pointer_cast<Control>(anyControlIn(window));
}

// Carries out Ctrl+C, Ctrl+V, Ctrl+X and Ctrl+Z, which arrive as control characters. Returns false for any other
// character.
bool isEditCommand(WindowHandle edit, char16_t typed);

// Sends a notice to the parent. The control may no longer exist afterwards.
inline void notifyParent(WindowHandle control, int notice) {
    sendMessage(parentOf(control), messageCommand,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(packWords(idOf(control), notice))),
                static_cast<std::intptr_t>(control));
}

// Sets the colours that the parent chooses, or the usual ones, and fills the background of the control.
void prepareControl(WindowHandle control, DeviceContext& device, unsigned colorMessage, int background);

// The group of a control in a dialog. It begins with a control that has styleGroup, or with the first control of the
// dialog, and ends before the next control with styleGroup.
std::vector<WindowHandle> groupOf(WindowHandle control);

// Draws an entry as its list shows it, in the colours of the device.
void drawListItem(WindowHandle list, DeviceContext& device, int number, const Rect& place, unsigned format);

// Returns the area where a list opens: below its field, or above it if there is not enough space on the screen.
Rect placeOfList(const Rect& field, Size size);
// Moves an area so that all of it is on the screen, or at least its upper left corner.
Rect movedOnto(const Rect& screen, const Rect& area);

// Returns the area for the text of an edit. If the edit has a frame, the text keeps some distance from the frame. An
// edit without a frame may cover a text that its parent has drawn, so both texts must be in the same position.
Rect textRoom(WindowHandle edit, const FontHandle& font, bool hasLines);

// The next position of the caret, or the previous one if `by` is negative. It is never between a letter and its accent.
int caretPositionBeside(std::u16string_view text, int from, int by);
// Whether the user presses Ctrl together with the key that deletes in this direction: Backspace if `by` is negative,
// otherwise Delete.
bool erasesWord(int by);
// Returns the position up to which Backspace or Delete removes the text.
int endOfDeletion(std::u16string_view text, int from, int by);
int wordBoundaryBeside(std::u16string_view text, int from, int by);

// The caret of the control with the focus. It blinks by itself. The control calls drawCaret() when it is painted. This
// also draws the unfinished text of an input method. After restartCaret(), the next painting shows the caret.
void restartCaret();
void drawCaret(WindowHandle window, DeviceContext& device, const Rect& area);

extern const WindowProcedure staticProcedure, buttonProcedure, editProcedure, maskProcedure, dropDownProcedure,
    scrollBarProcedure, tabsProcedure, monthSheetProcedure;
