// Positions of everything in a report: rows, bands and objects, on the screen and on pages, and what is under a point.
//
//     row_geometry.h   rows and pages of one target
//     bands.h          bands in a window or on a page, and conversion of their pixels to those of the window
//     objects.h        objects in their band, including those that grow with their content or slide
//     viewport.h       the rows and items that a window shows
//     hit_test.h       what is under a point
//     item_parts.h     boxes, buttons and texts within an item
//     paper.h          paper, margins, the page of the preview, the layout of a print job
//     looks.h          fonts, pens, brushes and colours of objects
//     nested.h         nested reports in the rows of their parent
//     dependencies.h   what has to be painted again when something changes
//
// Code that paints, scrolls or prints uses these:
//
//     the rows in view, rectangles of rows and items           vxComputeVisibleRows() ...     viewport.h
//     rows with their group bands and heights, pages           RowGeometry                    row_geometry.h
//     bands with their clip, in each pane or column of a page  bandClip(), vxBandYToClient()  bands.h
//     the objects of a band for a row                          ObjectBoxes                    objects.h
//     how many pages the report is wide                        vxGetHorizontalExtent()        paper.h
//     a nested report where its parent shows it                ChildInView                    nested.h
//     what to repaint after a change                           vxRepaintDependents()          dependencies.h
//
// The layout does not use windows. The code that shows a report sets how large the view is and how far it is scrolled
// (target.h).
#pragma once

#include "engine/layout/row_geometry.h"
#include "engine/model/scale.h"

// Call this after the report has got its definition. From then on, expressions can use the layout, for example the
// number of pages.
void startLayout(VX_INSTANCE& instance);

// The geometry that applies now: that of a print job, a picture or a nested report while it is laid out, drawn or
// examined, otherwise that of the preview or the screen.
RowGeometry& geometryOf(VX_INSTANCE& instance);
inline LayoutTarget& targetOf(VX_INSTANCE& instance) { return geometryOf(instance).target; }

// Lays a report out for a print job or a picture during the lifetime of this object. The layout of the screen does not
// change.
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

// Call this after a change of the definition, its units, the zoom or the height of single rows. Everything is then laid
// out again when it is needed. Changes of rows and their values are noticed without a call.
void vxLayoutRows(VX_INSTANCE& instance);

void showPlainPages(VX_INSTANCE& instance, bool arePlain);  // see LayoutTarget::isPlainPage

// Call this after a window has switched between the normal view and the preview. Scrolls the preview to its beginning,
// and keeps a split of the window.
void beginView(VX_INSTANCE& instance);

// Sets the size of the window's client area. Scroll bars are not part of this area.
void vxLayoutBandsForClient(VX_INSTANCE& instance, int width, int height);
