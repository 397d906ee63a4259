/*
 * Builds a chart with its defaults, changes its type, and looks up its texts, default expressions
 * and colours. The constructor fills in the common text first, copies it into the other texts and
 * the axes, and then applies the initial type. A later change of type goes through the same
 * function, so new and changed charts get their type-dependent settings in the same way. The
 * colour functions leave the chart as it is: they look up system colours, and choose between the
 * colours of an item, its series and the palette.
 */
#include "engine/graph/graph.h"

#include "engine/graph/data.h"
#include "platform/settings/settings.h"

#include <cmath>
#include <iterator>

namespace {

// Indexed by the number of a GraphText, so the order must match that enum. The last entry shows
// the series if there are several, and otherwise a percentage with two decimals.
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

// Copies graph.text, so the constructor must fill that in first. A value axis starts with numbers
// and a scale from 0 to 100.
CgrAxis axisFor(const CgrGraph& graph, GraphAxis kind) {
    CgrAxis axis;
    axis.kind = kind;
    axis.colors = graph.colors;
    axis.label = noText;
    axis.labelText = axis.valueText = graph.text;
    axis.shadeBackEdge = kind == GraphAxis::category;
    if (kind == GraphAxis::value) {
        axis.dataType = GraphData::number;
        axis.maximum = 100;
        axis.originLine = GraphLine::solid;
    }
    return axis;
}

void setView(CgrGraph& graph) {
    const bool isPie = graph.type == GraphType::pie3D;
    graph.elevation = isPie ? -60 : 20;
    graph.rotation = -20;
    graph.perspective = isPie ? 1 : 2;
    graph.depth = isPie ? 0.5 : 1;
}

// The type must be a known one, because its facts are used without a check. A view that was set
// before is replaced.
void useType(CgrGraph& graph, GraphType type) {
    if ((type == GraphType::scatter) != (graph.type == GraphType::scatter))
        graph.axis(GraphAxis::category).valueText.format = u"[General]";
    // This must be recorded while the old type and base are still in place. Afterwards,
    // grOwnDataType() would be asked about the new type, and grKeepDataTypes() could not tell
    // which axes had the data type of the old one.
    ByKind<GraphAxis, bool> followsChart{};
    for (const CgrAxis& axis : graph.axes) followsChart[axis.kind] = axis.dataType == grOwnDataType(graph, axis.kind);
    graph.type = type;
    const GraphTypeFacts& facts = *graphTypeFacts(type);
    graph.base = facts.base;
    graph.is3D = facts.is3D;
    graph.has3DObjects = facts.has3DObjects;
    graph.isStacked = facts.isStacked;
    setView(graph);
    if (type == GraphType::line) graph.plotsNulls = false;
    // A hidden legend stays hidden. A visible one moves to the default place for the new type,
    // even if another place was set.
    if (graph.legend.place != LegendPlace::none)
        graph.legend.place = graph.base == GraphBase::pie ? LegendPlace::left : LegendPlace::bottom;
    graph.legend.text.expression = grDefaultExpression(graph, GraphText::legend);
    for (CgrAxis& axis : graph.axes) grSetAxisTextDefaults(graph, axis);
    grKeepDataTypes(graph, followsChart);
    for (int number = 1; number <= graph.seriesCount(); ++number)
        grApplySeriesTypeDefaults(graph, *graph.seriesAt(number), number);
    graph.changed = true;
    grRefreshSampleData(graph);
}

}  // namespace

CgrGraph::CgrGraph(Size ofSize, void* ofHost) : hostContext(ofHost), size(ofSize), title(noText) {
    text = pieText = legend.text = titleText = textFor(*this);
    // With a chart height of 2100, the common text gets the height 105, and the title 157, because
    // 157.5 is cut off.
    titleText.font.height = std::trunc(text.font.height * 1.5);
    titleText.font.weight = 700;
    titleText.horizontal = GraphAlignment::center;
    titleText.vertical = GraphVertical::top;
    for (const GraphAxis kind : allKinds<GraphAxis>) axes[kind] = axisFor(*this, kind);
    grResetDisplayExpressions(*this);
    // Called directly, because grSetGraphType() refuses a type that the chart already has.
    useType(*this, type);
}

bool grSetGraphType(CgrGraph& graph, GraphType type) {
    if (!graphTypeFacts(type) || type == graph.type) return false;
    useType(graph, type);
    return true;
}

