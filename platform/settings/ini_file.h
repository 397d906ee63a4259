// Sections and keys of a few INI files that are read as one: what an earlier file says wins.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class IniFiles {
public:
    explicit IniFiles(const std::vector<std::string>& paths);

    // Reads again what has changed on disk. True when anything has.
    bool refresh();

    const std::u16string* find(std::u16string_view section, std::u16string_view key) const;
    void add(std::u16string_view contents);

private:
    struct File {
        std::string path;
        std::u16string contents;
        std::int64_t id = 0, size = 0, seconds = 0, nanoseconds = 0;  // of what was read
    };
    static bool refresh(File& file);

    std::vector<File> files_;
    std::unordered_map<std::u16string, std::u16string> values_;
};
