// What the two formats of storages have in common.
#pragma once

#include "platform/storages/storage.h"

#include <functional>

// Takes the next bytes of the file; false when they could not be written.
using WriteBytes = std::function<bool(std::span<const std::byte>)>;

struct StorageFormatRow {
    bool (*isIt)(std::span<const std::byte> bytes);
    std::shared_ptr<Storage> (*read)(std::span<const std::byte> bytes);
    bool (*write)(const Storage& root, const std::string& path, const WriteBytes& write);  // no path: in memory
};
extern const StorageFormatRow compoundFile, portableFile;

// Names longer than this, with one of these characters, or none at all are not possible.
constexpr std::size_t longestCompoundName = 31;

// Little-endian numbers at any place
template <class Number>
Number numberAt(std::span<const std::byte> bytes, std::size_t place) {
    Number number = 0;
    for (std::size_t i = sizeof number; i > 0; --i)
        number = static_cast<Number>(static_cast<std::uint64_t>(number) << 8 |
                                     std::to_integer<std::uint64_t>(bytes[place + i - 1]));
    return number;
}
template <class Number>
void putNumber(std::span<std::byte> bytes, std::size_t place, Number number) {
    for (std::size_t i = 0; i < sizeof number; ++i)
        bytes[place + i] = static_cast<std::byte>(static_cast<std::uint64_t>(number) >> (8 * i));
}
