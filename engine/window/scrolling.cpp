// Scrolls the report.
#include "engine/data/database/retrieve.h"
#include "engine/grid/grid.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/paper.h"
#include "engine/layout/viewport.h"
#include "engine/model/units.h"
#include "engine/notify/notify.h"
#include "engine/rows/rows.h"
#include "engine/window/delegates.h"
#include "engine/window/state.h"
#include "platform/values/number_text.h"
#include "platform/windows/controls.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string>

namespace {

constexpr int wheelStep = 120, linesPerStep = 3;

// The top of the line with this row, including the headers above it.
int topOf(RowGeometry& rows, int row) { return rows.lineOf(row).blockTop(); }
int blockBottom(const RowLine& line) { return line.bottom() + line.below; }

// Returns the last position up to y at which the view can begin: the top of a row, or a position within a row that is
// taller than the window.
int landingAt(RowGeometry& rows, int y) {
    const int row = rows.firstRowAt(y);
    if (row < 0) return 0;
    const RowLine line = rows.lineOf(row);
    const int page = std::max(1, rows.pageHeight()), height = blockBottom(line) - line.blockTop();
    // With pages, the last position within a row is the top of its last page. Without pages, it is the position at
    // which the end of the row is at the end of the view.
    const int lowest = rows.hasPages() ? (height - 1) / page * page : height - page;
    return line.blockTop() + std::clamp(y - line.blockTop(), 0, std::max(0, lowest));
}

// The scroll position at which this many pixels of the row are above the view. With pages, rounded down to whole pages.
// If the row is not that high, the position of its top.
int placeWithin(RowGeometry& rows, int row, int above) {
    const RowLine line = rows.lineOf(row);
    if (rows.hasPages()) above -= above % std::max(1, rows.pageHeight());
    return line.blockTop() + (line.blockTop() + above < blockBottom(line) ? above : 0);
}

// previousStop() and nextStop() return where the view goes if it is scrolled by a line. A row or a summary that is
// taller than the window is passed in several steps, so that the user sees all of it.
int previousStop(RowGeometry& rows, int y) {
    if (y <= 0 || rows.rowCount() == 0) return 0;
    return std::max(topOf(rows, rows.firstRowAt(y - 1)), y - rows.pageHeight());  // hidden rows are skipped
}

int nextStop(RowGeometry& rows, int y) {
    const int row = rows.firstRowAt(y);
    if (row < 0) return 0;
    const RowLine line = rows.lineOf(row);
    if (blockBottom(line) - y > rows.pageHeight()) return y + rows.pageHeight();
    RowLine next = rows.lineOf(line.last + 1);
    while (next.exists() && next.blockTop() <= y) next = rows.lineOf(next.last + 1);
    return next.exists() ? next.blockTop() : y + rows.pageHeight();
}

int pageBefore(RowGeometry& rows, int y) {
    const int wanted = std::max(0, y - rows.pageHeight()), stop = landingAt(rows, wanted);
    const bool isAbove = stop < wanted;  // the row at `wanted` begins more than a page above y
    return std::min(isAbove ? std::max(wanted, nextStop(rows, stop)) : stop, previousStop(rows, y));
}

int pageBehind(RowGeometry& rows, int y) {
    const int stop = landingAt(rows, y + rows.pageHeight());
    return std::max(stop, nextStop(rows, y));
}

int lineStep(const WindowState& state, ScrollTo where, int page) {
    const int step = where == ScrollTo::pageBack || where == ScrollTo::pageForth ? std::max(page, state.limits.lineDown)
                                                                                 : state.limits.lineDown;
    return where == ScrollTo::lineBack || where == ScrollTo::pageBack ? -step : step;
}

int targetOnScreen(VX_INSTANCE& instance, ScrollTo where, int position) {
    RowGeometry& rows = geometryOf(instance);
    const int y = rows.target.scroll.y;
    switch (where) {
        case ScrollTo::lineBack:
            return instance.scrollsByPage ? pageBefore(rows, y) : previousStop(rows, y);
        case ScrollTo::lineForth:
            return instance.scrollsByPage ? pageBehind(rows, y) : nextStop(rows, y);
        case ScrollTo::pageBack:
            return pageBefore(rows, y);
        case ScrollTo::pageForth:
            return pageBehind(rows, y);
        case ScrollTo::position:
            return landingAt(rows, position);
        case ScrollTo::first:
            return 0;
        case ScrollTo::last:
            return windowState(instance).limits.down;
    }
    return y;
}

// Whether something in front of the rows or behind them does not move with them. If so, the window can't be scrolled by
// moving the pixels that are already painted, so it has to be painted again.
bool somethingStandsStill(VX_INSTANCE& instance) {
    bool found = false;
    forEachObject(instance, [&](const VX_GOB& object) {
        found |= object.sizeToDisplay || object.band == instance.background.get() ||
                 object.band == instance.foreground.get();
    });
    // If the window is very short, the footer covers some rows.
    return found || meet(bandArea(instance, instance.detail), bandArea(instance, instance.footer));
}

void invalidateRow(VX_INSTANCE& instance, int row) {
    if (const auto area = row >= 0 ? vxRowRect(instance, row) : std::nullopt)
        invalidate(windowOf(instance), area->grownBy(1));
}

// Scrolls by moving the pixels that are already painted, if possible. Then less has to be painted.
void movePicture(VX_INSTANCE& instance, Point by, Pane pane) {
    const WindowHandle window = windowOf(instance);
    if (instance.redrawOff) return;
    const LayoutTarget& target = targetOf(instance);
    if (target.isPaper() || instance.processing == Processing::grid || somethingStandsStill(instance))
        return invalidate(window);
    if (by.y != 0) {
        Rect area = bandArea(instance, instance.detail);
        area.right = target.client.width;
        scrollWindow(window, area, by);
        // Frames reach one pixel beyond their row, so a frame at an edge of the area has moved only in part. Repaint
        // both edges. Two pixels at each edge are enough for this.
        constexpr int reach = 2;
        const int uncovered = std::abs(by.y) + reach, above = by.y > 0 ? uncovered : reach,
                  below = by.y > 0 ? reach : uncovered;
        invalidate(window, Region(Rect{0, area.top - 1, area.right, area.top + above}) |
                               Region(Rect{0, area.bottom - below, area.right, area.bottom}));
        // The first row in view shows all its values. Other rows can hide values that repeat those of the row above. So
        // repaint the row that is first now, and the one that was first before.
        if (!instance.sparseNames.empty())
            for (const int y : {target.scroll.y, target.scroll.y + by.y})
                invalidateRow(instance, geometryOf(instance).firstRowAt(y));
    } else {
        Rect area = {0, 0, target.client.width, target.client.height};
        if (target.scroll.split > 0 && pane == Pane::left) area.right = target.scroll.split;
        if (target.scroll.split > 0 && pane == Pane::right) area.left = rightPaneLeft(target);
        scrollWindow(window, area, by);
        // The frame of the current row does not move with the columns.
        invalidateRow(instance, windowState(instance).edit->currentRow(instance));
    }
    const Repaint parts = vxRepaintDependents(instance, Change::rowsShown);
    parts.everything ? invalidate(window) : invalidate(window, parts.area);
}

void tellScrolled(VX_INSTANCE& instance, VX_EVENT event, int units, int pane) {
    windowState(instance).edit->scrolled(instance);
    if (event == VX_EVENT_SCROLLED_DOWN)
        vxNotifyHost(instance, event, {units});
    else
        vxNotifyHost(instance, event, {units, pane});
}

// Scrolls to a row that is not laid out yet. If the row is far down, the rows in between are not laid out. If possible,
// the view begins at the top of the row, or near `place` if that is further down. Returns false if the row is laid out
// already, if it does not exist, or if it can't be laid out without the rows above it, for example in a report with
// groups.
bool jump(VX_INSTANCE& instance, int row, int place) {
    RowGeometry& rows = geometryOf(instance);
    if (rows.isLaidOut(row)) return false;
    rows.layOutAround(row);
    if (!rows.isLaidOut(row)) return false;
    const int top = topOf(rows, row);
    targetOf(instance).scroll.y = place > top ? landingAt(rows, place) : top;
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
    windowState(instance).isLikelyPlace = !rows.isComplete();
    tellScrolled(instance, VX_EVENT_SCROLLED_DOWN, vxPixelsToUnitsY(instance, targetOf(instance).scroll.y), 0);
    return true;
}

}  // namespace

