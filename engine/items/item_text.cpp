#include "engine/items/item_text.h"

#include "engine/data/query/query_mode.h"
#include "engine/expr/default_formats.h"
#include "engine/expr/symbols.h"
#include "engine/expr/value_text.h"
#include "engine/items/delegates.h"
#include "engine/items/state.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"
#include "platform/text/unicode.h"
#include "platform/windows/controls.h"

namespace {

DisplayText formatted(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Value& value) {
    const EvaluationRow scope(instance, row);
    const auto format = vxEvalFormatAttr(instance, column.format);
    return formattedValue(value, format ? *format : DisplayFormat());
}

const DisplayFormat* preparedMask(VX_INSTANCE& instance, const Text& mask, ColumnType type) {
    const FormatKind kind = formatKindOf(type);
    auto& masks = itemsState(instance).masks[static_cast<std::size_t>(kind)];
    const auto [place, isNew] = masks.try_emplace(mask);
    if (isNew) place->second = DisplayFormat::prepareMask(mask, kind);
    return place->second ? &*place->second : nullptr;
}

DisplayText throughMask(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const EditMask& style, int row,
                        const Value& value) {
    const EvaluationRow scope(instance, row);
    const Text format = vxEvalStringAttr(instance, column.format);
    const bool hasFormat = !format.empty() && !isWord(format, "[general]");
    if (style.codeTable)
        if (const CodeTable* codes = codeTableOf(instance, column.column); codes && !codes->entries().empty())
            return vxItemDisplayText(instance, row, column);
    const Text mask = vxEvalStringAttr(instance, style.mask);
    if ((style.useFormat && hasFormat) || mask.empty() || isNull(value)) return formatted(instance, column, row, value);
    const DisplayFormat* prepared = preparedMask(instance, mask, instance.table->column(column.column).type);
    return prepared ? formattedValue(value, *prepared) : formatted(instance, column, row, value);
}

const CodeTable::Entry* codeOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Value& value) {
    const CodeTable* codes = codeTableOf(instance, column.column);
    return codes ? codeFor(*codes, value, instance.table->column(column.column).type) : nullptr;
}

// If the code table of the column has the value, replaces the text by that of the table.
DisplayText throughCodes(VX_INSTANCE& instance, int column, const Value& value, DisplayText text) {
    const CodeTable* const codes = codeTableOf(instance, column);
    if (!codes) return text;
    const CodeTable::Entry* entry = codeFor(*codes, value, instance.table->column(column).type);
    if (!entry) entry = codes->storing(text.text);
    if (entry) text.text = entry->shown;
    return text;
}

// The text of a condition in query mode. If it was chosen from a list, it is shown as in the list.
Text shownCriterion(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    const Text typed = vxItemEditText(instance, row, column);
    if (typed.empty() || !as<DropDownEdit>(editOf(instance, column, row))) return typed;
    const auto choices = choicesOf(instance, column, row);
    return choices ? choices->shownFor(typed) : typed;
}

}  // namespace

ItemsState::ItemsState() {
    static ItemsEditDelegate none;
    reports = &none;
}

ItemsState& itemsState(VX_INSTANCE& instance) { return instance.items ? *instance.items : instance.items.make(); }
void setItemsDelegate(VX_INSTANCE& instance, ItemsEditDelegate& reports) { itemsState(instance).reports = &reports; }

Value itemValue(const VX_INSTANCE& instance, int row, int column) {
    if (!instance.rows.set) return {};
    const RowSet& rows = *instance.rows.set;
    if (row < 0 || row >= rows.count() || column < 1 || column > rows.columnCount()) return {};
    return rows.value(rows.rows()[row], column);
}

DisplayText vxItemDisplayText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column) {
    if (instance.queryMode) return {shownCriterion(instance, column, row), {}};
    const Value value = itemValue(instance, row, column.column);
    return throughCodes(instance, column.column, value, formatted(instance, column, row, value));
}

