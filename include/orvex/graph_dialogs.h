/**
 * @file
 * The dialogs in which the user defines a chart: its type, its axes, and its texts.
 *
 *     VX_GRAPH_DIALOG request = {.graph = chart};
 *     if (BGR_GraphDefDlg(window, &request) == 1) save(chart); // your function
 *
 * The user works on a copy. The chart changes when the user applies that.
 *
 * ## The pages in a window of your own
 *
 * You can also show the pages of the dialog beside others, in a window with tabs of your own:
 *
 *     VX_GRAPH_SHEET sheet = {.graph = chart, .kind = 1}; // it has to exist until the end
 *     BGR_GetPropertyPages(&sheet);
 *     VX_HANDLE page = BGR_OpenPropertyPage(&sheet.pages[0], window, 0, 40);
 *     vxSend(page, VX_PAGE_NOTICE, 0, VX_PAGE_SHOWN); // orvex/windows.h, orvex/pages.h
 *     vxShowWindow(page, 1);
 *
 * 1. BGR_GetPropertyPages() lists the pages.
 * 2. When the user turns to a page for the first time, make its window with BGR_OpenPropertyPage().
 * 3. Whenever the user turns to a page, send it VX_PAGE_SHOWN, and show its window.
 * 4. When the user wants to leave a page, send it VX_PAGE_LEFT. If the result is not 0, a field contains a mistake: the
 *    user sees a message, and has to stay on this page.
 * 5. To change the chart, send VX_PAGE_APPLIED to each page that has a window. Stop if one does not return 0.
 * 6. At the end, call BGR_FreePropertyPages().
 *
 * The pages send messages to your window: see VX_SHEET_CHANGED.
 */
#ifndef ORVEX_GRAPH_DIALOGS_H
#define ORVEX_GRAPH_DIALOGS_H

#include "orvex/export.h"
#include "orvex/pages.h"
#include "orvex/types.h"
#include "orvex/windows.h"

/** What a dialog is about. */
typedef struct VX_GRAPH_DIALOG {
    VX_HANDLE graph;
    int axis;       /**< for BGR_GraphAXDlg(): 0 for the series, 1 for the categories, 2 for the values */
    int text;       /**< for BGR_GraphTextDlg(): 1 to 9, as in BGR_GetDisplayAttributes() (orvex/graph.h) */
    VX_HANDLE help; /**< any number. The function of vxSetHelpFunc() (orvex/help.h) gets it in place of a report. The
                         topic is "171" for the first page, "174" for an axis, "312" for the texts. */
} VX_GRAPH_DIALOG;

/**
 * Lets the user define a chart. The dialog begins with its type.
 *
 * @param owner  the window in front of which the dialog opens, or 0
 *
 * @retval  1  the user has changed the chart; also if OK was pressed without a change
 * @retval  0  the user has cancelled, or there is no display
 * @retval -1  there is no such chart
 */
ORVEX_API int BGR_GraphDefDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);

/** Does the same as BGR_GraphDefDlg(). */
ORVEX_API int BGR_Graph3DDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);

/** Does the same as BGR_GraphDefDlg(). */
ORVEX_API int BGR_GraphGalleryDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);

/**
 * Opens the dialog of BGR_GraphDefDlg() at the page of an axis.
 *
 * @retval -1  there is no such axis or chart
 */
ORVEX_API int BGR_GraphAXDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);

/**
 * Opens the dialog of BGR_GraphDefDlg() at the page of the texts.
 *
 * @retval -1  there is no such text or chart
 */
ORVEX_API int BGR_GraphTextDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);

/** A page for a window of your own. */
typedef struct VX_GRAPH_PAGE {
    const char16_t *title;
    int width, height;             /**< in pixels */
    VX_WINDOW_PROCEDURE procedure; /**< one of the procedures below, such as KRBGraphDefDlgProc() */
    VX_HANDLE page;                /**< for BGR_OpenPropertyPage(); not the window of the page */
} VX_GRAPH_PAGE;

