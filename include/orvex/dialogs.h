/**
 * @file
 * Dialogs of reports: one that your program can open, and functions that send messages to open dialogs. No function of
 * the library returns the window of an open dialog, so most programs only need vxCrosstabDLG().
 */
#ifndef ORVEX_DIALOGS_H
#define ORVEX_DIALOGS_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Asks the user what the columns, rows and values of a crosstab should be, and makes it again.
 *
 * @retval 1  the crosstab was made again
 * @retval 0  nothing has changed: the user has cancelled, the window is hidden or does not show a crosstab, or its
 *            database cannot be asked for the columns
 */
ORVEX_API int vxCrosstabDLG(VX_HANDLE window);

/**
 * Sends a message to the open dialog for a filter.
 *
 *     vxFilterDlgProc(dialog, VX_COMMAND, 2, 0); // orvex/events.h; presses "Cancel"
 *
 * @param dialog   the window of the dialog
 * @param message  a message as in orvex/windows.h. VX_COMMAND presses the button whose number is in `word`: 1 for OK, 2
 *                 for Cancel.
 *
 * @retval 1  the dialog has handled the message
 * @retval 0  it has not, or there is no such dialog
 */
ORVEX_API intptr_t vxFilterDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/** Sends a message to the open dialog for a sort order; see vxFilterDlgProc(). */
ORVEX_API intptr_t VX_SortDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/** Sends a message to the open dialog for retrieval arguments; see vxFilterDlgProc(). */
ORVEX_API intptr_t vxSelectArgDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/** Sends a message to the open dialog for a file to import; see vxFilterDlgProc(). */
ORVEX_API intptr_t VX_ImportDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/** Sends a message to the open dialog of vxCrosstabDLG(); see vxFilterDlgProc(). */
ORVEX_API intptr_t vxCrosstabDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/** Sends a message to an open message box, or any other dialog of the library; see vxFilterDlgProc(). */
ORVEX_API intptr_t vxMessageBoxDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/** Does the same as vxMessageBoxDlgProc(), for the window that shows the progress of printing. */
ORVEX_API intptr_t vxPrtAbortDlg(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/**
 * Sends a message to a field in the open dialog for retrieval arguments.
 *
 * @return the result of the field; 0 if there is no such field
 */
ORVEX_API intptr_t VX_SubClassArgEditProc(VX_HANDLE field, unsigned message, uintptr_t word, intptr_t value);

/** Does nothing, and returns 0. The dialog for the file to print to has no messages for programs. */
ORVEX_API intptr_t VX_Print_Filename_Proc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

/**
 * Handles the messages that are waiting, so that the user can cancel a print job. Call it from time to time if you do
 * long work while you handle an event of the job.
 *
 * @param device  is not used
 * @param error   is not used
 *
 * @retval 1  go on
 * @retval 0  the job was cancelled, or the program is about to end
 */
ORVEX_API int vxPrtAbortProc(VX_HANDLE device, int error);

#endif
