#include "engine/api/storage/library_entries.h"

#include "platform/files/file_comment.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <map>

namespace {

using Entries = std::map<std::u16string, std::filesystem::path>;  // the file of each entry, by the name of the entry

// Adds the entry to which a file belongs. A folder can have an entry as a definition and as a compiled report. Then
// only the definition is listed, because it is the file from which the report is loaded.
void add(Entries& entries, const std::filesystem::path& file, bool onlyDefinitions) {
    const std::string ending = file.extension().string();
    const bool isDefinition = ending == ".orvex";
    if (!isDefinition && (ending != ".vxo" || onlyDefinitions)) return;
    const std::u16string name(fromUtf8(file.stem().string()).view());
    if (isDefinition)
        entries.insert_or_assign(name, file);
    else
        entries.emplace(name, file);
}

std::u16string lastChangeOf(const std::filesystem::path& file) {
    std::error_code failed;
    const auto changed = std::filesystem::last_write_time(file, failed);
    if (failed) return {};
    const auto sinceThen = std::chrono::file_clock::to_sys(changed).time_since_epoch();
    const std::time_t seconds = std::chrono::duration_cast<std::chrono::seconds>(sinceThen).count();
    std::tm local{};
    ::localtime_r(&seconds, &local);
    std::array<char, 40> text;
    return std::u16string(
        fromUtf8({text.data(), std::strftime(text.data(), text.size(), "%m/%d/%Y %H:%M:%S", &local)}).view());
}

std::u16string onOneLine(std::u16string_view comment) {
    constexpr std::size_t longest = 255;
    std::u16string line(comment.substr(0, longest));
    std::ranges::replace_if(
        line, [](char16_t c) { return c == u'\r' || c == u'\n' || c == u'\t'; }, u' ');
    return line;
}

}  // namespace

std::optional<std::u16string> listLibrary(const std::string& library, LibraryText kind) {
    const std::filesystem::path folder = library;
    const bool onlyDefinitions = lowerCase(fromUtf8(folder.extension().string())) == u".krl";
    Entries entries;
    std::error_code failed;
    for (std::filesystem::directory_iterator file(folder, failed); !failed && file != end(file); file.increment(failed))
        add(entries, file->path(), onlyDefinitions);
    if (failed) return {};

    std::u16string text;
    for (const auto& [name, file] : entries) {
        if (!text.empty()) text += kind == LibraryText::names ? u"\t" : u"\r\n";
        text += name;
        if (kind == LibraryText::lines)
            text += u'\t' + lastChangeOf(file) + u'\t' + onOneLine(commentOf(file.string()).view());
    }
    return text;
}
