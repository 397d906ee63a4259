/**
 * @file
 * Calling functions of the library by name, for script languages.
 *
 *     static void print(void *context, const VX_CALL_VALUE *value) {
 *         if (value->kind == VX_CALL_NUMBER) printf("%g\n", value->number);
 *     }
 *
 *     VX_CALL_VALUE price = {.kind = VX_CALL_TEXT, .text = u"price"};
 *     vxCallByName("vxGetColumnNumber", report, &price, 1, print, 0);
 */
#ifndef ORVEX_CALLS_H
#define ORVEX_CALLS_H

#include "orvex/export.h"
#include "orvex/types.h"
#include "orvex/values.h"

/** What a VX_CALL_VALUE contains. */
typedef enum VX_CALL_KIND {
    VX_CALL_NULL,
    VX_CALL_NUMBER,
    VX_CALL_TEXT,
    VX_CALL_DATETIME,
    VX_CALL_DECIMAL,
    VX_CALL_HANDLE,
    VX_CALL_ADDRESS /**< of a struct, a function or bytes in your program */
} VX_CALL_KIND;

/** A value of any kind. Only the member for its kind is used. */
typedef struct VX_CALL_VALUE {
    VX_CALL_KIND kind;
    double number;
    const char16_t *text;
    VX_DATETIME datetime;
    VX_DECIMAL decimal;
    VX_HANDLE handle;
    const void *address;
} VX_CALL_VALUE;

/** Receives a result of vxCallByName(). Texts are only valid during this call. */
typedef void (*VX_CALL_ANSWER)(void *context, const VX_CALL_VALUE *value);

/**
 * Calls a function of the library, or a method of orvex/methods.h, by its name.
 *
 * @param function  the name, such as "vxOpRowCount" or "RowCount"
 * @param report    the first handle that the function takes: a report, a window, a chart or a transaction
 * @param values    the other arguments, in their order (see below)
 * @param count     the number of values
 * @param answer    is called for what the function returns, and then for each parameter that receives something; it may
 *                  be NULL
 * @param context   any pointer; it is passed to `answer`
 *
 * @retval  1  the function was called, whatever it has returned
 * @retval  0  there is no such function
 * @retval -1  the function was not called: there are too few or too many values, or one is of the wrong kind
 *
 * Leave out these arguments:
 * - those that receive something, and the size of a buffer for a text. If the function also reads some of them, such as
 *   the row and column of vxFindRequired() (orvex/rows.h), pass a value for each one except buffers. If you pass none,
 *   they are 0.
 * - the number of items of an array. Pass the items themselves, as values of their own.
 *
 * VX_CALL_NULL stands for 0 or NULL. Structs, functions and bytes are passed by their address.
 *
 * The functions of orvex/graph_scripts.h take the values of the script. If the types of these values matter, pass the
 * address of a VX_SCRIPT_CALL and the number of its values instead.
 */
ORVEX_API int vxCallByName(const char *function, VX_HANDLE report, const VX_CALL_VALUE *values, int count,
                           VX_CALL_ANSWER answer, void *context);

#endif
