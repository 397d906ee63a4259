/*
 * Answers where rows, group bands, the summary and pages lie, in the pixels that callers show. The
 * lines themselves are kept by RowLines. A typical query brings them up to date, lays out only as
 * much as its answer needs, reads a line and converts its lengths with shown(). Positions that
 * come from callers go the other way, through laidOut(). Two scopes change this: PaintedRows
 * freezes the lines as they were last painted, and GuessedRows accepts estimates and has their use
 * noted. After a paint, painted() stores a mark that haveMoved() compares later.
 */
#include "engine/layout/row_geometry.h"

#include "engine/layout/row_lines.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

// In the preview, RowLines uses pixels of the printer, and RowGeometry uses pixels of the preview. This struct converts
// between them.
struct RowGeometry::Lines : RowLines {
    Lines(VX_INSTANCE& ofInstance, LayoutTarget& target)
        : RowLines(ofInstance, target), instance(ofInstance), isPreview(target.kind == Medium::preview) {}

    // Hides the method of the base class, so that queries made while the rows are held read the
    // existing lines and don't start a new layout.
    void bringUpToDate() {
        if (!isHeld) RowLines::bringUpToDate();
    }
    // Lays out this line. The lines above it may stay without a layout, and then its position is an estimate. While a
    // PaintedRows has set `isHeld`, nothing is laid out. During the lifetime of a GuessedRows, only notes in
    // `wereGuessed` that the line is not laid out.
    void bringUpToDate(int line) {
        bringUpToDate();
        if (mayBeGuessed && !isLaidOut(line))
            wereGuessed = true;
        else if (!isHeld)
            layOutTo(line, 0);
    }
    // The same as bringUpToDate(), for callers that need the final position of the line and not an estimated one.
    void settleDownTo(int line) {
        // The test for guesses comes before the test for `isHeld`, so the use of an unsettled line
        // is noted even while the rows are held.
        bringUpToDate();
        if (mayBeGuessed && !isSettled(line))
            wereGuessed = true;
        else if (!isHeld)
            settle(line);
    }
    // Expects `y` in the pixels of RowLines, not of the preview. It doesn't look at
    // `mayBeGuessed`, so it lays out lines even during the lifetime of a GuessedRows.
    void bringUpToDateDownTo(std::int64_t y) {
        bringUpToDate();
        if (!isHeld) layOutTo(0, y);
    }
    // Passed as a line number to ask for the layout of the whole report.
    static constexpr int allLines = std::numeric_limits<int>::max();
    // Rounds toward zero and limits the result to the largest int. Lengths that are converted
    // separately may not add up: at a scale of 0.5, a top of 3 and a height of 3 become 1 and 1,
    // but the bottom at 6 becomes 3. Where strips have to meet, convert positions and subtract
    // afterwards.
    int shown(std::int64_t y) const {
        if (isPreview) y = static_cast<std::int64_t>(std::trunc(static_cast<double>(y) * scale()));
        return static_cast<int>(std::min<std::int64_t>(y, std::numeric_limits<int>::max()));
    }
    float scale() const { return previewScale(instance); }

    // `headers[i]` is the height of the headers from group i to the innermost one together, so one
    // lookup covers all headers above the line.
    int headersTop(const Line& line) const { return line.top - measures().headers[line.headersFrom]; }
    // Meant for the lower end of something: an end exactly on the border belongs to the page above
    // it. With pages of 1000 pixels, 1000 is on page 0 and 1001 on page 1. Without pages, the
    // answer is 0.
    int pageOf(std::int64_t y) const {
        return measures().hasPages && y > 0 ? static_cast<int>((y - 1) / measures().page) : 0;
    }
    // The summary is below the last line. If the end of the page would cut the summary, it begins on the next page,
    // unless there is nothing above it.
    std::int64_t summaryTop() const {
        // With pages of 1000 pixels, lines that end at 950 and a summary of 100, the summary would
        // reach 1050, so it begins at 1000. `nextPage` has 64 bits to keep the products below from
        // overflowing in long reports.
        const std::int64_t end = count() == 0 ? 0 : bottomOf((*this)[count() - 1]), nextPage = pageOf(end) + 1;
        const bool isCut = measures().hasPages && end > 0 && end + measures().summary > nextPage * measures().page;
        return isCut && measures().summary > 0 ? nextPage * measures().page : end;
    }
    // For the last line this asks for the line behind it, so firstRowOf() must accept count() too.
    int lastRowOf(int line) const { return firstRowOf(line + 1) - 1; }