/** The pages for one chart. Your program sets the first members, BGR_GetPropertyPages() the others. */
typedef struct VX_GRAPH_SHEET {
    VX_HANDLE graph;
    VX_HANDLE help; /**< as in VX_GRAPH_DIALOG */
    int kind;       /**< what the user wants to begin with: 1 the chart, 2 an axis, 3 a text */
    int detail;     /**< the number of that axis or text, as in VX_GRAPH_DIALOG */
    void (*callback)(void *argument); /**< Called whenever a page has changed the chart; may be NULL. To show the
                                           changes, call BGR_UpdateGraph() (orvex/graph.h) here. */
    void *callbackArgument;

    int pageCount;              /**< 5: the chart, the series axis, the category axis, the value axis, the texts */
    int startPage;              /**< The page to begin with, counted from 0; -1 if `kind` is not valid. If there is no
                                     such axis, it stays as it was. */
    const VX_GRAPH_PAGE *pages;
    VX_HANDLE workingGraph;     /**< the copy that the user works on */
    int applied;                /**< 1 as soon as a page has changed the chart */
    VX_HANDLE block;            /**< for BGR_FreePropertyPages() */
} VX_GRAPH_SHEET;

/**
 * Lists the pages of the dialog for a window of your own. The steps are at the top of this file.
 *
 * @param request  must exist until BGR_FreePropertyPages()
 *
 * @retval  0  success
 * @retval -1  the request is NULL, or there is no such text. BGR_FreePropertyPages() is necessary all the same.
 * @retval -2  there is no such chart
 *
 * If the chart has no data, the pages show examples. The chart itself stays empty.
 */
ORVEX_API int BGR_GetPropertyPages(VX_GRAPH_SHEET *request);

/**
 * Ends the pages of BGR_GetPropertyPages(), with their windows. You may call this even while you handle one of their
 * messages.
 *
 * @retval  0  success; also if there are no pages
 * @retval -1  the request is NULL
 */
ORVEX_API int BGR_FreePropertyPages(VX_GRAPH_SHEET *request);

/**
 * Makes the window of a page, which is hidden at first.
 *
 * @param page   one of the pages of BGR_GetPropertyPages()
 * @param sheet  your window, which contains the page
 * @param x      the position in your window, in pixels
 *
 * @return the window of the page. If it exists already, no other is made. 0 if there is no such page or window.
 */
ORVEX_API VX_HANDLE BGR_OpenPropertyPage(const VX_GRAPH_PAGE *page, VX_HANDLE sheet, int x, int y);

/**
 * The messages that a page sends to your window (the procedure of vxMakeWindow() in orvex/windows.h).
 *
 * VX_SHEET_PAGE_ON and VX_SHEET_PAGE_OFF are sent for each axis when the page of the chart is shown, and when the type
 * of the chart changes. Their `word` is 5 for the series axis, 6 for the category axis, 7 for the value axis; after
 * BGR_SetAllowDataTypeChange(chart, 0) (orvex/graph.h) it is 4, 5 or 6.
 */
enum {
    VX_SHEET_CHANGED = 1128,   /**< the user has changed something; `word` is the window of the page */
    VX_SHEET_UNCHANGED = 1133, /**< the changes were applied; `word` is the window of the page */
    VX_SHEET_PAGE_ON = 1224,   /**< the chart has this axis, so the user can turn to its page */
    VX_SHEET_PAGE_OFF = 1225,  /**< the chart does not show this axis */
    VX_SHEET_CHART = 1228      /**< comes before these two; `value` is the window of the page of the chart */
};

/**
 * Passes a message on to the page of the chart.
 *
 * @param page  the window of the page. For any other window, nothing happens.
 *
 * @retval 1  The page has handled the message. VX_PAGE_LEFT and VX_PAGE_APPLIED: a field contains a mistake.
 * @retval 0  otherwise
 */
ORVEX_API intptr_t KRBGraphDefDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);

/** Passes a message on to the page of an axis; see KRBGraphDefDlgProc(). */
ORVEX_API intptr_t KRBGraphAXDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);

/** Passes a message on to the page of the texts; see KRBGraphDefDlgProc(). */
ORVEX_API intptr_t KRBGraphTextDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);

/**
 * Passes a message on to a field that shows a sample of the chart or of a text, and returns its result; 0 for any other
 * window.
 */
ORVEX_API intptr_t BGR_TextSampleWindowProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/**
 * Enables (1) or disables (0) a control, such as a field of a page. Static texts stay as they are.
 *
 * @return 1
 */
ORVEX_API int BGR_EnableChildWindowProc(VX_HANDLE control, int enabled);

#endif
