/**
 * @file
 * A dialog in which the user writes an expression. It lists the columns and functions that can be used.
 *
 *     const char16_t *expression = u"price * 2";
 *     if (vxExprDialog(report, 0, u"Discount", &expression, 0) == 0) {
 *         ... // `expression` is what the user has written
 *         vxStgFree(report, expression); // orvex/properties.h
 *     }
 */
#ifndef ORVEX_EXPRESSIONS_H
#define ORVEX_EXPRESSIONS_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Lets the user write an expression. The dialog only accepts one that the report can evaluate.
 *
 * @param owner       the window that is blocked until the dialog closes; 0 for the one of the report
 * @param title       the title of the dialog, or NULL
 * @param text        points to the expression that is shown first, or to NULL. If the result is 0, it receives the new
 *                    one, to be freed with vxStgFree() (orvex/properties.h), or NULL if the user has left it empty.
 * @param mayBeEmpty  1 to accept an empty text
 *
 * @retval  0  success
 * @retval -5  there is no such report, or `text` is NULL
 * @retval -9  the user has cancelled, or cannot be asked because the report has no window or shows no messages
 */
ORVEX_API int vxExprDialog(VX_HANDLE report, VX_HANDLE owner, const char16_t *title, const char16_t **text, int mayBeEmpty);

/** Lets the user write a condition, such as a validation: an expression that is true or false. See vxExprDialog(). */
ORVEX_API int vxValidationExprDialog(VX_HANDLE report, VX_HANDLE owner, const char16_t *title, const char16_t **text,
                                     int mayBeEmpty);

/** Sends a message to the open dialog for expressions; see vxFilterDlgProc() (orvex/dialogs.h). */
ORVEX_API intptr_t vxModifyExprDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

#endif
