// Reads and writes values of rows for scripts: a single value, a column, or rows as lists of values.
#include "engine/automation/path.h"

#include "engine/data/column_value.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/target.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/eval.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

using enum PathMistake::Reason;

// Timestamps are handed to scripts as text. Types without a case of their own become `any`.
PathType typeOf(ColumnType type) {
    switch (type) {
        case ColumnType::text:
        case ColumnType::timestamp:
            return PathType::text;
        case ColumnType::number:
            return PathType::number;
        case ColumnType::datetime:
            return PathType::datetime;
        case ColumnType::date:
            return PathType::date;
        case ColumnType::time:
            return PathType::time;
        case ColumnType::decimal:
            return PathType::decimal;
        case ColumnType::real:
            return PathType::real;
        case ColumnType::wholeNumber:
            return PathType::wholeNumber;
        case ColumnType::unsignedNumber:
            return PathType::unsignedNumber;
        default:
            return PathType::any;
    }
}

RowBuffer bufferOf(const PathPlace& place) {
    if (place.marks & deletedRows) return RowBuffer::deleted;
    return place.marks & filteredRows ? RowBuffer::filtered : RowBuffer::primary;
}

// A range of rows (from 0) and columns (from 1), with the last ones included
struct Area {
    // The largest int stands for "up to the end". Columns are cut to the real number in
    // limitColumns(), and rows in read() or writeRowsMeant().
    int firstRow = 0, lastRow = std::numeric_limits<int>::max();
    int firstColumn = 1, lastColumn = std::numeric_limits<int>::max();
    bool isItem = false, isWhole = false;

    // Meaningful only after limitColumns(), because until then lastColumn can lie far beyond the
    // table.
    int width() const { return lastColumn - firstColumn + 1; }
};

int indexFrom(std::uint32_t index, PathMistake::Reason ifNone) {
    // Half of the largest int leaves room for later sums: index 4000000000 becomes 1073741823.
    constexpr std::uint32_t most = std::numeric_limits<int>::max() / 2;
    if (index < 1) throw PathMistake(ifNone);
    return static_cast<int>(std::min(index, most));
}

// The two corners can be given in either order. For data[5,2,3,1], `second` is 2, so the rows are
// 5 and 3, which give 2 to 4 counted from 0, and the columns are 2 and 1, which give 1 to 2. For a
// column with [7,3], `second` is 1, and the rows are 2 to 6.
Area areaOf(const PathPlace& place, PathIndexes indexes) {
    Area area;
    const bool isData = (place.marks & data) != 0;
    const std::size_t second = isData ? 2 : 1;  // where the indexes of the second corner begin
    if (!isData) area.firstColumn = area.lastColumn = place.column;
    area.isWhole = indexes.empty();
    if (area.isWhole) return area;
    const int row = indexFrom(indexes[0], badRow) - 1;
    const int otherRow = indexes.size() > second ? indexFrom(indexes[second], badRow) - 1 : row;
    area.firstRow = std::min(row, otherRow);
    area.lastRow = std::max(row, otherRow);
    // An item is meant if there are just enough numbers for one corner, as in data[2,3] or
    // price[3]. data[2] is not an item but a row with all of its columns.
    area.isItem = indexes.size() == second;
    if (!isData || indexes.size() == 1) return area;
    const int column = indexFrom(indexes[1], badColumn);
    const int otherColumn = indexes.size() > 3 ? indexFrom(indexes[3], badColumn) : column;
    area.firstColumn = std::min(column, otherColumn);
    area.lastColumn = std::max(column, otherColumn);
    return area;
}

