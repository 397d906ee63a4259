/* What tests need beside the functions of the library. This header is not installed. */
#ifndef ORVEX_TESTING_H
#define ORVEX_TESTING_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Compiles an expression against a report; `error` takes what is wrong with it, an empty text when nothing is. */
ORVEX_API int orvexCheckExpression(VX_HANDLE report, const char16_t *expression, char16_t *error, int size);

/* To be called first: no display is used even if there is one, and the clock stands still until orvexWait moves it. */
ORVEX_API void orvexStandAlone(void);
ORVEX_API void orvexWait(int milliseconds);

/* Presses and releases a key: "Tab", "Shift+Tab", "F4", "Ctrl+C", "Alt+A". 0 for a name that is unknown. */
ORVEX_API int orvexPressKey(const char *name);
ORVEX_API void orvexType(const char16_t *text);

/* The mouse at a point of a window's client area: "click", "double", "right", "down", "move", "up", or "wheel" by `steps`,
 * up is positive. Shift and Ctrl are held by orvexHoldKey. */
ORVEX_API int orvexMouse(VX_HANDLE window, int x, int y, const char *what, int steps);
ORVEX_API int orvexHoldKey(const char *name, int down);

/* Moves the mouse there and answers what it looks like: "arrow", "size across", "picture" ... */
ORVEX_API const char *orvexPointer(VX_HANDLE window, int x, int y);

/* The next message box or dialog gets this answer: 1 OK, 2 Cancel, 6 Yes, 7 No. */
ORVEX_API void orvexAnswerBox(int answer);
/* Those that were shown since the last call. */
ORVEX_API void orvexShownBoxes(void (*visit)(void *context, const char16_t *caption, const char16_t *text), void *context);

/* Paints a report's window and hands over the texts drawn in the area, from top to bottom, then from left to right. */
ORVEX_API int orvexDrawnTexts(VX_HANDLE report, int left, int top, int right, int bottom,
                              void (*visit)(void *context, int x, int y, const char16_t *text), void *context);
/* Paints; the colour of one pixel, red in the lowest byte, -1 outside. */
ORVEX_API int orvexPixel(VX_HANDLE window, int x, int y);
/* Paints; the top-level window around it as a PNG file. 0 when it cannot be written. */
ORVEX_API int orvexSavePicture(VX_HANDLE window, const char *fileName);

/* The names that vxCallByName knows. */
ORVEX_API void orvexCallNames(void (*visit)(void *context, const char *name), void *context);

#endif
