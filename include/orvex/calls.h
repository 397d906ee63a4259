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
    VX_CALL_HANDLE
} VX_CALL_KIND;

typedef struct VX_CALL_VALUE {
    VX_CALL_KIND kind;
    double number;
    const char16_t *text;
    VX_DATETIME datetime;
    VX_DECIMAL decimal;
    VX_HANDLE handle;
} VX_CALL_VALUE;

/* Called for the result, then for each value that came back through a parameter. Texts live as long as the call. */
typedef void (*VX_CALL_ANSWER)(void *context, const VX_CALL_VALUE *value);

/* The values are the parameters after the report's handle; those that only take an answer are left out, as is the size of
 * a buffer for text. 1 when the function was called, 0 when there is none of this name, -1 when the values do not fit. */
ORVEX_API int vxCallByName(const char *function, VX_HANDLE report, const VX_CALL_VALUE *values, int count,
                           VX_CALL_ANSWER answer, void *context);

#endif
