// Two panes side by side, which show different parts of the same rows.
#include "engine/window/state.h"

#include <algorithm>
#include <utility>

namespace {

// Makes and destroys the child windows that a split report needs, and sets, hit-tests and previews
// the bar between its panes. changeStyle() calls createSplitBars() if the style allows a split,
// and otherwise removes the windows and ends the split. The functions share scroll.split of the
// layout target: the x where the bar begins, or 0 without a split.
WindowHandle makeBar(WindowHandle parent, std::u16string_view className, std::uint32_t style, int id) {
    return createWindow(
        {.className = className, .style = std::uint32_t{styleChild} | style, .parent = parent, .id = id});
}

}  // namespace

void createSplitBars(VX_INSTANCE& instance) {
    WindowState& state = windowState(instance);
    // The left handle stands for all five, so changeStyle() can call this repeatedly without
    // making a second set.
    if (!state.has(styleSplits) || state.split.left || instance.richTextView) return;
    constexpr std::uint32_t vertical = 1, blackBox = 4;
    WindowState::Split& split = state.split;
    split.left = makeBar(state.window, u"scrollbar", 0, 1);
    split.right = makeBar(state.window, u"scrollbar", 0, 2);
    split.box = makeBar(state.window, u"static", blackBox, 4);
    split.down = makeBar(state.window, u"scrollbar", vertical, 3);
    split.corner = makeBar(state.window, u"static", 0, 5);
}

void changeStyle(VX_INSTANCE& instance, std::uint32_t style) {
    if (!windowOf(instance)) return;
    WindowState& state = windowState(instance);
    state.style = style | (style & styleSplits ? std::uint32_t{styleHorizontalScroll} : 0);
    showPlainPages(instance, state.has(stylePlainPages));
    if (state.has(styleSplits)) {
        createSplitBars(instance);
    } else if (state.split.left) {
        // Clears the handles before the windows are destroyed, so that code running meanwhile does
        // not find them, and createSplitBars() can make new ones later.
        const auto [left, right, box, down, corner] = std::exchange(state.split, {});
        for (const WindowHandle part : {left, right, box, down, corner}) destroyWindow(part);
        ScrollPosition& scroll = targetOf(instance).scroll;
        scroll.split = scroll.right = 0;
        state.edit->scrolled(instance);
    }
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
}

void raiseSplitBars(VX_INSTANCE& instance) {
    const WindowState::Split& bars = windowState(instance).split;
    for (const WindowHandle bar : {bars.left, bars.right, bars.box, bars.down, bars.corner}) raiseWindow(bar);
}

void vxSetHSplitPosition(VX_INSTANCE& instance, int position) {
    const WindowState& state = windowState(instance);
    LayoutTarget& target = targetOf(instance);
    if (!state.has(styleSplits)) return;
    ScrollPosition& scroll = target.scroll;
    const bool wasSplit = scroll.split > 0;
    // Position 2 is the lowest that splits: it is stored as 1, because 0 means no split.
    if (position < 2 || position >= target.client.width) {
        scroll.split = scroll.right = 0;
        windowState(instance).edit->scrolled(instance);
    } else {
        scroll.split = position - 1;
        // Keep the columns of the right pane where they were, if the report is wide enough.
        if (!wasSplit) scroll.right = scroll.left + rightPaneLeft(target);
    }
    vxUpdateScrollBars(instance);
    invalidateReport(instance);
}

bool vxPointOnSplitBar(VX_INSTANCE& instance, Point point) {
    const WindowState& state = windowState(instance);
    if (!state.split.box || instance.print.preview || !isVisible(state.split.box)) return false;
    // The origin of the screen in client coordinates is the offset that brings the box into the
    // coordinates of `point`.
    const Point corner = toClient(state.window, {});
    const Rect box = windowRect(state.split.box).movedBy(corner).grownBy(-1, 0);
    const LayoutTarget& target = targetOf(instance);
    // With a split at 200 and the right pane at 206, x from 200 to 205 hits, at any height.
    const bool isOnBar = target.scroll.split > 0 && point.x >= target.scroll.split && point.x < rightPaneLeft(target);
    return box.contains(point) || isOnBar;
}

void showSplitTrack(VX_INSTANCE& instance, std::optional<int> at) {
    const LayoutTarget& target = targetOf(instance);
    if (!at) return setOverlay(windowOf(instance), {});
    const int x = std::clamp(*at, 0, target.client.width), frame = rightPaneLeft(target) - target.scroll.split;
    // Subtracts 1 as vxSetHSplitPosition() does: for 201, line and bar both begin at 200.
    setOverlay(windowOf(instance), {{x - 1, 0, x - 1 + frame, target.client.height}});
}
