// Reads several INI files as one. If a key is in more than one file, the first file counts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class IniFiles {
public:
    explicit IniFiles(const std::vector<std::string>& paths);

    // Reads files again if they have changed on the disk. Returns whether any of them has changed.
    bool refresh();

    const std::u16string* find(std::u16string_view section, std::u16string_view key) const;
    void add(std::u16string_view contents);

private:
    struct File {
        std::string path;
        std::u16string contents;
        // Inode, size and time of the file when it was read.
        std::int64_t id = 0, size = 0, seconds = 0, nanoseconds = 0;
    };
    static bool refresh(File& file);

    std::vector<File> files_;
    std::unordered_map<std::u16string, std::u16string> values_;
};
