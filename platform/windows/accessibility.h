// What people who cannot see the screen are told of a program: a tree of objects, from its windows down to the entries
// of a list.
//
// Windows and controls tell of themselves. A window that paints objects of its own, as a report does, has somebody else
// who tells of those, in the same way. A module speaks with screen readers and knows nothing but this file; it is
// loaded only where the desktop asks for it, so that nobody else pays for it.
#pragma once

#include "platform/draw/geometry.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct AccessibleObject {
    std::uintptr_t window = 0;  // 0 is the program itself
    std::uintptr_t part = 0;    // something that the window paints; 0 for the window
    int entry = 0;              // of a list, from 1
    auto operator<=>(const AccessibleObject&) const = default;
    explicit operator bool() const { return window != 0; }
};

// The codes are those of hosts.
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
    int caret = 0, start = 0, end = 0;  // of what is selected
    bool isSecret = false;              // the text is only as long as what was typed
    int lineStart = 0, lineEnd = 0;     // of the one with the caret, which may be broken; the same: nobody knows
    friend bool operator==(const AccessibleText&, const AccessibleText&) = default;
};

// A key as the display tells of it. Screen readers have commands of their own, so they hear of it before any window.
struct RawKeyEvent {
    bool isPressed = true;
    unsigned symbol = 0, modifiers = 0;  // as X has them
    int code = 0;
    unsigned time = 0;
    std::string text;  // what it types, or what it is called
};

// Every function takes objects that are gone, and answers nothing then. A part that is given out is kept until it is
// let go, once for each time: it stands for the same thing as long, whatever becomes of the rest.
class AccessibleTree {
public:
    virtual ~AccessibleTree() = default;

    virtual std::optional<AccessibleInfo> tell(const AccessibleObject& object) = 0;
    virtual std::optional<AccessibleText> textOf(const AccessibleObject& object) = 0;  // nothing: it has none
    virtual void select(const AccessibleObject& object, int start, int end) = 0;       // in its text

    virtual int childCount(const AccessibleObject& object) = 0;
    virtual AccessibleObject child(const AccessibleObject& object, int number) = 0;  // from 0
    virtual int numberOf(const AccessibleObject& object) = 0;  // among the children of its parent; or -1
    virtual AccessibleObject parentOf(const AccessibleObject& object) = 0;
    virtual AccessibleObject childAt(const AccessibleObject& object, Point onScreen) = 0;
    virtual int chosenEntry(const AccessibleObject& object) = 0;           // of its list, from 1; 0: none
    virtual AccessibleObject focusIn(const AccessibleObject& window) = 0;  // of the program: wherever it is

    virtual void takeFocus(const AccessibleObject& object) = 0;
    virtual void act(const AccessibleObject& object) = 0;  // what a click would do
    virtual void letGo(const AccessibleObject& object) = 0;
};

// Whoever tells of what some windows paint.
class AccessibleParts : public AccessibleTree {
public:
    virtual bool areIn(std::uintptr_t window) = 0;
    virtual void begin() = 0;  // somebody listens from now on: see notifyStateChanged()
};
void exposePaintedParts(AccessibleParts& parts);
void notifyStateChanged(const AccessibleObject& part);  // it has changed; the part is let go
void startAccessibility();

// The name of a control that has no label, or where what stands before it says too little
void setAccessibleName(std::uintptr_t control, std::u16string_view name);
void announce(const std::u16string& text);  // what is seen apart from where the person is

// In the loop of messages: answers what screen readers ask, for so long at most. How long the display may wait then.
int answerScreenReaders(int milliseconds);
void updateScreenReaders();                          // what has changed since the last time
bool isTakenByScreenReader(const RawKeyEvent& key);  // so it means nothing to the window

AccessibleTree& accessibleWindows();
AccessibleText typedText(std::uintptr_t edit);

// What the module offers. It looks at the tree from then on.
class ScreenReaders {
public:
    virtual ~ScreenReaders() = default;
    virtual void pollChanges() = 0;  // and tell what is new: windows, the focus, what is typed there
    // What somebody asked for is done behind the question: it may open a dialog, and others ask on meanwhile. False:
    // there was nothing to do.
    virtual bool runRequests() = 0;
    virtual void stateChanged(const AccessibleObject& object) = 0;
    virtual void say(const std::u16string& text) = 0;
    virtual bool takes(const RawKeyEvent& key) = 0;
};
using MakeScreenReaders = ScreenReaders* (*)(AccessibleTree& tree);
inline constexpr const char* makeScreenReadersName = "orvexMakeScreenReaders";
