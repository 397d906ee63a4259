/* The services of the engine as one table, for script languages: their places in it never change.
 *
 * Each takes the table's owner first. Most call the function that their comment or name tells, with its arguments; its answer
 * goes to the last one. A service returns 1, and 0 when it refused, for instance without a report. Where a window and a report
 * are asked for, one of them is enough. Texts are given back with FreeInstanceMemory. */
#ifndef ORVEX_SERVICES_H
#define ORVEX_SERVICES_H

#include "orvex/automation.h"
#include "orvex/events.h"
#include "orvex/export.h"
#include "orvex/info.h"
#include "orvex/storage.h"
#include "orvex/syntax.h"
#include "orvex/types.h"
#include "orvex/values.h"
#include "orvex/web.h"

/* Where the mouse is: in pixels of the report's window, the row, 0 for none, and the object as events name it. */
typedef struct VX_POINTER_PLACE {
    int32_t x, y, row;
    VX_NAME object;
} VX_POINTER_PLACE;

/* What a program needs to create the window of a report itself. */
typedef struct VX_CONTROL_INFO {
    const char16_t *className;
    uint32_t style, extendedStyle;
    VX_HANDLE report;
    uintptr_t reserved[2];
} VX_CONTROL_INFO;

typedef struct VX_RECTANGLE {
    int32_t left, top, right, bottom;
} VX_RECTANGLE;