bool jumpToRow(VX_INSTANCE& instance, int row) { return jump(instance, row, 0); }

namespace {

void scrollRows(VX_INSTANCE& instance, ScrollTo where, int position) {
    const bool wantsLast = where == ScrollTo::last;
    if (where == ScrollTo::position)
        if (const int far = geometryOf(instance).farRowAt(position); far >= 0 && jump(instance, far, position)) return;
    int wanted = targetOnScreen(instance, where, position);
    const WindowState& state = windowState(instance);
    ScrollPosition& scroll = targetOf(instance).scroll;
    if (wantsLast || wanted >= state.limits.down) {  // more rows may have to be retrieved
        if (vxRetrieveMore(instance, wantsLast ? MoreRows::all : MoreRows::thatWindowShows)) {
            checkPinned();
            vxUpdateScrollBars(instance);
        }
    }
    if (state.limits.isLikely) {
        RowGeometry& rows = geometryOf(instance);
        const int last = rows.rowCount() - 1;
        if (wantsLast && jumpToRow(instance, last)) return;
        wantsLast ? rows.layOutTo(last) : rows.layOutDownTo(wanted + rows.pageHeight());
        vxUpdateScrollBars(instance);
    }
    // The end of the report is at the last scroll position, which need not be the top of a row.
    const bool isEnd = wantsLast || (where == ScrollTo::position && position >= state.limits.down);
    if (isEnd) wanted = state.limits.down;
    const int now = std::clamp(wanted, 0, state.limits.down);
    if (now == scroll.y) return;
    updateWindow(state.window);
    checkPinned();
    // Read the old position after updateWindow(), not before it, because painting may have scrolled the view.
    const int before = std::exchange(scroll.y, now);
    vxUpdateScrollBars(instance);  // the end of the rows may be known by now
    movePicture(instance, {0, before - scroll.y}, Pane::left);
    tellScrolled(instance, VX_EVENT_SCROLLED_DOWN, vxPixelsToUnitsY(instance, scroll.y), 0);
}

void scrollWithinRow(VX_INSTANCE& instance, ScrollTo where, int position) {
    const WindowState& state = windowState(instance);
    ScrollPosition& scroll = targetOf(instance).scroll;
    const int wanted = where == ScrollTo::first  ? 0
                       : where == ScrollTo::last ? state.limits.down
                       : where == ScrollTo::position
                           ? position
                           : scroll.rowOffset + lineStep(state, where, geometryOf(instance).pageHeight());
    const int now = std::clamp(wanted, 0, state.limits.down);
    if (std::exchange(scroll.rowOffset, now) == now) return;
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
    tellScrolled(instance, VX_EVENT_SCROLLED_DOWN, vxPixelsToUnitsY(instance, now), 0);
}

// The pages of the preview as the vertical scroll bar treats them: in one column, even those that are side by side.
class StackedPages {
public:
    explicit StackedPages(VX_INSTANCE& instance)
        : rows_(geometryOf(instance)),
          target_(rows_.target),
          columns_(instance.print.pagesOnSheet()),
          across_(vxGetHorizontalExtent(instance)) {}

