// Lays out the lines of a report: finds the position, the height and the page of each. A line is one row, several rows
// side by side, or a sheet of labels. RowGeometry returns the results.
//
// Positions are in pixels of the screen or the printer. For the preview, they are in pixels of its printer.
#pragma once

#include "engine/layout/autosize.h"
#include "engine/layout/row_geometry.h"
#include "engine/model/instance.h"
#include "engine/rows/rows.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <vector>

class RowLines {
public:
    struct Line {
        int top = 0, height = 0;
        int aboveTrailers = 0;  // empty space above the trailers, if they were moved to the next page
        int page = 0, pageInGroup = 1;
        std::uint16_t headersFrom = 0, trailersFrom = 0;  // outermost group with a header above or a trailer below
        bool beginsPage = false, beginsScreenful = false;
        friend bool operator==(const Line&, const Line&) = default;
    };

    // Lengths and rules that apply to all lines.
    struct Measures {
        int area = 0;  // height of the window or page for which the other lengths were computed
        int rowHeight = 0, rowsPerLine = 1, summary = 0;
        bool groupsEndLines = false;  // lines have several rows, and each group begins a new line
        int page = 0;                 // height of a page without headers and footer; 0 for no limit
        int seen = 0;                 // height that headers and footer leave for the rows
        int taken = 0;                // height that is already used on the first page, above a nested report
        bool fixedBandsFit = true;
        bool hasPages = false;
        bool areSomePrinted = false;  // see keepPrintedPages()
        bool showsPartOfRow = false;  // all rows have the same height, and the window has no space for a whole one
        bool rowsAreEqual = true;
        bool childrenFlow = false;                  // nested reports continue on further pages
        bool childrenAreMeasured = false;           // a nested report may have to be retrieved to find its height
        std::optional<NearRows> read = NearRows();  // the rows on whose values the height of a row depends
        // At least how many lines to lay out in one step. 0 if no layout is needed, because positions follow from the
        // height that all rows have (areComputed()).
        int atOnce = 0;
        // For each group: the height of its band together with those of all groups within it.
        std::vector<int> headers, trailers;
        // For each group: whether it, or a group within it, begins a page or restarts the page numbers.
        std::vector<bool> beginsPage, restartsPages;

        // Height that is reserved on the page of the last line, to keep the summary with it. A summary that is taller
        // than a page gets pages of its own.
        int summaryBesideRows() const { return summary <= page ? summary : 0; }
        bool areComputed() const { return rowsAreEqual && beginsPage.empty() && taken == 0 && !areSomePrinted; }
        friend bool operator==(const Measures&, const Measures&) = default;
    };

    RowLines(VX_INSTANCE& instance, LayoutTarget& target) : instance_(instance), target_(target) {}

    // Call this before you read positions.
    void bringUpToDate();
    bool isBeingMade() const { return isBeingMade_; }
    void forget(int fromRow);

    // Whether all lines are laid out. Laying out many lines takes long, so most are laid out later. Until then their
    // positions and heights are estimated.
    bool areComplete() const { return !mayWait() || std::ssize(lines_) >= lineCount(); }
    bool isLaidOut(int line) const { return isSettled(line) || isApart(line); }
    // Whether this line and all lines above it are laid out.
    bool isSettled(int line) const { return areComplete() || line < std::ssize(lines_); }
    // Lays out this line and the one at the position `y`. settle() also lays out all lines above them.
    void layOutTo(int line, std::int64_t y);
    void settle(int line, std::int64_t y = 0);
    void layOutMore();

    // Without pages, lines far below can be laid out without those above them, see RowGeometry::layOutAround(). They
    // are stored in `apart_`, at an estimated position. When a better position is known, they move there, and the view
    // with them.
    void layOutAround(int line);
    int heightOfLine(int line);  // usually needs no layout of the lines above

    const Measures& measures() const { return measures_; }
    std::int64_t bottomOf(const Line& line) const {  // the end of the line's trailers
        return std::int64_t{line.top} + line.height + line.aboveTrailers + measures_.trailers[line.trailersFrom];
    }
    std::uint64_t moves() const { return moves_; }
    int rowCount() const { return rowCount_; }
    int count() const;
    int lineAt(int row) const;
    int firstRowOf(int line) const;  // the number of rows if there is no such line
    PagePlace placeOnPage(int row) const;
    Line operator[](int index) const {
        if (measures_.areComputed()) return computed(index);
        if (index < std::ssize(lines_)) return lines_[index];
        return isApart(index) ? apart_.lines[index - apart_.first] : expected(index);
    }

    // Returns the number of lines for which the test is true. These lines must all come before those for which it is
    // false. If positions are computed (Measures::areComputed()), the search is fastest if `near` is close to the
    // position where the result changes.
    template <class Test>
    int linesWhile(std::int64_t near, Test test) const {
        int first = 0, end = count(), step = 1;
        for (int line = lineNear(near); first < end && line >= first && line < end; step *= 2) {
            const bool holds = test((*this)[line]);
            (holds ? first : end) = holds ? line + 1 : line;
            line += holds ? step : -step;
        }
        while (first < end) {
            const int middle = first + (end - first) / 2;
            if (test((*this)[middle]))
                first = middle + 1;
            else
                end = middle;
        }
        return first;
    }

private:
    bool mayWait() const { return measures_.atOnce > 0; }
    // The number of lines of all rows, including those that are not laid out yet.
    int lineCount() const { return rowCount_ == 0 ? 0 : lineAt(rowCount_ - 1) + 1; }

