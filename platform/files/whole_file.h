// All bytes of a file.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

bool isDeviceOrPipe(const std::string& path);  // which could keep a reader for ever

// Nothing for what is no plain file (a device or pipe could keep us for ever), is larger than this, or cannot be read.
std::optional<std::vector<std::byte>> readWholeFile(const std::string& path, std::size_t largest = 0x7FFFFFFF);
