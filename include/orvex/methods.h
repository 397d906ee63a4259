/**
 * @file
 * The functions of a report as one table, for script languages: their positions in the table never change. Other
 * programs call the functions themselves.
 *
 *     VX_METHODS *methods = CreateSemanticFunctions();
 *     intptr_t count = 0;
 *     methods->table->RowCount(methods, report, &count);
 *     methods->table->Release(methods);
 *
 * Each method takes the report, or the window that shows it. It calls the function that VX_METHOD_LIST names beside it,
 * or the one of the same name with vx or vxOp before it: RowCount calls vxOpRowCount(). Look there for the arguments.
 * ByWindow at the end of a name makes no difference.
 *
 * `result` receives what the function returns. The method itself returns 1. If there is no such report, it returns 0,
 * and `result` receives -13.
 *
 * Set `result` to 0 before the call, because some methods leave it alone:
 * - GetObjectInfo, GetColumnObjectInfo, GetTabOrder and PrintCancel if they succeed, and SetTransParams without driver
 *   parameters
 * - SetItem if there is no such type, SetItemNull for a blob column, and Scroll if there is no such message
 * - many methods if a rich text report has no window
 */
#ifndef ORVEX_METHODS_H
#define ORVEX_METHODS_H

#include "orvex/export.h"
#include "orvex/transaction.h"
#include "orvex/types.h"
#include "orvex/values.h"

/**
 * The methods as a table for macros.
 *
 * method(name, arguments)
 */
