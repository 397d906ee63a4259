// The target of a layout, such as a window or a page, and the part of the report that is in view.
#pragma once

#include "engine/model/scale.h"
#include "platform/draw/geometry.h"

struct Margins {
    int left = 0, top = 0, right = 0, bottom = 0;
    friend bool operator==(const Margins&, const Margins&) = default;
};

// How far a view is scrolled over the report. The code that scrolls a window or prints pages sets these values. If the
// rows in view have an estimated position (see RowGeometry::layOutAround()), the layout corrects `y` when it knows a
// better one.
struct ScrollPosition {
    // On the screen
    int y = 0;          // height of the rows that are scrolled out at the top
    int rowOffset = 0;  // in addition, if RowGeometry::showsPartOfRow(): height that is scrolled out within the row
    int split = 0;      // where the left pane ends and the split bar begins; 0 if there is only one pane

    // On paper
    int page = 0;      // the page in view, from 0; each newspaper column counts as a page
    int column = 0;    // the newspaper column of the sheet in which this page is drawn, from 0
    int pageLeft = 0;  // for a report wider than the paper: the width of what is on the pages to the left
    int pageTop = 0;   // preview: height of the part of the page that is scrolled out at the top

    // The width that is scrolled out at the left edge of the left pane and of the right pane. In the preview, the user
    // scrolls the page, otherwise the report.
    int left = 0, right = 0;

    void toTop() { y = rowOffset = page = pageLeft = pageTop = 0; }
};

struct LayoutTarget {
    const Medium kind;
    // The size of what the report is drawn on: the window without its scroll bars, the printable area of a printer, or
    // a picture.
    Size client;
    // On paper: the printable area. In the preview: the whole sheet as it is shown, with zoom and rulers. For a nested
    // report: the area from the upper left corner of the window or page to the lower right corner of the report.
    Size page;
    Margins margins;  // on paper: around the bands
    // On paper: the page without its margins, in pixels of the printer. For a nested report, only the height is set. It
    // is the height that a page has for the rows of the parent, or 0 if the report does not continue on further pages.
    Size printedArea;
    // Height above a nested report on its first page, in the pixels in which rows are laid out.
    int taken = 0;
    int before = 0;            // on paper: distance from the left edge of the outermost report to that of a nested one
    bool isPlainPage = false;  // preview: no rulers, and no lines that show the margins
    ScrollPosition scroll;
    VX_DATETIME jobStart = nullDateTime;  // During a print job, expressions use this as the current time.

    bool isPaper() const { return kind != Medium::screen; }
    Size area() const {  // available to the bands
        if (!isPaper()) return client;
        return {page.width - margins.left - margins.right, page.height - margins.top - margins.bottom};
    }
};
