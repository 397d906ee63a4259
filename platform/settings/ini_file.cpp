#include "platform/settings/ini_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unicode/uchar.h>
#include <unicode/ustring.h>
#include <unistd.h>

#include <algorithm>
#include <tuple>

namespace {

constexpr std::size_t largestFile = 1 << 20;

std::u16string_view trimmed(std::u16string_view text) {
    const auto isBlank = [](char16_t c) { return c == u' ' || c == u'\t' || c == u'\r'; };
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return text;
}

// A line holds no line feed, so no two pairs make the same name.
std::u16string nameOf(std::u16string_view section, std::u16string_view key) {
    std::u16string name(section);
    name += u'\n';
    name += key;
    for (char16_t& c : name) c = static_cast<char16_t>(u_tolower(c));
    return name;
}

std::u16string fromUtf8(std::string_view bytes) {
    if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
    std::u16string text(bytes.size(), 0);
    std::int32_t length = 0;
    UErrorCode error = U_ZERO_ERROR;
    u_strFromUTF8WithSub(text.data(), static_cast<std::int32_t>(text.size()), &length, bytes.data(),
                         static_cast<std::int32_t>(bytes.size()), 0xFFFD, nullptr, &error);
    text.resize(U_SUCCESS(error) ? length : 0);
    return text;
}

std::string readAll(int file) {
    std::string bytes;
    char block[16384];
    for (ssize_t got; (got = ::read(file, block, sizeof block)) > 0;) {
        bytes.append(block, got);
        if (bytes.size() > largestFile) return {};
    }
    return bytes;
}

}  // namespace

IniFiles::IniFiles(const std::vector<std::string>& paths) {
    for (const std::string& path : paths) files_.push_back({.path = path});
    refresh();
}

bool IniFiles::refresh() {
    bool hasChanged = false;
    for (File& file : files_) hasChanged |= refresh(file);
    if (!hasChanged) return false;
    values_.clear();
    for (const File& file : files_) add(file.contents);
    return true;
}

bool IniFiles::refresh(File& file) {
    // Not every path is a file: a pipe must not hold the program up, and a device has no end.
    struct stat status = {};
    const bool isThere = ::stat(file.path.c_str(), &status) == 0 && S_ISREG(status.st_mode);
    if (!isThere) status = {};
    const auto stamp = std::make_tuple(static_cast<std::int64_t>(status.st_ino), std::int64_t{status.st_size},
                                       std::int64_t{status.st_mtim.tv_sec}, std::int64_t{status.st_mtim.tv_nsec});
    if (stamp == std::tie(file.id, file.size, file.seconds, file.nanoseconds)) return false;
    std::tie(file.id, file.size, file.seconds, file.nanoseconds) = stamp;

    file.contents.clear();
    const int handle = isThere ? ::open(file.path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK) : -1;
    if (handle < 0) return true;
    if (::fstat(handle, &status) == 0 && S_ISREG(status.st_mode)) file.contents = fromUtf8(readAll(handle));
    ::close(handle);
    return true;
}

void IniFiles::add(std::u16string_view contents) {
    std::u16string_view section;
    while (!contents.empty()) {
        const std::size_t end = std::min(contents.find(u'\n'), contents.size());
        const std::u16string_view line = trimmed(contents.substr(0, end));
        contents.remove_prefix(std::min(end + 1, contents.size()));

        const std::size_t equals = line.find(u'=');
        if (line.empty() || line[0] == u';' || line[0] == u'#') continue;
        if (line[0] == u'[') {
            section = trimmed(line.substr(1, line.find(u']') - 1));
        } else if (equals != line.npos) {
            std::u16string_view value = trimmed(line.substr(equals + 1));
            const bool isQuoted =
                value.size() > 1 && value.front() == value.back() && (value.front() == u'"' || value.front() == u'\'');
            if (isQuoted) value = value.substr(1, value.size() - 2);
            values_.emplace(nameOf(section, trimmed(line.substr(0, equals))), value);
        }
    }
}

const std::u16string* IniFiles::find(std::u16string_view section, std::u16string_view key) const {
    const auto found = values_.find(nameOf(section, key));
    return found == values_.end() ? nullptr : &found->second;
}
