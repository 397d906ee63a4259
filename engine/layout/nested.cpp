#include "engine/layout/nested.h"

#include "engine/layout/bands.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/layout/state.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/units.h"
#include "platform/settings/settings.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <utility>

namespace {

std::uint64_t definitionChanges(VX_INSTANCE& instance) {
    const std::uint64_t own = layoutState(instance).definitionChanges;
    return isNestedChild(instance) ? own + definitionChanges(*instance.nest->parent) : own;
}

}  // namespace

// The positions of a nested report's rows while its parent shows it. `preview` has the positions for the preview, and
// `printer` those for all other media, including the screen. `scale` is the scale for which they were computed, and
// `definition` the result of definitionChanges() at that time.
struct ChildPlaces {
    struct Places {
        Places(VX_INSTANCE& child, Medium kind) : rows(child, kind) {}
        RowGeometry rows;
        std::optional<LayoutScale> scale;
        std::uint64_t definition = 0;
    };
    std::unique_ptr<Places> printer, preview;
};

// Gives access to the child that an object shows in a row. While the child is laid out or drawn in its parent, it has
// the scale of the parent.
class LaidOutChild {
public:
    LaidOutChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row)
        : child_(withChild(parent, object, row), object, row) {
        if (!child_) return;
        scale_.emplace(*child_, parent);
        LayoutState& state = layoutState(*child_);
        geometryBefore_ = std::exchange(state.apart, &geometry());
        columnsBefore_ = std::exchange(child_->print.columns, 1);
    }
    ~LaidOutChild() {
        if (!child_) return;
        child_->print.columns = columnsBefore_;
        layoutState(*child_).apart = geometryBefore_;
    }
    LaidOutChild(const LaidOutChild&) = delete;
    LaidOutChild& operator=(const LaidOutChild&) = delete;

    explicit operator bool() const { return bool(child_); }
    VX_INSTANCE& operator*() const { return *child_; }

private:
    static VX_INSTANCE& withChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row) {
        vxNestCreateChild(parent, object, row);
        return parent;
    }
    RowGeometry& geometry() {
        RoomState<ChildPlaces>& kept = child_->rows.view->childPlaces;
        ChildPlaces& places = kept ? *kept : kept.make();
        const LayoutScale scale(*child_);
        const bool isPreview = scale.medium == Medium::preview;
        std::unique_ptr<ChildPlaces::Places>& found = isPreview ? places.preview : places.printer;
        if (!found)
            found = std::make_unique<ChildPlaces::Places>(*child_, isPreview ? Medium::preview : Medium::printer);
        const std::uint64_t definition = definitionChanges(*child_);
        if (found->scale != scale || found->definition != definition) found->rows.forget();
        found->scale = scale;
        found->definition = definition;
        return found->rows;
    }

    EnteredChild child_;
    std::optional<TemporaryLayoutScale> scale_;
    int columnsBefore_ = 0;
    RowGeometry* geometryBefore_ = nullptr;
};

namespace {

// The position of a child in its parent, in the pixels in which rows are laid out.
struct Extent {
    int page = 0;    // the page on which the child begins, counted from the page of the row
    int taken = 0;   // height that is already used on this page, above the child
    int height = 0;  // includes the space that is left empty if the child begins on a new page
};

Extent layOut(VX_INSTANCE& child, const VX_GOB_REPORT& object, PagePlace place) {
    RowGeometry& rows = geometryOf(child);
    LayoutTarget& target = rows.target;
    target.printedArea.height = place.page;
    Extent extent;
    if (place.page > 0) extent = {place.top / place.page, place.top % place.page};
    target.taken = extent.taken;  // don't reset it first: each change lays out all lines again
    if (rows.rowCount() == 0) {
        target.taken = 0;
        return {};
    }
    // The headers of a child are never left alone at the end of a page.
    int empty = 0;
    if (extent.taken > 0 && (object.newPage || rows.lineOf(0).page > 0)) {
        empty = place.page - extent.taken;
        ++extent.page;
        extent.taken = target.taken = 0;
    }
    const int further = rows.pageCount() - 1;
    const int fixedBands = vxSumBandListHeight(child) + std::max(0, vxUnitsToPixelsY(child, child.footer.height));
    const int endOnLastPage = fixedBands + rows.totalHeight() - further * rows.pageHeight();
    extent.height = empty + further * place.page + endOnLastPage - extent.taken;
    return extent;
}

}  // namespace

