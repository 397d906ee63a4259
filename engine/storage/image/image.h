// Stores a compiled report as bytes. Such an image of a report is in the stream "object" of a stored report, and in
// object libraries.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

enum class ByteOrder : std::uint8_t;
struct VX_INSTANCE;
struct VX_GOB_COLUMN;

std::vector<std::byte> vxSerialWriteInstance(const VX_INSTANCE& instance);

// Reads a report from its image. Returns null if the bytes are not such an image, or if they are damaged.
std::unique_ptr<VX_INSTANCE> vxLoaderReadImage(std::span<const std::byte> image);
ByteOrder byteOrderOf(std::span<const std::byte> image);  // the image must be valid

// Returns the edit style of a column as a number, with a bit for the style, and bits for the options that are set.
std::uint32_t editStyleWord(const VX_GOB_COLUMN& column);
