// Positions of the rows of a report on the screen, in the preview or on paper.
//
// The rows form one strip, measured in pixels from its top. The strip consists of lines. A line is one row, several
// rows that the detail band shows side by side, or a sheet of labels. Above a line are the headers of the groups that
// begin in it, and below it the trailers of those that end. The summary is below everything. On paper, or if the report
// has groups, the strip is cut into pages of equal height. A line that no longer fits begins the next page, with the
// headers of all groups above it. On paper, trailers that the end of a page would cut are moved to the next page, if
// they fit there.
//
// Changes of rows are noticed without a call: the next function that needs positions lays out the rows again. Where
// possible, each call computes the positions from the common height of all rows. Otherwise, for example in a report
// with groups, lines are stored. After a few changes of rows, only the lines that these can affect are laid out again.
// After other changes, such as those of the definition or of the height of single rows, call vxLayoutRows().
//
// Rows and pages count from 0. Positions that exceed 32 bits are cut to the largest value.
#pragma once

#include "engine/layout/target.h"

#include <cstdint>
#include <memory>

struct VX_INSTANCE;

struct RowLine {
    int first = -1, last = -1;  // the rows in the line; -1 if the requested row does not exist
    int top = -1, height = 0;   // of the rows, without group bands
    // Distance from the rows up to the top of the first group header, and down to the end of the last trailer.
    int above = 0, below = 0;
    // `headersFrom` is the outermost group whose header is above the line, and `trailersFrom` the outermost group whose
    // trailer is below it. Groups count from 0. Without such a header, `headersFrom` is the number of groups that the
    // report defines, and without such a trailer, `trailersFrom` is that number.
    int headersFrom = 0;
    int trailersFrom = 0;
    int page = 0, pages = 1;  // the page on which the line begins, and how many pages it needs with its group bands
    // The number of the page on which the line begins, counted from 0 since a group last restarted the page numbers. On
    // a screen without pages, screenfuls are counted instead.
    int pageInGroup = 0;
    bool beginsPage = false;

    bool exists() const { return first >= 0; }
    int blockTop() const { return top - above; }
    int bottom() const { return top + height; }
};

// The position of a row, or of something in it, that can continue on further pages: its distance from the top of the
// page on which the row begins, and the height of a page. Both are in the pixels in which rows are laid out; in the
// preview, these are pixels of the printer. Without pages both are 0.
struct PagePlace {
    int top = 0, page = 0;

    PagePlace movedDownBy(int pixels) const { return page > 0 ? PagePlace{top + pixels, page} : PagePlace(); }
    int remaining() const { return page > 0 ? page - top % page : 0; }  // what is left of the page that contains `top`
};

class RowGeometry {
public:
    RowGeometry(VX_INSTANCE& instance, Medium kind);
    ~RowGeometry();

    LayoutTarget target;

    // Rows
    RowLine lineOf(int row);
    // Returns the first row of the line at y. The group bands above and below a line count as parts of it. If lines
    // without height begin at the same position, they count as one. If there is no line at y, returns the first row of
    // the nearest line above. Returns -1 if the report has no rows.
    int firstRowAt(int y);
    int lastRowEndingAt(int y);  // the last row that ends at or above y; -1 for none
    int rowCount();

    // Pages. A layout without pages counts as one page.
    struct Page {
        // The rows on the page, including those that are only partly on it. If there are only trailers or the summary
        // on the page, these are the rows of the line above.
        int firstRow = -1, lastRow = -1;
        // Like firstRow, but also counts a row of which only the trailers are on the page.
        int from = -1;
        int top = 0;
    };
    Page page(int number);
    bool hasPage(int number);
    int nearestPage(int number);  // this page if it exists, otherwise the first or the last one
    int pageCount();
    int pageHeight();  // available to rows, their group bands and the summary; 0 if unlimited
    // The height that headers and footer leave for the rows. On the screen, pageHeight() can return another height if
    // all rows have the same height. In a report without groups, pageHeight() returns this height rounded down to whole
    // rows, if there is space for one. In a report with groups, pageHeight() returns at least the height of one row.
    int seenHeight();
    bool hasPages();
    // Whether all rows have the same height, and the window has no space for a whole one. The user then scrolls within
    // the current row.
    bool showsPartOfRow();

