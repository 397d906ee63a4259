// Life and death of instances.
//
// Every event, dialog, message pump and window message may run code of the host, and that code may destroy any
// instance. So nobody outside keeps a pointer: the registry gives out handles, never the same twice, and tells whether
// one is alive without reading its memory. Inside, an operation pins every instance that it works with: the one
// addressed, the owner of shared rows, the parents of a nested child. Destroying a pinned instance ends at once what
// can be seen of it and leaves only the memory to the last pin.
//
// After each call out the code calls checkPinned(), which throws InstanceGone when something that the running
// operations pinned was destroyed. Destructors on the way out may put back fields of the dead instance, but never call
// out. InstanceGone is caught by recover(): at every entry point, in the window procedure, in retrieve and update, and
// at every callback from a C library.
#pragma once

#include "engine/model/instance.h"

#include <cstdint>
#include <exception>
#include <memory>
#include <utility>
#include <vector>

using InstanceHandle = std::uintptr_t;

struct InstanceGone : std::exception {
    const char* what() const noexcept override { return "the instance was destroyed during a call to the host"; }
};

// Takes the instance into the registry, which owns it from then on.
VX_INSTANCE& registerInstance(std::unique_ptr<VX_INSTANCE> instance);

VX_INSTANCE* findInstance(InstanceHandle handle);  // null for a handle that is unknown or dead
void destroyInstance(VX_INSTANCE& instance);       // also from within an event; a second call does nothing

// One operation in progress, on the stack of whoever works with instances. Operations nest. One that the host starts
// from within an event stands for itself: it goes on when what it works with is alive, whatever became of the others.
class Operation {
public:
    enum class StartedBy { engine, host };

    explicit Operation(StartedBy startedBy = StartedBy::engine);
    explicit Operation(VX_INSTANCE& instance, StartedBy startedBy = StartedBy::engine) : Operation(startedBy) {
        pin(instance);
    }
    Operation(const Operation&) = delete;
    Operation& operator=(const Operation&) = delete;
    ~Operation();

    VX_INSTANCE& pin(VX_INSTANCE& instance);

private:
    friend void checkPinned();
    friend std::vector<VX_INSTANCE*> pinnedInstances();
    bool lostSomething() const;

    Operation* const outer_;
    const StartedBy startedBy_;
    VX_INSTANCE* first_ = nullptr;  // most operations pin one
    std::vector<VX_INSTANCE*> others_;
};

// What the operations in progress work with, the innermost first. Some may be there several times.
std::vector<VX_INSTANCE*> pinnedInstances();

// To be called after every call out, before anything of an instance is touched again.
void checkPinned();

// Runs the work; when it ends because an instance is gone, the answer is `gone`.
template <class Result, class Work>
Result recover(Result gone, Work&& work) {
    try {
        return std::forward<Work>(work)();
    } catch (const InstanceGone&) { return gone; }
}

// What went wrong in a call that answers nothing but its failure, for those who look for the reason.
void logFailure(const char* where, const std::exception& reason);
