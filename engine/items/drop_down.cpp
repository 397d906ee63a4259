#include "engine/items/drop_down.h"

#include "engine/expr/attr_value.h"
#include "engine/expr/symbols.h"
#include "engine/expr/value_text.h"
#include "engine/items/questions.h"
#include "engine/items/state.h"
#include "engine/items/typed_text.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"

namespace {

// The same for equal values, however their texts were written.
Text keyOf(const Value& value, ColumnType type) {
    const auto* number = std::get_if<double>(&value);
    return number ? plainText(*number) : vxValueToPlainText(value, type);
}

const Text& nameIn(const DropDownOrvex& style, DropDownColumn which) {
    return which == DropDownColumn::shown ? style.displayColumn : style.dataColumn;
}

// Lists also show what their reports compute.
const VX_GOB_COMPUTE* fieldOf(const VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which) {
    const auto* style = as<DropDownOrvex>(column.edit);
    return style ? as<VX_GOB_COMPUTE>(objectNamed(report, nameIn(*style, which))) : nullptr;
}
Text fieldText(VX_INSTANCE& report, const VX_GOB_COMPUTE& field, int row) {
    VX_EVAL_CONTEXT context(report, row);
    return vxComputeDisplayText(field, context).text;
}

const RowsByText& rowsByText(VX_INSTANCE& instance, VX_INSTANCE& report, const VX_GOB_COLUMN& column,
                             DropDownColumn which, int number) {
    RowsByText& known = itemsState(instance).rowsByText[static_cast<std::size_t>(which)][&column];
    const RowSet& rows = *report.rows.set;
    const Text& name = nameIn(*as<DropDownOrvex>(column.edit), which);
    if (known.report == report.handle && known.column == name && known.changes == rows.changes()) return known;
    known = {report.handle, name, rows.changes(), {}};
    const VX_GOB_COMPUTE* field = number == 0 ? fieldOf(report, column, which) : nullptr;
    int position = 0;
    for (const RowId row : RowIds(rows.rows().begin(), rows.rows().end())) {
        const Text key =
            field ? fieldText(report, *field, position) : keyOf(rows.value(row, number), rows.type(number));
        known.rows.try_emplace(key, position++);
    }
    return known;
}

}  // namespace

int dropDownColumn(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which) {
    const auto* style = as<DropDownOrvex>(column.edit);
    if (!style) return 0;
    return findColumn(symbolsOf(report), nameIn(*style, which));
}

int vxFindDropDownRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                      std::u16string_view text) {
    VX_INSTANCE* report = itemsState(instance).reports->reportOf(instance, column);
    const int number = report ? dropDownColumn(*report, column, which) : 0;
    if (!report || (number == 0 && !fieldOf(*report, column, which))) return -1;
    const ColumnType type = number > 0 ? report->table->column(number).type : ColumnType::text;
    const std::optional<Value> value = readTypedText(text, {.type = type, .decimalPlaces = 18});
    if (!value) return -1;
    const RowsByText& known = rowsByText(instance, *report, column, which, number);
    const auto found = known.rows.find(keyOf(*value, type));
    return found == known.rows.end() ? -1 : found->second;
}

Text dropDownText(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which, int row) {
    const int number = dropDownColumn(report, column, which);
    const RowSet& rows = *report.rows.set;
    if (row < 0 || row >= rows.count()) return {};
    const VX_GOB_COMPUTE* field = number == 0 ? fieldOf(report, column, which) : nullptr;
    if (field) return fieldText(report, *field, row);
    if (number == 0) return {};
    const Value value = rows.value(rows.rows()[row], number);
    return isNull(value) ? Text() : textThatReadsBack(value, rows.type(number));
}

Text vxDropDownDataOfText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text) {
    const int row = text.given() ? vxFindDropDownRow(instance, column, DropDownColumn::shown, text) : -1;
    if (row < 0) return text;
    return dropDownText(*itemsState(instance).reports->reportOf(instance, column), column, DropDownColumn::stored, row);
}
