// Lays out lines far down in a report without those above them, so that a window can show them at once.
#include "engine/data/data.h"
#include "engine/layout/row_lines.h"

#include <optional>

namespace {

// layOutAround() lays out this many pages above a line and as many below it, because the user may turn a page next.
constexpr int pagesAround = 2;

}  // namespace

void RowLines::layOutAround(int line) {
    if (isBeingMade_ || isSettled(line) || !canBeApart()) return;
    if (!isApart(line)) {
        if (line - std::ssize(lines_) < measures_.atOnce) return settle(line);
        const Making making(isBeingMade_);
        const RowWalk walk(instance_);
        apart_ = {};
        startApart(line, expected(line).top);
    }
    if (!isApart(line)) return;
    const std::int64_t around = std::int64_t{pagesAround} * measures_.page;
    const Line shown = (*this)[line];
    growApart({line, line, shown.top - around, bottomOf(shown) + around});
}

// `apart_` contains lines far down in the report. They were laid out before some of the lines above them. Extends
// `apart_` to `line`, or to the position `y` if `line` is 0, and returns true. Does nothing and returns false in these
// cases:
// - `apart_` is empty, or lines are being laid out at the moment.
// - `line` is already laid out together with all lines above it.
// - `line` is neither in `apart_` nor close to it.
// - `line` is 0, and `y` is 0 or more than a page above `apart_`.
bool RowLines::reachApart(int line, std::int64_t y) {
    if (apart_.lines.empty() || isBeingMade_ || (line > 0 && isSettled(line))) return false;
    const std::int64_t top = apart_.lines.front().top, page = measures_.page;
    const int near = measures_.atOnce;
    const bool isThere =
        line > 0 ? line >= apart_.first - near && line < apart_.end() + near : y > 0 && y >= top - page;
    if (!isThere) return false;
    if (line > 0)
        growApart({line, line, top, 0});
    else
        growApart({apart_.first, apart_.first, y, y + pagesAround * page});
    return true;
}

int RowLines::heightOfLine(int line) {
    // If nested reports continue on further pages, heights depend on positions.
    if (measures_.childrenFlow) settle(line);
    if (isBeingMade_ || isLaidOut(line)) return (*this)[line].height;
    const Making making(isBeingMade_);
    const RowWalk walk(instance_);
    return measuredHeight(line);
}

int RowLines::measuredHeight(int line) {
    const TemporaryLayoutScale target(instance_, scale());
    std::optional<DetailHeights> measure;
    if (instance_.detail.heightAutosize) measure.emplace(instance_);
    return heightOf(firstRowOf(line), firstRowOf(line + 1), measure ? &*measure : nullptr);
}

void RowLines::startApart(int line, std::int64_t top) {
    Line first = expected(line);
    first.top = limited(top);
    first.height = measuredHeight(line);
    if (!showsOtherRows()) apart_ = {line, {first}};
}

void RowLines::growApart(const Surroundings& wanted) {
    const auto lacksAbove = [&] {
        return apart_.first > std::ssize(lines_) &&
               (apart_.first > wanted.first || apart_.lines.front().top > wanted.top);
    };
    const auto lacksBelow = [&] {
        return apart_.end() < lineCount() &&
               (apart_.end() <= wanted.last || bottomOf(apart_.lines.back()) < wanted.bottom);
    };
    if (!lacksAbove() && !lacksBelow()) return;
    const Making making(isBeingMade_);
    const RowWalk walk(instance_);
    const TemporaryLayoutScale target(instance_, scale());
    std::optional<DetailHeights> measure;
    if (instance_.detail.heightAutosize) measure.emplace(instance_);
    const auto measured = [&](int line) {
        Line next = apart_.lines.front();
        next.height = heightOf(firstRowOf(line), firstRowOf(line + 1), measure ? &*measure : nullptr);
        return next;
    };
    while (!showsOtherRows() && lacksAbove()) {
        Line line = measured(apart_.first - 1);
        line.top = apart_.lines.front().top - line.height;
        apart_.lines.push_front(line);
        --apart_.first;
    }
    while (!showsOtherRows() && lacksBelow()) {
        Line line = measured(apart_.end());
        line.top = limited(bottomOf(apart_.lines.back()));
        apart_.lines.push_back(line);
    }
    if (showsOtherRows())
        apart_ = {};
    else
        placeApart();
}

// Moves the lines in `apart_` down if they begin above the end of `lines_`. Joins the two if there is no line between
// them.
void RowLines::placeApart() {
    if (apart_.lines.empty()) return;
    const std::int64_t between = apart_.first - std::ssize(lines_);
    if (between <= 0) return joinApart();
    const std::int64_t end = lines_.empty() ? 0 : bottomOf(lines_.back()), top = apart_.lines.front().top;
    if (top >= end) return;
    const std::int64_t down = end + expectedHeight(between) - top;
    moveView(top, down);
    for (Line& line : apart_.lines) line.top = limited(line.top + down);
}

// Lays out the lines of `apart_` as a part of `lines_`, at their final positions. Call this when all lines above them
// are laid out.
void RowLines::joinApart() {
    const Apart apart = std::exchange(apart_, {});
    const std::uint64_t moves = moves_;
    for (std::ptrdiff_t before = -1; std::ssize(lines_) < apart.end() && std::ssize(lines_) > before;) {
        before = std::ssize(lines_);
        layOut({firstRowOf(static_cast<int>(before)), none});
    }
    moves_ = moves;
    rememberOrder();
    changedFrom_ = measuresAreOld_ ? 0 : none;
    const int top = apart.lines.front().top;
    if (apart.first < std::ssize(lines_)) moveView(top, std::int64_t{lines_[apart.first].top} - top);
}

// After rows have changed, lays out the first line of `apart_` again, and discards the others. `apart_` contains lines
// far down in the report, and `lines_` those from the top of the report on.
// - If `lines_` does not contain the line, the line keeps its position if possible, so that the view need not move.
// - If `lines_` contains the line by now, `apart_` stays empty. The view moves by the same distance as the line, unless
// it begins above the old position of the line.
void RowLines::layOutApartAgain() {
    if (apart_.lines.empty()) return;
    const int line = apart_.first, top = apart_.lines.front().top;
    apart_ = {};
    ++moves_;
    if (!canBeApart() || line >= lineCount() || showsOtherRows()) return;
    if (line < std::ssize(lines_)) return moveView(top, std::int64_t{lines_[line].top} - top);
    startApart(line, top);
    placeApart();
}

void RowLines::moveView(int from, std::int64_t down) {
    int& y = target_.scroll.y;
    if (y >= from) y = limited(y + down);
}
