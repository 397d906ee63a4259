// What controls share: for whoever makes one, here or in the rooms above.
#pragma once

#include "platform/windows/accessibility.h"
#include "platform/windows/controls.h"

#include <memory>
#include <optional>
#include <vector>

// A control has a function for each event that it cares about; whatever it leaves alone is done as in any window.
// It lives as long as its window, and while one of its functions runs.
struct WindowControl {
    explicit WindowControl(WindowHandle ofWindow) : window(ofWindow) {}
    virtual ~WindowControl() = default;
    WindowControl(const WindowControl&) = delete;
    WindowControl& operator=(const WindowControl&) = delete;

    const WindowHandle window;
    FontHandle font = prepareFont({});

    bool has(std::uint32_t style) const { return (styleOf(window) & style) != 0; }  // any of these bits
    bool hasFocus() const { return focusWindow() == window; }

    // Looks
    virtual void paint() = 0;
    virtual void fontChanged() {}
    virtual void sizeChanged() { invalidate(window); }
    virtual void enabledChanged() {}
    virtual CursorShape cursor() const { return classCursorOf(window); }

    // A text that the window does not keep itself
    virtual std::optional<Text> ownText() const { return {}; }
    virtual bool takeText(const Text&) { return false; }

    // What people hear who cannot see it. The entries of a list are its children; they count from 0, and -1 is none.
    virtual AccessibleRole role() const = 0;
    virtual std::vector<Text> entries() const { return {}; }
    virtual int chosenEntry() const { return -1; }
    virtual void takeEntry(int) {}  // as if a person had clicked on it

    // Focus and keys
    virtual void focusGot() { invalidate(window); }
    virtual void focusLost() { invalidate(window); }
    virtual int dialogKeys() const { return 0; }  // DialogKeys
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
    virtual bool wheelTurned(int) { return false; }  // 120 a step; false: whoever is around may scroll

    // The rest
    virtual void scrolled(ScrollDirection, int, int) {}  // code and position
    virtual void timerRang() {}
    virtual void childNotified(WindowHandle, int) {}  // a notice of a control within this one
    virtual void windowWillClose() {}
};

// The procedure of every control: makes it with its window, finds it, and tells it what happens.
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

// Null when the window is gone, or has another control.
std::shared_ptr<WindowControl> anyControlIn(WindowHandle window);
template <class Control>
std::shared_ptr<Control> controlIn(WindowHandle window) {
    return std::dynamic_pointer_cast<Control>(anyControlIn(window));
}

// Ctrl with a letter, as it is typed: copy, paste, cut or undo. False for any other character.
bool isEditCommand(WindowHandle edit, char16_t typed);

// After this the control may be gone.
inline void notifyParent(WindowHandle control, int notice) {
    sendMessage(parentOf(control), messageCommand,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(packWords(idOf(control), notice))),
                static_cast<std::intptr_t>(control));
}

// Sets the colours that the parent wants, or the usual ones, and fills the control.
void prepareControl(WindowHandle control, DeviceContext& device, unsigned colorMessage, int background);

// The controls of a dialog from one with styleGroup to the next, in their order
std::vector<WindowHandle> groupOf(WindowHandle control);

// An item as its list shows it, in the colours of the device
void drawListItem(WindowHandle list, DeviceContext& device, int number, const Rect& place, unsigned format);

// Where a list opens: below its field, or above it where the screen ends
Rect placeOfList(const Rect& field, Size size);
Rect movedOnto(const Rect& screen, const Rect& area);  // so that all of it can be seen, at least its upper left corner

// Where an edit has its text. One with a frame keeps it off the frame; without, it lies over a text and looks like
// that.
Rect textRoom(WindowHandle edit, const FontHandle& font, bool hasLines);

// Where a caret goes from a place in a text: never into a character as people see it; and by words
int caretPositionBeside(std::u16string_view text, int from, int by);
bool erasesWord(int by);  // Ctrl is held with the key that deletes in this direction
int endOfDeletion(std::u16string_view text, int from, int by);  // up to which the keys that delete take something
int wordBoundaryBeside(std::u16string_view text, int from, int by);

// The caret blinks by itself; it is seen at once after restartCaret. Drawn by the control that has the focus, with what
// is being composed there.
void restartCaret();
void drawCaret(WindowHandle window, DeviceContext& device, const Rect& area);

extern const WindowProcedure staticProcedure, buttonProcedure, editProcedure, maskProcedure, dropDownProcedure,
    scrollBarProcedure, tabsProcedure, monthSheetProcedure;
