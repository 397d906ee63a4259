/*
 * Keeps the selected cells of a report as a list of ranges, each with a start row, an end row and
 * the objects that act as its columns. The list is in the grid state and is filled from a
 * program's text, from a whole grid column, or by the mouse. For the mouse, a press adds a range,
 * each movement recomputes the last range, and the release normalizes the list. Rows count from 0
 * in the ranges but from 1 in the text form. The list can be turned back into that text, or into
 * tab-separated values.
 */
#include "engine/grid/selection.h"

#include "engine/expr/attr_value.h"
#include "engine/expr/node.h"
#include "engine/grid/state.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/objects.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

int rowCountOf(const VX_INSTANCE& instance) { return instance.rows.set ? instance.rows.set->count() : 0; }

bool showsValue(const VX_GOB& object) {
    return object.kind == ObjectKind::column || object.kind == ObjectKind::compute;
}

void append(std::u16string& text, int number) { text += plainText(double(number)).view(); }

// Reads a selection from a program, such as "1/5/name/price;7/7/name". This is strict, so that a text with a mistake
// usually changes nothing.
class RangeReader {
public:
    RangeReader(const VX_INSTANCE& instance, std::u16string_view text) : instance_(instance), rest_(text) {}

    // Returns nothing for a mistake, but an empty list for a blank text, which is a valid way to
    // select nothing. "1/5/name/price;7/7/name" gives rows 0 to 4 with two columns, then row 6
    // with one.
    std::optional<std::vector<VX_CELL_RANGE>> read() {
        std::vector<VX_CELL_RANGE> ranges;
        while (true) {
            // Spaces are dropped only around the digits of a start row. The end row and the names
            // allow none.
            const std::optional<std::u16string> start = takeDigits(u' ');
            if (!start) return {};
            if (rest_.empty()) return ranges;
            VX_CELL_RANGE range;
            if (!takeRow(*start, range.startRow)) return {};
            const std::optional<std::u16string> end = takeDigits();
            if (!end || !takeRow(*end, range.endRow)) return {};
            char16_t behind = u'/';
            while (behind == u'/') {
                if (!takeColumn(range)) return {};
                behind = rest_.empty() ? u'\0' : rest_.front();
                if (behind != u'\0') rest_.remove_prefix(1);
                // A single character left behind the last name ends the text, so "1/5/name;" reads
                // like "1/5/name".
                if (rest_.empty()) behind = u'\0';
            }
            ranges.push_back(std::move(range));
            if (behind == u'\0') return ranges;
            // A further range must begin with a digit directly behind the semicolon. There is
            // still a character to look at, because an empty rest has ended the loop above.
            if (behind != u';' || !isDigit(rest_.front())) return {};
        }
    }

private:
    // Having no digits is not an error here and gives an empty string; only more than 12 digits
    // give std::nullopt. Skipped characters do not count towards the limit.
    std::optional<std::u16string> takeDigits(char16_t skipped = u'\0') {
        constexpr std::size_t longest = 12;
        std::u16string digits;
        for (; !rest_.empty() && (isDigit(rest_.front()) || rest_.front() == skipped); rest_.remove_prefix(1))
            if (rest_.front() != skipped) digits += rest_.front();
        return digits.size() <= longest ? std::optional(digits) : std::nullopt;
    }
    // Accepts 1 up to the row count and stores one less: in a report of 5 rows, "5/" gives row 4
    // and "6/" fails. The start and end are checked separately, so the start may be the larger
    // one.
    bool takeRow(const std::u16string& digits, int& row) {
        const auto number = parseLong(digits, NumberForm::neutral);
        if (!number || *number < 1 || *number > rowCountOf(instance_)) return false;
        if (rest_.empty() || rest_.front() != u'/') return false;
        rest_.remove_prefix(1);
        row = *number - 1;
        return true;
    }
    bool takeColumn(VX_CELL_RANGE& range) {
        constexpr std::size_t longest = 41;
        std::size_t length = 0;
        while (length < rest_.size() && isInName(rest_[length])) ++length;
        // A name has to begin with a letter, which rules out the "#" form that
        // vxDescribeCellSelection() writes for columns without a name.
        if (length == 0 || length > longest || !isLetter(rest_.front())) return false;
        VX_GOB* const named = objectNamed(instance_, lowerCase(Text(rest_.substr(0, length))));
        if (!named) return false;
        range.columns.push_back(named);
        rest_.remove_prefix(length);
        return true;
    }

