/* A report for programs that read it out: each object of the report, in each row where it stands, tells what it is, what it
 * shows and what can be done with it.
 *
 *     VX_ACCESSIBLE report;
 *     KR_CreateOrvexAccessible(window, &report);
 *     report.table->get_accName(report.object, 3, &text);       the name of the third child
 *     vxStgFree(window, text);
 *     report.table->Release(report.object);
 *
 * An object is the report or one of its children. Children are numbered from 1 in the order of the bands: foreground,
 * headers, each row with its group headers and trailers, summary, footer, background; 0 means the object itself. Numbers
 * move when rows or objects come and go; an object keeps to its row, and fails once that is gone. The entries of a
 * drop-down list are numbered from 1 within their column. Places are pixels of the screen. */
#ifndef ORVEX_ACCESSIBLE_H
#define ORVEX_ACCESSIBLE_H

#include "orvex/export.h"
#include "orvex/types.h"

/* What calls answer, besides 0. */
typedef enum VX_ACCESSIBLE_RESULT {
    VX_ACC_NOTHING = 1, /* there is no such thing: no name, no focus, nothing in that direction */
    VX_ACC_NOT_IMPLEMENTED = (int)0x80004001,
    VX_ACC_FAILED = (int)0x80004005, /* the object is gone */
    VX_ACC_NO_MEMBER = (int)0x80020003,
    VX_ACC_BAD_ARGUMENT = (int)0x80070057
} VX_ACCESSIBLE_RESULT;

typedef enum VX_ACCESSIBLE_WAY { VX_ACC_NEXT = 5, VX_ACC_PREVIOUS, VX_ACC_FIRST_CHILD, VX_ACC_LAST_CHILD } VX_ACCESSIBLE_WAY;

/* clang-format off */
typedef struct VX_ACCESSIBLE_TABLE {
    int (*Release)(VX_HANDLE object);
    int (*get_accParent)(VX_HANDLE object, VX_HANDLE *parent);
    int (*get_accChildCount)(VX_HANDLE object, int *count);
    int (*get_accChild)(VX_HANDLE object, int child, VX_HANDLE *found);
    int (*get_accName)(VX_HANDLE object, int child, const char16_t **text);
    int (*get_accValue)(VX_HANDLE object, int child, const char16_t **text);
    int (*get_accDescription)(VX_HANDLE object, int child, const char16_t **text);
    int (*get_accRole)(VX_HANDLE object, int child, int *role);
    int (*get_accState)(VX_HANDLE object, int child, int *state);
    int (*get_accHelp)(VX_HANDLE object, int child, const char16_t **text);
    int (*get_accHelpTopic)(VX_HANDLE object, const char16_t **file, int child, int *topic);
    int (*get_accKeyboardShortcut)(VX_HANDLE object, int child, const char16_t **text);
    int (*get_accFocus)(VX_HANDLE object, VX_HANDLE *focus);
    int (*get_accSelection)(VX_HANDLE object, VX_HANDLE *selection);
    int (*get_accDefaultAction)(VX_HANDLE object, int child, const char16_t **text);
    int (*accSelect)(VX_HANDLE object, int flags, int child);
    int (*accLocation)(VX_HANDLE object, int *left, int *top, int *width, int *height, int child);
    int (*accNavigate)(VX_HANDLE object, int way, int start, VX_HANDLE *end);
    int (*accHitTest)(VX_HANDLE object, int x, int y, VX_HANDLE *found);
    int (*accDoDefaultAction)(VX_HANDLE object, int child);
    int (*put_accName)(VX_HANDLE object, int child, const char16_t *text);
    int (*put_accValue)(VX_HANDLE object, int child, const char16_t *text);
    /* Of children: 0 where it is the one, or lies there */
    int (*GetChildId)(VX_HANDLE object, int *id);
    int (*GetGraphicObject)(VX_HANDLE object, const char16_t **name);
    int (*GetChildRow)(VX_HANDLE object, int *row); /* from 0 */
    int (*IsOutsideRect)(VX_HANDLE object, int left, int top, int right, int bottom);
    int (*IsNotCell)(VX_HANDLE object, int row, int column);
    int (*IsOutsidePoint)(VX_HANDLE object, int x, int y);
    int (*IsOutsideClientArea)(VX_HANDLE object);
    /* Of the report */
    int (*GetCurrentItemChild)(VX_HANDLE object, VX_HANDLE *child);
    int (*GetChildOverWindow)(VX_HANDLE object, VX_HANDLE window, VX_HANDLE *child);
    int (*GetCurrentItemChildId)(VX_HANDLE object, int *id);
} VX_ACCESSIBLE_TABLE;
/* clang-format on */

typedef struct VX_ACCESSIBLE {
    const VX_ACCESSIBLE_TABLE *table;
    VX_HANDLE object;
} VX_ACCESSIBLE;

/* The accessible object of a report's window. The answer is 0; nothing is written when there is no report in it. */
ORVEX_API int KR_CreateOrvexAccessible(VX_HANDLE window, VX_ACCESSIBLE *report);

/* Who hears of changes: a window, what happened, and the number of the child that it is about. */
typedef enum VX_ACCESSIBLE_NEWS {
    VX_ACC_CREATED = 0x8000,
    VX_ACC_DESTROYED = 0x8001,
    VX_ACC_FOCUSED = 0x8005,
    VX_ACC_STATE_CHANGED = 0x800A
} VX_ACCESSIBLE_NEWS;
typedef void (*VX_ACCESSIBLE_FUNC)(VX_HANDLE window, int news, int child);
ORVEX_API int vxListenToAccessibles(VX_ACCESSIBLE_FUNC function, int listens);

#endif
