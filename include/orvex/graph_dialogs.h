/* The dialogs in which people define a chart: its type and view, its axes, and its texts.
 *
 * They change a copy; the chart itself changes when somebody applies that. A program opens them as a sheet of their own, or
 * puts their pages among others into a sheet of its own. */
#ifndef ORVEX_GRAPH_DIALOGS_H
#define ORVEX_GRAPH_DIALOGS_H

#include "orvex/export.h"
#include "orvex/pages.h"
#include "orvex/types.h"
#include "orvex/windows.h"

typedef struct VX_GRAPH_DIALOG {
    VX_HANDLE graph;
    int axis;       /* for BGR_GraphAXDlg: 0 series, 1 categories, 2 values */
    int text;       /* for BGR_GraphTextDlg: 1 title, 2 to 4 labels of the axes, 5 to 7 their values, 8 legend, 9 pie */
    VX_HANDLE help; /* what the function of vxSetHelpFunc gets in place of a report; the topics are 171, 174 and 312 */
} VX_GRAPH_DIALOG;

/* They open the sheet at the chart itself, at an axis, or at a text. 1 when something was applied, 0 when nothing was, -1
 * without a chart and for an axis or text that there is not. */
ORVEX_API int BGR_GraphDefDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);
ORVEX_API int BGR_Graph3DDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);
ORVEX_API int BGR_GraphGalleryDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);
ORVEX_API int BGR_GraphAXDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);
ORVEX_API int BGR_GraphTextDlg(VX_HANDLE owner, const VX_GRAPH_DIALOG *request);

/* Pages for a sheet of the program */
typedef struct VX_GRAPH_PAGE {
    const char16_t *title;
    int width, height;             /* pixels */
    VX_WINDOW_PROCEDURE procedure; /* what the open page answers to a message */
    VX_HANDLE page;
} VX_GRAPH_PAGE;

typedef struct VX_GRAPH_SHEET {
    VX_HANDLE graph;
    VX_HANDLE help;
    int kind;   /* what the sheet begins with: 1 the chart, 2 an axis, 3 a text */
    int detail; /* which axis or text, as above */
    void (*callback)(void *argument); /* after each page that applied something; may be null */
    void *callbackArgument;

    /* Filled in */
    int pageCount; /* 5 */
    int startPage; /* from 0, or -1 */
    const VX_GRAPH_PAGE *pages;
    VX_HANDLE workingGraph; /* the copy that the pages change */
    int applied;            /* 1 as soon as a page applied something */
    VX_HANDLE block;
} VX_GRAPH_SHEET;

/* Makes the pages; the request must last until they are freed. A chart without data shows test data there. 0, -1 without a
 * request or for a text that there is not, -2 without a chart. Whatever the answer, BGR_FreePropertyPages ends what was made. */
ORVEX_API int BGR_GetPropertyPages(VX_GRAPH_SHEET *request);
ORVEX_API int BGR_FreePropertyPages(VX_GRAPH_SHEET *request);

/* The window of a page, hidden, within the sheet; 0 when it cannot be made. It goes with the sheet or the pages. */
ORVEX_API VX_HANDLE BGR_OpenPropertyPage(const VX_GRAPH_PAGE *page, VX_HANDLE sheet, int x, int y);

/* The sheet sends a page VX_PAGE_NOTICE (orvex/pages.h). An answer other than 0: a field has a mistake, which the page
 * tells, and the page has to stay in front. */

/* What a page sends its parent. The word of the first two is the page's window. The others tell which pages of axes make
 * sense, by their places in a sheet that has three pages before that of the chart's axes, or four when the types of data may
 * change. VX_SHEET_CHART comes first, with the window of the chart's page as its value. */
enum {
    VX_SHEET_CHANGED = 1128,
    VX_SHEET_UNCHANGED = 1133,
    VX_SHEET_PAGE_ON = 1224,
    VX_SHEET_PAGE_OFF = 1225,
    VX_SHEET_CHART = 1228
};

/* What an open page answers to a message; 0 for any other window. */
ORVEX_API intptr_t KRBGraphDefDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t KRBGraphAXDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);
ORVEX_API intptr_t KRBGraphTextDlgProc(VX_HANDLE page, unsigned message, uintptr_t word, intptr_t value);
/* The procedure of the field that shows how a text looks. */
ORVEX_API intptr_t BGR_TextSampleWindowProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/* Enables or disables a control, unless it is a text. Always 1, so that it can be called for one control after the other. */
ORVEX_API int BGR_EnableChildWindowProc(VX_HANDLE control, int enabled);

#endif