    const VX_INSTANCE& instance_;
    // What is still to be read; each step removes its part from the front. It is only a view, so
    // the caller's text must outlive the reader.
    std::u16string_view rest_;
};

// Merges ranges with the same rows, and sorts their columns from left to right.
void vxNormalizeCellSelection(VX_INSTANCE& instance) {
    // Only ranges with exactly the same first and last row are merged: "1/5/a;1/5/b" becomes one
    // range, while rows 1 to 5 and 2 to 5 stay apart. Ranges without columns are dropped.
    std::vector<VX_CELL_RANGE>& ranges = gridState(instance).selection;
    std::vector<VX_CELL_RANGE> merged;
    for (VX_CELL_RANGE& range : ranges) {
        const auto same = std::ranges::find_if(merged, [&](const VX_CELL_RANGE& other) {
            return other.firstRow() == range.firstRow() && other.lastRow() == range.lastRow();
        });
        if (range.columns.empty()) continue;
        if (same == merged.end())
            merged.push_back(std::move(range));
        else
            same->columns.insert(same->columns.end(), range.columns.begin(), range.columns.end());
    }
    for (VX_CELL_RANGE& range : merged) {
        std::vector<VX_GOB*> columns;
        for (VX_GOB* column : range.columns)
            if (std::ranges::find(columns, column) == columns.end()) columns.push_back(column);
        // Positions are evaluated for the start row of the range. Columns at the same position
        // keep the order in which they were selected.
        const EvaluationRow scope(instance, range.startRow);
        std::ranges::stable_sort(columns, {}, [&](const VX_GOB* column) { return vxGetObjectX(instance, *column); });
        range.columns = std::move(columns);
    }
    ranges = std::move(merged);
}

// With the mouse

Point inReport(VX_INSTANCE& instance, Point point, Pane pane) {
    // Measures from the origin of the report instead of the window, so a stored point stays on its
    // content when the view scrolls. With the origin at -70, a mouse at 130 gives 200.
    return {point.x - vxObjectXToClient(instance, 0, pane), point.y - vxBandYToClient(instance, instance.detail, 0)};
}

// Whether the area that the user has drawn with the mouse touches the object in the first row of the range, the next
// one or the last one. The area covers the full height of all rows between the first and the last, so the next one
// stands for all of them. An object that is only visible in other rows is not found.
bool isTouched(VX_INSTANCE& instance, const VX_GOB& object, const VX_CELL_RANGE& range, const Rect& area) {
    const bool isColumn = gridOf(instance) != nullptr;
    // Rows 3 to 9 are tested as 3, 4 and 9. In a range of one or two rows the same row is just
    // tested again.
    for (const int row : {range.firstRow(), std::min(range.firstRow() + 1, range.lastRow()), range.lastRow()}) {
        const EvaluationRow scope(instance, row);
        if (!isShown(instance, object) || vxGetObjectWidth(instance, object) <= 0) continue;
        const RowLine line = geometryOf(instance).lineOf(row);
        Rect cell = vxGetObjectRect(instance, object).movedBy(0, line.top);
        // In a grid the cell fills the height of the row, so the empty space above or below an
        // object counts too.
        if (isColumn) cell = {cell.left, line.top, cell.right, line.bottom()};
        // Touching edges count as an overlap. This lets a plain click, whose area has no width or
        // height, find the object under it.
        if (cell.left <= area.right && area.left <= cell.right && cell.top <= area.bottom && area.top <= cell.bottom)
            return true;
    }
    return false;
}

