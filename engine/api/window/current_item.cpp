// Exported functions for the current item.
#include "orvex/current_item.h"

#include "engine/api/functions.h"
#include "engine/api/output/devices.h"
#include "engine/data/nest.h"
#include "engine/edit/edit.h"
#include "engine/paint/paint.h"
#include "engine/window/window.h"
#include "platform/pictures/stock.h"

namespace {

// The tests run in this order for a reason: rows.set may be null, so it is tested before its count
// is read. Rows alone are not enough. A report whose tab order holds no column has no current item
// either.
bool hasItems(VX_INSTANCE& instance) {
    return !isNestedChild(instance) && instance.rows.set && instance.rows.set->count() > 0 &&
           !tabOrder(instance).columns.empty();
}

// Either pointer may be null, and that value is then skipped. Rows count from 0 inside and from 1
// for the host, so the first row is given as 1. Without items the function returns early and
// leaves both values untouched.
Status getCell(VX_INSTANCE& instance, int* row, int* column) {
    if (!hasItems(instance)) return Status::noCurrentItem;
    ensureCurrentItem(instance);
    const VX_GOB_COLUMN* object = currentColumn(instance);
    if (row) *row = currentRow(instance) + 1;
    if (column) *column = object ? object->column : 0;
    return Status::ok;
}

// One integer carries either a column number or a pointer to a name, depending on wantsName. 0
// means no current column in both cases.
std::intptr_t getColumn(VX_INSTANCE& instance, int wantsName) {
    if (!hasItems(instance)) return 0;
    ensureCurrentItem(instance);
    const VX_GOB_COLUMN* object = currentColumn(instance);
    if (!object) return 0;
    // An object without a name of its own goes by the name of its table column. The host gets the
    // bare pointer into that text, as no copy is made for it here.
    const Text& name = object->name.empty() ? instance.table->column(object->column).name : object->name;
    return wantsName ? reinterpret_cast<std::intptr_t>(name.c_str()) : object->column;
}

// Text

std::optional<Text> currentText(VX_INSTANCE& instance) {
    // Expects the caller to have run ensureCurrentItem(). An empty optional means that there is no
    // current item, while a Text that is not given() means that the item is null. getText() and
    // textLength() turn these into two different statuses.
    if (!hasItems(instance) || !currentColumn(instance)) return {};
    // While a text is being checked, it takes precedence over the text in the edit.
    const Text checked = textBeingChecked(instance);
    return checked.given() ? checked : vxGetEditText(instance);
}

Status getText(VX_INSTANCE& instance, char16_t* text, int size) {
    ensureCurrentItem(instance);
    const auto current = currentText(instance);
    if (!current) return Status::noCurrentItem;
    // The host's buffer is not written for a null item, so only the status tells it from an empty
    // text.
    if (!current->given()) return Status::isNull;
    giveText(*current, text, size);
    return Status::ok;
}

// Reads through currentText() as getText() does, so the length belongs to the same text, with the
// same statuses for a missing or null item.
Expected<int> textLength(VX_INSTANCE& instance) {
    ensureCurrentItem(instance);
    const auto current = currentText(instance);
    if (!current) return Status::noCurrentItem;
    return current->given() ? Expected(static_cast<int>(current->size())) : Status::isNull;
}

Status setText(VX_INSTANCE& instance, const char16_t* text) {
    ensureCurrentItem(instance);
    // A crosstab is refused as if it had no current item, although getText() makes no such
    // exception.
    if (!hasItems(instance) || !currentColumn(instance) || instance.processing == Processing::crosstab)
        return Status::noCurrentItem;
    typeIntoEdit(instance, toStoredText(instance, Text(text)));
    return Status::ok;
}

Expected<int> acceptText(VX_INSTANCE& instance) { return vxAcceptText(instance) ? Expected(1) : Status::editRefused; }

// Needs rows but, unlike getCell(), no column in the tab order. A report that nobody can tab into
// can therefore still give a row number here.
int getRow(VX_INSTANCE& instance) {
    if (isNestedChild(instance) || instance.rows.set->count() == 0) return 0;
    ensureCurrentItem(instance);
    return currentRow(instance) + 1;
}
int getColumnNumber(VX_INSTANCE& instance) { return static_cast<int>(getColumn(instance, 0)); }
int clickedRow(VX_INSTANCE& instance) { return lastClick(instance).row; }
int clickedColumn(VX_INSTANCE& instance) { return lastClick(instance).column; }

// Moves

Status setCell(VX_INSTANCE& instance, int row, int column) {
    const Status status = vxSetCurrentCell(instance, rowFromHost(row), column);
    // The move can send events in which the program destroys the report, so this check has to come
    // before the instance is read again.
    checkPinned();
    if (status == Status::ok && !instance.richTextView) showCurrentItem(instance);
    return status;
}
// The move is a template argument, so that each instance has the plain signature that
// ORVEX_FUNCTION forwards to.
template <Navigation action>
int go(VX_INSTANCE& instance) {
    return vxNavigateByMessage(instance, action);
}
int goToRow(VX_INSTANCE& instance, int row) { return vxNavigateByMessage(instance, Navigation::row, rowFromHost(row)); }

Status select(VX_INSTANCE& instance, int row, int isSelected) {
    if (isNestedChild(instance) || instance.processing == Processing::richText) return Status::refused;
    // Only the upper end is an error. With 5 rows, row 6 gives badRow, while 0 or a negative
    // number addresses every row in the call below.
    if (row > instance.rows.set->count()) return Status::badRow;
    selectRow(instance, row > 0 ? rowFromHost(row) : everyRow, isSelected != 0);
    return Status::ok;
}

Expected<int> setIndicator(VX_INSTANCE& instance, int position, VX_HANDLE kind) {
    if (isNestedChild(instance)) return Status::refused;
    // The position packs two offsets into its halves: 0x00050003 gives 3 and 5. A position of -1
    // has all bits set in both halves, so it is replaced by 0, which means no offset.
    const int place = position == -1 ? 0 : position;
    RowIndicator indicator{.offset = {lowHalf(place), highHalf(place)}};
    // A kind of 0 passes both tests and leaves the indicator at its default kind. Values above 1
    // are picture handles.
    if (kind == 1) indicator.kind = RowIndicator::Kind::focusRectangle;
    if (kind > 1) {
        constexpr int hand = 10;
        indicator.kind = RowIndicator::Kind::picture;
        // A handle that yields no picture falls back to the stock hand.
        indicator.picture = pictureOf(kind).value_or(stockPicture(hand));
    }
    markCurrentRow(instance, std::move(indicator));
    invalidateReport(instance);
    return 1;
}

VX_HANDLE getControl(VX_INSTANCE& instance) { return editControl(instance); }

}  // namespace

