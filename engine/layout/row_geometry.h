// Where the rows of a report lie on the screen, in the preview or on paper.
//
// The rows form one strip that is counted in pixels from its top. It is made of lines: one row each, or as many as the
// detail band shows side by side. Above a line stand the headers of the groups that begin in it, below it the trailers
// of those that end, and the summary below everything. Paper and reports with groups cut the strip into pages of equal
// height: a line that no longer fits begins the next page, with the headers of all groups above it. Below one
// that fills its page on paper, trailers stand whole on the next one.
//
// Nobody has to tell when rows change, and nothing is laid out before someone asks. Equal rows without groups are
// computed at every question, however many there are. All others are laid out in one array, and again from the first
// row on that changed. What changes in the definition has to be told: see vxLayoutRows().
//
// Rows and pages count from 0. Positions are limited to 32 bits: what lies beyond, lies at the limit.
#pragma once

#include "engine/layout/target.h"

#include <cstdint>
#include <memory>

struct VX_INSTANCE;

struct RowLine {
    int first = -1, last = -1;  // its rows; -1: there is no such row
    int top = -1, height = 0;   // of the rows themselves
    int above = 0, below = 0;   // up to the first group header, and down to the end of the last trailer
    int headersFrom = 0;        // the outermost group with its header above the line; the number of groups for none
    int trailersFrom = 0;       // the same for trailers below it
    int page = 0, pages = 1;    // on which it begins, and how many it needs
    int pageInGroup = 0;  // of the pages since a group restarted their count; on a screen without pages, screenfuls
    bool beginsPage = false;

    bool exists() const { return first >= 0; }
    int blockTop() const { return top - above; }
    int bottom() const { return top + height; }
};

// Of something that goes over pages: the pixels above it on its first page, and those that a page has. They are those
// in which rows are laid out: in the preview, pixels of the printer. Without pages both are 0.
struct PagePlace {
    int top = 0, page = 0;

    PagePlace movedDownBy(int pixels) const { return page > 0 ? PagePlace{top + pixels, page} : PagePlace(); }
    int remaining() const { return page > 0 ? page - top % page : 0; }  // of that page, below it
};

class RowGeometry {
public:
    RowGeometry(VX_INSTANCE& instance, Medium kind);
    ~RowGeometry();

    LayoutTarget target;

    // Rows
    RowLine lineOf(int row);
    int firstRowAt(int y);       // the first row of the line around y, or of the nearest one; -1 without rows
    int lastRowEndingAt(int y);  // the last row that ends at or above y; -1 for none
    int rowCount();

    // Pages. Without pages everything is on one.
    struct Page {
        int firstRow = -1, lastRow = -1;  // also when only a part of a row is on it
        int from = -1;                    // the first row, or the one before where its trailers stand here
        int top = 0;
    };
    Page page(int number);
    bool hasPage(int number);
    int nearestPage(int number);  // this one, else the first or the last
    int pageCount();
    int pageHeight();  // that rows and what belongs to them may fill; 0: unlimited
    int seenHeight();  // of the window: less than a page where a row with groups is higher
    bool hasPages();
    bool showsPartOfRow();  // a window that is lower than each of its equal rows scrolls from row to row

    PagePlace placeOnPage(int row);
    PagePlace placeOverPages(int row);  // only of one that needs several

    bool bandsExceedPage();  // a row with its group bands, or what stands around the rows, needs more than a page

    int totalHeight();  // with the summary

    // Rows that are not computed are laid out no further than somebody asks, since many take long. The total height,
    // the number of pages or the last row is a question about all of them.
    bool isComplete();
    int likelyHeight();      // the total height, estimated as long as it is not complete
    int likelyPageCount();   // the same for pages
    void layOutTo(int row);  // wherever it lies then
    void layOutDownTo(int y);
    void layOutMore();       // a few milliseconds of it
    bool haveBeenGuessed();  // see GuessedRows; once for each time
    // Whether the others are worth laying out before somebody asks for them. Reports within them would have to be read,
    // so that is done only for a text that tells of all rows.
    bool shouldLayOutRest();

    // In a window without pages, rows far below are laid out apart from those between for a view that goes there. They
    // lie where they are likely to, which is right for all that is in view with them; as soon as it is known better,
    // they move and the view with them. Whoever needs the place in the whole report asks for the settled one.
    void layOutAround(int row);
    int farRowAt(int y);  // the likely one, where reports would have to be read for all rows above; -1: it is known
    bool isLaidOut(int row);
    void settle(int row);  // and all above it
    RowLine settledLineOf(int row);
    void settleDownTo(int y);
    int heightOf(int row);  // of its line, wherever that lies

    // The bands of groups, from 0, around the line of a row
    struct Strip {
        int top = 0, bottom = 0;
    };
    Strip groupHeader(int row, int group);
    Strip groupTrailer(int row, int group);
    Strip summary();  // below the last line

    // A picture of the rows is older than what they are now. Whoever repaints a part of it has to find this part where
    // it was painted: that is what PaintedRows is for. Nothing has moved that was never painted.
    bool haveMoved();
    void painted();  // as they lie now

    // The definition changed, or rows from this one on were given other heights.
    void forget(int fromRow = 0);
    bool isLayingOut() const;  // an expression that is read for a height asks about the layout

private:
    friend class PaintedRows;
    friend class GuessedRows;
    struct Lines;
    std::unique_ptr<Lines> lines_;
};

// While this lives, rows lie where they were painted last, whatever changed since. So many changes one after another
// lay nothing out.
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

// While this lives, a question about rows that are not laid out yet is answered with what is likely. So a window shows
// its page at once although a text there tells how many there are; it is painted again when they are known.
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