// Builds the columns anew on every call, so that they leave the selection when the user draws the
// area smaller again. The two corners can be in any order.
void findTouched(VX_INSTANCE& instance, VX_CELL_RANGE& range) {
    const auto [left, right] = std::minmax(range.from.x, range.to.x);
    const auto [top, bottom] = std::minmax(range.from.y, range.to.y);
    std::vector<VX_GOB*> objects;  // a copy: expressions may run code that changes the report
    for (const auto& object : instance.detail.objects) objects.push_back(object.get());
    range.columns.clear();
    for (VX_GOB* object : objects) {
        if (showsValue(*object) && isTouched(instance, *object, range, {left, top, right, bottom}))
            range.columns.push_back(object);
    }
    // Drops objects that were removed while expressions ran. Only addresses are compared, so a
    // pointer to a destroyed object is not followed here.
    std::erase_if(range.columns, [&](const VX_GOB* column) {
        return std::ranges::find(instance.detail.objects, column, &std::unique_ptr<VX_GOB>::get) ==
               instance.detail.objects.end();
    });
}

}  // namespace

// A range without columns counts as well. One can exist while the mouse is dragged over an empty
// place, until the release removes it.
bool hasSelectedCells(const VX_INSTANCE& instance) { return instance.grid && !instance.grid->selection.empty(); }

bool vxIsCellSelected(const VX_INSTANCE& instance, const VX_GOB& object, int row) {
    return hasSelectedCells(instance) && std::ranges::any_of(instance.grid->selection, [&](const VX_CELL_RANGE& range) {
               return row >= range.firstRow() && row <= range.lastRow() &&
                      std::ranges::find(range.columns, &object) != range.columns.end();
           });
}

Text vxDescribeCellSelection(VX_INSTANCE& instance) {
    std::u16string text;
    for (const VX_CELL_RANGE& range : gridState(instance).selection) {
        if (range.columns.empty()) continue;
        if (!text.empty()) text += u';';
        // Writes the rows in the order of the selection: a drag upwards from the fifth row to the
        // second gives "5/2/name".
        append(text, range.startRow + 1);
        text += u'/';
        append(text, range.endRow + 1);
        for (const VX_GOB* object : range.columns) {
            text += u'/';
            const auto* column = as<VX_GOB_COLUMN>(object);
            if (!object->name.empty()) {
                text += object->name.view();
            } else if (column) {
                text += u'#';
                append(text, column->column);
            } else {
                text += u"no name";
            }
        }
    }
    return Text(text);
}

// The value without its format, so that spreadsheets can calculate with it.
static Text computedText(VX_INSTANCE& instance, const VX_GOB_COMPUTE& field) {
    return vxExprResultType(field.expression.get()) == ResultType::date
               ? textToExchange(evalExpr(instance, field.expression), ColumnType::datetime)
               : vxEvalExprText(instance, field.expression);
}

// Adds a cell. A text that contains separators or begins with a quote is put in quotes, which spreadsheets and our own
// import understand.
static void appendCell(std::u16string& cells, const Text& text) {
    const std::u16string_view cell = text;
    // Quotes inside a cell matter only if the cell is quoted: a"b stays as it is, but "x" becomes
    // """x""".
    if (cell.find_first_of(u"\t\r\n") == cell.npos && !cell.starts_with(u'"')) {
        cells += cell;
        return;
    }
    cells += u'"';
    for (const char16_t character : cell) cells.append(character == u'"' ? 2 : 1, character);
    cells += u'"';
}

Text vxCellSelectionText(VX_INSTANCE& instance) {
    std::u16string text;
    bool isFirst = true;
    // Ranges follow one below the other, even if they share rows. The upper limit leaves out rows
    // that no longer exist.
    for (const VX_CELL_RANGE& range : gridState(instance).selection)
        for (int row = range.firstRow(); row <= std::min(range.lastRow(), rowCountOf(instance) - 1); ++row) {
            // Puts the line break before each row but the first, across all ranges, so the text
            // does not end with one.
            if (!std::exchange(isFirst, false)) text += u"\r\n";
            const EvaluationRow scope(instance, row);
            for (std::size_t i = 0; i < range.columns.size(); ++i) {
                if (i > 0) text += u'\t';
                if (const auto* column = as<VX_GOB_COLUMN>(range.columns[i]))
                    appendCell(text, textToExchange(instance, row, *column));
                else if (const auto* field = as<VX_GOB_COMPUTE>(range.columns[i]))
                    appendCell(text, computedText(instance, *field));
            }
        }
    return Text(text);
}

void vxClearCellSelection(VX_INSTANCE& instance) {
    if (hasSelectedCells(instance)) instance.grid->selection.clear();
}

