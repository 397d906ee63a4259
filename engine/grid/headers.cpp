// Finds columns and their edges by a position in the window, and moves columns. Also decides how far a horizontal
// scroll step goes.
#include "engine/grid/state.h"
#include "engine/layout/objects.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace {

// Horizontal positions in pixels
struct Edges {
    int left = 0, right = 0;
};
Edges edgesOf(VX_INSTANCE& instance, const VX_GRID_COLUMN& column, Pane pane) {
    const int left = vxObjectXToClient(instance, vxGetObjectX(instance, *column.object), pane);
    return {left, left + std::max(0, vxGetObjectWidth(instance, *column.object))};
}

bool isInHeaders(VX_INSTANCE& instance, Point point) {
    const int top = vxBandYToClient(instance, instance.header, 0);
    return point.y >= top && point.y < top + vxSumBandListHeight(instance);
}

// Moves the titles of a column within the objects of the first header, so that these titles have the order of the
// columns. The objects are written to the definition in this order.
void moveTitles(VX_INSTANCE& instance, const VX_GRID_INFO& grid, std::size_t column) {
    auto& titles = instance.header.objects;
    const auto belongsTo = [](const VX_GRID_COLUMN& owner) {
        return [&owner](const auto& title) { return std::ranges::find(owner.items, title.get()) != owner.items.end(); };
    };
    std::vector<std::unique_ptr<VX_GOB>> moved;
    for (auto& title : titles)
        if (belongsTo(grid.columns[column])(title)) moved.push_back(std::move(title));
    std::erase(titles, nullptr);
    auto place = titles.end();
    for (std::size_t next = column + 1; next < grid.columns.size() && place == titles.end(); ++next)
        place = std::ranges::find_if(titles, belongsTo(grid.columns[next]));
    titles.insert(place, std::make_move_iterator(moved.begin()), std::make_move_iterator(moved.end()));
}

}  // namespace

GridHandle gridHandleAt(VX_INSTANCE& instance, Point point) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid || !vxGridLinesShown(instance) || !isInHeaders(instance, point)) return {};
    const EvaluationRow firstRow(instance, 0);
    const Pane pane = paneAt(targetOf(instance), point.x);
    for (int i = 0; i < grid->shownCount; ++i) {
        const auto [left, right] = edgesOf(instance, grid->columns[i], pane);
        if (right <= left && i > 0) continue;
        const bool isWide = right - left > 2 * sizingFrameWidth;
        if (isWide && point.x >= left && point.x < right - sizingFrameWidth)
            return instance.gridColumnMove ? GridHandle{i} : GridHandle();
        if (point.x < right - sizingFrameWidth || point.x >= right + sizingFrameWidth) continue;
        if (point.x < right) return {i, true};
        // Columns without a width are at the right edge of the column before them. If the mouse is at this edge or to
        // the right of it, dragging widens the last of these columns.
        while (i + 1 < grid->shownCount && vxGetObjectWidth(instance, *grid->columns[i + 1].object) <= 0) ++i;
        return {i, true};
    }
    return {};
}

int vxGridDropIndexAtX(VX_INSTANCE& instance, int x) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid) return 0;
    const EvaluationRow firstRow(instance, 0);
    const Pane pane = paneAt(targetOf(instance), x);
    for (int i = 0; i < grid->shownCount; ++i) {
        const auto [left, right] = edgesOf(instance, grid->columns[i], pane);
        if (left < right && x <= right) return x < left + (right - left) / 2 ? i : i + 1;
    }
    return grid->shownCount;
}

int vxGridDropMarkX(VX_INSTANCE& instance, int index, Pane pane) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid || index < 1 || grid->shownCount == 0) return vxObjectXToClient(instance, 0, pane);
    const EvaluationRow firstRow(instance, 0);
    return edgesOf(instance, grid->columns[std::min(index, grid->shownCount) - 1], pane).right;
}

bool vxGridMoveColumn(VX_INSTANCE& instance, int column, int before) {
    if (!gridOf(instance)) return false;
    VX_GRID_INFO& grid = *instance.grid->grid;
    before = std::min(before, grid.shownCount);
    const bool exists = column >= 0 && column < grid.shownCount && before >= 0;
    if (!exists || before == column || before == column + 1) return false;
    const auto at = [&](int index) { return grid.columns.begin() + index; };
    if (before < column)
        std::rotate(at(before), at(column), at(column + 1));
    else
        std::rotate(at(column), at(column + 1), at(before));
    moveTitles(instance, grid, std::size_t(before < column ? before : before - 1));
    vxGridLayoutColumns(instance);
    return true;
}

VX_GOB* vxGridColumnAtPoint(VX_INSTANCE& instance, int row, Point point) {
    constexpr int selectionMargin = 3;
    const VX_GRID_INFO* grid = gridOf(instance);
    const auto area = grid && row >= 0 ? vxRowRect(instance, row) : std::nullopt;
    if (!area) return nullptr;
    const int inset = instance.selectedMouse ? selectionMargin : 0;
    if (point.y < area->top + inset || point.y > area->bottom - inset) return nullptr;
    const EvaluationRow scope(instance, row);
    const Pane pane = paneAt(targetOf(instance), point.x);
    for (const VX_GRID_COLUMN& column : grid->shown()) {
        const auto [left, right] = edgesOf(instance, column, pane);
        if (right <= left || point.x > right - inset) continue;
        return point.x >= left + inset || !instance.selectedMouse ? column.object : nullptr;
    }
    return nullptr;
}

// Scrolling

std::optional<int> gridScrollStop(VX_INSTANCE& instance, GridStep step, int left, int width, int line) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid) return {};
    const EvaluationRow firstRow(instance, std::max(0, vxComputeVisibleRows(instance).first));
    constexpr int margin = 2;  // for the line before the column
    std::vector<Edges> columns;
    for (const VX_GRID_COLUMN& column : grid->shown()) {
        const int x = vxGetObjectX(instance, *column.object), own = vxGetObjectWidth(instance, *column.object);
        if (own > 0) columns.push_back({std::max(0, x - margin), x + own});
    }
    if (columns.empty()) return {};

    const auto behind = [&](int x) { return std::ranges::upper_bound(columns, x, {}, &Edges::left); };
    const auto notBefore = [&](int x) { return std::ranges::lower_bound(columns, x, {}, &Edges::left); };
    std::optional<int> stop;
    switch (step) {
        case GridStep::lineBack:
            if (const auto next = notBefore(left); next != columns.begin()) stop = std::prev(next)->left;
            break;
        case GridStep::lineForth:
            if (const auto next = behind(left); next != columns.end()) stop = next->left;
            break;
        case GridStep::pageBack:
            if (const auto next = notBefore(left - width); next != columns.end() && next->left < left)
                return next->left;
            return {};
        case GridStep::pageForth:
            // If the last column of the grid is completely visible, do not scroll. Otherwise the last visible column
            // becomes the first one. If this column already fills the view, scroll to its end, unless that is more than
            // a page away.
            if (const auto next = behind(left + width); next != columns.begin()) {
                const auto [start, end] = *std::prev(next);
                if (next == columns.end() && end <= left + width) return left;
                if (start > left) return start;
                if (end > left + width && end + margin < left + 2 * width) return end + margin - width;
            }
            return {};
    }
    return stop && std::abs(*stop - left) <= std::min(2 * line, width) ? stop : std::nullopt;
}
