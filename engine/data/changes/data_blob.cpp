/*
 * Converts texts, dates and decimals to bytes and back, one field at a time. Each reader takes the
 * fields in the order in which its writer puts them, so both must change together. Readers check
 * values before returning them; writers don't.
 */
#include "engine/data/changes/data_blob.h"

#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

namespace {

constexpr std::uint32_t noText = 0xFFFFFFFF;
constexpr int wordsOfDecimal = 7;  // VX_DECIMAL has one more, which is always 0

}  // namespace

void BlobWriter::put(const Text& text) {
    if (!text.given()) return put(noText);
    // An empty text that is given has length 1, which keeps it distinct from noText. "ab" takes 10
    // bytes: length 3, two units, zero.
    put(static_cast<std::uint32_t>(text.size() + 1));
    for (const char16_t unit : text.view()) put(std::uint16_t{unit});
    put(std::uint16_t{0});
}

void BlobWriter::put(const VX_DATETIME& value) {
    put(value.microsecond);
    put(static_cast<std::uint16_t>(value.year));
    for (const std::uint8_t part : {value.month, value.day, value.hour, value.minute, value.second}) put(part);
}

void BlobWriter::put(const VX_DECIMAL& value) {
    for (int i = 0; i < wordsOfDecimal; ++i) put(value.word[i]);
}

Text BlobReader::text() {
    const std::uint32_t count = longNumber();
    if (count == noText) return {};
    // Must come before the text is created, so that a damaged length can't demand more units than
    // the bytes left can hold.
    mustHold(count > 0 && left() / 2 >= count);
    const Text text = Text::written(count - 1, [&](char16_t* to) {
        std::size_t size = 0;
        // Reads on after an inner zero, so that the final zero is next. The units a, 0, b give
        // size 1.
        for (std::uint32_t i = 0; i + 1 < count; ++i) {
            to[i] = shortNumber();
            if (size == i && to[i] != 0) ++size;  // a zero ends the text
        }
        return size;
    });
    mustHold(shortNumber() == 0);
    return text;
}

VX_DATETIME BlobReader::datetime() {
    VX_DATETIME value = {};
    value.microsecond = longNumber();
    value.year = static_cast<std::int16_t>(shortNumber());
    for (std::uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second}) *part = byte();
    mustHold(isValid(value));
    return value;
}

VX_DECIMAL BlobReader::decimal() {
    VX_DECIMAL value = {};
    for (int i = 0; i < wordsOfDecimal; ++i) value.word[i] = shortNumber();
    // The scale stays the same; the call serves to check the digits.
    const auto real = rescaled(value, scaleOf(value));
    mustHold(real.has_value());
    return *real;
}
