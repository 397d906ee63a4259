/* Functions of the program that expressions may call by name, like those of the engine. */
#ifndef ORVEX_FUNCTIONS_H
#define ORVEX_FUNCTIONS_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/types.h"

/* The result is null until the function fills it in: its kind and the member of that kind; yes and no are numbers. A text
 * is copied at once.
 *
 * The function may call anything of the library, and even end the report. But it runs in the middle of the engine's work, so
 * the reports that are worked with keep their rows, columns and objects meanwhile: what would add, remove or move rows,
 * destroy columns or objects, or give the report another table fails and changes nothing. To do that, post yourself a message
 * (vxPost, orvex/windows.h) and do it when that comes.
 *
 * What it changes may have the same expression evaluated again, which calls it again. Behind 50 calls within each other the
 * results are null until the first one is over. */
typedef void (*VX_FUNCTION)(void *context, VX_HANDLE report, const VX_CALL_VALUE *arguments, int count,
                            VX_CALL_VALUE *result);

/* Makes a function known to all reports, also under a name that had another one; null takes it away. `types` has a letter
 * for the result and one for each argument: n number, t text, b yes or no, d date and time, h time of day. Those that are
 * compiled afterwards may call it: "nnt" is number = name(number, text). A day alone comes as null: give the function
 * datetime(day, 00:00:00). 0, or -5 for a wrong argument. */
ORVEX_API int vxRegisterFunction(const char16_t *name, const char *types, VX_FUNCTION function, void *context);

#endif
