/*
 * Copies rows from an import source into the report, or in query mode turns them into conditions
 * in the rows that exist. vxImportData() makes the source and vxImportRows() runs one Import over
 * it, which reads a row, takes it and only then reads the next. Each text passes through the code
 * table and the check of its column before it is stored. The program can change the rows
 * meanwhile, so the code looks for the row again by its id after such calls.
 */
#include "engine/edit/import.h"

#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/import/xml_shape.h"
#include "engine/edit/state.h"
#include "engine/messages/messages.h"
#include "engine/window/dialogs.h"
#include "platform/windows/dialogs.h"

#include <limits>

namespace {

class Import {
public:
    // First positions below 1 count as 1, and last positions of 0 or less mean no limit. A source
    // that names its columns ignores the range of columns.
    Import(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range)
        : instance_(instance),
          source_(source),
          rows_(instance.rows.set),
          generation_(rows_->generation()),
          firstTarget_(nextTarget(std::max(1, firstTarget))),
          firstRow_(std::max(1, range.firstRow)),
          lastRow_(range.lastRow > 0 ? range.lastRow : std::numeric_limits<int>::max()),
          firstColumn_(source.namesColumns() ? 1 : std::max(1, range.firstColumn)),
          lastColumn_(range.lastColumn > 0 && !source.namesColumns() ? range.lastColumn
                                                                     : std::numeric_limits<int>::max()) {}

    // Returns the number of rows taken if the source or the range ends, otherwise the status that
    // stopped the import. Rows taken before a failure stay.
    Expected<int> run() {
        if (firstTarget_ == 0 || firstRow_ > lastRow_ || firstColumn_ > lastColumn_) return Status::badRange;
        if (const Status opened = source_.Open(); opened != Status::ok) return opened;
        ImportedRow row;
        // Leaves the first wanted row in `row`: with firstRow_ 3, three rows are read and two are
        // overwritten. If the source ends before that, its status is returned instead of a count
        // of 0.
        for (int number = 1; number <= firstRow_; ++number)
            if (const Status read = source_.NextRow(row); read != Status::ok) return read;
        int count = 0;
        Status result = Status::ok;
        for (int number = firstRow_; result == Status::ok; ++number) {
            if (instance_.queryMode && count == rows_->count()) break;
            result = instance_.queryMode ? takeCriteria(row, count) : take(row, count);
            // Stops before reading on, so a range of 2 to 4 never asks the source for row 5.
            if (result != Status::ok || number == lastRow_) break;
            result = source_.NextRow(row);
        }
        if (instance_.queryMode)
            tellRowsChanged(instance_);
        else  // no filter, so that the user sees all new rows
            arrangeRows(instance_, {.sorts = !instance_.groups.empty(), .filters = false});
        return result == Status::ok || result == Status::noMoreRows ? Expected(count) : result;
    }

private:
    int nextTarget(int column) const {  // the first column from this one on that can be imported; 0 for none
        for (; instance_.table->hasColumn(column); ++column)
            if (canBeImported(instance_.table->column(column))) return column;
        return 0;
    }

    // Calls `use` with each value and the column that takes it. Ends early if `use` returns false.
    template <class Use>
    bool forEachValue(const ImportedRow& row, Use use) {
        // Only values without a column of their own use up targets. With firstColumn_ 2 and
        // firstTarget_ 5, row[1] goes to column 5 and row[2] to the next column after it that can
        // be imported.
        int target = firstTarget_;
        for (std::size_t i = static_cast<std::size_t>(firstColumn_ - 1); i < row.size(); ++i) {
            const ImportedValue& value = row[i];
            // `i` starts at 0, so a lastColumn_ of 3 lets indexes 0 to 2 through.
            if (value.column == 0 && (target == 0 || static_cast<int>(i) >= lastColumn_)) break;
            if (!use(value.text, value.column ? value.column : target)) return false;
            if (value.column == 0) target = nextTarget(target + 1);
        }
        return true;
    }

