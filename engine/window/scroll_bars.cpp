// How far a report can be scrolled, and the bars that show it.
#include "engine/layout/nested.h"
#include "engine/layout/paper.h"
#include "engine/model/rich_text.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "engine/window/questions.h"
#include "engine/window/state.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int barRange = 10000;

// A part of `shown` pixels that can move by `most`
ScrollBar barFor(std::int64_t shown, std::int64_t most, std::int64_t position) {
    if (most <= 0) return {.visible = false};
    const int page = static_cast<int>(shown * barRange / (most + shown));
    const int free = barRange - page;
    return {0, barRange, page, static_cast<int>(std::clamp<std::int64_t>(free * position / most, 0, free)), true};
}

class BarUpdate {
public:
    explicit BarUpdate(VX_INSTANCE& instance)
        : instance_(instance), state_(windowState(instance)), rows_(geometryOf(instance)) {}

    // A bar that appears takes room away, which may call for the other one. That is over after the second time, and the
    // third one measures what is left.
    void run() {
        const ScrollPosition wanted = target().scroll;
        for (int pass = 0; pass < 3; ++pass) {
            if (pass > 0) returnTo(wanted);
            setClient();
            updateAcross();
            updateDown();
            if (!showBars()) break;
        }
        setClient();
        placeSplitBars();
    }

private:
    LayoutTarget& target() { return rows_.target; }
    // Without the bars the end of the report was nearer.
    void returnTo(const ScrollPosition& wanted) {
        ScrollPosition& scroll = target().scroll;
        const int left = state_.has(styleRightToLeft) ? scroll.left : wanted.left;
        scroll = wanted;
        scroll.left = left;
    }
    bool hasOwnBars() const { return state_.split.left != 0; }

    void setClient() {
        Size client = clientRect(state_.window).size();
        if (hasOwnBars()) {
            if (isDownShown_) client.width = std::max(0, client.width - scrollBarWidth);
            if (isAcrossShown_) client.height = std::max(0, client.height - scrollBarWidth);
        }
        vxLayoutBandsForClient(instance_, client.width, client.height);
    }

    int reportWidth() {
        if (target().isPaper()) return target().page.width;
        const bool isTabular = instance_.processing == Processing::grid || instance_.processing == Processing::crosstab;
        const int own = vxUnitsToPixelsX(instance_, instance_.rightmostEdge) + (isTabular ? 1 : 0);
        return std::max(own, rightEdgeOfChildren(instance_));
    }

    void updateAcross() {
        ScrollPosition& scroll = target().scroll;
        ScrollLimits& limits = state_.limits;
        const int client = target().client.width, width = reportWidth();
        limits.lineAcross = std::max(client / 8, 10);
        shownLeft_ = scroll.split > 0 ? scroll.split : client;
        const int mostBefore = std::exchange(limits.left, std::max(0, width - shownLeft_));
        shownRight_ = scroll.split > 0 ? std::max(0, client - rightPaneLeft(target())) : client;
        limits.right = scroll.split > 0 ? std::max(0, width - shownRight_) : 0;
        const bool fromRight = state_.has(styleRightToLeft) && limits.left != mostBefore;  // such a view begins there
        scroll.left = fromRight ? limits.left : std::clamp(scroll.left, 0, limits.left);
        scroll.right = std::clamp(scroll.right, 0, limits.right);
    }

    void updateDown() {
        ScrollLimits& limits = state_.limits;
        limits.withinRow = limits.isLikely = false;
        if (target().isPaper())
            updatePages();
        else if (rows_.rowCount() == 0 || rows_.pageHeight() <= 0)
            target().scroll.y = target().scroll.rowOffset = limits.down = 0;
        else if (rows_.showsPartOfRow())
            updateWithinRow();
        else
            updateRows();
    }

    void updateRows() {
        ScrollLimits& limits = state_.limits;
        ScrollPosition& scroll = target().scroll;
        const int page = rows_.pageHeight();
        scroll.rowOffset = 0;
        shownDown_ = page;
        rows_.firstRowAt(scroll.y + page);  // as far as the window reaches
        limits.isLikely = !rows_.isComplete();
        if (limits.isLikely) {
            limits.lineDown = std::max(1, rows_.lineOf(0).height);
            limits.down = std::max(scroll.y, rows_.likelyHeight() - page);
            return;
        }
        const int total = rows_.totalHeight();
        limits.lineDown = std::max(1, instance_.groups.empty() ? rows_.lineOf(0).height : page);
        limits.down = 0;
        if (total > rows_.seenHeight()) {  // a page is whole rows, and a summary may stand in what they leave
            const int last = rows_.lineOf(rows_.rowCount() - 1).blockTop();
            if (total - last >= page)  // the last row alone needs more than a page
                limits.down = total - page;
            else if (!instance_.groups.empty())
                limits.down = (total + page - 1) / page * page - page;
            else
                limits.down = firstRowThatShowsEnd(total - page);
        }
        scroll.y = std::clamp(scroll.y, 0, limits.down);
    }

    // The view ends exactly at a row's top.
    int firstRowThatShowsEnd(int least) {
        const RowLine line = rows_.lineOf(rows_.firstRowAt(least));
        if (line.blockTop() >= least) return line.blockTop();
        const RowLine next = rows_.lineOf(line.last + 1);
        return next.exists() ? next.blockTop() : line.blockTop();
    }