bool vxSetCellSelection(VX_INSTANCE& instance, std::u16string_view text) {
    // The whole text is read before anything is replaced, so a mistake leaves the old selection in
    // place.
    auto ranges = RangeReader(instance, text).read();
    if (!ranges) return false;
    gridState(instance).selection = std::move(*ranges);
    vxNormalizeCellSelection(instance);
    return true;
}

void selectGridColumn(VX_INSTANCE& instance, int index, bool adds, bool extends) {
    const VX_GRID_INFO* grid = gridOf(instance);
    const int rows = rowCountOf(instance);
    if (!grid || index < 0 || index >= grid->shownCount || rows == 0) return;
    std::vector<VX_CELL_RANGE>& ranges = gridState(instance).selection;
    int anchor = index;
    // Extending replaces the last range and keeps those before it. It starts from the first column
    // of that range: with columns 2 and 3 selected, index 5 selects 2 to 5. If that column is no
    // longer shown, only the new one is selected.
    if (extends && !ranges.empty() && !ranges.back().columns.empty()) {
        const auto shown = grid->shown();
        const auto first = std::ranges::find(shown, ranges.back().columns.front(), &VX_GRID_COLUMN::object);
        if (first != shown.end()) anchor = static_cast<int>(first - shown.begin());
        ranges.pop_back();
    } else if (!adds) {
        ranges.clear();
    }
    VX_CELL_RANGE range;
    range.endRow = rows - 1;
    // Runs from the anchor to the index in either direction, both included: from 4 to 2 it takes
    // 4, 3, 2 and stops at 1.
    const int step = index < anchor ? -1 : 1;
    for (int i = anchor; i != index + step; i += step) {
        VX_GOB* const column = grid->columns[i].object;
        // The text form refers to columns by name, so a column gets one before it is selected.
        if (column->name.empty()) vxMakeUniqueObjectName(instance, column);
        range.columns.push_back(column);
    }
    ranges.push_back(std::move(range));
    vxNormalizeCellSelection(instance);
}

void vxCellSelectionPress(VX_INSTANCE& instance, Point point, SelectionKeys keys) {
    std::vector<VX_CELL_RANGE>& ranges = gridState(instance).selection;
    // Extending needs an existing range. If the key for adding is held as well, a new range begins
    // instead.
    if (!ranges.empty() && keys.extends && !keys.adds) return vxExtendCellSelection(instance, point);
    if (!keys.adds) ranges.clear();
    if (rowCountOf(instance) == 0) return;
    // The position in range.from is kept, so it must not be an estimate.
    geometryOf(instance).settle(vxComputeVisibleRows(instance).first);
    VX_CELL_RANGE range;
    range.pane = paneAt(targetOf(instance), point.x);
    range.from = inReport(instance, point, range.pane);
    // A press outside the rows gives a negative row and starts at row 0.
    range.startRow = range.endRow = std::max(0, vxRowFromPoint(instance, point));
    ranges.push_back(std::move(range));
    // Extending to the same point selects the cell under the mouse at once, before any movement.
    vxExtendCellSelection(instance, point);
}

void vxExtendCellSelection(VX_INSTANCE& instance, Point point) {
    std::vector<VX_CELL_RANGE>& ranges = gridState(instance).selection;
    if (ranges.empty()) return;
    // Works on a copy, because finding the columns evaluates expressions, which may run code that
    // changes the selection. That is also why the list is checked again before the copy is stored.
    VX_CELL_RANGE range = ranges.back();
    // Uses the pane of the press even if the mouse is now in another one, so that both corners
    // have the same origin.
    range.to = inReport(instance, point, range.pane);
    // Outside the rows, the last end row that was found remains.
    if (const int row = vxRowFromPoint(instance, point); row >= 0) range.endRow = row;
    findTouched(instance, range);
    if (!ranges.empty()) ranges.back() = std::move(range);
}

// Normalizing waits for the release because the drag relies on its range being the last one.
// Merging earlier could join it to another range and lose the point where the drag began.
void vxCellSelectionRelease(VX_INSTANCE& instance) {
    if (hasSelectedCells(instance)) vxNormalizeCellSelection(instance);
}
