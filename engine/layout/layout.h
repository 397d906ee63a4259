// Where everything of a report lies: rows, bands and objects, on the screen and on pages, and what is found at a point.
//
//     row_geometry.h   rows and pages of one target
//     bands.h          bands in a window or on a page, and from their pixels to those of the window
//     objects.h        objects in their band: fixed, as high as their content, or sliding
//     viewport.h       the rows and items that a window shows, and what lies under a point
//     item_parts.h     boxes, buttons and texts within an item
//     paper.h          paper, margins, the page of the preview, the layout of a print job
//     looks.h          fonts, pens, brushes and colours as objects want them
//     nested.h         nested reports in the rows of their parent
//     dependencies.h   what has to be painted again when something changes
//
// Whoever paints, scrolls or prints asks for
//
//     the rows in view, rectangles of rows and items           vxComputeVisibleRows() ...     viewport.h
//     lines of rows with their group bands, pages, heights     RowGeometry                    row_geometry.h
//     bands with their clip, in each pane or column of a page  bandClip(), vxBandYToClient()  bands.h
//     the objects of a band for a row                          ObjectBoxes                    objects.h
//     how many pages the report is wide                        vxGetHorizontalExtent()        paper.h
//     a nested report where its parent shows it                ChildInView                    nested.h
//     what a change makes old                                  vxRepaintDependents()          dependencies.h
//
// There is no window here: whoever shows a report says how large it is and how far it is scrolled (target.h).
#pragma once

#include "engine/layout/row_geometry.h"
#include "engine/model/scale.h"

// Once a report has its definition and rows. Expressions can ask about pages from then on.
void startLayout(VX_INSTANCE& instance);

// The geometry in force: that of a print job while there is one, else of the preview or of the screen.
RowGeometry& geometryOf(VX_INSTANCE& instance);
inline LayoutTarget& targetOf(VX_INSTANCE& instance) { return geometryOf(instance).target; }

// Lays a report out for a print job or a picture as long as this lives. What the screen shows stays as it was.
class TemporaryLayout {
public:
    TemporaryLayout(VX_INSTANCE& instance, Medium target, const LayoutScale& scale);
    ~TemporaryLayout();
    TemporaryLayout(const TemporaryLayout&) = delete;
    TemporaryLayout& operator=(const TemporaryLayout&) = delete;

private:
    VX_INSTANCE& instance_;
    const TemporaryLayoutScale scale_;
    RowGeometry* const before_;

public:
    RowGeometry rows;
};

// The definition, its units, the zoom or the size of something changed: everything is laid out again when it is asked
// for. Rows and their values need not be told.
void vxLayoutRows(VX_INSTANCE& instance);

void showPlainPages(VX_INSTANCE& instance, bool arePlain);  // in the preview: see target.h

// The screen and the preview take turns in a window. A preview is shown from its beginning, the screen where people
// left it, and each is divided as the other was.
void beginView(VX_INSTANCE& instance);

// The size of the window's client area, without scroll bars.
void vxLayoutBandsForClient(VX_INSTANCE& instance, int width, int height);
