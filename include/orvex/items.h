/* Items: the value of one column in one row.
 *
 * Rows and columns count from 1; columns from 1001 on are computed fields. The buffer is 0 for the rows shown, 1 for those
 * deleted and 2 for those that a filter hides. With `original` an edited item is read as it was before its first change.
 *
 * 0 is success; -1 no such row, -2 no such column, -4 a column of another type, -5 a wrong argument, -6 null. */
#ifndef ORVEX_ITEMS_H
#define ORVEX_ITEMS_H

#include "orvex/export.h"
#include "orvex/types.h"
#include "orvex/values.h"

/* A value of any type as text. Numbers and days are written as the region does, so a condition made of them fails elsewhere. At
 * most `size` characters are written; the text ends with a zero only when it is shorter. */
ORVEX_API int vxGetItemString(VX_HANDLE report, int row, int column, char16_t *text, int size, int buffer, int original);
ORVEX_API int vxGetItemStringLong(VX_HANDLE report, int row, int column, char16_t *text, int size, int buffer,
                                  int original);
ORVEX_API int vxGetItemDouble(VX_HANDLE report, int row, int column, double *value, int buffer, int original);
ORVEX_API int vxGetItemDecimal(VX_HANDLE report, int row, int column, VX_DECIMAL *value, int buffer, int original);
ORVEX_API int vxGetItemDateTime(VX_HANDLE report, int row, int column, VX_DATETIME *value, int buffer, int original);

/* The characters of a text, or the size of a value of another type. */
ORVEX_API int vxGetItemLength(VX_HANDLE report, int row, int column, int buffer, int original);
ORVEX_API int vxGetItemLengthLong(VX_HANDLE report, int row, int column, int buffer, int original);

/* 1 text, 2 number, 3 datetime, 4 date, 5 time, 6 timestamp, 7 blob, 10 decimal, 11 real, 12 long, 13 ulong. */
ORVEX_API int vxGetItemType(VX_HANDLE report, int column);

/* A null pointer stores null. -5 for a number or day that the column cannot hold: then the value before stays. Whole numbers
 * lose a fraction. Months count from 0. */
ORVEX_API int vxSetItemString(VX_HANDLE report, int row, int column, const char16_t *text);
ORVEX_API int vxSetItemDouble(VX_HANDLE report, int row, int column, const double *value);
ORVEX_API int vxSetItemDecimal(VX_HANDLE report, int row, int column, const VX_DECIMAL *value);
ORVEX_API int vxSetItemLong(VX_HANDLE report, int row, int column, const int32_t *value);
ORVEX_API int vxSetItemULong(VX_HANDLE report, int row, int column, const uint32_t *value);
ORVEX_API int vxSetItemReal(VX_HANDLE report, int row, int column, const float *value);
ORVEX_API int vxSetItemDateTime(VX_HANDLE report, int row, int column, const VX_DATETIME *value);

/* Column 0 is the row: 0 not modified, 1 modified, 2 new, 3 new and modified. Of an item: 0 or 1. */
ORVEX_API int vxGetItemStatus(VX_HANDLE report, int row, int column, int buffer);
ORVEX_API int vxSetItemStatus(VX_HANDLE report, int row, int column, int buffer, int status);

/* The first modified row behind `row`; 0 when there is none. */
ORVEX_API int vxGetNextModifiedRow(VX_HANDLE report, int row, int buffer);

#endif
