/* Charts in script languages: a function for each method of a chart.
 *
 * The language fills in a call: the object that the method belongs to, and the values that the script gave. The object is a
 * chart, the window of a chart, or a report or its window; then the first value is the name of a graph object, which must
 * have been shown. Functions that change data take no charts of reports, unless that is said.
 *
 * Each function answers 1, and `result` is the answer for the script: a number, a text, or nothing. It is null when a value is
 * missing or null. Without a chart it is -1, an empty text or element 0. What changed is painted at once. */
#ifndef ORVEX_GRAPH_SCRIPTS_H
#define ORVEX_GRAPH_SCRIPTS_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/types.h"

/* What a value of a script is, where that tells what is meant. */
typedef enum VX_SCRIPT_TYPE {
    VX_SCRIPT_ANY = 0,
    VX_SCRIPT_NUMBER = 4,
    VX_SCRIPT_TEXT = 6,
    VX_SCRIPT_BOOLEAN = 7,
    VX_SCRIPT_DATE = 12,
    VX_SCRIPT_TIME = 13,
    VX_SCRIPT_DATETIME = 14,
    VX_SCRIPT_FILL = 0x4019,
    VX_SCRIPT_COLOR_TYPE = 0x401F, /* 0 foreground, 1 background, 2 shade, others: line */
    VX_SCRIPT_SYMBOL = 0x4029,
    VX_SCRIPT_LINE = 0x403C,
    VX_SCRIPT_FILE_TYPE = 0x4056
} VX_SCRIPT_TYPE;

/* A variable that is passed by reference takes the answer in `value`, and `isSet` becomes 1. */
typedef struct VX_SCRIPT_VALUE {
    int type;
    VX_CALL_VALUE value;
    int isSet;
} VX_SCRIPT_VALUE;

typedef struct VX_SCRIPT_CALL {
    VX_HANDLE object;
    VX_SCRIPT_VALUE *values;
    int valueComesFirst; /* of two values for an item the script gives the category last */
    int refusesFiles;    /* this program may not read or write files here: those methods answer 0 and `error` */
    VX_CALL_VALUE result;
    int error; /* for the script: 20569 */
} VX_SCRIPT_CALL;

/* clang-format off */
#define VX_GRAPH_SCRIPT_LIST(function)                                                                          \
    /* Categories and series: also of reports where they only ask */                                            \
    function(fngrAddCategory)       /* value */                                                                 \
    function(fngrInsertCategory)    /* value, position */                                                       \
    function(fngrDeleteCategory)    /* value */                                                                 \
    function(fngrFindCategory)      /* value */                                                                 \
    function(fngrCategoryCount)                                                                                 \
    function(fngrCategoryName)      /* position */                                                              \
    function(fngrAddSeries)         /* name */                                                                  \
    function(fngrInsertSeries)      /* name, position */                                                        \
    function(fngrDeleteSeries)      /* name */                                                                  \
    function(fngrFindSeries)        /* name */                                                                  \
    function(fngrSeriesCount)                                                                                   \
    function(fngrSeriesName)        /* series */                                                                \
    /* Data */                                                                                                  \
    function(fngrAddData)           /* series, value; or series, category, value */                             \
    function(fngrInsertData)        /* series, position, and as above */                                        \
    function(fngrModifyData)        /* series, item, and as above */                                            \
    function(fngrDeleteData)        /* series, item */                                                          \
    function(fngrDataCount)         /* name of the series */                                                    \
    function(fngrGetData)           /* series, item [, part: 0 category, 1 value] */                            \
    function(fngrGetDataValue)      /* series, item, variable [, part]; the variable's type decides */          \
    function(fngrReset)             /* 0 everything, 1 all series, 2 items and categories, 3 items */           \
    /* Looks, to ask for: the last ones are variables */                                                        \
    function(fngrDataStyleColor)    /* series, item, kind of colour, colour */                                  \
    function(fngrDataStyleFillPat)  /* series, item, fill */                                                    \
    function(fngrDataStyleLine)     /* series, item, line [, width] */                                          \
    function(fngrDataStyleSymType)  /* series, item, symbol */                                                  \
    function(fngrGetDataPieExplode) /* series, item, percentage */                                              \
    function(fngrSeriesStyleBool)   /* name, whether it is an overlay */                                        \
    function(fngrSeriesStyleColor)  /* name, kind of colour, colour */                                          \
    function(fngrSeriesStyleFillPat) /* name, fill */                                                           \
    function(fngrSeriesStyleLine)   /* name, line [, width] */                                                  \
    function(fngrSeriesStyleSymType) /* name, symbol */                                                         \
    /* Looks, to change, also those of reports: the type of the style tells which one is meant */               \
    function(fngrSetDataStyle)      /* series, item, style [, colour or width] */                               \
    function(fngrSetDataPieExplode) /* series, item, percentage */                                              \
    function(fngrResetDataColors)   /* series, item */                                                          \
    function(fngrSetSeriesStyle)    /* name, style [, colour or width]; a truth is whether it is an overlay */  \
    /* What is under the mouse: variables for series and item; the result is the element */                     \
    function(fngrObjectAtPointer)                                                                               \
    function(fngrClipboard)                                                                                     \
    /* Pictures and files. Without a name people are asked for a file; importing answers -3 when they give none. */ \
    function(fngrSaveAs)            /* [file name, type, headings [, encoding]] */                              \
    function(fngrImportFile)        /* [type,] file name [, first row [, last row [, first column]]] */         \
    function(fngrImportString)      /* [type,] text, and as above */                                            \
    function(fngrImportClipboard)   /* [type], and as above */

#define VX_GRAPH_SCRIPT(name) ORVEX_API int name(VX_SCRIPT_CALL *call, int valueCount);
VX_GRAPH_SCRIPT_LIST(VX_GRAPH_SCRIPT)
#undef VX_GRAPH_SCRIPT
/* clang-format on */

#endif
