// Moves from item to item when the user presses a key or when the program asks for it.
#include "engine/data/database/retrieve.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/edit/state.h"
#include "engine/layout/labels.h"
#include "engine/layout/objects.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"

#include <algorithm>

namespace {

// Scrolls down just far enough to show this line to its end, or as much of it as fits. Scrolls to the top of a line, so
// that the view does not begin in the middle of one.
void scrollToEndOf(VX_INSTANCE& instance, const RowLine& line, int bottom) {
    RowGeometry& rows = geometryOf(instance);
    const int least = rows.target.scroll.y + line.bottom() - bottom;
    int row = rows.firstRowAt(least);
    if (rows.lineOf(row).blockTop() < least) row = std::min(rows.lineOf(row).last + 1, line.first);
    scrollDown(instance, ScrollTo::position, rows.lineOf(row).blockTop());
}

bool isHigherThanView(RowGeometry& rows, const RowLine& line) { return line.above + line.height > rows.seenHeight(); }

void showItemWithinRow(VX_INSTANCE& instance) {
    bringViewUpToDate(instance);
    RowGeometry& rows = geometryOf(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const int row = currentItem(instance).row;
    const auto item = column && isHigherThanView(rows, rows.lineOf(row))
                          ? vxItemRect(instance, row, *column, Pane::left)
                          : std::nullopt;
    if (item) showWithinRow(instance, row, *item);
}

void showColumn(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column || hasStyle(instance, styleKeepsLeft)) return;
    const LayoutTarget& target = targetOf(instance);
    const bool isRight = editState(instance).isInRightPane && target.scroll.split > 0;
    const int origin = isRight ? target.scroll.right : target.scroll.left;
    const int shown = isRight                   ? target.client.width - rightPaneLeft(target)
                      : target.scroll.split > 0 ? target.scroll.split
                                                : target.client.width;
    const EvaluationRow scope(instance, std::max(0, currentRow(instance)));
    const int left = vxGetObjectX(instance, *column), right = left + vxGetObjectWidth(instance, *column);
    if (left < origin)
        scrollAcross(instance, ScrollTo::position, isRight, left);
    else if (right > origin + shown)
        scrollAcross(instance, ScrollTo::position, isRight, std::min(left, right - shown));
}

class Move {
public:
    Move(VX_INSTANCE& instance, Navigation action, int argument)
        : instance_(instance),
          action_(action),
          argument_(argument),
          step_(rowsInDetail(instance)),
          from_(ensureCurrentItem(instance)),
          rows_(instance.rows.set),
          generation_(rows_->generation()),
          lastRow_(rows_->lastId()),
          orderedAt_(rows_->orderedAt()),
          left_(instance, from_),
          named_(instance, action == Navigation::row && argument < rows_->count() ? argument : -1) {}

    const TrackedItem& left() const { return left_; }

    // Returns the argument of the navigation. If it is the number of a row that has moved since the Move was created,
    // returns the new number of this row. If the row has gone, returns the number of the row in its place.
    int argument() const { return named_.id() ? named_.find() : argument_; }

    // Accepts the typed text before the move. Does nothing if there are no rows, or if the move ends at the item where
    // it began. At an edge of the report there is no item to go to, but the text is accepted nevertheless, because the
    // program may add a row there. Returns false if the text was refused.
    bool leave() {
        const std::optional<Item> target = count() > 0 ? reached() : std::nullopt;
        if (target) seen_.emplace(instance_, *target);
        if (count() == 0 || target == from_ || vxAcceptText(instance_, Accept::toLeave)) return true;
        if (const WindowHandle edit = editControl(instance_)) setFocus(edit);
        return false;
    }

