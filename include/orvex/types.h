/**
 * @file
 * Handles and texts, which most functions take.
 *
 * Texts are UTF-16 (char16_t), such as u"Orders", and end with a zero.
 *
 * ## Converting texts
 *
 * The functions of uchar.h convert them. Call setlocale(LC_CTYPE, "C.UTF-8") at the start of your program. Otherwise
 * they only convert ASCII.
 *
 * To print a text:
 *
 *     void print(const char16_t *text) {
 *         char bytes[MB_LEN_MAX]; // limits.h
 *         mbstate_t state = {0};
 *         for (; *text; ++text) {
 *             size_t length = c16rtomb(bytes, *text, &state);
 *             if (length <= sizeof bytes) fwrite(bytes, 1, length, stdout); // otherwise the character is not valid
 *         }
 *     }
 *
 * To make a text from bytes, such as argv[1]:
 *
 *     int makeText(const char *bytes, char16_t *text, size_t size) {
 *         mbstate_t state = {0};
 *         for (size_t i = 0; i < size; ++i) {
 *             size_t length = mbrtoc16(&text[i], bytes, MB_LEN_MAX, &state);
 *             if (length == 0) return 1;          // success
 *             if (length == (size_t)-3) continue; // the second half of a character such as an emoji
 *             if (length > MB_LEN_MAX) return 0;  // the bytes are not valid
 *             bytes += length;
 *         }
 *         return 0; // there is not enough room
 *     }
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
