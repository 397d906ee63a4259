/*
 * Looks up message texts by number in a table that is built at compile time, and fills in their
 * placeholders. vxFormatMessage() gets the template from messageTemplate() and passes it with the
 * values to a Formatter, which uses up the values from left to right.
 */
#include "engine/messages/messages.h"

#include "platform/text/unicode.h"

#include <algorithm>
#include <span>

namespace {

struct CatalogueRow {
    int number;
    std::u16string_view text;
    bool isListed = false;
};

constexpr CatalogueRow catalogue[] = {
#define MESSAGE(number, name, text) {number, text},
#define LISTED(number, text) {number, text, true},
#include "resources/messages.inc"
#undef MESSAGE
#undef LISTED
};

// With less_equal, two equal neighbours also count as unsorted, so duplicate numbers do not
// compile. The binary search in messageTemplate() needs this order.
static_assert(std::ranges::is_sorted(catalogue, std::ranges::less_equal(), &CatalogueRow::number),
              "resources/messages.inc is sorted by number, each number once");
// For example, a LISTED text with number 14 directly after number 12 does not compile.
static_assert(std::ranges::adjacent_find(catalogue,
                                         [](const CatalogueRow& above, const CatalogueRow& row) {
                                             return row.isListed && row.number != above.number + 1;
                                         }) == std::end(catalogue),
              "a LISTED text follows the one above, or nobody can show it");

// Replaces the placeholders of a text. "%%d" is not one: "%%" is copied as it is, and the "d" after it is an ordinary
// character.
class Formatter {
public:
    explicit Formatter(std::span<const MessageValue> values) : values_(values) {}

    std::u16string fill(std::u16string_view format) {
        while (!format.empty()) {
            // "%l" takes three characters, so that "%ld" stays in one piece. In "%%d" the first
            // two are copied together, which leaves "d" as plain text.
            const std::size_t length = format[0] != u'%' ? 1 : format.starts_with(u"%l") ? 3 : 2;
            const std::u16string_view part = format.substr(0, length);
            const bool isPlaceholder = part == u"%d" || part == u"%ld" || part == u"%s";
            if (isPlaceholder && !values_.empty()) {
                append(values_.front(), part);
                values_ = values_.subspan(1);
            } else {
                result_ += part;
            }
            // Uses the size of the part, not `length`, because substr() returns less at the end of
            // the text, for example for a final "%".
            format.remove_prefix(part.size());
        }
        // Moves the result out, so a Formatter is good for one call.
        return std::move(result_);
    }

private:
    void append(const MessageValue& value, std::u16string_view placeholder) {
        // A text is inserted whatever the placeholder is, even for "%d".
        if (value.kind == MessageValue::Kind::text) {
            result_ += value.text;
            return;
        }
        std::int64_t number = value.number;
        // For example, 70000 is printed as 4464, and 40000 as -25536. A value of the kind
        // wholeNumber skips both conversions.
        if (value.kind == MessageValue::Kind::number && placeholder == u"%d")
            number = static_cast<std::int16_t>(number);
        if (value.kind == MessageValue::Kind::number && placeholder == u"%ld")
            number = static_cast<std::int32_t>(number);
        appendNumber(result_, number);
    }

    std::span<const MessageValue> values_;
    std::u16string result_;
};

}  // namespace

std::u16string_view messageTemplate(MessageName name) {
    const int number = static_cast<int>(name);
    const CatalogueRow* found = std::ranges::lower_bound(catalogue, number, {}, &CatalogueRow::number);
    return found != std::end(catalogue) && found->number == number ? found->text : std::u16string_view();
}

Text vxFormatMessage(MessageName name, std::initializer_list<MessageValue> values) {
    const int number = static_cast<int>(name);
    if (number == 1) return {};
    const std::u16string_view text = messageTemplate(name);
    // A message whose text is empty also ends here, since messageTemplate() returns the same for
    // it as for an unknown number.
    if (text.empty()) return Text(Formatter({{number}}).fill(u"Message %d not in resource file."));
    return Text(Formatter({values.begin(), values.size()}).fill(text));
}
