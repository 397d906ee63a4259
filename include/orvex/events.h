/* How a report tells the program what happens, and how the program answers.
 *
 * A report in a window sends its events to the window's parent, as message VX_COMMAND: the event is in the high half of
 * the first parameter, the second is the report that sends it. A report without a window calls the function given to
 * DS_SetNotifyFunc. While the event runs, vxGetNotifyArgs gives its arguments and vxSetRC sets the answer. The program
 * may call any function of the engine then, also one that destroys the report. Copy the arguments first: an event that your
 * own call causes clears them. A report sends every event until vxSetEventFlags chooses. Choose once the window is there: a
 * new one has all events. */
#ifndef ORVEX_EVENTS_H
#define ORVEX_EVENTS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* A text that is rejected keeps the person in its field, with a message; without one when ITEM_REJECTED answers 1. After
 * 2 in ITEM_CHANGED the item has its old value again, and the person goes on. ITEM_CHANGED comes when she leaves the field, but
 * not when she goes to another report: what she has typed stays in the field until vxOpAcceptText. Call that before you save, or
 * in FOCUS_GOT of the report where she goes.
 *
 * A click on a name brings ROW_FOCUS_CHANGED and no ITEM_FOCUS_CHANGED, as she is in no field then. A program that marks the
 * current row listens to ROW_FOCUS_CHANGED.
 *
 * Drivers have codes of their own in DATABASE_ERROR: where a small select fails, too, the connection is lost.
 *
 * Code -3 of DATABASE_ERROR: somebody else has changed the row. People read an UPDATE full of question marks then, and each
 * save ends so until the program, behind the update, rolls back and reads the row again with vxOpReselectRow. What was typed
 * there is lost. ROW_FOCUS_CHANGED comes within vxOpFilter, but only behind vxRetrieve, when messages run again: a flag
 * around that call doesn't hold it back.
 *
 * event(name, code, mask that switches it on: 0 none, 1 or 2; bit of that mask; arguments: n number, t text, o the name
 * of an object as a text) and what they are -> what the answer means. Rows and columns count from 1. */
