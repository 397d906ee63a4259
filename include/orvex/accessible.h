/**
 * @file
 * A report for screen readers and similar programs: what its objects are, what they show, and what the user can do with
 * them.
 *
 *     VX_ACCESSIBLE report = {0};
 *     const char16_t *name;
 *     KR_CreateOrvexAccessible(window, &report);
 *     if (report.object) {
 *         if (report.table->get_accName(report.object, 3, &name) == 0) { // the third child
 *             ...
 *             vxStgFree(window, name); // orvex/properties.h
 *         }
 *         report.table->Release(report.object);
 *     }
 *
 * An accessible object is the report or one of its children. The report has a child for each of its objects in each
 * row, and for each radio button. Lines, shapes and drawings are not included.
 *
 * Children are numbered from 1: those of the foreground and the headers, then row by row those of group headers, detail
 * and group trailers, then those of the summary, the footer and the background. The numbers change when rows or objects
 * are added or removed. To keep a child, get its object with get_accChild(): it stays with its row.
 *
 * The entries of a drop-down list are the children of its column, also numbered from 1.
 */
#ifndef ORVEX_ACCESSIBLE_H
#define ORVEX_ACCESSIBLE_H

#include "orvex/export.h"
#include "orvex/types.h"

/** What the functions of VX_ACCESSIBLE_TABLE return if they do not return 0. */
typedef enum VX_ACCESSIBLE_RESULT {
    VX_ACC_NOTHING = 1, /**< there is none: no such text, no focus, or no object in this direction */
    VX_ACC_NOT_IMPLEMENTED = (int)0x80004001,
    VX_ACC_FAILED = (int)0x80004005,      /**< the report, the object or its row no longer exists */
    VX_ACC_NO_MEMBER = (int)0x80020003,   /**< this object does not have that, such as an action */
    VX_ACC_BAD_ARGUMENT = (int)0x80070057 /**< there is no such child, or a pointer is NULL */
} VX_ACCESSIBLE_RESULT;

/** The directions of accNavigate(), which follows the order of the Tab key. */
typedef enum VX_ACCESSIBLE_WAY { VX_ACC_NEXT = 5, VX_ACC_PREVIOUS, VX_ACC_FIRST_CHILD, VX_ACC_LAST_CHILD } VX_ACCESSIBLE_WAY;

/* clang-format off */
/**
 * The functions of accessible objects.
 *
 * They return 0 for success, or a VX_ACCESSIBLE_RESULT. `child` is the number of a child, or 0 for the object itself.
 * Release() each object that you receive, and free each text with vxStgFree() (orvex/properties.h). Positions are
 * pixels of the screen.
 */
