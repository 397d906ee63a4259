// What the two formats of storages have in common.
#pragma once

#include "platform/storages/storage.h"

#include <functional>

// Takes the next bytes of the file; false when they could not be written.
using WriteBytes = std::function<bool(std::span<const std::byte>)>;

constexpr std::size_t knownBy = 512;               // bytes at the beginning tell the format
constexpr std::size_t isWorthWaiting = 64 * 1024;  // for a stream: it is large

struct StorageFormatRow {
    bool (*isIt)(std::span<const std::byte> bytes);
    // They throw BytesMissing for a damaged one. Of a file, large streams are left there until somebody asks for them.
    std::shared_ptr<Storage> (*read)(std::span<const std::byte> bytes);
    std::shared_ptr<Storage> (*open)(const std::shared_ptr<const ReadFile>& file);
    bool (*write)(const Storage& root, const std::string& path, const WriteBytes& write);  // no path: in memory
};
extern const StorageFormatRow compoundFile, portableFile;

// Names longer than this, with one of these characters, or none at all are not possible.
constexpr std::size_t longestCompoundName = 31;
