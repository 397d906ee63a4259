#include "engine/items/drop_down.h"

#include "engine/expr/attr_value.h"
#include "engine/expr/symbols.h"
#include "engine/expr/value_text.h"
#include "engine/items/delegates.h"
#include "engine/items/state.h"
#include "engine/items/typed_text.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"
#include "platform/values/decimal.h"

namespace {

// A text that is the same for equal values, however they were written.
Text keyOf(const Value& value, ColumnType type) {
    const auto* number = std::get_if<double>(&value);
    return number ? plainText(*number) : vxValueToPlainText(value, type);
}

const Text& nameIn(const DropDownOrvex& style, DropDownColumn which) {
    return which == DropDownColumn::shown ? style.displayColumn : style.dataColumn;
}

// A column of the list, or a computed field.
struct Source {
    int column = 0;
    const VX_GOB_COMPUTE* field = nullptr;
    explicit operator bool() const { return column > 0 || field; }
};
Source sourceNamed(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which) {
    const auto* style = as<DropDownOrvex>(column.edit);
    if (!style) return {};
    const Text& name = nameIn(*style, which);
    const int number = findColumn(symbolsOf(report), name);
    return {number, number > 0 ? nullptr : as<VX_GOB_COMPUTE>(objectNamed(report, name))};
}
Source sourceOf(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which) {
    using enum DropDownColumn;
    const Source named = sourceNamed(report, column, which);
    return named ? named : sourceNamed(report, column, which == shown ? stored : shown);
}

RowBuffer bufferOf(ListedRow row) { return row.isHidden ? RowBuffer::filtered : RowBuffer::primary; }
bool isThere(const VX_INSTANCE& report, ListedRow row) {
    return row.exists() && row.row < report.rows.set->count(bufferOf(row));
}
Value valueIn(const VX_INSTANCE& report, ListedRow row, int column) {
    const RowSet& rows = *report.rows.set;
    return rows.value(rows.rows(bufferOf(row))[row.row], column);
}
Text fieldText(VX_INSTANCE& report, const VX_GOB_COMPUTE& field, ListedRow row) {
    VX_EVAL_CONTEXT context(report, row.row);
    context.buffer = bufferOf(row);
    return vxComputeDisplayText(field, context).text;
}

RowsByText readRows(VX_INSTANCE& report, Source source) {
    RowsByText known;
    const RowSet& rows = *report.rows.set;
    for (const bool isHidden : {false, true}) {
        const auto listed = rows.rows(bufferOf({0, isHidden}));
        int position = 0;
        for (const RowId row : RowIds(listed.begin(), listed.end())) {
            const ListedRow place{position++, isHidden};
            known.rows.try_emplace(source.field ? fieldText(report, *source.field, place)
                                                : keyOf(rows.value(row, source.column), rows.type(source.column)),
                                   place);
        }
    }
    return known;
}

const RowsByText& rowsByText(VX_INSTANCE& instance, VX_INSTANCE& report, const VX_GOB_COLUMN& column,
                             DropDownColumn which, Source source) {
    RowsByText& known = itemsState(instance).rowsByText[static_cast<std::size_t>(which)][&column];
    const std::uint64_t changes = report.rows.set->changes();
    const Text& name = nameIn(*as<DropDownOrvex>(column.edit), which);
    if (known.report == report.handle && known.column == name && known.changes == changes) return known;
    known = readRows(report, source);
    known.report = report.handle;
    known.column = name;
    known.changes = changes;
    return known;
}

}  // namespace

VX_INSTANCE* listReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    return itemsState(instance).reports->reportOf(instance, column);
}

void forgetListedRows(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    for (auto& rows : itemsState(instance).rowsByText) rows.erase(&column);
}

bool hasDropDownColumn(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which) {
    return static_cast<bool>(sourceNamed(report, column, which));
}

ListedRow listedRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                    std::u16string_view text) {
    VX_INSTANCE* report = listReport(instance, column);
    const Source source = report ? sourceOf(*report, column, which) : Source();
    if (!source) return {};
    const ColumnType type = source.column > 0 ? report->table->column(source.column).type : ColumnType::text;
    const std::optional<Value> value = readTypedText(text, {.type = type, .decimalPlaces = keepScale});
    if (!value) return {};
    const RowsByText& known = rowsByText(instance, *report, column, which, source);
    const auto found = known.rows.find(keyOf(*value, type));
    return found == known.rows.end() ? ListedRow() : found->second;
}

int vxFindDropDownRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                      std::u16string_view text) {
    const ListedRow found = listedRow(instance, column, which, text);
    return found.isHidden ? -1 : found.row;
}

Text dropDownText(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which, ListedRow row) {
    const Source source = sourceOf(report, column, which);
    if (!source || !isThere(report, row)) return {};
    if (source.field) return fieldText(report, *source.field, row);
    const Value value = valueIn(report, row, source.column);
    return isNull(value) ? Text() : textThatReadsBack(value, report.rows.set->type(source.column));
}

std::optional<Value> dropDownValue(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which,
                                   ListedRow row, ColumnType type) {
    const int number = sourceOf(report, column, which).column;
    const bool isAlike = number > 0 && isThere(report, row) && report.table->column(number).type == type;
    return isAlike ? std::optional(valueIn(report, row, number)) : std::nullopt;
}

Text vxDropDownDataOfText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text) {
    const int row = text.given() ? vxFindDropDownRow(instance, column, DropDownColumn::shown, text) : -1;
    if (row < 0) return text;
    return dropDownText(*listReport(instance, column), column, DropDownColumn::stored, {row});
}
