#include "engine/layout/viewport.h"

#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/symbols.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/layout/state.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"

#include <algorithm>

namespace {

int limited(int position) { return std::clamp(position, -32767, 32767); }
Rect limited(const Rect& area) {
    return {limited(area.left), limited(area.top), limited(area.right), limited(area.bottom)};
}

// Returns the rectangle of an object in its band. If the band shows several rows side by side, `row` is the first of
// them. But in a label report, `row` is the row of the label.
Rect boxInBand(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    ObjectBoxes boxes(instance, *object.band, row);
    return boxes[boxes.placeOf(object)];
}

// The position in RowGeometry of a band that belongs to a row, such as a group header. 0 if the band does not scroll
// with the rows.
int topOfBand(VX_INSTANCE& instance, const VX_BAND& band, int row) {
    RowGeometry& rows = geometryOf(instance);
    if (&band == &instance.detail) return std::max(0, rows.lineOf(row).top);
    if (&band == &instance.summary) return rows.summary().top;
    for (int group = 0; group < static_cast<int>(instance.groups.size()); ++group) {
        const VX_GROUP& bands = *instance.groups[group];
        if (&band == &bands.header) return rows.groupHeader(row, group).top;
        if (&band == &bands.trailer) return rows.groupTrailer(row, group).top;
    }
    return 0;
}

Rect inClient(VX_INSTANCE& instance, const VX_BAND& band, const Rect& box, int y, Pane pane) {
    return box.movedBy(vxObjectXToClient(instance, 0, pane), vxBandYToClient(instance, band, y));
}

// Cuts an area at an object that covers a part of it. Returns the part to the left of the object. If there is none,
// returns the part to the right of it, which can be empty, too. An area that the object does not touch stays whole. But
// if the object touches only its left or right edge, the result is empty.
Rect leftBeside(Rect area, const Rect& cover) {
    const bool isApart =
        cover.right < area.left || area.right < cover.left || cover.bottom < area.top || area.bottom < cover.top;
    if (isApart) return area;
    if (area.right > cover.left && area.left < cover.left)
        area.right = cover.left;
    else if (area.left < cover.right && cover.right < area.right)
        area.left = cover.right;
    else
        area.right = area.left;
    return area;
}

Rect withinPane(const LayoutTarget& target, Rect area, Pane pane) {
    if (target.scroll.split <= 0) return area;
    if (pane == Pane::left) {
        area.right = std::min(area.right, target.scroll.split);
    } else {
        area.right = std::min(area.right, target.client.width);
        area.left = std::max(area.left, rightPaneLeft(target));
    }
    return area;
}

}  // namespace

// Rows

RowsShown vxComputeVisibleRows(VX_INSTANCE& instance) {
    if (instance.richTextView) {  // a rich text report shows one document at a time
        const std::optional<int> evaluated = instance.richTextView->evaluatedRow();
        const int row = evaluated ? *evaluated : exprState(instance).edit->currentRow(instance);
        return {row, row};
    }
    RowGeometry& rows = geometryOf(instance);
    if (rows.rowCount() == 0) return {};
    const ScrollPosition& scroll = rows.target.scroll;
    if (rows.target.isPaper()) {
        const RowGeometry::Page page = rows.page(rows.nearestPage(scroll.page));
        return {page.firstRow, page.lastRow};
    }
    const int first = rows.firstRowAt(scroll.y);
    return {first, std::max(first, rows.lastRowEndingAt(scroll.y + rows.pageHeight()))};
}

RowsShown rowsToPaint(VX_INSTANCE& instance) {
    RowGeometry& rows = geometryOf(instance);
    if (instance.richTextView || !rows.target.isPaper()) return vxComputeVisibleRows(instance);
    const RowGeometry::Page page = rows.page(rows.nearestPage(rows.target.scroll.page));
    return {page.from, page.lastRow};
}

bool isOnScreen(VX_INSTANCE& instance, int row) {
    const RowsShown shown = rowsToPaint(instance);
    const int besides = std::max(1, instance.rowsPerDetail);
    // Rows that are far away can't be on the screen, so they need not be laid out.
    if (row - besides > shown.last || row + besides < shown.first) return false;
    const RowLine line = geometryOf(instance).lineOf(row);
    return line.exists() && line.last >= shown.first && line.first <= shown.last + 1;
}

std::optional<Rect> vxRowRect(VX_INSTANCE& instance, int row) {
    if (!isOnScreen(instance, row)) return {};
    const RowLine line = geometryOf(instance).lineOf(row);
    const int top = vxBandYToClient(instance, instance.detail, line.top);
    return limited({0, top, targetOf(instance).client.width, top + line.height});
}

std::optional<Rect> vxLabelRowRect(VX_INSTANCE& instance, int row) {
    const RowLine line = geometryOf(instance).lineOf(row);
    if (!line.exists()) return {};
    return limited(inClient(instance, instance.detail, labelCell(instance, row), line.top, Pane::left));
}

// Items

