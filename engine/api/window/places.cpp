// Exported functions for positions in a report.
#include "orvex/places.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/compiler/write.h"
#include "engine/data/target.h"
#include "engine/edit/edit.h"
#include "engine/grid/grid.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/paper.h"
#include "engine/layout/row_heights.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/props/modify.h"
#include "engine/props/names.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <iterator>

namespace {

// Climbs from parent to parent until it reaches a report that is not nested, because that report's
// window shows the nested ones.
WindowHandle windowAround(const VX_INSTANCE& instance) {
    return isNestedChild(instance) ? windowAround(*instance.nest->parent) : windowOf(instance);
}

// Writes the name, a tab and the row number, such as header, tab, 3. The name is taken by value
// because it is cut and extended here.
void giveName(std::u16string name, int row, VX_NAME* to) {
    // Twelve units hold the tab, the ten digits of the largest int and the closing zero. A long
    // name is cut to leave this room, so the row number is never what gets lost.
    constexpr std::size_t roomForNumber = 12;
    name.resize(std::min(name.size(), std::size(*to) - roomForNumber));
    name += u'\t';
    appendNumber(name, row);
    giveText(Text(name), *to, static_cast<int>(std::size(*to)));
}

// Finds out what is under the mouse, and calls `tell` with it. Does not call `tell` if `instance` is a nested report
// that is not under the mouse.
template <class Tell>
Expected<int> underMouse(VX_INSTANCE& instance, VX_NAME* text, Tell tell) {
    if (!text) return Status::badArgument;
    (*text)[0] = 0;
    // The mouse is measured in the outermost window, also for a nested report. The hit test then
    // runs on the report that lookInView() passes on, which need not be the addressed one.
    const Point mouse = toClient(windowAround(instance), cursorPosition());
    lookInView(instance, mouse, [&](VX_INSTANCE& shown) { tell(shown, vxHitTest(shown, mouse)); });
    // This is 1 even if nothing was found. The text was emptied above, so the host recognises that
    // case by an empty text.
    return 1;
}

Expected<int> bandUnderMouse(VX_INSTANCE& instance, VX_NAME* text) {
    return underMouse(instance, text, [&](VX_INSTANCE& shown, const Hit& hit) {
        // In a rich text view a point outside the bands leaves the text empty. Other reports
        // answer with background there.
        if (shown.richTextView && !hit.band) return;
        // The header is recognised by its address and gets a fixed name, without a call to
        // bandName().
        const std::u16string name = hit.band == &shown.header ? u"header"
                                    : hit.band                ? bandName(shown, hit.band)
                                                              : u"background";
        giveName(name, hit.row + 1, text);
    });
}
Expected<int> objectUnderMouse(VX_INSTANCE& instance, VX_NAME* text) {
    return underMouse(instance, text, [&](VX_INSTANCE&, const Hit& hit) {
        // An object without a name counts as no object, and the text stays empty.
        if (hit.object && !hit.object->name.empty())
            giveName(std::u16string(hit.object->name.view()), hit.row + 1, text);
    });
}

// If lookInView() does not call back, the result keeps its default values.
PointedAt pointedAt(VX_INSTANCE& instance, Point point) {
    PointedAt found;
    lookInView(instance, point, [&](VX_INSTANCE& shown) { found = vxRowAtPoint(shown, point); });
    return found;
}
int rowAndColumn(VX_INSTANCE& instance, int x, int y, int* row, int* column) {
    const PointedAt found = pointedAt(instance, {x, y});
    if (row) *row = found.row + 1;
    if (column) *column = found.object ? columnShownBy(*found.object) : 0;
    // A row of -1 goes out as 0 and makes the answer 0. The row and column are written in that
    // case too, so the host must look at the answer and not at whether they changed.
    return found.row >= 0 ? 1 : 0;
}
int isOutside(VX_INSTANCE& instance, int x, int y) {
    return vxItemAtPoint(instance, {x, y}, ensureCurrentItem(instance)) ? 0 : 1;
}

// x and y go in as a client position and come out relative to the upper left corner of the object.
// If the object starts at 40, an x of 55 becomes 15. They stay as they were when the call fails.
Status toObject(VX_INSTANCE& instance, const char16_t* name, int* x, int* y, int row) {
    if (!name || !x || !y) return Status::badArgument;
    const VX_GOB* object = objectNamed(instance, lowerCase(Text(name)));
    if (!object || !object->band) return Status::isNull;
    const bool isSeen = lookInView(instance, {*x, *y}, [&](VX_INSTANCE& shown) {
        // The row is forced into the range instead of refused, then counted from 0. With 10 rows,
        // 25 becomes 9 and 0 becomes 0. Without rows the inner max() keeps the bounds in order,
        // and the result is 0.
        const int found = std::clamp(row, 1, std::max(1, shown.rows.set->count())) - 1;
        // Has to be alive while the rectangle is computed, so that this happens with the chosen
        // row in force.
        const EvaluationRow scope(shown, found);
        // The pane is looked up from the incoming *x, so this must stay ahead of the subtraction
        // that overwrites it.
        const Rect place = vxObjectClientRect(shown, *object, found, paneAt(targetOf(shown), *x));
        *x -= place.left;
        *y -= place.top;
    });
    return isSeen ? Status::ok : Status::badArgument;
}

// The text in *object is a copy made for the host, which gives it back through
// vxDragObjectDestroy(). It is null if no object is at the point.
Status startDrag(VX_INSTANCE& instance, int x, int y, const char16_t** object, int* row) {
    if (!object || !row) return Status::badArgument;
    const PointedAt found = pointedAt(instance, {x, y});
    *row = found.row + 1;
    *object = found.object ? copyForHost(instance, objectReference(instance, found.object)) : nullptr;
    return Status::ok;
}

Status position(VX_INSTANCE& instance, const char16_t* object, const char16_t* band, int toFront) {
    // The object is required, but a missing band is passed on as an empty text.
    if (!object || isNestedChild(instance)) return Status::badArgument;
    return vxPositionObject(instance, object, band ? band : u"", toFront != 0) ? Status::ok : Status::badArgument;
}

Status fitColumn(VX_INSTANCE& instance, int column, int rows, int forPrinter, const char16_t* extra) {
    // The column is checked against the table first, so objectShowing() is asked only about
    // columns that exist.
    const VX_GOB_COLUMN* const shown =
        column > 0 && instance.table->hasColumn(column) ? objectShowing(instance, column) : nullptr;
    if (!shown) return Status::badColumn;
    const auto printer = forPrinter ? printerToMeasure(instance) : nullptr;
    const auto widthFor = [&](const LayoutScale& scale) {
        return onData(instance, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& measured) {
            // Lives only inside this lambda. The width is measured at the given scale, and the
            // assignment below runs after this object is gone.
            const TemporaryLayoutScale target(measured, scale);
            return Expected(widthThatFits(measured, *shown, rows, extra ? extra : u""));
        });
    };
    // The printer's scale is used if there is one, otherwise the report's own. The printer is held
    // until the function ends, so it outlasts the measuring.
    const Expected<int> width = widthFor(printer ? scaleFor(instance, printer->device().surface().traits()) : instance);
    if (!width) return width.status();
    // The width is set through the attribute text, which is #3.width for column 3.
    std::u16string attribute = u"#";
    appendNumber(attribute, column);
    return assignAttribute(instance, attribute += u".width", double(*width)) ? Status::ok : Status::badArgument;
}