    int page() const {
        const int sheet = across_.pageWidth > 0 ? target_.scroll.pageLeft / across_.pageWidth : 0;
        return target_.scroll.page / columns_ * across_.count + sheet;
    }
    int last() const { return (rows_.pageCount() + columns_ - 1) / columns_ * across_.count - 1; }
    bool has(int page) const { return page >= 0 && rows_.hasPage(page / across_.count * columns_); }
    bool show(int page, int top) {
        page = std::max(0, page);
        if (!has(page)) {
            page = last();
            top = lowestTop();
        }
        const ScrollPosition before = target_.scroll;
        ScrollPosition& scroll = target_.scroll;
        scroll.page = page / across_.count * columns_;
        scroll.pageLeft = page % across_.count * across_.pageWidth;
        scroll.pageTop = std::clamp(top, 0, lowestTop());
        return scroll.page != before.page || scroll.pageLeft != before.pageLeft || scroll.pageTop != before.pageTop;
    }
    int lowestTop() const { return std::max(0, target_.page.height - target_.client.height); }

private:
    RowGeometry& rows_;
    LayoutTarget& target_;
    const int columns_;
    const PagesAcross across_;
};

// Retrieves rows until this page is complete and it is known whether there is another one.
void bringPage(VX_INSTANCE& instance, int page) {
    const int behind = page + instance.print.pagesOnSheet();
    while (!geometryOf(instance).hasPage(behind) && vxRetrieveMore(instance, MoreRows::thatWindowShows)) checkPinned();
}

void scrollPages(VX_INSTANCE& instance, ScrollTo where, int position) {
    const WindowState& state = windowState(instance);
    const LayoutTarget& target = targetOf(instance);
    if (where == ScrollTo::last && vxRetrieveMore(instance, MoreRows::all)) checkPinned();
    bringPage(instance, target.scroll.page);
    StackedPages pages(instance);
    const int height = std::max(1, target.page.height), page = pages.page(), top = target.scroll.pageTop;
    bool moved = false;
    if (where == ScrollTo::first) {
        moved = pages.show(0, 0);
    } else if (where == ScrollTo::last) {
        moved = pages.show(pages.last(), pages.lowestTop());
    } else if (where == ScrollTo::position) {
        moved = pages.show(position / height, position % height);
    } else {
        const int step = lineStep(state, where, target.client.height);
        if (step < 0)
            moved = top > 0 ? pages.show(page, top + step) : page > 0 && pages.show(page - 1, pages.lowestTop());
        else
            moved =
                top < pages.lowestTop() ? pages.show(page, top + step) : pages.has(page + 1) && pages.show(page + 1, 0);
    }
    if (!moved) return;
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
    tellScrolled(instance, VX_EVENT_SCROLLED_DOWN, vxPixelsToUnitsY(instance, targetOf(instance).scroll.pageTop), 0);
}

// Converts the position of a thumb to a scroll position in pixels.
int positionFor(const ScrollBar& bar, int position, int most) {
    const int free = std::max(1, barRange - bar.page);
    return static_cast<int>(std::min<double>(most, static_cast<double>(most) * position / free + 0.99999));
}

// The horizontal scroll position after a step in a grid, where the view begins with a whole column if possible. Returns
// std::nullopt if the usual step has to be used.
std::optional<int> columnStop(VX_INSTANCE& instance, ScrollTo where, int left, int shown, int line) {
    if (targetOf(instance).isPaper()) return {};
    switch (where) {
        case ScrollTo::lineBack:
            return gridScrollStop(instance, GridStep::lineBack, left, shown, line);
        case ScrollTo::lineForth:
            return gridScrollStop(instance, GridStep::lineForth, left, shown, line);
        case ScrollTo::pageBack:
            return gridScrollStop(instance, GridStep::pageBack, left, shown, line);
        case ScrollTo::pageForth:
            return gridScrollStop(instance, GridStep::pageForth, left, shown, line);
        default:
            return {};
    }
}

std::optional<ScrollTo> wantedBy(int code) {
    switch (code) {
        case scrollLineUp:
            return ScrollTo::lineBack;
        case scrollLineDown:
            return ScrollTo::lineForth;
        case scrollPageUp:
            return ScrollTo::pageBack;
        case scrollPageDown:
            return ScrollTo::pageForth;
        case scrollThumb:
        case scrollTrack:
            return ScrollTo::position;
        case scrollTop:
            return ScrollTo::first;
        case scrollBottom:
            return ScrollTo::last;
        default:
            return {};
    }
}

}  // namespace

