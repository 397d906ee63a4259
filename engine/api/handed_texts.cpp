/*
 * Keeps texts alive while somebody outside holds a bare pointer to their characters. handOut()
 * stores a copy under the address of its characters, and takeBack() removes it by the same
 * address. One lock protects the list for all threads.
 */
#include "engine/api/handed_texts.h"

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
    static Owner* const all = new Owner;
    return *all;
}

void dropThoseOfTheDead(Owner& all) {
    if (all.texts.size() < all.lookAgainAt) return;
    std::erase_if(all.texts, [](const auto& each) {
        const InstanceHandle report = each.second.report;
        return report && !findInstance(report);
    });
    // The limit grows with the list, so searches for dead reports stay rare. If 80 texts remain,
    // the next search comes at 160; if 30 remain, the limit stays at 100.
    all.lookAgainAt = std::max(all.lookAgainAt, 2 * all.texts.size());
}

const char16_t* handOut(InstanceHandle report, const Text& text) {
    if (!text.given()) return nullptr;
    // The count of a text belongs to one thread at a time, and nobody knows which one gives this back.
    const Text copy(text.view());
    Owner& all = owner();
    const std::lock_guard guard(all.lock);
    dropThoseOfTheDead(all);
    all.texts.emplace(copy.c_str(), Handed{copy, report});
    return copy.c_str();
}

}  // namespace

const char16_t* handOut(const VX_INSTANCE& instance, const Text& text) { return handOut(instance.handle, text); }
const char16_t* handOut(const Text& text) { return handOut(InstanceHandle{0}, text); }

bool takeBack(const void* text) {
    Owner& all = owner();
    const std::lock_guard guard(all.lock);
    return all.texts.erase(text) != 0;
}
