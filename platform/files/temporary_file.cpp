#include "platform/files/temporary_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <string>

namespace {

int openIn(const std::string& folder) {
    if (const int opened = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC | O_EXCL, 0600); opened >= 0)
        return opened;

    std::string name = folder + "/orvex-XXXXXX";  // for file systems that have no files without a name
    const int opened = ::mkostemp(name.data(), O_CLOEXEC);
    if (opened >= 0) ::unlink(name.c_str());
    return opened;
}

// Opens a temporary file, in $TMPDIR if possible. Otherwise prefers /var/tmp to /tmp, because many machines keep /tmp
// in memory, and long files would fill it.
int openWithoutName() {
    const char* const folders[] = {std::getenv("TMPDIR"), "/var/tmp", "/tmp"};
    for (const char* const folder : folders)
        if (const int opened = folder && *folder ? openIn(folder) : -1; opened >= 0) return opened;
    return -1;
}

// Calls pread() or pwrite() until all bytes are transferred, because each call may transfer only a part of them.
template <class Call, class Byte>
bool transfer(Call call, int descriptor, std::span<Byte> bytes, std::uint64_t place) {
    while (!bytes.empty()) {
        const ssize_t done = call(descriptor, bytes.data(), bytes.size(), static_cast<off_t>(place));
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) return false;
        bytes = bytes.subspan(done);
        place += static_cast<std::uint64_t>(done);
    }
    return true;
}

}  // namespace

TemporaryFile::TemporaryFile() : descriptor_(openWithoutName()) {}

TemporaryFile::~TemporaryFile() {
    if (isOpen()) ::close(descriptor_);
}

bool TemporaryFile::write(std::uint64_t place, std::span<const std::byte> bytes) {
    return transfer(::pwrite, descriptor_, bytes, place);
}

bool TemporaryFile::read(std::uint64_t place, std::span<std::byte> bytes) const {
    return transfer(::pread, descriptor_, bytes, place);
}

void TemporaryFile::release(std::uint64_t place, std::uint64_t size) {
    ::fallocate(descriptor_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, static_cast<off_t>(place),
                static_cast<off_t>(size));
}