void scrollDown(VX_INSTANCE& instance, ScrollTo where, int position) {
    bringViewUpToDate(instance);
    if (targetOf(instance).isPaper()) return scrollPages(instance, where, position);
    if (windowState(instance).limits.withinRow) return scrollWithinRow(instance, where, position);
    scrollRows(instance, where, position);
}

void scrollDownTo(VX_INSTANCE& instance, int position) {
    bringViewUpToDate(instance);
    if (targetOf(instance).isPaper()) {
        const StackedPages pages(instance);
        const int height = targetOf(instance).page.height;
        position = pages.page() * height + (position > pages.lowestTop() ? height : std::max(-1, position));
    } else {
        geometryOf(instance).settleDownTo(position);
    }
    scrollDown(instance, ScrollTo::position, position);
}

void scrollAcross(VX_INSTANCE& instance, ScrollTo where, bool rightPane, int position) {
    bringViewUpToDate(instance);
    const WindowState& state = windowState(instance);
    const LayoutTarget& target = targetOf(instance);
    ScrollPosition& scroll = targetOf(instance).scroll;
    int& left = rightPane ? scroll.right : scroll.left;
    const int most = rightPane ? state.limits.right : state.limits.left;
    const int shown = rightPane          ? target.client.width - rightPaneLeft(target)
                      : scroll.split > 0 ? scroll.split
                                         : target.client.width;
    const int before = left, line = std::min(shown, state.limits.lineAcross);  // a narrow pane moves by less
    switch (where) {
        case ScrollTo::lineBack:
            left -= line;
            break;
        case ScrollTo::lineForth:
            left += line;
            break;
        case ScrollTo::pageBack:
            left -= shown;
            break;
        case ScrollTo::pageForth:
            left += shown;
            break;
        case ScrollTo::position:
            left = position;
            break;
        case ScrollTo::first:
            left = 0;
            break;
        case ScrollTo::last:
            left = most;
            break;
    }
    left = std::clamp(columnStop(instance, where, before, shown, line).value_or(left), 0, most);
    if (left == before) return;
    vxUpdateScrollBars(instance);
    movePicture(instance, {before - left, 0}, rightPane ? Pane::right : Pane::left);
    tellScrolled(instance, VX_EVENT_SCROLLED_ACROSS, vxPixelsToUnitsX(instance, left), rightPane ? 2 : 1);
}

