// Objects on the accessibility bus. Each stands for one object of the tree and asks it again for whatever a screen
// reader wants to know, so nothing here can be out of date.
#pragma once

#include "platform/windows/accessibility.h"

#include <atk/atk.h>

#include <deque>
#include <map>
#include <string>

// What is typed or shown, in characters as screen readers count them.
struct SaidText {
    std::u32string text;
    int caret = 0, start = 0, end = 0, lineStart = 0, lineEnd = 0;
    friend bool operator==(const SaidText&, const SaidText&) = default;
};

class BusObjects {
public:
    explicit BusObjects(AccessibleTree& tree) : tree(tree) {}
    AccessibleTree& tree;

    // The object for one that the tree has just given out; null for none. It belongs to this list.
    AtkObject* objectFor(const AccessibleObject& given);
    AtkObject* program() { return objectFor({}); }
    void removeWindow(std::uintptr_t window);  // when it is shown again, it is another one on the bus
    void forget(AtkObject* gone);

    std::optional<SaidText> textOf(const AccessibleObject& object) const;

    AtkObject* focus = nullptr;  // it has the focus, as far as screen readers know

    // What they ask for waits until the question is answered.
    struct Wish {
        enum Kind { act, takeFocus, select } kind;
        AtkObject* object;  // owned
        int start = 0, end = 0;
    };
    std::deque<Wish> wishes;

private:
    std::map<AccessibleObject, AtkObject*> known_;
    // Screen readers come back to what they have just read. What lies long behind is made again when they ask for it.
    std::deque<AtkObject*> recent_;
};

// Everything on the bus belongs to one program.
BusObjects& busObjects();
void startBusObjects(AccessibleTree& tree);

const AccessibleObject& objectBehind(AtkObject* object);
bool hasEntries(const AccessibleInfo& spoken);  // to choose from
AtkObject* windowAround(AtkObject* object);     // the top-level one; null for the program
