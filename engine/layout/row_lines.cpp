#include "engine/layout/row_lines.h"

#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/layout/autosize.h"
#include "engine/layout/bands.h"
#include "engine/layout/nested.h"
#include "engine/layout/state.h"
#include "engine/model/units.h"
#include "platform/memory/difference.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

namespace {

int pixelsOf(const LayoutScale& scale, const VX_BAND& band) {
    return std::max(0, vxUnitsToPixelsY(scale, band.height));
}

// For each group, the height of its header or trailer together with those of all groups within it.
std::vector<int> heightsInwards(const ScaledReport& report, VX_BAND VX_GROUP::*band) {
    const auto& groups = report.instance.groups;
    std::vector<int> heights(groups.size() + 1);
    for (std::size_t i = groups.size(); i-- > 0;) heights[i] = heights[i + 1] + pixelsOf(report, *groups[i].*band);
    return heights;
}

// Returns for each group whether a setting is on for it or for a group within it. When a group begins, the first group
// within it begins, too, and so the settings of both apply.
std::vector<bool> wantedInwards(const VX_INSTANCE& instance, bool VX_GROUP::*wish) {
    std::vector<bool> wanted(instance.groups.size());
    bool isWanted = false;
    for (std::size_t i = wanted.size(); i-- > 0;) wanted[i] = isWanted |= (*instance.groups[i]).*wish;
    return wanted;
}

// Whether the band has objects that are as high as the window or page.
bool fillsDisplay(const VX_BAND& band) {
    return std::ranges::any_of(band.objects, [](const auto& object) { return object->sizeToDisplay; });
}

// Finds out which groups begin in each line, going down the rows.
class GroupWalk {
public:
    explicit GroupWalk(const std::vector<std::vector<int>>& levels) : levels_(levels), next_(levels.size()) {}

    // Returns the outermost level of groups on which a group begins with one of these rows. Levels count from 0.
    // Returns the number of levels if no group begins there. `firstRow` must not be smaller than in the previous call.
    std::uint16_t beginningIn(int firstRow, int endRow) {
        for (std::size_t level = 0; level < levels_.size(); ++level) {
            const std::vector<int>& firstRows = levels_[level];
            std::size_t& next = next_[level];
            if (next == 0) next = std::size_t(std::ranges::lower_bound(firstRows, firstRow) - firstRows.begin());
            while (next < firstRows.size() && firstRows[next] < firstRow) ++next;
            if (next < firstRows.size() && firstRows[next] < endRow) return static_cast<std::uint16_t>(level);
        }
        return static_cast<std::uint16_t>(levels_.size());
    }

private:
    const std::vector<std::vector<int>>& levels_;
    std::vector<std::size_t> next_;
};

}  // namespace

void RowLines::forget(int fromRow) {
    measuresAreOld_ = true;
    changedFrom_ = std::min(changedFrom_, std::max(0, fromRow));
    if (fromRow <= 0) forgetHeights();
}

void RowLines::forgetHeights() { measured_.clear(); }

int RowLines::count() const {
    return measures_.areComputed() || mayWait() ? lineCount() : static_cast<int>(lines_.size());
}

bool RowLines::showsOtherRows() const {
    const std::shared_ptr<RowSet>& set = instance_.rows.set;
    return rowSet_.owner_before(set) || set.owner_before(rowSet_);
}

// Updates the layout after changes. Measuring rows may run code of the program, which may give the report another row
// set. Then the layout begins again, a few times at most.
void RowLines::bringUpToDate() {
    if (isBeingMade_) return;
    constexpr int maxTries = 5;
    for (int tried = 0; tried < maxTries; ++tried) {
        layOutWhatChanged();
        if (!showsOtherRows()) return;
    }
}

