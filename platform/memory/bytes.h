// Writes and reads records of bytes, in which numbers have a fixed byte order. ByteReader reads nothing beyond the end:
// if a record is too short, it throws BytesMissing.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <exception>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

enum class ByteOrder : std::uint8_t { little, big };
static_assert(std::endian::native == std::endian::little);

struct BytesMissing : std::exception {
    const char* what() const noexcept override { return "stored bytes are damaged"; }
};

inline void mustHold(bool holds) {
    if (!holds) throw BytesMissing();
}

template <class Type>
concept StoredNumber = std::is_arithmetic_v<Type> || std::is_enum_v<Type>;
template <class Type>
concept PlainRecord = std::is_trivially_copyable_v<Type>;

// Converts a number from the byte order of this machine to another one, or back.
template <StoredNumber Number>
Number inOrder(ByteOrder order, Number number) {
    if (order == ByteOrder::little) return number;
    auto raw = std::bit_cast<std::array<std::byte, sizeof number>>(number);
    std::ranges::reverse(raw);
    return std::bit_cast<Number>(raw);
}

// These functions read and write numbers, or structs of numbers, at any position. They don't check whether there are
// enough bytes.
template <PlainRecord Plain>
Plain plainAt(std::span<const std::byte> bytes, std::size_t place) {
    Plain value;
    std::memcpy(&value, bytes.data() + place, sizeof value);
    return value;
}
template <PlainRecord Plain>
void putPlain(std::span<std::byte> bytes, std::size_t place, const Plain& value) {
    std::memcpy(bytes.data() + place, &value, sizeof value);
}

// Returns the UTF-16 text in these bytes, up to the first zero or to the end.
inline std::u16string storedText(std::span<const std::byte> bytes) {
    std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
    std::ranges::copy(bytes.first(text.size() * sizeof(char16_t)), std::as_writable_bytes(std::span(text)).begin());
    text.resize(std::min(text.find(u'\0'), text.size()));
    return text;
}

class ByteWriter {
public:
    explicit ByteWriter(ByteOrder order = ByteOrder::little) : order_(order) {}

    // Several numbers are written faster in one call.
    template <StoredNumber... Numbers>
    void put(Numbers... numbers) {
        std::byte raw[(sizeof numbers + ...)];
        std::size_t end = 0;
        ((putPlain(raw, end, inOrder(order_, numbers)), end += sizeof numbers), ...);
        bytes.insert(bytes.end(), raw, raw + sizeof raw);
    }
    void put(std::span<const std::byte> more) { bytes.insert(bytes.end(), more.data(), more.data() + more.size()); }
    // These two functions write the text without a terminating zero.
    void put(std::string_view text) { put(std::as_bytes(std::span(text))); }
    void put(std::u16string_view text) {
        if (order_ == ByteOrder::little) return put(std::as_bytes(std::span(text)));
        for (const char16_t unit : text) put(unit);
    }
    void fillTo(std::size_t size) { bytes.resize(size); }  // fills up with zeros

    std::vector<std::byte> bytes;

private:
    const ByteOrder order_;
};

class ByteReader {
public:
    explicit ByteReader(std::span<const std::byte> bytes, ByteOrder order = ByteOrder::little)
        : order(order), rest_(bytes) {}

    template <StoredNumber Number>
    Number take() {
        return inOrder(order, plainAt<Number>(take(sizeof(Number)), 0));
    }
    std::span<const std::byte> take(std::size_t size) {
        mustHold(size <= rest_.size());
        const auto taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }
    std::size_t left() const { return rest_.size(); }

    ByteOrder order;

private:
    std::span<const std::byte> rest_;
};
