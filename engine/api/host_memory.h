// Texts and bytes that a program is given and gives back with vxStgFree.
//
// One owner holds them all, so it does not matter through which report they come back. Those of a report that is gone
// go too, some time later.
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <cstddef>
#include <functional>
#include <span>

const char16_t* copyForHost(const VX_INSTANCE& instance, const Text& text);  // null for one that was not given
const char16_t* copyForHost(const Text& text);                               // of no report: it stays until it is back
void* copyForHost(const VX_INSTANCE& instance, std::span<const std::byte> bytes);
void* copyForHost(const VX_INSTANCE& instance, std::size_t size, const std::function<void(std::byte* room)>& write);
void* allocateForHost(std::size_t size);  // of no report, for whatever is written there; all 0
bool freeForHost(const void* text);       // false: it was never handed out
