// The lines of a grid: below rows and bands, and beside columns.
#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/grid/state.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"

#include <algorithm>

namespace {

// The colour of the grid lines: black on paper, otherwise light grey, or a darker grey if the first row is light grey
// itself. The other rows do not matter, so scrolling does not change the colour.
Color colorOfLines(VX_INSTANCE& instance) {
    if (LayoutScale(instance).isPaper()) return black;
    const std::uint32_t band = colorOfBand(instance, instance.detail, 0);
    const Color behind = !isTransparent(band)            ? vxColorToRGB(band)
                         : isTransparent(instance.color) ? white
                                                         : vxColorToRGB(instance.color);
    return systemColor(behind == systemColor(colorButtonFace) ? colorButtonShadow : colorButtonFace);
}

class GridLines {
public:
    GridLines(VX_INSTANCE& instance, DeviceContext& device, Pane pane)
        : instance_(instance),
          rows_(geometryOf(instance)),
          device_(device),
          pane_(pane),
          toPaint_(device.clip()),
          color_(colorOfLines(instance)) {}

    void draw() {
        findColumns();
        if (edges_.empty()) return;
        const Region rows = bandClip(instance_, instance_.detail, pane_);
        device_.setClip(toPaint_ & rows);
        const int bottom = drawRows(rows.bounds().bottom);
        Region all = rows;
        all |= bandClip(instance_, instance_.header, pane_);
        for (const auto& header : instance_.furtherHeaders) all |= bandClip(instance_, *header, pane_);
        device_.setClip(toPaint_ & Region(all.bounds()));
        drawColumns(bottom);
        drawHeaders();
        device_.setClip(toPaint_);
    }

private:
    struct Edge {
        VX_GRID_COLUMN column;  // a copy, as expressions may run code that builds the grid again
        int left, right;
    };

    // Finds the edges of the columns that begin before the right edge of the window or page. Columns of the next page
    // are left out, so that the horizontal grid lines end at the last column of this page.
    void findColumns() {
        const EvaluationRow firstRow(instance_, std::max(0, vxComputeVisibleRows(instance_).first));
        const int end = bandClip(instance_, instance_.detail, pane_).bounds().right;
        for (const VX_GRID_COLUMN& column : gridOf(instance_)->shown()) {
            const int left = vxObjectXToClient(instance_, vxGetObjectX(instance_, *column.object), pane_);
            const int width = vxGetObjectWidth(instance_, *column.object);
            if (width > 0 && left < end) edges_.push_back({column, left, left + width});
        }
        left_ = vxObjectXToClient(instance_, 0, pane_);
        if (!edges_.empty()) right_ = edges_.back().right + 1;
    }

    int y(int reportY) const { return vxBandYToClient(instance_, instance_.detail, reportY); }
    void across(int y, int left, int right) { device_.fill({left, y, right, y + 1}, color_); }
    void down(int x, int top, int bottom) { device_.fill({x, top, x + 1, bottom}, color_); }

    // Draws the lines below rows and bands. Returns the position where the lines between columns end.
    int drawRows(int end) {
        const int headersEnd = vxBandYToClient(instance_, instance_.header, vxSumBandListHeight(instance_));
        const RowsShown shown = rowsToPaint(instance_);
        if (shown.first < 0) return headersEnd;
        int bottom = headersEnd;
        RowLine line = rows_.lineOf(shown.first);
        for (; line.exists() && y(line.blockTop()) < end; line = rows_.lineOf(line.last + 1)) {
            if (rows_.target.isPaper() && line.first > shown.last) return bottom;
            drawLine(line);
            bottom = y(line.bottom() + line.below);
        }
        if (!line.exists() && !instance_.summary.objects.empty()) drawBelow(rows_.summary());
        return bottom;
    }

    void drawLine(const RowLine& line) {
        if (line.headersFrom == 0 && !instance_.groups.empty()) drawBelow(rows_.groupHeader(line.first, 0));
        if (line.height > 0) drawBelowRow(line);
        for (int group = line.trailersFrom; group < static_cast<int>(instance_.groups.size()); ++group)
            drawBelow(rows_.groupTrailer(line.last, group));
    }
    void drawBelow(RowGeometry::Strip band) {
        if (band.bottom > band.top) across(y(band.bottom) - 1, left_, right_);
    }

