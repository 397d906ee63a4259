// The grid: a report whose detail band is a table, with columns that people resize, move and select.
//
// Each column and each computed field of the detail band is a column of the grid. Everything else belongs to the column
// that it stands over, and goes with it: titles, sums, lines. Columns lie side by side, those that are hidden behind
// all others. Their places are written into the definition, so whoever reads an attribute sees them.
//
//     the columns, their order and what belongs to each   vxBuildGridColumns() ...
//     what people do to them in the headers               gridHandleAt() ...
//     the lines between cells                             vxDrawGridLines()
//     cells that are selected, in any report              selection.h
#pragma once

#include "engine/layout/bands.h"
#include "platform/draw/surface.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

struct VX_GRID_COLUMN {
    VX_GOB* object = nullptr;    // in the detail band
    std::vector<VX_GOB*> items;  // that go with it, itself too
    bool isShown = true;
};

struct VX_GRID_INFO {
    std::vector<VX_GRID_COLUMN> columns;  // those that are shown come first
    int shownCount = 0;
    std::span<const VX_GRID_COLUMN> shown() const { return std::span(columns).first(shownCount); }
};
const VX_GRID_INFO* gridOf(const VX_INSTANCE& instance);  // null for reports of other kinds

// To be called for every new report, and after the definition changed
void vxBuildGridColumns(VX_INSTANCE& instance);
void vxRebuildGridColumns(VX_INSTANCE& instance);  // objects came or went, or columns were hidden or shown
void vxReorderGridColumns(VX_INSTANCE& instance);  // columns were given other places
void gridFirstLayout(VX_INSTANCE& instance);       // once the columns are known
void vxGridLayoutColumns(VX_INSTANCE& instance);   // other widths, or another page
bool vxGridNeedsRebuild(VX_INSTANCE& instance, const VX_GOB& object);  // its visibility changed
void gridForgetObject(VX_INSTANCE& instance, const VX_GOB& object);    // it is destroyed
// its titles and totals wait for another one
void gridColumnWillBeRemoved(VX_INSTANCE& instance, const VX_GOB& column);

// What the mouse can take hold of in the headers: a column, or its right edge. Columns count from 0.
struct GridHandle {
    int column = -1;
    bool isEdge = false;
    explicit operator bool() const { return column >= 0; }
};
GridHandle gridHandleAt(VX_INSTANCE& instance, Point point);

// Where a column would go that is dropped at a point: before the one of this number. The mark stands between the two.
int vxGridDropIndexAtX(VX_INSTANCE& instance, int x);
int vxGridDropMarkX(VX_INSTANCE& instance, int index, Pane pane);
bool vxGridMoveColumn(VX_INSTANCE& instance, int column, int before);  // false: it is there already
bool gridResizeColumn(VX_INSTANCE& instance, int column, int edge);    // to a place in the window or page

// The width that shows the items of the first rows and, in a grid, the titles above them; in units of the report. The
// extra text is room beside the widest one.
int widthThatFits(VX_INSTANCE& instance, const struct VX_GOB_COLUMN& column, int rows, std::u16string_view extra);

// The column whose cell in a row is at a point, with the line before it. Where people select cells, these have a margin
// that is none of theirs.
VX_GOB* vxGridColumnAtPoint(VX_INSTANCE& instance, int row, Point point);

// How far a pane is scrolled after a step across, so that it begins with a column. Nothing when a column is too wide.
enum class GridStep : std::uint8_t { lineBack, lineForth, pageBack, pageForth };
std::optional<int> gridScrollStop(VX_INSTANCE& instance, GridStep step, int left, int width, int line);

bool vxGridLinesShown(const VX_INSTANCE& instance);
void vxDrawGridLines(VX_INSTANCE& instance, DeviceContext& device, Pane pane);