void RowLines::layOutWhatChanged() {
    const Making making(isBeingMade_);

    const std::shared_ptr<RowSet>& set = instance_.rows.set;
    const int rowsBefore = std::exchange(rowCount_, set ? set->count() : 0);
    if (rowsBefore != rowCount_) ++moves_;
    if (showsOtherRows()) {
        rowSet_ = set;
        orderedAt_ = 0;
        apart_ = {};
        forget(0);  // what is known belongs to another row set
    }
    if (pageBeingPrinted() < printed_.pages) {  // the next copy is being printed
        printed_ = {};
        lookedForPage_ = 0;
        measures_.areSomePrinted = false;
        measuresAreOld_ = true;
        changedFrom_ = 0;
    }
    const NestedRows* children = set ? instance_.rows.view->children.get() : nullptr;
    if (const std::uint64_t now = children ? children->changes : 0; std::exchange(childChanges_, now) != now) forget(0);
    readMeasures();
    if (measures_.areComputed() || !set) return void(apart_ = {});

    const std::uint64_t groupsVersion = instance_.groups.empty() ? 0 : groupsOf(instance_).version;
    Changes changes = changedChildren();
    if (!changes.any() && changedFrom_ == none && rowChanges_ == set->changes() && groupsVersion_ == groupsVersion)
        return;
    const RowWalk walk(instance_);
    const std::uint64_t rowChanges = set->changes();
    const bool areArranged = orderedAt_ != set->orderedAt();
    const Changes order = changedOrder();
    const int sameRows = !areArranged ? none : std::min(order.first, static_cast<int>(std::ssize(rows_)));
    changes.add(order);
    changes.add(changedGroups());
    changes.add(changedHeights(sameRows));
    if (changedFrom_ != none) changes.add({changedFrom_, none});
    if (changes.any()) layOut(changes);
    layOutApartAgain();
    rememberOrder();
    // Measuring may have run code that changed the definition. Then all rows have to be laid out again.
    changedFrom_ = measuresAreOld_ ? 0 : none;
    rowChanges_ = rowChanges;
    groupsVersion_ = groupsVersion;
}

void RowLines::layOutTo(int line, std::int64_t y) {
    if (!reachApart(line, y)) settle(line, y);
}

void RowLines::settle(int line, std::int64_t y) {
    const auto isReached = [&] {
        // Also lays out some lines below, because they will probably be needed soon.
        const auto below = std::ssize(lines_) - measures_.atOnce / 2;
        return below > line && below > 0 && lines_[below].top > y;
    };
    while (!isBeingMade_ && !areComplete() && !isReached()) {
        const std::size_t before = lines_.size();
        layOutMore();
        if (lines_.size() == before) return;  // nothing was laid out, because measuring has changed the rows
    }
}

// Lays out the next lines. Lines that were laid out before do not move in the window, so `moves_` does not grow.
void RowLines::layOutMore() {
    if (isBeingMade_ || areComplete()) return;
    const Making making(isBeingMade_);
    const RowWalk walk(instance_);
    const std::uint64_t moves = moves_;
    layOut({firstRowOf(static_cast<int>(lines_.size())), none});
    placeApart();
    rememberOrder();
    changedFrom_ = measuresAreOld_ ? 0 : none;
    moves_ = moves;
}

int RowLines::lineAt(int row) const {
    if (!measures_.groupsEndLines || linesBefore_.empty()) return row / measures_.rowsPerLine;
    const std::vector<int>& firstRows = groups_.back();
    const auto group = std::max<std::ptrdiff_t>(1, std::ranges::upper_bound(firstRows, row) - firstRows.begin()) - 1;
    return linesBefore_[group] + (row - firstRows[group]) / measures_.rowsPerLine;
}

int RowLines::firstRowOf(int line) const {
    if (!measures_.groupsEndLines || linesBefore_.empty()) return std::min(rowCount_, line * measures_.rowsPerLine);
    const auto group = std::ranges::upper_bound(linesBefore_, line) - linesBefore_.begin() - 1;
    return std::min(rowCount_, groups_.back()[group] + (line - linesBefore_[group]) * measures_.rowsPerLine);
}

