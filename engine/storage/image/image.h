// Stores a compiled report as bytes. Such an image is in the stream "object" of a stored report, and in object
// libraries.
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

// Reads an image. Returns null if this is not an image, or if it can't be read. The caller then compiles the stored
// text.
std::unique_ptr<VX_INSTANCE> vxLoaderReadImage(std::span<const std::byte> image);
ByteOrder byteOrderOf(std::span<const std::byte> image);  // the image must be valid

// Returns the edit style of a column as a number, with a bit for the style and one for each of its options.
std::uint32_t editStyleWord(const VX_GOB_COLUMN& column);
