// A temporary file without a name. It can be read and written at any position, and is removed when it is closed or the
// process ends.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class TemporaryFile {
public:
    TemporaryFile();  // check isOpen() afterwards
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

    bool isOpen() const { return descriptor_ >= 0; }

    // These functions return false if not all bytes could be written or read.
    [[nodiscard]] bool write(std::uint64_t place, std::span<const std::byte> bytes);
    [[nodiscard]] bool read(std::uint64_t place, std::span<std::byte> bytes) const;

    // Frees the disk space of a part that is no longer needed, if the file system can do that.
    void release(std::uint64_t place, std::uint64_t size);

private:
    int descriptor_ = -1;
};
