// Reads a text that the user has edited in a field. It can be in the format of the field, such as 8.5%. If a text in
// this format has only a day and a month, the date keeps its year.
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

namespace {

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
        // The numbers of a check box, a radio button or the code table are written as in the definition of the report.
        const bool isChosen = numbers != NumberForm::typed;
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
        return value || !isAsShown ? value : before_;  // the format may show words, which cannot be read back
    }

private:
    // Whether the user has typed the number from scratch. Then exactly this number is meant, even if it reads like the
    // rounded one that was shown.
    bool isNumberTypedAnew() const { return holdsNumbers(described_.type) && isTypedAnew(); }
    bool isTypedAnew() const {
        return editState(instance_).isTypedAnew && currentColumn(instance_) == &column_ &&
               currentRow(instance_) == row_;
    }
    bool isCorrected() const { return !editState(instance_).isAssigned && !isTypedAnew(); }

    // How this field writes dates, and whether the user has corrected the previous date or typed another one.
    DateHints dateHints(const Text& text, const VX_DATETIME* old) const {
        const auto usual = format_ ? std::nullopt : DisplayFormat::prepare(u"[general]", FormatKind::datetime);
        DateHints hints = (format_ ? *format_ : *usual).datesTyped();
        if (!format_) hints.order.reset();
        if (!format_ && !regionalSettings().isShortDateChosen) hints.yearDigits = 4;  // as textToEdit() writes it
        if (described_.type != ColumnType::datetime) hints.timeDigits = 0;
        hints.before = old && !isListed(text) ? old : nullptr;
        hints.isCorrection =
            hints.before && hasDate(*old) && isCorrected() &&
            isCorrection(textInDocument(instance_, column_, row_), typedInLetter(instance_).value_or(text));
        return hints;
    }

    // Reads a number with the characters that the format adds: "8.5%", "(12.50)"
    std::optional<Value> numberThroughFormat(const Text& text, NumberForm numbers) const {
        const auto number = holdsNumbers(described_.type) ? format_->readNumber(text, numbers) : std::nullopt;
        return number ? readTypedText(*number, described_, {NumberForm::neutral}) : std::nullopt;
    }

    std::optional<Value> readMoment(const Text& text) const {
        const auto* old = std::get_if<VX_DATETIME>(&before_);
        // The mask has already interpreted what was typed, so do not guess.
        if (as<EditMask>(column_.edit))
            return readTypedText(text, described_, {.guessesDates = false, .dates = {.before = old}});
        const bool showsWholeDate = format_ && format_->showsWholeDate();
        if (format_ && !showsWholeDate)
            if (const auto value = throughFormat(text, old)) return value;
        const DateHints hints = dateHints(text, old);
        const auto value = readTypedText(text, described_, {.dates = hints});
        if (!value && showsWholeDate && !isRefusedDate(text, hints)) return throughFormat(text, old);
        if (!value || !format_ || !old) return value;
        const int timeParts = timePartsIn(text, partsOf(described_.type), hints);
        return format_->withHiddenTime(std::get<VX_DATETIME>(*value), timeParts, *old);
    }

    std::optional<Value> throughFormat(const Text& text, const VX_DATETIME* old) const {
        const auto moment = momentThroughFormat(text, old);
        return !moment ? std::nullopt
               : old   ? std::optional<Value>(format_->withHiddenTime(*moment, 0, *old))
                       : std::optional<Value>(*moment);
    }

    // Reads a text in the format of the field, such as "5. März, 10 Uhr" or the month alone.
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
    const VX_COLUMN_DESC described_;  // a copy, because expressions may run code that changes the table
    const int row_;
    const Value before_;
    std::shared_ptr<const DisplayFormat> format_;
};

// The value that belongs to a pasted text, if the edit still contains exactly this text. Otherwise null.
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
        // The mask cannot read this text. It is only valid if the item had it before.
        const Value before = itemValue(instance, row, column.column);
        const Text* const stood = std::get_if<Text>(&before);
        return stood && *stood == text ? std::optional(before) : std::nullopt;
    }
    return EditedText(instance, column, row).read(text, numbers);
}
