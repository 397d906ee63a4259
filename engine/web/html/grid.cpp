// Writes a grid with a small table in each cell. So the objects of one column need not be aligned with those of the
// others.
#include "engine/grid/grid.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/web/html/table.h"

#include <algorithm>

namespace {

// The columns of the table layout (engine/markup/table_layout.h) that one column of the grid covers. Empty if there are
// none, or if an earlier column of a crosstab covers them, too.
struct Extent {
    int first = -1, end = -1;
    bool isNone() const { return first < 0; }
    bool lies(const Extent& within) const { return first >= within.first && end <= within.end; }
};

class CvxHTMLGridRenderer final : public CvxHTMLTableRenderer {
public:
    explicit CvxHTMLGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings)
        : CvxHTMLTableRenderer(std::move(settings), {}) {}

    void BeginDocument() override;
    std::unique_ptr<CvxTextRegion> CreateRegion(VX_BAND& band) override;
    bool IncludesGob(const VX_GOB& object) const override;

    void startFooterTable();
    const std::vector<Extent>& columnExtents() const { return columnExtents_; }
    bool isShownIn(const Extent& extent, const TableItem& item) const;

private:
    void findExtents();

    std::vector<Extent> columnExtents_;  // for each column of the grid
};

class CvxHTMLGridRegion final : public CvxHTMLTableRegion {
public:
    CvxHTMLGridRegion(VX_INSTANCE& instance, VX_BAND& band, CvxHTMLGridRenderer& renderer)
        : CvxHTMLTableRegion(instance, band, renderer), grid_(renderer) {
        BuildGrid();
    }
    void RenderRow(int row, bool isOnce, int limit) override;

private:
    void writeColumn(const Extent& extent, const Content& content);
    void writeObject(const TableItem& item, const Content& content);
    void startCell(const TableItem& item, const Content& content, HtmlStyle& style);

    CvxHTMLGridRenderer& grid_;
};

bool isRightOfFirst(VX_INSTANCE& instance, const VX_GOB& object) {
    const VX_GOB& first = *gridOf(instance)->columns.front().object;
    const int left = vxGetObjectX(instance, object) - vxGetObjectX(instance, first);
    return left > 1 && left + vxGetObjectWidth(instance, object) > vxGetObjectWidth(instance, first) + 1;
}

void CvxHTMLGridRenderer::BeginDocument() {
    CvxHTMLPageRenderer::BeginDocument();
    layOut();
    findExtents();
    const bool hasLines = vxGridLinesShown(*instance_);
    HtmlStyle style = styleOfTable();
    style.collapsesBorders = hasLines;
    const std::u16string name = htmlArgs_->webOrvex ? GetControlName() : std::u16string();
    writer().WriteTableStart({.hasBorder = true,
                              .border = int{hasLines},
                              .spacing = 0,
                              .padding = 0,
                              .width = tableWidth(),
                              .hasAllRules = hasLines,
                              .id = name},
                             &style);
}

std::unique_ptr<CvxTextRegion> CvxHTMLGridRenderer::CreateRegion(VX_BAND& band) {
    return std::make_unique<CvxHTMLGridRegion>(*instance_, band, *this);
}

// Leaves out the objects of hidden columns. If any column is hidden, also leaves out objects that belong to no column,
// such as buttons outside the rows.
bool CvxHTMLGridRenderer::IncludesGob(const VX_GOB& object) const {
    if (!CvxHTMLTableRenderer::IncludesGob(object)) return false;
    const VX_GRID_INFO& grid = *gridOf(*instance_);
    if (grid.shownCount == static_cast<int>(grid.columns.size())) return true;
    return std::ranges::any_of(grid.shown(), [&](const VX_GRID_COLUMN& column) {
        return std::ranges::find(column.items, &object) != column.items.end();
    });
}

void CvxHTMLGridRenderer::findExtents() {
    const auto& columns = gridOf(*instance_)->columns;
    columnExtents_.assign(columns.size(), {});
    for (std::size_t i = 0; i < columns.size(); ++i) {
        Extent& extent = columnExtents_[i];
        for (const TableItem& item : items_) {
            if (std::ranges::find(columns[i].items, item.object) == columns[i].items.end()) continue;
            if (!item.isIncluded || (i == 0 && isRightOfFirst(*instance_, *item.object))) continue;
            extent.first = extent.isNone() ? item.startColumn : std::min(extent.first, item.startColumn);
            extent.end = std::max(extent.end, item.endColumn);
        }
        const bool isCovered = std::any_of(columnExtents_.begin(), columnExtents_.begin() + static_cast<long>(i),
                                           [&](const Extent& before) { return extent.lies(before); });
        if (instance_->processing == Processing::crosstab && isCovered) extent = {};
    }
}

// Whether an object is shown in this column of the grid. An object can reach into the next column, so that the extents
// of the two columns overlap. If the left edge of an object is in the extents of several columns, the object is shown
// in the one that lists it in VX_GRID_COLUMN::items. If none of them does, it is shown in the first one.
bool CvxHTMLGridRenderer::isShownIn(const Extent& extent, const TableItem& item) const {
    const auto& columns = gridOf(*instance_)->columns;
    const Extent* place = nullptr;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const Extent& other = columnExtents_[i];
        if (other.isNone() || item.startColumn < other.first || item.startColumn >= other.end) continue;
        if (std::ranges::find(columns[i].items, item.object) != columns[i].items.end()) return &other == &extent;
        if (!place) place = &other;
    }
    return place == &extent;
}