/* clang-format off */
#define VX_SERVICE_LIST(service)                                                                                       \
    /* Reports and their windows */                                                                                    \
    service(CreateControlEx, uint32_t extendedStyle, const char16_t *className, const char16_t *name, uint32_t style,  \
            int x, int y, int width, int height, VX_HANDLE parent, int id, void *module, VX_HANDLE report,             \
            VX_HANDLE *window)                                                                                         \
    service(CreateControl, const char16_t *className, const char16_t *name, uint32_t style, int x, int y, int width,   \
            int height, VX_HANDLE parent, int id, void *module, VX_HANDLE report, VX_HANDLE *window)                   \
    service(CreateObjectStorage, VX_HANDLE report, VX_PATH_ERROR_FUNCTION onError, void *context,                      \
            VX_OBJECT_STORAGE **object)                                                                                \
    service(LoadDataFromFile, VX_HANDLE report, const char16_t *fileName)                                              \
    service(SetNotifyFunc, VX_HANDLE report, VX_NOTIFY_FUNC function)                                                  \
    service(LoadLibraryEntry, const char16_t *const *libraries, int count, const char16_t *entry, void *context,       \
            VX_HANDLE *report)                                                                                         \
    service(LoadFile, const char16_t *fileName, void *context, VX_HANDLE *report)                                      \
    service(Compile, const char16_t *definition, char16_t *error, void *context, void *reserved, VX_HANDLE *report)    \
    service(IsInstanceAlive, VX_HANDLE report, VX_HANDLE window, intptr_t *result)                                     \
    service(SetRC, VX_HANDLE window, VX_HANDLE report, int answer)                                                     \
    service(DestroyInstance, VX_HANDLE report)                                                                         \
    service(SetEventFlags, VX_HANDLE window, VX_HANDLE report, uint32_t mask1, uint32_t mask2)                         \
    service(SetLibraryList, VX_HANDLE report, const char16_t *const *folders, int count)                               \
    service(FreeInstance, VX_HANDLE report)                                                                            \
    service(SaveLibraryEntry, VX_HANDLE report, const char16_t *library, const char16_t *entry)                        \
    /* Texts and blocks that the engine gave. A pool is not read. */                                                   \
    service(FreeInstanceMemory, VX_HANDLE report, const void *block)                                                   \
    service(FreeWindowMemory, VX_HANDLE window, const void *block)                                                     \
    service(FreePoolMemory, void *pool, const void *block)                                                             \
    /* Definitions that the engine writes. The first one from a select gives its error as a text, too. */              \
    service(SyntaxFromDesc, const VX_COLUMN_DESCRIPTION *columns, const char16_t *source,                              \
            const VX_ARGUMENT_LIST *arguments, const char16_t *description, char16_t *error, const char16_t **syntax)  \
    service(SyntaxFromSQLForTrans, VX_HANDLE transaction, const char16_t *select, const char16_t *description,         \
            const VX_ARGUMENT_LIST *arguments, const char16_t **error, const char16_t **syntax)                        \
    service(SyntaxFromSQL, VX_HANDLE transaction, const char16_t *select, const VX_ARGUMENT_LIST *arguments,           \
            const char16_t *description, char16_t *error, const char16_t **syntax)                                     \
    service(StyleChange, VX_HANDLE window, uint32_t style)                                                             \
    service(InfoResourceNames, const char16_t *library, const char16_t *entry, const VX_INFO_TEXTS **names)            \
    service(DragObjectCreate, VX_HANDLE window, int x, int y, const char16_t **object, int *row)                       \
    service(DragObjectDestroy, VX_HANDLE window, const char16_t *object)                                               \
    service(DefaultArgs, const char16_t *select, VX_HANDLE transaction, const VX_INFO_ARGS *arguments, int *unused,    \
            const char16_t **statement)                                                                                \
    service(FreePoolMemoryIfSet, void *pool, const void *block)                                                        \
    /* Documents inside the window: none is ever active. */                                                            \
    service(GetActiveOleItem, VX_HANDLE window, void **item)                                                           \
    service(OleIPActivate, VX_HANDLE window, int activate)                                                             \
    service(OleDeactivate, VX_HANDLE window, void *object, int flag, intptr_t *result)                                 \
    service(OleIPResize, VX_HANDLE window)                                                                             \
    service(GetPointerEventRecord, VX_HANDLE window, VX_HANDLE report, VX_POINTER_PLACE *place)                        \
    /* Columns, items, and how long their texts are. Without a report these are -5. */                                 \
    service(GetColumnNumber, VX_HANDLE report, const char16_t *name, intptr_t *result)                                 \
    service(GetDBErrorLength, VX_HANDLE report, intptr_t *result)                                                      \
    service(GetColumnFormatLength, VX_HANDLE report, int column, intptr_t *result)                                     \
    service(GetColumnType, VX_HANDLE report, int column, intptr_t *result)                                             \
    service(GetItemLength, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *result)          \
    service(GetItemLengthByWindow, VX_HANDLE window, int row, int column, int buffer, int original, intptr_t *result)  \
    /* An item as a text: its address, or a code below 0. The first one returns the code, too; the last one takes only \
       columns of texts, and gives them in the format that shows them. */                                              \
    service(GetItemText, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *text)              \
    service(GetItemTextByWindow, VX_HANDLE window, int row, int column, int buffer, int original, intptr_t *text)      \
    service(GetItemTextComputed, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *text)      \
    service(GetItemFormattedText, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *text)     \
    service(GetCurrentTextLength, VX_HANDLE report, intptr_t *result)                                                  \
    service(GetDBvendorLength, VX_HANDLE report, intptr_t *result)                                                     \
    service(GetDBlogidLength, VX_HANDLE report, intptr_t *result)                                                      \
    service(GetDBlogpassLength, VX_HANDLE report, intptr_t *result)                                                    \
    service(GetDBserverLength, VX_HANDLE report, intptr_t *result)                                                     \
    service(GetDBdatabaseLength, VX_HANDLE report, intptr_t *result)                                                   \
    service(GetDBuseridLength, VX_HANDLE report, intptr_t *result)                                                     \
    service(GetDBdatabasepassLength, VX_HANDLE report, intptr_t *result)                                               \
    service(GetDBparmLength, VX_HANDLE report, intptr_t *result)                                                       \
    service(GetColumnValidationLength, VX_HANDLE report, int column, intptr_t *result)                                 \
    service(GetColumnValueLength, VX_HANDLE report, int column, int entry, intptr_t *result)                           \
    service(InitInstance, VX_HANDLE report)                                                                            \
    /* These return the answer to the message. A window within the report's gets it itself. */                         \
    service(SendToControl, VX_HANDLE window, VX_HANDLE report, unsigned message, uintptr_t word, intptr_t value)       \
    service(SendToControl2, VX_HANDLE window, VX_HANDLE report, unsigned message, uintptr_t word, intptr_t value)      \
    service(SetVureDirudWindowBehavior, int behavior, int *before)                                                     \
    /* What is in a library, which is a folder (orvex/storage.h): the names with tabs between; and a line for each     \
       entry, with its name, date and time of the last change (12/31/2003 23:59:59) and comment, the attribute         \
       user.xdg.comment of its file. Of a folder NAME.krl only definitions. Ask for the length first; the buffer needs \
       one more. */                                                                                                    \
    service(GetLibraryEntryListLength, const char16_t *library, int *length)                                           \
    service(GetLibraryEntryList, const char16_t *library, char16_t *text, int size)                                    \
    service(GetLibraryDirectoryLength, const char16_t *library, int *length)                                           \
    service(GetLibraryDirectory, const char16_t *library, char16_t *text, int size)                                    \
    service(GetEditControl, VX_HANDLE report, VX_HANDLE *window)                                                       \
    /* The styles that the caller wants are in the record; those that the report needs are added. */                   \
    service(GetControlCreateInfo, VX_HANDLE report, VX_CONTROL_INFO *info)                                             \
    service(LoadDataStorage, VX_HANDLE report, VX_STORAGE *storage, int unused)                                        \
    /* 1 form, 2 grid, 4 graph, 6 label, 7 rows beside each other, 8 crosstab, 9 composite, 0 others */                \
    service(GetPresentationCode, VX_HANDLE report, intptr_t *result)                                                   \
    service(GetChildKind, VX_HANDLE report, intptr_t *result) /* 1 the list of a column, 2 a nested report, else 0 */  \
    service(SetObjectsRightToLeft, VX_HANDLE report, int kind, int unused) /* kinds as in orvex/info.h */              \
    service(GetStyle, VX_HANDLE report, uint32_t *style, int unused)       /* of its window; see orvex/control.h */    \
    service(SetStyle, VX_HANDLE report, uint32_t style, int unused)                                                    \
    service(GraphObjectHasGraph, VX_HANDLE report, const char16_t *name, int *hasGraph, intptr_t *result)              \
    service(IsUpdatable, VX_HANDLE report, intptr_t *result) /* whether it can send changes to the database */         \
    /* Decimals: `isExact` is 1 when the decimal is all that the text says. The buffer needs 40 characters. */         \
    service(TextToDecimal, const char16_t *text, VX_DECIMAL *decimal, int *isExact)                                    \
    service(DecimalToText, const VX_DECIMAL *decimal, char16_t *text, int *isDone)                                     \
    /* 1 none, 2 a select, 3 a procedure, 4 rows of the program */                                                     \
    service(GetDataSourceKind, VX_HANDLE report, intptr_t *result)                                                     \
    /* The report as large as this, painted there, without telling the program of its charts */                        \
    service(PaintToDC, VX_HANDLE report, VX_HANDLE device, const VX_RECTANGLE *area)                                   \
    service(SetWebRenderCallback, VX_HANDLE report, VX_WEB_RENDER_FUNC function)                                       \
    /* As vxExprDialog, also for a report that shows no messages */                                                    \
    service(ExpressionDialog, VX_HANDLE report, VX_HANDLE owner, const char16_t *title, int mayBeEmpty,                \
            const char16_t **text, intptr_t *result)                                                                   \
    /* The rows alone, with what waits for an update. The block goes back with FreeInstanceMemory. */                  \
    service(GetDataBlob, VX_HANDLE report, void **bytes, int *length, intptr_t *result)                                \
    service(SetDataBlob, VX_HANDLE report, const void *bytes, int length, intptr_t *result)                            \
    /* As vxGenJSFile: 1 common, 2 datetime, 4 number, 8 string; and 1 events, 2 scripts */                            \
    service(GenerateScriptFile, const char16_t *fileName, int parts, int clients, intptr_t *result)                    \
    service(SetGraphSampleData, VX_HANDLE report, int isShown) /* charts show examples in place of rows */

typedef struct VX_SERVICES VX_SERVICES;
#define VX_SERVICE(name, ...) intptr_t (*name)(VX_SERVICES *services, __VA_ARGS__);
typedef struct VX_SERVICE_TABLE {
    int (*Release)(VX_SERVICES *services);
    void *(*Destroy)(VX_SERVICES *services, int frees); /* Release is all that programs need */
    VX_SERVICE_LIST(VX_SERVICE)
    intptr_t (*SharedLibraryHook)(VX_SERVICES *services); /* does nothing */
} VX_SERVICE_TABLE;
#undef VX_SERVICE
/* clang-format on */

struct VX_SERVICES {
    const VX_SERVICE_TABLE *table;
};

/* services->table->TextToDecimal(services, u"1.25", &decimal, NULL); in the end services->table->Release(services). */
ORVEX_API VX_SERVICES *CreateExternalFunctions(void);

#endif
