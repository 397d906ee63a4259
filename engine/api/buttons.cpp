// Buttons that do what a program could do too: most ask a person first.
#include "engine/api/window_messages.h"
#include "engine/edit/button_actions.h"
#include "engine/edit/edit.h"
#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/notify/host_codes.h"
#include "engine/props/modify.h"
#include "engine/window/state.h"
#include "orvex/print.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "platform/print/print.h"

namespace {

// The destructor switches painting on again, so this also happens when an exception ends the work.
// Only then is the window invalidated, to show what changed in the meantime.
class HeldPicture {  // of the window, until all is done
public:
    explicit HeldPicture(VX_INSTANCE& instance) : window_(windowOf(instance)) { setRedraw(window_, false); }
    ~HeldPicture() {
        setRedraw(window_, true);
        invalidate(window_);
    }
    HeldPicture(const HeldPicture&) = delete;
    HeldPicture& operator=(const HeldPicture&) = delete;

private:
    // The handle is kept instead of the instance, so the destructor need not touch the instance.
    const WindowHandle window_;
};

using Choose = int (*)(VX_HANDLE report, const char16_t* chosen);
// Sorting and filtering have the same steps. A negative result of `choose` ends everything before
// any row is touched. The groups are calculated after `apply`, because they depend on which rows
// there are and in what order. The result is that of `apply`.
int arrange(VX_INSTANCE& instance, Choose choose, int (*apply)(VX_HANDLE report)) {
    const VX_HANDLE report = instance.handle;
    if (const int chosen = choose(report, nullptr); chosen < 0) return chosen;
    const HeldPicture held(instance);
    const int result = apply(report);
    vxGroupCalc(report);
    return result;
}

int saveRows(VX_INSTANCE& instance) {
    // What is still being typed must reach the row first, or it would be missing from the saved
    // rows.
    if (!vxAcceptText(instance)) return codeOf(Status::editRefused);
    checkPinned();
    const int result = vxOpSaveAs(instance.handle, nullptr, 0, VX_ENCODING_UTF16_LITTLE_ENDIAN);
    checkPinned();
    // Only this code leads to a message. Other results go back to the caller without one.
    if (result == codeOf(Status::failed)) vxMessageBox(instance, vxFormatMessage(MessageName::saveFailed));
    return result;
}

// Labels and nested reports refuse it, as when a program asks.
int switchPreview(VX_INSTANCE& instance) {
    if (!canPrint() || !acceptTyped(instance)) return 0;
    checkPinned();
    assignQuietly(instance, u"orvex.print.preview", Text(instance.print.preview ? u"no" : u"yes"));
    return 0;
}

int switchRulers(VX_INSTANCE& instance) {
    // The rulers can be switched only while the preview is shown.
    if (canPrint() && instance.print.preview)
        assignQuietly(instance, u"orvex.print.preview.rulers", Text(instance.print.previewRulers ? u"no" : u"yes"));
    return 0;
}

// An empty result means that the action is not one of these. That is different from 0, which some
// of them return even when nothing was done.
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
        default:
            return {};
    }
}

}  // namespace

void joinButtons() { carryOutFurtherActions(carryOut); }
