/* What most functions take: handles and texts. */
#ifndef ORVEX_TYPES_H
#define ORVEX_TYPES_H

#include <stdint.h>
#include <uchar.h>

/* A window of any kind, or a report, shown in a window or not. 0 is none. A handle is never used twice, so a program may
   keep one after the window or report is gone. Functions then do nothing and answer their failure; some whose success is 0
   answer 0 all the same, vxSetTrans among them. */
typedef uintptr_t VX_HANDLE;

/* Room for a name. */
typedef char16_t VX_NAME[128];

/* Texts are UTF-16 (char16_t, u"like this") and end with a zero unit. */

#endif
