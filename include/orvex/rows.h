/* What a program does with the rows of a report.
 *
 * Reports that share rows have one set of them: whatever changes rows changes them for all. */
#ifndef ORVEX_ROWS_H
#define ORVEX_ROWS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* How many there are */
ORVEX_API int vxOpRowCount(VX_HANDLE report);
ORVEX_API int vxOpFilteredCount(VX_HANDLE report);
ORVEX_API int vxOpDeletedCount(VX_HANDLE report);
ORVEX_API int vxOpModifiedCount(VX_HANDLE report);

/* Insert before a row (0: at the end), with the initial values of the columns; the answer is the new row. With `noDropDowns`
 * the first row doesn't read the lists of its columns. Delete a row (0: the current one): 1, or -1 when there is none.
 * Discard them all: 1.
 *
 * When the current row is deleted, the one below it moves up and is current, and no event tells so. Show its details behind
 * vxOpDeleteRow, and in VX_EVENT_BUTTON_CLICKED where a button deletes. Lines that were deleted with their order want to be
 * saved with it before those of the next one are read: reading forgets them, and they stay in the database. */
ORVEX_API int vxOpInsertRow(VX_HANDLE report, int row, int noDropDowns);
ORVEX_API int vxOpDeleteRow(VX_HANDLE report, int row);
ORVEX_API int vxOpReset(VX_HANDLE report);

/* After sorting and filtering the first item is current, but whoever is typing stays in hers as long as it is shown. When
 * she types in another report, such as the lines of a row, the program has to go back to that row, also after reading again.
 * Sort: "name A, price D", or expressions. 1 when it was understood, then vxOpSort sorts the rows. Null asks the person at
 * the window in a dialog, as it does for the filter. */
ORVEX_API int vxOpSetSort(VX_HANDLE report, const char16_t *sortText);
ORVEX_API int vxOpSort(VX_HANDLE report);

/* Filter: an expression that is true for the rows to show; an empty one shows all. 0 when it was understood, then
 * vxOpFilter hides the others and answers how many; -1 while somebody types a text that can't be stored, and all stays as it
 * is. Those that come back stand at the end, the last one first: an order that only the select made is gone, and groups fall
 * to pieces. What vxOpSetSort or "sort" in the table orders stays in order. */
ORVEX_API int vxOpSetFilter(VX_HANDLE report, const char16_t *expression);
ORVEX_API int vxOpFilter(VX_HANDLE report);

/* Selected rows: whether a row is, -1 for one that is not there; the first one behind a row, 0 when there is none. */
ORVEX_API int vxOpIsSelected(VX_HANDLE report, int row);
ORVEX_API int vxOpGetSelectedRow(VX_HANDLE report, int row);

/* Share rows: the second report shows those of the first from now on. 0, or -5 when their columns differ. The rows that it had
 * are gone, with changes that were not saved. It has none when the sharing ends, or the first report does. Its lists and
 * pictures are read on the connection of the first one. What somebody is typing in one of them goes into the row when the
 * focus goes to the other. */
ORVEX_API int vxShareData(VX_HANDLE report, VX_HANDLE view);
ORVEX_API int vxShareDataOff(VX_HANDLE report);

/* Move rows to another place, buffer or report, or copy them with mode 2. 0, or -5 when it cannot be done. */
ORVEX_API int vxRowsMove(VX_HANDLE report, int first, int last, int buffer, VX_HANDLE target, int before, int targetBuffer,
                         int mode);
ORVEX_API int vxRowsDiscard(VX_HANDLE report, int first, int last, int buffer);

/* Search: the first row from `start` to `end`, upwards when that lies before, for which an expression is true; the next
 * row that begins a group of a level, 1 the outermost. 0 when there is none, -5 for a text that is no condition. */
ORVEX_API int vxFind(VX_HANDLE report, const char16_t *expression, int start, int end);
ORVEX_API int vxFindGroupChange(VX_HANDLE report, int start, int level);

/* The next empty item of a column that needs a value, from this row and column on; row 0 when there is none. */
ORVEX_API int vxFindRequired(VX_HANDLE report, int buffer, int *row, int *column, VX_NAME *name, int onlyModified);

/* Compute groups and aggregates again and show the first row, or the one in which a person works. 0. Groups that are
 * sorted by what they hold move with each change that people see; while redraw is off or no window is visible, rows keep
 * their places until this is called, or until the report is shown, printed or saved. */
ORVEX_API int vxGroupCalc(VX_HANDLE report);

#endif
