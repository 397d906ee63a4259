#include "engine/data/query/criterion.h"

#include "engine/model/column_types.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

constexpr std::u16string_view comparisons[] = {u"<", u"<=", u"<>", u"=", u">", u">="};

// Reads a number from a text. The result is a double, or a decimal if the text has too many digits for a double. For a
// column of whole numbers, it is also a decimal if the number is not a 32-bit integer.
std::optional<DatabaseParameter> numberValue(std::u16string_view text, ColumnType type, NumberForm form) {
    constexpr std::ptrdiff_t digitsOfDouble = 15;
    const std::optional<double> number = parseNumber(text, form);
    if (!number) return {};
    const bool isHeld = holdsAmounts(type) || *number == nearestInt32(*number);
    if (!isHeld || std::ranges::count_if(text, isDigit) > digitsOfDouble)
        if (const auto exact = parseDecimal(text, keepScale, form)) return databaseValue(ColumnType::decimal, *exact);
    // In a column of type `real`, 0.1 is another value than the double 0.1. So numbers for such a column are sent as
    // `real`.
    return databaseValue(type == ColumnType::real ? type : ColumnType::number, *number);
}

class Reader {
public:
    Reader(std::u16string_view text, ColumnType type, bool knowsReferences, const DateHints& dates)
        : scanner_(text), type_(type), knowsReferences_(knowsReferences), dates_(dates) {}

    std::optional<Criterion> read() {
        if (scanner_.acceptWord("and"))
            read_.joint = Criterion::Joint::byAnd;
        else if (scanner_.acceptWord("or"))
            read_.joint = Criterion::Joint::byOr;
        return readCondition() ? std::optional(std::move(read_)) : std::nullopt;
    }

private:
    bool readCondition() {
        if (scanner_.acceptWord("like")) return readPattern(u"like");
        if (scanner_.acceptWord("in")) return readList();
        if (scanner_.acceptWord("not")) {
            if (scanner_.acceptWord("like")) return readPattern(u"not like");
            return takeText(u"not " + std::u16string(scanner_.takeRest()));
        }
        const Token first = scanner_.peek();
        if (first.kind != TokenKind::punctuation) return readValue();
        const auto comparison = std::ranges::find(comparisons, first.content);
        if (comparison != std::end(comparisons)) {
            read_.operation = *comparison;
            scanner_.next();
            return readValue();
        }
        // A value can begin with the sign of a number, or with the colon of a reference such as :customer. Most other
        // ASCII punctuation is probably a mistake here, so the text is not accepted.
        constexpr char16_t lastAscii = 0x7F;
        const bool mayBegin = first.is(u'-') || first.is(u'+') || first.is(u':') || first.content[0] > lastAscii;
        return mayBegin && readValue();
    }

    bool readPattern(std::u16string_view operation) {
        read_.operation = operation;
        return readQuoted([&](std::u16string_view text) {
            const bool canMatch = !holdsNumbers(type_) || std::ranges::none_of(text, isLetter);
            return canMatch && add(databaseValue(ColumnType::text, Text(text)));
        });
    }

    // Passes on the text in quotes, which must be the last part of the condition. If there are no quotes, passes on all
    // that is left.
    template <class Take>
    bool readQuoted(Take take) {
        if (const auto quoted = scanner_.take(TokenKind::string))
            return scanner_.atEnd() && take(quoted->text().view());
        return take(withoutTrailing(scanner_.takeRest()));
    }

    bool readValue() {
        if (knowsReferences_ && readReference()) return true;
        return readQuoted([&](std::u16string_view text) {
            if (!holdsNumbers(type_)) return takeText(text);
            const auto number = numberValue(text, type_, NumberForm::typed);
            return number && add(*number);
        });
    }

    bool readReference() {
        const Token colon = scanner_.peek();
        if (!scanner_.accept(u':')) return false;
        const auto name = scanner_.take(TokenKind::word);
        if (name && scanner_.atEnd()) {
            read_.reference = lowerCase(name->text());
            return true;
        }
        scanner_.putBack(colon);
        return false;
    }

    bool readList() {
        read_.operation = u"in";
        if (!scanner_.accept(TokenKind::open)) return false;
        if (holdsAmounts(type_) && regionalSettings().decimal == u',') return readAmounts();
        do {
            if (!readItem()) return false;
        } while (scanner_.accept(u','));
        return scanner_.accept(TokenKind::close) && scanner_.atEnd();
    }
    // Reads a list of numbers where the comma is the decimal separator. A comma between two digits belongs to a number.
    // So 1,2,3 is not valid.
    bool readAmounts() {
        const std::u16string_view text = withoutTrailing(scanner_.takeRest());
        if (!text.ends_with(u')')) return false;
        for (std::size_t at = 0, start = 0; at < text.size(); ++at) {
            const bool isSign = at > 0 && text[at] == u',' && isDigit(text[at - 1]) && isDigit(text[at + 1]);
            const bool isLast = at + 1 == text.size();
            if (isSign || (text[at] != u',' && text[at] != u';' && !isLast)) continue;
            const auto number = numberValue(text.substr(start, at - start), type_, NumberForm::typed);
            if (!number || !add(*number)) return false;
            start = at + 1;
        }
        return true;
    }
    bool readItem() {
        if (!holdsNumbers(type_)) {
            auto item = scanner_.take(TokenKind::string);
            if (!item) item = scanner_.take(TokenKind::word);
            return item && takeText(item->text().view());
        }
        const bool isNegative = scanner_.accept(u'-');
        const auto item = scanner_.takeNumber();
        if (!item) return false;
        const auto number =
            numberValue((isNegative ? u"-" : u"") + std::u16string(item->content), type_, NumberForm::typed);
        return number && add(*number);
    }

    bool takeText(std::u16string_view text) {
        if (holdsNumbers(type_)) return false;
        if (holdsDatesOrTimes(type_)) {
            auto moment = parseDateTime(text, partsOf(type_), dates_);
            if (!moment) moment = parseDateTimeLeniently(text, partsOf(type_), dates_);
            if (!moment && type_ != ColumnType::time && isWord(text, "today")) moment = today();
            // No other text is accepted, because databases would compare it character by character, or take it for some
            // date.
            return moment && add(databaseValue(type_, *moment));
        }
        return add(databaseValue(ColumnType::text, Text(text)));
    }

    VX_DATETIME today() const {
        const VX_DATETIME day = dateOf(currentDateTime());
        return type_ == ColumnType::date ? day : joinDateTime(day, *makeTime(0, 0, 0));
    }

    bool add(DatabaseParameter value) {
        read_.values.push_back(std::move(value));
        return true;
    }

    Scanner scanner_;
    const ColumnType type_;
    const bool knowsReferences_;
    const DateHints dates_;
    Criterion read_;
};

}  // namespace

bool Criterion::meetsEnd() const {
    const Text* const pattern = operation.ends_with(u"like") ? std::get_if<Text>(&values.front().value) : nullptr;
    return pattern && !pattern->view().ends_with(u'%');
}

std::optional<Criterion> readCriterion(std::u16string_view text, ColumnType type, bool knowsReferences,
                                       const DateHints& dates) {
    return Reader(text, type, knowsReferences, dates).read();
}
