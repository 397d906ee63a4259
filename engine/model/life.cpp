#include "engine/model/life.h"

#include "engine/model/evaluation_row.h"
#include "engine/model/kept_parts.h"
#include "engine/model/rich_text.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <iterator>
#include <mutex>
#include <unordered_map>

namespace {

// All threads share this list of handles. Two threads can work at the same time if each has its own instances.
struct Registry {
    std::mutex lock;
    InstanceHandle last = 0;
    std::unordered_map<InstanceHandle, VX_INSTANCE*> alive;
    std::atomic<std::uint64_t> deaths = 0;
};

Registry& registry() {
    // Never destroyed, because a program may still destroy reports while it exits.
    static Registry* const only = new Registry;
    return *only;
}

thread_local Operation* innermost = nullptr;

// Handles of instances are much higher than those of windows, so that neither can be mistaken for the other.
constexpr InstanceHandle handleBase = InstanceHandle{1} << 40;

// The memory of an object or band that was destroyed while an operation had the report pinned (see life.h).
struct KeptPart {
    const VX_INSTANCE* instance;
    std::shared_ptr<const void> part;
};
// This list is thread_local, because an instance is pinned in one thread only.
thread_local std::vector<KeptPart> keptParts;

void dropPartsOf(const VX_INSTANCE& instance) {
    const auto mine =
        std::ranges::stable_partition(keptParts, [&](const KeptPart& kept) { return kept.instance != &instance; });
    const std::vector<KeptPart> gone(std::make_move_iterator(mine.begin()), std::make_move_iterator(mine.end()));
    keptParts.erase(mine.begin(), mine.end());
}

void release(VX_INSTANCE& instance) {
    if (--instance.pins != 0) return;
    if (!keptParts.empty()) dropPartsOf(instance);
    if (!instance.isAlive) delete &instance;
}

}  // namespace

void keepWhilePinned(VX_INSTANCE& instance, std::shared_ptr<const void> part) {
    keptParts.push_back({&instance, std::move(part)});
}

VX_INSTANCE::VX_INSTANCE() = default;
VX_INSTANCE::~VX_INSTANCE() = default;

void VX_INSTANCE::closeStates() {
    edit.close();
    window.close();
    paint.close();
    printing.close();
    retrieval.close();
    nest.close();
    crosstab.close();
    documents.close();
    items.close();
    data.close();
    expressions.close();
    web.close();
    exports.close();
    richText.close();
    notify.close();
}

VX_INSTANCE& registerInstance(std::unique_ptr<VX_INSTANCE> instance) {
    EvaluationRow::begin(*instance);
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    instance->handle = handleBase + ++all.last;
    all.alive.emplace(instance->handle, instance.get());
    return *instance.release();
}

VX_INSTANCE* findInstance(InstanceHandle handle) {
    // Remembers the last result, because programs often read one item of a report after the other.
    static thread_local struct {
        InstanceHandle handle = 0;
        VX_INSTANCE* instance = nullptr;
        std::uint64_t deaths = 0;
    } last;
    Registry& all = registry();
    if (handle == last.handle && all.deaths == last.deaths) return last.instance;
    const std::lock_guard guard(all.lock);
    const auto found = all.alive.find(handle);
    if (found == all.alive.end()) return nullptr;
    last = {handle, found->second, all.deaths};
    return found->second;
}

void destroyInstance(VX_INSTANCE& instance) {
    if (!instance.isAlive) return;
    instance.isAlive = false;
    {
        Registry& all = registry();
        const std::lock_guard guard(all.lock);
        all.alive.erase(instance.handle);
        ++all.deaths;
    }
    // Keep the memory until release() below. While the states are closed, the last operation that pinned the instance
    // may end, and would otherwise free the memory.
    ++instance.pins;
    instance.closeStates();
    release(instance);
}

Operation::Operation(StartedBy startedBy) : outer_(std::exchange(innermost, this)), startedBy_(startedBy) {}

Operation::~Operation() {
    innermost = outer_;
    if (first_) release(*first_);
    for (VX_INSTANCE* instance : others_) release(*instance);
}

VX_INSTANCE& Operation::pin(VX_INSTANCE& instance) {
    if (first_)
        others_.push_back(&instance);
    else
        first_ = &instance;
    ++instance.pins;
    return instance;
}

bool Operation::lostSomething() const {
    const auto isLost = [](const VX_INSTANCE* instance) { return !instance->isAlive; };
    return (first_ && isLost(first_)) || std::ranges::any_of(others_, isLost);
}

std::vector<VX_INSTANCE*> pinnedInstances() {
    std::vector<VX_INSTANCE*> instances;
    constexpr std::size_t usually = 8;
    instances.reserve(usually);
    for (const Operation* operation = innermost; operation; operation = operation->outer_) {
        if (operation->first_) instances.push_back(operation->first_);
        instances.insert(instances.end(), operation->others_.begin(), operation->others_.end());
    }
    return instances;
}

void checkPinned() {
    for (const Operation* operation = innermost; operation; operation = operation->outer_) {
        if (operation->lostSomething()) throw InstanceGone();
        if (operation->startedBy_ == Operation::StartedBy::host) return;
    }
}

void logFailure(const char* where, const std::exception& reason) {
    std::fprintf(stderr, "orvex: %s failed: %s\n", where, reason.what());
}
