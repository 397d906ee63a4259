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

#endif
