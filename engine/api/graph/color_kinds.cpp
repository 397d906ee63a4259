/*
 * Reads and sets one colour of a series or an item by turning `kind` into an index into a table of
 * chart functions. The four tables list their functions in the same order, foreground, background,
 * shade and line, so one index fits them all and a new entry must get the same place in each. The
 * code of the chosen function goes back to the caller unchanged.
 */
#include "engine/api/graph/color_kinds.h"

#include "orvex/graph.h"

#include <cstddef>

namespace {

constexpr decltype(&BGR_GetItemColor) ofItem[] = {BGR_GetItemColor, BGR_GetItemBkColor, BGR_GetItemShadeColor,
                                                  BGR_GetItemLineColor};
constexpr decltype(&BGR_SetItemColor) setOfItem[] = {BGR_SetItemColor, BGR_SetItemBkColor, BGR_SetItemShadeColor,
                                                     BGR_SetItemLineColor};
constexpr decltype(&BGR_GetSeriesColor) ofSeries[] = {BGR_GetSeriesColor, BGR_GetSeriesBkColor, BGR_GetSeriesShadeColor,
                                                      BGR_GetSeriesLineColor};
constexpr decltype(&BGR_SetSeriesColor) setOfSeries[] = {BGR_SetSeriesColor, BGR_SetSeriesBkColor,
                                                         BGR_SetSeriesShadeColor, BGR_SetSeriesLineColor};

// Kinds below 0 or above 2 get index 3, so no `kind` can reach past the four entries: -1 and 7
// both give 3.
std::size_t placeOf(int kind) { return kind >= 0 && kind <= 2 ? static_cast<std::size_t>(kind) : 3; }

}  // namespace

int itemColor(VX_HANDLE chart, int series, int item, int kind, std::uint32_t* color) {
    return ofItem[placeOf(kind)](chart, series, item, color);
}
int setItemColor(VX_HANDLE chart, int series, int item, int kind, std::uint32_t color) {
    return setOfItem[placeOf(kind)](chart, series, item, color);
}
int seriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t* color) {
    return ofSeries[placeOf(kind)](chart, series, color);
}
int setSeriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t color) {
    return setOfSeries[placeOf(kind)](chart, series, color);
}