PagePlace RowLines::placeOnPage(int row) const {
    if (isBeingMade_) return measuredAt_;
    // A window can have pages, too, but there a row continues on the next page without a gap.
    if (!measures_.hasPages || !target_.isPaper() || row < 0 || row >= rowCount_) return {};
    const Line line = (*this)[lineAt(row)];
    return {line.top - line.page * measures_.page, measures_.page};
}

// Rows of a window keep the scale of that window, even while an export uses another one.
LayoutScale RowLines::scale() const {
    const LayoutState& state = layoutState(instance_);
    const bool isOfWindow = &target_ == &state.screen.target || &target_ == &state.preview.target;
    const LayoutScale shown =
        isOfWindow && !isNestedChild(instance_) ? LayoutScale::ofWindow(instance_) : LayoutScale(instance_);
    return target_.kind == Medium::preview ? shown.asPrinted() : shown;
}

void RowLines::readMeasures() {
    const int area = std::max(0, target_.isPaper() ? target_.printedArea.height : target_.client.height);
    if (!measuresAreOld_ && measures_.area == area && takenBefore_ == target_.taken) return;
    takenBefore_ = target_.taken;
    const ScaledReport report(instance_, scale());

    Measures now;
    now.area = area;
    now.areSomePrinted = measures_.areSomePrinted;
    now.rowHeight = pixelsOf(report, instance_.detail);
    now.rowsPerLine = std::max(1, instance_.rowsPerDetail);
    now.groupsEndLines = now.rowsPerLine > 1 && !instance_.groups.empty() && instance_.processing != Processing::label;
    now.summary = instance_.summary.objects.empty() ? 0 : pixelsOf(report, instance_.summary);
    now.rowsAreEqual = vxHasUniformRowHeight(instance_);
    if (instance_.detail.heightAutosize) now.read = rowsReadByHeights(instance_);
    now.headers = heightsInwards(report, &VX_GROUP::header);
    now.trailers = heightsInwards(report, &VX_GROUP::trailer);
    now.beginsPage = wantedInwards(instance_, &VX_GROUP::newPage);
    now.restartsPages = wantedInwards(instance_, &VX_GROUP::resetPageCount);
    setPageHeight(now, report);
    now.taken = now.hasPages ? std::min(target_.taken, now.page) : 0;
    if (instance_.detail.heightAutosize) {
        const bool hasChildren = std::ranges::any_of(instance_.detail.objects, [](const auto& object) {
            return object->kind == ObjectKind::report && object->heightAutosize;
        });
        now.childrenFlow = now.hasPages && target_.isPaper() && hasChildren;
        now.childrenAreMeasured = hasChildren;
        now.atOnce = hasChildren ? childrenAtOnce : textsAtOnce;
    } else if (!now.areComputed()) {
        now.atOnce = knownAtOnce;
    }

    if (!(now == measures_)) {
        if (now.headers.size() == measures_.headers.size()) keepPrintedPages();
        now.areSomePrinted = measures_.areSomePrinted;
        if (now.areSomePrinted && now.atOnce == 0) now.atOnce = knownAtOnce;
        if (now.area != measures_.area && fillsDisplay(instance_.detail)) forgetHeights();
        changedFrom_ = 0;
        ++moves_;
    }
    measures_ = std::move(now);
    measuresAreOld_ = false;
}

void RowLines::setPageHeight(Measures& now, const ScaledReport& report) const {
    now.page = now.area;
    for (const int taken : {vxSumBandListHeight(report), pixelsOf(report, instance_.footer)}) {
        now.fixedBandsFit &= now.page > taken;
        if (now.page > taken) now.page -= taken;
    }
    now.seen = now.page;
    const bool hasGroups = !instance_.groups.empty();
    now.hasPages = now.page > 0 && (target_.isPaper() || hasGroups);
    if (target_.isPaper() || !now.rowsAreEqual || now.rowHeight == 0 || now.page == 0) return;
    now.showsPartOfRow = now.page < now.rowHeight;
    // All rows of this window have the same height. Without groups, the height of a page is rounded down to whole rows,
    // if there is space for at least one. With groups, a page is at least as high as one row.
    if (hasGroups)
        now.page = std::max(now.page, now.rowHeight);
    else if (now.page > now.rowHeight)
        now.page -= now.page % now.rowHeight;
}

