// Fuzz test: any text is accepted or refused as a display format. If it is accepted, numbers, dates and texts can be
// shown with it.
//
// The first byte chooses the kind of the format and the region.
#include "platform/values/display_format.h"

#include "platform/settings/settings.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include "tests/fuzz/known_texts.h"
#include "tests/platform/values/format_cases.h"

namespace {

// Makes the regional settings with this index (0 to 2) current. The last index is remembered
// between inputs, so useSettings runs only when the region changes. No other code in this test may
// change the settings, or the remembered index would be wrong.
void chooseRegion(int region) {
    static constexpr const char16_t* settings[] = {
        u"",
        u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.MM.yyyy\nsCurrency=kr.\niCurrency=3\nsTime=h",
        u"[intl]\nsShortDate=\"d\nsLongDate=[general\nsCurrency=\"0;#\niNegCurr=5",
    };
    // No region has the index -1, so the first call applies its settings even for region 0.
    static int current = -1;
    if (region != current) useSettings(settings[region]);
    current = region;
}

void checkNumbers(const DisplayFormat& format, std::size_t length) {
    std::u16string text;
    for (const double value : {0.0, 1.005, -1234567.891, 9.99e22, 5e-324, -DBL_MAX, double(INFINITY), double(NAN)}) {
        format.formatNumber(value, text);
        // The limit grows with the format: one of 10 characters may give at most 10 * 500 + 1000 =
        // 6000 characters. An empty format still has 1000.
        require(text.size() <= length * 500 + 1000);
        if (const auto decimal = makeDecimal(value, keepScale)) format.formatDecimal(*decimal, text);
    }
}

// The format is taken by value because vxMakeEditDateFormat changes it, while the caller goes on
// to use the original.
void checkDates(DisplayFormat format) {
    const VX_DATETIME date = *makeDate(2007, 1, 31), time = *makeTime(21, 5, 9, 120000);
    std::u16string text, edited, editedAgain;
    for (const VX_DATETIME& value :
         {date, time, joinDateTime(date, time), VX_DATETIME{.year = -32000, .month = 200, .day = 99, .hour = 99}})
        format.formatDateTime(value, text);
    vxMakeEditDateFormat(format);
    format.formatDateTime(date, edited);
    // The conversion must be finished after one call: a second one reports no change, and the date
    // looks the same as before it.
    require(!vxMakeEditDateFormat(format));
    format.formatDateTime(date, editedAgain);
    require(edited == editedAgain);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    // Region and kind are independent parts of the byte. For 37, 37 / 5 % 3 gives region 1, and 37
    // % 5 + 1 gives kind 3.
    chooseRegion(data[0] / 5 % 3);
    const auto kind = static_cast<FormatKind>(data[0] % 5 + 1);
    const Text format = fromUtf8({reinterpret_cast<const char*>(data) + 1, size - 1});
    for (const auto& prepared : {DisplayFormat::prepare(format, kind), DisplayFormat::prepareMask(format, kind)}) {
        if (!prepared) continue;
        checkNumbers(*prepared, format.size());
        checkDates(*prepared);
        std::u16string text;
        for (const char16_t* value : {u"", u"Plum", u"5551234567"}) prepared->formatText(value, text);
        prepared->formatNull(text);
    }
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    return mutateWithKnownTexts(data, size, maxSize, seed, [](std::size_t random) {
        // The remainder chooses the table and the quotient the entry. So 7 takes entry 2 of the
        // date formats, wrapped round if the table is shorter.
        const std::size_t at = random / 3;
        return std::u16string_view(random % 3 == 0   ? numberFormatCases[at % std::size(numberFormatCases)].format
                                   : random % 3 == 1 ? dateFormatCases[at % std::size(dateFormatCases)].format
                                                     : textFormatCases[at % std::size(textFormatCases)].format);
    });
}
