/*
 * Turns the values that a database returns into the types that the caller has bound, and writes
 * them into the current row of a RowBlock, which is the one at rowCount(). wantedColumns() picks
 * the columns, and each put function then stores one value of one column. Where the stored value
 * may say less than the value in the database, the fuller one goes into rows.unrounded together
 * with its column and row. Numbers and texts share one path: putOtherNumber() writes a number as
 * text for types that are not plain numbers, and putTextAsWanted() reads a text as a number for
 * those that are. A value that does not fit the wanted type ends in refuse(), which throws, while
 * putStoredText() and putMomentText() store null for some texts.
 */
#include "platform/db/fetching.h"

#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <cmath>

namespace {

// From 2^53 on, a double cannot hold every whole number, so the number in the database may be another one.
constexpr double firstInexact = 9007199254740992.0;
constexpr std::size_t digitsOfDouble = 15;  // how many digits of a number a double always keeps

// Gives the end of the sentence that refuse() builds, so each text has to fit after "which is
// not".
const char16_t* wordsFor(const ResultBinding& wanted) {
    switch (wanted.type) {
        case DatabaseType::number:
            return wanted.isKey ? u"a number that can be a key" : u"a number";
        case DatabaseType::wholeNumber:
            return u"a whole number of 32 bits";
        case DatabaseType::unsignedNumber:
            return u"a positive whole number of 32 bits";
        case DatabaseType::decimal:
            return u"a decimal number";
        case DatabaseType::date:
            return u"a date";
        case DatabaseType::time:
            return u"a time";
        case DatabaseType::datetime:
            return u"a date and time";
        default:
            return u"a number";
    }
}

// Compares the text with the value that has just been stored in the current row, so the value must
// be set first. Other types return early, because their columns do not hold a VX_DATETIME.
bool isWrittenAsHere(const RowBlock& rows, int column, DatabaseType type, std::string_view text) {
    const bool isMoment = type == DatabaseType::date || type == DatabaseType::time || type == DatabaseType::datetime;
    if (!isMoment) return false;
    const VX_DATETIME& value = rows.values<VX_DATETIME>(column)[rows.rowCount()];
    // A datetime needs both parts. When a report copies such a value, for example to save its row, it adds midnight to
    // a date without a time, and drops a time without a date. So the copy would be written differently from the text in
    // the database.
    const bool isWhole = type != DatabaseType::datetime || (hasDate(value) && hasTime(value));
    return isWhole && dateTimeText(value, type) == text;
}

// Whether `text`, a number from the database, may have more decimal places than a VX_DECIMAL can hold. If so, a
// condition that compares the column in the database with the VX_DECIMAL might not find the row.
bool isCut(const VX_DECIMAL& value, std::string_view text) {
    // With fewer places than the maximum, nothing can have been cut off.
    if (scaleOf(value) < maxDecimalScale) return false;
    // Zeros at the end don't count as places. Without a point, `point` is npos and the comparison
    // below is false. With an exponent, the places cannot be counted from the positions, so the
    // number is taken as cut.
    const std::size_t point = text.find('.'), last = text.find_last_not_of('0');
    const bool hasExponent = text.find('e') != text.npos || text.find('E') != text.npos;
    return hasExponent || (point < last && last - point > maxDecimalScale);
}
// Picks the most exact form for rows.unrounded: the decimal if nothing is cut, else a double if it
// is written exactly like the text, else the text itself.
DatabaseValue heldNumber(const VX_DECIMAL& value, std::string_view text) {
    if (!isCut(value, text)) return value;
    double number;
    const bool isDouble = readNumber(text, number) && numberText(number) == text;
    return isDouble ? DatabaseValue(number) : DatabaseValue(Text(sqlText(text)));
}

// Stores null in place of a value that cannot be read, and keeps its text, by which the row can be found.
void putUnheld(RowBlock& rows, int number, std::string_view text) {
    rows.unrounded.push_back({number, rows.rowCount(), Text(sqlText(text))});
    rows.column(number).setNull(rows.rowCount());
}

[[noreturn]] void refuse(const WantedColumn& column, std::string_view value) {
    constexpr std::size_t shownCharacters = 60;
    std::u16string shown = sqlText(value.substr(0, shownCharacters));
    if (value.size() > shownCharacters) shown += u"...";
    throw DatabaseError(foundHere, u"Column \"" + std::u16string(column.name) + u"\" holds \"" + shown +
                                       u"\", which is not " + wordsFor(column.as) + u".");
}

}  // namespace