// For reports that have no groups, and in which all rows have the same height. Returns how many lines each page holds,
// and how many pages each line needs. At least one of the two is 1.
RowLines::Run RowLines::runOfEqualLines() const {
    const std::int64_t height = measures_.rowHeight, page = measures_.page;
    Run run{std::max(1, count()), 1};
    if (page > 0 && height > 0) run.lines = std::max<std::int64_t>(1, page / height);
    if (measures_.hasPages && height > page) run.pages = (height + page - 1) / page;
    return run;
}

RowLines::Line RowLines::computed(int index) const {
    const std::int64_t height = measures_.rowHeight, page = measures_.page;
    const Run each = runOfEqualLines();
    std::int64_t run = index / each.lines, place = index % each.lines;
    const int summary = index + 1 == count() ? measures_.summaryBesideRows() : 0;
    if (summary > 0 && page > 0 && place > 0 && (place + 1) * height + summary > measures_.seen) {
        ++run;
        place = 0;
    }
    Line line;
    line.height = measures_.rowHeight;
    line.top = limited(measures_.hasPages ? run * each.pages * page + place * height : index * height);
    line.page = measures_.hasPages ? limited(run * each.pages) : 0;
    line.pageInGroup = limited(run * each.pages + 1);
    line.beginsPage = measures_.hasPages && place == 0;
    return line;
}

// Estimates the height of this many lines from the average height of the lines that are laid out, or from the
// definition if there are none.
std::int64_t RowLines::expectedHeight(std::int64_t lines) const {
    if (lines_.empty()) return lines * measures_.rowHeight;
    return lines * (std::int64_t{lines_.back().top} + lines_.back().height) / std::ssize(lines_);
}

RowLines::Line RowLines::expected(int index) const {
    const bool isBehindApart = !apart_.lines.empty() && index >= apart_.first;
    const bool isBeforeApart = !apart_.lines.empty() && !isBehindApart;
    const std::int64_t known = isBehindApart ? apart_.end() : std::ssize(lines_);
    Line line = isBehindApart ? apart_.lines.back() : lines_.empty() ? Line() : lines_.back();
    const std::int64_t bottom = std::int64_t{line.top} + line.height;
    const auto heightOfLines = [&](std::int64_t count) {
        return isBeforeApart ? count * (apart_.lines.front().top - bottom) / (apart_.first - known)
                             : expectedHeight(count);
    };
    line.top = limited(bottom + heightOfLines(index - known));
    line.height = limited(heightOfLines(1));
    const std::int64_t pagesBetween = measures_.page > 0 ? (line.top - bottom) / measures_.page : 0;
    line.pageInGroup = limited(line.pageInGroup + pagesBetween);
    if (measures_.hasPages) line.page = limited(line.page + pagesBetween);
    line.headersFrom = line.trailersFrom = static_cast<std::uint16_t>(measures_.beginsPage.size());
    line.beginsPage = line.beginsScreenful = false;
    return line;
}

int RowLines::lineNear(std::int64_t y) const {
    if (!measures_.areComputed() || measures_.rowHeight == 0) return count() / 2;
    std::int64_t line = y / measures_.rowHeight;
    if (measures_.hasPages) {
        const Run each = runOfEqualLines();
        line = y / (each.pages * measures_.page) * each.lines;
    }
    return static_cast<int>(std::clamp<std::int64_t>(line, 0, std::max(0, count() - 1)));
}

