#include "platform/files/private_file.h"

#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <set>
#include <tuple>
#include <utility>

namespace {

constexpr const char* folderName = "orvex-";

void removeFolder(const std::string& folder) {
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);  // including files that other programs have left there
}

// The PrivateFile objects of this process. When the process ends, their files are removed, unless another program has
// them open, or has made changes that takeChanged() has not returned. If the process has forked, the new process must
// not remove them.
struct OpenFiles {
    ~OpenFiles() {
        if (getpid() != process) return;
        for (PrivateFile* file : std::exchange(all, {}))
            if (!file->isChanged() && !file->isInUse()) removeFolder(std::filesystem::path(file->path()).parent_path());
    }
    const pid_t process = getpid();
    std::set<PrivateFile*> all;
};
OpenFiles& openFiles() {
    static OpenFiles files;
    return files;
}

std::string plainName(std::u16string_view name) {
    constexpr std::size_t longest = 60;
    std::u16string plain;
    for (const char16_t unit : name.substr(0, longest)) plain += isLetter(unit) || isDigit(unit) ? unit : u' ';
    const std::size_t first = plain.find_first_not_of(u' ');
    if (first == plain.npos) return "Document";
    return toUtf8(plain.substr(first, plain.find_last_not_of(u' ') + 1 - first));
}

std::vector<std::int64_t> stateOf(const std::string& path) {
    struct stat facts;
    if (stat(path.c_str(), &facts) != 0 || facts.st_size == 0) return {};
    return {facts.st_mtim.tv_sec, facts.st_mtim.tv_nsec, facts.st_size, static_cast<std::int64_t>(facts.st_ino)};
}

bool writeNew(const std::string& path, std::span<const std::byte> bytes) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0) return false;
    while (!bytes.empty()) {
        const ssize_t done = write(file, bytes.data(), bytes.size());
        if (done <= 0) break;
        bytes = bytes.subspan(done);
    }
    return close(file) == 0 && bytes.empty();
}

// The name of a second file in the folder of each document. This file contains the time, size and inode that the
// document had at first, and is locked as long as the PrivateFile exists.
constexpr const char* markName = ".orvex";

std::vector<std::string> othersIn(const std::string& folder) {
    std::vector<std::string> others;
    std::error_code failed;
    for (const auto& entry : std::filesystem::directory_iterator(folder, failed))
        if (entry.path().filename() != markName) others.push_back(entry.path());
    return others;
}

int makeMark(const std::string& folder, const std::vector<std::int64_t>& state) {
    const int mark = open((folder + '/' + markName).c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (mark < 0 || flock(mark, LOCK_EX) != 0) return mark;
    std::ignore = write(mark, state.data(), state.size() * sizeof(state[0]));
    return mark;
}

// Whether a folder that create() has made can be removed. The folder must stay while its PrivateFile exists in any
// process, or if a program has changed the document in it or has the document open.
bool isLeftBehind(const std::string& folder) {
    struct stat facts;
    if (lstat(folder.c_str(), &facts) != 0 || !S_ISDIR(facts.st_mode) || facts.st_uid != geteuid()) return false;
    const int mark = open((folder + '/' + markName).c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
    if (mark < 0) return false;
    const bool isFree = flock(mark, LOCK_EX | LOCK_NB) == 0;
    const std::vector<std::string> others = othersIn(folder);
    std::vector<std::int64_t> state = others.size() == 1 ? stateOf(others.front()) : std::vector<std::int64_t>();
    std::vector<std::int64_t> made(state.size());
    const auto size = static_cast<ssize_t>(made.size() * sizeof(made[0]));
    const bool isAsMade = size > 0 && read(mark, made.data(), static_cast<std::size_t>(size)) == size && made == state;
    close(mark);
    return isFree && isAsMade;
}

void removeLeftBehind(const std::filesystem::path& among) {
    std::vector<std::string> old;
    std::error_code failed;
    for (const auto& entry : std::filesystem::directory_iterator(among, failed))
        if (entry.path().filename().string().starts_with(folderName) && isLeftBehind(entry.path()))
            old.push_back(entry.path());
    std::ranges::for_each(old, removeFolder);
}

}  // namespace

PrivateFile::PrivateFile(std::string folder, std::string path) : folder_(std::move(folder)), path_(std::move(path)) {
    openFiles().all.insert(this);
}

std::unique_ptr<PrivateFile> PrivateFile::create(std::u16string_view name, const std::string& ending,
                                                 std::span<const std::byte> bytes) {
    std::error_code failed;
    const std::filesystem::path among = std::filesystem::temp_directory_path(failed);
    if (failed) return nullptr;
    static std::once_flag first;
    std::call_once(first, removeLeftBehind, among);
    std::string folder = among / (std::string(folderName) + "XXXXXX");
    if (!mkdtemp(folder.data())) return nullptr;
    std::string path = folder + '/' + plainName(name);
    if (!ending.empty()) path += '.' + ending;
    std::unique_ptr<PrivateFile> file(new PrivateFile(std::move(folder), std::move(path)));
    if (!writeNew(file->path_, bytes)) return nullptr;
    file->written_ = stateOf(file->path_);
    file->mark_ = makeMark(file->folder_, file->written_);
    return file;
}

PrivateFile::~PrivateFile() {
    openFiles().all.erase(this);
    if (!isKept_) removeFolder(folder_);
    if (mark_ >= 0) close(mark_);
}

bool PrivateFile::isChanged() const {
    const std::vector<std::int64_t> now = stateOf(path_);
    return !now.empty() && now != written_;
}

std::optional<std::vector<std::byte>> PrivateFile::takeChanged() {
    std::vector<std::int64_t> now = stateOf(path_);
    if (now.empty() || now == written_) return {};
    auto bytes = readWholeFile(path_);
    if (bytes) written_ = std::move(now);
    return bytes;
}

void PrivateFile::forbidWriting() const { chmod(path_.c_str(), S_IRUSR); }

void PrivateFile::leaveToUser() {
    keep();
    openFiles().all.erase(this);
    std::error_code ignored;
    // Without this file, isLeftBehind() returns false, so the folder stays.
    std::filesystem::remove(folder_ + '/' + markName, ignored);
}

bool PrivateFile::isInUse() const { return othersIn(folder_).size() > 1; }
