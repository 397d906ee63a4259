// How far a report can be scrolled, and the bars that show it.
#include "engine/layout/nested.h"
#include "engine/layout/paper.h"
#include "engine/model/rich_text.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "engine/window/delegates.h"
#include "engine/window/state.h"
#include "platform/memory/temporary_change.h"

#include <algorithm>

namespace {

// The scroll bar of a view that shows this many pixels and can move by `most` pixels.
ScrollBar barFor(std::int64_t shown, std::int64_t most, std::int64_t position) {
    if (most <= 0) return {.visible = false};
    const int page = static_cast<int>(shown * barRange / (most + shown));
    const int free = barRange - page;
    return {0, barRange, page, static_cast<int>(std::clamp<std::int64_t>(free * position / most, 0, free)), true};
}

// Finds out which scroll bars are needed, and how large the client area is beside them. After that, corrects the scroll
// position and shows the scroll bars.
class BarUpdate {
public:
    explicit BarUpdate(VX_INSTANCE& instance)
        : instance_(instance), state_(windowState(instance)), rows_(geometryOf(instance)) {}

    void run() {
        const int page = rows_.pageHeight(), mostLeft = state_.limits.left;
        if (rows_.hasPages()) holdFirstRow(instance_);
        findClient();
        // Keep the same row at the top of the window, because pages of another height begin with other rows.
        if (rows_.pageHeight() != page) showHeldRow(instance_);
        state_.held = {};
        cutPositions(state_.limits.left != mostLeft);
        showBars();
        placeSplitBars();
    }

private:
    using Bars = WindowState::Bars;

    LayoutTarget& target() { return rows_.target; }
    bool hasOwnBars() const { return state_.split.left != 0; }

    // Finds the scroll bars that are necessary, and the area that they leave. A scroll bar takes space, which can make
    // the other one necessary, too. The scroll bars that are shown now are tried first, because a report with groups
    // has to be laid out again if the area gets another height.
    void findClient() {
        const Size room = roomWithBars();
        if (measure(room) == state_.bars && !areForEachOther(room)) return;
        state_.bars = {};
        for (;;) {
            const Bars needed = measure(room), before = state_.bars;
            state_.bars = {before.down || needed.down, before.across || needed.across};
            if (state_.bars == before) return;
        }
    }

    Size roomWithBars() const {
        Size room = clientRect(state_.window).size();
        if (scrollBar(state_.window, ScrollDirection::vertical).visible) room.width += scrollBarWidth;
        if (scrollBar(state_.window, ScrollDirection::horizontal).visible) room.height += scrollBarWidth;
        return room;
    }

    // Whether both scroll bars may be necessary only because each of them takes space that the report needs. In this
    // case, the report may fit without any.
    bool areForEachOther(const Size& room) {
        return state_.bars.down && state_.bars.across && target().scroll.split == 0 && reportWidth() <= room.width &&
               state_.limits.down <= shownDown_;
    }

    // Lays out the report beside the scroll bars in `state_.bars`, and computes how far the view can move. Returns
    // which scroll bars the window then has to show.
    Bars measure(const Size& room) {
        const auto without = [](int length, bool hasBar) {
            return std::max(0, length - (hasBar ? scrollBarWidth : 0));
        };
        vxLayoutBandsForClient(instance_, without(room.width, state_.bars.down),
                               without(room.height, state_.bars.across));
        measureAcross();
        measureDown();
        if (state_.has(styleNotActivated)) return {};
        const ScrollLimits& limits = state_.limits;
        return {state_.has(styleVerticalScroll) && limits.down > 0,
                state_.has(styleHorizontalScroll) && (limits.left > 0 || target().scroll.split > 0)};
    }

    int reportWidth() {
        if (target().isPaper()) return target().page.width;
        const int own = vxUnitsToPixelsX(instance_, instance_.rightmostEdge) + (instance_.isTabular() ? 1 : 0);
        return std::max(own, rightEdgeOfChildren(instance_));
    }

    void measureAcross() {
        const ScrollPosition& scroll = target().scroll;
        ScrollLimits& limits = state_.limits;
        const int client = target().client.width, width = reportWidth();
        const bool isSplit = scroll.split > 0;
        limits.lineAcross = std::max(client / 8, 10);
        shownLeft_ = isSplit ? std::min(scroll.split, client) : client;
        shownRight_ = isSplit ? std::max(0, client - rightPaneLeft(target())) : client;
        limits.left = std::max(0, width - shownLeft_);
        limits.right = isSplit ? std::max(0, width - shownRight_) : 0;
    }

    void measureDown() {
        ScrollLimits& limits = state_.limits;
        limits.withinRow = limits.isLikely = false;
        limits.down = 0;
        if (target().isPaper())
            measurePages();
        else if (rows_.rowCount() == 0 || rows_.pageHeight() <= 0)
            return;
        else if (rows_.showsPartOfRow())
            measureRow();
        else
            measureRows();
    }