// Limits the area to the columns that exist. An area of several values can't contain large objects.
void limitColumns(const VX_TABLE& table, Area& area, PathMistake::Reason ifLargeObject) {
    // The first column must exist, but a range that goes beyond the table is cut: columns 1 to 99
    // of a table with four become 1 to 4.
    if (!table.hasColumn(area.firstColumn)) throw PathMistake(badColumn);
    if (area.isItem && area.lastColumn > table.columnCount()) throw PathMistake(badColumn);
    area.lastColumn = std::min(area.lastColumn, table.columnCount());
    // A single large object passes here. Reader::value() then gives null for it, and takes()
    // refuses it when writing.
    for (int column = area.firstColumn; !area.isItem && column <= area.lastColumn; ++column)
        if (isLargeObject(table.column(column).type)) throw PathMistake(ifLargeObject);
}

// The rows to which a path refers
class MeantRows {
protected:
    // `place_` is a reference, so the position must live longer than this object.
    MeantRows(VX_INSTANCE& instance, const PathPlace& place, std::shared_ptr<RowView> seen)
        : instance_(instance), place_(place), buffer_(bufferOf(place)), seen_(std::move(seen)) {}

    // `row` must be less than the number of rows in the buffer. The callers see to that, by
    // cutting the area or by adding rows.
    RowId idOf(int row) const { return instance_.rows.set->rows(buffer_)[row]; }
    bool isMeant(int row) const { return !(place_.marks & selectedRows) || seen_->isSelected(idOf(row)); }

    VX_INSTANCE& instance_;
    const PathPlace& place_;
    const RowBuffer buffer_;

private:
    // The view of the report to which the path leads. The view says which rows are selected. Several reports can show
    // the same rows, but each has a view and a selection of its own.
    const std::shared_ptr<RowView> seen_;
};

// Reading

class Reader : MeantRows {
public:
    Reader(VX_INSTANCE& instance, const PathPlace& place, const VX_GOB_COMPUTE* field, std::shared_ptr<RowView> seen)
        : MeantRows(instance, place, std::move(seen)), field_(field) {}

    PathValue read(Area area) const {
        // A computed field has no column in the table, so there is nothing to limit.
        if (!field_) limitColumns(*instance_.table, area, wrongType);
        const int count = instance_.rows.set->count(buffer_);
        // This also applies without indexes: the first row is then 0, so reading an empty buffer
        // throws badRow instead of giving an empty list. A range that begins at an existing row is
        // cut at the last one.
        if (area.firstRow >= count) throw PathMistake(area.isItem ? noSuchItem(area) : badRow);
        area.lastRow = std::min(area.lastRow, count - 1);
        const RowWalk walk(instance_);  // computed fields may call the program, which must not remove rows now
        if (area.isItem) return value(area.firstRow, area.firstColumn);
        // A column or computed field gives a flat list, and "data" a list of rows, even if data[2]
        // means a single one. If no row is selected, the list for "selected" is empty.
        PathValue list{.isArray = true};
        for (int row = area.firstRow; row <= area.lastRow; ++row)
            if (isMeant(row))
                list.items.push_back(place_.marks & data ? wholeRow(row, area) : value(row, area.firstColumn));
        return list;
    }

private:
    // The mark primaryRows is set only if the path says "primary", not if that buffer is used by
    // default. If there is no ninth row, price[9] therefore gives `unreadable` for a number column
    // and `failed` for a text column, while price.primary[9] gives badRow.
    PathMistake::Reason noSuchItem(const Area& area) const {
        if (field_ || place_.marks & primaryRows) return badRow;
        const ColumnType type = instance_.table->column(area.firstColumn).type;
        return holdsNumbers(type) && type != ColumnType::decimal ? unreadable : failed;
    }

    PathValue wholeRow(int row, const Area& area) const {
        PathValue values{.isArray = true};
        for (int column = area.firstColumn; column <= area.lastColumn; ++column)
            values.items.push_back(value(row, column));
        return values;
    }

    PathValue value(int row, int column) const {
        if (field_) return fieldValue(row);
        const RowSet& rows = *instance_.rows.set;
        const ColumnType type = instance_.table->column(column).type;
        if (isLargeObject(type)) return {};
        const bool before = (place_.marks & originalValues) != 0;
        return {typeOf(type), before ? rows.valueBefore(idOf(row), column) : rows.value(idOf(row), column)};
    }

