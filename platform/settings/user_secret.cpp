#include "platform/settings/user_secret.h"

#include "platform/settings/settings.h"
#include "platform/values/encryption.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

namespace {

// Reads the key. Returns std::nullopt if there is none, or if other users could read or write the file, because they
// would know the key.
std::optional<std::u16string> read(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0) return {};
    struct stat status = {};
    constexpr mode_t ofOthers = 077;
    const bool isOwn = fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_uid == geteuid() &&
                       (status.st_mode & ofOthers) == 0;
    std::u16string key = newKey();
    const auto size = static_cast<ssize_t>(key.size() * sizeof(char16_t));
    const bool isRead = isOwn && ::read(file, key.data(), size) == size;
    close(file);
    return isRead ? std::optional(key) : std::nullopt;
}

// Writes a new key under another name first, so that no program reads half of it. If several programs do this at the
// same time, all use the key of the first one.
void make(const std::string& path) {
    std::string written = path + "XXXXXX";
    const int file = mkostemp(written.data(), O_CLOEXEC);  // only its owner can read such a file
    if (file < 0) return;
    const std::u16string key = newKey();
    const auto size = static_cast<ssize_t>(key.size() * sizeof(char16_t));
    const bool isWritten = write(file, key.data(), size) == size && fsync(file) == 0;
    close(file);
    if (isWritten) std::ignore = link(written.c_str(), path.c_str());
    unlink(written.c_str());
}

}  // namespace

std::optional<std::u16string> userSecret() {
    const std::string folder = ownSettingsFolder();
    if (folder.empty()) return {};
    const std::string path = folder + "/web.key";
    if (auto key = read(path)) return key;
    std::error_code failed;
    std::filesystem::create_directories(folder, failed);
    make(path);
    return read(path);
}
