/**
 * @file
 * Paths: how a script language reads and changes a report, as in "report.price.width = 200".
 *
 *     report.price.width = 200       an attribute of an object or column
 *     report.orvex.zoom              an attribute of the report
 *     report.data[3, 2]              an item: row and column, counted from 1
 *     report.data[3]                 a row
 *     report.data[3, 1, 5, 2]        the rows and columns between two items
 *     report.price[3]                an item of a column or computed field
 *     report.price.original[1, 9]    the items of rows 1 to 9, as they were before they were changed
 *     report.data.filter             the rows that a filter hides; others are delete, selected, original and primary
 *     report.orders[4].object.data   the rows of the report that is nested in row 4
 *     report.city.object.data        the rows of a drop-down list
 *     report.sales.object.Total      a property of the document in an OLE object (see vxSetDocumentFunctions() in
 *                                    orvex/documents.h)
 *
 * The script language follows a path step by step. Each step leads to an object, and the last one to a value:
 *
 *     VX_OBJECT_STORAGE *root = vxCreateObjectStorage(report, 0, 0);
 *     VX_PATH_VALUE price, value;
 *     if (vxGetProperty(root, u"price", 0, &price) == 1) {
 *         vxGetProperty(price.object, u"width", 1, &value); // report.price.width, as a text
 *         vxDestroyObjectStorage(price.object);
 *     }
 *     const uint32_t item[] = {3, 2};
 *     vxGetPropertyItem(root, u"data", item, 2, 1, &value); // report.data[3, 2]
 *     vxDestroyObjectStorage(root);
 */
#ifndef ORVEX_AUTOMATION_H
#define ORVEX_AUTOMATION_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/types.h"

/** The types of values in scripts. */
typedef enum VX_PATH_TYPE {
    VX_PATH_NONE = 0, /**< in values that you pass: the type follows from the kind of the value */
    VX_PATH_INTEGER = 1,
    VX_PATH_LONG = 2,
    VX_PATH_REAL = 3,
    VX_PATH_NUMBER = 4,
    VX_PATH_DECIMAL = 5,
    VX_PATH_TEXT = 6,
    VX_PATH_BOOLEAN = 7,
    VX_PATH_ANY = 8, /**< null, or a list */
    VX_PATH_ULONG = 10,
    VX_PATH_DATE = 12,
    VX_PATH_TIME = 13,
    VX_PATH_DATETIME = 14
} VX_PATH_TYPE;

/** An object to which a path leads: a report, one of its objects or columns, or rows. */
typedef struct VX_OBJECT_STORAGE VX_OBJECT_STORAGE;

/** The result of a step: an object, a value, or a list of values. Rows are a list of lists, even if there is only one. */
typedef struct VX_PATH_VALUE {
    int32_t type; /**< a VX_PATH_TYPE; an item that is null has the type of its column */
    VX_CALL_VALUE value;
    int32_t isList, count; /**< whether this is a list, and the number of its items */
    const struct VX_PATH_VALUE *items;
    VX_OBJECT_STORAGE *object; /**< to be freed with vxDestroyObjectStorage(); NULL if this is a value */
} VX_PATH_VALUE;

/** A step that has failed; see VX_PATH_ERROR_FUNCTION. */
typedef struct VX_PATH_ERROR {
    int32_t number;       /**< one of the errors of vxGetProperty() */
    const char16_t *text; /**< the step, and the reason if it is known */
    int32_t action;       /**< your answer: 0 error, 1 go on with null, 3 go on with `value` */
    VX_PATH_VALUE value;
} VX_PATH_ERROR;

/**
 * Is called when a step fails, before the script gets the error. It can let the script go on: set `error->action`.
 *
 * If the step was to assign a value, 3 has no effect.
 */
typedef void (*VX_PATH_ERROR_FUNCTION)(void *context, VX_HANDLE report, VX_PATH_ERROR *error);

