/*
 * Turns the words of a command into values for a call. A word is tried as a number, then as the
 * name of an open report, then as null, a date or a time, and what is none of these becomes text.
 * A value holds only a pointer to its text, so the characters live in `texts`, a deque, whose
 * elements stay in place when more are added.
 */
#include "tests/runner/call_values.h"

#include "host/text.h"

#include <charconv>
#include <cstdio>

namespace {

bool readDateTime(const std::string& word, VX_DATETIME& value) {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, length = 0;
    value = {.year = ORVEX_NO_DATE, .hour = ORVEX_NO_TIME};
    // For 2003-01-31, `length` becomes 10, and the fields are year 103, month 0 and day 31. For
    // 10:20:30 it stays 0, so the time is read from the start of the word.
    if (std::sscanf(word.c_str(), "%4d-%2d-%2d%n", &year, &month, &day, &length) == 3) {
        value.year = static_cast<int16_t>(year - 1900);
        value.month = static_cast<uint8_t>(month - 1);
        value.day = static_cast<uint8_t>(day);
        if (word.size() == static_cast<std::size_t>(length)) return true;
    }
    if (std::sscanf(word.c_str() + length, "%*1[T]%2d:%2d:%2d", &hour, &minute, &second) != 3 &&
        std::sscanf(word.c_str() + length, "%2d:%2d:%2d", &hour, &minute, &second) != 3)
        return false;
    value.hour = static_cast<uint8_t>(hour);
    value.minute = static_cast<uint8_t>(minute);
    value.second = static_cast<uint8_t>(second);
    return true;
}

}  // namespace

void CallValues::addText(const std::string& text) {
    values.push_back({.kind = VX_CALL_TEXT, .text = texts.emplace_back(utf16Of(text)).c_str()});
}

void CallValues::add(const Session& session, const std::string& word) {
    VX_CALL_VALUE value{};
    double number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    // The number must fill the whole word: 2003-01-31 also begins with one, but has to go on to
    // the date.
    if (error == std::errc() && end == word.data() + word.size()) {
        value = {.kind = VX_CALL_NUMBER, .number = number};
    } else if (word.starts_with('@')) {
        const auto named = session.reports.find(word.substr(1));
        if (named == session.reports.end()) throw CaseFailure("no report '" + word.substr(1) + "' is open");
        value = {.kind = VX_CALL_HANDLE, .handle = named->second};
    } else if (word != "null" && !readDateTime(word, value.datetime)) {
        return addText(session.path(session.plain(word)));
    } else if (word != "null") {
        value.kind = VX_CALL_DATETIME;
    }
    values.push_back(value);
}
