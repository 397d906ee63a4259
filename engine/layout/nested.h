// Nested reports: the child of a report object lies in the rows of its parent.
//
// A child stands there with its headers above its rows and its footer below. Where the page of the parent ends it goes
// on with the next one, and begins there with its headers again. Children are laid out when a row of the parent is; the
// places of their rows are kept with the rows.
#pragma once

#include "engine/data/nest.h"
#include "engine/layout/row_geometry.h"
#include "engine/model/embedded.h"

#include <optional>

// The height of the child for a row; nothing when there is no child, or one that has none of its own. The place is that
// of its object on the page.
std::optional<int> heightOfChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, PagePlace place);

// Children in view that were dropped since they were measured. They may have other rows now, so this comes before
// anybody relies on the places of rows.
void readChildrenInView(VX_INSTANCE& parent);

// Whether a row that holds a child which does not fit begins a page. Else the child begins in what is left of the page.
bool vxPageBreakForNestedReport();

// On paper the columns of a grid in a nested report stand on the pages of the outermost report, as those of a grid
// alone do: none is cut where a page ends. As long as this lives they lie there, and then as before. The room of the
// grid places them; lengths are pixels of the screen at its full size.
class ColumnsOnPages {
public:
    using Placer = std::unique_ptr<ColumnsOnPages> (*)(VX_INSTANCE& grid, double left, double pageWidth);
    virtual ~ColumnsOnPages() = default;
    virtual int width() const = 0;
};
void placeColumnsOnPages(VX_INSTANCE& grid, ColumnsOnPages::Placer placer);

// How wide the child is because it is a crosstab, or because its columns go on with further pages; 0 when it keeps to
// the box of its object. The object begins at x, in pixels of the page.
int vxNestedReportWidth(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, int x);
int rightEdgeOfChildren(VX_INSTANCE& parent);  // of all that do so, in the same pixels

// Enters the child of an object for painting or looking at what is under a point: as long as this lives, everything of
// this room answers for the place that the child has in its parent's window or page. The box is that of the object.
class ChildInView {
public:
    ChildInView(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, const Rect& box);
    ~ChildInView();
    ChildInView(const ChildInView&) = delete;
    ChildInView& operator=(const ChildInView&) = delete;

    explicit operator bool() const { return !area_.empty(); }  // false: there is none, or none of it is on this page
    VX_INSTANCE& operator*() const;
    const Rect& area() const { return area_; }  // that it covers, in pixels of the window or page

private:
    std::unique_ptr<class LaidOutChild> child_;
    std::unique_ptr<ColumnsOnPages> columns_;
    Rect area_;
};
