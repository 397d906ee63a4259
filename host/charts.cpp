#include "charts.h"

#include "orvex/graph_methods.h"
#include "orvex/properties.h"
#include "text.h"

#include <array>
#include <iterator>
#include <string>

namespace {

constexpr std::uint32_t rgb(int red, int green, int blue) {
    return static_cast<std::uint32_t>(red | green << 8 | blue << 16);
}
constexpr std::uint32_t colors[] = {
    rgb(31, 111, 120),  rgb(224, 164, 88),  rgb(200, 85, 61),   rgb(91, 142, 125), rgb(61, 64, 91),
    rgb(142, 154, 175), rgb(242, 204, 143), rgb(129, 178, 154), rgb(155, 93, 115), rgb(88, 129, 178),
    rgb(122, 138, 46),  rgb(214, 137, 163), rgb(112, 79, 56),   rgb(96, 62, 140),
};

struct KindOfColor {
    int kind;
    std::uint32_t color;
};
// Of a bar, line or slice; where it has depth, its side is darker.
std::array<KindOfColor, 3> colorsAt(int position) {
    constexpr int foreground = 0, side = 2, line = 3;
    const std::uint32_t color = colors[static_cast<std::size_t>(position) % std::size(colors)];
    return {{{foreground, color}, {side, color >> 1 & 0x7F7F7F}, {line, color}}};
}

bool isPie(VX_HANDLE report, const std::u16string& chart) {
    const char16_t* const answer = vxDescribe(report, (chart + u".graphtype").c_str());
    const std::string type = answer ? toUtf8(answer) : std::string();
    vxStgFree(report, answer);
    return type == "13" || type == "17";
}

}  // namespace

void colorChart(VX_HANDLE report, const char16_t* name) {
    const std::u16string chart = name;
    const bool hasColoredItems = isPie(report, chart);
    VX_GRAPH_METHODS* const methods = CreateGraphFunctions();
    const auto& call = *methods->table;
    std::intptr_t count = 0, done = 0;
    call.GetSeriesCount(methods, report, chart.c_str(), &count);
    for (int series = 1; series <= count; ++series) {
        const char16_t* text = nullptr;
        call.GetSeriesName(methods, report, chart.c_str(), series, &text);
        const std::u16string title = text ? text : u"";
        std::intptr_t items = 0;
        if (hasColoredItems)
            call.GetItemCount(methods, report, chart.c_str(), title.c_str(), &items);
        else
            for (const auto& [kind, color] : colorsAt(series - 1))
                call.SetSeriesColor(methods, report, chart.c_str(), title.c_str(), kind, color, &done);
        for (int item = 1; item <= items; ++item)
            for (const auto& [kind, color] : colorsAt(item - 1))
                call.SetItemColor(methods, report, chart.c_str(), series, item, kind, color, &done);
    }
    methods->table->Release(methods);
}
