// A compiled report as bytes: what an "object" stream and an entry of an object library hold.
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

// Null when it is no image, or one that cannot be read; the caller then compiles the stored text.
std::unique_ptr<VX_INSTANCE> vxLoaderReadImage(std::span<const std::byte> image);
ByteOrder byteOrderOf(std::span<const std::byte> image);  // of one that could be read

// How a column is edited, as one number: a bit for the style and one for each of its options.
std::uint32_t editStyleWord(const VX_GOB_COLUMN& column);
