// A text that was shown in a field and changed there: the format of the field says what it means, and what the field
// does not show stays as it was.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <cstdlib>

namespace {

std::size_t digitsInFront(std::u16string_view text) {
    return static_cast<std::size_t>(std::ranges::find_if_not(text, isDigit) - text.begin());
}

// And in nothing else
bool differInOneNumber(std::u16string_view a, std::u16string_view b) {
    int differences = 0;
    while (!a.empty() && !b.empty()) {
        const std::size_t inA = digitsInFront(a), inB = digitsInFront(b);
        if ((inA == 0) != (inB == 0) || (inA == 0 && a[0] != b[0])) return false;
        differences += a.substr(0, inA) != b.substr(0, inB);
        a.remove_prefix(std::max<std::size_t>(inA, 1));
        b.remove_prefix(std::max<std::size_t>(inB, 1));
    }
    return a.empty() && b.empty() && differences == 1;
}

class EditedText {
public:
    EditedText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row)
        : instance_(instance),
          column_(column),
          described_(instance.table->column(column.column)),
          row_(row),
          before_(itemValue(instance, row, column.column)) {
        const EvaluationRow scope(instance, std::max(0, row));
        format_ = formatTypedIn(instance, column);
    }

    std::optional<Value> read(const Text& text, NumberForm numbers) const {
        if (!text.given()) return Value();
        const bool isChosen = numbers != NumberForm::typed;  // and stands there as the definition writes it
        if (isChosen) return readTypedText(text, described_, {numbers});
        const bool isAsShown =
            !as<EditMask>(column_.edit) && !isNull(before_) && text == vxItemEditText(instance_, row_, column_);
        if (isAsShown && !isNumberTypedAnew()) return before_;
        if (holdsDatesOrTimes(described_.type) && !trimmed(text).empty()) return readMoment(text);
        if (format_ && holdsTexts(described_.type)) return readTypedText(format_->readText(text), described_);
        if (holdsNumbers(described_.type) && isCorrected() &&
            leavesPoint(textInDocument(instance_, column_, row_), text))
            return {};
        std::optional<Value> value = readTypedText(text, described_, {numbers});
        if (!value && format_) value = numberThroughFormat(text, numbers);
        return value || !isAsShown ? value : before_;  // a format may write words for it
    }

private:
    // Who types the number that a field shows, digit for digit, means that one, and not what was rounded for it.
    bool isNumberTypedAnew() const { return holdsNumbers(described_.type) && isTypedAnew(); }
    bool isTypedAnew() const {
        return editState(instance_).isTypedAnew && currentColumn(instance_) == &column_ &&
               currentRow(instance_) == row_;
    }
    bool isCorrected() const { return !editState(instance_).isGiven && !isTypedAnew(); }

    // 20245 is no year of somebody who corrects one.
    bool hasDigitTooMany(const VX_DATETIME& value) const {
        constexpr int lastYear = 9999 - 1900;
        const auto* const old = std::get_if<VX_DATETIME>(&before_);
        return old && hasDate(*old) && isCorrected() && hasDate(value) && value.year > lastYear &&
               old->year <= lastYear;
    }

    // Numbers may be read as a date in another order than that in which they stand there. Who corrects one of them
    // means one part of it: 25 in place of the 05 of 05/08 is no month, and makes no 25 August.
    bool isSlip(const Text& text, const VX_DATETIME& value) const {
        const auto* const old = std::get_if<VX_DATETIME>(&before_);
        if (!old || !hasDate(*old) || !hasDate(value) || !isCorrected()) return false;
        const Text typed = typedInLetter(instance_).value_or(text);
        const int changed = (value.year != old->year) + (value.month != old->month) + (value.day != old->day);
        const Text shown = textInDocument(instance_, column_, row_);
        if (value.year != old->year && shown.view().starts_with(trimmed(typed))) return true;  // its year was deleted
        const bool isFarAway = std::abs(value.year - old->year) > 50;  // 7 is what is left of 47, and not 2007
        const auto hasWholeYear = [&] {
            return typed.view().find(decimalText(value.year + 1900)) != std::u16string_view::npos;
        };
        return (changed > 1 || (isFarAway && !hasWholeYear())) && differInOneNumber(shown, typed);
    }

    // 07-04-25 in a field that shows 2025-07-04: its first number may be the year, or what the region begins with.
    bool isReadOtherwiseHere(const Text& text, const VX_DATETIME& value) const {
        std::u16string shown;
        format_->formatDateTime(value, shown);
        if (!hasDate(value) || digitsInFront(shown) != 4 || digitsInFront(trimmed(text)) > 2) return false;
        const auto here = readTypedText(text, described_);
        if (here) return compareDates(std::get<VX_DATETIME>(*here), value) != 0;
        // 31-04-25 is no day, and not one of the year 2031.
        int first = 0, numbers = 0;
        const std::u16string_view date = text.view().substr(0, text.view().find(u':'));
        for (std::size_t i = 0; i < date.size(); ++i) {
            if (!isDigit(date[i])) continue;
            numbers += i == 0 || !isDigit(date[i - 1]);
            if (numbers == 1) first = first * 10 + (date[i] - u'0');
        }
        return numbers > 2 && first <= 31;
    }