/**
 * Returns the object with which all paths of a report begin.
 *
 * @param onError  is called when a step fails; it may be NULL. It replaces the one of an earlier call for this report.
 * @param context  any pointer; it is passed to `onError`
 *
 * @return the object, to be freed with vxDestroyObjectStorage(); NULL if there is no such report
 */
ORVEX_API VX_OBJECT_STORAGE *vxCreateObjectStorage(VX_HANDLE report, VX_PATH_ERROR_FUNCTION onError, void *context);

/**
 * Frees an object of a path. The report is not affected.
 *
 * @return 1
 */
ORVEX_API int vxDestroyObjectStorage(VX_OBJECT_STORAGE *object);

/**
 * Follows one step of a path, or reads the value to which it leads.
 *
 * @param object      the object that the path has reached
 * @param step        the next word of the path, such as u"price". The names of objects that events mention can be
 *                    steps, too.
 * @param wantsValue  1 for the last step, to get a value; 0 for an object. The name of an object or column always gives
 *                    an object.
 * @param result      receives the object or value. Texts and lists in it are valid until the next step of any path.
 *
 * @retval 1      success
 * @retval 20536  there is no object or column of this name
 * @retval 20539  another failure: there is no such attribute, there are no rows, or none that are hidden or deleted, or
 *                the report has ended
 *
 * Attributes are read as texts.
 *
 * Whole rows cannot be read if they have a blob column. Name the other columns then, as in report.data[1, 1, 9, 2].
 */
ORVEX_API int vxGetProperty(VX_OBJECT_STORAGE *object, const char16_t *step, int wantsValue, VX_PATH_VALUE *result);

/**
 * Follows a step with indexes, such as data[3, 2]. The other parameters and errors are those of vxGetProperty().
 *
 * @param indexes  the indexes, counted from 1
 * @param count    the number of indexes
 *
 * @retval 20538  a wrong number of indexes
 * @retval 20559  there is no such column
 * @retval 20560  there is no such row; for a single item, this can also be 20506 or 20539
 */
ORVEX_API int vxGetPropertyItem(VX_OBJECT_STORAGE *object, const char16_t *step, const uint32_t *indexes, int count,
                                int wantsValue, VX_PATH_VALUE *result);

/**
 * Assigns a value to an attribute, or a list to all rows ("data") or to all items of a column ("current"); see
 * vxGetProperty().
 *
 * @param value  the value. For attributes, its type must be VX_PATH_INTEGER, VX_PATH_LONG, VX_PATH_TEXT or
 *               VX_PATH_BOOLEAN.
 *
 * @retval 20537  the value has another type, or is a number that is too large for its column. Texts may be longer than
 *                their column allows.
 *
 * If you assign a list to all rows, it replaces them. The next vxOpUpdate() (orvex/transaction.h) then inserts the new
 * rows, but does not delete the old ones in the database.
 */
ORVEX_API int vxSetProperty(VX_OBJECT_STORAGE *object, const char16_t *step, const VX_PATH_VALUE *value);

/**
 * Assigns a value to items; see vxGetPropertyItem() and vxSetProperty(). Rows that do not exist yet are inserted, with
 * all rows before them.
 */
ORVEX_API int vxSetPropertyItem(VX_OBJECT_STORAGE *object, const char16_t *step, const uint32_t *indexes, int count,
                                const VX_PATH_VALUE *value);

/**
 * Calls a method of the document in an OLE object, as in report.sales.object.Recalculate(). Your program carries it
 * out: see vxSetDocumentFunctions() (orvex/documents.h).
 *
 * @param count   the number of arguments
 * @param result  receives the result; see vxGetProperty()
 *
 * @retval 1      success
 * @retval 20539  there is no such method or document
 */
ORVEX_API int vxInvokeMethod(VX_OBJECT_STORAGE *object, const char16_t *method, const VX_PATH_VALUE *arguments, int count,
                             VX_PATH_VALUE *result);

#endif