    // Numbers, dates and times are evaluated so that they keep their type. Everything else is
    // given as the text that the field displays. A field without an expression counts as text, so
    // `evaluated` does not reach a null expression.
    PathValue fieldValue(int row) const {
        const auto evaluated = [&](PathType type) {
            VX_EVAL_CONTEXT context(instance_, row);
            return PathValue{type, evalValue(field_->expression, context)};
        };
        switch (field_->expression ? field_->expression->root : Root::text) {
            case Root::number:
            case Root::whole:
                return evaluated(PathType::number);
            case Root::date:
                return evaluated(PathType::date);
            case Root::time:
                return evaluated(PathType::time);
            case Root::datetime:
                return evaluated(PathType::datetime);
            default: {
                // vxComputeDisplayText() has no parameter for the row, so `scope` provides it and
                // must exist until the text is computed.
                const EvaluationRow scope(instance_, row);
                const Text text = vxComputeDisplayText(instance_, *field_).text;
                return {PathType::text, text.given() ? Value(text) : Value()};
            }
        }
    }

    const VX_GOB_COMPUTE* const field_;
};

// Writing

bool takes(ColumnType column, const PathValue& value) {
    // A null needs a suitable type too, unless its type is `any`: a null declared as text does not
    // fit a number column. Other values of type `any` fit no column, and neither do booleans.
    const bool isNumber = value.type == PathType::integer || value.type == PathType::wholeNumber ||
                          value.type == PathType::real || value.type == PathType::number ||
                          value.type == PathType::decimal || value.type == PathType::unsignedNumber;
    const bool isDay = value.type == PathType::date || value.type == PathType::datetime;
    if (value.isArray || column == ColumnType::timestamp || isLargeObject(column)) return false;
    if (value.type == PathType::any) return isNull(value.value);
    if (column == ColumnType::text) return value.type == PathType::text;
    if (column == ColumnType::time) return value.type == PathType::time;
    // A column for dates or datetimes accepts values of both types, but not a time.
    return holdsNumbers(column) ? isNumber : isDay;
}

// Returns the value that the column would store, or std::nullopt if the given value does not fit.
std::optional<Value> valueToStore(const PathValue& given, const VX_COLUMN_DESC& column) {
    if (!takes(column.type, given)) return {};
    return valueFitting(given.value, column);
}

// Adds missing rows, stores the values by the ids of the rows, and then tells the windows once
// about the whole change.
class Writer : MeantRows {
public:
    Writer(VX_INSTANCE& instance, const PathPlace& place, const Area& area, std::shared_ptr<RowView> seen)
        : MeantRows(instance, place, std::move(seen)), area_(area), rows_(*instance.rows.set) {}

    void write(const PathValue& value) {
        // If the buffer has rows but none of them is selected, the write finds no row and stores
        // nothing.
        if (place_.marks & selectedRows && rows_.count(buffer_) == 0) throw PathMistake(failed);
        // A list for a single item goes to writeOne(), and takes() refuses it when it is to be
        // stored.
        if (value.isArray && !area_.isItem)
            writeList(value.items);
        else
            writeOne(value);
        // If only one existing item was changed, vxRowSetItemValue() has already notified the windows.
        const bool isTold = area_.isItem && !madeRows_ && !(place_.marks & originalValues);
        if (buffer_ == RowBuffer::primary && !isTold) tellRowsChanged(instance_);
        if (madeRows_) retrieveLists(instance_);
    }

private:
    using Values = std::vector<PathValue>;

    void writeOne(const PathValue& value) {
        // A single value needs a single column, so data[2] = 5 fails unless the table has just
        // one. With "selected", each selected row in the area gets the value, otherwise only the
        // first row of the area.
        if (area_.width() != 1) throw PathMistake(failed);
        if (place_.marks & selectedRows)
            return writeRowsMeant([&](RowId row, std::size_t) { set(row, area_.firstColumn, value); });
        // With 3 rows and the index 6, firstRow is 5, so three rows are added. The id can be
        // looked up only after that.
        fillUpTo(area_.firstRow);
        set(idOf(area_.firstRow), area_.firstColumn, value);
    }

