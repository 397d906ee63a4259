// Masks read texts as users mean them, whether they are typed, pasted or written into a rich text report. If a mask
// cannot hold the value that was meant, a message refuses the text. Surplus decimals are an exception: they are
// dropped.
#include "platform/windows/queue.h"
#include "tests/edit/form.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// The index of an entry here is also the index into meant in each test row, so adding, removing or
// moving a region means changing the rows too. The separators decide how a text reads: "1.500" is
// 1500 in the second region, where the dot groups thousands, and 1.5 in the others.
constexpr const char16_t* regions[] = {
    u"[intl]\nsDecimal=.\nsThousand=,\nsShortDate=m/d/yy",
    u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.mm.yy",
    u"[intl]\nsDecimal=,\nsThousand=\u202F\nsShortDate=dd/mm/yyyy",
    u"[intl]\nsDecimal=.\nsThousand=\u2019\nsShortDate=dd.mm.yyyy",
};

// The failure message prints the way as a number, so 0 is typed, 1 is pasted and 2 is inLetter.
enum class Way { typed, pasted, inLetter };

// Opens a new form for each call, enters the text in the given way and returns what the form then
// reports. Typed and inLetter send the same input and differ only in the flag given to the form.
std::string entered(const char* type, const char* mask, const std::string& text, Way way) {
    const OpenForm form({type, "editmask.mask=\"" + std::string(mask) + "\""}, "null", way == Way::inLetter);
    // The clipboard has to hold the text before Ctrl+V is pressed.
    if (way == Way::pasted)
        setClipboardText(fromUtf8(text)), orvexPressKey("Ctrl+V");
    else
        orvexType(fromUtf8(text).c_str());
    return form.entered();
}

}  // namespace