    void measureRows() {
        ScrollLimits& limits = state_.limits;
        const int page = rows_.pageHeight();
        shownDown_ = page;
        rows_.layOutAround(rows_.firstRowAt(target().scroll.y));
        rows_.layOutDownTo(target().scroll.y + page);  // rows far below are laid out later
        limits.isLikely = !rows_.isComplete();
        if (limits.isLikely && !rows_.isLaidOut(rows_.rowCount() - 1)) {
            limits.lineDown = std::max(1, rows_.lineOf(0).height);
            limits.down = std::max(target().scroll.y, rows_.likelyHeight() - page);
            return;
        }
        const int total = rows_.likelyHeight();
        limits.lineDown = std::max(1, instance_.groups.empty() ? rows_.lineOf(0).height : page);
        // If everything is visible, the view can't move. pageHeight() can still be less than `total`, because it can be
        // rounded down to whole rows.
        if (total <= rows_.seenHeight()) return;
        const int last = rows_.lineOf(rows_.rowCount() - 1).blockTop();
        if (total - last >= page)  // the last row, with the bands around it, needs a whole page or more
            limits.down = total - page;
        else if (!instance_.groups.empty())
            limits.down = (total + page - 1) / page * page - page;
        else
            limits.down = firstRowThatShowsEnd(total - page);
    }

    // The first position from `least` on at which a row begins, so that the view begins with a whole row.
    int firstRowThatShowsEnd(int least) {
        const RowLine line = rows_.lineOf(rows_.firstRowAt(least));
        if (line.blockTop() >= least) return line.blockTop();
        const RowLine next = rows_.lineOf(line.last + 1);
        return next.exists() ? next.blockTop() : line.blockTop();
    }

    void measureRow() {
        ScrollLimits& limits = state_.limits;
        const int current = std::clamp(state_.edit->currentRow(instance_), 0, rows_.rowCount() - 1);
        const RowLine line = rows_.lineOf(current);
        shownDown_ = rows_.seenHeight();
        limits.withinRow = true;
        limits.lineDown = std::max(1, shownDown_ / 5);
        const RowGeometry::Strip summary = line.last == rows_.rowCount() - 1 ? rows_.summary() : RowGeometry::Strip();
        limits.down = std::max(0, line.above + line.height + line.below + summary.bottom - summary.top - shownDown_);
    }

    void measurePages() {
        ScrollLimits& limits = state_.limits;
        const int height = target().page.height, client = target().client.height;
        shownDown_ = std::min(client, height);
        limits.lineDown = std::max(1, client < height ? client / 5 : height);
        // This call lays out the pages up to the current one, and no more than necessary, because this can take long.
        // pageCount() then estimates the total.
        rows_.nearestPage(target().scroll.page);
        limits.isLikely = !rows_.isComplete();
        limits.down = std::max(0, pageCount() * height - shownDown_);
        if (client >= height && pageCount() == 1) limits.down = 0;
    }
    int pageCount() {
        const int columns = instance_.print.pagesOnSheet();
        return std::max(1, (rows_.likelyPageCount() + columns - 1) / columns) * vxGetHorizontalExtent(instance_).count;
    }

    void cutPositions(bool widthHasChanged) {
        ScrollPosition& scroll = target().scroll;
        const ScrollLimits& limits = state_.limits;
        // A right-to-left view begins at the right end.
        const bool fromRight = state_.has(styleRightToLeft) && widthHasChanged;
        scroll.left = fromRight ? limits.left : std::clamp(scroll.left, 0, limits.left);
        scroll.right = std::clamp(scroll.right, 0, limits.right);
        if (target().isPaper()) {
            const int columns = instance_.print.pagesOnSheet();
            scroll.page = rows_.nearestPage(scroll.page) / columns * columns;
            scroll.pageTop = std::clamp(scroll.pageTop, 0, std::max(0, target().page.height - target().client.height));
        } else if (limits.withinRow) {
            scroll.y = std::clamp(scroll.y, 0, rows_.lineOf(rows_.rowCount() - 1).blockTop());
            scroll.rowOffset = std::clamp(scroll.rowOffset, 0, limits.down);
        } else {
            scroll.y = std::clamp(scroll.y, 0, limits.down);
            scroll.rowOffset = 0;
        }
    }

    int positionDown() {
        const ScrollPosition& scroll = target().scroll;
        if (state_.limits.withinRow) return scroll.rowOffset;
        if (!target().isPaper()) return scroll.y;
        const PagesAcross across = vxGetHorizontalExtent(instance_);
        const int sheet = across.pageWidth > 0 ? scroll.pageLeft / across.pageWidth : 0;
        return (scroll.page / instance_.print.pagesOnSheet() * across.count + sheet) * target().page.height +
               scroll.pageTop;
    }

