/**
 * @file
 * Many functions of the library as one table, for script languages: their positions in the table never change. Other
 * programs call the functions themselves, and only need the services for which there is no function, such as
 * IsUpdatable and TextToDecimal.
 *
 *     VX_SERVICES *services = CreateExternalFunctions();
 *     VX_DECIMAL decimal;
 *     services->table->TextToDecimal(services, u"1.25", &decimal, NULL);
 *     services->table->Release(services);
 *
 * Most services call the function that VX_SERVICE_LIST names beside them, or the one of the same name with vx before
 * it: SetRC calls vxSetRC(). Look there for the arguments. The last argument receives what the function returns.
 *
 * A service returns 1, or 0 if it was refused, for example because there is no such report. 1 does not mean that the
 * function has succeeded: if a file is not a report, LoadFile returns 1, and `report` receives 0.
 *
 * If a service takes a window and a report, one of them is enough, and the other may be 0.
 */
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

/** Where the mouse is; see GetPointerEventRecord in VX_SERVICE_LIST. */
typedef struct VX_POINTER_PLACE {
    int32_t x, y, row; /**< the position in the window, in pixels, and the row; 0 if there is none */
    VX_NAME object;    /**< the name of the object that shows an item there; empty if there is none */
} VX_POINTER_PLACE;

/** The parameters of vxCreateWindowEx() (orvex/control.h) for a report; see GetControlCreateInfo in VX_SERVICE_LIST. */
typedef struct VX_CONTROL_INFO {
    const char16_t *className;
    uint32_t style, extendedStyle;
    VX_HANDLE report;
    uintptr_t reserved[2];
} VX_CONTROL_INFO;

/** A rectangle in pixels. `right` and `bottom` are the first ones outside it. */
typedef struct VX_RECTANGLE {
    int32_t left, top, right, bottom;
} VX_RECTANGLE;

/**
 * The services as a table for macros.
 *
 * service(name, arguments)
 */