bool isTabStop(const VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const bool isInRow = column.band == &instance.detail || instance.processing == Processing::richText;
    return isInRow && column.tabSequence != 0 && column.tabSequence != VX_GOB_COLUMN::noTabStop &&
           !isLabelReport(instance) && !isNestedChild(instance);
}

const TabOrder& tabOrder(VX_INSTANCE& instance) {
    std::unique_ptr<TabOrder>& order = layoutState(instance).tabOrder;
    if (order) return *order;
    order = std::make_unique<TabOrder>();
    forEachObject(instance, [&](VX_GOB& object) {
        if (auto* column = as<VX_GOB_COLUMN>(&object)) order->columns.push_back(column);
    });
    if (instance.richText)
        for (const auto& field : instance.richText->columns) order->columns.push_back(as<VX_GOB_COLUMN>(field.get()));
    const auto isStop = [&](const VX_GOB_COLUMN* column) { return isTabStop(instance, *column); };
    const auto others = std::ranges::stable_partition(order->columns, isStop);
    std::ranges::stable_sort(order->columns.begin(), others.begin(), {}, &VX_GOB_COLUMN::tabSequence);
    order->stops = static_cast<int>(others.begin() - order->columns.begin());
    return *order;
}

std::optional<RowColumn> vxNupToRowColumn(VX_INSTANCE& instance, Item item) {
    const TabOrder& order = tabOrder(instance);
    if (item.stop < 0 || item.stop >= static_cast<int>(order.columns.size())) return {};
    const VX_GOB_COLUMN& object = *order.columns[item.stop];
    return RowColumn{rowShownBy(instance, object, item.row), object.column};
}

std::optional<Item> vxRowColumnToNup(VX_INSTANCE& instance, RowColumn place) {
    const int first = rowsBeside(instance, place.row).first;
    const TabOrder& order = tabOrder(instance);
    for (int i = 0; i < static_cast<int>(order.columns.size()); ++i) {
        const Item item = {first, i};
        if (vxNupToRowColumn(instance, item) == place) return item;
    }
    return {};
}

std::optional<Rect> vxItemRect(VX_INSTANCE& instance, int row, const VX_GOB& object, Pane pane) {
    const bool showsValue = object.kind == ObjectKind::column || object.kind == ObjectKind::tableBlob ||
                            object.kind == ObjectKind::inkPicture;
    if (!showsValue || !isOnScreen(instance, row)) return {};
    const RowLine line = geometryOf(instance).lineOf(row);
    const Rect box = boxInBand(instance, object, isLabelReport(instance) ? row : line.first);
    const bool isDetail = movesWithRows(kindOf(instance, *object.band));
    return limited(inClient(instance, *object.band, box, isDetail ? line.top : 0, pane));
}

Rect vxObjectClientRect(VX_INSTANCE& instance, const VX_GOB& object, int row, Pane pane) {
    if (object.sizeToDisplay) return displayArea(instance, pane);
    const int first = geometryOf(instance).lineOf(row).first;
    const Rect box = boxInBand(instance, object, isLabelReport(instance) || first < 0 ? row : first);
    return inClient(instance, *object.band, box, topOfBand(instance, *object.band, row), pane);
}

std::optional<Rect> vxItemEditRect(VX_INSTANCE& instance, Item item, Pane pane, bool onlyRowsShown) {
    const TabOrder& order = tabOrder(instance);
    if (item.stop < 0 || item.stop >= static_cast<int>(order.columns.size())) return {};
    // Take the object now, because from here on the program may change the tab order.
    const VX_GOB_COLUMN& object = *order.columns[item.stop];
    if (onlyRowsShown && !isOnScreen(instance, item.row)) return {};

    const RowLine line = geometryOf(instance).lineOf(item.row);
    const EvaluationRow scope(instance, rowShownBy(instance, object, item.row));
    ObjectBoxes boxes(instance, *object.band, line.first);
    const std::size_t place = boxes.placeOf(object);
    if (!line.exists() || line.height <= 0 || !boxes.isVisible(place)) return {};

    constexpr int minHeight = 2;
    Rect area = inClient(instance, *object.band, boxes[place], line.top, pane);
    area.bottom = std::max(area.bottom, area.top + minHeight);
    area = withinPane(targetOf(instance), limited(area), pane);
    if (!instance.foreground) return area.empty() ? std::nullopt : std::optional(area);
    // A copy, because attributes can run code of the program, which may change the foreground.
    std::vector<const VX_GOB*> covers;
    for (const auto& cover : instance.foreground->objects) covers.push_back(cover.get());
    for (const VX_GOB* cover : covers) {
        if (cover->visible && numberOf(instance, cover->visible) == 0) continue;
        Rect covered = vxObjectClientRect(instance, *cover, instance.evaluationRow(), pane);
        if (!cover->sizeToDisplay) vxInflateRectForBorder(instance, *cover, covered);
        area = leftBeside(area, covered);
        if (area.empty()) return {};
    }
    return area;
}
