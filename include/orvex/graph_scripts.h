/**
 * @file
 * Charts for script languages: a function for each method of a chart.
 *
 * A script calls chart.AddSeries("Fruit"), for example. The interpreter of the language then fills in a VX_SCRIPT_CALL,
 * and calls the function of this method:
 *
 *     VX_SCRIPT_VALUE values[] = {{.value = {.kind = VX_CALL_TEXT, .text = u"Fruit"}}};
 *     VX_SCRIPT_CALL call = {.object = chart, .values = values};
 *     fngrAddSeries(&call, 1); // call.result is now the position of the series
 *
 * VX_GRAPH_SCRIPT_LIST has the methods and their values. They do their work with the functions of orvex/graph.h, which
 * explain series, categories and items. If a method has changed the chart, its window is painted at once.
 *
 * ## Charts of reports
 *
 * The object may also be a report or its window. The first value is then the name of a graph object, which must have
 * been shown, and the other values follow. Charts in nested reports are not found. Methods that change data fail for
 * charts of reports.
 *
 * ## Results
 *
 * Each function returns 1, and `result` is the result for the script. It is null if a value is missing, null, or of the
 * wrong kind. If there is no such chart, it is -1, an empty text, or 0 for the element under the mouse.
 *
 * fngrGetData also returns 0 for an item that does not exist or has no value.
 */
#ifndef ORVEX_GRAPH_SCRIPTS_H
#define ORVEX_GRAPH_SCRIPTS_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/types.h"

/**
 * What a value of a script is. Only some methods need to know it, and VX_GRAPH_SCRIPT_LIST says so there. For all
 * others, 0 will do.
 */
typedef enum VX_SCRIPT_TYPE {
    VX_SCRIPT_ANY = 0,
    VX_SCRIPT_NUMBER = 4,
    VX_SCRIPT_TEXT = 6,
    VX_SCRIPT_BOOLEAN = 7, /**< 1 or 0: whether a series is an overlay */
    VX_SCRIPT_DATE = 12,
    VX_SCRIPT_TIME = 13,
    VX_SCRIPT_DATETIME = 14,
    VX_SCRIPT_FILL = 0x4019,       /**< as in BGR_SetSeriesFill() (orvex/graph.h) */
    VX_SCRIPT_COLOR_TYPE = 0x401F, /**< 0 foreground, 1 background, 2 shade, others: line */
    VX_SCRIPT_SYMBOL = 0x4029,     /**< as in BGR_SetSeriesBitmapEnum() */
    VX_SCRIPT_LINE = 0x403C,       /**< as in BGR_SetSeriesLineTypeEx() */
    VX_SCRIPT_FILE_TYPE = 0x4056   /**< 1 text with tabs, 2 CSV, 7 dBASE II, 8 dBASE III, 15 XML. Only to save:
                                        0 Excel 2, 3 SYLK, 4 WKS, 5 WK1, 6 DIF, 9 SQL, 10 to the clipboard, 14 Excel 5,
                                        18 Excel 8, 17 PDF for a chart of a report */
} VX_SCRIPT_TYPE;

/** A value of a script. If it is a variable, a method can store its answer there: `isSet` is then 1. */
typedef struct VX_SCRIPT_VALUE {
    int type; /**< a VX_SCRIPT_TYPE */
    VX_CALL_VALUE value;
    int isSet;
} VX_SCRIPT_VALUE;

/** The call of a method. Your program sets all members but the last two. */
typedef struct VX_SCRIPT_CALL {
    VX_HANDLE object; /**< a chart, the window of a chart, a report or its window */
    VX_SCRIPT_VALUE *values;
    int valueComesFirst; /**< 1 if scripts of this language name the value of an item first, and then its category */
    int refusesFiles;    /**< If 1, fngrSaveAs() and fngrImportFile() do nothing, set `error`, and return 0. */
    VX_CALL_VALUE result;
    int error; /**< 20569 if files are refused */
} VX_SCRIPT_CALL;

/* clang-format off */
/**
 * The methods as a table for macros. Each one is a function: int fngrAddSeries(VX_SCRIPT_CALL *call, int valueCount).
 *
 * The comment behind a name lists the values of the method; those in brackets may be missing. A series is given by its
 * position, or by its name where it says so. Positions are counted from 1.
 */
