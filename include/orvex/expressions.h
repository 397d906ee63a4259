/* A dialog in which people write expressions, with the columns and functions that they can use. */
#ifndef ORVEX_EXPRESSIONS_H
#define ORVEX_EXPRESSIONS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* `text` points to the expression to begin with, or to null. 0 when the person accepted another one: then it points to
 * that, null for an empty one, which only `mayBeEmpty` allows; to be given back with vxStgFree. -9 when he cancelled. The
 * owner is the window that takes no input meanwhile; 0 for that of the report. */
ORVEX_API int vxExprDialog(VX_HANDLE report, VX_HANDLE owner, const char16_t *title, const char16_t **text, int mayBeEmpty);
/* The same for a rule: an expression that is true or false. */
ORVEX_API int vxValidationExprDialog(VX_HANDLE report, VX_HANDLE owner, const char16_t *title, const char16_t **text,
                                     int mayBeEmpty);

/* What the open dialog answers to a message; 0 for any other window. */
ORVEX_API intptr_t vxModifyExprDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

#endif
