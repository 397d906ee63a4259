// Positions of the rows of a report on the screen, in the preview or on paper.
//
// The rows form one strip, measured in pixels from its top. The strip consists of lines. A line is one row, or as many
// rows as the detail band shows side by side. Above a line are the headers of the groups that begin in it, and below it
// the trailers of those that end. The summary is below everything. On paper, or if the report has groups, the strip is
// cut into pages of equal height. A line that no longer fits begins the next page, with the headers of all groups above
// it. On paper, trailers that the end of a page would cut are moved to the next page.
//
// Changes of rows are noticed without a call, and nothing is laid out before it is needed. If all rows have the same
// height and there are no groups, positions are computed in each call and not stored. All other lines are stored in one
// array, and laid out again from the first changed row on. After changes of the definition, call vxLayoutRows().
//
// Rows and pages count from 0. Positions that exceed 32 bits are cut to the largest value.
#pragma once

#include "engine/layout/target.h"

#include <cstdint>
#include <memory>

struct VX_INSTANCE;

struct RowLine {
    int first = -1, last = -1;  // the rows in it; -1 if the requested row does not exist
    int top = -1, height = 0;   // of the rows, without group bands
    // Distance from the rows up to the top of the first group header, and down to the end of the last trailer.
    int above = 0, below = 0;
    // The outermost group with its header above the line; the number of groups if there is none.
    int headersFrom = 0;
    int trailersFrom = 0;     // the same for trailers below it
    int page = 0, pages = 1;  // the page on which the line begins, and how many pages it needs
    // The page, counted from 0 since a group last restarted the page numbers. On a screen without pages, screenfuls are
    // counted instead.
    int pageInGroup = 0;
    bool beginsPage = false;

    bool exists() const { return first >= 0; }
    int blockTop() const { return top - above; }
    int bottom() const { return top + height; }
};

// The position of something that can continue on further pages: its distance from the top of its first page, and the
// height of a page. Both are in the pixels in which rows are laid out; in the preview, these are pixels of the printer.
// Without pages both are 0.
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
    int firstRowAt(int y);       // the first row of the line at y, or of the nearest line; -1 without rows
    int lastRowEndingAt(int y);  // the last row that ends at or above y; -1 for none
    int rowCount();

    // Pages. A layout without pages counts as one page.
    struct Page {
        int firstRow = -1, lastRow = -1;  // including rows that are only partly on the page
        int from = -1;                    // the first row, or the one before it if that one's trailers are on this page
        int top = 0;
    };
    Page page(int number);
    bool hasPage(int number);
    int nearestPage(int number);  // this page if it exists, otherwise the first or the last one
    int pageCount();
    int pageHeight();  // available to rows, their group bands and the summary; 0 if unlimited
    // The height that headers and footer leave for the rows. pageHeight() can differ on the screen, where it has space
    // for at least one row, and without groups for whole rows only.
    int seenHeight();
    bool hasPages();
    // Whether the window is lower than one of its rows, if all have the same height. It then scrolls from row to row.
    bool showsPartOfRow();

    PagePlace placeOnPage(int row);
    PagePlace placeOverPages(int row);  // the same as placeOnPage() if the row can need several pages; otherwise empty

    // Whether a row with its group bands needs more than a page, or headers and footer together do.
    bool bandsExceedPage();

    int totalHeight();  // includes the summary

    // Unless positions are computed, rows are laid out only as far as needed, because laying out many rows takes long.
    // The total height, the number of pages and the position of the last row need all of them.
    bool isComplete();
    int likelyHeight();      // the total height, estimated until all rows are laid out
    int likelyPageCount();   // the same for the number of pages
    void layOutTo(int row);  // lays out the row, perhaps at an estimated position, see layOutAround()
    void layOutDownTo(int y);
    void layOutMore();       // lays out the next rows, which takes a few milliseconds
    bool haveBeenGuessed();  // whether estimates were returned since the last call, see GuessedRows
    // Whether the remaining rows should be laid out before they are needed. If they contain nested reports, these would
    // have to be retrieved. In that case the rest is laid out only if an estimate was used, for example for the number
    // of pages.
    bool shouldLayOutRest();

    // If the user scrolls far down in a window without pages, the rows there are laid out without those above them.
    // Their positions are estimates, but correct relative to each other. As soon as more is known, these rows move to a
    // better position, and the view moves with them. Callers that need the final position in the whole report use the
    // functions with "settle" in their names.
    void layOutAround(int row);
    // The row that is probably at y, if nested reports in all rows above would have to be retrieved to find the exact
    // one. -1 if the exact row is easy to find.
    int farRowAt(int y);
    bool isLaidOut(int row);
    void settle(int row);  // lays out this row and all above it
    RowLine settledLineOf(int row);
    void settleDownTo(int y);
    int heightOf(int row);  // of the row's line; usually needs no layout of the rows above

    // The bands of a group around the line of a row. Groups count from 0.
    struct Strip {
        int top = 0, bottom = 0;
    };
    Strip groupHeader(int row, int group);
    Strip groupTrailer(int row, int group);
    Strip summary();  // below the last line

    // The window shows rows at the positions at which they were last painted. haveMoved() returns whether these have
    // changed since then; rows that were never painted have not moved. To repaint only a part of the window, use the
    // old positions (PaintedRows).
    bool haveMoved();
    void painted();  // remembers that the rows were painted at their current positions

    // Call this after the definition has changed, or the heights of the rows from this one on.
    void forget(int fromRow = 0);
    // True while rows are laid out. Expressions that are evaluated for this may use the layout themselves.
    bool isLayingOut() const;

private:
    friend class PaintedRows;
    friend class GuessedRows;
    struct Lines;
    std::unique_ptr<Lines> lines_;
};

// During the lifetime of this object, RowGeometry returns the positions at which rows were last painted, whatever has
// changed since. So many changes one after another do not need a new layout each.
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

// During the lifetime of this object, RowGeometry returns estimates for rows that are not laid out yet. So a window can
// show its page at once, even if a text in it contains the number of pages. It is painted again when that number is
// known.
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
