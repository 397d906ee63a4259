// Texts and blocks of bytes that the engine returns to the program, which frees them, for example with vxStgFree().
//
// They are all in one list, so the program can pass any report when it frees them. If a report no longer exists, the
// texts and blocks that were returned for it are also freed, but only after the list has become long.
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <cstddef>
#include <functional>
#include <span>

const char16_t* copyForHost(const VX_INSTANCE& instance, const Text& text);  // null if the text is null
// Copies a text into memory that belongs to no report. The copy exists until the program frees it.
const char16_t* copyForHost(const Text& text);
void* copyForHost(const VX_INSTANCE& instance, std::span<const std::byte> bytes);
void* copyForHost(const VX_INSTANCE& instance, std::size_t size, const std::function<void(std::byte* room)>& write);
void* allocateForHost(std::size_t size);  // memory that belongs to no report; all bytes are 0
bool freeForHost(const void* text);       // false if this memory was not allocated by these functions
