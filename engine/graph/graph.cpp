#include "engine/graph/graph.h"

#include "engine/graph/data.h"
#include "platform/settings/settings.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr GraphTypeFacts types[] = {
    {graphArea, u"Area", baseArea, false, false, false, 1},
    {graphBar, u"Bar", baseBar, false, false, false, 2},
    {graphBar3D, u"3D Bar", baseBar, true, false, false, 3},
    {graphBar3DObjects, u"Bar with 3D Objects", baseBar, false, true, false, 4},
    {graphStackedBar, u"Stacked Bar", baseBar, false, false, true, 5},
    {graphStackedBar3DObjects, u"Stacked Bar with 3D Objects", baseBar, false, true, true, 6},
    {graphColumn, u"Column", baseColumn, false, false, false, 7},
    {graphColumn3D, u"3D Column", baseColumn, true, false, false, 8},
    {graphColumn3DObjects, u"Column with 3D Objects", baseColumn, false, true, false, 9},
    {graphStackedColumn, u"Stacked Column", baseColumn, false, false, true, 10},
    {graphStackedColumn3DObjects, u"Stacked Column with 3D Objects", baseColumn, false, true, true, 11},
    {graphLine, u"Line", baseLine, false, false, false, 12},
    {graphPie, u"Pie", basePie, false, false, false, 13},
    {graphScatter, u"Scatter", baseScatter, false, false, false, 14},
    {graphPie3D, u"3D Pie", basePie, true, false, false, 17},
    {graphArea3D, u"3D Area", baseArea, true, false, false, 15},
    {graphLine3D, u"3D Line", baseLine, true, false, false, 16},
};

constexpr std::u16string_view expressions[] = {
    u"",
    u"title",
    u"seriesaxislabel",
    u"categoryaxislabel",
    u"valuesaxislabel",
    u"series",
    u"category",
    u"value",
    u"series",
    u"if(seriescount > 1, series,string(percentofseries,\"0.00%\"))",
};

constexpr std::u16string_view noText = u"(None)";

CgrText textFor(const CgrGraph& graph) {
    CgrText text;
    text.font.face = setting(u"Graph", u"FontName", u"Tahoma");
    text.font.height = graph.size.height / 20;
    text.colors = graph.colors;
    text.colors.background = transparentColor;
    return text;
}

CgrAxis axisFor(const CgrGraph& graph, int kind) {
    CgrAxis axis;
    axis.kind = kind;
    axis.colors = graph.colors;
    axis.label = noText;
    axis.labelText = axis.valueText = graph.text;
    axis.shadeBackEdge = kind == categoryAxis;
    if (kind == valueAxis) {
        axis.dataType = dataNumber;
        axis.maximum = 100;
        axis.originLine = lineSolid;
    }
    return axis;
}

void setView(CgrGraph& graph) {
    const bool isPie = graph.type == graphPie3D;
    graph.elevation = isPie ? -60 : 20;
    graph.rotation = -20;
    graph.perspective = isPie ? 1 : 2;
    graph.depth = isPie ? 0.5 : 1;
}

}  // namespace

const GraphTypeFacts* graphTypeFacts(int type) {
    return type >= 0 && type < static_cast<int>(kindCount<GraphType>) ? &rowOf<types>(static_cast<GraphType>(type))
                                                                      : nullptr;
}

CgrGraph::CgrGraph(Size ofSize, void* ofHost) : hostContext(ofHost), size(ofSize), title(noText) {
    text = pieText = legend.text = titleText = textFor(*this);
    titleText.font.height = std::trunc(text.font.height * 1.5);
    titleText.font.weight = 700;
    titleText.horizontal = alignCenter;
    titleText.vertical = alignTop;
    for (const int kind : {seriesAxis, categoryAxis, valueAxis}) axes[kind] = axisFor(*this, kind);
    grResetDisplayExpressions(*this);
    grSetGraphType(*this, graphColumn);
}

