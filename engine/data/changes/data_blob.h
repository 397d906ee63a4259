// Writes and reads values as bytes, to send them to other machines. The most significant byte comes first.
//
// A text is written as its length, its code units and a zero. The length is the number of code units, including the
// zero. The length 0xFFFFFFFF means a text that is not given(). Reading past the end throws BytesMissing, and so does a
// text without its zero, a date or time that is not valid, or a decimal with too many digits.
#pragma once

#include "orvex/values.h"
#include "platform/memory/bytes.h"
#include "platform/text/text.h"

#include <cstddef>
#include <cstdint>
#include <span>

class BlobWriter : public ByteWriter {
public:
    BlobWriter() : ByteWriter(ByteOrder::big) {}

    using ByteWriter::put;
    void put(const Text& text);
    void put(const VX_DATETIME& value);
    void put(const VX_DECIMAL& value);
};

class BlobReader : public ByteReader {
public:
    explicit BlobReader(std::span<const std::byte> bytes) : ByteReader(bytes, ByteOrder::big) {}

    std::uint8_t byte() { return take<std::uint8_t>(); }
    std::uint16_t shortNumber() { return take<std::uint16_t>(); }
    std::uint32_t longNumber() { return take<std::uint32_t>(); }
    double number() { return take<double>(); }
    Text text();
    VX_DATETIME datetime();
    VX_DECIMAL decimal();
};