/* clang-format off */
#define VX_METHOD_LIST(method)                                                                                         \
    /* What the user is typing, and code tables */                                                                     \
    method(AcceptText, VX_HANDLE report, intptr_t *result)                                                             \
    method(ResetColumnValues, VX_HANDLE report, int column, intptr_t *result)                                          \
    /* Reports and result sets */                                                                                      \
    method(Compile, const char16_t *definition, char16_t *error, intptr_t *result) /* `result` receives the report */  \
    method(CreateFromResultSet, VX_HANDLE window, VX_HANDLE report, void *resultSet, VX_HANDLE *newReport,             \
           intptr_t *result)                                                                                           \
    method(CrosstabDialog, VX_HANDLE window, intptr_t *result) /* vxCrosstabDLG() */                                   \
    /* Attributes. Free the text that you receive with vxStgFree() (orvex/properties.h). */                            \
    method(DescribeByWindow, VX_HANDLE window, const char16_t *request, const char16_t **answer)                       \
    method(Describe, VX_HANDLE report, const char16_t *request, const char16_t **answer)                               \
    /* Searching, and result sets (orvex/result_set.h) */                                                              \
    method(Find, VX_HANDLE report, const char16_t *expression, int start, int end, intptr_t *result)                   \
    method(FindGroupChange, VX_HANDLE report, int start, int level, intptr_t *result)                                  \
    method(FindRequired, VX_HANDLE report, int buffer, int *row, int *column, VX_NAME *name, int onlyModified,         \
           intptr_t *result)                                                                                           \
    method(CreateResultSet, VX_HANDLE report, int buffer, void **resultSet, intptr_t *result)                          \
    method(SendServerResultSet, VX_HANDLE report, intptr_t value, intptr_t *result)                                    \
    /* What is under the mouse, and nested reports */                                                                  \
    method(GetBandUnderMouse, VX_HANDLE window, VX_NAME *text)                                                         \
    method(GetObjectUnderMouse, VX_HANDLE window, VX_NAME *text)                                                       \
    /* GetChild: vxOpGetChildWindow(); `window` receives its window */                                                 \
    method(GetChild, VX_HANDLE report, const char16_t *name, VX_HANDLE *child, VX_HANDLE *window)                      \
    /* The status of rows, and updates */                                                                              \
    method(GetItemStatus, VX_HANDLE report, int row, int column, int buffer, intptr_t *result)                         \
    method(GetNextModifiedRowByWindow, VX_HANDLE window, int row, int buffer, intptr_t *result)                        \
    method(GetNextModifiedRow, VX_HANDLE report, int row, int buffer, intptr_t *result)                                \
    method(GetSQLPreview, VX_HANDLE report, const char16_t **statement) /* vxSQLGetSyntax() */                         \
    method(GetUpdatePosition, VX_HANDLE report, int *row, int *buffer) /* vxUpdateSQLGetRow() and vxUpdateSQLGetQ() */ \
    /* GetChanges: `reserved` is not used */                                                                           \
    method(GetChanges, VX_HANDLE report, void **blob, int reserved, int *rows, intptr_t *result)                       \
    method(GroupCalc, VX_HANDLE report, intptr_t *result)                                                              \
    method(GetFullState, VX_HANDLE report, void **blob, int *rowCount, intptr_t *result)                               \
    /* The ID of a row stays the same while the report is sorted or filtered, until all rows are retrieved again.      \
       `result` receives the ID or the row; 0 if the row is now in another buffer, -1 if there is no such row or ID,   \
       -5 if there is no such buffer. */                                                                               \
    method(GetRowIdFromRow, VX_HANDLE report, int row, int buffer, intptr_t *result)                                   \
    method(GetRowFromRowId, VX_HANDLE report, int rowId, int buffer, intptr_t *result)                                 \
    /* Attributes. `error` receives NULL, or a text to be freed with vxStgFree(). */                                   \
    method(ModifyByWindow, VX_HANDLE window, const char16_t *text, const char16_t **error)                             \
    method(Modify, VX_HANDLE report, const char16_t *text, const char16_t **error)                                     \
    method(OleActivate, VX_HANDLE report, int row, int column, int verb, intptr_t *result) /* vxOleActivateItem() */   \
    method(ClearOriginalValues, VX_HANDLE report, intptr_t *result)                                                    \
    method(SetItemStatus, VX_HANDLE report, int row, int column, int buffer, int status, intptr_t *result)             \
    /* SetPosition: vxPosition() */                                                                                    \
    method(SetPosition, VX_HANDLE report, const char16_t *object, const char16_t *band, int flag, intptr_t *result)    \
    method(SetSQLPreview, VX_HANDLE report, const char16_t *statement, intptr_t *result) /* vxSQLSetSyntax() */        \
    /* ShareData: `result` receives -13 if there is no report `view` */                                                \
    method(ShareData, VX_HANDLE report, VX_HANDLE view, intptr_t *result)                                              \
    method(ShareDataOff, VX_HANDLE report, intptr_t *result)                                                           \
    method(DBCancel, VX_HANDLE report, intptr_t *result)                                                               \
    method(GetDBError, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                   \
    /* Rows and columns */                                                                                             \
    method(DeletedCount, VX_HANDLE report, intptr_t *result)                                                           \
    method(DeleteRow, VX_HANDLE report, int row, intptr_t *result)                                                     \
    method(Filter, VX_HANDLE report) /* vxOpFilter(), without its result */                                            \
    method(FilteredCount, VX_HANDLE report, intptr_t *result)                                                          \
    method(GetBorderStyle, VX_HANDLE report, int column, intptr_t *result) /* vxGetColumnBorder() */                   \
    method(GetClickedColumn, VX_HANDLE report, intptr_t *result)                                                       \
    method(GetClickedRow, VX_HANDLE report, intptr_t *result)                                                          \
    method(GetColumnByWindow, VX_HANDLE window, intptr_t *result)                                                      \
    method(GetColumn, VX_HANDLE report, intptr_t *result)                                                              \
    method(GetColumnName, VX_HANDLE report, const char16_t **name) /* the name of the current column */                \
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
           original, intptr_t *result) /* vxGetItemString() */                                                         \
    /* GetItemFormattedString: the text as the report shows it; only for columns of texts, otherwise `result`          \
       receives -4 */                                                                                                  \
    method(GetItemFormattedString, VX_HANDLE report, int row, int column, char16_t *text, int size, int buffer,        \
           int original, intptr_t *result)                                                                             \
    /* The current row, and the text that the user is typing */                                                        \
    method(GetRow, VX_HANDLE report, intptr_t *result)                                                                 \
    method(GetSelectedRow, VX_HANDLE report, int row, intptr_t *result)                                                \
    /* GetSQLSelect: `result` receives 0, or -1 if the rows do not come from a select */                               \
    method(GetSQLSelect, VX_HANDLE report, const char16_t **select, intptr_t *result)                                  \
    method(GetCurrentText, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                               \
    /* The report's own connection */                                                                                  \
    method(GetDBvendor, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                  \
    method(GetDBlogid, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                   \
    method(GetDBlogpass, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                 \
    method(GetDBserver, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                  \
    method(GetDBdatabase, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                \
    method(GetDBuserid, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                  \
    method(GetDBdatabasepass, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                            \
    method(GetDBparm, VX_HANDLE report, char16_t *text, int size, intptr_t *result)                                    \
    /* Rules and code tables of columns */                                                                             \
    method(GetColumnValidation, VX_HANDLE report, int column, char16_t *text, int size, intptr_t *result)              \
    method(GetColumnValue, VX_HANDLE report, int column, int entry, char16_t *text, int size, intptr_t *result)        \
    /* Importing and inserting rows */                                                                                 \
    /* ImportFile: vxOpImportFile() by the ending of the name; without a name, the user is asked. `value` is not       \
       used. */                                                                                                        \
    method(ImportFile, VX_HANDLE report, int value, const char16_t *fileName, intptr_t *result)                        \
    method(InsertRow, VX_HANDLE report, int row, intptr_t *result)                                                     \
    method(IsSelected, VX_HANDLE report, int row, intptr_t *result)                                                    \
    /* Messages, heights and web pages */                                                                              \
    method(GetMessageText, VX_HANDLE report, const char16_t **text)                                                    \
    method(SetDetailHeight, VX_HANDLE report, int firstRow, int lastRow, int height, intptr_t *result)                 \
    method(SetHTMLAction, VX_HANDLE report, const char16_t *action, const char16_t *context, intptr_t *result)         \
    /* Printing */                                                                                                     \
    method(Print, VX_HANDLE report, int showsProgress, intptr_t *result)                                               \
    method(PrintEx, VX_HANDLE report, int showsProgress, intptr_t *result)                                             \
    method(PrintCancel, VX_HANDLE report, intptr_t *result) /* vxOpPrintCancel(), without its result */                \
    /* Moving, removing and retrieving rows */                                                                         \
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
    /* SaveAs: vxOpSaveAs(); 1 for `headings` writes the names of the columns first. The encoding is UTF-16. */        \
    method(SaveAs, VX_HANDLE report, int format, const char16_t *fileName, int headings, intptr_t *result)             \
    method(SaveAsAscii, VX_HANDLE report, const char16_t *fileName, const char16_t *separator, const char16_t          \
           *quote, const char16_t *lineEnd, int keepsBreaks, intptr_t *result)                                         \
    method(SaveAsAsciiEncoded, VX_HANDLE report, const char16_t *fileName, const char16_t *separator, const            \
           char16_t *quote, const char16_t *lineEnd, int keepsBreaks, int encoding, intptr_t *result)                  \
    /* The current item */                                                                                             \
    /* Scroll: `message` is 1315 to go to `row`, 1316 next row, 1317 previous row, 1318 next page, 1319 previous       \
       page, 1324 first row, 1326 last row */                                                                          \
    method(Scroll, VX_HANDLE report, int message, int row, intptr_t *result)                                           \
    method(SelectRow, VX_HANDLE report, int row, int select, intptr_t *result)                                         \
    method(SetBorderStyle, VX_HANDLE report, int column, int border, intptr_t *result) /* vxSetColumnBorder() */       \
    method(SetColumnByWindow, VX_HANDLE window, int column, intptr_t *result)                                          \
    method(SetColumn, VX_HANDLE report, int column, intptr_t *result) /* vxSetCurrentRowCol(), in the same row */      \
    method(SetFilter, VX_HANDLE report, const char16_t *expression, intptr_t *result)                                  \
    method(SetColumnFormat, VX_HANDLE report, int column, const char16_t *format, intptr_t *result)                    \
    /* SetChanges: `flag` is not used */                                                                               \
    method(SetChanges, VX_HANDLE report, const void *blob, int length, int flag, intptr_t *result)                     \
    /* vxSetFullState(). `storage` receives a VX_STORAGE (orvex/storage.h), which you have to release. */              \
    method(SetFullState, VX_HANDLE report, const void *blob, int length, void **storage, VX_HANDLE *newReport,         \
           intptr_t *result)                                                                                           \
    /* CreateFromFullState: like SetFullState, but the new report is also shown in place of the old one, or of         \
       `window`, and has its rows. If `newWindow` receives 0, it has neither: call vxLoadDataStorage(). `object` is    \
       not used; `options` replaces `context`. */                                                                      \
    method(CreateFromFullState, VX_HANDLE oldReport, VX_HANDLE window, const void *blob, int length, uint32_t          \
           styles, void *options, void *context, void *object, void **storage, VX_HANDLE *newReport, VX_HANDLE         \
           *newWindow, intptr_t *result)                                                                               \
    /* SetItem: vxSetItemString() and so on. `type` is one of vxGetItemType(), and says what `value` points to. */     \
    method(SetItem, VX_HANDLE report, int type, int row, int column, const void *value, intptr_t *result)              \
    method(SetRowByWindow, VX_HANDLE window, int row, intptr_t *result)                                                \
    method(SetRow, VX_HANDLE report, int row, intptr_t *result) /* vxSetCurrentRowCol(), in the same column */         \
    method(SetSQLSelect, VX_HANDLE report, const char16_t *select, intptr_t *result)                                   \
    method(SetSort, VX_HANDLE report, const char16_t *sortText, intptr_t *result)                                      \
    method(SetTabOrder, VX_HANDLE report, int column, int place, intptr_t *result) /* vxSetColumnTabSequence() */      \
    method(SetCurrentText, VX_HANDLE report, const char16_t *text, intptr_t *result)                                   \
    method(SetTransParams, VX_HANDLE report, const char16_t *database, const char16_t *vendor, const char16_t          \
           *databasePassword, const char16_t *loginId, const char16_t *loginPassword, const char16_t *server, const    \
           char16_t *userId, const char16_t *driverParameters, intptr_t *result) /* vxSetDBvendor() and so on */       \
    method(SetTrans, VX_HANDLE report, VX_HANDLE transaction, intptr_t *result)                                        \
    method(SetColumnValidation, VX_HANDLE report, int column, const char16_t *rule, intptr_t *result)                  \
    method(SetColumnValue, VX_HANDLE report, int column, const char16_t *text, int entry, intptr_t *result)            \
    method(Sort, VX_HANDLE report, intptr_t *result)                                                                   \
    method(Update, VX_HANDLE report, int leaveEdit, int keepMarks, intptr_t *result)                                   \
    method(SetRowFocusIndicator, VX_HANDLE report, int kind, int position, intptr_t *result)                           \
    /* IsItemNull: `isNull` receives 1 if an item has no value, otherwise 0. SetItemNull removes the value, but not    \
       that of a blob column. */                                                                                       \
    method(IsItemNull, VX_HANDLE report, int row, int column, int buffer, int original, int *isNull, intptr_t          \
           *result)                                                                                                    \
    method(SetItemNull, VX_HANDLE report, int row, int column, intptr_t *result)                                       \
    /* What an object is: its kind (a VX_KIND, orvex/info.h), its name, and the column that it shows, with tabs        \
       between them. Write its name in small letters. `result` only receives a failure. */                             \
    method(GetObjectInfo, VX_HANDLE report, const char16_t *name, VX_NAME *text, intptr_t *result)                     \
    method(GetColumnObjectInfo, VX_HANDLE report, int column, VX_NAME *text, intptr_t *result)                         \
    /* GetTabOrder: `place` receives the position of a column object in the tab order; 0 if the Tab key skips it */    \
    method(GetTabOrder, VX_HANDLE report, const char16_t *name, int *place, intptr_t *result)                          \
    /* SetItemDecimalText: stores a number that is given as a text, such as u"12.50" */                                \
    method(SetItemDecimalText, VX_HANDLE report, int row, int column, const char16_t *text, intptr_t *result)          \
    /* PrintExDirect: like PrintEx, also for a rich text report without a window */                                    \
    method(PrintExDirect, VX_HANDLE report, int showsProgress, intptr_t *result)

/** The methods. They begin with a pointer to their table: methods->table->RowCount(methods, ...). */
typedef struct VX_METHODS VX_METHODS;
#define VX_METHOD(name, ...) int (*name)(VX_METHODS *methods, __VA_ARGS__);
/** The functions of VX_METHOD_LIST. */
typedef struct VX_METHOD_TABLE {
    int (*Release)(VX_METHODS *methods); /**< to be called at the end; returns 1 */
    VX_METHOD_LIST(VX_METHOD)
    void *(*Destroy)(VX_METHODS *methods, int frees); /**< not needed; returns `methods` */
} VX_METHOD_TABLE;
#undef VX_METHOD
/* clang-format on */

struct VX_METHODS {
    const VX_METHOD_TABLE *table;
};

/** Returns the methods. At the end, call methods->table->Release(methods). */
ORVEX_API VX_METHODS *CreateSemanticFunctions(void);

#endif
