// Writes a grid as one table, normally with a cell for each value. If the user copies the table into a worksheet, each
// cell of the table becomes a cell there.
#include "engine/grid/grid.h"
#include "engine/web/html/table.h"

#include <algorithm>
#include <unordered_map>

namespace {

class GridTableRenderer final : public CvxHTMLTableRenderer {
public:
    explicit GridTableRenderer(std::unique_ptr<CvxHTMLGenArgs> settings)
        : CvxHTMLTableRenderer(std::move(settings), {}) {}

    bool IncludesGob(const VX_GOB& object) const override;
    void BuildColumnBounds() override;
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;

    // Objects need not be aligned exactly with the columns. An object begins in the column in which its first quarter
    // ends. It extends over the next column, too, if it covers more than a quarter of that column, and if the cell
    // there is free.
    int columnUnder(const TableItem& item) const;
    bool reaches(const TableItem& item, int column) const {
        const Rect& place = columns_[column]->own;
        return item.own.right > place.left + place.width() / 4;
    }

private:
    std::vector<const TableItem*> columns_;  // for each column, its object in the detail band
};

class GridTableRegion final : public CvxHTMLTableRegion {
public:
    GridTableRegion(VX_INSTANCE& instance, VX_BAND& band, GridTableRenderer& renderer)
        : CvxHTMLTableRegion(instance, band, renderer), table_(renderer) {
        BuildGrid();
    }

protected:
    void ComputeRowBounds() override;

private:
    void findLines(std::vector<TableItem*> items);
    void widen(TableItem& item);
    bool isFree(int line, int startColumn, int endColumn) const {
        const auto first = owners_.begin() + line * table_.columnCount();
        return std::all_of(first + startColumn, first + endColumn, [](const TableItem* owner) { return !owner; });
    }
    TableItem*& ownerOf(int line, int column) { return owners_[line * table_.columnCount() + column]; }

    GridTableRenderer& table_;
    std::vector<int> middles_;        // for each line, the uppermost middle of its objects
    std::vector<TableItem*> owners_;  // the object in each cell
};

bool GridTableRenderer::IncludesGob(const VX_GOB& object) const {
    const VX_GRID_INFO* grid = gridOf(*instance_);
    return CvxHTMLTableRenderer::IncludesGob(object) && !object.isHiddenWithColumn &&
           (!grid || std::none_of(grid->columns.begin() + grid->shownCount, grid->columns.end(),
                                  [&](const VX_GRID_COLUMN& hidden) { return hidden.object == &object; }));
}

void GridTableRenderer::BuildColumnBounds() {
    std::unordered_map<const VX_GOB*, TableItem*> items;
    for (TableItem& item : items_) items[item.object] = &item;
    std::vector<int> ends;
    const VX_GRID_INFO* grid = gridOf(*instance_);
    for (const VX_GRID_COLUMN& column : grid ? grid->shown() : std::span<const VX_GRID_COLUMN>()) {
        const auto own = items.find(column.object);
        if (own == items.end()) continue;  // the column is not on the page
        if (!ends.empty()) ends.back() = own->second->left;
        ends.push_back(own->second->right);
        columns_.push_back(own->second);
    }
    if (ends.empty()) ends.push_back(1);
    setColumns(std::move(ends));
    for (TableItem& item : items_) item.startColumn = columnUnder(item);
}

int GridTableRenderer::columnUnder(const TableItem& item) const {
    const auto column = std::ranges::upper_bound(columns_, item.own.left + item.own.width() / 4, {},
                                                 [](const TableItem* each) { return each->own.right; });
    return std::clamp(static_cast<int>(column - columns_.begin()), 0, columnCount() - 1);
}

std::unique_ptr<CvxTextRegion> GridTableRenderer::CreateRegion(VX_BAND& band) {
    return std::make_unique<GridTableRegion>(*instance_, band, *this);
}

void GridTableRegion::ComputeRowBounds() {
    std::vector<TableItem*> items = table_.itemsOf(band_);
    findLines(items);
    owners_.assign(static_cast<std::size_t>(rows_) * table_.columnCount(), nullptr);
    std::ranges::stable_sort(items, {}, [](const TableItem* item) { return item->own.left; });
    for (TableItem* item : items) {
        item->beside = nullptr;
        item->endColumn = item->startColumn + 1;
        item->endRow = item->startRow + 1;
        TableItem*& owner = ownerOf(item->startRow, item->startColumn);
        item->isIncluded = !owner;
        if (!owner) {
            owner = item;
            continue;
        }
        TableItem* last = owner;
        while (last->beside) last = last->beside;
        last->beside = item;
    }
    for (TableItem* item : items)
        if (item->isIncluded) widen(*item);
}

// Divides the objects into lines. An object belongs to the same line as others if it begins above the middle of each of
// them.
void GridTableRegion::findLines(std::vector<TableItem*> items) {
    std::ranges::stable_sort(items, {}, [](const TableItem* item) { return item->own.top; });
    for (TableItem* item : items) {
        const int middle = (item->own.top + item->own.bottom) / 2;
        if (middles_.empty() || item->own.top > middles_.back()) middles_.push_back(middle);
        middles_.back() = std::min(middles_.back(), middle);
        item->startRow = static_cast<int>(middles_.size()) - 1;
    }
    rows_ = static_cast<int>(middles_.size());
}

// Extends an object over free cells. Titles may belong to several columns, and high objects to several lines.
void GridTableRegion::widen(TableItem& item) {
    while (item.endColumn < table_.columnCount() && table_.reaches(item, item.endColumn) &&
           isFree(item.startRow, item.endColumn, item.endColumn + 1))
        ownerOf(item.startRow, item.endColumn++) = &item;
    while (item.endRow < rows_ && item.own.bottom > middles_[item.endRow] &&
           isFree(item.endRow, item.startColumn, item.endColumn)) {
        for (int column = item.startColumn; column < item.endColumn; ++column) ownerOf(item.endRow, column) = &item;
        ++item.endRow;
    }
}

}  // namespace

std::unique_ptr<CvxTextRenderer> makeGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings) {
    return std::make_unique<GridTableRenderer>(std::move(settings));
}