// The last two lists of each row are the parameters as declared and as passed on, so they have to
// change together.
ORVEX_FUNCTION(int, vxGetCurrentRowCol, 0, getCell, (int* row, int* column), (row, column))
ORVEX_FUNCTION(std::intptr_t, vxGetCurrentCol, 0, getColumn, (int wantsName), (wantsName))
ORVEX_FUNCTION(int, vxSetCurrentRowCol, -5, setCell, (int row, int column), (row, column))
ORVEX_FUNCTION(int, vxGetCurrentText, 0, getText, (char16_t* text, int size), (text, size))
ORVEX_FUNCTION(int, vxGetCurrentTextLength, 0, textLength, (), ())
ORVEX_FUNCTION(int, vxSetCurrentText, 0, setText, (const char16_t* text), (text))
ORVEX_FUNCTION(int, vxOpAcceptText, 0, acceptText, (), ())
ORVEX_FUNCTION(int, vxOpGetRow, 0, getRow, (), ())
ORVEX_FUNCTION(int, vxOpGetColumn, 0, getColumnNumber, (), ())
ORVEX_FUNCTION(int, vxOpGetClickedRow, 0, clickedRow, (), ())
ORVEX_FUNCTION(int, vxOpGetClickedColumn, 0, clickedColumn, (), ())
ORVEX_FUNCTION(int, vxOpScrollToRow, 0, goToRow, (int row), (row))
ORVEX_FUNCTION(int, vxOpScrollNextRow, 0, go<Navigation::nextRow>, (), ())
ORVEX_FUNCTION(int, vxOpScrollPriorRow, 0, go<Navigation::previousRow>, (), ())
ORVEX_FUNCTION(int, vxOpScrollNextPage, 0, go<Navigation::nextPage>, (), ())
ORVEX_FUNCTION(int, vxOpScrollPriorPage, 0, go<Navigation::previousPage>, (), ())
ORVEX_FUNCTION(int, vxOpScrollFirstRow, 0, go<Navigation::firstItem>, (), ())
ORVEX_FUNCTION(int, vxOpScrollLastRow, 0, go<Navigation::lastItem>, (), ())
ORVEX_FUNCTION(int, vxSelectRow, 0, select, (int row, int isSelected), (row, isSelected))
ORVEX_FUNCTION(int, vxSetRowFocusIndicator, -5, setIndicator, (int position, VX_HANDLE kind), (position, kind))
ORVEX_FUNCTION(VX_HANDLE, vxGetEditControl, 0, getControl, (), ())
