#include "engine/data/changes/data_blob.h"

#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <bit>

namespace {

constexpr std::uint32_t noText = 0xFFFFFFFF;
constexpr int wordsOfDecimal = 7;  // the last one is always 0

}  // namespace

void BlobWriter::putBytes(std::uint64_t value, int count) {
    for (int shift = 8 * (count - 1); shift >= 0; shift -= 8) bytes.push_back(static_cast<std::byte>(value >> shift));
}

void BlobWriter::put(double value) { putBytes(std::bit_cast<std::uint64_t>(value), 8); }

void BlobWriter::put(const Text& text) {
    if (!text.given()) return put(noText);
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

std::uint64_t BlobReader::take(std::size_t count) {
    if (rest_.size() < count) throw BlobDamaged();
    std::uint64_t value = 0;
    for (const std::byte byte : rest_.first(count)) value = value << 8 | std::to_integer<std::uint64_t>(byte);
    rest_ = rest_.subspan(count);
    return value;
}

std::span<const std::byte> BlobReader::content(std::uint64_t count) {
    if (rest_.size() < count) throw BlobDamaged();
    const auto found = rest_.first(static_cast<std::size_t>(count));
    rest_ = rest_.subspan(found.size());
    return found;
}

double BlobReader::number() { return std::bit_cast<double>(take(8)); }

Text BlobReader::text() {
    const std::uint32_t count = longNumber();
    if (count == noText) return {};
    if (count == 0 || rest_.size() / 2 < count) throw BlobDamaged();
    const Text text = Text::written(count - 1, [&](char16_t* to) {
        std::size_t size = 0;
        for (std::uint32_t i = 0; i + 1 < count; ++i) {
            to[i] = shortNumber();
            if (size == i && to[i] != 0) ++size;  // a zero ends it
        }
        return size;
    });
    if (shortNumber() != 0) throw BlobDamaged();
    return text;
}

VX_DATETIME BlobReader::datetime() {
    VX_DATETIME value = {};
    value.microsecond = longNumber();
    value.year = static_cast<std::int16_t>(shortNumber());
    for (std::uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second}) *part = byte();
    if (!isValid(value)) throw BlobDamaged();
    return value;
}

VX_DECIMAL BlobReader::decimal() {
    VX_DECIMAL value = {};
    for (int i = 0; i < wordsOfDecimal; ++i) value.word[i] = shortNumber();
    const auto real = rescaled(value, scaleOf(value));
    if (!real) throw BlobDamaged();
    return *real;
}
