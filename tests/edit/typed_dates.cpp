// Two fields show dates in the same way, one with a mask and one with a format. Both must read a typed text as the same
// date, or refuse it. It must never become another date than the one that was meant.
//
// For a long run: ORVEX_STEPS=1000 ORVEX_SEED=7 test_edit --gtest_filter=TypedDates*
#include "platform/windows/controls.h"
#include "tests/edit/form.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

namespace {

struct Day {
    int year, month, day;

    std::string plain() const { return written("y-m-d"); }
    // Writes the date in this form. d and m are the day and the month with two digits, j and n the same without a
    // leading zero, y is the year, and z its last two digits.
    std::string written(std::string_view form) const {
        std::string text;
        const auto add = [&](int number, std::size_t digits) {
            const std::string all = std::to_string(number);
            text += std::string(digits > all.size() ? digits - all.size() : 0, '0') + all;
        };
        for (const char c : form) {
            if (c == 'd' || c == 'j')
                add(day, c == 'd' ? 2 : 1);
            else if (c == 'm' || c == 'n')
                add(month, c == 'm' ? 2 : 1);
            else if (c == 'y')
                add(year, 4);
            else if (c == 'z')
                add(year % 100, 2);
            else
                text += c;
        }
        return text;
    }
};

// How a field shows dates. The format is used as a mask, too.
struct Look {
    const char *format, *order;
    char mark;
};
constexpr Look looks[] = {{"dd.mm.yyyy", "dmy", '.'}, {"dd.mm.yy", "dmy", '.'},   {"mm/dd/yyyy", "mdy", '/'},
                          {"mm/dd/yy", "mdy", '/'},   {"dd/mm/yyyy", "dmy", '/'}, {"yyyy-mm-dd", "ymd", '-'},
                          {"yy/mm/dd", "ymd", '/'}};
constexpr struct {
    const char *name, *order;
    char mark;
} regions[] = {
    {"en_US", "mdy", '/'}, {"de_DE", "dmy", '.'}, {"en_GB", "dmy", '/'}, {"sv_SE", "ymd", '-'}, {"ja_JP", "ymd", '/'}};

std::string joined(std::string_view order, char mark) {
    std::string form(1, order[0]);
    for (const char part : order.substr(1)) (mark ? form += mark : form) += part;
    return form;
}
std::string withShortYear(std::string form) {
    std::ranges::replace(form, 'y', 'z');
    return form;
}
std::string withoutZeros(std::string form) {
    std::ranges::replace(form, 'd', 'j');
    std::ranges::replace(form, 'm', 'n');
    return form;
}

// Returns the ways in which users write this date: as the field shows it, as usual in the region, with the year first,
// and without separators.
std::vector<std::string> formsOf(const Look& look, std::string_view orderHere, char markHere, const Day& day) {
    const std::string field = joined(look.order, look.mark), here = joined(orderHere, markHere);
    std::vector<std::string> forms = {field, withoutZeros(field), "y-m-d", "ymd", joined(look.order, 0)};
    const bool isInReach = day.year >= 1950 && day.year < 2050;  // two digits are enough for the year
    if (isInReach)
        for (const std::string& each : {field, withoutZeros(field), joined(look.order, 0)})
            forms.push_back(withShortYear(each));
    // Write the date in the order of the region only if its day cannot be a month. Otherwise the field would read it in
    // its own order.
    if (day.day > 12) forms.push_back(here);
    return forms;
}

std::string entered(const char* type, const std::string& look, const std::string& before, const std::string& text,
                    const char* start = "Ctrl+A") {
    const OpenForm form({type, look}, before);
    press({start});
    orvexType(fromUtf8(text).c_str());
    return form.entered();
}

void goTo(int place) {
    press({"Home"});
    for (int before = -1; editCaret(focusWindow()) < place && editCaret(focusWindow()) != before;) {
        before = editCaret(focusWindow());
        press({"Right"});
    }
}

// The user replaces one number of a date. First, the user selects or deletes the old number, or forgets to do so and
// types the new digits after it.
enum class Correction { marked, deleted, typedBehind };
std::string corrected(const char* type, const std::string& look, const std::string& before, int number, Correction how,
                      const std::string& digits) {
    const OpenForm form({type, look}, before);
    const std::string shown = form.seen();
    std::size_t start = 0, end = 0;
    for (int i = 0; i <= number; ++i) {
        start = shown.find_first_of("0123456789", end);
        end = std::min(shown.find_first_not_of("0123456789", start), shown.size());
    }
    goTo(static_cast<int>(how == Correction::typedBehind ? end : start));
    for (std::size_t i = start; i < end && how != Correction::typedBehind; ++i)
        press({how == Correction::marked ? "Shift+Right" : "Delete"});
    orvexType(fromUtf8(digits).c_str());
    return form.entered();
}

}  // namespace