DisplayText vxItemDisplayText(VX_INSTANCE& instance, int row, int column) {
    if (!instance.table || !instance.table->hasColumn(column)) return {};
    const VX_COLUMN_DESC& described = instance.table->column(column);
    const auto* object = as<VX_GOB_COLUMN>(described.shownBy);
    if (object) return vxItemDisplayText(instance, row, *object);
    const Value value = itemValue(instance, row, column);
    return throughCodes(instance, column, value, {vxValueToEditText(value, described.type), {}});
}

DisplayText vxDropDownItemDisplayText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column) {
    using enum DropDownColumn;
    const Value value = itemValue(instance, row, column.column);
    const auto itself = [&] { return formatted(instance, column, row, value); };
    VX_INSTANCE* report = listReport(instance, column);
    if (!report || !hasDropDownColumn(*report, column, shown) || !hasDropDownColumn(*report, column, stored))
        return itself();
    const ColumnType type = instance.table->column(column.column).type;
    const ListedRow found = listedRow(instance, column, stored, textThatReadsBack(value, type));
    if (!found.exists()) return itself();
    const auto alike = dropDownValue(*report, column, shown, found, type);
    return alike ? formatted(instance, column, row, *alike)
                 : DisplayText{dropDownText(*report, column, shown, found), {}};
}

DisplayText shownText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    if (!instance.table || !instance.table->hasColumn(column.column)) return {};
    if (!instance.rows.set || row < 0 || row >= instance.rows.set->count()) return {};
    if (instance.queryMode) return {shownCriterion(instance, column, row), {}};
    const Value value = itemValue(instance, row, column.column);
    const auto plain = [&] { return formatted(instance, column, row, value); };
    const auto coded = [&] { return vxItemDisplayText(instance, row, column); };
    return byStyle(
        column.edit,
        [&](const CheckBox&) {
            DisplayText text = plain();
            if (const CodeTable::Entry* code = codeOf(instance, column, value)) text.text = code->stored;
            return text;
        },
        // Rich text reports show words instead of buttons.
        [&](const RadioButtons&) { return instance.richTextView ? coded() : plain(); },
        [&](const DropDownList&) { return coded(); },
        [&](const DropDownOrvex&) { return vxDropDownItemDisplayText(instance, row, column); },
        [&](const EditMask& mask) { return throughMask(instance, column, mask, row, value); },
        [&](const InkEdit&) { return plain(); },
        [&](const EditField& edit) {
            if (!edit.password) return edit.codeTable ? coded() : plain();
            const DisplayText text = plain();
            return DisplayText{Text(std::u16string(text.text.size(), passwordMark)), text.color};
        });
}

namespace {

using TextOfValue = Text (*)(const Value&, ColumnType);

Text itemText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column, TextOfValue plain, TextOfValue chosen) {
    const Value value = itemValue(instance, row, column.column);
    if (isNull(value)) return Text(u"");
    if (instance.queryMode) return std::get<Text>(value);
    const ColumnType type = instance.table->column(column.column).type;
    if (as<DropDownOrvex>(column.edit)) return chosen(value, type);
    if (const CodeTable::Entry* code = as<MarkEdit>(column.edit) ? codeOf(instance, column, value) : nullptr)
        return code->stored;
    const EvaluationRow scope(instance, row);
    const auto* edit = as<EditField>(column.edit);
    const auto format = edit ? vxEvalFormatAttr(instance, edit->format) : nullptr;
    return format ? vxValueToEditText(value, type, format.get()) : plain(value, type);
}

}  // namespace

Text vxItemEditText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column) {
    return itemText(instance, row, column, textToEdit, textThatReadsBack);
}

Text textToExchange(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column) {
    return itemText(instance, row, column, textToExchange, textToExchange);
}

Text ItemTextDelegate::itemText(VX_INSTANCE& instance, int row, int column) {
    if (!instance.table || !instance.table->hasColumn(column)) return {};
    const auto* object = as<VX_GOB_COLUMN>(instance.table->column(column).shownBy);
    const bool isListed = object && as<DropDownOrvex>(object->edit);
    return isListed ? vxDropDownItemDisplayText(instance, row, *object).text
                    : vxItemDisplayText(instance, row, column).text;
}

void startItems(VX_INSTANCE& instance) {
    static ItemTextDelegate answers;
    exprState(instance).edit = &answers;
}
