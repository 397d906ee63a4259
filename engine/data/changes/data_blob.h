// Values as bytes, the most significant one first: how changes travel between machines.
//
// A text is preceded by the number of its units with the zero behind it; 0xFFFFFFFF is a text that is not there.
// Reading beyond the end, and a value that there cannot be, throw BlobDamaged.
#pragma once

#include "orvex/values.h"
#include "platform/text/text.h"

#include <cstddef>
#include <cstdint>
#include <exception>
#include <span>
#include <vector>

struct BlobDamaged : std::exception {
    const char* what() const noexcept override { return "the bytes are not what they should be"; }
};

class BlobWriter {
public:
    void put(std::uint8_t value) { putBytes(value, 1); }
    void put(std::uint16_t value) { putBytes(value, 2); }
    void put(std::uint32_t value) { putBytes(value, 4); }
    void put(double value);
    void put(const Text& text);
    void put(const VX_DATETIME& value);
    void put(const VX_DECIMAL& value);
    void put(std::span<const std::byte> content) { bytes.insert(bytes.end(), content.begin(), content.end()); }

    std::vector<std::byte> bytes;

private:
    void putBytes(std::uint64_t value, int count);
};

class BlobReader {
public:
    explicit BlobReader(std::span<const std::byte> bytes) : rest_(bytes) {}

    std::uint8_t byte() { return static_cast<std::uint8_t>(take(1)); }
    std::uint16_t shortNumber() { return static_cast<std::uint16_t>(take(2)); }
    std::uint32_t longNumber() { return static_cast<std::uint32_t>(take(4)); }
    double number();
    Text text();
    VX_DATETIME datetime();
    VX_DECIMAL decimal();
    std::span<const std::byte> content(std::uint64_t count);
    void skip(std::uint64_t count) { content(count); }

private:
    std::uint64_t take(std::size_t count);

    std::span<const std::byte> rest_;
};