    void updateWithinRow() {
        ScrollLimits& limits = state_.limits;
        ScrollPosition& scroll = target().scroll;
        const int current = std::clamp(state_.edit->currentRow(instance_), 0, rows_.rowCount() - 1);
        const RowLine line = rows_.lineOf(current);
        shownDown_ = rows_.seenHeight();
        limits.withinRow = true;
        limits.lineDown = std::max(1, shownDown_ / 5);
        const int summary = line.last == rows_.rowCount() - 1 ? rows_.totalHeight() - rows_.summaryTop() : 0;
        limits.down = std::max(0, line.above + line.height + line.below + summary - shownDown_);
        scroll.y = std::clamp(scroll.y, 0, rows_.lineOf(rows_.rowCount() - 1).blockTop());
        scroll.rowOffset = std::clamp(scroll.rowOffset, 0, limits.down);
    }

    void updatePages() {
        ScrollLimits& limits = state_.limits;
        ScrollPosition& scroll = target().scroll;
        const int height = target().page.height, client = target().client.height;
        shownDown_ = std::min(client, height);
        limits.lineDown = std::max(1, client < height ? client / 5 : height);
        const int columns = instance_.print.pagesOnSheet();
        scroll.page = rows_.nearestPage(scroll.page) / columns * columns;
        limits.isLikely = !rows_.isComplete();
        scroll.pageTop = std::clamp(scroll.pageTop, 0, std::max(0, height - client));
        limits.down = std::max(0, pageCount() * height - shownDown_);
        if (client >= height && pageCount() == 1) limits.down = 0;
    }
    int pageCount() {
        const int columns = instance_.print.pagesOnSheet();
        return std::max(1, (rows_.likelyPageCount() + columns - 1) / columns) * vxGetHorizontalExtent(instance_).count;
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

    bool showBars() {
        const ScrollLimits& limits = state_.limits;
        const bool downBefore = isDownShown_, acrossBefore = isAcrossShown_;
        const bool hasBars = !state_.has(styleNotActivated);
        isDownShown_ = hasBars && state_.has(styleVerticalScroll) && limits.down > 0;
        isAcrossShown_ = hasBars && state_.has(styleHorizontalScroll) && (limits.left > 0 || target().scroll.split > 0);
        const ScrollBar down = isDownShown_ ? barFor(shownDown_, limits.down, positionDown()) : ScrollBar();
        const bool isHeld = state_.downAtThumb && isDownShown_;  // it does not change under the hand
        ScrollBar across = isAcrossShown_ ? barFor(shownLeft_, limits.left, target().scroll.left) : ScrollBar();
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
        return downBefore != isDownShown_ || acrossBefore != isAcrossShown_;
    }
    // A control shows its bar in all of its area, not beside it.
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
        const int position = target().scroll.split, frame = rightPaneLeft(target()) - position;
        const int bar = scrollBarWidth;
        const auto place = [](WindowHandle window, const Rect& area, bool isShown) {
            moveWindow(window, area);
            showWindow(window, isShown && !area.empty(), false);
        };
        place(split.box, rectAt({position, client.height}, {frame, bar}), isAcrossShown_);
        const int left = position > 0 ? 0 : frame, leftEnd = position > 0 ? position : client.width;
        place(split.left, {left, client.height, leftEnd, client.height + bar}, isAcrossShown_);
        place(split.right, {position + frame, client.height, client.width, client.height + bar},
              isAcrossShown_ && position > 0);
        place(split.down, {client.width, 0, client.width + bar, client.height}, isDownShown_);
        place(split.corner, rectAt({client.width, client.height}, {bar, bar}), isDownShown_ && isAcrossShown_);
    }

    VX_INSTANCE& instance_;
    WindowState& state_;
    RowGeometry& rows_;
    bool isDownShown_ = false, isAcrossShown_ = false;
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
    state.updatesBars = true;
    const struct Over {
        WindowState& state;
        ~Over() { state.updatesBars = false; }
    } over{state};
    state.isOld = false;
    BarUpdate(instance).run();
}

void bringViewUpToDate(VX_INSTANCE& instance) {
    if (!windowState(instance).isOld) return;
    const ScrollPosition before = targetOf(instance).scroll;
    vxUpdateScrollBars(instance);
    const ScrollPosition& now = targetOf(instance).scroll;
    if (before.y != now.y || before.left != now.left || before.page != now.page) invalidateReport(instance);
}

void viewChanged(VX_INSTANCE& instance) {
    if (!windowOf(instance)) return;
    windowState(instance).isOld = true;
    invalidateReport(instance);
}

void invalidateBand(VX_INSTANCE& instance, const VX_BAND& band) {
    const BandKind kind = kindOf(instance, band);
    if (kind != BandKind::header && kind != BandKind::footer) return invalidateReport(instance);
    const WindowHandle window = windowOf(instance);
    if (window) invalidate(window, bandClip(instance, band, Pane::left) | bandClip(instance, band, Pane::right));
}

void invalidateReport(VX_INSTANCE& instance) {
    if (const WindowHandle window = windowOf(instance)) invalidate(window);
}