// The functions whose names begin with "changed" return rows that may need a new layout, because something has changed
// since the last one.

RowLines::Changes RowLines::changedOrder() {
    const RowSet& set = *instance_.rows.set;
    if (std::exchange(orderedAt_, set.orderedAt()) == set.orderedAt()) return {};
    const std::span<const RowId> now = set.rows();
    const std::size_t countBefore = std::exchange(orderedCount_, now.size());
    const bool haveSameCount = countBefore == now.size(), areAll = countBefore == rows_.size() && !rows_.empty();
    const auto [first, sameAtEnd] = difference(rows_, now);
    if (haveSameCount && first == std::ssize(rows_)) return {};
    if (mayWait() && !areAll) {
        rows_.resize(first);
        return {static_cast<int>(first), none};
    }
    rows_.assign(now.begin(), now.end());
    return {static_cast<int>(first), haveSameCount ? static_cast<int>(std::ssize(now) - sameAtEnd) : none};
}

// Remembers the order of the rows that are laid out, to find out later which of them have moved. Other rows do not
// matter.
void RowLines::rememberOrder() {
    // If the report has got another row set while rows were measured, that one is laid out next.
    if (showsOtherRows()) return;
    const std::span<const RowId> now = instance_.rows.set->rows();
    const auto known = static_cast<std::size_t>(firstRowOf(static_cast<int>(lines_.size())));
    if (rows_.size() < known)
        rows_.insert(rows_.end(), now.begin() + std::ssize(rows_), now.begin() + std::ptrdiff_t(known));
}

RowLines::Changes RowLines::changedGroups() {
    Changes changes;
    if (groups_.size() != instance_.groups.size()) {  // the first layout, or the definition has changed
        groups_.assign(instance_.groups.size(), {});
        changes.add({0, none});
    }
    if (groups_.empty()) return changes;
    const auto& levels = groupsOf(instance_).firstRows;
    for (std::size_t level = 0; level < std::min(levels.size(), groups_.size()); ++level) {
        std::vector<int>& before = groups_[level];
        const std::vector<int>& now = levels[level];
        const auto [first, sameAtEnd] = difference(before, now);
        const auto addThoseOf = [&](const std::vector<int>& firstRows) {
            if (first == std::ssize(firstRows) - sameAtEnd) return;
            changes.add(firstRows[first]);
            changes.add(firstRows.end()[-1 - sameAtEnd]);
        };
        addThoseOf(before);
        addThoseOf(now);
        if (before != now) before = now;
    }
    if (changes.any() || linesBefore_.empty() == measures_.groupsEndLines) countLines();
    if (changes.any() && measures_.groupsEndLines) {
        // There may be more or fewer lines now. So all rows after the first change need a new layout, too.
        changes.last = none;
        ++moves_;
    }
    return changes;
}

void RowLines::countLines() {
    linesBefore_.clear();
    if (!measures_.groupsEndLines) return;
    int lines = 0, rowBefore = 0;
    for (const int first : groups_.back()) {
        lines += (first - rowBefore + measures_.rowsPerLine - 1) / measures_.rowsPerLine;
        linesBefore_.push_back(lines);
        rowBefore = first;
    }
}

RowLines::Changes RowLines::changedHeights(int sameRows) {
    const RowSet& set = *instance_.rows.set;
    if (set.changes() == rowChanges_) return {};
    const auto changed = set.changedSince(rowChanges_);
    if (!changed || !measures_.read) {
        forgetHeights();
        return {0, none};
    }
    Changes changes;
    if (!instance_.detail.heightAutosize) return changes;
    const auto [above, below] = *measures_.read;
    if (sameRows != none && (above > 0 || below > 0)) {
        changes = {std::max(0, sameRows - below), none};
        forgetHeightsFrom(changes.first);
    }
    const std::span<const RowId> rows = set.rows();
    for (const auto& [row, column] : *changed) {
        if (row < measured_.size()) measured_[row] = -1;
        const int position = set.positionOf(row, RowBuffer::primary);
        if (position < 0) continue;
        const int last = std::min(rowCount_ - 1, position + above);
        for (int reader = std::max(0, position - below); reader <= last; ++reader) {
            if (rows[reader] < measured_.size()) measured_[rows[reader]] = -1;
            changes.add(reader);
        }
    }
    return changes;
}