typedef struct VX_ACCESSIBLE_TABLE {
    /** Ends the use of an object. If you have received it several times, release it as often. */
    int (*Release)(VX_HANDLE object);
    /** Finds the report of a child. The report itself has no parent. */
    int (*get_accParent)(VX_HANDLE object, VX_HANDLE *parent);
    /** Counts the children of the report, or the entries of a drop-down list. */
    int (*get_accChildCount)(VX_HANDLE object, int *count);
    /** Gets a child of the report as an object. */
    int (*get_accChild)(VX_HANDLE object, int child, VX_HANDLE *found);
    /** Gets the name: accessiblename= of the definition, or the caption, or the name of the object. */
    int (*get_accName)(VX_HANDLE object, int child, const char16_t **text);
    /** Gets the text that is shown. Check boxes and radio buttons have none: see their state. */
    int (*get_accValue)(VX_HANDLE object, int child, const char16_t **text);
    /** Gets accessibledescription= of the definition. */
    int (*get_accDescription)(VX_HANDLE object, int child, const char16_t **text);
    /**
     * Gets accessiblerole= of the definition, or one of these: 9 document or nested report, 10 the report, 20 group
     * box, 34 entry of a list, 40 picture or chart, 41 text, 42 field, 43 button, 44 check box, 45 radio button, 46 and
     * 47 drop-down list.
     */
    int (*get_accRole)(VX_HANDLE object, int child, int *role);
    /**
     * Gets the state, which is a sum: 0x2 selected, 0x10 checked, 0x40 read only, 0x8000 invisible, 0x10000 outside the
     * view, 0x20000 can be resized, 0x20000000 cannot be edited.
     */
    int (*get_accState)(VX_HANDLE object, int child, int *state);
    /** There is no help: returns VX_ACC_NOTHING. */
    int (*get_accHelp)(VX_HANDLE object, int child, const char16_t **text);
    /** There is no help: returns VX_ACC_NOTHING. */
    int (*get_accHelpTopic)(VX_HANDLE object, const char16_t **file, int child, int *topic);
    /** Gets the key that leads to the object, such as u"Alt+N". */
    int (*get_accKeyboardShortcut)(VX_HANDLE object, int child, const char16_t **text);
    /** Gets the child that has the keyboard focus, or the report if no child has it. Call it for the report. */
    int (*get_accFocus)(VX_HANDLE object, VX_HANDLE *focus);
    /** Not available: returns VX_ACC_NO_MEMBER. */
    int (*get_accSelection)(VX_HANDLE object, VX_HANDLE *selection);
    /** Gets the name of what accDoDefaultAction() does, such as u"Press". */
    int (*get_accDefaultAction)(VX_HANDLE object, int child, const char16_t **text);
    /** Not available: returns VX_ACC_NOTHING. */
    int (*accSelect)(VX_HANDLE object, int flags, int child);
    /** Gets the position and the size. */
    int (*accLocation)(VX_HANDLE object, int *left, int *top, int *width, int *height, int child);
    /** Finds a field by its direction (VX_ACCESSIBLE_WAY) from the child `start`, or the first or last one of row 1. */
    int (*accNavigate)(VX_HANDLE object, int way, int start, VX_HANDLE *end);
    /** Finds the child at a point, or the report if there is no child. */
    int (*accHitTest)(VX_HANDLE object, int x, int y, VX_HANDLE *found);
    /** Does what a click would do: presses a button, changes a check box, opens a list, or chooses its entry. */
    int (*accDoDefaultAction)(VX_HANDLE object, int child);
    /** Not available: returns VX_ACC_NOT_IMPLEMENTED. */
    int (*put_accName)(VX_HANDLE object, int child, const char16_t *text);
    /** Not available: returns VX_ACC_NO_MEMBER. */
    int (*put_accValue)(VX_HANDLE object, int child, const char16_t *text);
    /** Gets the number that a child has now; 0 for the report. */
    int (*GetChildId)(VX_HANDLE object, int *id);
    /** Gets the name that the object of a child has in the definition. */
    int (*GetGraphicObject)(VX_HANDLE object, const char16_t **name);
    /** Gets the row of a child, counted from 0. */
    int (*GetChildRow)(VX_HANDLE object, int *row);
    /** Returns 0 if a child is at least partly within a rectangle, otherwise 1. */
    int (*IsOutsideRect)(VX_HANDLE object, int left, int top, int right, int bottom);
    /** Returns 0 if a child shows this item, otherwise 1. Rows are counted from 0 here, columns from 1. */
    int (*IsNotCell)(VX_HANDLE object, int row, int column);
    /** Returns 0 if a child is at a point, otherwise 1. */
    int (*IsOutsidePoint)(VX_HANDLE object, int x, int y);
    /** Returns 0 if a child can be seen in the window, otherwise 1. */
    int (*IsOutsideClientArea)(VX_HANDLE object);
    /** Gets the child that shows the current item. */
    int (*GetCurrentItemChild)(VX_HANDLE object, VX_HANDLE *child);
    /** Finds the child in the middle of a window, such as the field in which the user types. */
    int (*GetChildOverWindow)(VX_HANDLE object, VX_HANDLE window, VX_HANDLE *child);
    /** Gets the number of the child that shows the current item; -1 if there is none. */
    int (*GetCurrentItemChildId)(VX_HANDLE object, int *id);
} VX_ACCESSIBLE_TABLE;
/* clang-format on */

/** An accessible object with its functions: report.table->get_accChildCount(report.object, &count). */
typedef struct VX_ACCESSIBLE {
    const VX_ACCESSIBLE_TABLE *table;
    VX_HANDLE object;
} VX_ACCESSIBLE;

/**
 * Gets the accessible object of the report in a window.
 *
 * @param report  receives the object, which you have to release. It is left alone if the window does not show a report,
 *                so set it to {0} first.
 *
 * @return 0
 */
ORVEX_API int KR_CreateOrvexAccessible(VX_HANDLE window, VX_ACCESSIBLE *report);

/** What has happened to an accessible object; see vxListenToAccessibles(). */
typedef enum VX_ACCESSIBLE_NEWS {
    VX_ACC_CREATED = 0x8000,   /**< a program has received it for the first time */
    VX_ACC_DESTROYED = 0x8001, /**< it has been released for the last time */
    VX_ACC_FOCUSED = 0x8005,
    VX_ACC_STATE_CHANGED = 0x800A
} VX_ACCESSIBLE_NEWS;

/**
 * Is called when something happens to an accessible object.
 *
 * @param window  the window of the report
 * @param news    a VX_ACCESSIBLE_NEWS
 * @param child   the number of the child; 0 for the report
 */
typedef void (*VX_ACCESSIBLE_FUNC)(VX_HANDLE window, int news, int child);

/**
 * Sets or removes a function that is called when something happens to accessible objects. There can be several.
 *
 * @param listens  1 to set it, 0 to remove it
 *
 * @return 0, or VX_ACC_BAD_ARGUMENT if the function is NULL
 */
ORVEX_API int vxListenToAccessibles(VX_ACCESSIBLE_FUNC function, int listens);

#endif
