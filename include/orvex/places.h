/**
 * @file
 * Positions: what is under the mouse, and where the objects and rows of a report are.
 *
 * Points are in pixels, from the upper left corner of the report's window. Rows and columns are counted from 1. For a
 * nested report, these functions look at it as the report around it shows it.
 */
#ifndef ORVEX_PLACES_H
#define ORVEX_PLACES_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Finds the band under the mouse.
 *
 * @param text  receives the name of the band, a tab, and the number of the row. Above the first row this is 1, and
 *              outside the report it is 0.
 *
 * @retval  1  success
 * @retval -5  there is no such report, or `text` is NULL
 *
 * The bands are detail, header, summary and footer, and header.1 and trailer.1 for the first group. If a report has
 * several headers, the first one is header, and the others are header[2], header[3] and so on. Where there is no band,
 * it is background.
 */
ORVEX_API int vxGetBandUnderMouse(VX_HANDLE report, VX_NAME *text);

/**
 * Finds the object under the mouse.
 *
 * @param text  receives the name of the object, a tab, and the number of the row. It is empty if there is no object.
 *
 * @retval  1  success, whether there is an object or not
 * @retval -5  there is no such report, or `text` is NULL
 */
ORVEX_API int vxGetObjectUnderMouse(VX_HANDLE report, VX_NAME *text);

/**
 * Finds the row and the item at a point.
 *
 * @param row     receives the row; 0 if there is none
 * @param column  receives the column whose item is at the point; 0 if there is none
 *
 * @return 1 if there is a row, otherwise 0; 0 if there is no such report
 */
ORVEX_API int vxGetRowColUnderPoint(VX_HANDLE report, int x, int y, int *row, int *column);

/** Returns 1 if there is no item at a point that the user can edit, otherwise 0; 0 if there is no such report. */
ORVEX_API int vxIsPointOutsideEditCol(VX_HANDLE report, int x, int y);

/**
 * Converts a point to a position within an object.
 *
 * @param x    the point; receives the distance from the left edge of the object
 * @param y    the point; receives the distance from the upper edge of the object
 * @param row  the row in which the object is shown
 *
 * @retval  0  success
 * @retval -5  there is no such report, a pointer is NULL, or the point is outside of this nested report
 * @retval -6  there is no such object
 */
ORVEX_API int vxClientToObject(VX_HANDLE report, const char16_t *object, int *x, int *y, int row);

/**
 * Finds out what the user begins to drag at a point.
 *
 * @param object  receives the name of the object that shows an item there, to be freed with vxDragObjectDestroy(); NULL
 *                if there is none
 * @param row     receives the row; 0 if there is none
 *
 * @retval  0  success, whether there is an object or not
 * @retval -5  there is no such report, or a pointer is NULL
 */
ORVEX_API int vxDragObjectCreate(VX_HANDLE report, int x, int y, const char16_t **object, int *row);

/** Frees a name from vxDragObjectCreate(). Returns 0, or -5 if there is no such report. */
ORVEX_API int vxDragObjectDestroy(VX_HANDLE report, const char16_t *object);

/**
 * Moves an object to a band, and before or behind the other objects there.
 *
 * @param band     the name of the band, as from vxGetBandUnderMouse(). If there is no such band, the object stays in
 *                 its own.
 * @param toFront  1 to draw the object over all others in the band, 0 to draw it below them
 *
 * @retval  0  success; also if there is no such report
 * @retval -5  there is no such object, or the report is nested in another one
 */
ORVEX_API int vxPosition(VX_HANDLE report, const char16_t *object, const char16_t *band, int toFront);

/**
 * Makes a column as wide as its widest item. In a grid, its title has to fit as well.
 *
 * @param rows        how many rows to measure, from the first one
 * @param forPrinter  1 to measure the texts as they are printed, 0 as on the screen
 * @param extra       a text whose width is added, such as u"MM"; it may be NULL
 *
 * @retval  0  success
 * @retval -2  there is no such column, or no object shows it
 * @retval -5  there is no such report
 */
ORVEX_API int vxFitColumn(VX_HANDLE report, int column, int rows, int forPrinter, const char16_t *extra);

/**
 * Sets the height of some rows.
 *
 * @param firstRow  the first row
 * @param lastRow   the last row
 * @param height    the height in units of the report; 0 hides the rows
 *
 * @retval  0  success
 * @retval -1  there are no such rows
 * @retval -5  there is no such report, or its detail band has height.autosize=yes
 */
ORVEX_API int vxSetDetailHeight(VX_HANDLE report, int firstRow, int lastRow, int height);

/**
 * Changes the styles of a report's window, for example to show or hide its scroll bars.
 *
 * @param style  all styles, as for vxCreateWindow() (orvex/control.h)
 *
 * @retval  0  success; also if the report has no window
 * @retval -5  there is no such report
 */
ORVEX_API int vxStyleChange(VX_HANDLE report, uint32_t style);

#endif
