/**
 * @file
 * What tests need in addition to the functions of the library: a user who types and clicks without a display. This
 * header is not installed.
 */
#ifndef ORVEX_TESTING_H
#define ORVEX_TESTING_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Compiles an expression for a report.
 *
 * @param error  receives the mistake, or an empty text if there is none. It is always terminated by a zero.
 * @param size   the size of this buffer in characters
 *
 * @retval  0  success, whether the expression is valid or not
 * @retval -5  there is no such report
 */
ORVEX_API int orvexCheckExpression(VX_HANDLE report, const char16_t *expression, char16_t *error, int size);

/**
 * Uses no display even if there is one, and stops the clock. Call this first.
 *
 * From then on, orvexWait() moves the clock. orvexMouse() moves it by a second before each "click" and "double".
 */
ORVEX_API void orvexStandAlone(void);

/** Moves the clock, and handles the timers and messages of that time. */
ORVEX_API void orvexWait(int milliseconds);

/** Presses and releases a key, such as "Tab", "Shift+Tab", "F4" or "Ctrl+C". Returns 1, or 0 if the name is unknown. */
ORVEX_API int orvexPressKey(const char *name);

/** Types a text, character by character. */
ORVEX_API void orvexType(const char16_t *text);

/**
 * Moves the mouse to a point of a window, and does something there.
 *
 * @param window  a window, or a report
 * @param what    "click", "double", "right", "down", "move", "up" or "wheel"
 * @param steps   for "wheel": how far it is turned; a positive number scrolls up
 *
 * @return 1, or 0 if there is no such window or action
 *
 * For a click with Shift or Ctrl, call orvexHoldKey() before and after it.
 */
ORVEX_API int orvexMouse(VX_HANDLE window, int x, int y, const char *what, int steps);

/** Presses a key, or releases it if `down` is 0. Returns 1, or 0 if the name is unknown. */
ORVEX_API int orvexHoldKey(const char *name, int down);

/** Moves the mouse to a point of a window, and returns the shape of the pointer, such as "arrow" or "size across". */
ORVEX_API const char *orvexPointer(VX_HANDLE window, int x, int y);

/**
 * Answers the next message box or dialog.
 *
 * @param answer  1 OK, 2 Cancel, 6 Yes, 7 No
 *
 * Without an answer, a message box takes its default button, and a dialog "Cancel".
 */
ORVEX_API void orvexAnswerBox(int answer);

/** Calls a function for each message box and dialog that was shown since the last call. */
ORVEX_API void orvexShownBoxes(void (*visit)(void *context, const char16_t *caption, const char16_t *text), void *context);

/**
 * Paints the window of a report, and calls a function for each text that is drawn in an area, from top to bottom, then
 * from left to right.
 *
 * @return the number of texts
 * @retval -1  there is no such report
 */
ORVEX_API int orvexDrawnTexts(VX_HANDLE report, int left, int top, int right, int bottom,
                              void (*visit)(void *context, int x, int y, const char16_t *text), void *context);

/** Paints a window, and returns the colour of a pixel, with red in the lowest byte; -1 outside the window. */
ORVEX_API int orvexPixel(VX_HANDLE window, int x, int y);

/** Paints a window with the one around it, and writes a PNG file. Returns 1, or 0 if the file cannot be written. */
ORVEX_API int orvexSavePicture(VX_HANDLE window, const char *fileName);

/** Calls a function for each name that vxCallByName() (orvex/calls.h) knows. */
ORVEX_API void orvexCallNames(void (*visit)(void *context, const char *name), void *context);

#endif
