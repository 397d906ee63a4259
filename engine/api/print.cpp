// Printing for the host.
#include "orvex/print.h"

#include "engine/api/functions.h"
#include "engine/data/nest.h"
#include "engine/print/print_job.h"
#include "engine/window/dialogs.h"

namespace {

// A nested report cannot be printed by itself and gives Status::failed.
Status print(VX_INSTANCE& instance, int showsProgress) {
    if (isNestedChild(instance)) return Status::failed;
    return vxPrintJob(instance, {.showsProgress = showsProgress != 0});
}

// After a person has said how
Status printAsAsked(VX_INSTANCE& instance, int showsProgress) {
    // The check for a nested report comes first, so that nobody is asked about a report that will
    // not be printed. A dialog that does not end in consent also gives Status::failed.
    if (isNestedChild(instance) || !reportDialogs().askPrint(instance)) return Status::failed;
    return vxPrintJob(instance, {.showsProgress = showsProgress != 0});
}

// Turns the answer into 1 if cancelPrint succeeded, and into Status::failed otherwise.
Expected<int> cancel(VX_INSTANCE& instance) { return cancelPrint(instance) ? Expected(1) : Status::failed; }

}  // namespace

ORVEX_FUNCTION(int, vxPrintObject, 0, print, (int showsProgress), (showsProgress))
ORVEX_FUNCTION(int, vxOpPrint, -5, print, (int showsProgress), (showsProgress))
ORVEX_FUNCTION(int, vxOpPrintEx, -5, printAsAsked, (int showsProgress), (showsProgress))
ORVEX_FUNCTION(int, vxCancelPrint, -5, cancel, (), ())
ORVEX_FUNCTION(int, vxOpPrintCancel, -5, cancel, (), ())