TEST(Masks, storeTheIntendedValueOrRefuseTheText) {
    // A date mask gives an order of parts, but the region's order counts as well. With the year
    // mask, "240229" is accepted only in the first region: month first, 24 cannot be a month,
    // which leaves 2024-02-29. In the day-first regions it could also be 24 February 2029, so it
    // is refused.
    constexpr const char *amount = "#,##0.00", *phone = "(###) ###-####", *date = "mm/dd/yy", *year = "yyyy-mm-dd";
    // The masks decide where a run of digits splits. With a two-digit year, "20.05.200830" gives
    // year 20 and time 08:30. With a four-digit year, "20.05.260830" could give year 2608 with 30
    // left over, or year 26 and 08:30, and is refused.
    constexpr const char *in2026 = "2026-05-20 08:30:00", *in2020 = "2020-05-20 08:30:00";
    const struct {
        const char *type, *mask, *text;
        // Give all four entries in every row: a missing one would be a null pointer, which must
        // not be compared with a string. A refusal takes the place of a value, so one comparison
        // covers both outcomes. For "1,2345" the comma is a decimal sign in the second and third
        // regions, where the surplus digits are dropped to give 1.23, and the other two refuse it.
        const char* meant[4];  // the intended value in each region
    } cases[] = {
        {"number", amount, "12.50", {"12.5", "12.5", "12.5", "12.5"}},
        {"number", amount, "12,50", {refused, "12.5", "12.5", refused}},
        {"number", amount, "1,234.50", {"1234.5", refused, refused, refused}},
        {"number", amount, "1.234,50", {refused, "1234.5", refused, refused}},
        {"number", amount, "1 234 567.50", {"1234567.5", "1234567.5", "1234567.5", "1234567.5"}},
        {"number", amount, "1'234.50", {"1234.5", "1234.5", "1234.5", "1234.5"}},
        {"number", amount, "1.500", {"1.5", "1500", "1.5", "1.5"}},
        {"number", "#,##0.0000", "1.0850", {"1.085", "1.085", "1.085", "1.085"}},
        {"number", "0.0000", "1.0850", {"1.085", "1.085", "1.085", "1.085"}},
        {"number", amount, "1,2345", {refused, "1.23", "1.23", refused}},
        {"number", amount, "(12.50)", {"-12.5", "-12.5", "-12.5", "-12.5"}},
        {"number", amount, "12.50-", {"-12.5", "-12.5", "-12.5", "-12.5"}},
        {"number", amount, "12.- CHF", {"12", "12", "12", "12"}},
        {"number", amount, "12.50 EUR", {"12.5", "12.5", "12.5", "12.5"}},
        {"number", amount, "12 pcs", {refused, refused, refused, refused}},
        {"number", amount, "5-18", {refused, refused, refused, refused}},
        {"number", "0.0%", "7.5%", {"0.075", "0.075", "0.075", "0.075"}},
        {"number", "##0", "1250", {refused, refused, refused, refused}},
        {"date", date, "5/18/1996", {"1996-05-18", "1996-05-18", "1996-05-18", "1996-05-18"}},
        {"date", date, "May 18, 1996", {"1996-05-18", "1996-05-18", "1996-05-18", "1996-05-18"}},
        {"date", date, "13/5/24", {"2024-05-13", "2024-05-13", "2024-05-13", "2024-05-13"}},
        {"date", date, "2/30/24", {refused, refused, refused, refused}},
        {"date", "dd.mm.yyyy", "04.05.2024", {"2024-05-04", "2024-05-04", "2024-05-04", "2024-05-04"}},
        {"date", year, "2024-2-29", {"2024-02-29", "2024-02-29", "2024-02-29", "2024-02-29"}},
        {"date", year, "20240229", {"2024-02-29", "2024-02-29", "2024-02-29", "2024-02-29"}},
        {"date", year, "240229", {"2024-02-29", refused, refused, refused}},
        {"date", year, "29.2.24", {"2024-02-29", "2024-02-29", "2024-02-29", "2024-02-29"}},
        {"date", year, "29.2.25", {refused, refused, refused, refused}},
        {"date", year, "07/04/25", {"2025-07-04", "2025-04-07", "2025-04-07", "2025-04-07"}},
        {"date", year, "07/04/2025", {"2025-07-04", "2025-04-07", "2025-04-07", "2025-04-07"}},
        {"date", year, "12.3.1980", {refused, "1980-03-12", "1980-03-12", "1980-03-12"}},
        {"date", year, "25-07-04", {refused, refused, refused, refused}},
        {"date", year, "31-04-25", {refused, refused, refused, refused}},
        {"date", year, "99-12-31", {"1999-12-31", "1999-12-31", "1999-12-31", "1999-12-31"}},
        {"date", year, "201129", {"2020-11-29", refused, refused, refused}},
        {"date", year, "022924", {"2024-02-29", refused, refused, refused}},
        {"date", year, "202-07-04", {refused, refused, refused, refused}},
        {"date", year, "07-24", {refused, refused, refused, refused}},
        {"time", "h:mm am/pm", "9:30 pm", {"21:30:00", "21:30:00", "21:30:00", "21:30:00"}},
        {"time", "hh:mm", "12:75", {refused, refused, refused, refused}},
        {"datetime", "[general]", "20260520 8.30", {in2026, in2026, in2026, in2026}},
        {"datetime", "[general]", "20260520 8 30", {in2026, in2026, in2026, in2026}},
        {"datetime", "dd.mm.yy hh:mm", "20.05.200830", {in2020, in2020, in2020, in2020}},
        {"datetime", "dd.mm.yyyy hh:mm", "20.05.260830", {refused, refused, refused, refused}},
        {"char(14)", phone, "212 555-1234", {"2125551234", "2125551234", "2125551234", "2125551234"}},
        {"char(14)", phone, "+49 170 5551234", {refused, refused, refused, refused}},
        {"char(20)", "####/####", "26/0815", {refused, refused, refused, refused}},
        {"char(14)",
         "#############",
         "4 006381 333931",
         {"4006381333931", "4006381333931", "4006381333931", "4006381333931"}},
    };
    withoutDisplay([&] {
        for (std::size_t region = 0; region < std::size(regions); ++region) {
            // The settings are switched before any form of this region is opened, and they stay
            // the same for all its rows.
            useSettings(regions[region]);
            // The expected value depends on the row and the region but not on the way, so typing,
            // pasting and the letter must all agree.
            for (const auto& [type, mask, text, meant] : cases)
                for (const Way way : {Way::typed, Way::pasted, Way::inLetter})
                    EXPECT_EQ(entered(type, mask, text, way), meant[region])
                        << text << " in " << mask << ", region " << region << ", way " << static_cast<int>(way);
        }
        useSettings(u"");
    });
}