    std::int64_t laidOut(int y) const { return isPreview ? static_cast<std::int64_t>(y / scale()) : y; }

    VX_INSTANCE& instance;
    const bool isPreview;
    // The value of moves() at the last call of painted(). It is empty until the rows have been
    // painted once.
    std::optional<std::uint64_t> movesPainted;
    bool isHeld = false;
    // `wereGuessed` outlives the GuessedRows that led to it. It stays set until haveBeenGuessed()
    // reads it.
    bool mayBeGuessed = false, wereGuessed = false;
};

// `target` has to be initialized before `lines_`, because the constructor of Lines reads its kind.
// The kind is copied into `isPreview` there, so a later change of it would not change the
// conversion of pixels.
RowGeometry::RowGeometry(VX_INSTANCE& instance, Medium kind)
    : target{.kind = kind}, lines_(std::make_unique<Lines>(instance, target)) {}
// Defined here because the unique_ptr needs the complete type Lines to delete it.
RowGeometry::~RowGeometry() = default;

void RowGeometry::forget(int fromRow) { lines_->forget(fromRow); }
bool RowGeometry::isLayingOut() const { return lines_->isBeingMade(); }

// Returns false as long as nothing has been painted, since there is no older state to compare
// with.
bool RowGeometry::haveMoved() {
    lines_->bringUpToDate();
    return lines_->movesPainted && *lines_->movesPainted != lines_->moves();
}

void RowGeometry::painted() {
    lines_->bringUpToDate();
    lines_->movesPainted = lines_->moves();
}

int RowGeometry::rowCount() {
    lines_->bringUpToDate();
    return lines_->rowCount();
}

// Returns an empty RowLine for a row that doesn't exist. The position can be an estimate while
// lines above are not laid out; use settledLineOf() if it must be final.
RowLine RowGeometry::lineOf(int row) {
    lines_->bringUpToDate();
    const int index = row < 0 ? -1 : lines_->lineAt(row);
    if (row < lines_->rowCount()) lines_->bringUpToDate(index);
    if (row < 0 || row >= lines_->rowCount() || index >= lines_->count()) return {};
    const RowLines::Line line = (*lines_)[index];
    RowLine answer;
    answer.first = lines_->firstRowOf(index);
    answer.last = lines_->lastRowOf(index);
    answer.top = lines_->shown(line.top);
    answer.height = lines_->shown(line.height);
    // The difference of two shown positions, so that `top - above` is exactly where the headers
    // begin, without a rounding error.
    answer.above = answer.top - lines_->shown(lines_->headersTop(line));
    answer.below = lines_->shown(line.aboveTrailers + lines_->measures().trailers[line.trailersFrom]);
    answer.headersFrom = line.headersFrom;
    answer.trailersFrom = line.trailersFrom;
    answer.page = line.page;
    // RowLines counts the pages of a group from 1, RowLine from 0.
    answer.pageInGroup = line.pageInGroup - 1;
    // Trailers count as part of the line. With pages of 1000 pixels, a line on page 0 whose
    // trailers end at 2400 reaches page 2 and so has 3 pages.
    answer.pages = lines_->pageOf(lines_->bottomOf(line)) - line.page + 1;
    answer.beginsPage = line.beginsPage;
    return answer;
}

void RowGeometry::settle(int row) {
    lines_->bringUpToDate();
    if (row >= 0 && row < lines_->rowCount()) lines_->settleDownTo(lines_->lineAt(row));
}

