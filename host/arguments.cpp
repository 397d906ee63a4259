/*
 * Turns the words given with -a into the argument values of a report. argumentsIn() reads the
 * names and types that the report asks for, and ArgumentValues pairs them with the words by
 * position. Its keep() converts each word by the type of its argument and stores the result in the
 * object, while values_, lists_ and given_ hold only addresses. So given_ is usable only as long
 * as the object lives, and stored values must not move. A word that doesn't fit its type ends in a
 * Problem with a message for the user.
 */
#include "arguments.h"

#include "platform/text/list_elements.h"
#include "report.h"
#include "text.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <sstream>

namespace {

// These numbers go unchanged into VX_ARG_VALUE, where 2 means a number, so the order must stay.
enum Kind : std::uint8_t { text = 1, number, datetime, date, time };

// kindOf() takes the first row that fits, so datetime must stand before date, which is also its
// beginning.
constexpr struct {
    std::string_view type;
    Kind kind;
    const char* shown;  // how messages describe such a value
} kinds[] = {
    {"string", text, "a text"},
    {"number", number, "a number"},
    {"decimal", number, "a number"},
    {"datetime", datetime, "a date and time like 2025-06-01 14:30"},
    {"date", date, "a date like 2025-06-01"},
    {"time", time, "a time like 14:30"},
};
const auto& kindOf(const ReportArgument& argument) {
    // Only the beginning is compared, so that decimal(2) counts as decimal.
    const auto row =
        std::ranges::find_if(kinds, [&](const auto& each) { return argument.type.starts_with(each.type); });
    // An unknown type is treated as a text.
    return row == std::end(kinds) ? kinds[0] : *row;
}

// The whole word must be a number: 12x and an empty word give nothing.
std::optional<double> numberIn(const std::string& word) {
    double value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    return error == std::errc() && end == word.data() + word.size() ? std::optional(value) : std::nullopt;
}

// Whether a whole number keeps all its digits as a double, which is what the report gets. A key of 17 digits, for
// example, could become another key.
bool keepsDigits(const std::string& word) {
    std::int64_t whole = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), whole);
    if (error == std::errc::result_out_of_range) return false;
    // 4.35 stops at the point and passes unchecked. 9007199254740993 becomes 9007199254740992 as a
    // double, so it is refused.
    return end != word.data() + word.size() || static_cast<std::int64_t>(static_cast<double>(whole)) == whole;
}

std::optional<VX_DATETIME> momentIn(const std::string& word, Kind kind) {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, read = 0;
    // A date keeps the mark for no time, and a time keeps the mark for no date.
    VX_DATETIME moment = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};
    const char* rest = word.c_str();
    if (kind != time) {
        const bool isRead = std::sscanf(rest, "%4d-%2d-%2d%n", &year, &month, &day, &read) == 3;
        // sscanf() would accept 2025-02-30, but ok() knows the length of each month.
        const std::chrono::year_month_day given{std::chrono::year(year),
                                                std::chrono::month(static_cast<unsigned>(month)),
                                                std::chrono::day(static_cast<unsigned>(day))};
        if (!isRead || !given.ok()) return {};
        // Years count from 1900 and months from 0: 2025-06-01 is stored as 125, 5, 1.
        moment.year = static_cast<std::int16_t>(year - 1900);
        moment.month = static_cast<std::uint8_t>(month - 1);
        moment.day = static_cast<std::uint8_t>(day);
        // A date without a time means midnight. The time must be written out, because SQLite compares these values as
        // texts: "2025-06-01" would be less than "2025-06-01 00:00:00".
        if (kind == datetime) moment.hour = 0;
        rest += read;
    }
    if (kind != date && *rest) {
        read = 0;
        // The first %n counts the characters up to the minutes, and the second replaces it if
        // there are seconds. So 14:30 gives 5 and 14:30:15 gives 8. %2d skips the space after a
        // date.
        const int parts = std::sscanf(rest, "%2d:%2d%n:%2d%n", &hour, &minute, &read, &second, &read);
        if (parts < 2 || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59) return {};
        moment.hour = static_cast<std::uint8_t>(hour);
        moment.minute = static_cast<std::uint8_t>(minute);
        moment.second = static_cast<std::uint8_t>(second);
        rest += read;
    }
    // Anything left over makes the word invalid, such as a time after a plain date. An empty word
    // gets this far only as a time.
    return *rest || word.empty() ? std::nullopt : std::optional(moment);
}

std::string listed(const std::vector<ReportArgument>& arguments) {
    std::string result;
    for (const ReportArgument& argument : arguments)
        result += (result.empty() ? "" : ", ") + argument.name + " (" + kindOf(argument).shown +
                  (argument.isList() ? ", or several with commas" : "") + ")";
    return result;
}

}  // namespace

std::vector<ReportArgument> argumentsIn(const std::string& answer) {
    std::istringstream lines(answer);
    std::vector<ReportArgument> arguments;
    // A line holds a name, a tab and a type. Lines without a tab are skipped.
    for (std::string line; std::getline(lines, line);)
        if (const std::size_t tab = line.find('\t'); tab != std::string::npos)
            arguments.push_back({line.substr(0, tab), line.substr(tab + 1)});
    return arguments;
}

ArgumentValues::ArgumentValues(const std::vector<ReportArgument>& wanted, const std::vector<std::string>& words) {
    if (words.size() != wanted.size())
        throw Problem(wanted.empty()
                          ? "The report doesn't ask for any values, so leave out -a."
                          : "The report needs values for " + listed(wanted) + ". Give each of them with -a.");
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        const std::uint8_t type = kindOf(wanted[i]).kind;
        if (!wanted[i].isList()) {
            // -1 marks a single value and not a list.
            values_.push_back({type, -1, keep(wanted[i], words[i])});
            continue;
        }
        std::vector<const void*>& list = lists_.emplace_back();
        for (const std::string_view element : listElements(std::string_view(words[i]), ListSeparator::commas))
            list.push_back(keep(wanted[i], std::string(element)));
        // The address is taken after the loop, because a growing list can move its elements.
        values_.push_back({type, static_cast<std::int16_t>(list.size()), list.data()});
    }
    // This comes last for the same reason: values_ must not grow any more.
    given_ = {static_cast<std::uint16_t>(values_.size()), values_.data()};
}

// Returns the address of the converted value, which this object owns.
const void* ArgumentValues::keep(const ReportArgument& argument, const std::string& word) {
    const auto& [type, kind, shown] = kindOf(argument);
    if (kind == text) return texts_.emplace_back(utf16Of(word)).c_str();
    if (kind == number) {
        const auto value = numberIn(word);
        if (value && !keepsDigits(word))
            throw Problem("'" + word + "' has too many digits for " + argument.name +
                          ", which is a number. In the report, make it a string.");
        if (value) return &numbers_.emplace_back(*value);
    } else if (const auto moment = momentIn(word, kind)) {
        return &moments_.emplace_back(*moment);
    }
    // Reached by words that are no number and by invalid dates and times.
    throw Problem("The value for " + argument.name + " must be " + shown + ", not '" + word + "'.");
}
