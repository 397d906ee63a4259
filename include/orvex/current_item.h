/**
 * @file
 * The current item: where the user is, and the text that is being typed there.
 *
 * Rows and columns are counted from 1. If there is no such report, all functions of this file return 0, except for
 * vxSetCurrentRowCol() and vxSetRowFocusIndicator(), which return -5.
 *
 * ## Retrieving a list beside a form
 *
 * If the user works in a form and your program retrieves the list beside it, the list begins at its first row again. To
 * stay at the same row:
 *
 * 1. Before vxRetrieve(), note the key of the current row of the list, and orvex.verticalscrollposition (vxDescribe()
 *    in orvex/properties.h).
 * 2. After it, find the row with vxFind() (orvex/rows.h), and go there with vxSetCurrentRowCol(list, row, 0).
 * 3. Set orvex.verticalscrollposition again, with vxModify().
 *
 * Step 2 sends VX_EVENT_ROW_FOCUS_CHANGED twice, for the first row and for the one that you have found. To ignore these
 * events, set a flag while you call vxSetCurrentRowCol().
 */
#ifndef ORVEX_CURRENT_ITEM_H
#define ORVEX_CURRENT_ITEM_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Finds out which item is current.
 *
 * @param row     receives the row; may be NULL
 * @param column  receives the column, or 0 if only a row is current; may be NULL
 *
 * @retval  0  success
 * @retval -3  no item is current, because the report has no rows, shows no column, or is a part of another report
 */
ORVEX_API int vxGetCurrentRowCol(VX_HANDLE report, int* row, int* column);

/**
 * Returns the column of the current item, or 0 if there is none.
 *
 * @param wantsName  If 1, you get a pointer to the name of the object that shows the column (const char16_t *). Copy
 *                   the name at once.
 */
ORVEX_API intptr_t vxGetCurrentCol(VX_HANDLE report, int wantsName);

/**
 * Makes an item current. The text that the user is typing is first accepted into its row.
 *
 * @param column  the column. With 0, or if no column of the report can be edited, only the row changes. To let the user
 *                type there, name a column.
 *
 * @retval  0  success. However, the user stays in the previous item if its text is not valid, or if you refuse to leave
 *             it in an event. vxGetCurrentRowCol() tells you.
 * @retval -1  there is no such row
 * @retval -2  there is no such column
 * @retval -3  the report is a crosstab, or a part of another report
 * @retval -4  the column cannot be edited
 *
 * Do not use it to bring the user back to a row after vxRetrieve(). The user stays in the same row by itself, and the
 * old number may now be that of another row. Only if the row is gone, the first row becomes current, and you can choose
 * a better one.
 */
ORVEX_API int vxSetCurrentRowCol(VX_HANDLE report, int row, int column);

/**
 * Copies the text of the current item, as the user has typed it so far.
 *
 * @param text  receives the text. It is terminated by a zero only if it is shorter than the buffer.
 * @param size  the size of the buffer in characters
 *
 * @retval  0  success
 * @retval -3  no item is current
 * @retval -6  the item is null; `text` is left alone
 *
 * During VX_EVENT_ITEM_CHANGED and VX_EVENT_ITEM_REJECTED, it is the text that the event is about. If the column has a
 * list of choices, it is the value that will be stored, and not the name that the list shows for it.
 */
ORVEX_API int vxGetCurrentText(VX_HANDLE report, char16_t* text, int size);

/** Returns the length of the text that vxGetCurrentText() copies, or one of its codes. */
ORVEX_API int vxGetCurrentTextLength(VX_HANDLE report);

/**
 * Replaces the text of the current item, as if the user had typed it. To store it in the row, call vxOpAcceptText().
 *
 * @param text  the text; NULL for null. If the column has a list of choices, either the value or the name that the list
 *              shows.
 *
 * @retval  0  success
 * @retval -3  no item is current, or the report is a crosstab
 *
 * The caret stays where it is. So you can correct a text while the user is typing, in VX_EVENT_EDIT_CHANGED.
 *
 * If the text is not valid, functions that first accept it fail until you replace it, such as vxOpUpdate()
 * (orvex/transaction.h) and vxOpPrint() (orvex/print.h).
 */
