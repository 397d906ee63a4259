// The grid: a report whose detail band is a table. The user can resize, move and select its columns.
//
// Each column object and each computed field of the detail band is a column of the grid. Most other objects, such as
// titles, totals and lines, belong to the column above or below them, and move with it. The columns are placed side by
// side, the hidden ones at the end. Their positions are stored in the attributes of the objects, so programs can read
// them there.
//
//     the columns, their order, and what belongs to each   vxBuildGridColumns() ...
//     dragging columns in the headers                      gridHandleAt() ...
//     the lines between cells                              vxDrawGridLines()
//     selected cells, in any report                        selection.h
#pragma once

#include "engine/layout/bands.h"
#include "platform/draw/surface.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

struct VX_GRID_COLUMN {
    VX_GOB* object = nullptr;    // in the detail band
    std::vector<VX_GOB*> items;  // what belongs to the column, including `object`
    bool isShown = true;
};

struct VX_GRID_INFO {
    std::vector<VX_GRID_COLUMN> columns;  // those that are shown come first
    int shownCount = 0;
    std::span<const VX_GRID_COLUMN> shown() const { return std::span(columns).first(shownCount); }
};
const VX_GRID_INFO* gridOf(const VX_INSTANCE& instance);  // null if the report is neither a grid nor a crosstab

// Call vxBuildGridColumns() for each new report, and the next two functions after changes of the definition.
void vxBuildGridColumns(VX_INSTANCE& instance);
void vxRebuildGridColumns(VX_INSTANCE& instance);  // after objects were added or removed, or columns shown or hidden
void vxReorderGridColumns(VX_INSTANCE& instance);  // after columns got other positions
void gridFirstLayout(VX_INSTANCE& instance);       // a step of vxBuildGridColumns()
// Call this after columns got other widths, or after the medium changed, for example from the screen to a printer.
void vxGridLayoutColumns(VX_INSTANCE& instance);
// Whether the object is a column whose visibility has changed since the grid was last built or reordered.
bool vxGridNeedsRebuild(VX_INSTANCE& instance, const VX_GOB& object);
void gridForgetObject(VX_INSTANCE& instance, const VX_GOB& object);  // call before it is destroyed
// Call before a column is removed. Its titles and totals are hidden until a new column takes its place.
void gridColumnWillBeRemoved(VX_INSTANCE& instance, const VX_GOB& column);

// What the mouse can drag in the headers: a column, or its right edge. Columns count from 0.
struct GridHandle {
    int column = -1;
    bool isEdge = false;
    explicit operator bool() const { return column >= 0; }
};
GridHandle gridHandleAt(VX_INSTANCE& instance, Point point);

// The index where a dragged column would be inserted, from 0 to the number of visible columns, and the position of the
// mark that shows this place.
int vxGridDropIndexAtX(VX_INSTANCE& instance, int x);
int vxGridDropMarkX(VX_INSTANCE& instance, int index, Pane pane);
bool vxGridMoveColumn(VX_INSTANCE& instance, int column, int before);  // false if nothing has moved
// Sets the right edge of a column, in pixels of the window or page. Returns false if nothing has changed.
bool gridResizeColumn(VX_INSTANCE& instance, int column, int edge);

// The width that a column needs for the items of the first `rows` rows and, in a grid, for the texts above it in the
// headers. The width of the text `extra` is added. The result is in units of the report.
int widthThatFits(VX_INSTANCE& instance, const struct VX_GOB_COLUMN& column, int rows, std::u16string_view extra);

// The column whose cell in this row is at a point, or null. The line to the right of a cell counts as a part of the
// cell. But if the user can select cells with the mouse, the edges of each cell do not count.
VX_GOB* vxGridColumnAtPoint(VX_INSTANCE& instance, int row, Point point);

enum class GridStep : std::uint8_t { lineBack, lineForth, pageBack, pageForth };
// The horizontal scroll position after a step, chosen so that the pane begins with a whole column if possible. Returns
// std::nullopt if the usual step has to be used, for example because a column is too wide.
std::optional<int> gridScrollStop(VX_INSTANCE& instance, GridStep step, int left, int width, int line);

bool vxGridLinesShown(const VX_INSTANCE& instance);
void vxDrawGridLines(VX_INSTANCE& instance, DeviceContext& device, Pane pane);