    // Draws the line below a row. Leaves it out below a cell if the next row has the same value there and does not
    // repeat it.
    void drawBelowRow(const RowLine& line) {
        const int bottom = y(line.bottom()) - 1;
        const int next = line.last + 1;
        const std::vector<VX_GOB*> blank = instance_.sparseNames.empty() || next >= rows_.rowCount()
                                               ? std::vector<VX_GOB*>()
                                               : vxSuppressRepeatingValues(instance_, next);
        if (blank.empty()) return across(bottom, left_, right_);
        int start = left_;
        for (const Edge& edge : edges_) {
            if (std::ranges::find(blank, edge.column.object) == blank.end()) across(bottom, start, edge.right + 1);
            start = edge.right;
        }
    }

    void drawColumns(int bottom) {
        const VX_BAND& titles = instance_.furtherHeaders.empty() ? instance_.header : *instance_.furtherHeaders.back();
        const int top = vxBandYToClient(instance_, titles, 0);
        for (const Edge& edge : edges_) down(edge.right, top, bottom);
    }

    void drawHeaders() {
        const int top = vxBandYToClient(instance_, instance_.header, 0);
        const int bottom = top + vxSumBandListHeight(instance_) - 1;
        const bool isStacked = !instance_.furtherHeaders.empty();
        across(bottom, left_, right_);
        if (LayoutScale(instance_).isPaper() || isStacked) across(top, left_, right_);
        if (!isStacked) return;
        drawUpperHeader(instance_.header);
        for (std::size_t i = 0; i + 1 < instance_.furtherHeaders.size(); ++i)
            drawUpperHeader(*instance_.furtherHeaders[i]);
    }

    // Draws the grid lines in `band`, a header band above the one with the titles of the columns. A title in `band` can
    // span several columns, which then share one cell.
    void drawUpperHeader(const VX_BAND& band) {
        const Rect area = bandArea(instance_, band);
        const int top = vxBandYToClient(instance_, band, 0), bottom = top + area.height();
        across(bottom, left_, right_);
        for (std::size_t i = 0; i < edges_.size(); ++i)
            if (i + 1 == edges_.size() || !isOneCell(band, edges_[i], edges_[i + 1]))
                down(edges_[i].right, top, bottom);
    }
    // Whether two neighbouring columns share one cell of a header band. A title in this band belongs to one column at
    // most (titleOf()), but can be as wide as several. If each of the two columns has a title of its own, they share a
    // cell if both titles have the same wording. Otherwise they share a cell if the titles above the middles of both
    // columns (titleOver()) have the same wording, or if there are none.
    bool isOneCell(const VX_BAND& band, const Edge& edge, const Edge& next) {
        const VX_GOB_TEXT *own = titleOf(band, edge), *other = titleOf(band, next);
        if (own && other) return vxEvalStringAttr(instance_, own->text) == vxEvalStringAttr(instance_, other->text);
        return titleOver(band, edge) == titleOver(band, next);
    }
    const VX_GOB_TEXT* titleOf(const VX_BAND& band, const Edge& edge) {
        for (const VX_GOB* item : edge.column.items)
            if (const auto* own = as<VX_GOB_TEXT>(item); own && own->band == &band && isShown(instance_, *own))
                return own;
        return nullptr;
    }
    Text titleOver(const VX_BAND& band, const Edge& edge) {
        const int middle = edge.left + (edge.right - edge.left) / 2;
        // Uses an index and no iterator, because expressions may run code that changes the objects.
        for (std::size_t i = 0; i < band.objects.size(); ++i) {
            const auto* title = as<VX_GOB_TEXT>(band.objects[i].get());
            if (!title || !isShown(instance_, *title)) continue;
            const int left = vxObjectXToClient(instance_, vxGetObjectX(instance_, *title), pane_);
            if (middle >= left && middle < left + vxGetObjectWidth(instance_, *title))
                return vxEvalStringAttr(instance_, title->text);
        }
        return {};
    }

    VX_INSTANCE& instance_;
    RowGeometry& rows_;
    DeviceContext& device_;
    const Pane pane_;
    const Region toPaint_;
    const Color color_;
    std::vector<Edge> edges_;
    int left_ = 0, right_ = 0;
};

}  // namespace

bool vxGridLinesShown(const VX_INSTANCE& instance) {
    enum When { always, never, onScreen, onPaper };
    if (!gridOf(instance)) return false;
    const bool isPaper = LayoutScale(instance).isPaper();
    return instance.gridLines == always || (instance.gridLines == onScreen && !isPaper) ||
           (instance.gridLines == onPaper && isPaper);
}

void vxDrawGridLines(VX_INSTANCE& instance, DeviceContext& device, Pane pane) {
    if (vxGridLinesShown(instance)) GridLines(instance, device, pane).draw();
}
