#include "engine/accessible/accessible.h"
#include "engine/data/data.h"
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
        if (!child || child->button < 0) return;
        tellAccessible(instance, AccessibleNews::focused, idOf(instance, *child));  // the button that is chosen now
        checkPinned();
        if (formerButton < 0) return;
        AccessibleChild former = *child;
        former.button = formerButton;
        tellAccessible(instance, AccessibleNews::stateChanged, idOf(instance, former));
        checkPinned();
    }

private:
    static std::optional<AccessibleChild> tell(VX_INSTANCE& instance, AccessibleNews news) {
        const auto child = listeners().empty() ? std::nullopt : currentChild(instance);
        if (child) tellAccessible(instance, news, idOf(instance, *child));
        checkPinned();  // whoever listens may do anything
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
    const RowsKept kept;
    for (const AccessibleListener listener : std::vector(listeners())) listener(window, news, child);
}

void startAccessibles() {
    static ItemNews news;
    followItems(&news);
}