#define VX_GRAPH_SCRIPT_LIST(function)                                                                                 \
    /* Categories and series. The result is the position or the number, below 0 if there is none; of Delete it is      \
       1 or -1. Add, Insert and Delete fail for charts of reports. */                                                  \
    function(fngrAddCategory)        /* value */                                                                       \
    function(fngrInsertCategory)     /* value, position */                                                             \
    function(fngrDeleteCategory)     /* value */                                                                       \
    function(fngrFindCategory)       /* value */                                                                       \
    function(fngrCategoryCount)                                                                                        \
    function(fngrCategoryName)       /* position; the result is the name */                                            \
    function(fngrAddSeries)          /* name */                                                                        \
    function(fngrInsertSeries)       /* name, position */                                                              \
    function(fngrDeleteSeries)       /* name */                                                                        \
    function(fngrFindSeries)         /* name */                                                                        \
    function(fngrSeriesCount)                                                                                          \
    function(fngrSeriesName)         /* position; the result is the name */                                            \
    /* Data. Add, Insert, Modify, Delete and Reset fail for charts of reports. */                                      \
    function(fngrAddData)            /* series, [category,] value; the result is the position, or -1 */                \
    function(fngrInsertData)         /* series, position, [category,] value; the result is the position, or -1 */      \
    function(fngrModifyData)         /* series, item, [category,] value; 1 or -1 */                                    \
    function(fngrDeleteData)         /* series, item; 1 or -1 */                                                       \
    function(fngrDataCount)          /* name of the series; the result is the number of items, or -1 */                \
    function(fngrGetData)            /* series, item [, part: 0 category, 1 value, 2 series]; a number */              \
    function(fngrGetDataValue)       /* series, item, variable [, part]; 1 or -1. The type of the variable decides     \
                                        what it receives: a number, a text (not of part 1), a date or a time. */       \
    function(fngrReset)              /* 0 everything, 1 all series, 2 items and categories, 3 items; 1 or -1 */        \
    /* Reading a style. The last values are variables, which receive it. The result is 1 or -1. */                     \
    function(fngrDataStyleColor)     /* series, item, kind of colour (VX_SCRIPT_COLOR_TYPE), colour */                 \
    function(fngrDataStyleFillPat)   /* series, item, fill */                                                          \
    function(fngrDataStyleLine)      /* series, item, line [, width] */                                                \
    function(fngrDataStyleSymType)   /* series, item, symbol */                                                        \
    function(fngrGetDataPieExplode)  /* series, item, percentage */                                                    \
    function(fngrSeriesStyleBool)    /* name, whether it is an overlay */                                              \
    function(fngrSeriesStyleColor)   /* name, kind of colour, colour */                                                \
    function(fngrSeriesStyleFillPat) /* name, fill */                                                                  \
    function(fngrSeriesStyleLine)    /* name, line [, width] */                                                        \
    function(fngrSeriesStyleSymType) /* name, symbol */                                                                \
    /* Changing a style, also in charts of reports. The type of the style says which one is meant: a fill, a kind      \
       of colour, a symbol, otherwise a line. The result is 1 or -1. */                                                \
    function(fngrSetDataStyle)       /* series, item, style [, colour or width] */                                     \
    function(fngrSetDataPieExplode)  /* series, item, percentage */                                                    \
    function(fngrResetDataColors)    /* series, item */                                                                \
    function(fngrSetSeriesStyle)     /* name, style [, colour or width]. VX_SCRIPT_BOOLEAN: an overlay or not. */      \
    /* The element under the mouse, as in BGR_GetClickedObject(). The values are two variables, for the series and     \
       the item. */                                                                                                    \
    function(fngrObjectAtPointer)                                                                                      \
    /* Copies the chart to the clipboard, as a picture; 1 or -1 */                                                     \
    function(fngrClipboard)                                                                                            \
    /* Files. Without a name the user is asked. The type is a VX_SCRIPT_FILE_TYPE; to import, it has to be marked as   \
       one. Without a type, the ending of the file name decides, and a text has tabs. The encoding is 0 code page,     \
       1 UTF-16LE, 2 UTF-8 or 3 UTF-16BE. Importing fails for charts of reports. Its result is the number of rows, or  \
       a code of BGR_Import(); -3 also if the user has cancelled. */                                                   \
    function(fngrSaveAs)             /* [file name, type, headings: 1 or 0 [, encoding]]; 1 or -1 */                   \
    function(fngrImportFile)         /* [type,] file name [, first row [, last row [, first column]]] */               \
    function(fngrImportString)       /* [type,] text [, first row [, last row [, first column]]] */                    \
    function(fngrImportClipboard)    /* [type] [, first row [, last row [, first column]]] */

#define VX_GRAPH_SCRIPT(name) ORVEX_API int name(VX_SCRIPT_CALL *call, int valueCount);
VX_GRAPH_SCRIPT_LIST(VX_GRAPH_SCRIPT)
#undef VX_GRAPH_SCRIPT
/* clang-format on */

#endif