    PagePlace placeOnPage(int row);
    PagePlace placeOverPages(int row);  // the same as placeOnPage() if the row can need several pages; otherwise empty

    // On paper: whether a line with its group bands is higher than a page, or headers and footer leave no space for
    // rows.
    bool bandsExceedPage();

    int totalHeight();  // includes the summary

    // Unless positions are computed in each call (see the top of this file), rows are laid out only as far as needed,
    // because laying out many rows takes long. The total height, the number of pages and the exact position of the last
    // row are known only when all rows are laid out.
    bool isComplete();
    int likelyHeight();      // the total height, estimated until all rows are laid out
    int likelyPageCount();   // the number of pages, estimated in the same way
    void layOutTo(int row);  // lays out the row, perhaps at an estimated position, see layOutAround()
    void layOutDownTo(int y);
    void layOutMore();       // lays out the next rows, usually in a few milliseconds
    bool haveBeenGuessed();  // whether estimates were returned since the last call, see GuessedRows
    // Whether to lay out the remaining rows before they are needed. If nested reports would have to be retrieved for
    // that, returns true only if an estimate was used, for example for the number of pages.
    bool shouldLayOutRest();

    // If the user scrolls far down in a window without pages, the rows there are laid out without those above them.
    // Their positions are estimates, but correct relative to each other. Later these rows can move to a better
    // position, at the latest when all rows above them are laid out. The view then moves with them. Callers that need
    // the final position in the whole report use the functions with "settle" in their names.
    void layOutAround(int row);
    // Estimates which row is at y. This is fast, because the nested reports in the rows above are not retrieved to find
    // out their heights. Returns -1 if the row is already laid out, or if no height depends on a nested report. Use
    // firstRowAt() then.
    int farRowAt(int y);
    bool isLaidOut(int row);
    void settle(int row);  // lays out this row and all above it
    RowLine settledLineOf(int row);
    void settleDownTo(int y);
    int heightOf(int row);  // height of the row's line; usually needs no layout of the rows above

    // The top and the bottom of a group band that belongs to the line of a row. groupHeader() returns those of a header
    // above the line, and groupTrailer() those of a trailer below it. Groups count from 0.
    struct Strip {
        int top = 0, bottom = 0;
    };
    Strip groupHeader(int row, int group);
    Strip groupTrailer(int row, int group);
    Strip summary();  // below the last line

    // The window shows rows at the positions at which they were last painted. haveMoved() returns whether a new layout
    // may have moved them in the window since then. It returns false before the first painting, and always in the
    // preview. To repaint only a part of the window, use the old positions (PaintedRows).
    bool haveMoved();
    void painted();  // remembers that the rows were painted at their current positions

    // Marks the layout of the rows from `fromRow` on as outdated. If `fromRow` is 0, also discards the measured heights
    // of rows. After a change of the definition, call vxLayoutRows() instead.
    void forget(int fromRow = 0);
    // True while rows are laid out. Laying out evaluates expressions, and these may call functions of this class.
    bool isLayingOut() const;

private:
    friend class PaintedRows;
    friend class GuessedRows;
    struct Lines;
    std::unique_ptr<Lines> lines_;
};

// During the lifetime of this object, RowGeometry does not lay out rows again, even if they have changed, and returns
// the positions that it already knows. Use it to find out where changed rows are painted. If many rows change one after
// the other, this also avoids a new layout after each change. The object has no effect in the preview, or before the
// rows were first painted.
class PaintedRows {
public:
    explicit PaintedRows(RowGeometry& rows);
    ~PaintedRows();
    PaintedRows(const PaintedRows&) = delete;
    PaintedRows& operator=(const PaintedRows&) = delete;

private:
    bool& isHeld_;
    const bool before_;
};

// During the lifetime of this object, RowGeometry may return estimates for rows that are not laid out yet, instead of
// laying them out. So a window can show its page at once, even if a text in it contains the number of pages. The page
// is painted again when that number is known.
class GuessedRows {
public:
    explicit GuessedRows(RowGeometry& rows);
    ~GuessedRows();
    GuessedRows(const GuessedRows&) = delete;
    GuessedRows& operator=(const GuessedRows&) = delete;

private:
    bool& mayBeGuessed_;
    const bool before_;
};