// Returns the rows for which a nested report has changed since the last layout. This happens if the rows of the nested
// report were dropped to save memory (see ReadRows), and had other texts or numbers when they were retrieved again.
// Returns none for a printer, because pages must not change while they are printed.
RowLines::Changes RowLines::changedChildren() {
    Changes changes;
    const NestedRows* const children = instance_.rows.view->children.get();
    if (!children || target_.kind == Medium::printer) return changes;
    const std::vector<RowId>& all = children->changedOnReload;
    for (std::size_t i = std::min(childrenCameOtherwise_, all.size()); i < all.size(); ++i) {
        if (all[i] < measured_.size()) measured_[all[i]] = -1;
        if (const int row = instance_.rows.set->positionOf(all[i], RowBuffer::primary); row >= 0) changes.add(row);
    }
    childrenCameOtherwise_ = all.size();
    return changes;
}

void RowLines::forgetHeightsFrom(int row) {
    const auto before = std::exchange(measured_, {});
    measured_.resize(before.size(), -1);
    for (const RowId kept : instance_.rows.set->rows().first(std::min(row, rowCount_)))
        if (kept < before.size()) measured_[kept] = before[kept];
}

// Laying out

int RowLines::pageBeingPrinted() const {
    return target_.kind == Medium::printer && !isNestedChild(instance_) ? target_.scroll.page : 0;
}

// Clears the positions of lines on printed pages, because only the page numbers of these lines are still needed.
void RowLines::keepPrintedPages() {
    const int page = pageBeingPrinted();
    if (page == 0 || !measures_.hasPages || std::exchange(lookedForPage_, page) == page) return;
    const std::int64_t top = std::int64_t{page} * measures_.page;
    const int lines = linesWhile(top, [&](const Line& line) { return line.page < page; });
    const bool isComputed = measures_.areComputed();
    if (lines == 0 || (!isComputed && lines > std::ssize(lines_))) return;
    const Line last = (*this)[lines - 1];
    if (bottomOf(last) > top) return;
    if (isComputed) {
        lines_.clear();
        for (int line = 0; line < lines; ++line) lines_.push_back(computed(line));
    }
    for (Line& line : std::ranges::subrange(lines_.begin() + printed_.lines, lines_.begin() + lines)) {
        line.top = line.height = line.aboveTrailers = 0;
        line.headersFrom = line.trailersFrom = static_cast<std::uint16_t>(measures_.beginsPage.size());
    }
    printed_ = {page, lines};
    measures_.areSomePrinted = true;
}

RowLines::Place RowLines::afterPrintedPages() const {
    const Line& last = lines_[printed_.lines - 1];
    return {.y = std::int64_t{printed_.pages} * measures_.page,
            .page = printed_.pages,
            .pageInGroup = last.pageInGroup + printed_.pages - last.page};
}

