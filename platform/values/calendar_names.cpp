/*
 * Reads month names, weekday names and the first day of the week from ICU, once per locale, and
 * keeps them until the process ends. Later calls for the same locale find the stored entry by
 * comparing the locale strings.
 */
#include "platform/values/calendar_names.h"

#include <unicode/calendar.h>
#include <unicode/dtfmtsym.h>

#include <deque>
#include <memory>
#include <mutex>

namespace {

CalendarNames namesIn(const std::string& locale) {
    using icu::DateFormatSymbols;
    CalendarNames names{.locale = locale};
    UErrorCode error = U_ZERO_ERROR;
    const DateFormatSymbols symbols(icu::Locale(locale.c_str()), error);
    // The result has empty names then, but it is stored under its locale like any other.
    if (U_FAILURE(error)) return names;

    const auto text = [](const icu::UnicodeString& found) { return std::u16string(found.getBuffer(), found.length()); };
    for (int length = 0; length < 2; ++length) {
        const auto width = length == 0 ? DateFormatSymbols::WIDE : DateFormatSymbols::ABBREVIATED;
        std::int32_t count = 0;
        const icu::UnicodeString* found = symbols.getMonths(count, DateFormatSymbols::FORMAT, width);
        // Some calendars have more than twelve months, but there is room for twelve.
        for (int i = 0; i < 12 && i < count; ++i) names.months[length][i] = text(found[i]);
        found = symbols.getWeekdays(count, DateFormatSymbols::FORMAT, width);  // the element at index 0 is empty
        for (int i = 0; i < 7 && i + 1 < count; ++i) names.weekdays[length][i] = text(found[i + 1]);
    }
    const std::unique_ptr<icu::Calendar> calendar(icu::Calendar::createInstance(icu::Locale(locale.c_str()), error));
    // UCAL_SUNDAY is 1, so Monday, 2 in ICU, becomes 1.
    if (U_SUCCESS(error)) names.firstWeekday = calendar->getFirstDayOfWeek(error) - UCAL_SUNDAY;
    return names;
}

}  // namespace

const CalendarNames& calendarNames(const std::string& locale) {
    static std::mutex lock;
    // A deque does not move its elements when it grows at the end, so references returned earlier
    // stay valid.
    static std::deque<CalendarNames> known;
    // Held while the names are read, too, so two threads cannot add the same locale twice.
    const std::lock_guard guard(lock);
    for (const CalendarNames& names : known)
        if (names.locale == locale) return names;
    return known.emplace_back(namesIn(locale));
}
