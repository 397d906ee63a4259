// Locks a file, so that only one program at a time changes it.
#pragma once

#include <optional>
#include <string>
#include <utility>

class FileLock {
public:
    // Locks a file. Returns std::nullopt if the file is locked already, or if it can't be opened. If the file is
    // replaced while it is locked, the lock stays on the old file. The next program then locks the new one.
    static std::optional<FileLock> take(const std::string& path);

    FileLock(FileLock&& other) noexcept : file_(std::exchange(other.file_, -1)) {}
    FileLock& operator=(FileLock&&) = delete;
    ~FileLock();

private:
    explicit FileLock(int file) : file_(file) {}
    int file_;
};
