// Layout of nested reports. A report object shows another report, its child, in the rows of the parent.
//
// A child is shown with its headers above its rows and its footer below them. On paper, a child that grows with its
// rows can continue on the next pages of the parent, where its headers and footer are repeated. Children are laid out
// together with the row of the parent. The positions of a child's rows are stored in the RowView of the child.
#pragma once

#include "engine/data/nest.h"
#include "engine/layout/row_geometry.h"
#include "engine/model/embedded.h"

#include <optional>

// Returns the height of the child for a row, or std::nullopt if there is no child, or if the child is a chart, which
// has no height of its own. `place` is the position of the object on the page.
std::optional<int> heightOfChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, PagePlace place);

// Retrieves the rows of children in view again, if they were dropped after the heights had been measured. The children
// may have other rows now, so call this before relying on the positions of rows.
void readChildrenInView(VX_INSTANCE& parent);

// Whether a row begins a new page if it contains a child that does not fit on the current one. Otherwise the child
// begins on what is left of the current page.
bool vxPageBreakForNestedReport();

// Arranges the columns of a grid on paper, so that the edge of a page cuts only columns that are wider than a page. If
// the grid is in a nested report, the pages of the outermost report count. When this object is destroyed, the columns
// get their earlier positions back. The class that arranges them is in engine/grid. Lengths are in pixels of the screen
// at 100%.
class ColumnsOnPages {
public:
    using Placer = std::unique_ptr<ColumnsOnPages> (*)(VX_INSTANCE& grid, double left, double pageWidth);
    virtual ~ColumnsOnPages() = default;
    virtual int width() const = 0;
};
void placeColumnsOnPages(VX_INSTANCE& grid, ColumnsOnPages::Placer placer);

// Returns the width of a child that can be wider than its object: a crosstab, a grid whose columns continue on further
// pages, or a report that contains such a child. Returns 0 for other children. Also returns 0 if the child has to keep
// the width of its object, because another object is to the right of it. `x` is the left edge of the object, in pixels
// of the page.
int vxNestedReportWidth(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, int x);
// The right edge of the children for which vxNestedReportWidth() is not 0, in pixels of the page. 0 if there are none.
// Considers only the row that was set with EvaluationRow.
int rightEdgeOfChildren(VX_INSTANCE& parent);

// Gives access to the child of a report object, to paint the child or to find what is under a point. During the
// lifetime of a ChildInView, all functions of this folder use the position that the child has in the window or page of
// its parent. `box` is the rectangle of the report object.
class ChildInView {
public:
    ChildInView(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, const Rect& box);
    ~ChildInView();
    ChildInView(const ChildInView&) = delete;
    ChildInView& operator=(const ChildInView&) = delete;

    // False if there is no child, if it has no rows, or if none of it is on this page.
    explicit operator bool() const { return !area_.empty(); }
    VX_INSTANCE& operator*() const;
    const Rect& area() const { return area_; }  // covered by the child, in pixels of the window or page

private:
    std::unique_ptr<class LaidOutChild> child_;
    std::unique_ptr<ColumnsOnPages> columns_;
    Rect area_;
};