void holdFirstRow(VX_INSTANCE& instance, int goneFrom, int goneTo) {
    const LayoutTarget& target = targetOf(instance);
    if (!windowOf(instance) || target.isPaper() || target.scroll.y <= 0) return;
    const int first = vxComputeVisibleRows(instance).first, kept = first >= goneFrom ? std::max(first, goneTo) : first;
    const auto rows = instance.rows.set->rows();
    if (first < 0 || kept >= static_cast<int>(rows.size())) return;
    const int within = kept == first ? target.scroll.y - topOf(geometryOf(instance), first) : 0;
    windowState(instance).held = {rows[kept], std::max(0, within)};
}

void showHeldRow(VX_INSTANCE& instance) {
    const auto [id, above] = std::exchange(windowState(instance).held, {});
    if (id == 0 || id > instance.rows.set->lastId()) return;
    const int row = instance.rows.set->positionOf(id, RowBuffer::primary);
    if (row >= 0) targetOf(instance).scroll.y = placeWithin(geometryOf(instance), row, above);
}

void scrollToRow(VX_INSTANCE& instance, int row) {
    RowGeometry& rows = geometryOf(instance);
    const RowLine line = rows.lineOf(row);
    if (!line.exists()) return;
    ScrollPosition& scroll = targetOf(instance).scroll;
    const int least = line.bottom() - rows.pageHeight();
    if (line.blockTop() < scroll.y || isLowerThanRow(instance) || least <= scroll.y) {
        scroll.y = line.blockTop();
        scroll.rowOffset = 0;
    } else {
        const RowLine first = rows.lineOf(rows.firstRowAt(least));
        scroll.y = first.blockTop() < least ? std::min(topOf(rows, first.last + 1), line.blockTop()) : first.blockTop();
    }
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
}

bool turnPage(VX_INSTANCE& instance, int count) {
    bringViewUpToDate(instance);
    bringPage(instance, targetOf(instance).scroll.page);
    StackedPages pages(instance);
    const int page = pages.page() + count;
    if (page >= 0 && !pages.has(page)) return false;
    // Turning back from the first page shows its top.
    if (!pages.show(page, 0)) return false;
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
    tellScrolled(instance, VX_EVENT_SCROLLED_DOWN, 0, 0);
    return true;
}