// Nested reports that can be wider than the objects that show them

namespace {

struct PagesOfChild {
    double scale = 1;      // pixels of the page for one pixel of the screen at 100%
    double pageWidth = 0;  // in pixels of the screen; 0 if columns do not continue on further pages
};

PagesOfChild pagesOf(VX_INSTANCE& instance) {
    if (isNestedChild(instance)) return pagesOf(*instance.nest->parent);
    if (!LayoutScale(instance).isPaper() || instance.print.columns > 1 || isLabelReport(instance)) return {};
    const double scale = vxPrinterScaleX(instance) * vxZoomFactor(instance);
    return {scale, targetOf(instance).area().width / scale};
}

// Whether another object is to the right of a nested report. If so, the nested report must not get wider than designed.
bool hasNeighbourBehind(VX_INSTANCE& parent, const VX_GOB_REPORT& object) {
    const Rect own = designedRect(object);
    return std::ranges::any_of(object.band->objects, [&](const auto& other) {
        const Rect box = designedRect(*other);
        return other.get() != &object && !other->sizeToDisplay && !isHidden(parent, *other) && box.left >= own.right &&
               box.top < own.bottom && own.top < box.bottom;
    });
}

constexpr int lineBehindColumns = 2;

// The width of a crosstab, or 0 for other reports. The columns of a crosstab depend on its rows, so it can be wider
// than the rectangle of its object.
int ownWidth(VX_INSTANCE& child) {
    if (child.processing != Processing::crosstab) return 0;
    return vxUnitsToPixelsX(child, child.rightmostEdge) + lineBehindColumns;
}

// Arranges the columns of a grid or crosstab on pages. Returns null if they keep their positions from the screen.
std::unique_ptr<ColumnsOnPages> columnsOnPages(VX_INSTANCE& child, const PagesOfChild& pages) {
    const ColumnsOnPages::Placer place = layoutState(child).placeOnPages;
    return place ? place(child, targetOf(child).before / pages.scale, pages.pageWidth) : nullptr;
}

}  // namespace

void placeColumnsOnPages(VX_INSTANCE& grid, ColumnsOnPages::Placer placer) { layoutState(grid).placeOnPages = placer; }

int vxNestedReportWidth(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, int x) {
    const PagesOfChild pages = pagesOf(parent);
    const int before = targetOf(parent).before + x;
    const LaidOutChild child(parent, object, row);
    if (!child) return 0;
    targetOf(*child).before = before;
    const auto columns = columnsOnPages(*child, pages);
    const int width = columns ? static_cast<int>(columns->width() * pages.scale)
                              : std::max(ownWidth(*child), rightEdgeOfChildren(*child));
    const bool keepsToBox = width > vxGetObjectWidth(parent, object) && hasNeighbourBehind(parent, object);
    return keepsToBox ? 0 : width;
}

int rightEdgeOfChildren(VX_INSTANCE& parent) {
    int edge = 0;
    if (!parent.hasReports || !parent.rows.set) return edge;
    const int row = parent.evaluationRow() < parent.rows.set->count() ? std::max(0, parent.evaluationRow()) : 0;
    const EvaluationRow scope(parent, row);
    const bool isPaper = LayoutScale(parent).isPaper();
    forEachObject(parent, [&](const VX_GOB& object) {
        const auto* report = as<VX_GOB_REPORT>(&object);
        if (!report || isHidden(parent, object)) return;
        // On the screen, don't create a child only to find out its width.
        if (!isPaper && !vxNestGetChildEntry(parent, object, row)) return;
        ObjectBoxes boxes(parent, *object.band, row);
        const int x = boxes.leftOf(boxes.placeOf(object));
        if (const int width = vxNestedReportWidth(parent, *report, row, x)) edge = std::max(edge, x + width);
    });
    return edge;
}