bool grSetGraphType(CgrGraph& graph, int type) {
    const GraphTypeFacts* facts = graphTypeFacts(type);
    if (!facts || type == graph.type) return false;
    if ((type == graphScatter) != (graph.type == graphScatter))
        graph.axis(categoryAxis).valueText.format = u"[General]";
    std::array<bool, 3> followsChart = {};
    for (const CgrAxis& axis : graph.axes) followsChart[axis.kind] = axis.dataType == grOwnDataType(graph, axis.kind);
    graph.type = type;
    graph.base = facts->base;
    graph.is3D = facts->is3D;
    graph.has3DObjects = facts->has3DObjects;
    graph.isStacked = facts->isStacked;
    setView(graph);
    if (type == graphLine) graph.plotsNulls = false;
    if (graph.legend.place != legendNone) graph.legend.place = graph.base == basePie ? legendLeft : legendBottom;
    graph.legend.text.expression = grDefaultExpression(graph, textOfLegend);
    for (CgrAxis& axis : graph.axes) grSetAxisTextDefaults(graph, axis);
    grKeepDataTypes(graph, followsChart);
    for (int number = 1; number <= graph.seriesCount(); ++number)
        grApplySeriesTypeDefaults(graph, *graph.seriesAt(number), number);
    graph.changed = true;
    grRefreshSampleData(graph);
    return true;
}

// The label of an upright axis is turned.
void grSetAxisTextDefaults(CgrGraph& graph, CgrAxis& axis) {
    const bool isUpright = axis.kind != seriesAxis && &axis == &graph.verticalAxis();
    axis.labelText.horizontal = alignCenter;
    axis.labelText.vertical = isUpright ? alignBaseline : alignTop;
    axis.labelText.font.escapement = isUpright ? 900 : 0;
    axis.valueText.horizontal = axis.kind == seriesAxis ? alignLeft : isUpright ? alignRight : alignCenter;
    axis.valueText.vertical = isUpright || axis.kind == seriesAxis ? alignBaseline : alignTop;
    if (axis.kind == categoryAxis && graph.base == baseScatter) {
        axis.maximum = 100;
        axis.majorDivisions = 0;
        axis.originLine = lineSolid;
    }
}

CgrText* grTextByCode(CgrGraph& graph, int code) {
    switch (code) {
        case textOfGraph:
        case textOfLegend:
            return &graph.legend.text;
        case textOfTitle:
            return &graph.titleText;
        case textOfSeriesLabel:
        case textOfCategoryLabel:
        case textOfValueLabel:
            return &graph.axes[code - textOfSeriesLabel].labelText;
        case textOfSeries:
        case textOfCategories:
        case textOfValues:
            return &graph.axes[code - textOfSeries].valueText;
        case textOfPie:
            return &graph.pieText;
        default:
            return nullptr;
    }
}

std::u16string_view grDefaultExpression(const CgrGraph& graph, int code) {
    return code == textOfLegend && graph.base == basePie ? u"category" : expressions[code];
}

void grResetDisplayExpressions(CgrGraph& graph) {
    for (int code = textOfTitle; code <= textOfPie; ++code)
        grTextByCode(graph, code)->expression = grDefaultExpression(graph, code);
}

// Colours

std::uint32_t grResolveColor(std::uint32_t color) {
    constexpr std::uint32_t flags = 0xFF000000;
    constexpr int desktop = 1;
    static constexpr struct {
        std::uint32_t flag;
        int system;
    } names[] = {{0x80000000, desktop},
                 {0x02000000, colorWindowText},
                 {0x10000000, colorWorkspace},
                 {0x40000000, colorWindow},
                 {0x04000000, colorButtonFace}};
    for (const auto& name : names)
        if (color & name.flag) return systemColor(name.system) | (color & flags);
    if (color & 0x08000000) return systemColor(static_cast<std::int16_t>(color & 0xFFFF)) | (color & flags);
    return color;
}

std::uint32_t grSeriesPaletteColor(int position) {
    static constexpr std::uint32_t palette[] = {0x808080, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00, 0xFF00FF,
                                                0x000080, 0x008000, 0x800000, 0x008080, 0x808000, 0x800080, 0xC000C0};
    return position < 0 ? 0 : palette[static_cast<std::size_t>(position) % std::size(palette)];
}

CgrColorSet grPaletteColors(const CgrGraph& graph, int position) {
    const std::uint32_t color = grSeriesPaletteColor(position);
    return {color, grResolveColor(graph.colors.foreground), grHalfColor(color), 0};
}

const CgrColorSet& grColorsOf(const CgrSeries& series, const CgrItem& item) {
    return item.colors ? *item.colors : series.colors;
}

std::uint32_t grLineColor(const CgrSeries& series, const CgrItem& item) {
    const CgrColorSet& colors = item.lineColors     ? *item.lineColors
                                : item.colors       ? *item.colors
                                : series.lineColors ? *series.lineColors
                                                    : series.colors;
    return colors.foreground;
}