    // 24-02-29 in a field that shows 2024-02-29 10:30. With other marks it is written as usual here.
    bool isYearInFront(const Text& text, const VX_DATETIME& value, const VX_DATETIME* old) const {
        const std::u16string_view typed = trimmed(text);
        const std::size_t mark = digitsInFront(typed);
        std::u16string shown;
        if (format_) format_->formatDateTime(value, shown);
        const bool hasSameMark = hasDate(value) && mark < typed.size() && mark < 3 && digitsInFront(shown) == 4 &&
                                 shown.size() > 4 && shown[4] == typed[mark];
        if (!hasSameMark) return false;
        const auto other =
            readTypedText(text, described_, {.guessesDates = true, .dates = {DateOrder::yearMonthDay, old}});
        return !other || compareDates(std::get<VX_DATETIME>(*other), value) != 0;
    }

    // With the signs that it puts around a number: "8.5%", "(12.50)"
    std::optional<Value> numberThroughFormat(const Text& text, NumberForm numbers) const {
        const auto number = holdsNumbers(described_.type) ? format_->readNumber(text, numbers) : std::nullopt;
        return number ? readTypedText(*number, described_, {NumberForm::neutral}) : std::nullopt;
    }

    std::optional<Value> readMoment(const Text& text) const {
        const auto* old = std::get_if<VX_DATETIME>(&before_);
        const auto shown = format_ ? momentThroughFormat(text, old) : std::nullopt;
        if (shown && (hasDigitTooMany(*shown) || isReadOtherwiseHere(text, *shown))) return {};
        if (shown) return old ? format_->withHiddenTime(*shown, 0, *old) : *shown;
        const DateHints hints = {format_ ? format_->dateOrder() : std::nullopt, isListed(text) ? nullptr : old};
        const auto value =
            readTypedText(text, described_, {.guessesDates = !as<EditMask>(column_.edit), .dates = hints});
        const auto* const moment = value ? std::get_if<VX_DATETIME>(&*value) : nullptr;
        if (moment && (hasDigitTooMany(*moment) || isSlip(text, *moment) || isYearInFront(text, *moment, hints.before)))
            return {};
        if (!value || !format_ || !old) return value;
        const int timeParts = timePartsIn(text, partsOf(described_.type), hints);
        return format_->withHiddenTime(std::get<VX_DATETIME>(*value), timeParts, *old);
    }

    // "5. März, 10 Uhr", or the month alone
    std::optional<VX_DATETIME> momentThroughFormat(const Text& text, const VX_DATETIME* old) const {
        const auto moment = format_->readDateTime(text, old);
        if (!moment) return {};
        const bool isDay = !hasTime(*moment) || isMidnight(*moment);
        switch (described_.type) {
            case ColumnType::date:
                return hasDate(*moment) && isDay ? std::optional(dateOf(*moment)) : std::nullopt;
            case ColumnType::time:
                return hasTime(*moment) ? std::optional(timeOf(*moment)) : std::nullopt;
            default:
                if (!hasTime(*moment)) return joinDateTime(*moment, *makeTime(0, 0, 0));
                if (hasDate(*moment)) return moment;
                return old ? std::optional(joinDateTime(*old, *moment)) : std::nullopt;
        }
    }

    bool isListed(const Text& text) const {
        return as<DropDownOrvex>(column_.edit) &&
               vxFindDropDownRow(instance_, column_, DropDownColumn::stored, text) >= 0;
    }

    VX_INSTANCE& instance_;
    const VX_GOB_COLUMN& column_;
    const VX_COLUMN_DESC described_;  // as it was: expressions may run code that changes the table
    const int row_;
    const Value before_;
    std::shared_ptr<const DisplayFormat> format_;
};

// What stands in the edit since it was pasted there
const Value* copiedValue(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text) {
    const EditState& state = editState(instance);
    const bool isPasted = state.pasted.given() && state.copied && state.editor && currentColumn(instance) == &column &&
                          currentRow(instance) == row && windowText(state.editor->window) == state.pasted;
    return isPasted && state.copied->isOf(column.column, instance.table->column(column.column)) &&
                   vxGetEditText(instance) == text
               ? &state.copied->value
               : nullptr;
}

}  // namespace

std::optional<Value> readEditedText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text,
                                    NumberForm numbers) {
    if (const Value* const copied = copiedValue(instance, column, row, text)) return *copied;
    if (text.given() && as<EditMask>(column.edit) && isUnreadInMask(instance, text)) {
        const Value before = itemValue(instance, row, column.column);  // which may not fit the mask either
        const Text* const stood = std::get_if<Text>(&before);
        return stood && *stood == text ? std::optional(before) : std::nullopt;
    }
    return EditedText(instance, column, row).read(text, numbers);
}
