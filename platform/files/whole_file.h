// Reads whole files.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

bool isDeviceOrPipe(const std::string& path);  // reading from it could block forever

// Returns std::nullopt if the file is larger than this, or can't be read. Devices and pipes are not read, because that
// could block forever.
std::optional<std::vector<std::byte>> readWholeFile(const std::string& path, std::size_t largest = 0x7FFFFFFF);
