// Records of bytes with numbers in a known order, built piece by piece and taken apart again. Nothing is read beyond
// the end: a record that is too short throws BytesMissing.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <span>
#include <string_view>
#include <type_traits>
#include <vector>

enum class ByteOrder : std::uint8_t { little, big };

struct BytesMissing : std::exception {
    const char* what() const noexcept override { return "stored bytes are damaged"; }
};

class ByteWriter {
public:
    explicit ByteWriter(ByteOrder order = ByteOrder::little) : order_(order) {}

    template <class Number>
        requires std::is_arithmetic_v<Number>
    void put(Number number) {
        // The bytes are in native, little-endian order here. 0x1234 as a 16-bit number is written
        // as 34 12, or reversed as 12 34 for ByteOrder::big.
        auto raw = std::bit_cast<std::array<std::byte, sizeof number>>(number);
        if (order_ == ByteOrder::big) std::ranges::reverse(raw);
        for (const std::byte byte : raw) bytes.push_back(byte);  // quicker than insert() for so few
    }
    void put(std::span<const std::byte> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    void put(std::u16string_view text) {  // without an end
        if (order_ == ByteOrder::little) return put(std::as_bytes(std::span(text)));
        // Each unit goes through put() for numbers, which swaps its two bytes.
        for (const char16_t unit : text) put(static_cast<std::uint16_t>(unit));
    }
    // A size below the present one cuts off bytes.
    void fillTo(std::size_t size) { bytes.resize(size); }  // with zeros

    std::vector<std::byte> bytes;

private:
    // put() and take() reverse only for big, which is right only while memory itself is
    // little-endian.
    static_assert(std::endian::native == std::endian::little);
    const ByteOrder order_;
};

class ByteReader {
public:
    // Keeps a view, not a copy. The bytes must outlive the reader and the spans that take()
    // returns.
    explicit ByteReader(std::span<const std::byte> bytes, ByteOrder order = ByteOrder::little)
        : order(order), rest_(bytes) {}

    template <class Number>
        requires std::is_arithmetic_v<Number>
    Number take() {
        std::array<std::byte, sizeof(Number)> raw;
        std::ranges::copy(take(sizeof(Number)), raw.begin());
        if (order == ByteOrder::big) std::ranges::reverse(raw);
        return std::bit_cast<Number>(raw);
    }
    std::span<const std::byte> take(std::size_t size) {
        // Tested before rest_ moves, so a failed take() leaves the position as it was.
        if (size > rest_.size()) throw BytesMissing();
        const auto taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }
    std::size_t left() const { return rest_.size(); }

    // Can be changed between two calls, and then applies to the numbers read after that.
    ByteOrder order;

private:
    std::span<const std::byte> rest_;
};

inline void mustHold(bool holds) {
    if (!holds) throw BytesMissing();
}