void CvxHTMLGridRenderer::startFooterTable() {
    writer().WriteTableEnd();
    HtmlStyle style = styleOfTable();
    const std::u16string name = htmlArgs_->webOrvex ? GetControlName() : std::u16string();
    writer().WriteTableStart(
        {.hasBorder = true, .border = 0, .spacing = 0, .padding = 0, .width = tableWidth(), .id = name}, &style);
    writeColumns();
}

void CvxHTMLGridRegion::RenderRow(int row, bool isOnce, int limit) {
    if (rows_ == 0) return;
    if (&band_ == &instance_.footer) {  // its objects need not be aligned with the columns
        grid_.startFooterTable();
        return CvxHTMLTableRegion::RenderRow(row, isOnce, limit);
    }
    Content content{row, isOnce, 0};
    HtmlStyle style = styleOfRegion(content.color);
    page_.writer().WriteRowStart(&style, page_.GetBandName(band_, row));
    for (const Extent& extent : grid_.columnExtents()) writeColumn(extent, content);
    page_.writer().WriteLineEnd();
    page_.writer().WriteRowEnd();
    page_.writer().WriteLineEnd();
}

void CvxHTMLGridRegion::writeColumn(const Extent& extent, const Content& content) {
    CvxHTML32& writer = page_.writer();
    writer.WriteLineEnd();
    writer.WriteText(u"    ");
    writer.writeMarkup(u"<TD HEIGHT=100%>");
    if (!extent.isNone()) {
        writer.writeMarkup(u"<TABLE HEIGHT=100% CELLSPACING=1>");
        for (int line = 0; line < rows_; ++line) {
            writer.WriteRowStart();
            for (int column = extent.first; column < extent.end; ++column) {
                const Cell& cell = cellsOf(line)[column];
                if (cell.item && cell.isFirst && grid_.isShownIn(extent, *cell.item)) writeObject(*cell.item, content);
            }
            writer.WriteRowEnd();
        }
        writer.writeMarkup(u"</TABLE>");
    }
    writer.WriteCellEnd();
}

void CvxHTMLGridRegion::writeObject(const TableItem& item, const Content& content) {
    const VX_GOB& object = *item.object;
    HtmlStyle style;
    const Text text = page_.RenderObject(object, style, content.row, content.color);
    const EvaluationRow scope(instance_, std::max(0, rowShownBy(instance_, object, content.row)));
    CvxHTML32& writer = page_.writer();
    if (!page_.IsObjectShown(object, style)) {
        writer.WriteCellStart({}, nullptr);
        writer.WriteText(u" ");
        return writer.WriteCellEnd();
    }
    startCell(item, content, style);
    style.isHeading = content.isOnce && object.kind == ObjectKind::text;
    page_.RenderObjectByKind(object, style, text);
    writeEnd(content.isOnce);
}

// Begins the cell of an object. If the object counts as a text for WriteCellEvents(), the cell gets the style and the
// event handlers of the object.
void CvxHTMLGridRegion::startCell(const TableItem& item, const Content& content, HtmlStyle& style) {
    const VX_GOB& object = *item.object;
    const std::optional<std::u16string> events = page_.WriteCellEvents(object, style);
    const bool isText = events && (object.kind == ObjectKind::column || object.kind == ObjectKind::compute ||
                                   object.kind == ObjectKind::text);
    if (style.height == HtmlStyle::notGiven && rows_ > 1 && isText)
        style.height = numberOf(page_.onPage(), object.height);
    style.verticalAlignment = HtmlStyle::VerticalAlignment::top;
    HtmlStyle plain;
    plain.verticalAlignment = HtmlStyle::VerticalAlignment::top;
    const CvxHTML32::Cell cell{.events = events ? std::u16string_view(*events) : std::u16string_view(),
                               .rows = item.endRow - item.startRow,
                               .keepsLine = page_.settings().htmlTableNoWrap};
    HtmlStyle& used = events && object.kind != ObjectKind::button ? style : plain;
    content.isOnce ? page_.writer().WriteHeaderCellStart(cell, &used) : page_.writer().WriteCellStart(cell, &used);
}

}  // namespace

bool columnsHaveTables(VX_INSTANCE& instance) {
    const VX_GRID_INFO* grid = gridOf(instance);
    if (!grid || !behaves(u"HTMLEnhancedGrid")) return false;
    const EvaluationRow firstRow(instance, 0);
    return grid->columns.empty() || std::ranges::none_of(grid->columns.front().items, [&](const VX_GOB* item) {
               return item->band != &instance.footer && isRightOfFirst(instance, *item);
           });
}

std::unique_ptr<CvxTextRenderer> makeEnhancedGridRenderer(std::unique_ptr<CvxHTMLGenArgs> settings) {
    return std::make_unique<CvxHTMLGridRenderer>(std::move(settings));
}