void turnAcross(VX_INSTANCE& instance, bool toEnd) {
    bringViewUpToDate(instance);
    LayoutTarget& target = targetOf(instance);
    const PagesAcross across = vxGetHorizontalExtent(instance);
    target.scroll.pageLeft = toEnd ? (across.count - 1) * across.pageWidth : 0;
    viewChanged(instance);
    const int edge = target.margins.left + across.reportWidth - target.scroll.pageLeft;
    scrollAcross(instance, ScrollTo::position, false, toEnd ? edge - target.client.width : 0);
}

void fillView(VX_INSTANCE& instance) {
    RowGeometry& rows = geometryOf(instance);
    if (rows.target.isPaper()) return bringPage(instance, rows.target.scroll.page);
    const auto isFilled = [&] {
        const int bottom = rows.target.scroll.y + rows.pageHeight();
        rows.layOutDownTo(bottom);
        return !rows.isComplete() || rows.totalHeight() >= bottom;
    };
    while (!isFilled() && vxRetrieveMore(instance, MoreRows::thatWindowShows)) checkPinned();
}

void showPageOf(VX_INSTANCE& instance, int row) {
    const RowLine line = geometryOf(instance).lineOf(row);
    if (!line.exists()) return;
    ScrollPosition& scroll = targetOf(instance).scroll;
    const int columns = instance.print.pagesOnSheet();
    scroll.page = line.page / columns * columns;
    scroll.pageLeft = scroll.pageTop = 0;
    viewChanged(instance);
}

// The scroll bars and the mouse wheel

namespace {

void showPageTip(VX_INSTANCE& instance) {
    WindowState& state = windowState(instance);
    const LayoutTarget& target = targetOf(instance);
    const Rect place = rectAt({target.client.width - 100, target.client.height / 2}, {80, 25});
    if (!isWindow(state.pageTip))
        state.pageTip = createWindow({.className = u"edit",
                                      .style = std::uint32_t{styleChild} | styleVisible | styleBorder | editReadOnly,
                                      .area = place,
                                      .parent = state.window});
    const int page = target.scroll.page / instance.print.pagesOnSheet() + 1;
    setWindowText(state.pageTip, std::u16string(vxFormatMessage(MessageName::page).view()) + u": " + decimalText(page));
}

// Changes the zoom by this many percentage points, and keeps what is at the top of the view in place.
void zoomBy(VX_INSTANCE& instance, int percent) {
    const bool isPreview = instance.print.preview;
    const int own = isPreview ? instance.previewZoom : instance.zoom, before = own > 0 ? own : 100;
    const int now = std::clamp(before + percent, 10, 1000), first = vxComputeVisibleRows(instance).first;
    const int above = first < 0 ? 0 : targetOf(instance).scroll.y - topOf(geometryOf(instance), first);
    const int page = StackedPages(instance).page(), top = targetOf(instance).scroll.pageTop;
    windowState(instance).properties->zoom(instance, now);
    checkPinned();
    vxUpdateScrollBars(instance);
    if (isPreview)
        StackedPages(instance).show(page, top * now / before);
    else if (first >= 0)
        scrollDown(instance, ScrollTo::position, placeWithin(geometryOf(instance), first, above * now / before));
    viewChanged(instance);
}

}  // namespace

void vxOnVScroll(VX_INSTANCE& instance, int code, int position) {
    WindowState& state = windowState(instance);
    // The length of the report may become known while the user drags the thumb. The estimated length counts until the
    // end of the drag, so that the view does not jump.
    const int most = state.limitAtDragStart.value_or(state.limits.down);
    state.limitAtDragStart = code == scrollTrack ? std::optional(most) : std::nullopt;
    const auto where = wantedBy(code);
    const bool waits = code == scrollTrack && !state.has(styleScrollsAtOnce) && !targetOf(instance).isPaper();
    if (!where || waits) return;
    const WindowHandle owner = state.split.down ? state.split.down : state.window;
    const ScrollBar bar = scrollBar(owner, ScrollDirection::vertical);
    // At the end of the bar, show the last row, even if the length of the report is only estimated.
    const bool isEnd = state.limits.isLikely && position >= barRange - bar.page;
    if (isEnd) jumpToRow(instance, geometryOf(instance).rowCount() - 1);
    checkPinned();
    scrollDown(instance, *where, isEnd ? std::numeric_limits<int>::max() : positionFor(bar, position, most));
    if (code == scrollTrack && targetOf(instance).isPaper()) showPageTip(instance);
    if (code != scrollThumb) return;
    destroyWindow(std::exchange(state.pageTip, 0));
    checkPinned();
    vxUpdateScrollBars(instance);
}

