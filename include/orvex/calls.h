/* Calling any function of the library by its name, for script languages. */
#ifndef ORVEX_CALLS_H
#define ORVEX_CALLS_H

#include "orvex/export.h"
#include "orvex/types.h"
#include "orvex/values.h"

typedef enum VX_CALL_KIND {
    VX_CALL_NULL,
    VX_CALL_NUMBER,
    VX_CALL_TEXT,
    VX_CALL_DATETIME,
    VX_CALL_DECIMAL,
    VX_CALL_HANDLE,
    VX_CALL_ADDRESS /* of a record, a function or bytes in this program */
} VX_CALL_KIND;

typedef struct VX_CALL_VALUE {
    VX_CALL_KIND kind;
    double number;
    const char16_t *text;
    VX_DATETIME datetime;
    VX_DECIMAL decimal;
    VX_HANDLE handle;
    const void *address;
} VX_CALL_VALUE;

/* Called for the result, then for each value that came back through a parameter. Texts live as long as the call. */
typedef void (*VX_CALL_ANSWER)(void *context, const VX_CALL_VALUE *value);

/* Every function of these headers can be called, and every method of orvex/methods.h by its name there.
 *
 * `report` is the first handle that the function takes: a report, a window, a chart, a transaction. The values are its other
 * parameters, null for 0 or none. Left out are
 *   - places for an answer. Where numbers go in and come back, all places are given what they begin with, or none is;
 *   - the size of a buffer for text, and the count of an array: its items stand among the values.
 * Records, functions and bytes lie in the program, which gives their address. Of the methods of charts for scripts
 * (orvex/graph_scripts.h) those that go by the type of a value take the address of the script's call, and its count.
 *
 * 1 when the function was called, 0 when there is none of this name, -1 when the values do not fit. */
ORVEX_API int vxCallByName(const char *function, VX_HANDLE report, const VX_CALL_VALUE *values, int count,
                           VX_CALL_ANSWER answer, void *context);

#endif
