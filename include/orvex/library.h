/* Reports that other reports name: the lists of drop-down columns, and nested reports. */
#ifndef ORVEX_LIBRARY_H
#define ORVEX_LIBRARY_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Where the definitions are: folders with a file NAME.orvex for each, or NAME.vxo (orvex/storage.h). The first folder
 * that has one is taken. 0, or -5 without a report. */
ORVEX_API int vxSetLibrary(VX_HANDLE report, const char16_t *const *folders, int count);

/* The report behind an object: the one nested there, for the first row, or the list of a drop-down column. 0 for none.
 *
 * Lists are read once. What others have added since is missing there, and people see numbers in place of the new names. To read
 * a list again, empty it with vxOpReset and call vxRetrieve for the report that has the column. For the list itself that fails
 * without vxSetTrans, and leaves it empty. */
ORVEX_API VX_HANDLE vxOpGetChildWindow(VX_HANDLE report, const char16_t *object);

#endif
