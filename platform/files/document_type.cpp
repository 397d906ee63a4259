/*
 * Determines the type of a document from its first bytes, and the usual extension for that type.
 * GIO guesses the type, and libmagic looks again if the guess is only a container. The extensions
 * come from the MIME lists of the desktop, which are read once and also decide whether an answer
 * of libmagic is accepted.
 */
#include "platform/files/document_type.h"

#include "platform/text/unicode.h"

#include <gio/gio.h>
#include <magic.h>

#include <algorithm>
#include <fstream>
#include <memory>
#include <unordered_map>

namespace {

// Reads the extensions of types from lines such as "50:application/pdf:*.pdf". If a type has several, the first one
// counts.
void readEndings(const std::string& dataFolder, std::unordered_map<std::string, std::string>& endings) {
    std::ifstream list(dataFolder + "/mime/globs2");
    for (std::string line; std::getline(list, line);) {
        // If a colon is missing, find() returns npos, and adding 1 makes it 0. In
        // "50:application/pdf:*.pdf", `type` is 3 and `pattern` is 19, so the name has 19 - 1 - 3
        // = 15 characters.
        const std::size_t type = line.find(':') + 1, pattern = line.find(':', type) + 1;
        if (line.starts_with('#') || type == 0 || pattern == 0) continue;
        const std::string ending = line.substr(pattern);
        // Takes only patterns that are "*." and a plain extension. A further colon would begin
        // another field of the line, so such lines are skipped too.
        if (!ending.starts_with("*.") || ending.find_first_of("*?[:/", 2) != ending.npos) continue;
        // An entry that is already there stays, so the order of reading decides. The folder of the
        // user is read before those of the system and wins.
        endings.try_emplace(line.substr(type, pattern - 1 - type), ending.substr(2));
    }
}

const std::unordered_map<std::string, std::string>& endingsOfTypes() {
    static const auto endings = [] {
        std::unordered_map<std::string, std::string> all;
        readEndings(g_get_user_data_dir(), all);
        for (const char* const* folder = g_get_system_data_dirs(); *folder; ++folder) readEndings(*folder, all);
        return all;
    }();
    return endings;
}

std::string typeInList(std::span<const std::byte> bytes) {
    // Without a file name, GIO can judge only by the bytes.
    const std::unique_ptr<char, decltype(&g_free)> type(
        g_content_type_guess(nullptr, reinterpret_cast<const guchar*>(bytes.data()), bytes.size(), nullptr), g_free);
    return type.get();
}

// Looks for the type of a document inside a container, such as ZIP. For many documents of word processors and
// spreadsheets, the desktop only recognises the container, and would open them in the wrong application.
std::string typeWithin(const std::string& packed, std::span<const std::byte> bytes) {
    if (packed != "application/zip" && packed != "application/x-ole-storage") return packed;
    // Loaded once in each thread, because that takes longer than checking a document.
    static thread_local const auto signs = [] {
        // If the database can't be loaded, the pointer stays empty for this thread, and containers
        // keep the type that GIO gave them.
        std::unique_ptr<magic_set, decltype(&magic_close)> all(magic_open(MAGIC_MIME_TYPE), magic_close);
        if (all && magic_load(all.get(), nullptr) != 0) all.reset();
        return all;
    }();
    if (!signs) return packed;
    const char* const type = magic_buffer(signs.get(), bytes.data(), bytes.size());
    // libmagic can name types that the desktop doesn't list. Those are dropped in favour of the
    // container, for which an extension may be known.
    return type && endingsOfTypes().contains(type) ? type : packed;
}

}  // namespace

DocumentType documentTypeOf(std::span<const std::byte> bytes) {
    constexpr std::size_t telling = 65536;  // in bytes
    const std::span beginning = bytes.first(std::min(bytes.size(), telling));
    const std::string type = typeWithin(typeInList(beginning), beginning);
    const auto ending = endingsOfTypes().find(type);
    return {fromUtf8(type), ending == endingsOfTypes().end() ? std::string() : ending->second};
}

bool canBeRun(const DocumentType& type) {
    constexpr const char* runnable[] = {
        "application/x-executable",
        "application/x-sharedlib",
        "application/x-ms-dos-executable",
        "application/x-msdownload",
        "application/vnd.microsoft.portable-executable",
        "application/x-bat",
        "application/x-msi",
        "application/x-ms-shortcut",
        "application/x-mswinurl",
        "application/x-desktop",
        "application/x-java",
        "application/x-java-archive",
        "application/java-archive",
        "application/x-java-jnlp-file",
        "application/vnd.debian.binary-package",
        "application/x-rpm",
        "application/vnd.flatpak",
        "application/vnd.flatpak.ref",
        "application/vnd.flatpak.repo",
        "application/vnd.snap",
    };
    const std::string name = toUtf8(type.name);
    // This also matches types derived from a listed one. Shell scripts, for example, are found
    // because the shared MIME database makes them a subtype of "application/x-executable".
    return std::ranges::any_of(runnable,
                               [&](const char* each) { return g_content_type_is_a(name.c_str(), each) != 0; });
}