    void writeList(const Values& items) {
        // An empty list is a mistake, so a script can't remove the rows by assigning one.
        if (items.empty()) throw PathMistake(badRow);
        const bool isColumn = !(place_.marks & data);
        // The first item decides how the list is read. A flat list for "data" is one row. A plain
        // value later in a list of rows has no items, so mustBeAsMany() refuses it when it is
        // checked or written.
        const bool areRows = items.front().isArray;
        if (isColumn && areRows) throw PathMistake(failed);
        const std::size_t count = isColumn || areRows ? items.size() : 1;
        const auto valuesOf = [&](std::size_t number) -> const Values& {
            return areRows ? items[number].items : items;
        };
        // This is the one case that discards rows, so the whole list is checked first, and a wrong
        // value leaves the old rows in place.
        if (area_.isWhole && !isColumn && !(place_.marks & selectedRows)) {
            for (std::size_t number = 0; number < count; ++number) mustFit(valuesOf(number));
            discardAll();
        }
        makeRowsFor(count);
        writeRowsMeant([&](RowId row, std::size_t number) {
            // There can be more rows than values. If data[2,1,9,2] gets a list of three rows, rows
            // 2 to 4 are written and the rest of the area is left alone. Surplus values are
            // ignored, since no row is visited for them.
            if (number >= count) return;
            if (isColumn)
                set(row, area_.firstColumn, items[number]);
            else
                setRow(row, valuesOf(number));
        });
    }

    // Adds the rows that are missing when a script assigns a list of values. Selected rows exist already. If the script
    // gives no row numbers, there must be at least `count` rows.
    void makeRowsFor(std::size_t count) {
        if (place_.marks & selectedRows) return;
        // Three values without row numbers cover rows 0 to 2. When a column is assigned, later
        // rows are outside the area and keep their values.
        if (area_.isWhole) area_.lastRow = static_cast<int>(count) - 1;
        fillUpTo(area_.lastRow);
    }

    // Checks the values before the rows that they replace are discarded.
    void mustFit(const Values& values) const {
        // The number of values is checked first, because valueFor() uses the column as an index
        // without a check of its own.
        mustBeAsMany(values);
        for (int column = area_.firstColumn; column <= area_.lastColumn; ++column)
            if (!valueToStore(valueFor(column, values), instance_.table->column(column))) throw PathMistake(wrongType);
    }
    void mustBeAsMany(const Values& values) const {
        if (static_cast<int>(values.size()) != area_.width()) throw PathMistake(badColumn);
    }
    const PathValue& valueFor(int column, const Values& values) const { return values[column - area_.firstColumn]; }

    void discardAll() {
        const int count = rows_.count(buffer_);
        if (count > 0 && vxDiscardRowRange(instance_, {0, count}, buffer_) != Status::ok) throw PathMistake(failed);
        checkPinned();
        // Rows that fillUpTo() then adds to the filtered or deleted buffer are marked as modified.
        isReplaced_ = true;
    }

    template <class Visit>
    void writeRowsMeant(Visit visit) {
        // In an empty buffer `last` is -1, so no row is visited.
        const int last = std::min(area_.lastRow, rows_.count(buffer_) - 1);
        RowIds meant;  // rows may move while their values are written
        for (int row = area_.firstRow; row <= last; ++row)
            if (isMeant(row)) meant.push_back(idOf(row));
        // `number` counts the rows that are meant, not the rows of the buffer. If rows 2 and 5 are
        // selected, they get the values 0 and 1 of the list.
        for (std::size_t number = 0; number < meant.size(); ++number) visit(meant[number], number);
    }