// A chart has no bands to measure. It fills the rectangle of its object.
static bool fillsItsPlace(const LaidOutChild& child) { return child && (*child).processing == Processing::graph; }

std::optional<int> heightOfChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, PagePlace place) {
    const LaidOutChild child(parent, object, row);
    if (!child || fillsItsPlace(child)) return {};
    return layOut(*child, object, place).height;
}

void readChildrenInView(VX_INSTANCE& parent) {
    const NestedRows* const children = parent.rows.view ? parent.rows.view->children.get() : nullptr;
    if (!children || children->dropped.empty()) return;
    const RowsShown shown = vxComputeVisibleRows(parent);
    const int last = std::min(shown.last + 1, parent.rows.set->count() - 1);
    for (std::size_t i = 0; i < parent.detail.objects.size(); ++i) {
        const auto* object = as<VX_GOB_REPORT>(parent.detail.objects[i].get());
        if (!object || !object->heightAutosize || isHidden(parent, *object)) continue;
        for (int row = std::max(0, shown.first); row <= last; ++row) {
            vxNestCreateChild(parent, *object, row);
            checkPinned();
        }
    }
}

bool vxPageBreakForNestedReport() {
    static const bool breaks = [] {
        constexpr std::size_t longest = 9;
        const std::string value = environmentVariable("KR_NoPageBreakForNestedReport").value_or("");
        return value.size() > longest || std::atoi(value.c_str()) == 0;
    }();
    return breaks;
}

// Lays out the child for the current page of its parent. `area` becomes the page of the child.
ChildInView::ChildInView(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, const Rect& box) {
    RowGeometry& around = geometryOf(parent);
    const bool flows =
        object.heightAutosize && object.band == &parent.detail && !fillsItsPlace(LaidOutChild(parent, object, row));
    Extent extent;
    PagePlace place;
    Rect area = box;
    {
        const TemporaryLayoutScale printer(parent, LayoutScale(parent).asPrinted());
        if (flows) {
            ObjectBoxes boxes(parent, parent.detail, row);
            place = around.placeOnPage(row);
            if (place.page > 0) place.top += boxes[boxes.placeOf(object)].top;
        }
        const LaidOutChild child(parent, object, row);
        if (!child) return;
        extent = layOut(*child, object, place);
        if ((*child).processing == Processing::grid) area.right += lineBehindColumns;
    }
    const int page = place.page > 0 ? around.target.scroll.page - around.lineOf(row).page - extent.page : 0;
    if (place.page > 0) {
        const Rect rows = bandClip(parent, parent.detail, Pane::left).bounds();
        area.top = std::max(area.top, rows.top + 1);
        area.bottom = std::min(area.bottom, rows.bottom);
    }
    // The child is cut off at the right edge of the page.
    ObjectBoxes boxes(parent, *object.band, row);
    const int x = boxes.leftOf(boxes.placeOf(object));
    if (const LayoutTarget& paper = around.target; paper.isPaper())
        area.right = std::min(area.right, box.left - x + paper.scroll.pageLeft + paper.area().width);
    if (page < 0 || area.empty()) return;

    child_ = std::make_unique<LaidOutChild>(parent, object, row);
    RowGeometry& rows = geometryOf(**child_);
    LayoutTarget& target = rows.target;
    target.client = around.target.client;
    target.printedArea.height = place.page;
    target.taken = extent.taken;
    target.margins = {area.left, area.top, 0, 0};
    target.page = {area.right, area.bottom};
    target.scroll = {.page = page};
    if (rows.rowCount() > 0 && page < rows.pageCount()) area_ = area;
    const PagesOfChild pages = pagesOf(parent);
    if (pages.pageWidth > 0 && vxNestedReportWidth(parent, object, row, x) > 0)
        columns_ = columnsOnPages(**child_, pages);
}

ChildInView::~ChildInView() = default;
VX_INSTANCE& ChildInView::operator*() const { return **child_; }
