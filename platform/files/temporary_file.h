// A file without a name: read and written at any place, gone when it is closed or the process ends.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class TemporaryFile {
public:
    TemporaryFile();  // isOpen() tells whether one could be made
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }

    // False when not everything could be written or read.
    [[nodiscard]] bool write(std::uint64_t place, std::span<const std::byte> bytes);
    [[nodiscard]] bool read(std::uint64_t place, std::span<std::byte> bytes) const;

    // What lies there is needed no more. Where the file system can, its room on the disk is free then.
    void release(std::uint64_t place, std::uint64_t size);

private:
    int descriptor_ = -1;
};
