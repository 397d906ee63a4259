// The tables of chart types, and of the basic shapes of which they are variants.
#include "engine/graph/codes.h"
#include "engine/graph/painting.h"

namespace {

// Describes each chart type by its name, basic shape and three flags, and each basic shape by its
// axes and drawing functions. A caller gets from a type to its row through graphTypeFacts(), and
// from the base in that row to graphBaseFacts(). The flags mark 3D charts, charts with 3D objects,
// and stacked ones. The last number is not the position of the row: 3D Pie has 17 but stands
// fifteenth.
constexpr GraphTypeFacts types[] = {
    {GraphType::area, u"Area", GraphBase::area, false, false, false, 1},
    {GraphType::bar, u"Bar", GraphBase::bar, false, false, false, 2},
    {GraphType::bar3D, u"3D Bar", GraphBase::bar, true, false, false, 3},
    {GraphType::bar3DObjects, u"Bar with 3D Objects", GraphBase::bar, false, true, false, 4},
    {GraphType::stackedBar, u"Stacked Bar", GraphBase::bar, false, false, true, 5},
    {GraphType::stackedBar3DObjects, u"Stacked Bar with 3D Objects", GraphBase::bar, false, true, true, 6},
    {GraphType::column, u"Column", GraphBase::column, false, false, false, 7},
    {GraphType::column3D, u"3D Column", GraphBase::column, true, false, false, 8},
    {GraphType::column3DObjects, u"Column with 3D Objects", GraphBase::column, false, true, false, 9},
    {GraphType::stackedColumn, u"Stacked Column", GraphBase::column, false, false, true, 10},
    {GraphType::stackedColumn3DObjects, u"Stacked Column with 3D Objects", GraphBase::column, false, true, true, 11},
    {GraphType::line, u"Line", GraphBase::line, false, false, false, 12},
    {GraphType::pie, u"Pie", GraphBase::pie, false, false, false, 13},
    {GraphType::scatter, u"Scatter", GraphBase::scatter, false, false, false, 14},
    {GraphType::pie3D, u"3D Pie", GraphBase::pie, true, false, false, 17},
    {GraphType::area3D, u"3D Area", GraphBase::area, true, false, false, 15},
    {GraphType::line3D, u"3D Line", GraphBase::line, true, false, false, 16},
};

constexpr GraphAxis category = GraphAxis::category, value = GraphAxis::value;
// The bar and column rows differ only in their axes: bars have the values across and the
// categories up. Scatter has the same function in both places, and no type above asks for it in
// 3D.
constexpr GraphBaseFacts bases[] = {
    // clang-format off
    // kind               across    up        axes   overlays points categories, drawn flat and in 3D
    {GraphBase::area,    category, value,    true,  true,    false, true,  grDrawAreas,   grDrawAreas3D},
    {GraphBase::bar,     value,    category, true,  true,    false, true,  grDrawBars,    grDrawBars3D},
    {GraphBase::column,  category, value,    true,  true,    false, true,  grDrawBars,    grDrawBars3D},
    {GraphBase::line,    category, value,    true,  false,   true,  true,  grDrawLines,   grDrawLines3D},
    {GraphBase::pie,     category, value,    false, false,   false, true,  grDrawPie,     grDrawPie3D},
    {GraphBase::scatter, category, value,    true,  false,   true,  false, grDrawScatter, grDrawScatter},
    // clang-format on
};

}  // namespace

// Returns null for a value below the first type or from kindCount up, before any row is looked up,
// so callers must test the result.
const GraphTypeFacts* graphTypeFacts(GraphType type) {
    const bool isType = type >= GraphType{} && static_cast<std::size_t>(type) < kindCount<GraphType>;
    return isType ? &rowOf<types>(type) : nullptr;
}

// Unlike graphTypeFacts(), this does not check the range. Each base named in the table of types
// has a row here.
const GraphBaseFacts& graphBaseFacts(GraphBase base) { return rowOf<bases>(base); }
