// The actions of buttons for sorting, filtering, saving, printing, the preview and query mode. They are not in
// engine/edit, because some of them use exported functions.
#include "engine/api/calls/window_messages.h"
#include "engine/data/query/query_mode.h"
#include "engine/edit/button_actions.h"
#include "engine/edit/edit.h"
#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/notify/host_codes.h"
#include "engine/props/modify.h"
#include "engine/window/dialogs.h"
#include "engine/window/window.h"
#include "orvex/print.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "platform/print/print.h"

namespace {

// Painting is switched on again in the destructor, so an exception cannot leave the window frozen.
// Invalidating comes last, as the window could not paint the changes before.
class HeldPicture {  // keeps the window from being painted until everything is done
public:
    explicit HeldPicture(VX_INSTANCE& instance) : window_(windowOf(instance)) { setRedraw(window_, false); }
    ~HeldPicture() {
        setRedraw(window_, true);
        invalidate(window_);
    }
    HeldPicture(const HeldPicture&) = delete;
    HeldPicture& operator=(const HeldPicture&) = delete;

private:
    // A copy of the handle, so that the destructor does not need the instance.
    const WindowHandle window_;
};

using Choose = int (*)(VX_HANDLE report, const char16_t* chosen);
// `choose` runs before painting is stopped, so the window is still drawn during the choice. If it
// returns a negative number, the rows stay as they are. The groups are calculated once the rows
// have their new order or filter, but the result returned is that of `apply`.
int arrange(VX_INSTANCE& instance, Choose choose, int (*apply)(VX_HANDLE report)) {
    const VX_HANDLE report = instance.handle;
    if (const int chosen = choose(report, nullptr); chosen < 0) return chosen;
    const HeldPicture held(instance);
    const int result = apply(report);
    vxGroupCalc(report);
    return result;
}

int saveRows(VX_INSTANCE& instance) {
    // Text still in the edit has to be accepted first, or the rows would be saved without it.
    if (!vxAcceptText(instance)) return codeOf(Status::editRefused);
    checkPinned();
    const int result = vxOpSaveAs(instance.handle, nullptr, 0, VX_ENCODING_UTF16_LITTLE_ENDIAN);
    // Stands between the call and the next use of `instance` below. Keep this order when adding
    // steps.
    checkPinned();
    if (result == codeOf(Status::failed)) {
        std::u16string told(vxFormatMessage(MessageName::saveFailed));
        // The report's own message, if there is one, follows the general text on a new line.
        if (!instance.messageText.empty()) told.append(u"\r\n").append(instance.messageText);
        vxMessageBox(instance, Text(told));
    }
    return result;
}

// Sets an attribute to yes or no. Nothing happens if the attribute cannot be changed. For example, the preview of
// labels cannot be switched off.
void turn(VX_INSTANCE& instance, std::u16string_view attribute, bool isOn) {
    assignQuietly(instance, attribute, Text(isOn ? u"yes" : u"no"));
    checkPinned();
}

int switchPreview(VX_INSTANCE& instance) {
    // If the typed text is refused, the preview stays as it is. The result is 0 in that case too.
    if (!canPrint() || !vxAcceptText(instance, Accept::changes)) return 0;
    checkPinned();
    turn(instance, u"orvex.print.preview", !instance.print.preview);
    return 0;
}

int switchRulers(VX_INSTANCE& instance) {
    if (canPrint() && instance.print.preview)
        turn(instance, u"orvex.print.preview.rulers", !instance.print.previewRulers);
    return 0;
}

// Painting is stopped only after the message, so that the window is not frozen while the box is
// open. Leaving query mode and clearing the criteria skip the check, because neither starts the
// typing of criteria.
int switchQuery(VX_INSTANCE& instance, ButtonAction action) {
    // Show a message if the report has no query mode. Otherwise the user would type the criteria into a row.
    const bool enters = !instance.queryMode && action != ButtonAction::queryClear, isPossible = takesCriteria(instance);
    if (enters && (!isPossible || !canShowCriteria(instance))) {
        vxMessageBox(instance,
                     vxFormatMessage(isPossible ? MessageName::showsNoCriteria : MessageName::takesNoCriteria));
        return 0;
    }
    const HeldPicture held(instance);
    const QueryState* const query = instance.data->query.get();
    // Both are read before the first call of `turn`, which can change them. Without a query state,
    // `sorts` is false.
    const bool asks = instance.queryMode, sorts = query && query->sorts;
    if (action == ButtonAction::queryMode) {
        turn(instance, u"orvex.querymode", !asks);
    } else if (action == ButtonAction::querySort) {
        // Outside query mode this button ends with sorting on: if it was on already, the mode is
        // switched on first. Within query mode it switches sorting to its opposite. So asks = true
        // and sorts = true gives no, and the other three cases give yes.
        if (!asks && sorts) turn(instance, u"orvex.querymode", true);
        turn(instance, u"orvex.querysort", !asks || !sorts);
    } else {
        // Clearing also switches sorting off, and does so before the criteria are cleared.
        turn(instance, u"orvex.querysort", false);
        turn(instance, u"orvex.queryclear", true);
    }
    return 0;
}

// For actions not listed here the result is empty, not 0, so the caller can tell that nothing here
// dealt with them.
std::optional<int> carryOut(VX_INSTANCE& instance, ButtonAction action) {
    switch (action) {
        case ButtonAction::sortRows:
            return arrange(instance, vxOpSetSort, vxOpSort);
        case ButtonAction::filterRows:
            return arrange(instance, vxOpSetFilter, vxOpFilter);
        case ButtonAction::saveAs:
            return saveRows(instance);
        case ButtonAction::print:
            return canPrint() ? vxOpPrint(instance.handle, 0) : 0;
        case ButtonAction::preview:
            return switchPreview(instance);
        case ButtonAction::rulers:
            return switchRulers(instance);
        case ButtonAction::queryMode:
        case ButtonAction::querySort:
        case ButtonAction::queryClear:
            return switchQuery(instance, action);
        default:
            return {};
    }
}

}  // namespace

// Hands `carryOut` over as a function, so the code for editing can reach these actions without
// including this code.
void joinButtons() { carryOutFurtherActions(carryOut); }