    void fillUpTo(int row) {
        // madeRows_ is set in the header of the loop, so that `continue` sets it as well. Without
        // it, write() would not call retrieveLists() for new rows.
        for (; rows_.count(buffer_) <= row; madeRows_ = true) {
            if (buffer_ == RowBuffer::primary) {
                vxMakeInitialRow(instance_, rows_.count());
                continue;
            }
            RowMarks marks;
            marks.isNew = true;
            marks.modified = isReplaced_;
            rows_.setMarks(rows_.append(buffer_), marks);
        }
    }

    void setRow(RowId row, const Values& values) {
        mustBeAsMany(values);
        for (int column = area_.firstColumn; column <= area_.lastColumn; ++column)
            set(row, column, valueFor(column, values));
    }

    void set(RowId row, int column, const PathValue& given) {
        const std::optional<Value> value = valueToStore(given, instance_.table->column(column));
        if (!value) throw PathMistake(wrongType);
        // Current values of primary rows go through vxRowSetItemValue(), which takes a position
        // and not an id. The position is looked up again for each value, because earlier writes
        // may have moved the row. If the row is no longer in the buffer, the value is dropped.
        if (buffer_ == RowBuffer::primary && !(place_.marks & originalValues)) {
            const int place = rows_.positionOf(row, RowBuffer::primary);
            if (place >= 0) vxRowSetItemValue(instance_, place, column, *value);
            checkPinned();
        } else if (place_.marks & originalValues && rows_.hasOriginals(row)) {
            // If the row has no originals, the branch below stores the value as the current one.
            // In both cases vxRowSetItemValue() is not called, so write() tells the windows itself
            // if the buffer is the primary one.
            rows_.setOriginal(row, column, *value);
        } else {
            rows_.store(row, column, *value);
        }
    }

    // A copy, because makeRowsFor() changes the last row when a list is assigned without row
    // numbers.
    Area area_;
    RowSet& rows_;
    bool madeRows_ = false, isReplaced_ = false;
};

const VX_GOB_COMPUTE* fieldOf(VX_INSTANCE& instance, const PathPlace& place) {
    return as<VX_GOB_COMPUTE>(objectNamed(instance, place.object));
}

// Runs `work` with the report that owns the rows of `instance`.
template <class Work>
void onDataOf(VX_INSTANCE& instance, Work work) {
    const bool isThere = onData(instance, Target::Rows::ofOwner, false, [&](VX_INSTANCE& owner) {
        bringPlacesUpToDate(owner);
        work(owner);
        return true;
    });
    // The callback returns true once the work is done, so false means that the work was not
    // carried out.
    if (!isThere) throw PathMistake(failed);
}

}  // namespace

PathValue readRows(VX_INSTANCE& instance, const PathPlace& place, PathIndexes indexes) {
    PathValue value;
    onDataOf(instance, [&](VX_INSTANCE& owner) {
        const VX_GOB_COMPUTE* field = nullptr;
        // The expression of a field must be evaluated in the report that contains the field, so
        // `computes` changes together with `field`.
        VX_INSTANCE* computes = &owner;
        // If the field is not in the report that owns the rows, it may be in the one that shows them.
        if (place.marks & aField && !(field = fieldOf(owner, place))) {
            field = fieldOf(instance, place);
            computes = &instance;
            if (!field) throw PathMistake(badColumn);
        }
        value = Reader(*computes, place, field, instance.rows.view).read(areaOf(place, indexes));
    });
    return value;
}

void writeRows(VX_INSTANCE& instance, const PathPlace& place, PathIndexes indexes, const PathValue& value) {
    onDataOf(instance, [&](VX_INSTANCE& owner) {
        Area area = areaOf(place, indexes);
        // Writer expects an area that is already cut to the table, because it walks through the
        // columns and compares the width with the number of values. For "data" without column
        // numbers, lastColumn would otherwise be the largest int.
        limitColumns(*owner.table, area, failed);
        Writer(owner, place, area, instance.rows.view).write(value);
    });
}
