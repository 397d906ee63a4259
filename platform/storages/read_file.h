// A file whose parts are read when somebody needs them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

class ReadFile {
public:
    static std::shared_ptr<const ReadFile> open(const std::string& path);  // null when there is none
    ~ReadFile();
    ReadFile(const ReadFile&) = delete;
    ReadFile& operator=(const ReadFile&) = delete;

    std::uint64_t size() const { return size_; }
    // Throws BytesMissing, also when another program has written to the file since it was opened: parts of two files
    // would be taken for one.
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