std::vector<WantedColumn> wantedColumns(const std::vector<ResultBinding>& bindings,
                                        const std::vector<ResultColumn>& described) {
    // Bindings and columns are matched by position. Further columns of the result are ignored.
    if (bindings.size() > described.size())
        throw DatabaseError(foundHere, u"The statement gives fewer columns than are wanted.");
    std::vector<WantedColumn> wanted;
    // A binding of unknown type is skipped, but the index still counts it: number, unknown, date
    // give entries with the indexes 0 and 2.
    for (std::size_t i = 0; i < bindings.size(); ++i)
        if (bindings[i].type != DatabaseType::unknown)
            wanted.push_back({static_cast<int>(i), bindings[i], described[i].type, described[i].name});
    return wanted;
}

void putOtherNumber(RowBlock& rows, int number, const WantedColumn& column, double value) {
    RowBlock::Column& to = rows.column(number);
    const int row = rows.rowCount();
    switch (column.as.type) {
        case DatabaseType::number:
            if (column.as.isKey && std::abs(value) >= firstInexact) break;
            return to.set(row, value);
        case DatabaseType::real: {
            const auto real = static_cast<float>(value);
            if (std::isinf(real)) break;
            double shown;
            // Keeps the double if the float is not written as the same number. For example,
            // 16777217 becomes 16777216 as a float.
            if (column.as.isRounded && (!readNumber(numberText(real), shown) || shown != value))
                rows.unrounded.push_back({number, row, value});
            return to.set(row, real);
        }
        case DatabaseType::wholeNumber:
            // The range is tested before the cast, because casting a double that is too large is
            // undefined. The negated comparison also catches NaN. -2147483648 fits, 2147483648
            // does not, and 2.5 fails because the cast gives 2.
            if (!(std::abs(value) <= 2147483648.0) || static_cast<std::int64_t>(value) != value ||
                value == 2147483648.0)
                break;
            return to.set(row, static_cast<std::int32_t>(value));
        case DatabaseType::unsignedNumber:
            if (!(value >= 0 && value <= 4294967295.0) || static_cast<std::int64_t>(value) != value) break;
            return to.set(row, static_cast<std::uint32_t>(value));
        default:
            // This cannot go round in circles, because putTextAsWanted() passes a value back to
            // putNumber() only for the four types handled above.
            return putTextAsWanted(rows, number, column, numberText(value));
    }
    refuse(column, numberText(value));
}

// Stores the number that the float is written as, not the digits that appear when it is widened to
// a double. If a float is written as 0.1, then 0.1 is stored and the widened 0.10000000149011612
// goes into rows.unrounded. A value whose text cannot be read as a number is passed on unchanged.
void putReal(RowBlock& rows, int number, const WantedColumn& column, double value) {
    double shown;
    if (!readNumber(numberText(static_cast<float>(value)), shown)) return putNumber(rows, number, column, value);
    putNumber(rows, number, column, shown);
    if (shown != value) rows.unrounded.push_back({number, rows.rowCount(), value});
}

void putMoment(RowBlock& rows, int number, const WantedColumn& column, VX_DATETIME value) {
    // A date column has no time, so whatever hour came with the value is replaced by the mark for
    // that.
    if (column.described == DatabaseType::date) value.hour = ORVEX_NO_TIME;
    // keepWantedParts() changes `value`, so the full moment is copied first.
    const VX_DATETIME held = value;
    if (!isValid(value) || !keepWantedParts(value, column.as.type)) refuse(column, "");
    const bool isMidnight = held.hour == 0 && held.minute == 0 && held.second == 0 && held.microsecond == 0;
    // 2024-03-05 14:30 wanted as a date loses its time and is also kept in full. With 00:00
    // nothing is lost, so only the date is stored.
    const bool isWhole = column.as.type == DatabaseType::datetime || !hasTime(held) ||
                         (column.as.type == DatabaseType::date && isMidnight);
    if (column.as.isRounded && !isWhole) rows.unrounded.push_back({number, rows.rowCount(), held});
    rows.column(number).set(rows.rowCount(), value);
}

void putStoredText(RowBlock& rows, int number, const WantedColumn& column, std::string_view text) {
    if (text.empty()) return putUnheld(rows, number, text);  // some programs store an empty text for an unknown value
    putTextAsWanted(rows, number, column, text);
    // For types other than dates and times this is true for every rounded column, so the text
    // "1.50" is kept beside the number 1.5.
    if (column.as.isRounded && !isWrittenAsHere(rows, number, column.as.type, text))
        rows.unrounded.push_back({number, rows.rowCount(), Text(sqlText(text))});
}

