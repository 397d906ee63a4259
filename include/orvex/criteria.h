/**
 * @file
 * Conditions that users type to find rows: in the report itself, in a dialog, or in a window of your own.
 *
 * ## Query mode
 *
 * In query mode, the user types conditions into the fields of a report. The next vxRetrieve() (orvex/transaction.h)
 * brings the rows that meet them:
 *
 *     vxModify(report, u"orvex.querymode=yes"); // orvex/properties.h
 *     ...
 *     vxModify(report, u"orvex.querymode=no");
 *     vxRetrieve(report, NULL, 0);
 *
 * - A condition is a value, or an operator and a value: > 10, like A%, in (2, 7). A row must meet all conditions of one
 *   line. Further lines are alternatives.
 * - With orvex.querysort=yes, the first line sets the order of the rows. orvex.queryclear=yes removes all conditions.
 * - The rows that were shown before come back when you leave query mode. Until then, the functions of orvex/items.h
 *   still work with these rows. However, vxOpRowCount() and vxOpDeleteRow() (orvex/rows.h) work with the lines of
 *   conditions.
 *
 * In query mode, buttons that retrieve or save do nothing, and a button for a new row adds a line for conditions. So
 * leave query mode in VX_EVENT_BUTTON_CLICKING (orvex/events.h) if such a button is clicked. Otherwise the user types a
 * new order into conditions, and loses it.
 */
#ifndef ORVEX_CRITERIA_H
#define ORVEX_CRITERIA_H

#include "orvex/export.h"
#include "orvex/pages.h"
#include "orvex/types.h"

/**
 * Returns whether a report can have conditions, in query mode and in the dialogs of this file.
 *
 * @retval  1  yes
 * @retval  0  no: it has no select, or one that contains a union or another select; it is a part of another report, or
 *             shows the rows of another one; or it is a crosstab, a rich text report, a document, or consists of other
 *             reports
 * @retval -5  there is no such report
 *
 * Labels, charts, and reports with several rows side by side have no query mode, even if this function returns 1. They
 * can have conditions in the dialogs.
 */
ORVEX_API int vxCanChangeQryMode(VX_HANDLE report);

/**
 * Asks the user for conditions, in a dialog with a grid.
 *
 * @param select         a select to which the conditions are added
 * @param wantsCriteria  0 for a grid of the columns with criteria.dialog=yes in the definition; 1 for one of all
 *                       columns, which begins with `criteria`, and for the conditions themselves
 * @param criteria       conditions that you got earlier, or NULL
 *
 * @return a text to be freed with vxStgFree() (orvex/properties.h): the select with the conditions. Or, if
 * wantsCriteria is 1, the conditions, with tabs between the columns and line breaks between the lines. NULL if the user
 * has cancelled or cannot be asked, if the report can have no conditions, or if there is no such report.
 *
 * To add conditions to a select, the report needs a transaction: databases write values in different ways.
 *
 * The report itself does not use these conditions. However, if its definition contains criteria.dialog=yes, and the
 * report is in a window, each vxRetrieve() (orvex/transaction.h) asks the user in the same dialog, and uses the answer.
 */
ORVEX_API const char16_t *vxQryDialog(VX_HANDLE report, const char16_t *select, int wantsCriteria, const char16_t *criteria);

/**
 * Returns the conditions that the user has typed last, in the dialog of vxQryDialog() or in a page (VX_CRITERIA_PAGE).
 * If the user has cancelled the dialog, they are those that you passed to it, if any.
 *
 * @return a text as from vxQryDialog(), to be freed with vxStgFree() (orvex/properties.h); NULL if there are none
 */
ORVEX_API const char16_t *vxInvokeCriteriaUpdate(VX_HANDLE report);

/**
 * The grid of vxQryDialog() in a window of your own.
 *
 *     static VX_CRITERIA_PAGE page; // it has to exist as long as the window
 *     page.report = report;
 *     vxSend(window, VX_PAGE_BEGINS, 0, (intptr_t)&page); // orvex/windows.h
 *
 * The procedure of the window passes all its messages to VX_RQXcritDlgProc(). To read what was typed, send
 * VX_PAGE_APPLIED:
 *
 *     if (vxSend(window, VX_PAGE_NOTICE, 0, VX_PAGE_APPLIED) == 0) // otherwise the user has seen a message
 *         conditions = vxInvokeCriteriaUpdate(report);
 *
 * The conditions are only read while the window is visible. So before you hide it, send VX_PAGE_LEFT.
 */
typedef struct VX_CRITERIA_PAGE {
    VX_HANDLE report; /**< the report for which the conditions are */
    /**
     * The names that conditions can use after a colon, as in "= :customer"; NULL after the last one. With names, the
     * grid has all columns, and begins with `criteria` unless that is NULL. Without them, it has the columns with
     * criteria.dialog=yes, and begins with what was typed last.
     */
    const char16_t *const *names;
    const char16_t *criteria;
    void (*apply)(struct VX_CRITERIA_PAGE *page); /**< called after VX_PAGE_APPLIED if there were changes, or NULL */
    int startsAgain;                              /**< set it to 1 to make the grid again with the next VX_PAGE_SHOWN */
    int onlyWhenChanged;                          /**< 1 if conditions are not read again unless they have changed */
    int isChanged;                                /**< 1 if the user has changed something since VX_PAGE_APPLIED */
} VX_CRITERIA_PAGE;

/**
 * The messages that your program sends to the window of a page. VX_PAGE_BEGINS makes the grid; `value` is the address
 * of the VX_CRITERIA_PAGE. VX_PAGE_TELLS is VX_PAGE_NOTICE; for its values, see orvex/pages.h.
 */
enum { VX_PAGE_BEGINS = 272, VX_PAGE_TELLS = VX_PAGE_NOTICE };

/**
 * Handles the messages of a window that contains a VX_CRITERIA_PAGE. Call it for all messages of the window:
 *
 *     intptr_t procedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
 *         intptr_t result = VX_RQXcritDlgProc(window, message, word, value);
 *         return result ? result : vxDefaultProcedure(window, message, word, value); // orvex/windows.h
 *     }
 *
 * @retval 1  VX_PAGE_LEFT and VX_PAGE_APPLIED: a condition is wrong or missing, and the user has seen a message.
 *            VX_PAGE_BEGINS: success.
 * @retval 0  otherwise
 *
 * If the user presses Enter or Escape in the grid, VX_COMMAND (orvex/events.h) is posted to the parent of the window,
 * or to the window itself if it has none. Its `word` is 1 for Enter, 2 for Escape.
 */
ORVEX_API intptr_t VX_RQXcritDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);

/**
 * Passes a message on to the open dialog of vxQryDialog().
 *
 * @retval 1  the dialog has handled the message
 * @retval 0  it has not, or the window is another one
 */
ORVEX_API intptr_t vxQryDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

#endif
