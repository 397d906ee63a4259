/* Paths of script languages: a report and all that is in it as objects with properties.
 *
 *     report.price.width = 200                    attributes of objects and columns,
 *     report.orvex.zoom                           and of the report
 *     report.data[3, 2]                           an item: row, column; both count from 1
 *     report.data[3]  report.data[3, 1, 5, 2]     a row; the rows and columns between two items
 *     report.price[3]  report.price.original[1, 9]  items of a column, or of a computed field
 *     report.data.filter  report.data.delete      rows that are hidden or deleted; "selected", "original", "primary"
 *     report.orders[4].object.data                the report nested in row 4; the list of a drop-down column
 *     report.sales.object.Total                   the document in an OLE object, as the program answers for it
 *
 * The language takes such a path step by step. It begins with the object of the report; each step gives another object,
 * or with the last one the value. The objects that events name begin a path too: their names are steps. */
#ifndef ORVEX_AUTOMATION_H
#define ORVEX_AUTOMATION_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/types.h"

typedef enum VX_PATH_TYPE {
    VX_PATH_NONE = 0, /* as the kind of the value says */
    VX_PATH_INTEGER = 1,
    VX_PATH_LONG = 2,
    VX_PATH_REAL = 3,
    VX_PATH_NUMBER = 4,
    VX_PATH_DECIMAL = 5,
    VX_PATH_TEXT = 6,
    VX_PATH_BOOLEAN = 7,
    VX_PATH_ANY = 8, /* null, or a list */
    VX_PATH_ULONG = 10,
    VX_PATH_DATE = 12,
    VX_PATH_TIME = 13,
    VX_PATH_DATETIME = 14
} VX_PATH_TYPE;

typedef struct VX_OBJECT_STORAGE VX_OBJECT_STORAGE; /* an object of a path */

/* A value, a list of values, or a list of rows that are lists. Null has a type too. */
typedef struct VX_PATH_VALUE {
    int32_t type;
    VX_CALL_VALUE value;
    int32_t isList, count;
    const struct VX_PATH_VALUE *items;
    VX_OBJECT_STORAGE *object; /* the next one, to be given back with vxDestroyObjectStorage; null for a value */
} VX_PATH_VALUE;

/* A step that failed, before the script hears of it. With action 1 the script goes on, with null; with 3 it goes on with
 * the value, unless the step was to assign one. */
typedef struct VX_PATH_ERROR {
    int32_t number;
    const char16_t *text; /* the step, and what is wrong with its value */
    int32_t action;
    VX_PATH_VALUE value;
} VX_PATH_ERROR;
typedef void (*VX_PATH_ERROR_FUNCTION)(void *context, VX_HANDLE report, VX_PATH_ERROR *error);

/* The first object of all paths, or null without a report. The function may be null; the last one given for a report is
 * called. */
ORVEX_API VX_OBJECT_STORAGE *vxCreateObjectStorage(VX_HANDLE report, VX_PATH_ERROR_FUNCTION onError, void *context);
ORVEX_API int vxDestroyObjectStorage(VX_OBJECT_STORAGE *object);

/* Steps answer 1, or the number of the error that the script has to raise: 20536 no object or column is called so, 20537 a
 * value of another type or more than its column holds, 20538 a wrong number of indexes, 20559 no such column, 20560 no such
 * row (20539 for a single item), 20506 an item that cannot be read, 20539 anything else, such as an attribute that does not
 * exist, or hidden and deleted rows when there are none. Texts and lists in a result live until the next step of any path.
 * Without `wantsValue` the result is an object; names of objects and columns always are. */
ORVEX_API int vxGetProperty(VX_OBJECT_STORAGE *object, const char16_t *step, int wantsValue, VX_PATH_VALUE *result);
ORVEX_API int vxGetPropertyItem(VX_OBJECT_STORAGE *object, const char16_t *step, const uint32_t *indexes, int count,
                                int wantsValue, VX_PATH_VALUE *result);

/* Attributes take VX_PATH_INTEGER, VX_PATH_LONG, VX_PATH_TEXT and VX_PATH_BOOLEAN, and are read as texts. Rows that are not
 * there yet are made. A list given to all rows replaces them. */
ORVEX_API int vxSetProperty(VX_OBJECT_STORAGE *object, const char16_t *step, const VX_PATH_VALUE *value);
ORVEX_API int vxSetPropertyItem(VX_OBJECT_STORAGE *object, const char16_t *step, const uint32_t *indexes, int count,
                                const VX_PATH_VALUE *value);

/* Methods are those of the documents in OLE objects: report.sales.object.Recalculate(). The program that knows them
 * answers, as it does for properties that no object of a report has: see vxSetDocumentFunctions. */
ORVEX_API int vxInvokeMethod(VX_OBJECT_STORAGE *object, const char16_t *method, const VX_PATH_VALUE *arguments, int count,
                             VX_PATH_VALUE *result);

#endif