    // Carries out the move after the typed text was accepted. `then` is the same move, created before the text was
    // accepted. Accepting the text may have sorted the rows, or filtered out the current one. A step to the next or
    // previous row, column or page still ends at the item that the user saw there before. There are two exceptions:
    // - If the program has made another item current, the step starts from that item.
    // - If the program has added a row where the step ends, the user goes to the new row.
    bool go(const Move& then) {
        const std::optional<Item> target = count() > 0 ? reached() : std::nullopt;
        const bool isElsewhere = !then.left_.isGone() && !then.left_.isCurrent();
        const bool isBeside = count() == 0 || !isStep() || !then.isArrangedAnew() || isElsewhere;
        if (isBeside || (target && then.isAddedSince(target->row))) return goTo(target);
        const TrackedItem& seen = then.seen_ ? *then.seen_ : then.left_;
        // If the row that the user wanted to go to has gone, what is typed next was meant for it and is discarded. If
        // the program has replaced the current row by a new one, typing goes on in the new row.
        const bool isInNew = !target && then.isAddedSince(from_.row);
        editState(instance_).strayTypingAt = seen.isGone() && !isInNew ? tickCount() : 0;
        return goTo(then.seen_ ? skip(seen.find()) : target);
    }

private:
    bool isArrangedAnew() const { return instance_.rows.set == rows_ && rows_->orderedAt() != orderedAt_; }
    bool isAddedSince(int row) const {
        return row >= 0 && rows_->generation() == generation_ && rows_->rows()[row] > lastRow_;
    }
    bool isStep() const {
        return action_ == Navigation::previousRow || action_ == Navigation::nextRow ||
               action_ == Navigation::previousColumn || action_ == Navigation::nextColumn || isPage();
    }
    bool isPage() const { return action_ == Navigation::previousPage || action_ == Navigation::nextPage; }

    bool goTo(std::optional<Item> target) {
        if (!target) return false;
        EditState& state = editState(instance_);
        const bool hasEntered = state.hasEnteredValue || state.enteredItemAt.followsEntry;
        state.enteredItemAt = {tickCount(), hasEntered && target->row == from_.row};
        onItemChosenByProgram(instance_, target->row, false);
        if (*target != from_) {
            state.clickedBesideItems = false;
            vxMakeItemCurrent(instance_, *target);
        }
        checkPinned();
        bringIntoView();
        return true;
    }

    std::optional<Item> reached() {
        const std::optional<Item> target = wanted();
        return target ? skip(*target) : std::nullopt;
    }
    int count() const { return instance_.rows.set->count(); }
    int lastLine() const { return lineOf(count() - 1); }
    int lineOf(int row) const { return rowsBeside(instance_, row).first; }
    // Not stored, because the program may change it whenever it handles an event.
    const TabOrder& order() const { return tabOrder(instance_); }
    int stops() const { return order().stops; }

    // Retrieves more rows until this row is there, or no more can be retrieved.
    int reach(int row) {
        while (row >= count() && vxRetrieveMore(instance_, MoreRows::thatWindowShows)) checkPinned();
        return row;
    }
    // Whether this line is hidden, so that it has no height. Steps to the next or previous line skip such lines, unless
    // the current row is hidden, too.
    bool isHidden(int row) const { return !isRowShown(instance_, row); }
    std::optional<int> lineBelow(int row) {
        for (const bool goesAnywhere = isHidden(row);;) {
            reach(row + step_);
            row = rowsBeside(instance_, row).end;
            if (row >= count()) return {};
            if (goesAnywhere || !isHidden(row)) return row;
        }
    }
    std::optional<int> lineAbove(int row) const {
        if (row > 0 && isHidden(row)) return lineOf(row - 1);
        return lineSeenAbove(row);
    }
    std::optional<int> lineSeenAbove(int row) const {
        while (row > 0) {
            row = lineOf(row - 1);
            if (!isHidden(row)) return row;
        }
        return {};
    }

    std::optional<Item> wanted() {
        const Item now = {lineOf(std::max(0, from_.row)),
                          isInField() ? from_.stop : columnFor(from_.row, currentOrLastStop(instance_))};
        switch (action_) {
            case Navigation::previousRow:
            case Navigation::nextRow:
                return rowBeyond(now);
            case Navigation::previousColumn:
                return stops() == 0 ? std::nullopt : back({now.row, isInField() ? now.stop : firstOfRow()});
            case Navigation::nextColumn:
                return stops() == 0 ? std::nullopt : forth({now.row, isInField() ? now.stop : firstOfRow() - 1});
            case Navigation::firstColumn:
                return Item{now.row, firstStop()};
            case Navigation::firstItem:
                return Item{0, firstStop()};
            case Navigation::lastColumn:
                return Item{now.row, stops() - 1};
            case Navigation::lastItem:
                while (vxRetrieveMore(instance_, MoreRows::all)) checkPinned();
                return Item{lineSeenAbove(count()).value_or(lastLine()), stops() - 1};
            case Navigation::previousPage:
                return Item{pageAway(-1), now.stop};
            case Navigation::nextPage:
                return Item{pageAway(1), now.stop};
            case Navigation::row: {
                const int row = std::min(reach(std::max(0, argument_)), count() - 1);
                if (!isInField() && row == from_.row) return from_;
                return Item{lineOf(row), columnFor(row, from_.row < 0 ? firstStop() : now.stop)};
            }
            case Navigation::column:
                return column(now);
        }
        return now;
    }
    int firstStop() const { return stops() > 0 ? 0 : -1; }
    bool isInField() const { return from_.stop >= 0; }
    // The first tab stop that belongs to the current row. If rows are side by side, each has tab stops of its own.
    int firstOfRow() const {
        int stop = 0;
        while (stop < stops() && rowShownBy(instance_, *order().columns[stop], lineOf(from_.row)) != from_.row) ++stop;
        return stop;
    }