    // Adds a row. `count` grows unless the program deletes or hides the row meanwhile, or a value is refused.
    Status take(const ImportedRow& row, int& count) {
        const int place = rows_->count();
        const RowId id = vxMakeInitialRow(instance_, place);
        const bool isAccepted =
            forEachValue(row, [&](const Text& text, int column) { return takeValue(text, place, id, column); });
        // This must come before isThere(), which is false in this case, too. Lost rows end the
        // import, but a single lost row is just not counted.
        if (!hasSameRows()) return Status::noMoreRows;  // the program has discarded all rows
        if (!isThere(id)) return Status::ok;
        // Set even if a value was refused, because the row stays with the values stored before.
        rows_->setMarks(id, {.isNew = true, .modified = true});
        if (!isAccepted) return Status::valueRefused;
        ++count;
        return Status::ok;
    }

    bool takeValue(const Text& shown, int place, RowId row, int column) {
        if (shown.given() && shown.empty()) return true;  // the initial value stays
        const Text text = storedFor(shown, column);
        const CheckedText checked = vxTextToItemValue(instance_, text, place, column, numbersOf(text, column));
        // The check may have run code that removed the row, so look before writing to it.
        if (!isThere(row)) return false;
        if (!checked.isAccepted) return goesOn();
        // Null is stored only where the source gives no value. If a given text turns into null,
        // the initial value stays.
        if (checked.value && (!isNull(*checked.value) || !shown.given())) rows_->edit(row, column, *checked.value);
        return true;
    }

    Text storedFor(const Text& shown, int column) {
        const CodeTable* codes = shown.given() ? codeTableOf(instance_, column) : nullptr;
        const CodeTable::Entry* entry = codes ? codes->showing(shown) : nullptr;
        if (!entry) return shown;
        return isNullWord(entry->stored) ? Text() : entry->stored;
    }

    // How the numbers in this text are written: as in the source, or as in the definition if the text is a value of the
    // code table.
    NumberForm numbersOf(const Text& text, int column) {
        // The text has already passed through storedFor(), so a code that was translated is found
        // here by its stored value.
        if (source_.numbers() == NumberForm::neutral || !text.given()) return source_.numbers();
        const CodeTable* codes = codeTableOf(instance_, column);
        return codes && codes->storing(text) ? NumberForm::regional : source_.numbers();
    }

    bool goesOn() {
        // Nobody can answer when messages are suppressed, so the first refused value ends the
        // import.
        if (instance_.suppressesMessages()) return false;
        const int answer = showMessageBox({.caption = captionOf(instance_),
                                           .text = vxFormatMessage(MessageName::goOnImporting),
                                           .buttons = BoxButtons::yesNo,
                                           .owner = topLevelOf(windowOf(instance_))});
        checkPinned();
        return answer == answerYes;
    }

    // In query mode, the imported values become conditions in the existing rows. If a value is not a valid condition,
    // the next values are still imported.
    Status takeCriteria(const ImportedRow& row, int& count) {
        // `count` is also the position: the first imported row fills the first existing row, and
        // so on. run() stops when no rows are left.
        const int place = count;
        const RowId id = rows_->rows()[place];
        forEachValue(row, [&](const Text& text, int column) {
            if (!text.empty()) vxAcceptQueryCriteria(instance_, text, column, place);
            return isThere(id);
        });
        if (!isThere(id)) return Status::noMoreRows;
        ++count;
        return Status::ok;
    }

    // The same set can be emptied and filled again, so comparing the pointer is not enough; the
    // generation shows this.
    bool hasSameRows() const { return instance_.rows.set == rows_ && rows_->generation() == generation_; }
    bool isThere(RowId row) const { return hasSameRows() && rows_->positionOf(row, RowBuffer::primary) >= 0; }

    VX_INSTANCE& instance_;
    CVX_ImportData& source_;
    // Shared ownership keeps the set alive if the instance replaces it during the import. It is
    // declared before generation_, which is read from it.
    const std::shared_ptr<RowSet> rows_;
    const std::uint32_t generation_;
    const int firstTarget_, firstRow_, lastRow_, firstColumn_, lastColumn_;
};

}  // namespace

Expected<int> vxImportRows(VX_INSTANCE& instance, CVX_ImportData& source, int firstTarget, const ImportRange& range) {
    const Operation operation(instance);
    const BusyIndicator waiting(instance);
    return Import(instance, source, firstTarget, range).run();
}

Expected<int> vxImportData(VX_INSTANCE& instance, const ImportRequest& request) {
    // Owned here, because Import keeps only a reference to the source.
    const std::unique_ptr<CVX_ImportData> source = newImporter(request.place, &instance);
    return vxImportRows(instance, *source, request.place.firstTarget, request.range);
}
