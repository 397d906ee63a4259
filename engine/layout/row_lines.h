// The lines of rows that a RowGeometry tells about, laid out in pixels of their target. The preview's are those of its
// printer.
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
        int aboveTrailers = 0;  // what they leave free at the end of a page
        int page = 0, pageInGroup = 1;
        std::uint16_t headersFrom = 0, trailersFrom = 0;  // groups whose header stands above, trailer below the line
        bool beginsPage = false, beginsScreenful = false;
        friend bool operator==(const Line&, const Line&) = default;
    };

    // What the definition says.
    struct Measures {
        int area = 0;  // the height that they were read for
        int rowHeight = 0, rowsPerLine = 1, summary = 0;
        bool groupsEndLines = false;  // of several rows
        int page = 0;                 // height of one; 0: no limit
        int seen = 0;                 // what the bands around the rows leave
        int taken = 0;                // of the first one
        bool fixedBandsFit = true;
        bool hasPages = false;
        bool areSomePrinted = false;  // see keepPrintedPages()
        bool showsPartOfRow = false;  // a window that is lower than each of its rows
        bool rowsAreEqual = true;
        bool childrenFlow = false;                  // nested reports go over pages
        bool childrenAreMeasured = false;           // a height may have to come from the database
        std::optional<NearRows> read = NearRows();  // by the heights of rows
        int atOnce = 0;                      // lines that are laid out while the others may wait; 0: none has to be
        std::vector<int> headers, trailers;  // height of these bands from each group inwards
        std::vector<bool> beginsPage, restartsPages;  // of each group, or one within it

        // That must stand on the page of the last line. One that is taller than a page has pages of its own.
        int summaryBesideRows() const { return summary <= page ? summary : 0; }
        bool areComputed() const { return rowsAreEqual && beginsPage.empty() && taken == 0 && !areSomePrinted; }
        friend bool operator==(const Measures&, const Measures&) = default;
    };

    RowLines(VX_INSTANCE& instance, LayoutTarget& target) : instance_(instance), target_(target) {}

    // Before anything else is asked.
    void bringUpToDate();
    bool isBeingMade() const { return isBeingMade_; }
    void forget(int fromRow);

    // Laying out many lines takes long, so they wait until somebody asks for them. Until then their heights are those
    // of the others on an average.
    bool areComplete() const { return !mayWait() || std::ssize(lines_) >= lineCount(); }
    bool isLaidOut(int line) const { return isSettled(line) || isApart(line); }
    bool isSettled(int line) const { return areComplete() || line < std::ssize(lines_); }  // with all above it
    void layOutTo(int line, std::int64_t y);                                               // and some more
    void settle(int line, std::int64_t y = 0);
    void layOutMore();

    // Without pages, lines far below are laid out apart from those between for a view that goes there. They lie where
    // they are likely to; as soon as that turns out to be elsewhere they move, and the view with them.
    void layOutAround(int line);
    int heightOfLine(int line);  // wherever it lies

    const Measures& measures() const { return measures_; }
    std::int64_t bottomOf(const Line& line) const {  // with its trailers
        return std::int64_t{line.top} + line.height + line.aboveTrailers + measures_.trailers[line.trailersFrom];
    }
    std::uint64_t moves() const { return moves_; }
    int rowCount() const { return rowCount_; }
    int count() const;
    int lineAt(int row) const;
    int firstRowOf(int line) const;  // behind the last line: the number of rows
    PagePlace placeOnPage(int row) const;
    Line operator[](int index) const {
        if (measures_.areComputed()) return computed(index);
        if (index < std::ssize(lines_)) return lines_[index];
        return isApart(index) ? apart_.lines[index - apart_.first] : expected(index);
    }

    // How many lines there are before the first one that fails. Those that hold it come first; a search that begins
    // near the place is short.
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
    int lineCount() const { return rowCount_ == 0 ? 0 : lineAt(rowCount_ - 1) + 1; }  // of all rows

    static constexpr int none = std::numeric_limits<int>::max();
    // Lines. Those whose height is known are only placed; a child may have to be retrieved.
    static constexpr int knownAtOnce = 20'000, textsAtOnce = 1000, childrenAtOnce = 20;

    struct Making {
        bool& flag;
        explicit Making(bool& of) : flag(of) { flag = true; }
        ~Making() { flag = false; }
    };

    // Where the next line goes.
    struct Place {
        std::int64_t y = 0;
        std::int64_t filled = 0;  // of the page
        int page = 0, pageInGroup = 1;
        int begunPage = -1;  // of the line before
    };

    struct Run {
        std::int64_t lines, pages;
    };

    // One piece, that the view shows or goes to
    struct Apart {
        int first = 0;
        std::deque<Line> lines;  // empty: there is none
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
    LayoutScale scale() const;  // that rows are laid out in
    void layOutWhatChanged();
    bool showsOtherRows() const;  // than those that are laid out
    void readMeasures();
    void setPageHeight(Measures& now, const ScaledReport& report) const;
    Run runOfEqualLines() const;
    Line computed(int index) const;
    Line expected(int index) const;
    int lineNear(std::int64_t y) const;  // known for equal rows, else the middle

    // Rows that changed since the last time: none, or all from the first to the last.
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
    Changes changedHeights(int sameRows);  // so many at the beginning, and those around them, are as they were
    Changes changedChildren();
    void forgetHeightsFrom(int row);
    void forgetHeights();

    // The pages of a job that are printed stay as they are, whatever heights its program changes meanwhile: the next
    // one begins with the row behind them. Where that page goes on with a row, everything is laid out anew.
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
    int toLayOut_ = 0;  // before the others may wait
    int rowCount_ = 0;
    std::vector<Line> lines_;
    struct {
        int pages = 0, lines = 0;
    } printed_;
    int lookedForPage_ = 0;  // what lies before it was looked at, when something changed there for the first time
    Apart apart_;
    PagePlace measuredAt_;     // of the row whose height is measured last, when this matters
    std::uint64_t moves_ = 0;  // how often some line got another place

    // What they were made from
    int changedFrom_ = 0;  // this row and all behind it
    std::uint64_t rowChanges_ = 0, orderedAt_ = 0, groupsVersion_ = 0, childChanges_ = 0;
    std::size_t childrenCameOtherwise_ = 0;
    std::weak_ptr<RowSet> rowSet_;
    std::vector<RowId> rows_;               // at least those that are laid out
    std::size_t orderedCount_ = 0;          // of all at that time
    std::vector<std::vector<int>> groups_;  // the first rows of each level's groups
    std::vector<int> linesBefore_;          // each of the innermost ones, where they end lines
    std::vector<int> measured_;             // heights by row id; -1: not measured
};
