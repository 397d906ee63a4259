/*
 * Tells registered listeners when the current item or its mark changes. followItems() connects the
 * single ItemNews to the items, and its callbacks find the current child and hand its number to
 * tellAccessible(), which calls the listeners in the order of their registration. Nothing is sent
 * for a report without a window.
 */
#include "engine/accessible/accessible.h"
#include "engine/data/data.h"
#include "engine/data/rows_kept.h"
#include "engine/edit/edit.h"
#include "engine/window/window.h"

namespace {

std::vector<AccessibleListener>& listeners() {
    static std::vector<AccessibleListener> all;
    return all;
}

struct ItemNews final : ItemFollower {
    void isCurrent(VX_INSTANCE& instance) override { tell(instance, AccessibleNews::focused); }
    void markChanged(VX_INSTANCE& instance, int formerButton) override {
        const auto child = tell(instance, AccessibleNews::stateChanged);
        // A negative button means that the child is not one of several buttons, so the first
        // stateChanged is enough.
        if (!child || child->button < 0) return;
        tellAccessible(instance, AccessibleNews::focused, idOf(instance, *child));  // the button that is chosen now
        if (formerButton < 0) return;
        AccessibleChild former = *child;
        former.button = formerButton;
        tellAccessible(instance, AccessibleNews::stateChanged, idOf(instance, former));
    }

private:
    static std::optional<AccessibleChild> tell(VX_INSTANCE& instance, AccessibleNews news) {
        // Skips the search for the child while nobody listens. markChanged() then gets no child
        // and stops, too.
        const auto child = listeners().empty() ? std::nullopt : currentChild(instance);
        if (child) tellAccessible(instance, news, idOf(instance, *child));
        return child;
    }
};

}  // namespace

void listenToAccessibles(AccessibleListener listener, bool listens) {
    std::erase(listeners(), listener);
    if (listens) listeners().push_back(listener);
}

void tellAccessible(VX_INSTANCE& instance, AccessibleNews news, int child) {
    const WindowHandle window = windowOf(instance);
    if (!window) return;
    Operation operation(instance);
    pinOwnersOfRows(operation);
    const RowsKept kept;
    for (const AccessibleListener listener : std::vector(listeners())) listener(window, news, child);
    checkPinned();  // whoever listens may do anything
}

void startAccessibles() {
    // Static, because the pointer given to followItems() must stay valid after this function
    // returns.
    static ItemNews news;
    followItems(&news);
}