TEST(TypedDates, meanTheSameInFieldsWithAMaskAndWithAFormat) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const unsigned rounds = givenNumber("ORVEX_STEPS", 3);
    int taken = 0, all = 0;
    withoutDisplay([&] {
        for (const auto& [region, orderHere, markHere] : regions) {
            const DesktopIn here(region);
            for (const Look& look : looks)
                for (const bool hasTime : {false, true})
                    for (unsigned round = 0; round < rounds; ++round) {
                        const Day day = {1900 + below(200), 1 + below(12), 1 + below(28)};
                        const std::string before = hasTime ? "null" : below(2) ? "null" : "2019-05-29";
                        const char* const type = hasTime ? "datetime" : "date";
                        const std::string format = std::string(look.format) + (hasTime ? " hh:mm" : "");
                        for (const std::string& form : formsOf(look, orderHere, markHere, day))
                            for (const char* const time : {"", " 09:30", " 9:30", "0930"}) {
                                const bool isDigits = form.find_first_of("./-") == form.npos;
                                if (*time && (!hasTime || (*time == '0' && !isDigits))) continue;
                                const std::string text = day.written(form) + time;
                                const std::string masked =
                                    entered(type, "editmask.mask=\"" + format + "\"", before, text);
                                const std::string formatted =
                                    entered(type, "edit.format=\"" + format + "\"", before, text);
                                const std::string meant = day.plain() + (!hasTime ? ""
                                                                         : *time  ? " 09:30:00"
                                                                                  : " 00:00:00");
                                ++all;
                                taken += masked == meant;
                                EXPECT_EQ(masked, formatted) << region << ", " << format << ": " << text;
                                EXPECT_TRUE(masked == meant || masked == refused)
                                    << region << ", " << format << ": " << text << " became " << masked;
                            }
                    }
        }
        EXPECT_GT(taken, all * 3 / 4);
    });
}

