// The two file formats of storages (see storage.h), and what their code shares.
#pragma once

#include "platform/storages/storage.h"

#include <functional>

// Receives the next bytes of the file. Returns false if they could not be written.
using WriteBytes = std::function<bool(std::span<const std::byte>)>;

// A format can be recognised by this many bytes at the beginning of a file.
constexpr std::size_t knownBy = 512;
// Only streams of this size or more are left in the file until they are needed.
constexpr std::size_t isWorthWaiting = 64 * 1024;

struct StorageFormatRow {
    bool (*isIt)(std::span<const std::byte> bytes);
    // These functions throw BytesMissing if the storage is damaged. open() leaves large streams in the file until they
    // are needed, unless they are in several pieces.
    std::shared_ptr<Storage> (*read)(std::span<const std::byte> bytes);
    std::shared_ptr<Storage> (*open)(const std::shared_ptr<const ReadFile>& file);
    // `path` is empty for a storage in memory.
    bool (*write)(const Storage& root, const std::string& path, const WriteBytes& write);
};
extern const StorageFormatRow compoundFile, portableFile;

constexpr std::size_t longestCompoundName = 31;
