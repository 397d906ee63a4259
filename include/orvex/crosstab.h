/* Crosstabs made from other reports. */
#ifndef ORVEX_CROSSTAB_H
#define ORVEX_CROSSTAB_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Make a crosstab of a report whose definition holds the lists for one:

       crosstab(band=foreground columns="quarter" rows="category" values="sum(amount for crosstab)" crosstabonly=yes)

   The answer is a new report, like one of vxCompile, that retrieves the same rows; 0 when a list is missing or wrong. The
   columns of a dynamic one follow its rows. The other one has those for the rows that the report holds now. */
ORVEX_API VX_HANDLE vxCrosstabDefDynamic(VX_HANDLE report);
ORVEX_API VX_HANDLE vxCrosstabDef(VX_HANDLE report);

/* The same for a crosstab, with other lists: columns whose expression goes on keep their name and looks. */
ORVEX_API VX_HANDLE vxCrosstabModifyDynamic(VX_HANDLE report, const char16_t *columns, const char16_t *rows,
                                            const char16_t *values);
ORVEX_API VX_HANDLE vxCrosstabModifyStatic(VX_HANDLE report, const char16_t *columns, const char16_t *rows,
                                           const char16_t *values);

/* What other lists would change of a crosstab, 1 or 0 for each of the three; an answer may be null. The result is 0 when
   they cannot be used. */
ORVEX_API int vxCrosstabBuildModel(VX_HANDLE report, const char16_t *columns, const char16_t *rows,
                                   const char16_t *values, int *columns_change, int *rows_change, int *values_change);

/* To give back a list of source names. Such lists are not handed out: 0, or -5 without a report. */
ORVEX_API int vxDeleteCrosstabSourceList(VX_HANDLE report, const void *list);

#endif
