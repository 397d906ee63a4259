// A file that one program at a time may change.
#pragma once

#include <optional>
#include <string>
#include <utility>

class FileLock {
public:
    // Nothing when somebody else changes the file now, or when there is none. Whoever replaces the file while it is
    // held leaves the lock on the old one; a next program looks at the new one.
    static std::optional<FileLock> take(const std::string& path);

    FileLock(FileLock&& other) noexcept : file_(std::exchange(other.file_, -1)) {}
    FileLock& operator=(FileLock&&) = delete;
    ~FileLock();

private:
    explicit FileLock(int file) : file_(file) {}
    int file_;
};
