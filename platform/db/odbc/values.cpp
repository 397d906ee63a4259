#include "platform/db/odbc/values.h"

#include "platform/db/odbc/handle.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <algorithm>
#include <charconv>

bool hasFraction(std::string_view stored) { return stored.find('.') != stored.npos; }

SQLSMALLINT sqlTypeFor(DatabaseType type, std::size_t bytes, bool hasFraction) {
    constexpr std::size_t longestShortText = 8000;
    switch (type) {
        case DatabaseType::number:
        case DatabaseType::real:
        case DatabaseType::decimal:
            return SQL_DECIMAL;
        case DatabaseType::wholeNumber:
            return SQL_INTEGER;
        case DatabaseType::unsignedNumber:
            return SQL_BIGINT;
        case DatabaseType::date:
            return SQL_TYPE_DATE;
        case DatabaseType::time:
            // In ODBC, a time has no fractions of seconds. So send them in a text, which the database converts.
            return hasFraction ? SQL_VARCHAR : SQL_TYPE_TIME;
        case DatabaseType::datetime:
            return SQL_TYPE_TIMESTAMP;
        default:
            return bytes > longestShortText ? SQL_WLONGVARCHAR : SQL_WVARCHAR;
    }
}

SQLSMALLINT placesFor(SQLSMALLINT sqlType) {
    constexpr SQLSMALLINT ofDecimal = 18, ofSecond = 6;
    if (sqlType == SQL_DECIMAL) return ofDecimal;
    return sqlType == SQL_TYPE_TIME || sqlType == SQL_TYPE_TIMESTAMP ? ofSecond : 0;
}

namespace {

std::string plainText(const DatabaseValue& value, DatabaseType type) {
    if (const double* number = std::get_if<double>(&value))
        return type == DatabaseType::real ? numberText(static_cast<float>(*number)) : numberText(*number);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return shortDecimalText(*decimal);
    const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
    if (!moment) return {};
    const std::string text = dateTimeText(*moment, type);
    return type == DatabaseType::datetime && !hasTime(*moment) ? text + " 00:00:00" : text;
}

// Whether the text is empty, or a whole number that 64 bits can surely hold.
bool isWholeNumber(std::string_view stored) {
    constexpr std::size_t longest = 18;
    return stored.size() <= longest && stored.find_first_not_of("-0123456789") == stored.npos;
}

}  // namespace

std::string storedBytes(const DatabaseValue& value, DatabaseType type, TextForm form) {
    const Text* given = std::get_if<Text>(&value);
    if (!holdsText(type) || form == TextForm::utf8)
        return given ? toUtf8(SentText(*given).units()) : plainText(value, type);
    const std::u16string units = given ? SentText(*given).units() : sqlText(plainText(value, type));
    return {reinterpret_cast<const char*>(units.data()), units.size() * sizeof(char16_t)};
}

PlaceValues::PlaceValues(std::span<const std::vector<DatabaseParameter>> rows, std::size_t place, Rules rules) {
    const DatabaseType type = rows.front()[place].type;
    std::vector<std::string> texts;
    for (const auto& row : rows) {
        const DatabaseValue& value = row[place].value;
        std::string stored = storedBytes(value, type, rules.texts);
        lengths_.push_back(value.index() == 0 ? SQLLEN{SQL_NULL_DATA} : static_cast<SQLLEN>(stored.size()));
        stride_ = std::max(stride_, stored.size());
        texts.push_back(std::move(stored));
    }
    const bool haveFractions = std::ranges::any_of(texts, hasFraction);
    valueType_ = holdsText(type) && rules.texts == TextForm::utf16 ? SQL_C_WCHAR : SQL_C_CHAR;
    sqlType_ = sqlTypeFor(type, stride_, haveFractions);
    const auto isText = [&](const auto& row) { return std::holds_alternative<Text>(row[place].value); };
    if (!holdsText(type) && std::ranges::any_of(rows, isText))
        // Some values, such as the date 0000-00-00, are kept as texts, because no other type can hold them. See
        // RowBlock::unrounded. A condition that has to find their row gets them as texts, too.
        sqlType_ = SQL_VARCHAR;
    // In a select, send a double with a fraction as a double, not as a decimal. It then keeps its value when it is
    // compared with a column of whole numbers. In other statements, send the digits, and let the database convert or
    // refuse them. A double would be rounded when it is stored in a column of whole numbers.
    if (type == DatabaseType::number && rules.isReading && haveFractions) sqlType_ = SQL_DOUBLE;
    if (rules.bindsNumbers && canFetchAs(DatabaseType::number, type) && std::ranges::all_of(texts, isWholeNumber))
        becomeNumbers<std::int64_t>(texts);
    else if (rules.bindsNumbers && sqlType_ == SQL_DOUBLE)
        becomeNumbers<double>(texts);
    data_.resize(stride_ * rows.size() + 1);  // the additional byte gives empty texts an address, too
    for (std::size_t i = 0; i < texts.size(); ++i) std::copy(texts[i].begin(), texts[i].end(), &data_[i * stride_]);
}

template <class Number>
void PlaceValues::becomeNumbers(std::vector<std::string>& texts) {
    for (std::string& text : texts) {
        Number number = 0;
        std::from_chars(text.data(), text.data() + text.size(), number);
        text.assign(reinterpret_cast<const char*>(&number), sizeof number);
    }
    stride_ = sizeof(Number);
    valueType_ = std::is_same_v<Number, double> ? SQL_C_DOUBLE : SQL_C_SBIGINT;
    sqlType_ = std::is_same_v<Number, double> ? SQL_DOUBLE : SQL_BIGINT;
}

SQLRETURN PlaceValues::bind(SQLHSTMT statement, SQLUSMALLINT place) {
    const std::size_t characters = std::max<std::size_t>(valueType_ == SQL_C_WCHAR ? stride_ / 2 : stride_, 1);
    return SQLBindParameter(statement, place, SQL_PARAM_INPUT, valueType_, sqlType_, characters, placesFor(sqlType_),
                            data_.data(), static_cast<SQLLEN>(stride_), lengths_.data());
}