// Lays out the lines of these rows, and later lines that move because of them. Does nothing if there are lines above
// that are not laid out yet. If there are many lines, the last ones can be left for a later call (see
// Measures::atOnce).
//
// Begins one line before the first change, because a line depends on the row after it: groups end or continue there,
// and the last line also depends on the summary. After the last change, stops at the first line that is the same as
// before.
//
// Without pages, RowLines counts screenfuls instead. A screenful is as high as the part of the window in which rows are
// shown. The lines after an unchanged line can then still belong to another screenful than before. So without pages,
// the layout stops only at an unchanged line that begins a screenful.
void RowLines::layOut(Changes rows) {
    if (mayWait() && !lines_.empty() && lineAt(rows.first) > std::ssize(lines_)) return;
    toLayOut_ = mayWait() ? measures_.atOnce : none;
    const TemporaryLayoutScale target(instance_, scale());
    std::optional<DetailHeights> measure;
    if (instance_.detail.heightAutosize) measure.emplace(instance_);

    keepPrintedPages();
    printed_.lines = std::min(printed_.lines, lineCount());
    const int firstLine = std::clamp(lineAt(rows.first) - 1, printed_.lines, static_cast<int>(lines_.size()));
    changedFrom_ = firstRowOf(firstLine);  // in case an exception ends this function
    const bool isBehindPrinted = firstLine > 0 && firstLine == printed_.lines;
    Place place = isBehindPrinted ? afterPrintedPages() : behind(firstLine - 1);
    if (isBehindPrinted && firstLine == lineCount())
        // All rows are printed, and only the summary is left. Its position is computed from that of the last line. So
        // the top of the last line is set to the end of the printed pages.
        lines_[firstLine - 1].top = limited(place.y);
    GroupWalk groups(groups_);
    std::size_t index = static_cast<std::size_t>(firstLine);
    for (int first = changedFrom_, end = 0; first < rowCount_ && toLayOut_ > 0; first = end, ++index) {
        if (showsOtherRows()) return;
        end = firstRowOf(static_cast<int>(index) + 1);
        if (!measure) --toLayOut_;
        Line line;
        line.headersFrom = groups.beginningIn(first, end);
        line.trailersFrom = end == rowCount_ ? 0 : groups.beginningIn(first + 1, end + 1);
        line.height = heightOf(first, end, measure ? &*measure : nullptr);
        const bool isSame = !replace(index, put(line, first, place, measure ? &*measure : nullptr));
        if (isSame && first > rows.last && (measures_.hasPages || lines_[index].beginsScreenful)) return;
    }
    if (index < lines_.size()) ++moves_;
    lines_.resize(index);
}

bool RowLines::replace(std::size_t index, const Line& line) {
    if (index < lines_.size() && lines_[index] == line) return false;
    if (index == lines_.size())
        lines_.push_back(line);
    else
        lines_[index] = line;
    ++moves_;
    return true;
}

RowLines::Place RowLines::behind(int index) const {
    if (index < 0) return {.y = measures_.taken, .filled = measures_.taken};
    const Line& line = lines_[index];
    Place place;
    place.y = bottomOf(line);
    place.page = place.begunPage = line.page;
    place.pageInGroup = line.pageInGroup;
    if (measures_.hasPages) {
        place.filled = place.y - std::int64_t{line.page} * measures_.page;
        passPages(place);
    } else {
        const auto before = std::ranges::subrange(lines_.begin(), lines_.begin() + index);
        const auto screenful = std::ranges::lower_bound(before, line.pageInGroup, {}, &Line::pageInGroup);
        place.filled = place.y - screenful->top;
    }
    return place;
}

// If a line goes beyond the end of its page, moves `place` to the page on which the line ends.
void RowLines::passPages(Place& place) const {
    if (!measures_.hasPages || place.filled <= measures_.page) return;
    const std::int64_t further = (place.filled - 1) / measures_.page;
    place.page += static_cast<int>(further);
    place.pageInGroup += static_cast<int>(further);
    place.filled -= further * measures_.page;
}

// On paper, trailers that the end of the page would cut are moved to the next page, unless they are higher than any
// page. Returns the space that stays empty above them.
int RowLines::spaceAboveTrailers(int trailers, const Place& place) const {
    const bool areCut = measures_.hasPages && target_.isPaper() && place.filled + trailers > measures_.page;
    return areCut && trailers <= measures_.page ? static_cast<int>(measures_.page - place.filled) : 0;
}

