/* What a program needs around its reports: a window of its own, messages and the loop.
 *
 * Messages are handled before the call that sends them returns. Handles of windows that are gone are refused. */
#ifndef ORVEX_WINDOWS_H
#define ORVEX_WINDOWS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Gets the messages of a window and answers them; what it does not handle it passes to vxDefaultProcedure. Those that most
 * programs care about: */
typedef enum VX_WINDOW_MESSAGE {
    VX_DESTROYED = 2, /* the window is going; time for vxQuit, for the loop goes on without windows */
    VX_SIZED = 5,     /* value: width in the low half, height in the high one; also before it is shown */
    VX_FOCUSED = 7,   /* the keys go to this window, for the first time: pass the focus on to the report in it. Whoever comes
                         back from another program or a question finds it where it was. */
    VX_CLOSE = 16     /* a person wants to close it: vxDestroyWindow, or ask first */
} VX_WINDOW_MESSAGE;

typedef intptr_t (*VX_WINDOW_PROCEDURE)(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t vxDefaultProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/* A top-level window with a client area of this size. It is shown with vxShowWindow. */
ORVEX_API VX_HANDLE vxMakeWindow(const char16_t* title, int width, int height, VX_WINDOW_PROCEDURE procedure);
ORVEX_API int vxDestroyWindow(VX_HANDLE window);

ORVEX_API int vxShowWindow(VX_HANDLE window, int visible);
ORVEX_API int vxSetTitle(VX_HANDLE window, const char16_t* title);
ORVEX_API int vxMoveWindow(VX_HANDLE window, int x, int y, int width, int height);
ORVEX_API int vxSetFocus(VX_HANDLE window);
/* While somebody types in a report, this is a window of her field. VX_EVENT_FOCUS_GOT tells in which report she is. */
ORVEX_API VX_HANDLE vxGetFocus(void);

/* Messages: sent ones are answered at once, posted ones come with the loop. What a click makes you post comes before the next
 * click; what a key makes you post, behind the keys that wait. Any thread may call vxPost, also to say that its work is done;
 * everything else here is for the thread that has the windows. */
ORVEX_API intptr_t vxSend(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API int vxPost(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/* Runs until vxQuit; answers its value. Without a display it ends when nothing is left to do. */
ORVEX_API int vxRunMessages(void);
ORVEX_API int vxQuit(int value);

/* Asks a person in front of a window, or of none. Answers what was chosen; without a display the first button, at once.
 * What somebody types on into the question answers nothing, nor does the Enter behind it: it stays until she looks. */
typedef enum VX_BOX_BUTTONS { VX_BOX_OK, VX_BOX_OK_CANCEL, VX_BOX_YES_NO, VX_BOX_YES_NO_CANCEL } VX_BOX_BUTTONS;
typedef enum VX_BOX_ANSWER { VX_ANSWER_OK = 1, VX_ANSWER_CANCEL = 2, VX_ANSWER_YES = 6, VX_ANSWER_NO = 7 } VX_BOX_ANSWER;
ORVEX_API int vxAskPerson(VX_HANDLE window, const char16_t* title, const char16_t* text, int buttons);

/* 1 where windows can be seen. */
ORVEX_API int vxHasDisplay(void);

#endif
