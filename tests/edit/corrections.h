// Functions for tests in which the user corrects one character of a value, in windows, rich text reports and web pages.
// Afterwards, the stored value must be the one that the field shows, unless a message says that it is refused.
#pragma once

#include "platform/settings/regional.h"
#include "platform/text/unicode.h"

#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

inline constexpr const char* correctedIn[] = {"en_US", "en_GB", "de_DE", "fr_FR", "de_CH",
                                              "sv_SE", "pl_PL", "tr_TR", "hu_HU", "ja_JP"};

inline constexpr struct {
    const char* type;
    const char* look;
    const char* value;
} corrections[] = {
    {"date", "", "1947-05-08"},
    {"date", "editmask.mask=\"mm/dd/yyyy\"", "1947-05-08"},
    {"date", "editmask.mask=\"dd.mm.yy\"", "1947-05-08"},
    {"date", "edit.format=\"dd/mm/yyyy\"", "1947-05-08"},
    {"date", "edit.format=\"m/d/yy\"", "1947-05-08"},
    {"date", "edit.format=\"yyyy/mm/dd\"", "1947-05-08"},
    {"date", "editmask.mask=\"yyyy-mm-dd\"", "1947-05-08"},
    {"number", "", "12345.67"},
    {"number", "editmask.mask=\"#,##0.00\"", "12345.67"},
    {"number", "edit.format=\"#,##0.00\"", "12345.67"},
    {"decimal(2)", "edit.format=\"#,##0.00;(#,##0.00)\"", "-12345.67"},
    {"decimal(2)", "ddlb.allowedit=yes format=\"$#,##0.00\"", "12345.67"},
    {"ulong", "editmask.mask=\"#,##0\"", "12345"},
    {"ulong", "edit.format=\"#,##0\"", "12345"},
    {"long", "editmask.mask=\"###,##0\"", "1005"},
    {"long", "edit.format=\"#,##0\"", "1005"},
};

// Reads a number as people do: digits, a decimal sign, and a minus sign or brackets for negative numbers.
inline double numberSeen(const std::string& seen) {
    std::string digits;
    const Text text = fromUtf8(seen);
    for (const char16_t c : text.view()) {
        if (isDigit(c)) digits += static_cast<char>(c);
        if (c == regionalSettings().decimal) digits += '.';
    }
    const bool isNegative = seen.starts_with('-') || (seen.starts_with('(') && seen.ends_with(')'));
    return std::atof(digits.c_str()) * (isNegative ? -1 : 1);
}

// Returns the year, the month and the day of a date. The order says how the date is written.
inline std::vector<int> dateSeen(const std::string& seen, DateOrder order) {
    std::vector<int> numbers;
    for (std::size_t i = 0; i < seen.size(); ++i) {
        if (!isDigit(seen[i])) continue;
        if (i == 0 || !isDigit(seen[i - 1])) numbers.push_back(0);
        numbers.back() = numbers.back() * 10 + seen[i] - '0';
    }
    numbers.resize(3);
    if (order == DateOrder::monthDayYear) return {numbers[2], numbers[0], numbers[1]};
    if (order == DateOrder::dayMonthYear) return {numbers[2], numbers[1], numbers[0]};
    return numbers;
}

inline bool isWhatStandsThere(const std::string& stored, const std::string& seen, const std::string& look) {
    if (stored.size() != std::string_view("yyyy-mm-dd").size() || stored[4] != '-') {
        constexpr double rounded = 0.0051;  // the column or its mask has two decimals
        return std::abs(std::atof(stored.c_str()) - numberSeen(seen)) < rounded;
    }
    const DateOrder order = look.find("\"m") != look.npos   ? DateOrder::monthDayYear
                            : look.find("\"d") != look.npos ? DateOrder::dayMonthYear
                            : look.find("\"y") != look.npos ? DateOrder::yearMonthDay
                                                            : regionalSettings().dateOrder;
    std::vector<int> date = dateSeen(seen, order);
    const std::vector<int> is = dateSeen(stored, DateOrder::yearMonthDay);
    // If the field shows two digits of the year, they mean a year near the original one, 1947.
    if (date[0] < 100 && std::abs(is[0] - 1947) <= 50) date[0] += is[0] / 100 * 100;
    return date == is;
}
