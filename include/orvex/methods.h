/* The methods of a report as one table, for script languages: their places in it never change.
 *
 * Each takes the table's owner first, then the report, or the window that shows it, then the arguments of the function of
 * the same name; its answer goes to `result`. A method returns 1. Without a report it returns 0 and `result` is -13.
 * SetTransParams, GetObjectInfo, GetColumnObjectInfo and GetTabOrder only write a failure there. */
#ifndef ORVEX_METHODS_H
#define ORVEX_METHODS_H

#include "orvex/export.h"
#include "orvex/transaction.h"
#include "orvex/types.h"
#include "orvex/values.h"

/* clang-format off */
#define VX_METHOD_LIST(method)                                                                                         \
    /* Text that is being typed, and code tables */                                                                    \
    method(AcceptText, VX_HANDLE report, intptr_t *result)                                                             \
    method(ResetColumnValues, VX_HANDLE report, int column, intptr_t *result)                                          \
    /* Definitions and result sets */                                                                                  \
    method(Compile, const char16_t *definition, char16_t *error, intptr_t *result)                                     \
    method(CreateFromResultSet, VX_HANDLE window, VX_HANDLE report, void *resultSet, VX_HANDLE *newReport,             \
           intptr_t *result)                                                                                           \
    method(CrosstabDialog, VX_HANDLE window, intptr_t *result)                                                         \
    /* Attributes: the answer or error is to be given back with vxStgFree */                                           \
    method(DescribeByWindow, VX_HANDLE window, const char16_t *request, const char16_t **answer)                       \
    method(Describe, VX_HANDLE report, const char16_t *request, const char16_t **answer)                               \
    /* Searches */                                                                                                     \
    method(Find, VX_HANDLE report, const char16_t *expression, int start, int end, intptr_t *result)                   \
    method(FindGroupChange, VX_HANDLE report, int start, int level, intptr_t *result)                                  \
    method(FindRequired, VX_HANDLE report, int buffer, int *row, int *column, VX_NAME *name, int onlyModified,         \
           intptr_t *result)                                                                                           \
    method(CreateResultSet, VX_HANDLE report, int buffer, void **resultSet, intptr_t *result)                          \
    method(SendServerResultSet, VX_HANDLE report, intptr_t value, intptr_t *result)                                    \
    /* What lies under the mouse, and reports within */                                                                \
    method(GetBandUnderMouse, VX_HANDLE window, VX_NAME *text)                                                         \
    method(GetObjectUnderMouse, VX_HANDLE window, VX_NAME *text)                                                       \
    method(GetChild, VX_HANDLE report, const char16_t *name, VX_HANDLE *child, VX_HANDLE *window)                      \
    /* Changes that wait for an update */                                                                              \
    method(GetItemStatus, VX_HANDLE report, int row, int column, int buffer, intptr_t *result)                         \
    method(GetNextModifiedRowByWindow, VX_HANDLE window, int row, int buffer, intptr_t *result)                        \
    method(GetNextModifiedRow, VX_HANDLE report, int row, int buffer, intptr_t *result)                                \
    method(GetSQLPreview, VX_HANDLE report, const char16_t **statement)                                                \
    method(GetUpdatePosition, VX_HANDLE report, int *row, int *buffer)                                                 \
    method(GetChanges, VX_HANDLE report, void **blob, int reserved, int *rows, intptr_t *result)                       \
    method(GroupCalc, VX_HANDLE report, intptr_t *result)                                                              \
    method(GetFullState, VX_HANDLE report, void **blob, int *rowCount, intptr_t *result)                               \
    method(GetRowIdFromRow, VX_HANDLE report, int row, int buffer, intptr_t *result)                                   \
    method(GetRowFromRowId, VX_HANDLE report, int rowId, int buffer, intptr_t *result)                                 \
    method(ModifyByWindow, VX_HANDLE window, const char16_t *text, const char16_t **error)                             \
    method(Modify, VX_HANDLE report, const char16_t *text, const char16_t **error)                                     \
    method(OleActivate, VX_HANDLE report, int row, int column, int verb, intptr_t *result)                             \
    method(ClearOriginalValues, VX_HANDLE report, intptr_t *result)                                                    \
    method(SetItemStatus, VX_HANDLE report, int row, int column, int buffer, int status, intptr_t *result)             \
    method(SetPosition, VX_HANDLE report, const char16_t *object, const char16_t *band, int flag, intptr_t *result)    \
    method(SetSQLPreview, VX_HANDLE report, const char16_t *statement, intptr_t *result)                               \
    method(ShareData, VX_HANDLE report, VX_HANDLE view, intptr_t *result)                                              \
    method(ShareDataOff, VX_HANDLE report, intptr_t *result)                                                           \
    method(DBCancel, VX_HANDLE report, intptr_t *result)                                                               \
    method(GetDBError, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                   \
    /* Rows */                                                                                                         \
    method(DeletedCount, VX_HANDLE report, intptr_t *result)                                                           \
    method(DeleteRow, VX_HANDLE report, int row, intptr_t *result)                                                     \
    method(Filter, VX_HANDLE report)                                                                                   \
    method(FilteredCount, VX_HANDLE report, intptr_t *result)                                                          \
    method(GetBorderStyle, VX_HANDLE report, int column, intptr_t *result)                                             \
    method(GetClickedColumn, VX_HANDLE report, intptr_t *result)                                                       \
    method(GetClickedRow, VX_HANDLE report, intptr_t *result)                                                          \
    method(GetColumnByWindow, VX_HANDLE window, intptr_t *result)                                                      \
    method(GetColumn, VX_HANDLE report, intptr_t *result)                                                              \
    method(GetColumnName, VX_HANDLE report, const char16_t **name)                                                     \
    method(GetColumnFormat, VX_HANDLE report, int column, char16_t **text, int size)                                   \
    /* Items */                                                                                                        \
    method(GetItemDateTimeByWindow, VX_HANDLE window, int row, int column, VX_DATETIME *value, int buffer, int         \
           original, intptr_t *result)                                                                                 \
    method(GetItemDateTime, VX_HANDLE report, int row, int column, VX_DATETIME *value, int buffer, int original,       \
           intptr_t *result)                                                                                           \
    method(GetItemDecimal, VX_HANDLE report, int row, int column, VX_DECIMAL *value, int buffer, int original,         \
           intptr_t *result)                                                                                           \
    method(GetItemDouble, VX_HANDLE report, int row, int column, double *value, int buffer, int original, intptr_t     \
           *result)                                                                                                    \
    method(GetItemString, VX_HANDLE report, int row, int column, char16_t *text, int size, int buffer, int             \
           original, intptr_t *result)                                                                                 \
    method(GetItemStringByWindow, VX_HANDLE window, int row, int column, char16_t *text, int size, int buffer, int     \
           original, intptr_t *result)                                                                                 \
    method(GetItemStringComputed, VX_HANDLE report, int row, int column, char16_t *text, int size, int buffer, int     \
           original, intptr_t *result)                                                                                 \
    method(GetItemFormattedString, VX_HANDLE report, int row, int column, char16_t *text, int size, int buffer,        \
           int original, intptr_t *result)                                                                             \
    method(GetRow, VX_HANDLE report, intptr_t *result)                                                                 \
    method(GetSelectedRow, VX_HANDLE report, int row, intptr_t *result)                                                \
    method(GetSQLSelect, VX_HANDLE report, const char16_t **select, intptr_t *result)                                  \
    method(GetCurrentText, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                               \
    /* Parameters of a connection */                                                                                   \
    method(GetDBvendor, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                  \
    method(GetDBlogid, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                   \
    method(GetDBlogpass, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                 \
    method(GetDBserver, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                  \
    method(GetDBdatabase, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                \
    method(GetDBuserid, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                  \
    method(GetDBdatabasepass, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                            \
    method(GetDBparm, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                    \
    method(GetColumnValidation, VX_HANDLE report, int column, char16_t *text, int size, intptr_t *result)              \
    method(GetColumnValue, VX_HANDLE report, int column, int entry, char16_t *text, int size, intptr_t *result)        \
    /* Rows from files, and rows by hand */                                                                            \
    method(ImportFile, VX_HANDLE report, int value, const char16_t *fileName, intptr_t *result)                        \
    method(InsertRow, VX_HANDLE report, int row, intptr_t *result)                                                     \
    method(IsSelected, VX_HANDLE report, int row, intptr_t *result)                                                    \
    method(GetMessageText, VX_HANDLE report, const char16_t **text)                                                    \
    method(SetDetailHeight, VX_HANDLE report, int firstRow, int lastRow, int height, intptr_t *result)                 \
    method(SetHTMLAction, VX_HANDLE report, const char16_t *action, const char16_t *context, intptr_t *result)         \
    method(Print, VX_HANDLE report, int showsProgress, intptr_t *result)                                               \
    method(PrintEx, VX_HANDLE report, int showsProgress, intptr_t *result)                                             \
    method(PrintCancel, VX_HANDLE report, intptr_t *result)                                                            \
    method(RowsMove, VX_HANDLE report, int first, int last, int buffer, VX_HANDLE target, int before, int              \
           targetBuffer, int mode, intptr_t *result)                                                                   \
    method(RowsDiscardByWindow, VX_HANDLE window, int first, int last, int buffer, intptr_t *result)                   \
    method(RowsDiscard, VX_HANDLE report, int first, int last, int buffer, intptr_t *result)                           \
    method(ModifiedCount, VX_HANDLE report, intptr_t *result)                                                          \
    method(ResetByWindow, VX_HANDLE window, intptr_t *result)                                                          \
    method(Reset, VX_HANDLE report, intptr_t *result)                                                                  \
    method(ReselectRow, VX_HANDLE report, int row, intptr_t *result)                                                   \
    method(ResetTrans, VX_HANDLE report, intptr_t *result)                                                             \
    method(Retrieve, VX_HANDLE report, int watched, const VX_ARG_VALUES *arguments, intptr_t *result)                  \
    method(RowCount, VX_HANDLE report, intptr_t *result)                                                               \
    /* Files */                                                                                                        \
    method(SaveAs, VX_HANDLE report, int format, const char16_t *fileName, int headings, intptr_t *result)             \
    method(SaveAsAscii, VX_HANDLE report, const char16_t *fileName, const char16_t *separator, const char16_t          \
           *quote, const char16_t *lineEnd, int keepsBreaks, intptr_t *result)                                         \
    method(SaveAsAsciiEncoded, VX_HANDLE report, const char16_t *fileName, const char16_t *separator, const            \
           char16_t *quote, const char16_t *lineEnd, int keepsBreaks, int encoding, intptr_t *result)                  \
    /* The item that a person works on */                                                                              \
    method(Scroll, VX_HANDLE report, int message, int row, intptr_t *result)                                           \
    method(SelectRow, VX_HANDLE report, int row, int select, intptr_t *result)                                         \
    method(SetBorderStyle, VX_HANDLE report, int column, int border, intptr_t *result)                                 \
    method(SetColumnByWindow, VX_HANDLE window, int column, intptr_t *result)                                          \
    method(SetColumn, VX_HANDLE report, int column, intptr_t *result)                                                  \
    method(SetFilter, VX_HANDLE report, const char16_t *expression, intptr_t *result)                                  \
    method(SetColumnFormat, VX_HANDLE report, int column, const char16_t *format, intptr_t *result)                    \
    method(SetChanges, VX_HANDLE report, const void *blob, int length, int flag, intptr_t *result)                     \
    method(SetFullState, VX_HANDLE report, const void *blob, int length, void **storage, VX_HANDLE *newReport,         \
           intptr_t *result)                                                                                           \
    method(CreateFromFullState, VX_HANDLE oldReport, VX_HANDLE window, const void *blob, int length, uint32_t          \
           styles, void *options, void *context, void *object, void **storage, VX_HANDLE *newReport, VX_HANDLE         \
           *newWindow, intptr_t *result)                                                                               \
    method(SetItem, VX_HANDLE report, int type, int row, int column, const void *value, intptr_t *result)              \
    method(SetRowByWindow, VX_HANDLE window, int row, intptr_t *result)                                                \
    method(SetRow, VX_HANDLE report, int row, intptr_t *result)                                                        \
    method(SetSQLSelect, VX_HANDLE report, const char16_t *select, intptr_t *result)                                   \
    method(SetSort, VX_HANDLE report, const char16_t *sortText, intptr_t *result)                                      \
    method(SetTabOrder, VX_HANDLE report, int column, int place, intptr_t *result)                                     \
    method(SetCurrentText, VX_HANDLE report, const char16_t *text, intptr_t *result)                                   \
    method(SetTransParams, VX_HANDLE report, const char16_t *database, const char16_t *vendor, const char16_t          \
           *databasePassword, const char16_t *loginId, const char16_t *loginPassword, const char16_t *server, const    \
           char16_t *userId, const char16_t *driverParameters, intptr_t *result)                                       \
    method(SetTrans, VX_HANDLE report, VX_HANDLE transaction, intptr_t *result)                                        \
    method(SetColumnValidation, VX_HANDLE report, int column, const char16_t *rule, intptr_t *result)                  \
    method(SetColumnValue, VX_HANDLE report, int column, const char16_t *text, int entry, intptr_t *result)            \
    method(Sort, VX_HANDLE report, intptr_t *result)                                                                   \
    method(Update, VX_HANDLE report, int leaveEdit, int keepMarks, intptr_t *result)                                   \
    method(SetRowFocusIndicator, VX_HANDLE report, int kind, int position, intptr_t *result)                           \
    /* Null, and what objects are: kind, name and column with TAB between */                                           \
    method(IsItemNull, VX_HANDLE report, int row, int column, int buffer, int original, int *isNull, intptr_t          \
           *result)                                                                                                    \
    method(SetItemNull, VX_HANDLE report, int row, int column, intptr_t *result)                                       \
    method(GetObjectInfo, VX_HANDLE report, const char16_t *name, VX_NAME *text, intptr_t *result)                     \
    method(GetColumnObjectInfo, VX_HANDLE report, int column, VX_NAME *text, intptr_t *result)                         \
    method(GetTabOrder, VX_HANDLE report, const char16_t *name, int *place, intptr_t *result)                          \
    method(SetItemDecimalText, VX_HANDLE report, int row, int column, const char16_t *text, intptr_t *result)          \
    method(PrintExDirect, VX_HANDLE report, int showsProgress, intptr_t *result)

typedef struct VX_METHODS VX_METHODS;
#define VX_METHOD(name, ...) int (*name)(VX_METHODS *methods, __VA_ARGS__);
typedef struct VX_METHOD_TABLE {
    int (*Release)(VX_METHODS *methods);
    VX_METHOD_LIST(VX_METHOD)
    void *(*Destroy)(VX_METHODS *methods, int frees); /* Release is all that programs need */
} VX_METHOD_TABLE;
#undef VX_METHOD
/* clang-format on */

struct VX_METHODS {
    const VX_METHOD_TABLE *table;
};

/* methods->table->RowCount(methods, report, &result); in the end methods->table->Release(methods). */
ORVEX_API VX_METHODS *CreateSemanticFunctions(void);

#endif