/* clang-format off */
#define VX_SERVICE_LIST(service)                                                                                       \
    /* Reports and their windows */                                                                                    \
    service(CreateControlEx, uint32_t extendedStyle, const char16_t *className, const char16_t *name, uint32_t style,  \
            int x, int y, int width, int height, VX_HANDLE parent, int id, void *module, VX_HANDLE report,             \
            VX_HANDLE *window) /* vxCreateWindowEx() */                                                                \
    /* CreateControl: vxCreateWindow() */                                                                              \
    service(CreateControl, const char16_t *className, const char16_t *name, uint32_t style, int x, int y, int width,   \
            int height, VX_HANDLE parent, int id, void *module, VX_HANDLE report, VX_HANDLE *window)                   \
    service(CreateObjectStorage, VX_HANDLE report, VX_PATH_ERROR_FUNCTION onError, void *context,                      \
            VX_OBJECT_STORAGE **object)                                                                                \
    /* LoadDataFromFile: vxLoadData(); returns 1 even if that fails */                                                 \
    service(LoadDataFromFile, VX_HANDLE report, const char16_t *fileName)                                              \
    service(SetNotifyFunc, VX_HANDLE report, VX_NOTIFY_FUNC function) /* DS_SetNotifyFunc() */                         \
    service(LoadLibraryEntry, const char16_t *const *libraries, int count, const char16_t *entry, void *context,       \
            VX_HANDLE *report) /* vxLoadLibrary() */                                                                   \
    service(LoadFile, const char16_t *fileName, void *context, VX_HANDLE *report)                                      \
    service(Compile, const char16_t *definition, char16_t *error, void *context, void *reserved, VX_HANDLE *report)    \
    /* IsInstanceAlive: `result` receives 1 if the report exists, and `window` shows it or it has none; otherwise 0 */ \
    service(IsInstanceAlive, VX_HANDLE report, VX_HANDLE window, intptr_t *result)                                     \
    service(SetRC, VX_HANDLE window, VX_HANDLE report, int answer)                                                     \
    service(DestroyInstance, VX_HANDLE report) /* vxFree() */                                                          \
    service(SetEventFlags, VX_HANDLE window, VX_HANDLE report, uint32_t mask1, uint32_t mask2)                         \
    service(SetLibraryList, VX_HANDLE report, const char16_t *const *folders, int count) /* vxSetLibrary() */          \
    service(FreeInstance, VX_HANDLE report) /* vxFree() */                                                             \
    service(SaveLibraryEntry, VX_HANDLE report, const char16_t *library, const char16_t *entry) /* vxSaveLibrary() */  \
    /* Free a text or block that a service has returned. The first two need a report or window that still exists; the  \
       others do not, and `pool` may be NULL. */                                                                       \
    service(FreeInstanceMemory, VX_HANDLE report, const void *block)                                                   \
    service(FreeWindowMemory, VX_HANDLE window, const void *block)                                                     \
    service(FreePoolMemory, void *pool, const void *block)                                                             \
    /* Definitions, and functions for design tools */                                                                  \
    service(SyntaxFromDesc, const VX_COLUMN_DESCRIPTION *columns, const char16_t *source,                              \
            const VX_ARGUMENT_LIST *arguments, const char16_t *description, char16_t *error, const char16_t **syntax)  \
    /* SyntaxFromSQLForTrans: like SyntaxFromSQL, but `error` receives a text that you have to free */                 \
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
    /* The document that the user is editing within the report (orvex/documents.h) */                                  \
    service(GetActiveOleItem, VX_HANDLE window, void **item) /* `item` always receives NULL */                         \
    service(OleIPActivate, VX_HANDLE window, int activate)                                                             \
    service(OleDeactivate, VX_HANDLE window, void *object, int flag, intptr_t *result)                                 \
    service(OleIPResize, VX_HANDLE window)                                                                             \
    /* GetPointerEventRecord: where the mouse is */                                                                    \
    service(GetPointerEventRecord, VX_HANDLE window, VX_HANDLE report, VX_POINTER_PLACE *place)                        \
    /* Columns, items, and how long their texts are. If there is no such report, `result` receives -5. */              \
    service(GetColumnNumber, VX_HANDLE report, const char16_t *name, intptr_t *result)                                 \
    service(GetDBErrorLength, VX_HANDLE report, intptr_t *result)                                                      \
    service(GetColumnFormatLength, VX_HANDLE report, int column, intptr_t *result)                                     \
    service(GetColumnType, VX_HANDLE report, int column, intptr_t *result)                                             \
    service(GetItemLength, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *result)          \
    /* GetItemLengthByWindow: vxGetItemLength() */                                                                     \
    service(GetItemLengthByWindow, VX_HANDLE window, int row, int column, int buffer, int original, intptr_t *result)  \
    /* An item as a text. `text` receives the address of the text, which you have to free, or a code of                \
       vxGetItemString(), which is below 0. */                                                                         \
    /* GetItemText: returns this code, too, or 0 */                                                                    \
    service(GetItemText, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *text)              \
    service(GetItemTextByWindow, VX_HANDLE window, int row, int column, int buffer, int original, intptr_t *text)      \
    service(GetItemTextComputed, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *text)      \
    /* GetItemFormattedText: as the report shows it; only for columns of texts, otherwise `text` receives -4 */        \
    service(GetItemFormattedText, VX_HANDLE report, int row, int column, int buffer, int original, intptr_t *text)     \
    /* The lengths of other texts */                                                                                   \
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
    service(InitInstance, VX_HANDLE report) /* vxInstanceInit() */                                                     \
    /* Send a message to the window of a report, and return the result of the message. If `window` is within that      \
       window, such as the field in which the user types, it receives the message itself. */                           \
    service(SendToControl, VX_HANDLE window, VX_HANDLE report, unsigned message, uintptr_t word, intptr_t value)       \
    service(SendToControl2, VX_HANDLE window, VX_HANDLE report, unsigned message, uintptr_t word, intptr_t value)      \
    service(SetVureDirudWindowBehavior, int behavior, int *before) /* vxSetVureDirudHWndBehavior() */                  \
    /* What is in a library (vxSaveLibrary() in orvex/storage.h). The list has the names, with a tab between them.     \
       The directory has a line for each entry: the name, the date and time of the last change (12/31/2003 23:59:59),  \
       and the comment, which is the attribute user.xdg.comment of the file. If the name of the folder ends with       \
       .krl, only definitions are included. Ask for the length first; `size` must be greater by 1. */                  \
    service(GetLibraryEntryListLength, const char16_t *library, int *length)                                           \
    service(GetLibraryEntryList, const char16_t *library, char16_t *text, int size)                                    \
    service(GetLibraryDirectoryLength, const char16_t *library, int *length)                                           \
    service(GetLibraryDirectory, const char16_t *library, char16_t *text, int size)                                    \
    service(GetEditControl, VX_HANDLE report, VX_HANDLE *window)                                                       \
    /* GetControlCreateInfo: adds to `info` what the report needs. Before the call, set the styles that you want, and  \
       `report`. */                                                                                                    \
    service(GetControlCreateInfo, VX_HANDLE report, VX_CONTROL_INFO *info)                                             \
    /* LoadDataStorage: vxLoadDataStorage() for the storage of vxSetFullState(); returns 1 even if that fails */       \
    service(LoadDataStorage, VX_HANDLE report, VX_STORAGE *storage, int unused)                                        \
    /* GetPresentationCode: 1 form, 2 grid, 4 graph, 6 label, 7 rows beside each other, 8 crosstab, 9 composite, 0     \
       others */                                                                                                       \
    service(GetPresentationCode, VX_HANDLE report, intptr_t *result)                                                   \
    service(GetChildKind, VX_HANDLE report, intptr_t *result) /* 1 drop-down list, 2 nested report, 0 neither */       \
    /* SetObjectsRightToLeft: for all objects of a kind, which is a VX_KIND (orvex/info.h) */                          \
    service(SetObjectsRightToLeft, VX_HANDLE report, int kind, int unused)                                             \
    service(GetStyle, VX_HANDLE report, uint32_t *style, int unused) /* of its window (orvex/control.h) */             \
    /* SetStyle: does not update scroll bars and panes of a window. StyleChange does. */                               \
    service(SetStyle, VX_HANDLE report, uint32_t style, int unused)                                                    \
    /* GraphObjectHasGraph: `hasGraph` receives 1 if the chart of this object has been made; `result` receives 0, or   \
       -5 if there is no such object */                                                                                \
    service(GraphObjectHasGraph, VX_HANDLE report, const char16_t *name, int *hasGraph, intptr_t *result)              \
    service(IsUpdatable, VX_HANDLE report, intptr_t *result) /* 1 if it can save rows, otherwise 0 */                  \
    /* TextToDecimal: `isExact` receives 1 if the decimal is exactly what the text says, otherwise 0. If the text is   \
       not a number, or needs more than 31 digits, `decimal` stays as it was. */                                       \
    service(TextToDecimal, const char16_t *text, VX_DECIMAL *decimal, int *isExact)                                    \
    service(DecimalToText, const VX_DECIMAL *decimal, char16_t *text, int *isDone) /* needs room for 40 characters */  \
    /* GetDataSourceKind: 1 none, 2 a select, 3 a procedure, 4 rows of the program */                                  \
    service(GetDataSourceKind, VX_HANDLE report, intptr_t *result)                                                     \
    /* PaintToDC: paints the report on a device (orvex/paint.h), as large as `area`, which should begin at 0, 0: the   \
       report is painted from there on, and only what is within `area` can be seen. VX_EVENT_GRAPH_CREATED is not      \
       sent. */                                                                                                        \
    service(PaintToDC, VX_HANDLE report, VX_HANDLE device, const VX_RECTANGLE *area)                                   \
    service(SetWebRenderCallback, VX_HANDLE report, VX_WEB_RENDER_FUNC function)                                       \
    service(ExpressionDialog, VX_HANDLE report, VX_HANDLE owner, const char16_t *title, int mayBeEmpty,                \
            const char16_t **text, intptr_t *result) /* vxExprDialog(), even if the report shows no messages */        \
    /* The rows of a report as a block of bytes, with their unsaved changes, and the opposite. `result` receives 0, or \
       a code of vxSaveData() or vxLoadData() (orvex/storage.h); also -1 if the bytes are not such a block. */         \
    service(GetDataBlob, VX_HANDLE report, void **bytes, int *length, intptr_t *result)                                \
    service(SetDataBlob, VX_HANDLE report, const void *bytes, int length, intptr_t *result)                            \
    /* GenerateScriptFile: vxGenJSFile(). `parts` is a sum: 1 common, 2 datetime, 4 number, 8 string; and so is        \
       `clients`: 1 events, 2 scripts. `result` receives 0, -1 without a name, -2 if the file cannot be written, or    \
       -3 after another failure. */                                                                                    \
    service(GenerateScriptFile, const char16_t *fileName, int parts, int clients, intptr_t *result)                    \
    service(SetGraphSampleData, VX_HANDLE report, int isShown) /* 1 to show charts with examples instead of rows */

/** The services. They begin with a pointer to their table: services->table->Compile(services, ...). */
typedef struct VX_SERVICES VX_SERVICES;
#define VX_SERVICE(name, ...) intptr_t (*name)(VX_SERVICES *services, __VA_ARGS__);
/** The functions of VX_SERVICE_LIST. */
typedef struct VX_SERVICE_TABLE {
    int (*Release)(VX_SERVICES *services);              /**< to be called at the end; returns 1 */
    void *(*Destroy)(VX_SERVICES *services, int frees); /**< not needed; returns `services` */
    VX_SERVICE_LIST(VX_SERVICE)
    intptr_t (*SharedLibraryHook)(VX_SERVICES *services); /**< does nothing, and returns 1 */
} VX_SERVICE_TABLE;
#undef VX_SERVICE
/* clang-format on */

struct VX_SERVICES {
    const VX_SERVICE_TABLE *table;
};

/** Returns the services. At the end, call services->table->Release(services). */
ORVEX_API VX_SERVICES *CreateExternalFunctions(void);

#endif
