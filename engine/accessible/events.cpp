/*
 * Turns changes of the current item into accessible events for registered listeners.
 * startAccessibles() installs one ItemEvents, whose callbacks look up the current child and pass
 * its number to tellAccessible(), which calls each listener with the window of the report. The
 * list of listeners is shared by all reports.
 */
#include "engine/accessible/accessible.h"
#include "engine/data/data.h"
#include "engine/data/pinned_rows.h"
#include "engine/edit/edit.h"
#include "engine/window/window.h"

namespace {

std::vector<AccessibleListener>& listeners() {
    static std::vector<AccessibleListener> all;
    return all;
}

struct ItemEvents final : ItemListener {
    void currentItemChanged(VX_INSTANCE& instance) override { tell(instance, AccessibleEvent::focused); }
    // If the choice moves from button 2 to button 0, listeners get stateChanged and focused for
    // button 0, then stateChanged for button 2.
    void markChanged(VX_INSTANCE& instance, int formerButton) override {
        const auto child = tell(instance, AccessibleEvent::stateChanged);
        if (!child || child->button < 0) return;
        // The focus is now on the chosen button, or on the first one if none is chosen.
        tellAccessible(instance, AccessibleEvent::focused, idOf(instance, *child));
        if (formerButton < 0) return;
        AccessibleChild former = *child;
        former.button = formerButton;
        tellAccessible(instance, AccessibleEvent::stateChanged, idOf(instance, former));
    }

private:
    static std::optional<AccessibleChild> tell(VX_INSTANCE& instance, AccessibleEvent event) {
        const auto child = listeners().empty() ? std::nullopt : currentChild(instance);
        if (child) tellAccessible(instance, event, idOf(instance, *child));
        return child;
    }
};

}  // namespace

void listenToAccessibles(AccessibleListener listener, bool listens) {
    // Erasing first means that a listener registered twice is still called once per event.
    std::erase(listeners(), listener);
    if (listens) listeners().push_back(listener);
}

void tellAccessible(VX_INSTANCE& instance, AccessibleEvent event, int child) {
    const WindowHandle window = windowOf(instance);
    if (!window) return;
    Operation operation(instance);
    pinOwnersOfRows(operation);
    const PinnedRows kept;
    // The loop runs over a copy, because a listener may call listenToAccessibles() and so change
    // the list.
    for (const AccessibleListener listener : std::vector(listeners())) listener(window, event, child);
    checkPinned();  // a listener may destroy the report
}

void startAccessibles() {
    static ItemEvents listener;
    setItemListener(&listener);
}
