/*
 * Owns the memory that the program gets from the engine. Texts and blocks of bytes are both stored
 * as a Text, in one map under the address of their characters. freeForHost() removes the entry,
 * which releases the memory. One lock protects the map, and keep() is the only way into it.
 */
#include "engine/api/host_memory.h"

#include "engine/model/life.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

namespace {

struct Handed {
    Text text;
    InstanceHandle report;
};
struct Owner {
    std::mutex lock;
    std::unordered_map<const void*, Handed> texts;
    std::size_t lookAgainAt = 100;
};
Owner& owner() {
    // Never deleted, so it can still be used while static objects are destroyed at the end of the
    // process.
    static Owner* const all = new Owner;
    return *all;
}

void dropThoseOfTheDead(Owner& all) {
    // The search visits the whole list, so it waits until the list has reached the limit.
    if (all.texts.size() < all.lookAgainAt) return;
    std::erase_if(all.texts, [](const auto& each) {
        const InstanceHandle report = each.second.report;
        return report && !findInstance(report);
    });
    all.lookAgainAt = std::max(all.lookAgainAt, 2 * all.texts.size());
}

const char16_t* keep(InstanceHandle report, Text text) {
    // Taken before the text is moved into the map, because this address is both the key and the
    // result.
    const char16_t* const characters = text.c_str();
    Owner& all = owner();
    const std::lock_guard guard(all.lock);
    dropThoseOfTheDead(all);
    all.texts.emplace(characters, Handed{std::move(text), report});
    return characters;
}

// Copies the characters, too, instead of sharing them with `text`. The program may free the result in another thread,
// and a Text counts its references without a lock.
const char16_t* keepCopy(InstanceHandle report, const Text& text) {
    return text.given() ? keep(report, Text(text.view())) : nullptr;
}

}  // namespace

const char16_t* copyForHost(const VX_INSTANCE& instance, const Text& text) { return keepCopy(instance.handle, text); }
const char16_t* copyForHost(const Text& text) { return keepCopy(0, text); }

void* copyForHost(const VX_INSTANCE& instance, std::span<const std::byte> bytes) {
    return copyForHost(instance, bytes.size(), [&](std::byte* room) { std::ranges::copy(bytes, room); });
}

void* copyForHost(const VX_INSTANCE& instance, std::size_t size, const std::function<void(std::byte* room)>& write) {
    // Rounds up to whole characters: 5 bytes need 3 units, which are 6 bytes. `write` should fill
    // no more than `size` bytes.
    const std::size_t units = (size + 1) / sizeof(char16_t);
    const char16_t* const kept = keep(instance.handle, Text::written(units, [&](char16_t* to) {
                                          write(reinterpret_cast<std::byte*>(to));
                                          return units;
                                      }));
    return const_cast<char16_t*>(kept);
}

void* allocateForHost(std::size_t size) {
    const std::size_t units = (size + 1) / sizeof(char16_t);
    return const_cast<char16_t*>(keep(0, Text::written(units, [&](char16_t* to) {
                                          std::fill_n(to, units, u'\0');
                                          return units;
                                      })));
}

bool freeForHost(const void* text) {
    Owner& all = owner();
    const std::lock_guard guard(all.lock);
    // Gives false for an address that is not in the map, and changes nothing then.
    return all.texts.erase(text) != 0;
}