Status setHeight(VX_INSTANCE& addressed, int firstRow, int lastRow, int height) {
    return onRows(addressed, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& instance) {
        // With automatic heights the contents decide, so a fixed height is refused.
        if (instance.detail.heightAutosize) return Status::badArgument;
        const int count = instance.rows.set->count();
        // The first row must exist, but a last row beyond the end is cut. With 10 rows, 8 to 99
        // sets rows 8 to 10, and 7 and 10 are passed on: a start counted from 0 and the end after
        // the last row. Rows 11 to 12 give badRow.
        if (firstRow < 1 || firstRow > count || lastRow < firstRow) return Status::badRow;
        vxSetRowRangeHeight(instance, firstRow - 1, std::min(lastRow, count), height);
        // A nested report skips this notice, but its view is still refreshed below.
        if (!isNestedChild(instance)) onReportChanged(instance, ReportChange::heights);
        viewChanged(instance);
        // Repaints at once instead of waiting for the next paint message. A report without a
        // window has nothing to repaint.
        if (const WindowHandle window = windowOf(instance)) updateWindow(window);
        return Status::ok;
    });
}

int takeStyle(VX_INSTANCE& instance, std::uint32_t style) {
    changeStyle(instance, style);
    return 0;
}

}  // namespace

ORVEX_FUNCTION(int, vxGetBandUnderMouse, -5, bandUnderMouse, (VX_NAME * text), (text))
ORVEX_FUNCTION(int, vxGetObjectUnderMouse, -5, objectUnderMouse, (VX_NAME * text), (text))
ORVEX_FUNCTION(int, vxGetRowColUnderPoint, 0, rowAndColumn, (int x, int y, int* row, int* column), (x, y, row, column))
ORVEX_FUNCTION(int, vxIsPointOutsideEditCol, 0, isOutside, (int x, int y), (x, y))
ORVEX_FUNCTION(int, vxClientToObject, -5, toObject, (const char16_t* object, int* x, int* y, int row),
               (object, x, y, row))
ORVEX_FUNCTION(int, vxPosition, 0, position, (const char16_t* object, const char16_t* band, int toFront),
               (object, band, toFront))
ORVEX_FUNCTION(int, vxFitColumn, -5, fitColumn, (int column, int rows, int forPrinter, const char16_t* extra),
               (column, rows, forPrinter, extra))
ORVEX_FUNCTION(int, vxSetDetailHeight, -5, setHeight, (int firstRow, int lastRow, int height),
               (firstRow, lastRow, height))
ORVEX_FUNCTION(int, vxStyleChange, -5, takeStyle, (std::uint32_t style), (style))

int vxDragObjectCreate(VX_HANDLE report, int x, int y, const char16_t** object, int* row) {
    return answerHost<int>("vxDragObjectCreate", report, Status::badArgument,
                           [&](VX_INSTANCE& instance) { return startDrag(instance, x, y, object, row); });
}
int vxDragObjectDestroy(VX_HANDLE report, const char16_t* object) {
    // Releases the copy that startDrag() made. The comma makes the lambda answer 0 after the
    // release.
    return answerHost<int>("vxDragObjectDestroy", report, Status::badArgument,
                           [&](VX_INSTANCE&) { return freeForHost(object), 0; });
}
