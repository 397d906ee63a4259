/**
 * @file
 * The columns of a report: which there are, and how their values are shown, checked and chosen.
 *
 * Columns are counted from 1. Computed fields have numbers from 1001 on, but only vxGetColumnNumber() and
 * vxGetColumnType() know these.
 *
 * If there is no such report, all functions of this file return 0, except for vxGetColumnNumber() and
 * vxResetColumnValues(), which return -5.
 */
#ifndef ORVEX_COLUMNS_H
#define ORVEX_COLUMNS_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Returns the number of a column or computed field.
 *
 * @param name  the name of the column, or of the object that shows it, in capital or small letters
 *
 * @return the number; 0 if there is no such column
 * @retval -5  the name is NULL, or there is no such report
 *
 * Check for 0 before you call vxSetItemStatus() (orvex/items.h) or vxSetCurrentRowCol() (orvex/current_item.h): to
 * them, it means the whole row.
 */
ORVEX_API int vxGetColumnNumber(VX_HANDLE report, const char16_t *name);

/**
 * Returns the type of the values in a column or computed field.
 *
 * @retval  1  text
 * @retval  2  number (double)
 * @retval  3  datetime
 * @retval  4  date
 * @retval  5  time
 * @retval 10  decimal
 * @retval 11  real
 * @retval 12  long
 * @retval 13  ulong
 * @retval -2  there is no such column
 * @retval -5  the column holds bytes, such as a picture
 */
ORVEX_API int vxGetColumnType(VX_HANDLE report, int column);

/**
 * Copies the display format of a column, such as #,##0.00.
 *
 * @param text  receives the format. It is terminated by a zero only if it is shorter than the buffer.
 * @param size  the size of the buffer in characters
 *
 * @retval  0  success
 * @retval -2  there is no such column
 * @retval -4  no object shows the column
 * @retval -5  the buffer is NULL or its size is 0
 */
ORVEX_API int vxGetColumnFormat(VX_HANDLE report, int column, char16_t *text, int size);

/** Returns the length of the format that vxGetColumnFormat() copies, or one of its codes. */
ORVEX_API int vxGetColumnFormatLength(VX_HANDLE report, int column);

/**
 * Sets the display format of a column.
 *
 * @param format  such as u"#,##0.00". After a tab, an expression can follow, which gives the format of each row.
 *
 * @retval  0  success
 * @retval -2  there is no such column, or no object shows it
 * @retval -5  the format is NULL
 * @retval -7  the expression is not valid
 */
ORVEX_API int vxSetColumnFormat(VX_HANDLE report, int column, const char16_t *format);

/**
 * Copies the rule that typed values must meet. The parameters and codes are those of vxGetColumnFormat(), but the
 * column needs no object.
 */
ORVEX_API int vxGetColumnValidation(VX_HANDLE report, int column, char16_t *text, int size);

/** Returns the length of the rule that vxGetColumnValidation() copies, or one of its codes. */
ORVEX_API int vxGetColumnValidationLength(VX_HANDLE report, int column);

/**
 * Sets the rule that typed values must meet.
 *
 * @param rule  an expression that is true for valid values, such as u"real(gettext()) > 0", in which gettext() is what
 *              the user has typed. An empty text accepts all values.
 *
 * @retval  0  success
 * @retval -2  there is no such column, or the report is a crosstab
 * @retval -5  the rule is NULL, or the report is a part of another one
 * @retval -7  the rule is not a valid expression
 */
ORVEX_API int vxSetColumnValidation(VX_HANDLE report, int column, const char16_t *rule);

/**
 * Copies an entry of a column's code table. Such a table has a text to show for each value that is stored.
 *
 * @param text   receives the entry: the text, a tab, and the value. It is terminated by a zero only if it is shorter
 *               than the buffer.
 * @param size   the size of the buffer in characters
 * @param entry  the entry, counted from 1
 *
 * @retval   0  success
 * @retval  -2  there is no such column
 * @retval  -4  the column has no code table
 * @retval  -5  the buffer is NULL or its size is 0, or this is a rich text report
 * @retval -15  there is no such entry
 */
ORVEX_API int vxGetColumnValue(VX_HANDLE report, int column, char16_t *text, int size, int entry);

/** Returns the length of the entry that vxGetColumnValue() copies, or one of its codes. */
ORVEX_API int vxGetColumnValueLength(VX_HANDLE report, int column, int entry);

/**
 * Changes an entry of a column's code table, or adds one. The column gets a code table if it has none.
 *
 *     vxSetColumnValue(report, column, u"Paid\tP", 1); // shows "Paid" where the value is P
 *
 * @param text   the text to show, a tab, and the value. Without a tab, the text is also the value.
 * @param entry  the entry, counted from 1. If it does not exist, the new one is added at the end.
 *
 * @retval   0  success
 * @retval  -2  there is no such column, or the report is a crosstab
 * @retval  -5  the text is NULL, or this is a rich text report or a part of another report
 * @retval -15  `entry` is less than 1
 */
ORVEX_API int vxSetColumnValue(VX_HANDLE report, int column, const char16_t *text, int entry);

/**
 * Removes all entries from a column's code table.
 *
 * @retval  0  success
 * @retval -2  there is no such column
 * @retval -4  the column has no code table
 * @retval -5  there is no such report, or it is a rich text report or a crosstab
 */
ORVEX_API int vxResetColumnValues(VX_HANDLE report, int column);

/**
 * Returns the border around the values of a column.
 *
 * @retval  0  none
 * @retval  1  shadow
 * @retval  2  box
 * @retval  3  thick frame
 * @retval  4  underline
 * @retval  5  lowered
 * @retval  6  raised
 * @retval -2  there is no such column
 * @retval -4  no object shows the column
 */
ORVEX_API int vxGetColumnBorder(VX_HANDLE report, int column);

/**
 * Sets the border around the values of a column.
 *
 * @param border  one of the numbers that vxGetColumnBorder() returns
 *
 * @retval  0  success
 * @retval -2  there is no such column
 * @retval -4  no object shows the column
 * @retval -5  there is no such border
 */
ORVEX_API int vxSetColumnBorder(VX_HANDLE report, int column, int border);

/**
 * Sets the position of a column in the order in which the Tab key goes through the fields.
 *
 * @param place  the position, such as 10, 20 or 30; 0 to leave the column out, so that the user cannot edit it
 *
 * @return the previous position
 * @retval -1  no object shows the column
 * @retval -2  there is no such column, it is not shown in the detail band, or the report is a crosstab
 * @retval -5  the position is negative, or the report is a part of another one
 */
ORVEX_API int vxSetColumnTabSequence(VX_HANDLE report, int column, int place);

#endif