// A text is accepted if it is written as the field shows it. With one digit too many it is refused. Without one of its
// separators it is refused, too, unless its meaning is clear.
TEST(TypedDates, areRefusedWithADigitTooMany) {
    const struct {
        const char *style, *start;
        bool hasValue;  // the field holds a value, which is overwritten
    } ways[] = {{"editmask.mask", "Ctrl+A", false}, {"editmask.mask", "Home", true}, {"edit.format", "Ctrl+A", false}};
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const auto below = [&](std::size_t count) { return static_cast<int>(random() % count); };
    const auto expectAll = [&](const Look& look, const std::string& time, const std::string& region) {
        const bool isShort = std::string_view(look.format).find("yyyy") == std::string_view::npos;
        const Day day = {1950 + below(100), 1 + below(12), 1 + below(28)};
        const std::string form = joined(look.order, look.mark), clock = below(2) ? " 09:30:15" : " 21:05:40";
        const std::string text = day.written(isShort ? withShortYear(form) : form) + clock.substr(0, time.size());
        const std::string meant = day.plain() + (clock.substr(0, time.size()) + ":00").substr(0, time.empty() ? 0 : 9);

        // One digit too many is added below. If the date begins with the year, the digit is not added to the year,
        // because fields with a format accept years of five digits.
        const std::size_t front = text.find(look.mark) == 4 ? 5 : 0;
        const std::size_t digit = text.find_last_of("0123456789", front + below(text.size() - front));
        std::string tooMany = text, withoutMark = text;
        tooMany.insert(digit, 1, text[digit]);
        withoutMark.erase(below(2) ? text.find(look.mark) : text.rfind(look.mark), 1);
        for (const auto& [style, start, hasValue] : ways) {
            const std::string field = std::string(style) + "=\"" + look.format + time + "\"";
            const std::string before = hasValue ? "2033-05-29" + std::string(time.empty() ? "" : " 14:45:00") : "null";
            const auto enter = [&](const std::string& typed) {
                return entered(time.empty() ? "date" : "datetime", field, before, typed, start);
            };
            const std::string where = region + ", " + field + " over " + before + ": ";
            EXPECT_EQ(enter(text), meant) << where << text;
            EXPECT_EQ(enter(tooMany), refused) << where << tooMany;
            const std::string read = enter(withoutMark);
            EXPECT_TRUE(read == meant || read == refused) << where << withoutMark << " became " << read;
        }
    };
    withoutDisplay([&] {
        for (const auto& [region, orderHere, markHere] : regions) {
            const DesktopIn here(region);
            for (const Look& look : looks)
                for (const char* const time : {"", " hh:mm", " hh:mm:ss"})
                    for (unsigned round = 0; round < givenNumber("ORVEX_STEPS", 3); ++round)
                        expectAll(look, time, region);
        }
    });
}

// The user corrects the day, the month or the year of a date. Fields with a mask and fields with a format must then
// have the same value.
TEST(TypedDates, areCorrectedAlikeInMasksAndFormats) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    const unsigned rounds = givenNumber("ORVEX_STEPS", 3);
    int taken = 0, all = 0;
    withoutDisplay([&] {
        for (const auto& [region, orderHere, markHere] : regions) {
            const DesktopIn here(region);
            for (const Look& look : looks)
                for (unsigned round = 0; round < rounds * 3; ++round) {
                    const int number = round % 3;
                    const char part = look.order[number];
                    const Day before = {1900 + below(200), 1 + below(12), 1 + below(28)};
                    Day meant = before;
                    if (part == 'd') meant.day = 1 + below(28);
                    if (part == 'm') meant.month = 1 + below(12);
                    if (part == 'y') meant.year = std::clamp(before.year - 40 + below(80), 1900, 2099);
                    const bool isShort = std::string_view(look.format).find("yyyy") == std::string_view::npos;
                    const std::string digits = meant.written(part != 'y' ? std::string(1, part) : isShort ? "z" : "y");
                    for (const Correction how : {Correction::marked, Correction::deleted, Correction::typedBehind})
                        for (const bool hasTime : {false, true}) {
                            if (how == Correction::typedBehind && (part != 'y' || number == 0 || hasTime)) continue;
                            // The field shows the hours and minutes of the time, but not its seconds.
                            const char* const time = hasTime ? " 10:20:30" : "";
                            const auto inField = [&](const char* style) {
                                const std::string format = std::string(look.format) + (hasTime ? " hh:mm" : "");
                                return corrected(hasTime ? "datetime" : "date",
                                                 std::string(style) + "=\"" + format + "\"", before.plain() + time,
                                                 number, how, digits);
                            };
                            const std::string masked = inField("editmask.mask"), formatted = inField("edit.format");
                            ++all;
                            taken += masked == meant.plain() + time;
                            const std::string what = std::string(region) + ", " + look.format + ": " + digits + " in " +
                                                     before.plain() + time + " in way " +
                                                     std::to_string(static_cast<int>(how));
                            EXPECT_EQ(masked, formatted) << what;
                            EXPECT_TRUE(masked == meant.plain() + time || masked == refused)
                                << what << " became " << masked;
                        }
                }
        }
        EXPECT_GT(taken, all * 3 / 4);
    });
}
