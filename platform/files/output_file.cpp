#include "platform/files/output_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <limits>
#include <mutex>
#include <optional>
#include <ranges>
#include <set>
#include <string_view>
#include <utility>

namespace {

constexpr int maxTries = 10000;

thread_local std::error_code lastFailure;

bool noteFailure() {
    lastFailure = std::error_code(errno, std::generic_category());
    return false;
}

constexpr mode_t usual = 0666, forItsOwner = 0600;

std::FILE* openNew(const std::string& path, mode_t rights = usual) {
    const int number = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights);
    return number < 0 ? nullptr : fdopen(number, "wb");
}

// In replace(), the names of unfinished files begin with this, followed by the number of the process.
constexpr std::string_view unfinished = ".orvex-";

// Removes unfinished files of replace() whose processes were killed. This is done once for each folder. Other machines
// can share the folder, and we don't know their processes, so only files that are older than an hour are removed.
void removeLeftovers(const std::filesystem::path& folder) {
    static std::mutex lock;
    static std::set<std::filesystem::path> seen;
    {
        const std::lock_guard guard(lock);
        if (!seen.insert(folder).second) return;
    }
    std::error_code error;
    const auto longAgo = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
    for (std::filesystem::directory_iterator each(folder.empty() ? "." : folder, error), end; !error && each != end;
         each.increment(error)) {
        const std::string name = each->path().filename().string();
        if (!name.starts_with(unfinished)) continue;
        const int process = std::atoi(name.c_str() + unfinished.size());
        std::error_code failed;
        const bool isLeft = process > 0 && kill(process, 0) != 0 && errno == ESRCH;
        if (isLeft && each->last_write_time(failed) < longAgo && !failed) std::filesystem::remove(each->path(), failed);
    }
}

// Returns the path of the file that the system would write to under this name. For a symbolic link, this is the file to
// which the link leads, so that the link stays. Returns std::nullopt if an existing file must not be written, or if a
// link can't be followed. The system refuses to follow some links in folders to which everybody can write.
std::optional<std::string> fileBehind(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::exists(std::filesystem::symlink_status(path, error))) return path;
    int number = open(path.c_str(), O_WRONLY | O_CLOEXEC);
    const bool leadsNowhere = number < 0 && errno == ENOENT;
    if (leadsNowhere) number = open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
    if (number < 0) return noteFailure(), std::nullopt;
    const std::filesystem::path behind =
        std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(number), error);
    close(number);
    if (error) return std::nullopt;
    // The link leads to a file that did not exist. The file was created above only to find its path, so remove it
    // again.
    if (leadsNowhere) std::filesystem::remove(behind, error);
    return behind.string();
}

// Gives the new file the permissions of the old one. If the old file belongs to another user, its owner can usually not
// be kept. If the group can't be kept either, only the user of this process gets access, because nobody must get more
// rights than before.
bool takeRights(std::FILE* file, const struct stat& old) {
    constexpr mode_t all = 07777, ofPeople = 0777, ofOwner = 0700;
    const int number = fileno(file);
    struct stat now = {};
    const bool isSame = fstat(number, &now) == 0 && now.st_uid == old.st_uid && now.st_gid == old.st_gid;
    const mode_t kept = isSame || fchown(number, old.st_uid, old.st_gid) == 0                     ? all
                        : now.st_gid == old.st_gid || fchown(number, now.st_uid, old.st_gid) == 0 ? ofPeople
                                                                                                  : ofOwner;
    return fchmod(number, old.st_mode & kept) == 0;
}

// Writes a folder to the disk. Otherwise a file that was renamed in it could be missing after a power failure.
void flushFolder(const std::string& path) {
    const std::string folder = std::filesystem::path(path).parent_path().string();
    const int number = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (number < 0) return;
    fsync(number);
    close(number);
}

}  // namespace

std::error_code takeOutputFailure() { return std::exchange(lastFailure, {}); }

std::unique_ptr<OutputFile> OutputFile::replace(const std::string& given, Kept kept) {
    std::error_code error;
    // A pipe or a device is written to, not replaced.
    if (std::filesystem::exists(given, error) && !std::filesystem::is_regular_file(given, error)) {
        std::FILE* file = std::fopen(given.c_str(), "wb");
        if (!file) noteFailure();
        return file ? std::unique_ptr<OutputFile>(new OutputFile(file, {}, {})) : nullptr;
    }
    const std::optional<std::string> behind = fileBehind(given);
    if (!behind) return nullptr;
    const std::string& path = *behind;
    struct stat old = {};
    const bool isThere = stat(path.c_str(), &old) == 0;
    if (!isThere && errno != ENOENT) return noteFailure(), nullptr;
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    removeLeftovers(folder);
    for (int i = 1; i < maxTries; ++i) {
        // Write beside the old file, under a short name: the name of the file itself may already be as long as
        // possible.
        const std::string written =
            (folder / (std::string(unfinished) + std::to_string(getpid()) + "-" + std::to_string(i))).string();
        if (std::FILE* file = openNew(written, isThere ? forItsOwner : usual)) {
            std::unique_ptr<OutputFile> made(new OutputFile(file, written, path));
            made->kept_ = kept;
            return !isThere || takeRights(file, old) ? std::move(made) : nullptr;
        }
        if (errno != EEXIST) return noteFailure(), nullptr;
    }
    return nullptr;
}

std::unique_ptr<OutputFile> OutputFile::create(const std::string& name, const std::string& ending) {
    const auto numbered = [&](int number) { return name + (number == 1 ? "" : ' ' + std::to_string(number)) + ending; };
    // After years of printing, many thousands of numbered names can be taken. So from number 100 on, a binary search
    // finds a free number.
    constexpr int maxInTurn = 100;
    for (int number = 1;; ++number) {
        if (number == maxInTurn)
            number =
                *std::ranges::partition_point(std::views::iota(number, std::numeric_limits<int>::max()), [&](int each) {
                    std::error_code error;
                    return std::filesystem::exists(std::filesystem::symlink_status(numbered(each), error));
                });
        const std::string path = numbered(number);
        if (std::FILE* file = openNew(path)) return std::unique_ptr<OutputFile>(new OutputFile(file, path, path));
        // If this name is taken, perhaps by another program at the last moment, try the next number.
        if (errno != EEXIST) return noteFailure(), nullptr;
    }
}

OutputFile::~OutputFile() {
    if (!file_) return;
    std::fclose(file_);
    if (!written_.empty()) std::remove(written_.c_str());
}

bool OutputFile::write(std::span<const std::byte> bytes) {
    return bytes.empty() || std::fwrite(bytes.data(), 1, bytes.size(), file_) == bytes.size() || noteFailure();
}

bool OutputFile::finish() {
    const bool isReplaced = written_ != wanted_, waits = isReplaced && kept_ == Kept::onDisk;
    bool isWritten = std::ferror(file_) == 0 && (std::fflush(file_) == 0 || noteFailure());
    // Replace the old file only when the new one is on the disk, unless the caller does not need that.
    if (isWritten && waits) isWritten = fsync(fileno(file_)) == 0 || noteFailure();
    isWritten &= std::fclose(std::exchange(file_, nullptr)) == 0 || noteFailure();
    if (isWritten && isReplaced) isWritten = std::rename(written_.c_str(), wanted_.c_str()) == 0 || noteFailure();
    if (isWritten) {
        if (waits) flushFolder(wanted_);
        return true;
    }
    if (!written_.empty()) std::remove(written_.c_str());
    return false;
}
