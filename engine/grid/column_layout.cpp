// Places the columns side by side, with space for a line between them. On paper, a column can begin on the next page,
// so that it is not cut off.
#include "engine/expr/attr_value.h"
#include "engine/grid/state.h"
#include "engine/layout/looks.h"
#include "engine/layout/nested.h"
#include "engine/layout/objects.h"
#include "engine/layout/paper.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int gap = 2;  // between columns, in pixels of the screen

// The width of a page without its margins, in pixels of the screen at 100%. Returns 0 if the report is not laid out for
// paper or has newspaper columns.
double pageWidthOf(VX_INSTANCE& instance) {
    if (!targetOf(instance).isPaper() || instance.print.columns > 1) return 0;
    const double scale = vxPrinterScaleX(instance) * vxZoomFactor(instance);
    return vxGetHorizontalExtent(instance).pageWidth / scale;
}

int unitsOf(const ScaledReport& report, const Attr& length) {
    if (!length) return 0;
    const double* literal = std::get_if<double>(&length->literal);
    return literal && !length->tree ? lowInt32(*literal) : vxPixelsToUnitsX(report, numberOf(report, length));
}

// If the source text of a width is a number with an expression, changes the number to the present value of the
// expression.
void vxAttrStoreUnitsText(const ScaledReport& report, Attr& width) {
    if (!width || !width->tree || width->source.view().find(u'\t') == std::u16string_view::npos) return;
    const int units = unitsOf(report, width);
    if (const double* literal = std::get_if<double>(&width->literal); literal && *literal == units) return;
    Attr changed = Attr::make(*width);
    changed->source = unitsText(units, width->source);
    changed->literal = double(units);
    width = changed;
}

// Moves an object by this many units. Definitions can contain any number, so the sum may be out of range.
// nearestInt32() limits it.
void moveBy(const ScaledReport& report, VX_GOB& object, double units) {
    if (auto* line = as<VX_GOB_LINE>(&object)) {
        for (Attr* end : {&line->x1, &line->x2}) storeUnits(*end, nearestInt32(unitsOf(report, *end) + units));
    } else {
        storeUnits(object.x, nearestInt32(unitsOf(report, object.x) + units));
    }
}

void widenBy(const ScaledReport& report, VX_GOB& object, double units) {
    auto* line = as<VX_GOB_LINE>(&object);
    Attr& end = line ? line->x2 : object.width;
    storeUnits(end, std::max(0, nearestInt32(unitsOf(report, end) + units)));
}

enum class Place : std::uint8_t { fillsColumn, keepsDistance, staysWhereItIs };
Place placeOf(ObjectKind kind) {
    switch (kind) {
        case ObjectKind::column:
        case ObjectKind::compute:
        case ObjectKind::text:
        case ObjectKind::tableBlob:
        case ObjectKind::inkPicture:
            return Place::fillsColumn;
        case ObjectKind::ellipse:
        case ObjectKind::line:
        case ObjectKind::rectangle:
        case ObjectKind::roundRectangle:
        case ObjectKind::button:
        case ObjectKind::groupBox:
            return Place::keepsDistance;
        case ObjectKind::bitmap:
        case ObjectKind::graph:
        case ObjectKind::crosstab:
        case ObjectKind::report:
        case ObjectKind::ole:
        case ObjectKind::count:
            break;
    }
    return Place::staysWhereItIs;
}

// Whether this is a header above the titles of the columns. Its titles can span several columns.
bool isUpperHeader(const VX_INSTANCE& instance, const VX_BAND& band) {
    return !instance.furtherHeaders.empty() && kindOf(instance, band) == BandKind::header &&
           &band != instance.furtherHeaders.back().get();
}

// Places columns from left to right, in pixels of the screen at 100%. Otherwise the result would depend on the zoom at
// which columns were moved.
class ColumnLayout {
public:
    ColumnLayout(VX_INSTANCE& instance, bool isFirst) : ColumnLayout(instance, isFirst, 0, pageWidthOf(instance)) {}
    ColumnLayout(VX_INSTANCE& instance, bool isFirst, double left, double pageWidth)
        : instance_(instance),
          isFirst_(isFirst),
          left_(left),
          pageWidth_(pageWidth),
          fullSize_(instance, LayoutScale::ofScreen(instance)),
          firstRow_(instance, 0) {}

    void place(VX_GRID_COLUMN& column) {
        const int width = std::max(0, numberOf(fullSize_, column.object->width));
        startPageFor(width);
        const int units = vxPixelsToUnitsX(fullSize_, x_);
        const double moved = double(units) - unitsOf(fullSize_, column.object->x);
        vxAttrStoreUnitsText(fullSize_, column.object->width);
        const int widthInUnits = unitsOf(fullSize_, column.object->width);
        for (VX_GOB* item : column.items) {
            if (item->sizeToDisplay) continue;
            const Place place = placeOf(item->kind);
            if (place == Place::keepsDistance && !isFirst_) moveBy(fullSize_, *item, moved);
            if (place != Place::fillsColumn) continue;
            storeUnits(item->x, units);
            if (item != column.object && !isUpperHeader(instance_, *item->band)) storeUnits(item->width, widthInUnits);
        }
        if (width > 0) x_ += width + gap;
    }

    int end() const { return x_; }  // where the gap to the right of the last column ends

private:
    // Begins a new page if the column does not fit on the rest of this one. So only columns that do not fit on an empty
    // page are cut off.
    void startPageFor(int width) {
        if (pageWidth_ < 1) return;
        const double x = left_ + x_, page = std::floor(x / pageWidth_), start = std::ceil(page * pageWidth_) + gap;
        if (x + width > (page + 1) * pageWidth_ && x > start)
            x_ = static_cast<int>(std::ceil((page + 1) * pageWidth_ - left_)) + gap;
    }

