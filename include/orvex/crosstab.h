/**
 * @file
 * Crosstabs: how to make a report that shows the rows of another one as a matrix.
 *
 * The definition of the other report contains the lists for it: which values become columns and rows, and what the
 * cells show.
 *
 *     crosstab(band=foreground columns="quarter" rows="category" values="sum(amount for crosstab)" crosstabonly=yes)
 *
 * vxSyntaxFromSQL() (orvex/syntax.h) does not write this statement. Add it to the end of the definition before you call
 * vxCompile(). vxModify() cannot add it.
 *
 * Your program then makes the crosstab. It is a report of its own, and retrieves the same rows:
 *
 *     VX_HANDLE crosstab = vxCrosstabDefDynamic(report);
 *     vxInstanceInit(crosstab);          // orvex/report.h; or vxCreateWindow() of orvex/control.h
 *     vxSetTrans(crosstab, transaction); // orvex/transaction.h
 *     vxRetrieve(crosstab, NULL, 0);
 *
 * To change the lists of a crosstab in its window, use vxModify() (orvex/properties.h):
 *
 *     vxModify(crosstab, u"orvex.crosstab.columns=\"category\" orvex.crosstab.rows=\"quarter\"");
 */
#ifndef ORVEX_CROSSTAB_H
#define ORVEX_CROSSTAB_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Makes a crosstab whose columns follow its rows: each retrieve makes them again.
 *
 * @param report  a report whose definition contains the lists for a crosstab. It stays as it is.
 *
 * @return the crosstab, a new report to be ended with vxFree() (orvex/report.h); 0 if a list is missing or wrong, or if
 * there is no such report
 *
 * There can be up to 300 columns, as for vxCrosstabDef().
 */
ORVEX_API VX_HANDLE vxCrosstabDefDynamic(VX_HANDLE report);

/**
 * Makes a crosstab whose columns never change. It has those for the rows that the report contains now.
 *
 * @return as for vxCrosstabDefDynamic(); 0 also if the report has no rows
 *
 * There can be up to 300 columns. If more are necessary, the last ones are left out, and the user sees a message.
 */
ORVEX_API VX_HANDLE vxCrosstabDef(VX_HANDLE report);

/**
 * Makes another crosstab from a crosstab, with other lists. Its columns follow its rows.
 *
 * @param report   the old crosstab. It stays as it is.
 * @param columns  the expressions whose values become columns, separated by commas: u"year, month"
 * @param rows     the expressions whose values become rows
 * @param values   what the cells show: u"sum(amount for crosstab)"
 *
 * @return the new crosstab, as for vxCrosstabDefDynamic(); 0 if a list is wrong, if the report is not a crosstab, or if
 * it has neither retrieved rows nor a transaction
 *
 * Where an expression was in the old lists, its column keeps its name and style.
 */
ORVEX_API VX_HANDLE vxCrosstabModifyDynamic(VX_HANDLE report, const char16_t *columns, const char16_t *rows,
                                            const char16_t *values);

/**
 * Does the same as vxCrosstabModifyDynamic(), but the columns never change, as in vxCrosstabDef(). So the old crosstab
 * must have rows.
 */
ORVEX_API VX_HANDLE vxCrosstabModifyStatic(VX_HANDLE report, const char16_t *columns, const char16_t *rows,
                                           const char16_t *values);

/**
 * Finds out what other lists would change in a crosstab. The lists are those of vxCrosstabModifyDynamic().
 *
 * @param columns_change  receives 1 if the columns or their order would change, otherwise 0; may be NULL
 * @param rows_change     receives 1 if an expression would be added or removed, otherwise 0; may be NULL
 * @param values_change   the same for the values; may be NULL
 *
 * @retval 1  success
 * @retval 0  the lists cannot be used (see vxCrosstabModifyDynamic()), or there is no such report
 */
ORVEX_API int vxCrosstabBuildModel(VX_HANDLE report, const char16_t *columns, const char16_t *rows,
                                   const char16_t *values, int *columns_change, int *rows_change, int *values_change);

/**
 * Does nothing: no function returns such a list.
 *
 * @retval  0  success
 * @retval -5  there is no such report
 */
ORVEX_API int vxDeleteCrosstabSourceList(VX_HANDLE report, const void *list);

#endif