void vxOnHScroll(VX_INSTANCE& instance, WindowHandle from, int code, int position) {
    const WindowState& state = windowState(instance);
    const auto where = wantedBy(code);
    const bool waits = code == scrollTrack && !state.has(styleScrollsAtOnce) && !targetOf(instance).isPaper();
    if (!where || waits) return;
    const bool rightPane = from != 0 && from == state.split.right;
    const WindowHandle owner = rightPane ? state.split.right : state.split.left ? state.split.left : state.window;
    const int most = rightPane ? state.limits.right : state.limits.left;
    const ScrollBar bar = scrollBar(owner, ScrollDirection::horizontal);
    scrollAcross(instance, *where, rightPane, *where == ScrollTo::position ? positionFor(bar, position, most) : 0);
}

// Whether the next line would take the view more than a page away from where this step of the wheel began. The user
// would then miss the rows in between. This can happen because rows out of view can be taller than those in view.
//
// Don't call this for the first line of a step. In a short window, a single group that only shows its totals can be
// taller than the window. The function would then return true in each step, and the wheel could never scroll past this
// group.
static bool passesUnseenRows(VX_INSTANCE& instance, bool isBack, int stepBegan) {
    if (isLowerThanRow(instance)) return false;
    RowGeometry& rows = geometryOf(instance);
    const int y = targetOf(instance).scroll.y, next = isBack ? previousStop(rows, y) : nextStop(rows, y);
    if (std::abs(next - stepBegan) <= rows.pageHeight()) return false;
    const ScrollLimits& limits = windowState(instance).limits;
    if (isBack || limits.isLikely || limits.down - stepBegan > rows.seenHeight()) return true;
    // The last position to which the view can scroll is now at most a page below the beginning of this step. The view
    // would stop there, so the user would miss no row. But if more rows are retrieved, this position moves further
    // down, and the user could miss some.
    const bool hasMore = vxRetrieveMore(instance, MoreRows::thatWindowShows);
    checkPinned();
    return hasMore;
}

static void turnWheelByLines(VX_INSTANCE& instance, bool goesBack) {
    const int began = targetOf(instance).scroll.y;
    for (int i = 0; i < linesPerStep; ++i) {
        if (targetOf(instance).scroll.y != began && passesUnseenRows(instance, goesBack, began)) return;
        scrollDown(instance, goesBack ? ScrollTo::lineBack : ScrollTo::lineForth);
        checkPinned();
    }
}

void vxOnMouseWheel(VX_INSTANCE& instance, int turned, bool zooms) {
    if (instance.processing == Processing::graph || instance.processing == Processing::ole) return;
    WindowState& state = windowState(instance);
    state.wheelRemainder += turned;
    const int steps = state.wheelRemainder / wheelStep;
    state.wheelRemainder -= steps * wheelStep;
    if (steps == 0) return;
    if (zooms) return zoomBy(instance, 10 * steps);
    const RowsShown shown = vxComputeVisibleRows(instance);
    const bool byPage = instance.scrollsByPage || shown.last - shown.first + 1 < linesPerStep;
    const bool goesBack = steps > 0;
    for (int i = 0; i < std::abs(steps); ++i) {
        if (byPage)
            scrollDown(instance, goesBack ? ScrollTo::pageBack : ScrollTo::pageForth);
        else if (targetOf(instance).isPaper())
            scrollDown(instance, goesBack ? ScrollTo::lineBack : ScrollTo::lineForth);
        else
            turnWheelByLines(instance, goesBack);
        checkPinned();
    }
}
