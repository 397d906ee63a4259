// Runs shell commands and returns what they print.
#pragma once

#include <array>
#include <cstdio>
#include <string>

inline std::string outputOf(const std::string& command, int* result = nullptr) {
    std::string output;
    std::FILE* const pipe = ::popen(command.c_str(), "r");
    if (!pipe) return output;
    std::array<char, 4096> part;
    while (const std::size_t size = std::fread(part.data(), 1, part.size(), pipe)) output.append(part.data(), size);
    const int ended = ::pclose(pipe);
    if (result) *result = ended;
    return output;
}

// Returns what a command writes to stdout and stderr. If the command failed, a line at the end says so.
inline std::string everythingFrom(const std::string& command) {
    int result = 0;
    const std::string output = outputOf(command + " 2>&1", &result);
    return result == 0 ? output : output + "\n(ended with an error)";
}
