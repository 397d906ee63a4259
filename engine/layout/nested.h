// Layout of nested reports. A report object shows another report, its child.
//
// A child is shown with its headers above its rows and its footer below them. On paper, a child that grows with its
// rows can continue on the next pages of the parent, where its headers and footer are repeated. The positions of a
// child's rows are stored in the RowView of the child.
#pragma once

#include "engine/data/nest.h"
#include "engine/layout/row_geometry.h"
#include "engine/model/embedded.h"

#include <optional>

// Returns the height of the child for a row, which is 0 if the child has no rows. If the child begins on a new page,
// the height includes the rest of the current page, which stays empty. Returns std::nullopt if the child can't be
// entered for this row (see vxNestEnterChild()), or if it is a chart, which has no height of its own. `place` is the
// position of the object, counted from the page on which the row begins.
std::optional<int> heightOfChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, PagePlace place);

// Retrieves the rows of children in view again, if they were dropped after the heights had been measured. Considers
// only children that grow with their rows. These children may have other rows now, so call this before relying on the
// positions of rows.
void readChildrenInView(VX_INSTANCE& parent);

// Whether a row begins a new page if it contains a child that grows with its rows and does not fit on the current one.
// Otherwise the child can begin on what is left of the current page.
bool vxPageBreakForNestedReport();

// Arranges the columns of a nested grid or crosstab on paper, so that the edge of a page cuts only columns that do not
// fit on a page. The pages are those of the outermost report. When this object is destroyed, the columns get their
// earlier positions back. The class that arranges them is in engine/grid. Lengths are in pixels of the screen at 100%.
class ColumnsOnPages {
public:
    using Placer = std::unique_ptr<ColumnsOnPages> (*)(VX_INSTANCE& grid, double left, double pageWidth);
    virtual ~ColumnsOnPages() = default;
    virtual int width() const = 0;
};
void placeColumnsOnPages(VX_INSTANCE& grid, ColumnsOnPages::Placer placer);

// Returns the width of a child that can be wider than its object: a crosstab, a grid whose columns continue on further
// pages, or a report that contains such a child. Otherwise returns 0. The result is also 0 if the child has to keep the
// width of its object, because another object is to the right of it. `x` is the left edge of the object in its band.
int vxNestedReportWidth(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, int x);
// The right edge of the children for which vxNestedReportWidth() is not 0, in pixels from the left edge of the report.
// 0 if there are none. Considers only the row that was set with EvaluationRow, and on the screen only children that
// exist already.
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

    // False if the child can't be entered for this row (see vxNestEnterChild()), if it has no rows, or if none of it is
    // on this page.
    explicit operator bool() const { return !area_.empty(); }
    VX_INSTANCE& operator*() const;
    const Rect& area() const { return area_; }  // covered by the child, in pixels of the window or page

private:
    std::unique_ptr<class LaidOutChild> child_;
    std::unique_ptr<ColumnsOnPages> columns_;
    Rect area_;
};