    void showBars() {
        const ScrollLimits& limits = state_.limits;
        const auto [isDownShown, isAcrossShown] = state_.bars;
        const ScrollBar down = isDownShown ? barFor(shownDown_, limits.down, positionDown()) : ScrollBar();
        const bool isHeld = state_.limitAtDragStart && isDownShown;  // the thumb is dragged, so the bar must not change
        const ScrollBar across = isAcrossShown ? barFor(shownLeft_, limits.left, target().scroll.left) : ScrollBar();
        if (hasOwnBars()) {
            if (!isHeld) setScrollBar(state_.split.down, ScrollDirection::vertical, hidden(down));
            setScrollBar(state_.split.left, ScrollDirection::horizontal, hidden(across));
            setScrollBar(state_.split.right, ScrollDirection::horizontal,
                         hidden(barFor(shownRight_, limits.right, target().scroll.right)));
            invalidateBars();
            for (const auto direction : {ScrollDirection::horizontal, ScrollDirection::vertical})
                setScrollBar(state_.window, direction, {});
        } else {
            setScrollBar(state_.window, ScrollDirection::horizontal, across);
            if (!isHeld) setScrollBar(state_.window, ScrollDirection::vertical, down);
        }
    }
    // Returns the same scroll bar, but marked as invisible. This is for scroll bar controls, which always draw their
    // bar. Only the bars at the edge of a window have to be marked as visible.
    static ScrollBar hidden(ScrollBar bar) {
        bar.visible = false;
        return bar;
    }
    void invalidateBars() {
        for (const WindowHandle bar : {state_.split.left, state_.split.right, state_.split.down}) invalidate(bar);
    }

    void placeSplitBars() {
        if (!hasOwnBars()) return;
        const WindowState::Split& split = state_.split;
        const Size client = target().client;
        const int position = std::min(target().scroll.split, client.width),
                  frame = rightPaneLeft(target()) - target().scroll.split, bar = scrollBarWidth;
        const auto [isDownShown, isAcrossShown] = state_.bars;
        const auto place = [](WindowHandle window, const Rect& area, bool isShown) {
            moveWindow(window, area);
            showWindow(window, isShown && !area.empty(), false);
        };
        place(split.box, rectAt({position, client.height}, {frame, bar}), isAcrossShown);
        const int left = position > 0 ? 0 : frame, leftEnd = position > 0 ? position : client.width;
        place(split.left, {left, client.height, leftEnd, client.height + bar}, isAcrossShown);
        place(split.right, {position + frame, client.height, client.width, client.height + bar},
              isAcrossShown && position > 0);
        place(split.down, {client.width, 0, client.width + bar, client.height}, isDownShown);
        place(split.corner, rectAt({client.width, client.height}, {bar, bar}), isDownShown && isAcrossShown);
    }

    VX_INSTANCE& instance_;
    WindowState& state_;
    RowGeometry& rows_;
    int shownDown_ = 0, shownLeft_ = 0, shownRight_ = 0;
};

}  // namespace

void vxUpdateScrollBars(VX_INSTANCE& instance) {
    WindowState& state = windowState(instance);
    if (state.isStoreOnly() || state.updatesBars || mediumOf(instance) == Medium::printer) return;
    if (instance.richTextView) {
        state.isOld = false;
        return instance.richTextView->bringUpToDate();
    }
    const TemporaryChange updating(state.updatesBars, true);
    state.isOld = false;
    BarUpdate(instance).run();
}

bool isLowerThanRow(VX_INSTANCE& instance) { return windowState(instance).limits.withinRow; }

void bringViewUpToDate(VX_INSTANCE& instance) {
    if (!windowState(instance).isOld || geometryOf(instance).isLayingOut()) return;
    const ScrollPosition before = targetOf(instance).scroll;
    vxUpdateScrollBars(instance);
    const ScrollPosition& now = targetOf(instance).scroll;
    if (before.y != now.y || before.left != now.left || before.page != now.page) invalidateReport(instance);
}

// Whether the report is nested. If so, another window shows it: that of the outermost report. This function notifies
// that window, unless the rows of the nested report are being retrieved. Usually, they are retrieved because the window
// is about to be painted.
static bool isSeenElsewhere(VX_INSTANCE& instance) {
    if (!isNestedChild(instance)) return false;
    const std::shared_ptr<NestEntry>& entered = instance.nest->entered;
    const bool isBeingRead = entered && entered->changesWhenRead == 0;
    if (!isBeingRead) viewChanged(outermost(instance));
    return true;
}

void viewChanged(VX_INSTANCE& instance) {
    if (isSeenElsewhere(instance) || !windowOf(instance)) return;
    windowState(instance).isOld = true;
    invalidateReport(instance);
}

void invalidateBand(VX_INSTANCE& instance, const VX_BAND& band) {
    if (isSeenElsewhere(instance)) return;
    const BandKind kind = kindOf(instance, band);
    // In the preview, texts and frames can reach a little beyond their band, so repaint everything.
    const bool isAlone = (kind == BandKind::header || kind == BandKind::footer) && !targetOf(instance).isPaper();
    if (!isAlone) return invalidateReport(instance);
    const WindowHandle window = windowOf(instance);
    if (window) invalidate(window, bandClip(instance, band, Pane::left) | bandClip(instance, band, Pane::right));
}

void invalidateReport(VX_INSTANCE& instance) {
    if (isSeenElsewhere(instance)) return;
    if (const WindowHandle window = windowOf(instance)) invalidate(window);
}
