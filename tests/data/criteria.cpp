// Conditions that users type in query mode, and how they are read
#include "engine/data/query/criterion.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Writes a parameter value as short text that can be compared. Text goes between single quotes and
// quotes inside it are not doubled, so O'Brien becomes 'O'Brien'.
std::string told(const DatabaseParameter& parameter) {
    if (const auto* number = std::get_if<double>(&parameter.value)) return toUtf8(plainText(*number));
    if (const auto* text = std::get_if<Text>(&parameter.value)) return "'" + toUtf8(*text) + "'";
    // The time is written only if the value has one. So "today" reads as 2026-06-15 in a date
    // column, but as 2026-06-15 00:00:00:000000 in a datetime column.
    if (const auto* moment = std::get_if<VX_DATETIME>(&parameter.value))
        return toUtf8(plainText(*moment, hasTime(*moment) ? DateTimeMode::datetime : DateTimeMode::date));
    // Values of any other kind share this one word, so their digits are not compared.
    // 12345678901234567.25 arrives here, as it has more digits than a double can hold.
    return "exact";
}

// Reads a typed condition for a column of the given type and flattens the result into one line:
// joint, operation, reference with a colon, then the values. "or LIKE 'A%'" gives "or like 'A%'".
std::string read(const char* text, ColumnType type) {
    const auto criterion = readCriterion(fromUtf8(text), type, true);
    if (!criterion) return "no condition";
    std::string told = criterion->joint == Criterion::Joint::byAnd  ? "and "
                       : criterion->joint == Criterion::Joint::byOr ? "or "
                                                                    : "";
    told += toUtf8(criterion->operation);
    if (criterion->reference.given()) told += " :" + toUtf8(criterion->reference);
    // The local string hides the function of the same name, so the call needs the leading colons.
    // Values are separated by blanks alone: "in (1, -2,3)" gives "in 1 -2 3".
    for (const DatabaseParameter& value : criterion->values) told += " " + ::told(value);
    return told;
}

}  // namespace

TEST(Criteria, areReadFromTypedTexts) {
    constexpr ColumnType text = ColumnType::text, number = ColumnType::number, date = ColumnType::date;
    const struct {
        const char* typed;
        ColumnType type;
        // What read() returns, not the typed text: "New York " loses its last blank, and a plain
        // value gets "=".
        const char* condition;
    } cases[] = {
        {"Oslo", text, "= 'Oslo'"},
        {"New York ", text, "= 'New York'"},
        {"12 Main St", text, "= '12 Main St'"},
        {"Ærø", text, "= 'Ærø'"},
        {"<> O'Brien", text, "<> 'O'Brien'"},
        {">='a b'", text, ">= 'a b'"},
        {"like A%", text, "like 'A%'"},
        {"or LIKE 'A%'", text, "or like 'A%'"},
        {"not like 'A b%'", text, "not like 'A b%'"},
        {"not here", text, "= 'not here'"},
        {"in (Oslo, 'New York')", text, "in 'Oslo' 'New York'"},
        {"in (Oslo", text, "no condition"},
        {"'Oslo' x", text, "no condition"},
        {"*", text, "no condition"},
        {"= :city", text, "= :city"},
        {":-)", text, "= ':-)'"},

        {"> 10", number, "> 10"},
        {"-1.5", number, "= -1.5"},
        {"and < 12345678901234567.25", number, "and < exact"},
        {"in (1, -2,3)", number, "in 1 -2 3"},
        {"in (1, x)", number, "no condition"},
        {"Oslo", number, "no condition"},
        {"like %Oslo%", number, "no condition"},
        {"not like 'Oslo'", number, "no condition"},
        {"like 19%", number, "like '19%'"},
        {"1 2", number, "no condition"},
        {"> 5) or (1 = 1", number, "no condition"},
        {">", number, "no condition"},

        {"> 2026-01-05", date, "> 2026-01-05"},
        {"like 2026%", date, "like '2026%'"},
        {"< today", date, "< 2026-06-15"},
        {"in (Today, '2026-01-05')", date, "in 2026-06-15 2026-01-05"},
        {"> today", ColumnType::datetime, "> 2026-06-15 00:00:00:000000"},
        {"soon", date, "no condition"},
        {"today", ColumnType::time, "no condition"},
        {">= 2026-02-01 and < 2026-03-01", date, "no condition"},
        {">= Feb 1 and < Mar 1", date, "no condition"},
        {"> soon and < later", date, "no condition"},
    };
    // A fixed moment keeps the rows with "today" independent of the day of the test run.
    const VX_DATETIME now = *parseDateTime(u"2026-06-15 10:20:30", DateTimeMode::datetime);
    setClock(&now);
    for (const auto& [typed, type, condition] : cases) EXPECT_EQ(read(typed, type), condition) << typed;
    // The clock was given the address of a local variable, which must not stay in use after the
    // test ends.
    setClock(nullptr);
}

// In a list of amounts, a comma between two digits is the decimal sign if the region writes 12,50 and not 12.50.
TEST(Criteria, canListAmountsWithDecimalCommas) {
    constexpr ColumnType amount = ColumnType::decimal, whole = ColumnType::wholeNumber;
    const struct {
        const char* region;
        const char* typed;
        ColumnType type;
        // In "in (12,50, 1.234,50;7 ,-8)" the commas beside a blank or a minus separate amounts,
        // as does the semicolon, which gives four values. For whole numbers, the comma in "1,2"
        // separates too.
        const char* condition;
    } cases[] = {
        {"de_DE.UTF-8", "in (12,50)", amount, "in 12.5"},
        {"de_DE.UTF-8", "in (12,50, 1.234,50;7 ,-8)", amount, "in 12.5 1234.5 7 -8"},
        {"de_DE.UTF-8", "in (1,2,3)", amount, "no condition"},
        {"de_DE.UTF-8", "in (1,", amount, "no condition"},
        {"de_DE.UTF-8", "in ()", amount, "no condition"},
        {"de_DE.UTF-8", "in (1,2, 3)", whole, "in 1 2 3"},
        {"de_DE.UTF-8", "in (1.000, 12)", whole, "in 1000 12"},
        {"en_US.UTF-8", "in (12.50,7)", amount, "in 12.5 7"},
    };
    for (const auto& [region, typed, type, condition] : cases) {
        // read() gets no region, so each row sets it for the whole process before it reads the
        // text.
        setenv("LC_ALL", region, 1);
        useSettings(u"");
        EXPECT_EQ(read(typed, type), condition) << region << ": " << typed;
    }
    // Tests that run later in this process must not inherit the region of the last row.
    setenv("LC_ALL", "C.UTF-8", 1);
    useSettings(u"");
}
