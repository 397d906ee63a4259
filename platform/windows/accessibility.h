// A program as screen readers see it: a tree of objects, from its windows down to the entries of a list.
//
// Windows and controls describe themselves. But if a window paints objects of its own, as reports do, a class derived
// from AccessibleParts describes the window and these objects. A separate module, platform/accessibility, talks to the
// screen readers, and uses only this file of the window system. It is loaded only if the desktop needs it, so that
// other users don't pay for it.
#pragma once

#include "platform/draw/geometry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct AccessibleObject {
    std::uintptr_t window = 0;  // 0 for the program itself
    std::uintptr_t part = 0;    // an object that the window paints; 0 for the window itself
    int entry = 0;              // entry of a list, counted from 1; 0 for the list itself
    auto operator<=>(const AccessibleObject&) const = default;
    explicit operator bool() const { return window != 0; }
};

// Programs get these codes, too (orvex/accessible.h), so never change them.
enum class AccessibleRole {
    none = 0,
    scrollBar = 3,
    window = 9,
    client = 10,
    pane = 16,
    dialog = 18,
    grouping = 20,
    list = 33,
    listItem = 34,
    pageTab = 37,
    graphic = 40,
    staticText = 41,
    text = 42,
    pushButton = 43,
    checkButton = 44,
    radioButton = 45,
    comboBox = 46,
    dropList = 47,
    pageTabList = 60
};
enum AccessibleState {
    stateUnavailable = 0x1,
    stateSelected = 0x2,
    stateChecked = 0x10,
    stateReadOnly = 0x40,
    stateExpanded = 0x200,
    stateInvisible = 0x8000,
    stateOffScreen = 0x10000,
    stateSizeable = 0x20000,
    stateFocusable = 0x100000,
    stateProtected = 0x20000000
};

struct AccessibleInfo {
    std::u16string name, description, shortcut, action;
    int role = 0, state = 0;
    Rect place;  // on the screen
};
struct AccessibleText {
    std::u16string text;
    int caret = 0, start = 0, end = 0;  // position of the caret, and the selected range
    bool isSecret = false;              // a password in an edit; `text` has its length, but not its characters
    // Start and end of the shown line that contains the caret. Both are the same if the line is not known.
    int lineStart = 0, lineEnd = 0;
    friend bool operator==(const AccessibleText&, const AccessibleText&) = default;
};

// A key event from the display. Screen readers get it before any window, because some keys are commands for them.
struct RawKeyEvent {
    bool isPressed = true;
    unsigned symbol = 0, modifiers = 0;  // as the X server reports them
    int code = 0;
    unsigned time = 0;
    std::string text;  // the character that the key types, or the name of the key
};

// The objects that screen readers see. All functions accept objects that no longer exist, and usually return an empty
// value for them.
//
// An object can be a window, or something that a window paints, such as a field of a report. AccessibleObject::part
// says which of the painted objects it is. If a function returns such an object, its `part` refers to the same object
// until letGo() is called, even if the window adds or removes objects. Call letGo() once for each time that the object
// was returned.
class AccessibleTree {
public:
    virtual ~AccessibleTree() = default;

    virtual std::optional<AccessibleInfo> tell(const AccessibleObject& object) = 0;
    virtual std::optional<AccessibleText> textOf(const AccessibleObject& object) = 0;  // std::nullopt if there is none
    // Selects a part of the text, if the object supports it.
    virtual void select(const AccessibleObject& object, int start, int end) = 0;

    virtual int childCount(const AccessibleObject& object) = 0;
    virtual AccessibleObject child(const AccessibleObject& object, int number) = 0;  // counted from 0
    virtual int numberOf(const AccessibleObject& object) = 0;  // index among the children of its parent, or -1
    virtual AccessibleObject parentOf(const AccessibleObject& object) = 0;
    virtual AccessibleObject childAt(const AccessibleObject& object, Point onScreen) = 0;
    // The chosen entry of a list, counted from 1; 0 for none.
    virtual int chosenEntry(const AccessibleObject& object) = 0;
    // Returns the object with the focus in this window. The tree that accessibleWindows() returns ignores `window`
    // here, and returns the object that has the focus in the whole program.
    virtual AccessibleObject focusIn(const AccessibleObject& window) = 0;

    virtual void takeFocus(const AccessibleObject& object) = 0;
    virtual void act(const AccessibleObject& object) = 0;  // carries out AccessibleInfo::action
    virtual void letGo(const AccessibleObject& object) = 0;
};

// Describes windows that paint objects of their own, such as reports, and these objects.
class AccessibleParts : public AccessibleTree {
public:
    virtual bool areIn(std::uintptr_t window) = 0;
    virtual void begin() = 0;  // called when the module for screen readers has been loaded
};
void exposePaintedParts(AccessibleParts& parts);
// Reports that a part was checked or unchecked. This function takes over the part, so the caller must not call
// AccessibleTree::letGo() for it.
void notifyStateChanged(const AccessibleObject& part);
void startAccessibility();

// Sets the name that screen readers read for a control. It is needed if the control has no label, or if the label says
// too little.
void setAccessibleName(std::uintptr_t control, std::u16string_view name);
void announce(const std::u16string& text);  // reads a text aloud, for changes that are not where the focus is

// Answers the waiting requests of screen readers. May then wait for the next one, but no longer than `milliseconds`.
// The message loop calls this function. Returns how long the loop may wait for the display afterwards.
int answerScreenReaders(int milliseconds);
void updateScreenReaders();                          // reports changes that were not reported yet
bool isTakenByScreenReader(const RawKeyEvent& key);  // if so, don't pass the key on to any window

AccessibleTree& accessibleWindows();
AccessibleText typedText(std::uintptr_t edit);

// The interface that the module for screen readers implements (platform/accessibility). The module describes the tree
// that was passed to MakeScreenReaders.
class ScreenReaders {
public:
    virtual ~ScreenReaders() = default;
    // Reports which windows have opened or closed, and changes of the focus and of the object that has it.
    virtual void pollChanges() = 0;
    // Carries out what screen readers have requested, such as a click. This is not done during the request, because a
    // click can open a dialog, and more requests come while that is open. Returns false if there was nothing to do.
    virtual bool runRequests() = 0;
    virtual void stateChanged(const AccessibleObject& object) = 0;
    virtual void say(const std::u16string& text) = 0;
    virtual bool takes(const RawKeyEvent& key) = 0;
};
using MakeScreenReaders = ScreenReaders* (*)(AccessibleTree& tree);
inline constexpr const char* makeScreenReadersName = "orvexMakeScreenReaders";
