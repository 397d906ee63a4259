/**
 * @file
 * Handles and texts, which most functions take.
 *
 * Texts are UTF-16 (char16_t), such as u"Orders", and end with a zero.
 */
#ifndef ORVEX_TYPES_H
#define ORVEX_TYPES_H

#include <stdint.h>
#include <uchar.h>

/**
 * A report, a window, or something else that the library has made for your program, such as a transaction. 0 is none.
 *
 * A handle is never used again for something else. So you may keep it after the report or window is gone: functions
 * then do nothing, and return the value that their comment gives for this case. For some functions this is 0, as if
 * they had succeeded.
 */
typedef uintptr_t VX_HANDLE;

/** Receives a name, which is terminated by a zero. */
typedef char16_t VX_NAME[128];

#endif
