/* What lies under the mouse, and where objects and rows of a report stand.
 *
 * Points are pixels of the window's client area. Rows and columns count from 1. The answer is 0 or 1, -5 for a wrong
 * argument; questions about a point and vxPosition answer 0 without a report. A nested report is looked at where the report
 * around it shows it. */
#ifndef ORVEX_PLACES_H
#define ORVEX_PLACES_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The band under the mouse, a TAB and the row: "detail", "header", "header[2]", "footer", "summary", "header.1" and
 * "trailer.1" of a group, "foreground", "background". The object under the mouse and its row; empty when there is none. */
ORVEX_API int vxGetBandUnderMouse(VX_HANDLE report, VX_NAME *text);
ORVEX_API int vxGetObjectUnderMouse(VX_HANDLE report, VX_NAME *text);

/* The row at a point, and the column of the item there, 0 for none. 1 when there is a row. */
ORVEX_API int vxGetRowColUnderPoint(VX_HANDLE report, int x, int y, int *row, int *column);
/* 1 where no item can be edited. */
ORVEX_API int vxIsPointOutsideEditCol(VX_HANDLE report, int x, int y);
/* Counts a point from the upper left corner that an object has in a row. -6 when there is no such object, -5 when the
 * point lies outside the nested report that is asked. */
ORVEX_API int vxClientToObject(VX_HANDLE report, const char16_t *object, int *x, int *y, int row);

/* What somebody drags from a point: the name of the object, null for none, to be given back with vxDragObjectDestroy. */
ORVEX_API int vxDragObjectCreate(VX_HANDLE report, int x, int y, const char16_t **object, int *row);
ORVEX_API int vxDragObjectDestroy(VX_HANDLE report, const char16_t *object);

/* Moves an object to a band, in front of everything there or behind. A band that does not exist: it stays in its own. */
ORVEX_API int vxPosition(VX_HANDLE report, const char16_t *object, const char16_t *band, int toFront);
/* Makes a column as wide as its widest item in the first rows, and by the extra text wider. -2 when nothing shows it. */
ORVEX_API int vxFitColumn(VX_HANDLE report, int column, int rows, int forPrinter, const char16_t *extra);
/* Gives rows a height of their own, in units of the report. -1 when there are no such rows. */
ORVEX_API int vxSetDetailHeight(VX_HANDLE report, int firstRow, int lastRow, int height);

/* The window has other styles now (control.h). */
ORVEX_API int vxStyleChange(VX_HANDLE report, uint32_t style);

#endif
