/**
 * @file
 * Functions of your program that expressions can call by name, such as expression="square(price)" in a definition. The
 * texts of charts (VX_TEXT_LOOK in orvex/graph.h) can call them, too.
 *
 *     static void square(void *context, VX_HANDLE report, const VX_CALL_VALUE *arguments, int count,
 *                        VX_CALL_VALUE *result) {
 *         if (arguments[0].kind != VX_CALL_NUMBER) return; // the result is null
 *         result->kind = VX_CALL_NUMBER;
 *         result->number = arguments[0].number * arguments[0].number;
 *     }
 *
 *     vxRegisterFunction(u"square", "nn", square, 0); // before vxCompile() (orvex/report.h)
 */
#ifndef ORVEX_FUNCTIONS_H
#define ORVEX_FUNCTIONS_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Computes a function of your program; see vxRegisterFunction().
 *
 * @param context    the pointer that was given to vxRegisterFunction()
 * @param report     the report that evaluates the expression
 * @param arguments  the arguments. Yes and no are numbers: 1 and 0.
 * @param count      the number of arguments
 * @param result     is null at first. To return a value, set its kind and the member for this kind. A text is copied at
 *                   once.
 *
 * Your function may call any function of the library, and even end the report. However, the rows, columns and objects
 * of all reports in use are needed until it returns. Calls that would insert, delete or sort rows, remove columns or
 * objects, or change the table of a report fail, and change nothing. To do such things, post a message with vxPost()
 * (orvex/windows.h), and do them when it arrives.
 *
 * If your function changes something that its own expression depends on, it is called again. After 50 calls within each
 * other, the results are null until the first call has returned.
 */
typedef void (*VX_FUNCTION)(void *context, VX_HANDLE report, const VX_CALL_VALUE *arguments, int count,
                            VX_CALL_VALUE *result);

/**
 * Registers a function of your program, so that expressions of all reports can call it.
 *
 * @param name      the name. It replaces an earlier function of your program, but not one that Orvex has itself.
 * @param types     a letter for the result, followed by one for each argument: n number, t text, b yes or no, d date
 *                  and time, h time. "nnt" means: number = name(number, text).
 * @param function  the function; NULL removes it
 * @param context   any pointer; it is passed to the function
 *
 * @retval  0  success
 * @retval -5  a name or letter is wrong
 *
 * Register functions before you compile the reports that call them. Otherwise the expressions of these reports do not
 * find them, and if it is the first function that you register, not even new expressions do.
 *
 * An argument of type d is null if the expression passes only a date, such as the value of a date column. Write
 * datetime(day, 00:00:00) there.
 */
ORVEX_API int vxRegisterFunction(const char16_t *name, const char *types, VX_FUNCTION function, void *context);

#endif
