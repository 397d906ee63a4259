/**
 * @file
 * Reports in windows. A report is a part of one of your program's windows, or has a window of its own.
 *
 *     VX_HANDLE frame = vxMakeWindow(u"Products", 600, 400, procedure); // orvex/windows.h
 *     uint32_t style = VX_CHILD | VX_VISIBLE | VX_SCROLLS_DOWN;
 *     report = vxCreateWindow(0, 0, style, 0, 0, 600, 400, frame, 1, 0, report);
 *     vxRetrieve(report, 0, 0); // orvex/transaction.h
 *     vxShowWindow(frame, 1);
 *     vxSetFocus(report);
 *     vxRunMessages();
 *
 * Here `report` first is the report from vxCompile() (orvex/report.h), and then its window. Every function that takes a
 * report also takes its window. The functions of orvex/windows.h only take the window.
 *
 * ## Typing into a grid
 *
 * In a grid, a click within 3 pixels of a cell's edge selects the cell, so that the user can copy it. The user stays in
 * the previous field, and whatever is typed next goes there. If users type into the grid, switch this off:
 *
 *     vxModify(report, u"orvex.selected.mouse=no"); // orvex/properties.h
 */
#ifndef ORVEX_CONTROL_H
#define ORVEX_CONTROL_H

#include "orvex/export.h"
#include "orvex/types.h"

/** The styles of vxCreateWindow(). Most programs need VX_CHILD | VX_VISIBLE | VX_SCROLLS_DOWN. */
enum {
    VX_CHILD = 0x40000000,        /**< The report is a part of its parent. Otherwise it has a window of its own. */
    VX_VISIBLE = 0x10000000,      /**< The window is shown at once. Otherwise, call vxShowWindow() (orvex/windows.h). */
    VX_SCROLLS_DOWN = 0x200000,   /**< It has a vertical scroll bar, as long as there is something to scroll. */
    VX_SCROLLS_ACROSS = 0x100000, /**< the same with a horizontal scroll bar */
    VX_SPLITS = 0x1,              /**< The user can divide the report into two panes, each with a horizontal scroll
                                       bar of its own. Includes VX_SCROLLS_ACROSS. */
    VX_SCROLLS_AT_ONCE = 0x2,     /**< The rows move while the user drags the scroll bar, and not only at the end. */
    VX_SELECTS_ROWS = 0x4,        /**< The report is a list from which the user chooses one row. The current row is
                                       selected, and each choice sends VX_EVENT_LIST_SELECTION. */
    VX_NOT_ACTIVATED = 0x40,      /**< It has no scroll bars, even with the styles above. */
    VX_KEEPS_LEFT = 0x200,        /**< The report does not scroll horizontally to show the current item. */
    VX_WITHOUT_WINDOW = 0x400,    /**< The report only keeps rows; see vxSetVureDirudHWndBehavior(). */
    VX_RIGHT_TO_LEFT = 0x800      /**< It first shows the right end of the report. */
};

/**
 * Shows a report in a window. If the window is destroyed, the report ends, too.
 *
 * @param className  is not used
 * @param name       the title of the window, if it is not a part of another one
 * @param style      VX_CHILD and the styles listed with it, combined with |
 * @param x          the position in the parent, or on the screen, in pixels
 * @param parent     the window that receives the events of the report. Without VX_CHILD it may be 0; the function of
 *                   DS_SetNotifyFunc() (orvex/events.h) then receives them.
 * @param id         any number; events have it in the low half of `word`
 * @param module     is not used
 * @param report     from vxCompile() (orvex/report.h)
 *
 * @return the window; 0 if there is no such report, it already has a window, or VX_CHILD lacks a parent
 */
ORVEX_API VX_HANDLE vxCreateWindow(const char16_t *className, const char16_t *name, uint32_t style, int x, int y, int width,
                                   int height, VX_HANDLE parent, int id, void *module, VX_HANDLE report);

/**
 * Does the same as vxCreateWindow().
 *
 * @param extendedStyle  0x2000 or 0x4000 for VX_RIGHT_TO_LEFT; other bits have no effect
 */
ORVEX_API VX_HANDLE vxCreateWindowEx(uint32_t extendedStyle, const char16_t *className, const char16_t *name, uint32_t style,
                                     int x, int y, int width, int height, VX_HANDLE parent, int id, void *module,
                                     VX_HANDLE report);

/**
 * Decides what vxCreateWindow() does with VX_WITHOUT_WINDOW, for all reports.
 *
 * @param behavior  1 to make a window that stays empty, as at the start of the program. With 0 there is no window:
 *                  vxCreateWindow() starts the report as vxInstanceInit() (orvex/report.h) does, and returns 0.
 *
 * @return the previous value
 *
 * In both cases, the function that was set with DS_SetNotifyFunc() (orvex/events.h) receives the events.
 */
ORVEX_API int vxSetVureDirudHWndBehavior(int behavior);

/**
 * Sends a message to a report, and returns its result. It is 0 if the report does not know the message.
 *
 * Most messages do the same as functions of this library. The two below are for windows with several reports, in which
 * Alt and a letter can mean a field or a button of any of them:
 * - 1347 returns the letter, while you handle VX_EVENT_SYSTEM_CHARACTER.
 * - 1349 presses Alt and a letter (`word`) in a report. It returns 1, or 0 if nothing in the report has this letter.
 *
 *       // The report in which the user has pressed the keys does not use them. Perhaps the other one does.
 *       intptr_t letter = vxSendMessage(report, 1347, 0, 0);
 *       if (vxSendMessage(other, 1349, letter, 0)) vxSetRC(report, 1);
 *
 * If the letter belongs to a field, the other report gets the keyboard focus. If it belongs to a button, the user can
 * go on typing in the same place.
 */
ORVEX_API intptr_t vxSendMessage(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/** Does the same as vxSendMessage(). */
ORVEX_API intptr_t vxWinProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/**
 * Does nothing. The engine itself decides what it keeps for drawing.
 *
 * @retval  0  success
 * @retval -5  there is no such report
 */
ORVEX_API int vxGDICacheControl(VX_HANDLE report, int keeps);

/** Does nothing; see vxGDICacheControl(). */
ORVEX_API int vxStorageDump(VX_HANDLE report, int what);

/** Does nothing, and returns 0. Some programs look for this function in a library of controls. */
ORVEX_API int vxControlFlags(uint32_t a, uint32_t b, uint32_t c);

/** Does nothing; see vxControlFlags(). */
ORVEX_API int vxControlInfo(void);

/** Does nothing; see vxControlFlags(). */
ORVEX_API int vxControlStyle(uint32_t a, uint32_t b, uint32_t c, uint32_t d);

/** Does nothing, and returns 1; see vxControlFlags(). */
ORVEX_API int vxControlStyleDlgProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/** Does nothing; see vxControlFlags(). */
ORVEX_API void WEP(uint32_t reason);

#endif