// The order matters: settling can move the line, so its position is read afterwards.
RowLine RowGeometry::settledLineOf(int row) {
    settle(row);
    return lineOf(row);
}

void RowGeometry::layOutTo(int row) {
    lines_->bringUpToDate();
    if (row >= 0 && row < lines_->rowCount()) lines_->bringUpToDate(lines_->lineAt(row));
}

void RowGeometry::layOutDownTo(int y) { lines_->bringUpToDateDownTo(lines_->laidOut(y)); }

void RowGeometry::settleDownTo(int y) {
    lines_->bringUpToDate();
    if (!lines_->isHeld) lines_->settle(0, y);
}

int RowGeometry::heightOf(int row) {
    lines_->bringUpToDate();
    if (row < 0 || row >= lines_->rowCount()) return 0;
    return lines_->shown(lines_->isHeld ? (*lines_)[lines_->lineAt(row)].height
                                        : lines_->heightOfLine(lines_->lineAt(row)));
}

// Rows that don't exist count as laid out, as there is nothing left to do for them.
bool RowGeometry::isLaidOut(int row) {
    lines_->bringUpToDate();
    return row < 0 || row >= lines_->rowCount() || lines_->isLaidOut(lines_->lineAt(row));
}

void RowGeometry::layOutAround(int row) {
    lines_->bringUpToDate();
    if (row >= 0 && row < lines_->rowCount() && !lines_->isHeld) lines_->layOutAround(lines_->lineAt(row));
}

// Returns the first row of the line at `y` if this line still has no layout, otherwise -1.
// linesWhile() yields the number of leading lines that pass the test, so the line wanted is the
// one before `end`.
int RowGeometry::farRowAt(int y) {
    lines_->bringUpToDate();
    if (!lines_->measures().childrenAreMeasured || lines_->isHeld || lines_->count() == 0) return -1;
    const std::int64_t place = lines_->laidOut(y);
    const int end = lines_->linesWhile(place, [&](const RowLines::Line& line) { return line.top <= place; });
    const int line = std::max(0, end - 1);
    return lines_->isLaidOut(line) ? -1 : lines_->firstRowOf(line);
}

// Lines without height and group bands begin where the next line begins. If several lines begin at the same position,
// the one with a height is chosen, or the first one if none has a height.
int RowGeometry::firstRowAt(int y) {
    layOutDownTo(y);
    if (lines_->count() == 0) return -1;
    // Compares shown positions, because lines at different positions of RowLines can fall on the
    // same pixel of the preview.
    const auto beginsAbove = [&](int limit) {
        return [this, limit](const RowLines::Line& line) { return lines_->shown(lines_->headersTop(line)) <= limit; };
    };
    y = std::max(0, y);
    const int index = std::max(0, lines_->linesWhile(lines_->laidOut(y), beginsAbove(y)) - 1);
    const RowLines::Line line = (*lines_)[index];
    if (line.height > 0) return lines_->firstRowOf(index);
    const int top = lines_->shown(lines_->headersTop(line));
    return lines_->firstRowOf(top == 0 ? 0 : lines_->linesWhile(line.top, beginsAbove(top - 1)));
}

// A row without height ends where the trailers below it end.
int RowGeometry::lastRowEndingAt(int y) {
    lines_->bringUpToDateDownTo(lines_->laidOut(y));
    // A row with a height counts as ended at its own bottom, even if its trailers reach below `y`.
    const int lines = lines_->linesWhile(lines_->laidOut(y), [&](const RowLines::Line& line) {
        const std::int64_t bottom = std::int64_t{line.top} + line.height;
        return lines_->shown(line.height > 0 ? bottom : lines_->bottomOf(line)) <= y;
    });
    return lines == 0 ? -1 : lines_->lastRowOf(lines - 1);
}

bool RowGeometry::hasPages() {
    lines_->bringUpToDate();
    return lines_->measures().hasPages;
}

