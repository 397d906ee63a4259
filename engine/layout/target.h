// What a report is laid out for, and which part of it is in view.
#pragma once

#include "engine/model/scale.h"
#include "platform/draw/geometry.h"

struct Margins {
    int left = 0, top = 0, right = 0, bottom = 0;
    friend bool operator==(const Margins&, const Margins&) = default;
};

// How far the view is moved over the report. One room writes it: scrolling for a window, a print job for its pages.
// Only where the rows of a view turn out to lie elsewhere, the layout moves it with them.
struct ScrollPosition {
    // On the screen
    int y = 0;          // pixels of the rows above the detail area
    int rowOffset = 0;  // and of a row that is higher than this area
    int split = 0;      // where the left pane ends and the split bar begins; 0: there is one pane

    // On paper
    int page = 0;      // from 0; a newspaper column is a page of its own
    int column = 0;    // in which of its sheet's newspaper columns the page stands, from 0
    int pageLeft = 0;  // of a report wider than the paper: what lies on the pages to the left
    int pageTop = 0;   // preview: pixels of the page above the window

    // Both
    int left = 0, right = 0;  // pixels of the report beside each pane

    void toTop() { y = rowOffset = page = pageLeft = pageTop = 0; }
};

struct LayoutTarget {
    const Medium kind;
    Size client;               // of the window, without scroll bars; of a printer what it can print on
    Size page;                 // on paper: the same, or in the preview the page as it is shown, with rulers and zoom
    Margins margins;           // on paper: around the bands
    Size printedArea;          // on paper: what the margins leave, in pixels of the printer
    int taken = 0;             // of the first page's rows: what stands above a nested report, in the same pixels
    int before = 0;            // on paper: how far a nested report begins from the left edge of the outermost one
    bool isPlainPage = false;  // preview: without rulers and the box around the margins, as its window wants it
    ScrollPosition scroll;
    VX_DATETIME jobStart = nullDateTime;  // of a print job: the clock of its expressions stands still

    bool isPaper() const { return kind != Medium::screen; }
    Size area() const {  // that the bands share
        if (!isPaper()) return client;
        return {page.width - margins.left - margins.right, page.height - margins.top - margins.bottom};
    }
};
