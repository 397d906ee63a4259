// Exported functions for the dialogs of reports.
#include "orvex/dialogs.h"

#include "engine/api/functions.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/print/print_job.h"

// Defines a function that passes a message to an open dialog, and returns whether the dialog has handled it. The dialog
// must have the window property `property`, unless this is empty.
#define ORVEX_DIALOG(name, property)                                                                   \
    std::intptr_t name(VX_HANDLE dialog, unsigned message, std::uintptr_t word, std::intptr_t value) { \
        return askDialog(dialog, property, message, word, value);                                      \
    }

ORVEX_DIALOG(vxFilterDlgProc, u"FLTDILOG")
ORVEX_DIALOG(VX_SortDlgProc, u"PSORTDLG")
ORVEX_DIALOG(vxSelectArgDlgProc, u"PARGDLG")
ORVEX_DIALOG(VX_ImportDlgProc, u"PIMPORTDLG")
ORVEX_DIALOG(vxCrosstabDlgProc, u"CRFDILOG")
ORVEX_DIALOG(vxMessageBoxDlgProc, u"")
ORVEX_DIALOG(vxPrtAbortDlg, u"")

std::intptr_t VX_SubClassArgEditProc(VX_HANDLE field, unsigned message, std::uintptr_t word, std::intptr_t value) {
    return argumentKeys(field, message, word, value);
}
std::intptr_t VX_Print_Filename_Proc(VX_HANDLE, unsigned, std::uintptr_t, std::intptr_t) { return 0; }
int vxPrtAbortProc(VX_HANDLE, int) { return !isPrintCancelled() && pumpMessages() && !isPrintCancelled(); }

ORVEX_FUNCTION(int, vxCrosstabDLG, 0, crosstabDialog, (), ())
