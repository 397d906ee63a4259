/* A report in a window: a control in a program's own window, or a window of its own. */
#ifndef ORVEX_CONTROL_H
#define ORVEX_CONTROL_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Styles. Most programs want VX_CHILD | VX_VISIBLE, and the scroll bars where there may be more than fits. */
enum {
    VX_CHILD = 0x40000000,       /* a part of its parent */
    VX_VISIBLE = 0x10000000,
    VX_SCROLLS_DOWN = 0x200000,  /* with a scroll bar at the right */
    VX_SCROLLS_ACROSS = 0x100000,
    VX_SPLITS = 0x1,             /* two panes side by side */
    VX_SCROLLS_AT_ONCE = 0x2,    /* while the thumb is dragged */
    VX_SELECTS_ROWS = 0x4,       /* by dragging the mouse */
    VX_NOT_ACTIVATED = 0x40,     /* by the mouse; it has no scroll bars */
    VX_KEEPS_LEFT = 0x200,       /* it does not scroll across to the current item */
    VX_WITHOUT_WINDOW = 0x400,   /* see vxSetVureDirudHWndBehavior */
    VX_RIGHT_TO_LEFT = 0x800
};

/* Shows a compiled report. The answer is the window, which every function takes in place of the report; 0 on failure. The
 * report ends with its window. The class name and the module are not read. */
ORVEX_API VX_HANDLE vxCreateWindow(const char16_t *className, const char16_t *name, uint32_t style, int x, int y, int width,
                                   int height, VX_HANDLE parent, int id, void *module, VX_HANDLE report);
ORVEX_API VX_HANDLE vxCreateWindowEx(uint32_t extendedStyle, const char16_t *className, const char16_t *name, uint32_t style,
                                     int x, int y, int width, int height, VX_HANDLE parent, int id, void *module,
                                     VX_HANDLE report);

/* Whether a report with VX_WITHOUT_WINDOW gets a window that stays empty (1) or none (0). Answers what held before. */
ORVEX_API int vxSetVureDirudHWndBehavior(int behavior);

/* Sends a message to the window of a report and answers its result.
 *
 * Alt and a letter that nothing in a report answers to comes as VX_EVENT_SYSTEM_CHARACTER: message 1347 tells the letter
 * then, and 1349 with it presses it in another report. That one answers 1, or 0 when it has no use for it either. It has
 * the focus then if the letter was for an item; who pressed a button goes on where she was typing. */
ORVEX_API intptr_t vxSendMessage(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t vxWinProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/* To keep or tell what the engine holds for drawing and in memory. There is nothing to choose here:
 * 0, or -5 without a report. */
ORVEX_API int vxGDICacheControl(VX_HANDLE report, int keeps);
ORVEX_API int vxStorageDump(VX_HANDLE report, int what);

/* What programs look for in a library of controls. They do nothing. */
ORVEX_API int vxControlFlags(uint32_t a, uint32_t b, uint32_t c);
ORVEX_API int vxControlInfo(void);
ORVEX_API int vxControlStyle(uint32_t a, uint32_t b, uint32_t c, uint32_t d);
ORVEX_API int vxControlStyleDlgProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API void WEP(uint32_t reason);

#endif