    static constexpr int none = std::numeric_limits<int>::max();
    // The least number of lines to lay out in one step. It depends on how long it takes to find their heights:
    // `knownAtOnce` applies if the heights are known, `textsAtOnce` if texts have to be measured, and `childrenAtOnce`
    // if nested reports have to be retrieved.
    static constexpr int knownAtOnce = 20'000, textsAtOnce = 1000, childrenAtOnce = 20;

    struct Making {
        bool& flag;
        explicit Making(bool& of) : flag(of) { flag = true; }
        ~Making() { flag = false; }
    };

    // The position of the next line.
    struct Place {
        std::int64_t y = 0;
        std::int64_t filled = 0;  // height that is used on the page
        int page = 0, pageInGroup = 1;
        int begunPage = -1;  // the page on which the previous line begins
    };

    struct Run {
        std::int64_t lines, pages;
    };

    // Lines far below those in `lines_`, laid out for the rows that the view shows or is about to show. See
    // layOutAround().
    struct Apart {
        int first = 0;
        std::deque<Line> lines;
        int end() const { return first + static_cast<int>(lines.size()); }
    };
    bool isApart(int line) const { return line >= apart_.first && line < apart_.end(); }
    bool canBeApart() const { return mayWait() && !measures_.hasPages && target_.kind == Medium::screen; }
    struct Surroundings {
        int first, last;           // lines
        std::int64_t top, bottom;  // pixels
    };
    void growApart(const Surroundings& wanted);
    bool reachApart(int line, std::int64_t y);
    void startApart(int line, std::int64_t top);
    int measuredHeight(int line);
    void placeApart();
    void joinApart();
    void layOutApartAgain();
    void moveView(int from, std::int64_t down);
    std::int64_t expectedHeight(std::int64_t lines) const;

    static int limited(std::int64_t position) {
        return static_cast<int>(std::min<std::int64_t>(position, std::numeric_limits<int>::max()));
    }
    LayoutScale scale() const;  // in which rows are laid out
    void layOutWhatChanged();
    bool showsOtherRows() const;  // whether the report has got another row set since rows were laid out
    void readMeasures();
    void setPageHeight(Measures& now, const ScaledReport& report) const;
    Run runOfEqualLines() const;
    Line computed(int index) const;
    Line expected(int index) const;
    // Returns the line at which to begin a search for the line at `y`. If positions are computed from a common height
    // of all rows (Measures::areComputed()), this line is near `y`. Otherwise it is the middle line.
    int lineNear(std::int64_t y) const;

    // The range of rows that have changed since the last layout. It can include unchanged rows.
    struct Changes {
        int first = none, last = -1;
        void add(int row) { add({row, row}); }
        void add(Changes others) {
            first = std::min(first, others.first);
            last = std::max(last, others.last);
        }
        bool any() const { return first != none; }
    };
    Changes changedOrder();
    void rememberOrder();
    Changes changedGroups();
    void countLines();
    // Returns the rows whose height may have changed. `sameRows` is the number of rows at the beginning that have kept
    // their order. If no rows were added, removed or moved, it is the constant `none`, which is larger than any number
    // of rows.
    Changes changedHeights(int sameRows);
    Changes changedChildren();
    void forgetHeightsFrom(int row);
    void forgetHeights();

    // During a print job, keeps each line on the page on which it was printed, even if the program changes heights
    // between two pages. The next page then begins with the next row. Does nothing if the last printed line or its
    // trailers continue on the next page.
    void keepPrintedPages();
    int pageBeingPrinted() const;
    Place afterPrintedPages() const;

    void layOut(Changes rows);
    bool replace(std::size_t index, const Line& line);
    Place behind(int index) const;
    void passPages(Place& place) const;
    int spaceAboveTrailers(int trailers, const Place& place) const;
    Line put(Line line, int firstRow, Place& place, class DetailHeights* measure);
    bool fits(const Line& line, bool isLast, const Place& place) const;
    int heightOf(int firstRow, int endRow, DetailHeights* measure);

    VX_INSTANCE& instance_;
    LayoutTarget& target_;
    Measures measures_;
    bool measuresAreOld_ = true, isBeingMade_ = false;
    int takenBefore_ = 0;
    int toLayOut_ = 0;  // lines that the current step still has to lay out
    int rowCount_ = 0;
    std::vector<Line> lines_;
    struct {
        int pages = 0, lines = 0;
    } printed_;
    // The page for which keepPrintedPages() was called last. For each page, only the first call has an effect.
    int lookedForPage_ = 0;
    Apart apart_;
    PagePlace measuredAt_;     // position of the row whose height is being measured, if the height depends on it
    std::uint64_t moves_ = 0;  // grows when lines may have moved in the window

    // With these members, changes are found that need a new layout. Most of them store the state of the rows at the
    // last layout.
    int changedFrom_ = 0;  // this row and all after it need a new layout
    std::uint64_t rowChanges_ = 0, orderedAt_ = 0, groupsVersion_ = 0, childChanges_ = 0;
    std::size_t childrenCameOtherwise_ = 0;
    std::weak_ptr<RowSet> rowSet_;
    std::vector<RowId> rows_;               // the rows in their order, at least those that are laid out
    std::size_t orderedCount_ = 0;          // rows in the report at the last layout, including those not laid out
    std::vector<std::vector<int>> groups_;  // for each level of groups, the first row of each group
    // The number of lines before each innermost group. Empty unless groupsEndLines is true.
    std::vector<int> linesBefore_;
    std::vector<int> measured_;  // heights by row id; -1: not measured
};
