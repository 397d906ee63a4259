// Exported functions that print reports.
#include "orvex/print.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/api/output/devices.h"
#include "engine/data/nest.h"
#include "engine/edit/edit.h"
#include "engine/layout/paper.h"
#include "engine/messages/messages.h"
#include "engine/print/print_job.h"
#include "engine/window/dialogs.h"
#include "engine/window/window.h"
#include "platform/windows/queue.h"

namespace {

Status printWhole(VX_INSTANCE& instance, const PrintRequest& request) {
    if (!vxAcceptText(instance, Accept::changes)) return Status::failed;
    checkPinned();
    return vxPrintJob(instance, request);
}

// Adds the pages of a report to a document of the program.
Status printInto(VX_INSTANCE& instance, VX_HANDLE handle) {
    // Holds the document, because the program can close it in an event.
    const std::shared_ptr<PrintedDocument> document = printedDocument(handle);
    if (!document || isNestedChild(instance)) return Status::failed;
    return printWhole(instance, {.printer = document->printer.get(), .document = &document->settings});
}

Status print(VX_INSTANCE& instance, int showsProgress, VX_HANDLE document = 0) {
    if (document != 0) return printInto(instance, document);
    constexpr int askedFor = 3;  // the value of `orientation` that means that the user is asked
    const bool asks = instance.print.prompt || instance.print.orientation == askedFor;
    if (asks && isVisible(windowOf(instance))) return printAsAsked(instance, showsProgress);
    return isNestedChild(instance) ? Status::failed : printWhole(instance, {.showsProgress = showsProgress != 0});
}

Expected<int> cancel(VX_INSTANCE& instance) { return cancelPrint(instance) ? Expected(1) : Status::failed; }

const char16_t* exceedPageMessage(VX_INSTANCE& instance) {
    const std::unique_ptr<Printer> printer = printerToMeasure(instance);
    if (!printer) return nullptr;
    PrintLayout layout(instance, printer->device().traits());
    return layout.rows.bandsExceedPage() ? copyForHost(instance, vxFormatMessage(MessageName::bandsExceedPage))
                                         : nullptr;
}

}  // namespace

Status printAsAsked(VX_INSTANCE& instance, int showsProgress, VX_HANDLE document) {
    if (isNestedChild(instance)) return Status::failed;
    instance.messageText = Text();  // if the user cancels the dialog, there is no error to report
    // A key that is held down must not open the dialog again and again.
    if (isKeyRepeated() || !reportDialogs().askPrint(instance, document != 0)) return Status::failed;
    checkPinned();
    return document ? printInto(instance, document) : printWhole(instance, {.showsProgress = showsProgress != 0});
}

ORVEX_FUNCTION(int, vxPrintObject, 0, print, (int showsProgress, VX_HANDLE document), (showsProgress, document))
ORVEX_FUNCTION(int, vxOpPrint, -5, print, (int showsProgress), (showsProgress))
ORVEX_FUNCTION(int, vxOpPrintEx, -5, printAsAsked, (int showsProgress), (showsProgress))
ORVEX_FUNCTION(int, vxCancelPrint, -5, cancel, (), ())
ORVEX_FUNCTION(int, vxOpPrintCancel, -5, cancel, (), ())
ORVEX_FUNCTION(const char16_t*, vxGetExceedPageMessage, nullptr, exceedPageMessage, (), ())
