/*
 * Builds captions and message boxes from the report's title, and keeps one process-wide pointer to
 * the object that asks questions.
 */
#include "engine/window/dialogs.h"

#include "engine/window/state.h"
#include "platform/windows/dialogs.h"

namespace {

ReportDialogs nobody;
ReportDialogs* dialogs = &nobody;

}  // namespace

ReportDialogs& reportDialogs() { return *dialogs; }
// Stores only the address, so `used` has to outlive all later calls through reportDialogs().
void useReportDialogs(ReportDialogs& used) { dialogs = &used; }

void vxMessageBox(VX_INSTANCE& instance, const Text& message, MessageName otherwise) {
    if (instance.suppressesMessages()) return;
    showMessageBox(
        {.caption = captionOf(instance, otherwise), .text = message, .owner = topLevelOf(windowOf(instance))});
}
Text captionOf(const VX_INSTANCE& instance, MessageName otherwise) {
    return instance.title.empty() ? vxFormatMessage(otherwise) : instance.title;
}
