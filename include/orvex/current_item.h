/* The item that a person is working on, the text typed into it, and the rows in view. Rows and columns count from 1. */
#ifndef ORVEX_CURRENT_ITEM_H
#define ORVEX_CURRENT_ITEM_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Where it is. 0, or -3 when there is none; column 0: only a row is current. Without a report these are 0. */
ORVEX_API int vxGetCurrentRowCol(VX_HANDLE report, int* row, int* column);
/* Its column, or with `wantsName` a pointer to the column's name, to be copied at once; 0 when there is none. */
ORVEX_API intptr_t vxGetCurrentCol(VX_HANDLE report, int wantsName);
/* Go there; column 0 moves only the row, so name a column where somebody is to type. What was typed is accepted first. -1 no
 * such row, -2 no such column, -3 not possible in this report, -4 the column cannot be edited. 0, also when the text before or
 * an event keeps it where it is: vxGetCurrentRowCol tells. When a program reads the rows again, somebody stays in her row,
 * whatever its number is then: who goes back to the number leads her to a neighbour's. Only where it has left the list the
 * program says here where she goes on; otherwise that is the first row.
 *
 * A list beside the report in which she works begins at its first row when it is read again. To stay, note the key of its row
 * and orvex.verticalscrollposition before. Behind vxRetrieve find the row with vxFind, go there, and set the position again.
 * VX_EVENT_ROW_FOCUS_CHANGED tells of both rows, the first one and this, within vxSetCurrentRowCol: a flag around that call
 * holds it back. */
ORVEX_API int vxSetCurrentRowCol(VX_HANDLE report, int row, int column);

/* The text in the edit, or in an event the one that is being checked. 0; -3 no item is current; -6 null. Another text
 * leaves the caret where it is, so a program can correct what is being typed in VX_EVENT_EDIT_CHANGED. In a column
 * with a list it is what the list shows, or the value behind that. */
ORVEX_API int vxGetCurrentText(VX_HANDLE report, char16_t* text, int size);
ORVEX_API int vxGetCurrentTextLength(VX_HANDLE report);
ORVEX_API int vxSetCurrentText(VX_HANDLE report, const char16_t* text);
/* Takes it into the row: 1, or -1 when it was refused. */
ORVEX_API int vxOpAcceptText(VX_HANDLE report);

/* The row or column of it; 0 for none. */
ORVEX_API int vxOpGetRow(VX_HANDLE report);
ORVEX_API int vxOpGetColumn(VX_HANDLE report);
/* What was clicked last, during the event about it. */
ORVEX_API int vxOpGetClickedRow(VX_HANDLE report);
ORVEX_API int vxOpGetClickedColumn(VX_HANDLE report);

/* Go on; the answer is the first row shown, 0 when there is none. A row beyond the last one is the last. */
ORVEX_API int vxOpScrollToRow(VX_HANDLE report, int row);
ORVEX_API int vxOpScrollNextRow(VX_HANDLE report);
ORVEX_API int vxOpScrollPriorRow(VX_HANDLE report);
ORVEX_API int vxOpScrollNextPage(VX_HANDLE report);
ORVEX_API int vxOpScrollPriorPage(VX_HANDLE report);
ORVEX_API int vxOpScrollFirstRow(VX_HANDLE report);
ORVEX_API int vxOpScrollLastRow(VX_HANDLE report);

/* Select a row; 0 or a number below it, such as the failure of a search, stands for all. 0; -1 when there is no such row. */
ORVEX_API int vxSelectRow(VX_HANDLE report, int row, int select);

/* Marks the current row: 0 not, 1 by a frame, 2 by a hand at this place, x in the low half and y in the high one. Any
 * other value is a picture of vxCreateDC, as it is now. 1. */
ORVEX_API int vxSetRowFocusIndicator(VX_HANDLE report, int position, VX_HANDLE kind);

/* The window in which the item is typed; 0 when it is edited without one. */
ORVEX_API VX_HANDLE vxGetEditControl(VX_HANDLE report);

#endif