// Sets how the texts of an axis are aligned, and rotates the label of a vertical axis. For the x axis of a scatter
// chart, also sets some defaults of the scale.
void grSetAxisTextDefaults(CgrGraph& graph, CgrAxis& axis) {
    // Compares addresses, so `axis` must be the one inside `graph`, not a copy. Which axis is
    // vertical depends on graph.base, which must be set before.
    const bool isUpright = axis.kind != GraphAxis::series && &axis == &graph.verticalAxis();
    axis.labelText.horizontal = GraphAlignment::center;
    axis.labelText.vertical = isUpright ? GraphVertical::baseline : GraphVertical::top;
    axis.labelText.font.escapement = isUpright ? 900 : 0;
    axis.valueText.horizontal = axis.kind == GraphAxis::series ? GraphAlignment::left
                                : isUpright                    ? GraphAlignment::right
                                                               : GraphAlignment::center;
    axis.valueText.vertical =
        isUpright || axis.kind == GraphAxis::series ? GraphVertical::baseline : GraphVertical::top;
    if (axis.kind == GraphAxis::category && !graph.hasCategories()) {
        axis.maximum = 100;
        axis.majorDivisions = 0;
        axis.originLine = GraphLine::solid;
    }
}

CgrText* grTextByCode(CgrGraph& graph, GraphText code) {
    switch (code) {
        case GraphText::graph:
        case GraphText::legend:
            return &graph.legend.text;
        case GraphText::title:
            return &graph.titleText;
        // The subtraction works only while these three codes, and the three below, follow each
        // other in the order of GraphAxis.
        case GraphText::seriesLabel:
        case GraphText::categoryLabel:
        case GraphText::valueLabel:
            return &graph.axes[GraphAxis{int(code) - int(GraphText::seriesLabel)}].labelText;
        case GraphText::series:
        case GraphText::categories:
        case GraphText::values:
            return &graph.axes[GraphAxis{int(code) - int(GraphText::series)}].valueText;
        case GraphText::pie:
            return &graph.pieText;
        default:
            return nullptr;
    }
}

std::u16string_view grDefaultExpression(const CgrGraph& graph, GraphText code) {
    return code == GraphText::legend && graph.base == GraphBase::pie ? u"category"
                                                                     : expressions[static_cast<int>(code)];
}

void grResetDisplayExpressions(CgrGraph& graph) {
    for (const GraphText code : ownTexts) grTextByCode(graph, code)->expression = grDefaultExpression(graph, code);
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
    // The first flag in the table that matches decides, and the RGB bits are then ignored:
    // 0x80000000 and 0x80123456 both give system colour 1 with the flag kept. transparentColor
    // matches none and stays the same.
    for (const auto& name : names)
        if (color & name.flag) return systemColor(name.system) | (color & flags);
    // With the flag `byNumber`, a colour below 64 is the number of a system colour. A larger one is already an RGB
    // value. This happens because the colours that programs get from a chart keep the flag, and programs can set these
    // colours again.
    constexpr std::uint32_t numbers = 64, byNumber = 0x08000000;
    // For example, 0x0800000F becomes system colour 15 plus the flag, while 0x08C0C0C0 is returned
    // as it is.
    if ((color & byNumber) && (color & ~flags) < numbers) return systemColor(int(color & ~flags)) | (color & flags);
    return color;
}

std::uint32_t grSeriesPaletteColor(int position) {
    static constexpr std::uint32_t palette[] = {0x808080, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00, 0xFF00FF,
                                                0x000080, 0x008000, 0x800000, 0x008080, 0x808000, 0x800080, 0xC000C0};
    // The 14 colours repeat: positions 1 and 15 both give 0x0000FF, and position 14 gives the
    // first entry.
    return position < 0 ? 0 : palette[static_cast<std::size_t>(position) % std::size(palette)];
}

CgrColorSet grPaletteColors(const CgrGraph& graph, int position) {
    const std::uint32_t color = grSeriesPaletteColor(position);
    return {color, grResolveColor(graph.colors.foreground), grHalfColor(color), 0};
}

// An item's own set replaces that of the series as a whole, not colour by colour. The result
// refers into the item or series, so it must not outlive them.
const CgrColorSet& grColorsOf(const CgrSeries& series, const CgrItem& item) {
    return item.colors ? *item.colors : series.colors;
}

CgrColorSet grSliceColors(const CgrSeries& series, const CgrItem& item, int position) {
    CgrColorSet colors = grColorsOf(series, item);
    // A foreground that differs from that of the series counts as the slice's own choice.
    // Otherwise the position decides: slice 2 gets 0x00FF00 with the shade 0x007F00, and keeps its
    // other colours.
    if (colors.foreground != series.colors.foreground) return colors;
    colors.foreground = grSeriesPaletteColor(position);
    colors.shade = grHalfColor(colors.foreground);
    return colors;
}

std::uint32_t grLineColor(const CgrSeries& series, const CgrItem& item) {
    // The item's general colours come before the line colours of the series, so a recoloured item
    // also recolours its line.
    const CgrColorSet& colors = item.lineColors     ? *item.lineColors
                                : item.colors       ? *item.colors
                                : series.lineColors ? *series.lineColors
                                                    : series.colors;
    return colors.foreground;
}
