/* Query mode: people type conditions into the cells of a report, and the next retrieve brings the rows that meet them.
 *
 * orvex.querymode=yes and =no of vxModify enter and leave it; orvex.querysort and orvex.queryclear belong to it. */
#ifndef ORVEX_CRITERIA_H
#define ORVEX_CRITERIA_H

#include "orvex/export.h"
#include "orvex/types.h"

/* 1 when the select of a report takes conditions, 0 when not, -5 without a report. */
ORVEX_API int vxCanChangeQryMode(VX_HANDLE report);

/* Asks a person for conditions in a grid. The answer is the select with them; with `wantsCriteria` it is the conditions
 * themselves, as columns with TABs and rows with line ends between them, and the grid begins with `criteria` and shows all
 * columns, not only those that the definition marks. Null when he cancelled or cannot be asked. To be given back with
 * vxStgFree. */
ORVEX_API const char16_t *vxQryDialog(VX_HANDLE report, const char16_t *select, int wantsCriteria, const char16_t *criteria);

/* The conditions that were typed last in such a grid; null for none. To be given back with vxStgFree. */
ORVEX_API const char16_t *vxInvokeCriteriaUpdate(VX_HANDLE report);

/* What the open dialog answers to a message; 0 for any other window. */
ORVEX_API intptr_t vxQryDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

#endif
