/* Result sets: rows as objects that programs hand to each other.
 *
 * The library makes one of the rows of a report, and a report of one that a program brings. Both have this table of
 * functions:
 *
 *     resultSet->table->GetItemNumber(resultSet, row, column, &number, &isNull);
 *
 * Rows and columns count from 1. The functions answer 0 or one of the failures below. A text lives until the next call. */
#ifndef ORVEX_RESULT_SET_H
#define ORVEX_RESULT_SET_H

#include "orvex/export.h"
#include "orvex/storage.h"
#include "orvex/types.h"
#include "orvex/values.h"

typedef struct IKR_ResultSet IKR_ResultSet;
typedef struct VX_RESULT_SET_TABLE {
    /* The set itself for its own id (below) and for that of any object; it has to be released then. */
    int32_t (*QueryInterface)(IKR_ResultSet *set, const VX_GUID *id, void **object);
    int32_t (*AddRef)(IKR_ResultSet *set);
    int32_t (*Release)(IKR_ResultSet *set); /* how many still need it; with the last one it is gone */
    int32_t (*GetRowCount)(IKR_ResultSet *set, int32_t *count);
    int32_t (*GetColumnCount)(IKR_ResultSet *set, int32_t *count);
    /* The size is the length of a text, the places of a decimal. */
    int32_t (*GetColumnMetaData)(IKR_ResultSet *set, int32_t column, const char16_t **name, int32_t *type, int32_t *size);
    /* Null is a null pointer, or a moment without date and time. Only columns of that type give one. */
    int32_t (*GetItemString)(IKR_ResultSet *set, int32_t row, int32_t column, const char16_t **text);
    int32_t (*GetItemDateTime)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DATETIME *value);
    int32_t (*GetItemDate)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DATETIME *value);
    int32_t (*GetItemTime)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DATETIME *value);
    /* Columns of all numbers give both. For any other column the answer is 0 and no value is written. */
    int32_t (*GetItemNumber)(IKR_ResultSet *set, int32_t row, int32_t column, double *value, int32_t *isNull);
    int32_t (*GetItemDecimal)(IKR_ResultSet *set, int32_t row, int32_t column, VX_DECIMAL *value, int32_t *isNull);
    /* Left to those who make sets. The library does not implement the first, and answers 1 to the second. */
    int32_t (*ReservedCall)(IKR_ResultSet *set, void *argument);
    int32_t (*ReservedQuestion)(IKR_ResultSet *set, int32_t *answer);
} VX_RESULT_SET_TABLE;
struct IKR_ResultSet {
    const VX_RESULT_SET_TABLE *table;
};

/* {D8B27656-393B-11D2-92D4-080009DC1C95} */
#define VX_RESULT_SET_ID \
    { { 0x56, 0x76, 0xB2, 0xD8, 0x3B, 0x39, 0xD2, 0x11, 0x92, 0xD4, 0x08, 0x00, 0x09, 0xDC, 0x1C, 0x95 } }

enum {
    VX_RESULT_NOT_IMPLEMENTED = (int32_t)0x80004001,
    VX_RESULT_NO_INTERFACE = (int32_t)0x80004002,
    VX_RESULT_FAILED = (int32_t)0x80004005,      /* the report is gone */
    VX_RESULT_BAD_ARGUMENT = (int32_t)0x80070057 /* no such row or column, or the report is gone */
};

/* Types of columns */
enum {
    VX_RESULT_SHORT = 1,
    VX_RESULT_LONG = 2,
    VX_RESULT_REAL = 3,
    VX_RESULT_NUMBER = 4,
    VX_RESULT_DECIMAL = 5,
    VX_RESULT_TEXT = 6,
    VX_RESULT_BOOLEAN = 7,
    VX_RESULT_BYTE = 9,
    VX_RESULT_ULONG = 10,
    VX_RESULT_BLOB = 11, /* its values are not copied */
    VX_RESULT_DATE = 12,
    VX_RESULT_TIME = 13,
    VX_RESULT_DATETIME = 14
};

/* The rows of a buffer: 0 those shown, 1 deleted, 2 filtered. 0; the result set does not keep the report alive. */
ORVEX_API int vxCreateResultSet(VX_HANDLE report, int buffer, IKR_ResultSet **set);

/* A report with the columns and rows of a result set. It takes the place of the one that the window shows, or of `report`,
 * which ends; the rows may be its own. 0; -4 for a column that cannot be copied, -5 when there is no such window or the
 * result set fails. Then that report stays. */
ORVEX_API int vxCreateFromResultSet(VX_HANDLE window, VX_HANDLE report, IKR_ResultSet *set, VX_HANDLE *newReport);

/* Sends the rows of a buffer to whoever called the program. It goes through the application server that the program runs
 * in, which brings the libraries libquelrsd.so and libquelsvc.so. 0; -5 for a wrong buffer, -10 without such a server and
 * for a decimal that it cannot hold, -11 when its library is not complete, -12 when it does not take the rows.
 *
 * A program that serves others itself says how rows are sent, once; null ends that. Then the answer is that of `send`. */
typedef int (*VX_SEND_RESULT_SET)(void *context, IKR_ResultSet *set);
ORVEX_API void vxSetResultServer(VX_SEND_RESULT_SET send, void *context);
ORVEX_API int vxSendServerResultSet(VX_HANDLE report, int buffer);

#endif