bool RowLines::fits(const Line& line, bool isLast, const Place& place) const {
    const bool mayBreak = measures_.childrenFlow && !vxPageBreakForNestedReport();
    const std::int64_t needed = std::int64_t{measures_.headers[line.headersFrom]} + (mayBreak ? 0 : line.height) +
                                measures_.trailers[line.trailersFrom] + (isLast ? measures_.summaryBesideRows() : 0);
    return measures_.page == 0 || place.filled + needed <= measures_.page;
}

// Finds the position of the next line, and moves `place` to the end of its trailers.
RowLines::Line RowLines::put(Line line, int firstRow, Place& place, DetailHeights* measure) {
    const bool isLast = firstRowOf(lineAt(firstRow) + 1) == rowCount_;
    const std::size_t begins = line.headersFrom;
    const bool beginsGroup = begins < measures_.beginsPage.size();
    const bool wantsPage = measures_.hasPages && beginsGroup && measures_.beginsPage[begins];
    // A line at the top of a page stays there even if it does not fit. Otherwise an empty page would come before a line
    // that is higher than a page.
    if (place.filled > 0 && (wantsPage || !fits(line, isLast, place))) {
        if (measures_.hasPages) {
            place.y += measures_.page - place.filled;
            ++place.page;
        }
        place.filled = 0;
        ++place.pageInGroup;
    }
    if (place.filled == 0 && beginsGroup && measures_.restartsPages[begins]) place.pageInGroup = 1;
    // Whether an earlier line begins on this page. If that line has no height, the page can still be empty.
    const bool isStarted = place.begunPage == place.page;
    line.beginsScreenful = place.filled == 0;
    line.beginsPage = measures_.hasPages && line.beginsScreenful && !isStarted;
    if (line.beginsPage) line.headersFrom = 0;

    const int above = measures_.headers[line.headersFrom];
    const bool goesOverPages =
        measures_.hasPages && target_.isPaper() && place.filled + above + line.height > measures_.page;
    if (measure && (measures_.childrenFlow || goesOverPages)) {
        if (measures_.childrenFlow) --toLayOut_;
        measuredAt_ = {static_cast<int>(place.filled) + above, measures_.page};
        line.height = measure->overPages(firstRow, measuredAt_);
        measuredAt_ = {};
    }
    line.top = limited(place.y + above);
    line.page = place.page;
    line.pageInGroup = place.pageInGroup;
    place.begunPage = line.page;

    const auto take = [&](std::int64_t taken) {
        place.y += taken;
        place.filled += taken;
        passPages(place);
    };
    const int trailers = measures_.trailers[line.trailersFrom];
    take(std::int64_t{above} + line.height);
    line.aboveTrailers = spaceAboveTrailers(trailers, place);
    take(std::int64_t{line.aboveTrailers} + trailers);
    return line;
}

int RowLines::heightOf(int firstRow, int endRow, DetailHeights* measure) {
    const std::span<const RowId> rows = instance_.rows.set->rows();
    if (measure) {
        const RowId row = rows[firstRow];
        // If a line has several rows, its height also depends on the other rows, so it is not stored in `measured_`.
        const bool standsForLine = measures_.rowsPerLine == 1;
        if (standsForLine && row < measured_.size() && measured_[row] >= 0) return measured_[row];
        if (!measures_.childrenFlow) --toLayOut_;
        const int height = measure->of(firstRow);
        if (measuresAreOld_ || !standsForLine) return height;
        if (row >= measured_.size()) measured_.resize(row + 1, -1);
        return measured_[row] = height;
    }
    if (measures_.rowsAreEqual) return measures_.rowHeight;
    int highest = 0;
    for (int row = firstRow; row < endRow; ++row) {
        const auto& own = instance_.rows.view->ownHeights;
        const auto found = own.find(rows[row]);
        highest = std::max(highest, found == own.end() ? measures_.rowHeight
                                                       : std::max(0, vxUnitsToPixelsY(instance_, found->second)));
    }
    return highest;
}
