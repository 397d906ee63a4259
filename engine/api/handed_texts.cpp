#include "engine/api/handed_texts.h"

#include "engine/model/life.h"

#include <algorithm>
#include <cstring>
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
    static Owner* const all = new Owner;
    return *all;
}

void dropThoseOfTheDead(Owner& all) {
    if (all.texts.size() < all.lookAgainAt) return;
    std::erase_if(all.texts, [](const auto& each) { return !findInstance(each.second.report); });
    all.lookAgainAt = std::max(all.lookAgainAt, 2 * all.texts.size());
}

}  // namespace

namespace {

// The count of a text belongs to one thread at a time, and nobody knows which one gives this back.
const char16_t* keep(const VX_INSTANCE& instance, const Text& copy) {
    Owner& all = owner();
    const std::lock_guard guard(all.lock);
    dropThoseOfTheDead(all);
    all.texts.emplace(copy.c_str(), Handed{copy, instance.handle});
    return copy.c_str();
}

}  // namespace

const char16_t* handOut(const VX_INSTANCE& instance, const Text& text) {
    return text.given() ? keep(instance, Text(text.view())) : nullptr;
}

void* handOut(const VX_INSTANCE& instance, std::span<const std::byte> block) {
    const std::size_t units = (block.size() + 1) / 2;
    const char16_t* const kept = keep(instance, Text::written(units, [&](char16_t* to) {
                                          std::memcpy(to, block.data(), block.size());
                                          return units;
                                      }));
    return const_cast<char16_t*>(kept);
}

bool takeBack(const void* text) {
    Owner& all = owner();
    const std::lock_guard guard(all.lock);
    return all.texts.erase(text) != 0;
}
