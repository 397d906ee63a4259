/* Reports: from the text of a definition to a live one, and its end.
 *
 * Each thread may have reports of its own, and only it calls functions for them; those in windows belong to the thread
 * that handles the messages.
 *
 * A definition is a program: it names files that are read and written, and statements that are sent to the database. Open
 * only those that you trust, as you would run only programs that you trust. */
#ifndef ORVEX_REPORT_H
#define ORVEX_REPORT_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Compiles a definition. The answer is the new report, or 0; then `error`, a buffer of at least 256 characters, says what
 * is wrong and where. Without a buffer a message box says it, but only in the thread that has the windows. The context goes
 * along with each event. `reserved` is 0. */
ORVEX_API VX_HANDLE vxCompile(const char16_t *definition, char16_t *error, void *context, void *reserved);

/* The report that a window shows; 0 for any other window. */
ORVEX_API VX_HANDLE vxGetProgram(VX_HANDLE window);

/* Starts a report without a window: it can hold rows, retrieve, compute, print and export. It shows no messages and asks
 * nothing until it gets a window. 1, or 0 without a report. */
ORVEX_API int vxInstanceInit(VX_HANDLE report);

/* Ends a report with its window and everything it owns; also from within one of its events. 1, or 0 without a report. */
ORVEX_API int vxFree(VX_HANDLE report);
ORVEX_API intptr_t DS_Destroy(VX_HANDLE report);

/* What the definition says in vain, because an expression names something unknown or is broken, because the list of a column
 * has no such column, or because a column cannot have its initial value: a line for each attribute, as vxDescribe names it,
 * then a tab and the reason, then another tab and the value that could not be read. A number that is too large for its column
 * is null, and has a line of orvex.data. The texts of a letter are there for each field that the report does not have, and for
 * what came from a word processor and letters cannot show. These have no value behind their reason. Null when there is
 * nothing. The text is to be given back with vxStgFree. */
ORVEX_API const char16_t *vxDefinitionFaults(VX_HANDLE report);

/* Whether a text is an expression that the report could evaluate: 0 when it is, -7 when not. */
ORVEX_API int vxExprValidate(VX_HANDLE report, const char16_t *expression);

#endif
