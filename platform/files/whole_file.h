// Reads whole files.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

bool isDeviceOrPipe(const std::string& path);  // if so, reading could block forever

// Returns the content of a file, or std::nullopt if it is longer than `largest` or can't be read. Devices and pipes are
// not read, because that could block forever.
std::optional<std::vector<std::byte>> readWholeFile(const std::string& path, std::size_t largest = 0x7FFFFFFF);
