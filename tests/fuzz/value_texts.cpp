// Fuzz test: what is read from any text as a date, time or number is valid. If it is written and read again, it stays
// the same.
#include "platform/settings/settings.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

#include "tests/fuzz/known_texts.h"
#include "tests/platform/values/parsing_cases.h"

namespace {

// Parses a text in several ways and demands that the results agree with each other. Dates go
// through a strict and a lenient parser in three modes, where the strict result must be matched by
// the lenient one; numbers go through the neutral and the regional form. What was read is written
// as plain text and must give the same value again. The first byte of the input selects the
// regional settings, which are shared by the whole process, and the rest is the text.
void checkDates(std::u16string_view text) {
    for (const DateTimeMode mode : {DateTimeMode::datetime, DateTimeMode::date, DateTimeMode::time}) {
        const auto strict = parseDateTime(text, mode), lenient = parseDateTimeLeniently(text, mode);
        if (strict) require(lenient && compareDateTimes(*strict, *lenient) == 0);
        if (!lenient) continue;
        require(isValid(*lenient));
        // The mode decides which parts a value has: datetime has both, date has no time, and time
        // has no date.
        require(hasDate(*lenient) == (mode != DateTimeMode::time) && hasTime(*lenient) == (mode != DateTimeMode::date));
        const auto again = parseDateTime(plainText(*lenient, mode), mode);
        require(again && compareDateTimes(*lenient, *again) == 0);
    }
}

void checkNumbers(std::u16string_view text, NumberForm form) {
    const auto number = parseNumber(text, form);
    // These three results are not compared, so the calls just have to return for any text.
    leadingNumber(text, form);
    parseLong(text, form);
    parseULong(text, form);
    if (number) require(parseNumber(plainText(*number), NumberForm::neutral) == number);
    // A regional number must also be readable after its conversion to the neutral form. With the
    // neutral form there is nothing to convert, so the condition holds anyway.
    if (number) require(parseNumber(neutralNumber(text), NumberForm::neutral) || form == NumberForm::neutral);
    const auto decimal = parseDecimal(text, keepScale, form);
    if (!decimal) return;
    require(compareDecimals(*decimal, *parseDecimal(plainText(*decimal), keepScale, NumberForm::neutral)) == 0);
    // A default VX_DECIMAL serves as zero here, so that the sign is checked in two independent
    // ways.
    require(rescaled(*decimal, 0) && (toDouble(*decimal) < 0) == (compareDecimals(*decimal, VX_DECIMAL()) < 0));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static constexpr const char16_t* regions[] = {u"", u"[intl]\nsDecimal=,\nsThousand=.\niDate=1\nsTime=.",
                                                  u"[intl]\nsShortDate=yyyy-mm-dd"};
    static int current = -1;
    if (size == 0) return 0;
    // Settings are changed when the region differs from that of the previous input. The initial -1
    // matches no remainder, so the first input sets them in any case.
    if (data[0] % 3 != current) useSettings(regions[current = data[0] % 3]);
    const Text text = fromUtf8({reinterpret_cast<const char*>(data) + 1, size - 1});
    checkDates(text);
    checkNumbers(text, NumberForm::neutral);
    checkNumbers(text, NumberForm::regional);
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    // The remainder chooses the table and the quotient the entry: 7 leaves 1 and takes the date
    // text with index 2. About two of three texts are dates.
    return mutateWithKnownTexts(data, size, maxSize, seed, [](std::size_t random) {
        return std::u16string_view(random % 3 != 0 ? dateTextCases[random / 3 % std::size(dateTextCases)].text
                                                   : numberTextCases[random / 3 % std::size(numberTextCases)].text);
    });
}
