/*
 * Keeps a regular file open and reads parts of it by position. Opening records the size and the
 * modification time, and every read compares both again after the bytes are copied, so that a
 * change of either during the read is noticed too. The descriptor lives as long as the object.
 */
#include "platform/storages/read_file.h"

#include "platform/memory/bytes.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <optional>

namespace {

struct Status {
    std::uint64_t size;
    std::int64_t changedAt;
};
std::optional<Status> statusOf(int file) {
    struct stat status {};
    if (::fstat(file, &status) != 0 || !S_ISREG(status.st_mode)) return {};
    constexpr std::int64_t nanoseconds = 1'000'000'000;
    return Status{static_cast<std::uint64_t>(status.st_size),
                  status.st_mtim.tv_sec * nanoseconds + status.st_mtim.tv_nsec};
}

}  // namespace

std::shared_ptr<const ReadFile> ReadFile::open(const std::string& path) {
    // Without O_NONBLOCK, opening a pipe would wait for its writer.
    const int opened = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (opened < 0) return nullptr;
    // From here on the object owns the descriptor, so the early return below closes it as well.
    const std::shared_ptr<ReadFile> file(new ReadFile(opened));
    const std::optional<Status> status = statusOf(opened);
    if (!status) return nullptr;
    file->size_ = status->size;
    file->changedAt_ = status->changedAt;
    return file;
}

ReadFile::~ReadFile() { ::close(file_); }

void ReadFile::read(std::uint64_t from, std::span<std::byte> to) const {
    while (!to.empty()) {
        const ssize_t count = ::pread(file_, to.data(), to.size(), static_cast<off_t>(from));
        if (count < 0 && errno == EINTR) continue;
        // A count of 0 means that the file ends before `to` is full, which is treated like an
        // error.
        mustHold(count > 0);
        from += static_cast<std::uint64_t>(count);
        to = to.subspan(static_cast<std::size_t>(count));
    }
    const std::optional<Status> now = statusOf(file_);
    mustHold(now && now->size == size_ && now->changedAt == changedAt_);
}
