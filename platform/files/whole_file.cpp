/*
 * Loads a regular file into memory in one piece, after checking its type and its length.
 */
#include "platform/files/whole_file.h"

#include <filesystem>
#include <fstream>

bool isDeviceOrPipe(const std::string& path) {
    std::error_code failed;
    return std::filesystem::is_other(path, failed);
}

std::optional<std::vector<std::byte>> readWholeFile(const std::string& path, std::size_t largest) {
    std::error_code failed;
    if (!std::filesystem::is_regular_file(path, failed)) return {};
    // Opening at the end makes tellg() return the length. If opening fails, it returns -1, which
    // is refused before the vector gets its size.
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const auto size = file.tellg();
    if (!file || size < 0 || static_cast<std::size_t>(size) > largest) return {};
    std::vector<std::byte> bytes(size);
    file.seekg(0);
    if (!file.read(reinterpret_cast<char*>(bytes.data()), size)) return {};
    return bytes;
}
