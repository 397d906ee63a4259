/* What scripts do with the charts of a report, as one table: the places in it never change.
 *
 * Each method takes the table's owner first, then the report, and the name of a graph object that has been shown. It returns
 * 1. Without a report it returns 0 and `result` is -13; without such a chart `result` is -14, and -1 from GetSeriesCount.
 * Else 1 is done and -1 is refused, unless the function of orvex/graph.h that it calls answers a number. Without a report
 * GetCategoryCount and ObjectAtPointer write no result, nor does GetItemCount without the series. What changed is painted at
 * once. */
#ifndef ORVEX_GRAPH_METHODS_H
#define ORVEX_GRAPH_METHODS_H

#include "orvex/export.h"
#include "orvex/types.h"
#include "orvex/values.h"

/* clang-format off */
#define VX_GRAPH_METHOD_LIST(method)                                                                                   \
    /* Categories and series. Series are called by their names, in some methods by numbers. */                         \
    method(GetCategoryCount, intptr_t *result)                                                                         \
    method(GetCategoryLabel, int position, const char16_t **text)                                                      \
    method(Clipboard, intptr_t *result)                                                                                \
    method(GetItemCount, const char16_t *series, intptr_t *result)                                                     \
    method(FindCategoryDateTime, const VX_DATETIME *moment, intptr_t *result)                                          \
    method(FindCategoryString, const char16_t *text, intptr_t *result)                                                 \
    method(FindCategoryNumber, double number, intptr_t *result)                                                        \
    method(GetSeriesNumber, const char16_t *series, intptr_t *result)                                                  \
    /* Items. Part 0 is the category, 1 the value, 2 the series. */                                                    \
    method(GetItemNumberValue, int series, int item, int part, double *result)                                         \
    method(GetPieExplode, int series, int item, int *percent, intptr_t *result)                                        \
    method(GetItemColor, int series, int item, int kind, uint32_t *color, intptr_t *result)                            \
    method(GetItemLineStyle, int series, int item, int *style, int *width, intptr_t *result)                           \
    method(GetItemFill, int series, int item, int *pattern, intptr_t *result)                                          \
    method(GetItemSymbol, int series, int item, int *symbol, intptr_t *result)                                         \
    method(GetItemDateTime, int series, int item, int part, VX_DATETIME *moment, intptr_t *result)                     \
    method(GetItemString, int series, int item, int part, const char16_t **text, intptr_t *result)                     \
    method(GetItemNumber, int series, int item, int part, double *number, intptr_t *result)                            \
    /* Looks of series. Kinds of colours: 0 foreground, 1 background, 2 shade, 3 line. */                              \
    method(GetSeriesColor, const char16_t *series, int kind, uint32_t *color, intptr_t *result)                        \
    method(GetSeriesLineStyle, const char16_t *series, int *style, int *width, intptr_t *result)                       \
    method(GetSeriesFill, const char16_t *series, int *pattern, intptr_t *result)                                      \
    method(GetSeriesSymbol, const char16_t *series, int *symbol, intptr_t *result)                                     \
    method(GetSeriesOverlay, const char16_t *series, int *isOverlay, intptr_t *result)                                 \
    /* The element under the mouse, 0 outside the chart */                                                             \
    method(ObjectAtPointer, int *series, int *item, intptr_t *element)                                                 \
    /* Changes. They last until the report makes the chart again. */                                                   \
    method(Reset, int mode, intptr_t *result)                                                                          \
    method(ResetItemColors, int series, int item, intptr_t *result)                                                    \
    method(SaveAs, const char16_t *fileName, int format, int headings, int encoding, intptr_t *result)                 \
    method(GetSeriesCount, intptr_t *result)                                                                           \
    method(GetSeriesName, int series, const char16_t **text)                                                           \
    method(SetPieExplode, int series, int item, int percent, intptr_t *result)                                         \
    method(SetItemColor, int series, int item, int kind, uint32_t color, intptr_t *result)                             \
    method(SetItemLineStyle, int series, int item, int style, int width, intptr_t *result)                             \
    method(SetItemFill, int series, int item, int pattern, intptr_t *result)                                           \
    method(SetItemSymbol, int series, int item, int symbol, intptr_t *result)                                          \
    method(SetSeriesColor, const char16_t *series, int kind, uint32_t color, intptr_t *result)                         \
    method(SetSeriesLineStyle, const char16_t *series, int style, int width, intptr_t *result)                         \
    method(SetSeriesFill, const char16_t *series, int pattern, intptr_t *result)                                       \
    method(SetSeriesSymbol, const char16_t *series, int symbol, intptr_t *result)                                      \
    method(SetSeriesOverlay, const char16_t *series, int isOverlay, intptr_t *result)

typedef struct VX_GRAPH_METHODS VX_GRAPH_METHODS;
#define VX_GRAPH_METHOD(name, ...)                                                                                     \
    int (*name)(VX_GRAPH_METHODS *methods, VX_HANDLE report, const char16_t *graph, __VA_ARGS__);
typedef struct VX_GRAPH_METHOD_TABLE {
    int (*Release)(VX_GRAPH_METHODS *methods);
    VX_GRAPH_METHOD_LIST(VX_GRAPH_METHOD)
} VX_GRAPH_METHOD_TABLE;
#undef VX_GRAPH_METHOD
/* clang-format on */

struct VX_GRAPH_METHODS {
    const VX_GRAPH_METHOD_TABLE *table;
};

/* methods->table->GetSeriesCount(methods, report, u"chart", &result); in the end methods->table->Release(methods). */
ORVEX_API VX_GRAPH_METHODS *CreateGraphFunctions(void);

#endif
