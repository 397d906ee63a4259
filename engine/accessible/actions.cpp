// Carries out the actions of accessible objects, such as clicks, and finds columns by their `tabSequence`.
#include "engine/accessible/accessible.h"
#include "engine/data/query/query_mode.h"
#include "engine/edit/edit.h"
#include "engine/edit/tracked_item.h"
#include "engine/model/shapes.h"
#include "engine/window/window.h"
#include "platform/windows/queue.h"

namespace {

std::optional<Item> itemOf(VX_INSTANCE& instance, const AccessibleChild& column) {
    return vxRowColumnToNup(instance, {column.row, static_cast<const VX_GOB_COLUMN*>(column.object)->column});
}

// Makes an item current for a moment. goBack() returns to the item that was current before.
class CurrentFor {
public:
    CurrentFor(VX_INSTANCE& instance, const AccessibleChild& child)
        : instance_(instance), before_(instance, currentItem(instance)) {
        const auto place = itemOf(instance, child);
        if (!place) return;
        // Finds the item again if the program changes the rows when the text is accepted.
        const TrackedItem wanted(instance, *place);
        if (!wanted.isCurrent() && !vxAcceptText(instance)) return;
        checkPinned();
        if (!wanted.isCurrent()) vxMakeItemCurrent(instance, wanted.find(), silently);
        checkPinned();
        isThere_ = wanted.isCurrent();
    }
    void goBack() {
        if (before_.find().row >= 0 && !before_.isCurrent()) vxMakeItemCurrent(instance_, before_.find(), silently);
        checkPinned();
    }
    explicit operator bool() const { return isThere_; }

private:
    static constexpr MoveOptions silently{.asksHost = false, .tellsHost = false};
    VX_INSTANCE& instance_;
    const TrackedItem before_;
    bool isThere_ = false;
};

bool change(VX_INSTANCE& instance, const AccessibleChild& child) {
    CurrentFor item(instance, child);
    if (item) child.button < 0 ? vxCheckBoxClick(instance) : chooseRadioButton(instance, child.button);
    checkPinned();
    item.goBack();
    return static_cast<bool>(item);
}

// Opens or closes the list of an item, which becomes the current item first. If `entry` is not 0, chooses this entry
// instead, but only if the list of this item is already open.
bool useList(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    const bool isThere = isCurrent(instance, child);
    if (entry > 0) return isThere && takeFromList(instance, entry - 1);
    if (!isThere && !goToItem(instance, child)) return false;
    setFocus(windowOf(instance));  // without the keyboard focus, the list would close
    checkPinned();
    toggleList(instance);
    return true;
}

}  // namespace

bool goToItem(VX_INSTANCE& instance, const AccessibleChild& column) {
    const auto wanted = itemOf(instance, column);
    if (!wanted || !vxMoveEditToItem(instance, *wanted)) return false;
    checkPinned();
    showCurrentItem(instance);
    return true;
}

bool act(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    const Operation operation(instance);
    if (auto* button = as<VX_GOB_BUTTON>(child.object)) {
        if (!button->enabled) return false;
        vxButtonAction(instance, *button, child.row);
        return true;
    }
    const auto* column = as<VX_GOB_COLUMN>(child.object);
    if (!column || !canBeEdited(instance, *column, child.row)) return false;
    return byStyle(
        editOf(instance, *column, child.row), [&](const MarkEdit&) { return change(instance, child); },
        [&](const DropDownEdit&) { return useList(instance, child, entry); }, [](const TypedEdit&) { return false; });
}

// Finds the column with the next higher or lower `tabSequence` in the row of `start`, or the column with the lowest or
// highest `tabSequence` in the first row.
std::optional<AccessibleChild> goFrom(VX_INSTANCE& instance, const std::optional<AccessibleChild>& start,
                                      AccessibleDirection way) {
    const auto tabOf = [](const VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        return column && column->tabSequence != VX_GOB_COLUMN::noTabStop ? column->tabSequence : 0;
    };
    const bool isStep = way == AccessibleDirection::next || way == AccessibleDirection::previous;
    if (isStep && (!start || tabOf(*start->object) == 0)) return {};
    const bool wantsLowest = way == AccessibleDirection::next || way == AccessibleDirection::firstChild;
    const int from = isStep ? tabOf(*start->object) : 0;
    VX_GOB* best = nullptr;
    forEachObject(instance, [&](VX_GOB& object) {
        const int tab = tabOf(object);
        if (tab == 0 || (isStep && (wantsLowest ? tab <= from : tab >= from))) return;
        if (!best || (wantsLowest ? tab < tabOf(*best) : tab > tabOf(*best))) best = &object;
    });
    if (!best) return {};
    const bool isButton = as<RadioButtons>(static_cast<VX_GOB_COLUMN*>(best)->edit);
    const AccessibleChild found{best, ChildBand::detail, isStep ? start->row : 0, isButton ? 0 : -1};
    return childOf(instance, idOf(instance, found));
}
