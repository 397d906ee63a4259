/**
 * @file
 * Result sets: rows as objects, which programs can hand to each other.
 *
 *     IKR_ResultSet *set;
 *     if (vxCreateResultSet(report, 0, &set) == 0) {
 *         int32_t count = 0, isNull = 0;
 *         double price = 0, total = 0;
 *         set->table->GetRowCount(set, &count);
 *         for (int32_t row = 1; row <= count; ++row)
 *             if (set->table->GetItemNumber(set, row, 3, &price, &isNull) == 0 && !isNull) total += price;
 *         set->table->Release(set);
 *     }
 *
 * The library makes result sets from the rows of reports, and reports from the result sets of your program. Both kinds
 * of sets have the functions of VX_RESULT_SET_TABLE.
 */
#ifndef ORVEX_RESULT_SET_H
#define ORVEX_RESULT_SET_H

#include "orvex/export.h"
#include "orvex/storage.h"
#include "orvex/types.h"
#include "orvex/values.h"

/** A result set. Its functions are in `table`, and get the set as their first argument. */
typedef struct IKR_ResultSet IKR_ResultSet;

/**
 * The functions of a result set. Rows and columns are counted from 1.
 *
 * They return 0, or one of these codes: VX_RESULT_BAD_ARGUMENT if there is no such row or column, or a pointer is NULL;
 * VX_RESULT_FAILED or VX_RESULT_BAD_ARGUMENT if the report has ended. AddRef and Release return a number.
 *
 * A text is valid until the next call for the same set.
 */
typedef struct VX_RESULT_SET_TABLE {
    /** Gives the set itself for VX_RESULT_SET_ID, and for the id that means any object. Release it, too. For other ids,
        it returns VX_RESULT_NO_INTERFACE. */
    int32_t (*QueryInterface)(IKR_ResultSet *set, const VX_GUID *id, void **object);
    /** Says that one more part of the program needs the set. Returns how many there are. */
    int32_t (*AddRef)(IKR_ResultSet *set);
    /** Says that a part of the program has finished. Returns how many are left. With the last one, the set is freed. */
    int32_t (*Release)(IKR_ResultSet *set);
    int32_t (*GetRowCount)(IKR_ResultSet *set, int32_t *count);
    int32_t (*GetColumnCount)(IKR_ResultSet *set, int32_t *count);
    /** Describes a column: its name, its type (VX_RESULT_SHORT and so on), and the length of its texts or the decimal
        places of its decimals. */
    int32_t (*GetColumnMetaData)(IKR_ResultSet *set, int32_t column, const char16_t **name, int32_t *type, int32_t *size);
    /** Gives a text, or NULL for null. In a column of another type, it returns VX_RESULT_BAD_ARGUMENT. */
    int32_t (*GetItemString)(IKR_ResultSet *set, int32_t row, int32_t column, const char16_t **text);
    /** Gives a date with a time. Null has neither (orvex/values.h). In a column of another type, it returns 0, and
        `value` is left alone. */
    int32_t (*GetItemDateTime)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DATETIME *value);
    /** Gives a date; see GetItemDateTime. */
    int32_t (*GetItemDate)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DATETIME *value);
    /** Gives a time; see GetItemDateTime. */
    int32_t (*GetItemTime)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DATETIME *value);
    /** Gives a number of any type. In a column of texts, dates or times, it returns 0, and `value` is left alone,
        although `isNull` receives 0. */
    int32_t (*GetItemNumber)(IKR_ResultSet *set, int32_t row, int32_t column, double *value, int32_t *isNull);
    /** Gives a number of any type with all its digits; see GetItemNumber. `isNull` also receives 1 if the number is too
        large for a decimal. */
    int32_t (*GetItemDecimal)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DECIMAL *value, int32_t *isNull);
    /** Has no meaning here. Sets of the library return VX_RESULT_NOT_IMPLEMENTED. */
    int32_t (*ReservedCall)(IKR_ResultSet *set, void *argument);
    /** Has no meaning here. Sets of the library answer 1. */
    int32_t (*ReservedQuestion)(IKR_ResultSet *set, int32_t *answer);
} VX_RESULT_SET_TABLE;

struct IKR_ResultSet {
    const VX_RESULT_SET_TABLE *table;
};