    // Whether the window shows one row at a time, like a form. That is the case if all rows have the same height, and
    // the window is too short for a whole one. Then Tab does not leave the row: at its first and last field, the
    // program decides how to go on.
    bool isForm() const { return isLowerThanRow(instance_); }
    std::optional<Item> forth(Item item) {
        if (item.stop + 1 < stops()) return Item{item.row, item.stop + 1};
        if (isForm()) return {};
        const std::optional<int> next = lineBelow(item.row);
        return next ? std::optional(Item{*next, 0}) : std::nullopt;
    }
    std::optional<Item> back(Item item) const {
        if (item.stop > 0) return Item{item.row, item.stop - 1};
        if (isForm()) return {};
        const std::optional<int> before = lineAbove(item.row);
        return before ? std::optional(Item{*before, stops() - 1}) : std::nullopt;
    }

    // The tab stop of the same column in another row. If rows are side by side, each has tab stops of its own.
    int columnFor(int row, int column) const {
        if (step_ == 1 || column < 0) return column;
        const int number = order().columns[column]->column;
        const auto item = vxRowColumnToNup(instance_, {row, number});
        return item ? item->stop : column;
    }

    std::optional<Item> column(Item now) const {
        for (int i = 0; i < stops(); ++i)
            if (order().columns[i]->column == argument_) return Item{now.row, i};
        return {};
    }

    // The first row of the next or previous page. In a form, this is the next or previous row. Otherwise, a row that is
    // taller than a page is returned again until the view has moved through it.
    int pageAway(int direction) {
        bringViewUpToDate(instance_);
        const EditState& state = editState(instance_);
        if (state.hasRowMoved && (state.paintedRowTop || isForm()))
            showRow(instance_, from_.row);  // scroll to the moved row now, not when it is painted
        RowGeometry& rows = geometryOf(instance_);
        const int top = rows.target.scroll.y, page = rows.pageHeight();
        if (page <= 0) return std::max(0, from_.row);  // without a window, all rows are on one page
        if (direction > 0) {
            vxRetrieveMore(instance_, MoreRows::thatWindowShows);
            checkPinned();
        }
        pageTop_ = std::max(0, top + direction * page);
        const RowLine line = rows.lineOf(std::max(0, rows.firstRowAt(isForm() ? top : pageTop_)));
        if (isForm()) return std::clamp(direction < 0 ? lineOf(line.first - 1) : line.last + 1, 0, lastLine());
        const RowLine next = rows.lineOf(line.last + 1);
        const bool isNext = direction < 0 ? line.blockTop() < pageTop_ && next.blockTop() < top
                                          : line.bottom() + line.below <= pageTop_;  // the row ends before the new page
        return std::clamp(isNext && next.exists() ? next.first : line.first, 0, lastLine());
    }

    bool canBeEdited(Item item) const {
        if (item.stop < 0) return true;
        const VX_GOB_COLUMN& column = *order().columns[item.stop];
        return exists(item) && ::canBeEdited(instance_, column, rowShownBy(instance_, column, item.row));
    }
    // Whether the line has a row for this tab stop. If rows are side by side, some lines may have fewer rows than
    // others.
    bool exists(Item item) const {
        return item.stop < 0 ||
               isInLine(instance_, rowShownBy(instance_, *order().columns[item.stop], item.row), item.row);
    }