/* clang-format off */
#define VX_EVENT_LIST(event)                                                                                           \
    /* Data */                                                                                                         \
    event(ITEM_CHANGED, 0x100, 1, 0x200000, "notn")     /* row, object, text, column -> 1 reject, 2 keep the old */ \
    event(ITEM_REJECTED, 0x200, 1, 0x80000, "not")      /* row, object, text -> 1 stay silently, 2 accept, 3 go on */ \
    event(RETRIEVE_START, 0x300, 1, 0x1, "")            /* -> 1 do not retrieve, 2 keep the rows */                    \
    event(RETRIEVE_END, 0x301, 1, 0x4, "n")             /* rows in all */                                              \
    event(RETRIEVE_ROW, 0x302, 1, 0x2, "n")             /* rows so far -> 1 stop */                                    \
    event(UPDATE_START, 0x400, 2, 0x1000000, "")        /* -> 1 do not update */                                       \
    event(UPDATE_END, 0x401, 2, 0x2000000, "nnn")       /* rows inserted, updated, deleted */                          \
    event(DATABASE_ERROR, 0x600, 1, 0x20000000, "nttnn")/* code, text, SQL, buffer, row -> 1 no message */             \
    event(SQL_PREVIEW, 0x90F, 2, 0x20000000, "nntnn")   /* request, statement, SQL, buffer, row -> 1 stop, 2 skip */   \
    event(TRANSACTION_NEEDED, 0x925, 0, 0, "")          /* vxSetTrans may be called now */                             \
    event(STATUS_TEXT, 0x922, 1, 0x2000, "t")           /* text */                                                     \
    event(GRAPH_CREATED, 0x918, 1, 0x800000, "t")       /* name of the graph */                                        \
    event(HTML_ACTION, 0xC00, 2, 0x200000, "t")         /* action -> 1 refuse */                                       \
    /* Focus */                                                                                                        \
    event(ITEM_FOCUS_CHANGED, 0x700, 1, 0x100000, "non")/* row, object, column */                                      \
    event(ROW_FOCUS_CHANGED, 0x800, 2, 0x80000000, "n") /* row */                                                      \
    event(LIST_SELECTION, 0x801, 0, 0, "")                                                                             \
    event(ROW_FOCUS_CHANGING, 0x802, 2, 0x400000, "nn") /* old row, new row -> 1 refuse */                             \
    event(TAB_OUT, 0x900, 2, 0x8000000, "")                                                                            \
    event(BACK_TAB_OUT, 0x901, 1, 0x80000000, "")                                                                      \
    event(UP_OUT, 0x902, 2, 0x4000000, "")                                                                             \
    event(DOWN_OUT, 0x903, 2, 0x10000000, "")                                                                          \
    event(ENTER_KEY, 0x904, 1, 0x80, "")                /* -> 1 taken */                                               \
    event(FOCUS_LOST, 0x905, 1, 0x20000, "")                                                                           \
    event(FOCUS_GOT, 0x906, 2, 0x40000000, "")                                                                         \
    event(EDIT_CHANGED, 0x90C, 1, 0x40000000, "notn")   /* row, object, text, column */                                \
    event(DROP_DOWN, 0x917, 1, 0x1000000, "")           /* -> 1 do not open */                                         \
    /* Mouse, keyboard, window */                                                                                      \
    event(DOUBLE_CLICKED, 0x500, 1, 0x8000, "nnno")     /* x, y, row, object -> 1 taken */                             \
    event(CLICKED, 0x501, 1, 0x10000, "nnno")           /* x, y, row, object -> 1 taken */                             \
    event(RIGHT_DOUBLE_CLICKED, 0x502, 1, 0x40, "nnno") /* x, y, row, object */                                        \
    event(MOUSE_MOVE, 0x907, 1, 0x1000, "nnno")         /* x, y, row, object */                                        \
    event(LEFT_BUTTON_UP, 0x909, 1, 0x4000, "nnno")     /* x, y, row, object -> 1 taken */                             \
    event(RIGHT_BUTTON_DOWN, 0x90A, 1, 0x20, "nnno")    /* x, y, row, object */                                        \
    event(RIGHT_BUTTON_UP, 0x90B, 1, 0x10, "nnno")      /* x, y, row, object */                                        \
    event(SCROLLED_ACROSS, 0x90D, 1, 0x400000, "nn")    /* position, pane */                                           \
    event(SCROLLED_DOWN, 0x90E, 2, 0x800000, "n")       /* position */                                                 \
    event(RESIZED, 0x910, 1, 0x8, "nnn")                /* how, width, height */                                       \
    event(MOVED, 0x911, 0, 0, "")                                                                                      \
    event(SYSTEM_CHARACTER, 0x912, 0, 0, "")            /* -> 1 taken */                                               \
    event(KEY_DOWN, 0x916, 1, 0x40000, "nn")            /* key: 'S', 112 for F1; 1 Shift + 2 Ctrl -> 1 taken */        \
    event(HIT_TEST, 0x920, 0, 0, "")                    /* -> the part of the window */                                \
    event(FRAME_RIGHT_BUTTON_DOWN, 0x921, 0, 0, "")                                                                    \
    event(FRAME_LEFT_BUTTON_DOWN, 0x923, 0, 0, "")                                                                     \
    event(FRAME_DOUBLE_CLICKED, 0x924, 0, 0, "")                                                                       \
    event(DEACTIVATED, 0x931, 0, 0, "")                 /* the window, while a document is written in its place */     \
    event(ACTIVATED, 0x932, 0, 0, "")                   /* it again */                                                 \
    event(BUTTON_CLICKING, 0x933, 0, 0, "no")           /* row, object -> 1 do nothing */                              \
    event(BUTTON_CLICKED, 0x934, 0, 0, "nno")           /* row, result of the action, object */                        \
    event(RESIZED_BY_MOUSE, 0x935, 0, 0, "")                                                                           \
    event(GRID_COLUMNS_RESIZED, 0x936, 0, 0, "")                                                                       \
    /* Printing */                                                                                                     \
    event(PRINT_START, 0x913, 1, 0x100, "n")            /* pages */                                                    \
    event(PRINT_PAGE, 0x914, 1, 0x200, "nn")            /* page, copy -> 1 skip it */                                  \
    event(PRINT_END, 0x915, 1, 0x800, "n")              /* pages printed */                                            \
    event(PRINT_MARGINS_ADJUSTED, 0x919, 1, 0x400, "")                                                                 \
    /* Embedded objects */                                                                                             \
    event(OLE_ACTIVATED, 0x926, 0, 0, "")                                                                              \
    event(OLE_SITE_ACTIVATED, 0x927, 0, 0, "")                                                                         \
    event(OLE_VALUE_WANTED, 0x928, 0, 0, "")                                                                           \
    event(OLE_VALUE_GIVEN, 0x929, 0, 0, "")                                                                            \
    event(OLE_ACTIVATING, 0x930, 0, 0, "")

/* clang-format on */
#define VX_EVENT_CODE(name, code, mask, bit, arguments) VX_EVENT_##name = code,
typedef enum VX_EVENT { VX_EVENT_LIST(VX_EVENT_CODE) VX_EVENT_NONE = 0 } VX_EVENT;
#undef VX_EVENT_CODE

/* Called for each event of a report without a window: the report, VX_COMMAND, the event in the high half, the report
 * again, and the context given to vxCompile. */
#define VX_COMMAND 273
typedef void (*VX_NOTIFY_FUNC)(VX_HANDLE report, unsigned message, uintptr_t event, VX_HANDLE sender, void *context);
ORVEX_API intptr_t DS_SetNotifyFunc(VX_HANDLE report, VX_NOTIFY_FUNC function);

/* Which events of the two masks are sent. */
ORVEX_API int vxSetEventFlags(VX_HANDLE report, uint32_t first, uint32_t second);

/* The six arguments of the event that is running: numbers, or pointers to texts that live as long as the event. */
ORVEX_API intptr_t *vxGetNotifyArgs(VX_HANDLE report);

/* The answer to the event that is running. */
ORVEX_API int vxSetRC(VX_HANDLE report, int answer);

#endif
