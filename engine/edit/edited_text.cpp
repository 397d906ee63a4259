// A text that was shown in a field and changed there: the format of the field says what it means, and what the field
// does not show stays as it was.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

namespace {

class EditedText {
public:
    EditedText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row)
        : instance_(instance),
          column_(column),
          described_(instance.table->column(column.column)),
          row_(row),
          field_(as<EditField>(column.edit)),
          before_(itemValue(instance, row, column.column)) {
        const EvaluationRow scope(instance, std::max(0, row));
        if (field_) format_ = vxEvalFormatAttr(instance, field_->format);
    }

    std::optional<Value> read(const Text& text, NumberForm numbers) const {
        if (!text.given()) return Value();
        if (field_ && !isNull(before_) && text == vxItemEditText(instance_, row_, column_)) return before_;
        std::optional<Value> value = readTypedText(
            text, described_, {numbers, !as<EditMask>(column_.edit), format_ ? format_->dateOrder() : std::nullopt});
        if (!value && format_) value = throughFormat(text, numbers);
        const auto *typed = value ? std::get_if<VX_DATETIME>(&*value) : nullptr,
                   *old = std::get_if<VX_DATETIME>(&before_);
        return typed && old ? withCentury(text, withHiddenTime(*typed, *old), *old) : value;
    }

private:
    // With the signs that it puts around a value: "8.5%", "(12.50)", "5. März, 10 Uhr"
    std::optional<Value> throughFormat(const Text& text, NumberForm numbers) const {
        if (holdsNumbers(described_.type)) {
            const auto number = format_->readNumber(text, numbers);
            return number ? readTypedText(*number, described_, {NumberForm::neutral}) : std::nullopt;
        }
        const auto moment = holdsDatesOrTimes(described_.type) ? format_->readDateTime(text) : std::nullopt;
        return moment ? readTypedText(plainText(*moment, partsOf(described_.type)), described_) : std::nullopt;
    }

    VX_DATETIME withHiddenTime(const VX_DATETIME& typed, const VX_DATETIME& old) const {
        return format_ && hasTime(typed) && hasTime(old) ? format_->withHiddenTime(typed, old) : typed;
    }

    // Two digits of a year do not change the century that it had, unless that day was chosen.
    VX_DATETIME withCentury(const Text& text, const VX_DATETIME& typed, const VX_DATETIME& old) const {
        constexpr int firstYear = 1900;
        if (!hasDate(typed) || !hasDate(old) || (typed.year - old.year) % 100 != 0 || isListed(text)) return typed;
        if (text.view().find(decimalText(typed.year + firstYear)) != text.view().npos) return typed;
        const auto date = makeDate(old.year + firstYear, typed.month + 1, typed.day);
        return !date ? typed : hasTime(typed) ? joinDateTime(*date, typed) : *date;
    }
    bool isListed(const Text& text) const {
        return as<DropDownOrvex>(column_.edit) &&
               vxFindDropDownRow(instance_, column_, DropDownColumn::stored, text) >= 0;
    }

    VX_INSTANCE& instance_;
    const VX_GOB_COLUMN& column_;
    const VX_COLUMN_DESC described_;  // as it was: expressions may run code that changes the table
    const int row_;
    const EditField* const field_;
    const Value before_;
    std::shared_ptr<const DisplayFormat> format_;
};

}  // namespace

std::optional<Value> readEditedText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text,
                                    NumberForm numbers) {
    if (text.given() && as<EditMask>(column.edit) && isUnreadInMask(instance, text)) {
        const Value before = itemValue(instance, row, column.column);  // which may not fit the mask either
        const Text* const stood = std::get_if<Text>(&before);
        return stood && *stood == text ? std::optional(before) : std::nullopt;
    }
    return EditedText(instance, column, row).read(text, numbers);
}