    // The next or previous row in the same column. Skips rows in which the column cannot be edited. In rich text
    // reports, such rows are not skipped, because the user also wants to read the documents. They are not skipped
    // either if no field was current.
    std::optional<Item> rowBeyond(Item item) {
        for (;;) {
            const std::optional<int> next = action_ == Navigation::nextRow ? lineBelow(item.row) : lineAbove(item.row);
            if (!next) return {};
            item.row = *next;
            if (instance_.richTextView || canBeEdited(item)) return item;
            if (!isInField()) return Item{item.row, -1};
        }
    }

    // Returns `item` if it can be edited. Otherwise looks for the nearest one that can, forwards or backwards depending
    // on the move. If there is none within about two rows, a move to another column fails, and any other move ends in
    // the row of `item`, without a current field.
    std::optional<Item> skip(Item item) {
        const Item meant = item;
        const bool isBehindEnd = !exists(item);
        const bool goesBack = action_ == Navigation::previousColumn || action_ == Navigation::lastColumn ||
                              action_ == Navigation::lastItem || (isBehindEnd && action_ != Navigation::nextColumn);
        for (int tried = 0; tried <= 2 * std::max(1, stops()); ++tried) {
            if (canBeEdited(item)) return item;
            const std::optional<Item> next = goesBack ? back(item) : forth(item);
            if (!next) break;
            item = *next;
        }
        if (isWithinRow()) return {};
        return Item{meant.row, -1};
    }
    bool isWithinRow() const {
        return action_ == Navigation::previousColumn || action_ == Navigation::nextColumn ||
               action_ == Navigation::firstColumn || action_ == Navigation::lastColumn || action_ == Navigation::column;
    }

    void bringIntoView() {
        if (windowOf(instance_) && !instance_.richTextView && !instance_.print.preview) {
            const int row = ensureCurrentItem(instance_).row;
            // Also shows what is above the first row.
            if (action_ == Navigation::firstItem) scrollDown(instance_, ScrollTo::first);
            if (isPage() && !isLowerThanRow(instance_)) {
                RowGeometry& rows = geometryOf(instance_);
                const RowLine line = rows.lineOf(row);
                const int before = action_ == Navigation::nextPage ? rows.target.scroll.y : pageTop_;
                const bool isHigh = line.above + line.height + line.below > rows.seenHeight();
                const bool isWithin = isHigh && line.blockTop() <= before;
                scrollDown(instance_, ScrollTo::position, isWithin ? pageTop_ : line.blockTop());
                // Do not scroll to the current item, even if it is out of view. Otherwise the next Page Up or Page Down
                // would only lead back to what is shown now.
                if (isWithin || (isHigh && line.above > 0)) return;
            }
            const bool isStep = action_ == Navigation::nextRow || action_ == Navigation::nextColumn;
            if (isStep && !hasStyle(instance_, styleWithoutWindow)) showRow(instance_, row, from_.row);
        }
        showCurrentItem(instance_);
    }

    VX_INSTANCE& instance_;
    const Navigation action_;
    const int argument_;
    const int step_;
    const Item from_;
    // The rows when the move began.
    const std::shared_ptr<RowSet> rows_;
    const std::uint32_t generation_;
    const RowId lastRow_;
    const std::uint64_t orderedAt_;
    const TrackedItem left_;
    const TrackedRow named_;
    std::optional<TrackedItem> seen_;
    int pageTop_ = 0;  // the top of the page to which Page Up or Page Down goes
};

bool navigatePages(VX_INSTANCE& instance, Navigation action, int argument) {
    switch (action) {
        case Navigation::previousRow:
            scrollDown(instance, ScrollTo::lineBack);
            return true;
        case Navigation::nextRow:
            scrollDown(instance, ScrollTo::lineForth);
            return true;
        case Navigation::firstColumn:
        case Navigation::lastColumn:
            turnAcross(instance, action == Navigation::lastColumn);
            return true;
        case Navigation::firstItem:
        case Navigation::lastItem: {
            const bool toEnd = action == Navigation::lastItem;
            scrollDown(instance, toEnd ? ScrollTo::last : ScrollTo::first);
            checkPinned();
            turnPage(instance, 0);
            checkPinned();
            turnAcross(instance, toEnd);
            return true;
        }
        case Navigation::previousPage:
            turnPage(instance, -1);
            return true;
        case Navigation::nextPage:
            turnPage(instance, 1);
            return true;
        case Navigation::row:
            while (argument >= instance.rows.set->count() && vxRetrieveMore(instance, MoreRows::thatWindowShows))
                checkPinned();
            showPageOf(instance, std::clamp(argument, 0, std::max(0, instance.rows.set->count() - 1)));
            return true;
        default:
            return false;
    }
}

}  // namespace