bool RowGeometry::showsPartOfRow() {
    lines_->bringUpToDate();
    return lines_->measures().showsPartOfRow;
}

int RowGeometry::pageHeight() {
    lines_->bringUpToDate();
    return lines_->shown(lines_->measures().page);
}

int RowGeometry::seenHeight() {
    lines_->bringUpToDate();
    return lines_->shown(lines_->measures().seen);
}

// Lays out the whole report first, which can take long. While rows are held or guessed this
// doesn't happen, and the count can be an estimate.
int RowGeometry::pageCount() {
    lines_->bringUpToDate(Lines::allLines);
    return likelyPageCount();
}

// Lays out lines only down to the end of the page asked for: for page 2 with pages of 1000 pixels,
// down to 3000.
bool RowGeometry::hasPage(int number) {
    lines_->bringUpToDateDownTo((number + std::int64_t{1}) * lines_->measures().page);
    return number >= 0 && number < likelyPageCount();
}

// The costly pageCount() is called only if the page doesn't exist.
int RowGeometry::nearestPage(int number) { return number < 0 ? 0 : hasPage(number) ? number : pageCount() - 1; }

int RowGeometry::likelyPageCount() {
    lines_->bringUpToDate();
    const int lines = lines_->count();
    if (lines == 0) return 1;
    const RowLines::Line last = (*lines_)[lines - 1];
    // `last.page` is needed for a line without height at the top of a page: it ends on the border,
    // which pageOf() assigns to the page before.
    return std::max(last.page, lines_->pageOf(lines_->summaryTop() + lines_->measures().summary)) + 1;
}

// `isHeld_` refers to the flag in Lines. Before the first paint there is no painted state to keep,
// so the rows are not held. The old value is restored at the end, which allows scopes to be
// nested.
PaintedRows::PaintedRows(RowGeometry& rows) : isHeld_(rows.lines_->isHeld), before_(isHeld_) {
    isHeld_ = rows.lines_->movesPainted.has_value();
}
PaintedRows::~PaintedRows() { isHeld_ = before_; }

GuessedRows::GuessedRows(RowGeometry& rows)
    : mayBeGuessed_(rows.lines_->mayBeGuessed), before_(std::exchange(mayBeGuessed_, true)) {}
GuessedRows::~GuessedRows() { mayBeGuessed_ = before_; }

// Reading clears the note, so each call covers the time since the one before. shouldLayOutRest()
// reads the same note without clearing it, and must be asked first if both are needed.
bool RowGeometry::haveBeenGuessed() { return std::exchange(lines_->wereGuessed, false); }

bool RowGeometry::shouldLayOutRest() {
    return !isComplete() && (!lines_->measures().childrenAreMeasured || lines_->wereGuessed);
}

// During a layout, lineOf() is left out, because it would ask for a layout in the middle of one.
PagePlace RowGeometry::placeOnPage(int row) {
    if (!isLayingOut()) lineOf(row);
    return lines_->placeOnPage(row);
}

PagePlace RowGeometry::placeOverPages(int row) {
    return isLayingOut() || lineOf(row).pages > 1 ? placeOnPage(row) : PagePlace();
}

// Measures each line from the top of its headers to the end of its trailers: 300 + 500 + 300
// pixels exceed a page of 1000. If the measures are computed, the first line stands for all.
bool RowGeometry::bandsExceedPage() {
    lines_->bringUpToDate(Lines::allLines);
    const RowLines::Measures& measures = lines_->measures();
    if (!target.isPaper() || measures.area == 0) return false;
    const int lines = measures.areComputed() ? std::min(1, lines_->count()) : lines_->count();
    for (int i = 0; i < lines; ++i) {
        const RowLines::Line line = (*lines_)[i];
        if (lines_->bottomOf(line) - lines_->headersTop(line) > measures.page) return true;
    }
    return !measures.fixedBandsFit;
}