void putMomentText(RowBlock& rows, int number, const WantedColumn& column, std::string_view text) {
    // The date and the character after it take the positions 0 to 10. Searching from 11 skips the
    // hyphens of the date, so in "2024-03-05 14:30:00+02:00" the offset is found at 19.
    constexpr std::size_t firstOfTime = 11;
    const std::size_t offset = std::min(text.find_first_of("+-", firstOfTime), text.size());
    VX_DATETIME value;
    if (!readDateTime(text.substr(0, offset), DatabaseType::datetime, value)) return putUnheld(rows, number, text);
    if (column.described == DatabaseType::time) return putTextAsWanted(rows, number, column, text);
    putMoment(rows, number, column, value);
    // The stored moment is without its offset, so the text is kept as well.
    if (offset < text.size() && column.as.isRounded)
        rows.unrounded.push_back({number, rows.rowCount(), Text(sqlText(text))});
}

void putText(RowBlock& rows, int number, std::string_view utf8) {
    // UTF-8 never needs more UTF-16 units than it has bytes, so its size is enough room.
    char16_t* units = rows.textMemory().begin(utf8.size());
    rows.column(number).set(rows.rowCount(), rows.textMemory().end(convertUtf8(utf8, units)));
}

void putTextAsWanted(RowBlock& rows, int number, const WantedColumn& column, std::string_view utf8) {
    RowBlock::Column& to = rows.column(number);
    const int row = rows.rowCount();
    switch (column.as.type) {
        case DatabaseType::number:
        case DatabaseType::real:
        case DatabaseType::wholeNumber:
        case DatabaseType::unsignedNumber: {
            double value;
            if (!readNumber(utf8, value)) break;
            putNumber(rows, number, column, value);
            VX_DECIMAL exact;
            const bool isFloating = column.as.type == DatabaseType::number || column.as.type == DatabaseType::real;
            // A text of at most 15 characters has no more digits than a double keeps, so the
            // slower comparison is left out.
            const bool mayBeRounded = column.as.isRounded && isFloating && utf8.size() > digitsOfDouble;
            // "12345678901234567.5" becomes 12345678901234568 as a double, so the two texts differ
            // and the exact number is kept.
            if (mayBeRounded && readDecimal(utf8, 0, exact) &&
                (isCut(exact, utf8) || decimalText(exact) != numberText(value)))
                rows.unrounded.push_back({number, row, heldNumber(exact, utf8)});
            return;
        }
        case DatabaseType::decimal: {
            VX_DECIMAL value;
            if (!readDecimal(utf8, column.as.scale, value)) break;
            const int places = scaleOf(value);
            const bool isWhole = places == column.as.scale || !column.as.isRounded;
            // A value with the maximum number of places goes on to the check below, because it may
            // have been cut while it was read.
            if (isWhole && places < maxDecimalScale) return to.set(row, value);
            std::optional<VX_DECIMAL> rounded = column.as.isRounded ? rescaled(value, column.as.scale) : std::nullopt;
            // Fewer places alone are no loss: "8.500" with a scale of 2 is stored as 8.50 and
            // nothing is recorded, but 8.925 is.
            const bool isLess = isCut(value, utf8) || (rounded && compareDecimals(*rounded, value) != 0);
            if (isLess) rows.unrounded.push_back({number, row, heldNumber(value, utf8)});
            // Without rounding, or if the value cannot be rescaled, it keeps its own number of
            // places.
            if (!rounded) return to.set(row, value);
            if (isLess) {
                // If the database has computed the value as a double, round the number that is meant: 8.925 and not
                // 8.924999999999999.
                const double computed = toDouble(value);
                if (decimalText(value) == numberText(computed))
                    if (const auto meant = makeDecimal(computed, column.as.scale)) rounded = meant;
            }
            return to.set(row, *rounded);
        }
        case DatabaseType::date:
        case DatabaseType::time:
        case DatabaseType::datetime: {
            VX_DATETIME value;
            if (!readDateTime(utf8, column.as.type, value)) break;
            // A time column gives a datetime without a date, so the value is recorded although it
            // is stored unchanged.
            const bool isLess = column.described == DatabaseType::time && column.as.type == DatabaseType::datetime;
            if (isLess && column.as.isRounded) rows.unrounded.push_back({number, row, value});
            return to.set(row, value);
        }
        default:
            return putText(rows, number, utf8);
    }
    refuse(column, utf8);
}