void showRow(VX_INSTANCE& instance, int row, int from) {
    bringViewUpToDate(instance);
    if (jumpToRow(instance, row)) return;
    RowGeometry& rows = geometryOf(instance);
    const RowLine line = rows.lineOf(row);
    if (!line.exists()) return;
    ScrollPosition& scroll = rows.target.scroll;
    if (isLowerThanRow(instance)) {
        if (scroll.y == line.blockTop()) return;
        scroll.y = line.blockTop();
        scroll.rowOffset = 0;
        return viewChanged(instance);
    }
    const int bottom = scroll.y + rows.pageHeight();
    if (line.blockTop() >= scroll.y && line.bottom() <= bottom) return;
    if (isHigherThanView(rows, line) && rows.lineOf(rows.firstRowAt(scroll.y)).first == line.first) return;
    const RowLine before = from >= 0 && isOnScreen(instance, from) ? rows.lineOf(from) : RowLine();
    const bool isNext =
        line.first == rows.lineOf(vxComputeVisibleRows(instance).last).last + 1 ||
        (before.exists() && line.first > before.last && line.blockTop() <= before.bottom() + before.below);
    if (isNext && line.bottom() > bottom)
        scrollToEndOf(instance, line, bottom);
    else
        scrollDown(instance, ScrollTo::position, line.blockTop());
}

void showWithinRow(VX_INSTANCE& instance, int row, const Rect& item) {
    RowGeometry& rows = geometryOf(instance);
    const RowLine line = rows.lineOf(row);
    constexpr int margin = 5;
    const Rect shown = bandArea(instance, instance.detail).grownBy(0, -margin);
    const int below = std::min(item.bottom - shown.bottom, item.top - shown.top);
    const int by = item.top < shown.top ? item.top - shown.top : std::max(0, below);
    if (by == 0) return;
    const ScrollPosition& scroll = targetOf(instance).scroll;
    if (isLowerThanRow(instance)) return scrollDown(instance, ScrollTo::position, scroll.rowOffset + by);
    const int end = std::max(line.blockTop(), line.bottom() - rows.seenHeight());
    scrollDown(instance, ScrollTo::position, std::clamp(scroll.y + by, line.blockTop(), end));
}

void showCurrentItem(VX_INSTANCE& instance) {
    if (!windowOf(instance) || hasStyle(instance, styleWithoutWindow) || instance.richTextView) return;
    const Operation operation(instance);
    const int row = ensureCurrentItem(instance).row;
    if (row < 0) return;
    if (currentColumn(instance)) editState(instance).clickedBesideItems = false;
    bringViewUpToDate(instance);
    if (instance.print.preview) return showPageOf(instance, row);
    showRow(instance, row);
    if (editState(instance).staysInItem) return;  // scroll to the row, but not to the item within it
    showItemWithinRow(instance);
    showColumn(instance);
    checkPinned();
}

bool vxNavigate(VX_INSTANCE& instance, Navigation action, int argument) {
    const Operation operation(instance);
    if (instance.richTextView) {
        if (action == Navigation::nextPage) return instance.richTextView->turnPage(1);
        if (action == Navigation::previousPage) return instance.richTextView->turnPage(-1);
    } else if (instance.print.preview && windowOf(instance)) {
        return navigatePages(instance, action, argument);
    }
    // The item that was current before a retrieve may still be suspended. The user or the program moves on from this
    // item, so make it current again first, even if the database has not returned all rows yet.
    resumeItem(instance);
    Move then(instance, action, argument);
    if (!then.leave()) return true;
    checkPinned();
    if (isTypingElsewhere(instance, then.left())) return true;
    // Accepting the text may have moved rows and columns, so a new Move finds the target.
    return Move(instance, action, then.argument()).go(then);
}

int vxNavigateByMessage(VX_INSTANCE& instance, Navigation action, int argument) {
    if (isNestedChild(instance)) return vxNavigateByMessage(*instance.nest->parent, action, argument);
    const Operation operation(instance);
    vxNavigate(instance, action, argument);
    checkPinned();
    return vxComputeVisibleRows(instance).first + 1;
}
