/*
 * Colours charts from a fixed palette once they have been created. colorChart() paints one chart.
 * colorChartsWithin() walks through the visible nested reports, at any depth, and gives each one
 * hearWithin() as its handler, which passes the chart created last to colorChart(). The handler
 * must be in place before a nested chart is created, because charts that already exist are not
 * searched for.
 */
#include "charts.h"

#include "orvex/events.h"
#include "orvex/graph.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "text.h"

#include <cstdint>
#include <iterator>
#include <sstream>
#include <string>

namespace {

// Red goes into the lowest byte: rgb(31, 111, 120) gives 0x786F1F.
constexpr std::uint32_t rgb(int red, int green, int blue) {
    return static_cast<std::uint32_t>(red | green << 8 | blue << 16);
}
constexpr std::uint32_t colors[] = {
    rgb(31, 111, 120),  rgb(224, 164, 88),  rgb(200, 85, 61),   rgb(91, 142, 125), rgb(61, 64, 91),
    rgb(142, 154, 175), rgb(242, 204, 143), rgb(129, 178, 154), rgb(155, 93, 115), rgb(88, 129, 178),
    rgb(122, 138, 46),  rgb(214, 137, 163), rgb(112, 79, 56),   rgb(96, 62, 140),
};

// Positions count from 1 and start over after the 14 colours: 14 gives index 13, and 15 gives
// index 0 again.
constexpr std::uint32_t colorOf(int position) {
    return colors[static_cast<std::size_t>(position - 1) % std::size(colors)];
}
// Returns a darker colour for the side of a 3D bar or slice.
constexpr std::uint32_t sideOf(std::uint32_t color) { return color >> 1 & 0x7F7F7F; }

bool isPie(VX_HANDLE chart) {
    const int type = BGR_GetGraphType(chart);
    return type == VX_GRAPH_PIE || type == VX_GRAPH_PIE_3D;
}

std::string describe(VX_HANDLE report, const std::string& attribute) {
    const char16_t* const answer = vxDescribe(report, utf16Of(attribute).c_str());
    const std::string text = answer ? utf8Of(answer) : std::string();
    // The text has been copied by now, so the answer can be given back.
    vxStgFree(report, answer);
    return text;
}

void hearWithin(VX_HANDLE, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
    if ((event >> 16 & 0xFFFF) == VX_EVENT_GRAPH_CREATED) colorChart(BGR_GetLastGraph());
}

}  // namespace

void colorChart(VX_HANDLE chart) {
    const bool hasColoredItems = isPie(chart);
    for (int series = 1; series <= BGR_GetSeriesCount(chart); ++series) {
        // The slices of a pie must differ, so they are coloured by item. For other charts this is
        // 0, which skips the loop over the items, and a whole series gets one colour.
        const int items = hasColoredItems ? BGR_GetItemCount(chart, series) : 0;
        if (!hasColoredItems) {
            BGR_SetSeriesColor(chart, series, colorOf(series));
            BGR_SetSeriesShadeColor(chart, series, sideOf(colorOf(series)));
            BGR_SetSeriesLineColor(chart, series, colorOf(series));
        }
        for (int item = 1; item <= items; ++item) {
            BGR_SetItemColor(chart, series, item, colorOf(item));
            BGR_SetItemShadeColor(chart, series, item, sideOf(colorOf(item)));
            BGR_SetItemLineColor(chart, series, item, colorOf(item));
        }
    }
}

void colorChartsWithin(VX_HANDLE report) {
    std::istringstream names(describe(report, "orvex.objects"));
    for (std::string name; std::getline(names, name, '\t');) {
        // vxOpGetChildWindow() opens a nested report. Don't call it for one that is never shown, because its file may
        // be missing.
        const bool isShown = describe(report, name + ".type") == "report" && describe(report, name + ".visible") != "0";
        const VX_HANDLE child = isShown ? vxOpGetChildWindow(report, utf16Of(name).c_str()) : 0;
        if (!child) continue;
        DS_SetNotifyFunc(child, hearWithin);
        colorChartsWithin(child);
    }
}
