// Objects on the accessibility bus, where screen readers find them. Each stands for an object of the AccessibleTree.
// Names, texts and positions are not stored here: whenever a screen reader asks for them, the object reads them from
// the tree.
#pragma once

#include "platform/windows/accessibility.h"

#include <atk/atk.h>

#include <deque>
#include <map>
#include <string>

// The text of an object. All positions count whole characters, as screen readers do, and not UTF-16 units.
struct SaidText {
    std::u32string text;
    int caret = 0, start = 0, end = 0, lineStart = 0, lineEnd = 0;
    friend bool operator==(const SaidText&, const SaidText&) = default;
};

class BusObjects {
public:
    explicit BusObjects(AccessibleTree& tree) : tree(tree) {}
    AccessibleTree& tree;

    // Returns the bus object for an object that the tree has just returned, or for the program if `given` is empty.
    // BusObjects owns the bus object. It also calls letGo() for `given`, so callers must not do that.
    AtkObject* objectFor(const AccessibleObject& given);
    AtkObject* program() { return objectFor({}); }
    // Forgets a window that has closed, with everything that it paints itself. If the window is shown again, it gets a
    // new object on the bus.
    void removeWindow(std::uintptr_t window);
    void forget(AtkObject* gone);

    std::optional<SaidText> textOf(const AccessibleObject& object) const;

    AtkObject* focus = nullptr;  // the object with the focus, as far as screen readers know

    // Actions that screen readers request. They are carried out after the request has been answered.
    struct Wish {
        enum Kind { act, takeFocus, select } kind;
        AtkObject* object;  // holds a reference
        int start = 0, end = 0;
    };
    std::deque<Wish> wishes;

private:
    std::map<AccessibleObject, AtkObject*> known_;
    // References to the newest objects, because screen readers often return to what they have just read. Older objects
    // are freed if nothing else refers to them, and made again if needed.
    std::deque<AtkObject*> recent_;
};

// The objects of this program on the accessibility bus. Call startBusObjects() first.
BusObjects& busObjects();
void startBusObjects(AccessibleTree& tree);

const AccessibleObject& objectBehind(AtkObject* object);
bool hasEntries(const AccessibleInfo& spoken);  // whether the object is a list, has a list, or consists of tabs
// The top-level window that contains the object; null for the program.
AtkObject* windowAround(AtkObject* object);
