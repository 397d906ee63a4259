// A file that stays open, so that parts of it can be read when they are needed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

class ReadFile {
public:
    // Opens a file for reading. Returns null if it can't be opened, or is not a regular file.
    static std::shared_ptr<const ReadFile> open(const std::string& path);
    ~ReadFile();
    ReadFile(const ReadFile&) = delete;
    ReadFile& operator=(const ReadFile&) = delete;

    std::uint64_t size() const { return size_; }
    // Reads the bytes from this position on. Throws BytesMissing if that fails, or if another program has changed the
    // file since it was opened: the bytes could then be from two versions of the file.
    void read(std::uint64_t from, std::span<std::byte> to) const;

private:
    explicit ReadFile(int file) : file_(file) {}

    const int file_;
    std::uint64_t size_ = 0;
    std::int64_t changedAt_ = 0;
};

struct BytesInFile {
    std::shared_ptr<const ReadFile> file;
    std::uint64_t from = 0;
    std::size_t size = 0;
};
