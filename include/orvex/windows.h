/**
 * @file
 * What a program needs around its reports: windows of its own, messages, and questions to the user.
 *
 * A window has a procedure, which receives its messages. In this one, a report fills the window:
 *
 *     intptr_t procedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
 *         switch (message) {
 *             case VX_SIZED:
 *                 vxMoveWindow(report, 0, 0, value & 0xFFFF, value >> 16 & 0xFFFF);
 *                 return 0;
 *             case VX_FOCUSED:
 *                 vxSetFocus(report);
 *                 return 0;
 *             case VX_DESTROYED:
 *                 vxQuit(0);
 *                 return 0;
 *             default:
 *                 return vxDefaultProcedure(window, message, word, value);
 *         }
 *     }
 *
 * Here `report` is the window that vxCreateWindow() has returned (orvex/control.h, which also shows how to begin).
 *
 * All windows belong to one thread. Of the functions in this file, other threads may only call vxPost().
 */
#ifndef ORVEX_WINDOWS_H
#define ORVEX_WINDOWS_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * The messages that most programs need. VX_COMMAND (orvex/events.h) brings the events of reports. For messages of your
 * own, use numbers from 1024 on.
 */
typedef enum VX_WINDOW_MESSAGE {
    VX_DESTROYED = 2, /**< The window is being destroyed. If it is the last one, call vxQuit(): vxRunMessages() goes
                           on without windows. */
    VX_SIZED = 5,     /**< The window has another size: `value` has the width in its low half and the height in its high
                           half. Also sent before the window is shown. */
    VX_FOCUSED = 7,   /**< The window has got the keyboard focus. Pass it on to a report. If the user comes back from
                           another window, the focus returns to the report by itself, and this message is not sent. */
    VX_CLOSE = 16     /**< The user wants to close the window. To ask first, handle this message, and call
                           vxDestroyWindow() if the answer is yes. vxDefaultProcedure() destroys the window at once. */
} VX_WINDOW_MESSAGE;

/** Receives the messages of a window, and returns their results. vxDefaultProcedure() handles what you do not. */
typedef intptr_t (*VX_WINDOW_PROCEDURE)(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/** Does what is usual for a message, and returns its result. Call it for each message that you do not handle. */
ORVEX_API intptr_t vxDefaultProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/**
 * Makes a window in the middle of the screen. It is hidden until you call vxShowWindow().
 *
 * @param width      the width inside the frame, in pixels
 * @param procedure  receives the messages. The first ones come before vxMakeWindow() returns.
 *
 * @return the window; 0 if `procedure` has returned -1 for message 1, which is the first one
 */
ORVEX_API VX_HANDLE vxMakeWindow(const char16_t* title, int width, int height, VX_WINDOW_PROCEDURE procedure);

/** Destroys a window and everything in it. Its reports end. Returns 1, or 0 if there is no such window. */
ORVEX_API int vxDestroyWindow(VX_HANDLE window);

/** Shows a window, or hides it if `visible` is 0. Returns 1, or 0 if there is no such window. */
ORVEX_API int vxShowWindow(VX_HANDLE window, int visible);

/** Sets the title of a window. Returns 1, or 0 if there is no such window. */
ORVEX_API int vxSetTitle(VX_HANDLE window, const char16_t* title);

/**
 * Moves a window to a position on the screen, and sets its size. For the window of a report that is a part of another
 * window, the position is within that.
 *
 * @return 1, or 0 if there is no such window
 */
ORVEX_API int vxMoveWindow(VX_HANDLE window, int x, int y, int width, int height);

/**
 * Gives the keyboard focus to a window, such as that of a report.
 *
 * @retval 1  success
 * @retval 0  Another window has the focus now, because this one has passed it on (see VX_FOCUSED). Or there is no such
 *            window, it is hidden, or a dialog is open.
 */
ORVEX_API int vxSetFocus(VX_HANDLE window);

/**
 * Returns the window that has the keyboard focus, or 0 if there is none.
 *
 * While the user types in a report, this is the window of the field, and not that of the report. To know in which
 * report the user is, handle VX_EVENT_FOCUS_GOT (orvex/events.h).
 */
ORVEX_API VX_HANDLE vxGetFocus(void);

/** Sends a message to a window, and returns the result of its procedure; 0 if there is no such window. */
ORVEX_API intptr_t vxSend(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/**
 * Sends a message to a window later, when messages are handled again. Any thread may call this function, for example to
 * report that its work is done.
 *
 * @retval 1  success. For other threads, also if there is no such window.
 * @retval 0  there is no such window
 *
 * A message that you post because of a click arrives before the next click. One that you post because of a key arrives
 * after the keys that the user has already typed.
 */
ORVEX_API int vxPost(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/**
 * Handles messages and input until vxQuit() is called.
 *
 * @return the value that was given to vxQuit()
 *
 * Without a display, it also returns 0 as soon as there is nothing left to do. It returns 0, too, if the connection to
 * the display is lost.
 */
ORVEX_API int vxRunMessages(void);

/**
 * Makes vxRunMessages() return a value. If it is not running, the next call returns at once.
 *
 * @return 1
 */
ORVEX_API int vxQuit(int value);

/** The buttons of vxAskPerson(). */
typedef enum VX_BOX_BUTTONS { VX_BOX_OK, VX_BOX_OK_CANCEL, VX_BOX_YES_NO, VX_BOX_YES_NO_CANCEL } VX_BOX_BUTTONS;
/** The answers of vxAskPerson(). */
typedef enum VX_BOX_ANSWER { VX_ANSWER_OK = 1, VX_ANSWER_CANCEL = 2, VX_ANSWER_YES = 6, VX_ANSWER_NO = 7 } VX_BOX_ANSWER;

/**
 * Shows a message to the user, and waits for an answer.
 *
 * @param window   the window to which the message belongs, or 0
 * @param buttons  a VX_BOX_BUTTONS
 *
 * @return a VX_BOX_ANSWER; 0 if there are no such buttons. Without a display, it is the first button, at once.
 *
 * If the user is typing when the message appears, the rest of that text does not answer it, nor does the Enter after
 * it.
 */
ORVEX_API int vxAskPerson(VX_HANDLE window, const char16_t* title, const char16_t* text, int buttons);

/** Returns 1 if windows can be seen, and 0 if there is no display. */
ORVEX_API int vxHasDisplay(void);

#endif