ORVEX_API int vxSetCurrentText(VX_HANDLE report, const char16_t* text);

/**
 * Checks the text that the user has typed, and stores it in its row.
 *
 * @retval  1  success; also if there was nothing to store
 * @retval -1  The text is not valid, or the item needs a value and has none, even if nothing was typed. The text stays
 *             in its field, and the user sees a message, unless you have suppressed it in VX_EVENT_ITEM_REJECTED.
 */
ORVEX_API int vxOpAcceptText(VX_HANDLE report);

/** Returns the current row, or 0 if there are no rows. */
ORVEX_API int vxOpGetRow(VX_HANDLE report);

/** Returns the column of the current item, or 0 if there is none. */
ORVEX_API int vxOpGetColumn(VX_HANDLE report);

/**
 * Returns the row under the mouse, or 0 if there is none. Call it while you handle a mouse event.
 *
 * Check for 0 before you pass it on: vxOpDeleteRow() (orvex/rows.h) would delete the current row.
 */
ORVEX_API int vxOpGetClickedRow(VX_HANDLE report);

/** Returns the column under the mouse, or 0 if there is none. Call it while you handle a mouse event. */
ORVEX_API int vxOpGetClickedColumn(VX_HANDLE report);

/**
 * Makes a row current, and scrolls until it is in view. The user stays in the same column.
 *
 * @param row  the row. If it is too large, the last row becomes current.
 *
 * @return the first row in view; 0 if there are no rows
 *
 * If the text that the user has typed is not valid, the user stays in its row.
 *
 * In the print preview, the same row stays current. The page of the other row is shown.
 */
ORVEX_API int vxOpScrollToRow(VX_HANDLE report, int row);

/** Makes the next row current; see vxOpScrollToRow(). */
ORVEX_API int vxOpScrollNextRow(VX_HANDLE report);

/** Makes the previous row current; see vxOpScrollToRow(). */
ORVEX_API int vxOpScrollPriorRow(VX_HANDLE report);

/** Makes a row on the next page of the window current; see vxOpScrollToRow(). */
ORVEX_API int vxOpScrollNextPage(VX_HANDLE report);

/** Makes a row on the previous page of the window current; see vxOpScrollToRow(). */
ORVEX_API int vxOpScrollPriorPage(VX_HANDLE report);

/** Goes to the first field of the first row; see vxOpScrollToRow(). */
ORVEX_API int vxOpScrollFirstRow(VX_HANDLE report);

/** Goes to the last field of the last row; see vxOpScrollToRow(). */
ORVEX_API int vxOpScrollLastRow(VX_HANDLE report);

/**
 * Selects a row, or ends its selection.
 *
 * @param row     the row; 0 or a negative number for all rows
 * @param select  1 to select it, 0 to end the selection
 *
 * @retval  0  success
 * @retval -1  there is no such row
 * @retval -5  this is a rich text report, or a part of another report
 *
 * If you pass on the result of a search, check it first. vxFind() (orvex/rows.h) returns 0 if it has found nothing and
 * -5 if its expression is not valid, and all rows would be selected.
 */
ORVEX_API int vxSelectRow(VX_HANDLE report, int row, int select);

/**
 * Marks the current row with a frame around it, or with a picture at its left edge.
 *
 * @param position  moves the picture: x in the low half, y in the high half, in pixels
 * @param kind      0 for no mark; 1 for a frame, which is only visible while the report has the keyboard focus; 2 for
 *                  an arrow; or a picture from vxCreateDC() (orvex/paint.h), which is copied
 *
 * @retval  1  success
 * @retval -5  there is no such report, or it is a part of another one
 */
ORVEX_API int vxSetRowFocusIndicator(VX_HANDLE report, int position, VX_HANDLE kind);

/** Returns the window in which the user types the current item, or 0 if nothing is typed there, as in a check box. */
ORVEX_API VX_HANDLE vxGetEditControl(VX_HANDLE report);

#endif
