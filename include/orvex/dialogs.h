/* The dialogs that reports open, for programs that look into them or answer them. */
#ifndef ORVEX_DIALOGS_H
#define ORVEX_DIALOGS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Lets a person choose what makes the columns, rows and values of a crosstab in a window. 1 when it was made again, 0 when
 * nothing changed. */
ORVEX_API int vxCrosstabDLG(VX_HANDLE window);

/* What an open dialog answers to a message: for filter, sort, retrieval arguments, the file to import, crosstab, a message
 * box, and the progress of printing. 0 for any other window. Messages are those of orvex/windows.h; a button is pressed by
 * VX_COMMAND with its number: 1 OK, 2 Cancel. */
ORVEX_API intptr_t vxFilterDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t VX_SortDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t vxSelectArgDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t VX_ImportDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t vxCrosstabDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t vxMessageBoxDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t vxPrtAbortDlg(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/* The same for a field of the retrieval arguments. */
ORVEX_API intptr_t VX_SubClassArgEditProc(VX_HANDLE field, unsigned message, uintptr_t word, intptr_t value);

/* The dialog that asks for the file to print to has no messages for programs: always 0. */
ORVEX_API intptr_t VX_Print_Filename_Proc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/* Handles the messages that are waiting while something is printed. 0 when the job was cancelled. */
ORVEX_API int vxPrtAbortProc(VX_HANDLE device, int error);

#endif
