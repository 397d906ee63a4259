// Checks whether the user could have entered a value. Edits and lists let only some values through, and values from web
// pages have to meet the same rules.
#include "engine/data/groups.h"
#include "engine/data/query/query_mode.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/default_formats.h"
#include "engine/expr/value_text.h"
#include "engine/items/drop_down.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <algorithm>

namespace {

class Entry {
public:
    Entry(VX_INSTANCE& instance, const VX_GOB_COLUMN& object, int row)
        : instance_(instance), object_(object), described_(instance.table->column(object.column)), row_(row) {}

    std::optional<Value> operator()(const RadioButtons&, const Value& value) const { return amongCodes(value); }
    std::optional<Value> operator()(const CheckBox& box, const Value& value) const {
        return isAmong({box.on, box.off, box.other}, value) ? std::optional(value) : std::nullopt;
    }
    std::optional<Value> operator()(const DropDownList& list, const Value& value) const {
        const CodeTable* codes = codeTableOf(instance_, object_.column);
        const bool isTyped = list.allowEdit || !codes || codes->entries().empty();
        return isTyped ? typed(list, value) : amongCodes(value);
    }
    std::optional<Value> operator()(const DropDownOrvex& list, const Value& value) const {
        if (list.allowEdit) return typed(list, value);
        const bool isListed = !isNull(value) && vxFindDropDownRow(instance_, object_, DropDownColumn::stored,
                                                                  textThatReadsBack(value, described_.type)) >= 0;
        return isListed ? std::optional(value) : std::nullopt;
    }
    std::optional<Value> operator()(const EditMask& style, const Value& value) const {
        if (style.displayOnly) return {};
        if (isNull(value)) return value;
        const CodeTable* codes = style.codeTable ? codeTableOf(instance_, object_.column) : nullptr;
        return codes && !codes->entries().empty() ? amongCodes(value) : throughMask(style, value);
    }
    std::optional<Value> operator()(const TypedEdit& field, const Value& value) const {
        return field.displayOnly ? std::nullopt : typed(field, value);
    }

    std::optional<Value> condition(const Value& value) const {
        const std::optional<Text> kept = vxQueryParseCriteriaCell(instance_, conditionIn(value), object_.column, row_);
        return !kept ? std::nullopt : kept->empty() ? std::optional<Value>(Value()) : Value(*kept);
    }

    // The text of a value, with all digits of the year. The usual text of a date may have only two.
    Text plainTextOf(const Value& value) const {
        return isNull(value) ? Text() : vxValueToPlainText(value, described_.type);
    }
    Text textOf(const Value& value) const { return isNull(value) ? Text() : vxValueToEditText(value, described_.type); }

private:
    bool isAmong(std::initializer_list<Text> texts, const Value& value) const {
        return std::ranges::any_of(texts, [&](const Text& text) { return text.given() && says(text, value); });
    }
    bool says(const Text& text, const Value& value) const {
        const auto said = isNullWord(text) ? Value() : readTypedText(text, described_);
        return said && isSameValue(*said, value, described_.type);
    }
    std::optional<Value> amongCodes(const Value& value) const {
        const CodeTable* codes = codeTableOf(instance_, object_.column);
        const bool isThere = codes && std::ranges::any_of(codes->entries(), [&](const CodeTable::Entry& entry) {
                                 return says(entry.stored, value);
                             });
        return isThere ? std::optional(value) : std::nullopt;
    }

    // Applies the rules of the edit to a text: its letter case, and whether an empty text is null. Refuses a text that
    // is too long for the edit or the column.
    template <class Style>
    std::optional<Value> typed(const Style& style, const Value& value) const {
        const Text* text = std::get_if<Text>(&value);
        if (!text || !text->given()) return value;
        if (text->empty() && style.nilIsNull) return Value();
        for (const int longest : {style.limit, described_.length})
            if (longest > 0 && text->size() > static_cast<std::size_t>(longest)) return {};
        return style.letterCase == LetterCase::upper   ? Value(upperCase(*text))
               : style.letterCase == LetterCase::lower ? Value(lowerCase(*text))
                                                       : value;
    }

    // Returns a search condition of query mode as text. If the condition fits the mask of the field, returns the value
    // that the mask would store for it, without a time of 00:00:00.
    Text conditionIn(const Value& value) const {
        const Text text = textOf(value);
        const auto* style = std::get_if<EditMask>(&editOf(instance_, object_, row_));
        if (!style) return chosenAsTyped(instance_, object_, text);
        const EvaluationRow scope(instance_, row_);
        MaskEditor mask;
        mask.setMask(vxEvalStringAttr(instance_, style->mask), formatKindOf(described_.type));
        for (const char16_t character : text.view()) mask.type(character);
        return mask.isComplete() && mask.text() == text.view() ? withoutZeroTime(mask.value()) : text;
    }

    std::optional<Value> throughMask(const EditMask& style, const Value& value) const {
        const EvaluationRow scope(instance_, row_);
        MaskEditor mask;
        mask.setMask(vxEvalStringAttr(instance_, style.mask), formatKindOf(described_.type));
        mask.setText(plainTextOf(value));
        // A mask also shows numbers with more digits than the user could type. So paste the number into the mask again,
        // as the user would. If that changes the number, it is refused below.
        if (holdsNumbers(described_.type)) {
            mask.enter();
            mask.paste(std::u16string(mask.text()));
        }
        if (!mask.isComplete()) return {};
        const std::optional<Value> kept = readTypedText(mask.value(), described_, {.guessesDates = false});
        if (!kept || isNull(*kept)) return {};
        // Ignore the case, because some masks change it.
        const Text *before = std::get_if<Text>(&value), *after = std::get_if<Text>(&*kept);
        const bool isSame =
            before && after ? upperCase(*before) == upperCase(*after) : isSameValue(*kept, value, described_.type);
        return isSame ? kept : std::nullopt;
    }

    VX_INSTANCE& instance_;
    const VX_GOB_COLUMN& object_;
    const VX_COLUMN_DESC described_;  // a copy, because expressions may run code that changes the table
    const int row_;
};

}  // namespace

std::optional<Value> enteredValue(VX_INSTANCE& instance, const Value& given, int row, int column) {
    const TabOrder order = tabOrder(instance);  // a copy: expressions may run code that changes it
    if (instance.readOnly || instance.processing == Processing::crosstab) return {};
    Value value = given;
    if (const VX_DECIMAL* exact = std::get_if<VX_DECIMAL>(&given)) {
        const auto rounded = rescaled(*exact, instance.table->column(column).decimalPlaces);
        if (!rounded) return {};
        value = *rounded;
    }
    const int line = rowsBeside(instance, row).first;
    for (int i = 0; i < order.stops; ++i) {
        const VX_GOB_COLUMN& object = *order.columns[i];
        if (object.column != column || object.showAsPicture || rowShownBy(instance, object, line) != row) continue;
        if (!canBeEdited(instance, object, row)) continue;
        const RowSet& rows = *instance.rows.set;
        const Value now = rows.value(rows.rows()[row], column);
        if (isSameValue(value, now, rows.type(column))) return now;  // always allowed, even if a list does not have it
        const Entry entry(instance, object, row);
        if (instance.queryMode) return entry.condition(value);
        const std::optional<Value> entered =
            byStyle(editOf(instance, object, row), [&](const auto& style) { return entry(style, value); });
        if (entered && fitsRules(instance, object, row, entry.plainTextOf(*entered), *entered)) return entered;
    }
    return {};
}