/** The id of result sets for QueryInterface: {D8B27656-393B-11D2-92D4-080009DC1C95}. */
#define VX_RESULT_SET_ID \
    { { 0x56, 0x76, 0xB2, 0xD8, 0x3B, 0x39, 0xD2, 0x11, 0x92, 0xD4, 0x08, 0x00, 0x09, 0xDC, 0x1C, 0x95 } }

/** The codes of VX_RESULT_SET_TABLE. */
enum {
    VX_RESULT_NOT_IMPLEMENTED = (int32_t)0x80004001,
    VX_RESULT_NO_INTERFACE = (int32_t)0x80004002,
    VX_RESULT_FAILED = (int32_t)0x80004005,      /**< the report has ended */
    VX_RESULT_BAD_ARGUMENT = (int32_t)0x80070057 /**< no such row or column, a NULL pointer, or the report has ended */
};

/** The types of columns in a result set. */
enum {
    VX_RESULT_SHORT = 1,
    VX_RESULT_LONG = 2,
    VX_RESULT_REAL = 3,
    VX_RESULT_NUMBER = 4, /**< double */
    VX_RESULT_DECIMAL = 5,
    VX_RESULT_TEXT = 6,
    VX_RESULT_BOOLEAN = 7,
    VX_RESULT_BYTE = 9,
    VX_RESULT_ULONG = 10,
    VX_RESULT_BLOB = 11, /**< bytes, such as a picture; result sets do not give them */
    VX_RESULT_DATE = 12,
    VX_RESULT_TIME = 13,
    VX_RESULT_DATETIME = 14
};

/**
 * Makes a result set of the rows of a report.
 *
 * @param buffer  0 for the rows shown, 1 for deleted rows, 2 for filtered rows
 * @param set     receives the set. Release it when you have finished: set->table->Release(set).
 *
 * @retval  0  success
 * @retval -1  the rest of the rows could not be retrieved
 * @retval -5  there is no such report or buffer, or `set` is NULL
 *
 * The set has no rows of its own. It always gives those that the report has at that time, and fails after the report
 * has ended.
 */
ORVEX_API int vxCreateResultSet(VX_HANDLE report, int buffer, IKR_ResultSet **set);

/**
 * Makes a report with the columns and rows of a result set.
 *
 * The new report replaces another one, which ends, and gets its window. It has no objects that show the columns. To add
 * them, use vxModify() (orvex/properties.h). All its rows count as new, with unsaved changes.
 *
 * @param window     the window of the report to be replaced, or 0
 * @param report     the report to be replaced, if `window` is 0. If both are 0, none is replaced.
 * @param set        The result set. It may show the rows of the report that is replaced.
 * @param newReport  receives the new report, or 0
 *
 * @retval  0  success
 * @retval -4  a column has an unknown type
 * @retval -5  there is no such window, a function of the result set has failed, or a pointer is NULL
 *
 * If it fails, the old report remains.
 */
ORVEX_API int vxCreateFromResultSet(VX_HANDLE window, VX_HANDLE report, IKR_ResultSet *set, VX_HANDLE *newReport);

/** Sends the rows of a result set to the caller of your program, and returns 0 or a code of its own. */
typedef int (*VX_SEND_RESULT_SET)(void *context, IKR_ResultSet *set);

/**
 * Sets the function by which vxSendServerResultSet() sends rows. Call it once, if your program is a server itself.
 *
 * @param send     the function; NULL to use the application server again
 * @param context  is passed to the function
 */
ORVEX_API void vxSetResultServer(VX_SEND_RESULT_SET send, void *context);

/**
 * Sends the rows of a report to the caller of your program, for example a program on another computer.
 *
 * They are sent by the function that you have set with vxSetResultServer(), or else by the application server in which
 * your program runs. The server brings the libraries libquelrsd.so and libquelsvc.so.
 *
 * @param buffer  0 for the rows shown, 1 for deleted rows, 2 for filtered rows
 *
 * @return what your function has returned, or one of these codes:
 * @retval   0  success
 * @retval  -1  the rest of the rows could not be retrieved
 * @retval  -5  there is no such report or buffer
 * @retval -10  the program does not run in an application server, or that cannot hold one of the decimals
 * @retval -11  the libraries of the application server are not complete
 * @retval -12  the application server does not accept the rows
 */
ORVEX_API int vxSendServerResultSet(VX_HANDLE report, int buffer);

#endif
