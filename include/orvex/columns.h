/* Columns of a report: which there are, and how their values are shown, checked and chosen.
 *
 * Columns count from 1; computed fields have numbers from 1001 on. 0 is success; -2 no such column, -4 no object shows it (-2
 * for vxSetColumnFormat) or it has no code table, -5 a wrong argument, -7 a text that cannot be compiled, -15 no such
 * entry. */
#ifndef ORVEX_COLUMNS_H
#define ORVEX_COLUMNS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The number of a column or computed field, by its name in any case; 0 when nothing is called so. */
ORVEX_API int vxGetColumnNumber(VX_HANDLE report, const char16_t *name);
/* 1 text, 2 number, 3 datetime, 4 date, 5 time, 10 decimal, 11 real, 12 long, 13 ulong. */
ORVEX_API int vxGetColumnType(VX_HANDLE report, int column);

/* The display format, "#,##0.00". At most `size` characters are copied; the text ends with a zero only when it is
 * shorter. */
ORVEX_API int vxGetColumnFormat(VX_HANDLE report, int column, char16_t *text, int size);
ORVEX_API int vxGetColumnFormatLength(VX_HANDLE report, int column);
ORVEX_API int vxSetColumnFormat(VX_HANDLE report, int column, const char16_t *format);

/* The rule that typed values must meet, an expression that is true or false. An empty one accepts every value. */
ORVEX_API int vxGetColumnValidation(VX_HANDLE report, int column, char16_t *text, int size);
ORVEX_API int vxGetColumnValidationLength(VX_HANDLE report, int column);
ORVEX_API int vxSetColumnValidation(VX_HANDLE report, int column, const char16_t *rule);

/* The code table: entries of what is shown, a TAB, and what is stored in its place. They count from 1; an entry beyond the
 * last one is added at the end. A text without a TAB is both. */
ORVEX_API int vxGetColumnValue(VX_HANDLE report, int column, char16_t *text, int size, int entry);
ORVEX_API int vxGetColumnValueLength(VX_HANDLE report, int column, int entry);
ORVEX_API int vxSetColumnValue(VX_HANDLE report, int column, const char16_t *text, int entry);
ORVEX_API int vxResetColumnValues(VX_HANDLE report, int column);

/* The border of its object: 0 none, 1 shadow, 2 box, 3 frame, 4 underline, 5 lowered, 6 raised. */
ORVEX_API int vxGetColumnBorder(VX_HANDLE report, int column);
ORVEX_API int vxSetColumnBorder(VX_HANDLE report, int column, int border);

/* Its place in the order of the Tab key; 0 takes it out. The answer is the place before; -1 without an object. */
ORVEX_API int vxSetColumnTabSequence(VX_HANDLE report, int column, int place);

#endif
