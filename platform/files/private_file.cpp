#include "platform/files/private_file.h"

#include "platform/files/whole_file.h"
#include "platform/text/unicode.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <set>

namespace {

void removeFolder(const std::string& folder) {
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);  // with what the other program left beside the file
}

// Folders of reports that are still open when the process ends. A copy of the process must not take them away.
struct OpenFolders {
    ~OpenFolders() {
        if (getpid() == process)
            for (const std::string& folder : names) removeFolder(folder);
    }
    const pid_t process = getpid();
    std::set<std::string> names;
};
OpenFolders& openFolders() {
    static OpenFolders folders;
    return folders;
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

}  // namespace

std::unique_ptr<PrivateFile> PrivateFile::create(std::u16string_view name, const std::string& ending,
                                                 std::span<const std::byte> bytes) {
    std::error_code failed;
    std::string folder = std::filesystem::temp_directory_path(failed) / "orvex-XXXXXX";
    if (failed || !mkdtemp(folder.data())) return nullptr;
    openFolders().names.insert(folder);
    std::string path = folder + '/' + plainName(name);
    if (!ending.empty()) path += '.' + ending;
    std::unique_ptr<PrivateFile> file(new PrivateFile(std::move(folder), std::move(path)));
    if (!writeNew(file->path_, bytes)) return nullptr;
    file->written_ = stateOf(file->path_);
    return file;
}

PrivateFile::~PrivateFile() {
    removeFolder(folder_);
    openFolders().names.erase(folder_);
}

std::optional<std::vector<std::byte>> PrivateFile::takeChanged() {
    std::vector<std::int64_t> now = stateOf(path_);
    if (now.empty() || now == written_) return {};
    auto bytes = readWholeFile(path_);
    if (bytes) written_ = std::move(now);
    return bytes;
}