    VX_INSTANCE& instance_;
    // Whether this is the first layout. In the first one, shapes and buttons stay where the definition has them. Later
    // they move with their column.
    const bool isFirst_;
    // The distance from the left edge of the first page to the grid, and the width of a page.
    const double left_, pageWidth_;
    const ScaledReport fullSize_;
    const EvaluationRow firstRow_;
    int x_ = gap;
};

// Remembers the positions and widths of the objects, and restores them in its destructor.
class PlacesBack {
public:
    explicit PlacesBack(std::span<const VX_GRID_COLUMN> columns) {
        for (const VX_GRID_COLUMN& column : columns)
            for (VX_GOB* item : column.items) {
                auto* line = as<VX_GOB_LINE>(item);
                for (Attr* place : {line ? &line->x1 : &item->x, line ? &line->x2 : &item->width})
                    before_.emplace_back(place, *place);
            }
    }
    ~PlacesBack() {
        for (auto& [place, before] : before_) *place = std::move(before);
    }
    PlacesBack(const PlacesBack&) = delete;
    PlacesBack& operator=(const PlacesBack&) = delete;

private:
    std::vector<std::pair<Attr*, Attr>> before_;
};

class GridOnPages final : public ColumnsOnPages {
public:
    GridOnPages(VX_INSTANCE& instance, std::span<VX_GRID_COLUMN> columns, double left, double pageWidth)
        : placesBack_(columns) {
        ColumnLayout layout(instance, false, left, pageWidth);
        for (VX_GRID_COLUMN& column : columns) layout.place(column);
        const double end = left + layout.end(), lastPage = std::floor((end - gap - 1) / pageWidth);
        isOnOnePage_ = lastPage <= std::floor(left / pageWidth);
        // The grid line after the last column is cut off if it would need a page of its own.
        width_ = static_cast<int>(std::min(end, (lastPage + 1) * pageWidth) - left);
    }
    int width() const override { return width_; }
    bool isOnOnePage() const { return isOnOnePage_; }

private:
    const PlacesBack placesBack_;
    int width_ = 0;
    bool isOnOnePage_ = true;
};

// Numbers the tab stops from left to right. Does nothing if a visible column object is written from right to left.
void vxGridRenumberTabOrder(const VX_GRID_INFO& grid) {
    const auto isRightToLeft = [](const VX_GRID_COLUMN& column) {
        return column.object->kind == ObjectKind::column && column.object->rightToLeft;
    };
    if (std::ranges::any_of(grid.shown(), isRightToLeft)) return;
    int number = 0;
    for (const VX_GRID_COLUMN& column : grid.shown()) {
        auto* shown = as<VX_GOB_COLUMN>(column.object);
        if (!shown || shown->tabSequence == 0 || shown->tabSequence == VX_GOB_COLUMN::noTabStop) continue;
        shown->tabSequence = number += 10;
    }
}

void layOutColumns(VX_INSTANCE& instance, bool isFirst) {
    if (!gridOf(instance)) return;
    VX_GRID_INFO& grid = *instance.grid->grid;
    {
        ColumnLayout layout(instance, isFirst);
        for (VX_GRID_COLUMN& column : grid.columns) layout.place(column);
    }
    vxGridRenumberTabOrder(grid);
    vxComputeReportWidth(instance);
    vxLayoutRows(instance);
}

}  // namespace

std::unique_ptr<ColumnsOnPages> gridOnPages(VX_INSTANCE& instance, double left, double pageWidth) {
    if (!gridOf(instance) || pageWidth < 1) return nullptr;
    VX_GRID_INFO& grid = *instance.grid->grid;
    const std::span shown = std::span(grid.columns).first(grid.shownCount);
    auto placed = std::make_unique<GridOnPages>(instance, shown, left, pageWidth);
    return placed->isOnOnePage() ? nullptr : std::move(placed);
}

void gridFirstLayout(VX_INSTANCE& instance) { layOutColumns(instance, true); }
void vxGridLayoutColumns(VX_INSTANCE& instance) { layOutColumns(instance, false); }

bool gridResizeColumn(VX_INSTANCE& instance, int index, int edge) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid || index < 0 || index >= grid->shownCount) return false;
    const EvaluationRow firstRow(instance, 0);
    VX_GOB& column = *grid->columns[index].object;
    const int left = vxObjectXToClient(instance, vxGetObjectX(instance, column), paneAt(targetOf(instance), edge));
    const int before = unitsOf(instance, column.width), after = vxPixelsToUnitsX(instance, std::max(0, edge - left));
    const double by = double(after) - before;
    if (by == 0) return false;

    // Make the changes that vxGridLayoutColumns() does not make, such as the widths of pictures and of titles above
    // several columns.
    const Rect place = designedRect(column);
    forEachObject(instance, [&](VX_GOB& object) {
        const Rect title = designedRect(object);
        const bool isAbove = object.kind == ObjectKind::text && isUpperHeader(instance, *object.band) &&
                             title.left <= place.right && place.left <= title.right;
        if (isAbove) widenBy(instance, object, by);
    });
    for (VX_GOB* item : grid->columns[index].items)
        if (placeOf(item->kind) != Place::fillsColumn && !item->sizeToDisplay) widenBy(instance, *item, by);
    for (std::size_t i = std::size_t(index) + 1; i < grid->columns.size(); ++i)
        for (VX_GOB* item : grid->columns[i].items)
            if (placeOf(item->kind) == Place::staysWhereItIs && !item->sizeToDisplay) moveBy(instance, *item, by);
    column.width = Attr::make(*column.width);
    column.width->source = Text();  // the new width replaces an expression
    storeUnits(column.width, after);
    vxGridLayoutColumns(instance);
    return true;
}
