/*
 * Fills in what is missing in columns and derives the default formats, headings and sample numbers
 * for them. completeColumns() passes each column through complete(), which keeps most details that
 * are already set, and then decides which columns can be edited and which totals a crosstab shows.
 * describeSource() uses the same functions for formats and headings, so both ways of making
 * columns give the same defaults. widestNumber() depends on the digits and the format, so these
 * should be set before it is called.
 */
#include "engine/syntaxgen/columns.h"

#include "engine/compiler/write.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "engine/rows/rows.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"
#include "platform/values/display_format.h"

#include <algorithm>
#include <cmath>

bool GeneratedColumn::isNumeric() const {
    using enum ColumnType;
    constexpr ColumnType numeric[] = {number, decimal, real, wholeNumber, unsignedNumber};
    return std::ranges::find(numeric, stored.type) != std::end(numeric);
}

// 1000 columns are accepted and 1001 are not. The limit is repeated as text in the message, so
// both must be changed together.
void refuseTooMany(std::size_t columns) {
    constexpr std::size_t maxColumns = 1000;
    if (columns > maxColumns) throw CannotWrite(vxFormatMessage(MessageName::tooManyColumns, {u"1000"}));
}

Text formatFor(const GeneratedColumn& column) {
    const VX_COLUMN_DESC& stored = column.stored;
    const bool isUnlimited = stored.type == ColumnType::number || stored.type == ColumnType::real;
    // Small numbers need many decimal places. A column for numbers of any length is wide enough to show ten places of a
    // small number. A column for a known number of digits can be narrower, so it shows up to four places.
    if (isUnlimited && !column.isWhole) return column.digits > 0 ? u"0.####" : u"0.##########";
    // Whole numbers and types that are not numeric also end here, without a format. A decimal
    // column with two places gets "#,##0.00".
    if (stored.type != ColumnType::decimal || stored.decimalPlaces <= 0) return {};
    return Text(u"#,##0." + std::u16string(stored.decimalPlaces, u'0'));
}

std::u16string widestNumber(const GeneratedColumn& column, int furtherDigits) {
    // Digits before the decimal point. Numbers that are not whole also get space for decimal places.
    constexpr int usual = 12, ofWholeNumber = 10, ofDouble = 11;
    const ColumnType type = column.stored.type;
    // A known number of digits takes precedence over the defaults for the type.
    const int digits = column.digits > 0                                                       ? column.digits
                       : type == ColumnType::wholeNumber || type == ColumnType::unsignedNumber ? ofWholeNumber
                       : type == ColumnType::decimal || column.isWhole                         ? usual
                                                                                               : ofDouble;
    constexpr double places = 0.8888;
    // With 5 digits this is 99999, or 99999.8888 if the numbers need not be whole. The fraction
    // gives formats such as 0.#### four places to show.
    const double widest = std::pow(10, digits + furtherDigits) - 1 + (column.isWhole ? 0 : places);
    const auto format = DisplayFormat::prepare(column.format.given() ? column.format.view() : u"0", FormatKind::number);
    std::u16string text;
    // The number is negative so that the text has room for a sign. If the format cannot be
    // prepared, the result is empty.
    if (format) format->formatNumber(-widest, text);
    return text;
}

// Underscores at the beginning and the end disappear, and several in a row become one space:
// _order__id_ becomes "Order Id". Letters inside a word keep their case.
std::u16string headingOf(std::u16string_view name) {
    std::u16string heading;
    for (const char16_t character : name) {
        const bool beginsWord = heading.empty() || heading.back() == u' ';
        if (character != u'_')
            heading += beginsWord ? upperCase(character) : character;
        else if (!beginsWord)
            heading += u' ';
    }
    return std::u16string(withoutTrailing(heading));
}

namespace {

void complete(GeneratedColumn& column, int number) {
    constexpr int usualCharacters = 8;
    VX_COLUMN_DESC& stored = column.stored;
    // Must come before the check of the type, which then sees a text.
    if (stored.type == ColumnType::timestamp) stored.type = ColumnType::text;
    if (!column.isComputed() && columnTypeText(stored).empty())
        throw CannotWrite(vxFormatMessage(MessageName::typeNeedsStatement, {stored.name}));
    // The database name and the heading are taken from the name before it can be replaced below.
    // Otherwise they would show the generated name instead of the one that the caller gave.
    if (!stored.databaseName.given()) stored.databaseName = Text(stored.name.view());
    if (column.heading.empty()) column.heading = headingOf(stored.name);
    if (column.label.empty()) column.label = column.heading + u":";
    if (wordOrQuoted(stored.name) != stored.name.view())  // expressions could not use this name
        stored.name = vxGenTableName({.source = stored.name, .number = number});
    if (column.characters == 0) column.characters = stored.length > 0 ? stored.length : usualCharacters;
    // A length of 10 with 2 decimal places leaves 8 digits. If the length is not greater than the
    // places, the digits stay 0 and the defaults apply.
    if (column.isNumeric() && column.digits == 0 && stored.length > stored.decimalPlaces)
        column.digits = stored.length - stored.decimalPlaces;
    // Comes last because formatFor() looks at the type and the digits.
    if (!column.format.given()) column.format = formatFor(column);
}

bool isCallOfProcedure(const Text& source) {
    // Opening parentheses are skipped too, so that a select in parentheses is not taken for a
    // call. A source with nothing else in it is no call either.
    const std::size_t begin = source.view().find_first_not_of(u" \t\r\n(");
    if (begin == source.view().npos) return false;
    const std::u16string_view text = source.view().substr(begin);
    return !isSelectNotation(text) && findKeyword(text, u"select") != 0 && findKeyword(text, u"with") != 0;
}

}  // namespace

void completeColumns(GeneratedTable& table, const Presentation& wanted) {
    refuseTooMany(table.columns.size());
    const auto& totals = wanted.crosstab.computations;
    int number = 0;
    for (GeneratedColumn& column : table.columns) {
        complete(column, ++number);
        const bool hasTotals = wanted.style == Style::crosstab || wanted.style == Style::group;
        // Replaces whatever the caller has set. Rows of crosstabs and groups are summaries, so
        // their columns are never stops here.
        column.isStop = !column.isComputed() && !wanted.readOnly && !hasTotals;
        // Counts the columns after those for the rows of the crosstab, and the functions are
        // repeated in turn. With 2 row columns and the functions sum and avg, columns 3, 4 and 5
        // get sum, avg and sum. The row columns have negative values and get none.
        const int value = number - 1 - wanted.crosstab.rowCount;
        if (!column.total.given() && value >= 0 && !totals.empty())
            column.total = totals[static_cast<std::size_t>(value) % totals.size()];
    }
    table.isProcedure = isCallOfProcedure(table.source);
}