RowGeometry::Page RowGeometry::page(int number) {
    const bool exists = hasPage(number);
    Page page;
    page.top = lines_->shown(number > 0 && hasPages() ? std::int64_t{number} * lines_->measures().page
                                                      : lines_->measures().taken);
    const int lines = lines_->count();
    if (lines == 0 || !exists) return page;
    // A page on which no line begins can continue a line that is higher than a page, or contain only trailers or the
    // summary.
    const std::int64_t top = std::int64_t{number} * lines_->measures().page;
    // Skips the lines that end, with their trailers, before this page.
    const int from = lines_->linesWhile(top, [&](const RowLines::Line& line) {
        return line.page < number && lines_->pageOf(lines_->bottomOf(line)) < number;
    });
    const int end = lines_->linesWhile(top + lines_->measures().page,
                                       [&](const RowLines::Line& line) { return line.page <= number; });
    const auto hasOnlyTrailers = [&](const RowLines::Line& line) {
        return line.page < number && lines_->pageOf(std::int64_t{line.top} + line.height) < number;
    };
    // `from` keeps a line of which only trailers are on this page, while `firstRow` passes over it
    // if another line follows. If none follows, both name the same line.
    const int first = from + 1 < end && hasOnlyTrailers((*lines_)[from]) ? from + 1 : from;
    // On a page with nothing but the summary, `from` equals the number of lines. The limit then
    // selects the last line.
    page.from = lines_->firstRowOf(std::min(from, lines - 1));
    page.firstRow = lines_->firstRowOf(std::min(first, lines - 1));
    page.lastRow = lines_->lastRowOf(std::min(std::max(first, end - 1), lines - 1));
    return page;
}

// Lays out the last line but not necessarily those above it, so the strip can be at an estimated
// position.
RowGeometry::Strip RowGeometry::summary() {
    lines_->bringUpToDate();
    lines_->bringUpToDate(std::max(0, lines_->count() - 1));
    const std::int64_t top = lines_->summaryTop();
    return {lines_->shown(top), lines_->shown(top + lines_->measures().summary)};
}

int RowGeometry::totalHeight() {
    lines_->bringUpToDate(Lines::allLines);
    return likelyHeight();
}

bool RowGeometry::isComplete() {
    lines_->bringUpToDate();
    return lines_->areComplete();
}

void RowGeometry::layOutMore() {
    lines_->bringUpToDate();
    lines_->layOutMore();
}

int RowGeometry::likelyHeight() {
    lines_->bringUpToDate();
    return lines_->count() == 0 ? 0 : lines_->shown(lines_->summaryTop() + lines_->measures().summary);
}

// Headers of 20 and 10 pixels give sums of 30, 10 and 0. For a row at 100, group 0 then gets the
// strip from 70 to 90, and group 1 from 90 to 100. Neither the range of `group` nor whether its
// header is shown above this row is checked here.
RowGeometry::Strip RowGeometry::groupHeader(int row, int group) {
    if (!lineOf(row).exists()) return {};
    const int top = (*lines_)[lines_->lineAt(row)].top;
    const std::vector<int>& headers = lines_->measures().headers;
    const auto index = static_cast<std::size_t>(group);
    return {lines_->shown(top - headers[index]), lines_->shown(top - headers[index + 1])};
}

// Below the row, the trailer of the innermost group comes first.
RowGeometry::Strip RowGeometry::groupTrailer(int row, int group) {
    if (!lineOf(row).exists()) return {};
    const RowLines::Line line = (*lines_)[lines_->lineAt(row)];
    const std::vector<int>& trailers = lines_->measures().trailers;
    const auto index = static_cast<std::size_t>(group);
    // The trailers begin below the gap `aboveTrailers`. With trailers of 15 pixels for group 0 and
    // 10 for group 1, the sums are 25, 10 and 0, so group 1 takes the first 10 pixels and group 0
    // the next 15.
    const std::int64_t bottom = std::int64_t{line.top} + line.height + line.aboveTrailers;
    return {lines_->shown(bottom + trailers[index + 1]), lines_->shown(bottom + trailers[index])};
}
