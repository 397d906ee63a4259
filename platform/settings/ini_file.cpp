#include "platform/settings/ini_file.h"

#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <sys/stat.h>

#include <algorithm>
#include <tuple>

namespace {

constexpr std::int64_t largestFile = 1 << 20;

// Removes spaces, tabs and carriage returns at both ends. Other white space stays, because it can be the value of a
// setting: some languages separate thousands with a narrow space.
std::u16string_view withoutBlanks(std::u16string_view text) {
    const std::size_t first = text.find_first_not_of(u" \t\r");
    return first == text.npos ? std::u16string_view() : text.substr(first, text.find_last_not_of(u" \t\r") + 1 - first);
}

// Joins section and key with a line feed, which neither of them can contain in a file. So only pairs that differ by
// case have the same name.
std::u16string nameOf(std::u16string_view section, std::u16string_view key) {
    std::u16string name(section);
    name += u'\n';
    name += key;
    makeLowerCase(name);
    return name;
}

std::u16string contentsOf(const std::string& path) {
    std::u16string contents;
    TextFile file(path);
    while (file.isOpen() && file.read(contents) == TextFile::Outcome::more) {}
    return contents;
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
    // Only read regular files: a pipe would block the program, and a device has no end.
    struct stat status = {};
    const bool isFile =
        ::stat(file.path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_size <= largestFile;
    if (!isFile) status = {};
    const auto stamp = std::make_tuple(static_cast<std::int64_t>(status.st_ino), std::int64_t{status.st_size},
                                       std::int64_t{status.st_mtim.tv_sec}, std::int64_t{status.st_mtim.tv_nsec});
    if (stamp == std::tie(file.id, file.size, file.seconds, file.nanoseconds)) return false;
    std::tie(file.id, file.size, file.seconds, file.nanoseconds) = stamp;
    file.contents = isFile ? contentsOf(file.path) : std::u16string();
    return true;
}

void IniFiles::add(std::u16string_view contents) {
    std::u16string_view section;
    while (!contents.empty()) {
        const std::size_t end = std::min(contents.find(u'\n'), contents.size());
        const std::u16string_view line = withoutBlanks(contents.substr(0, end));
        contents.remove_prefix(std::min(end + 1, contents.size()));

        const std::size_t equals = line.find(u'=');
        if (line.empty() || line[0] == u';' || line[0] == u'#') continue;
        if (line[0] == u'[') {
            section = withoutBlanks(line.substr(1, line.find(u']') - 1));
        } else if (equals != line.npos) {
            std::u16string_view value = withoutBlanks(line.substr(equals + 1));
            const bool isQuoted =
                value.size() > 1 && value.front() == value.back() && (value.front() == u'"' || value.front() == u'\'');
            if (isQuoted) value = value.substr(1, value.size() - 2);
            values_.emplace(nameOf(section, withoutBlanks(line.substr(0, equals))), value);
        }
    }
}

const std::u16string* IniFiles::find(std::u16string_view section, std::u16string_view key) const {
    const auto found = values_.find(nameOf(section, key));
    return found == values_.end() ? nullptr : &found->second;
}
