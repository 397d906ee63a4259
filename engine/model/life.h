// The lifetime of instances.
//
// Every event, dialog, message pump and window message may run code of the program, and that code may destroy any
// instance. So programs never get a pointer, but a handle. A handle is never used twice, and findInstance() can check
// one without reading freed memory. Within the engine, an Operation pins each instance that it works with: the one that
// the program has named, and others such as nested reports and the owner of shared rows. If a pinned instance is
// destroyed, everything that can be seen of it disappears at once, but its memory is kept until the last pin is gone.
//
// After each call that may run code of the program, call checkPinned(). It throws InstanceGone if an instance that the
// operation needs was destroyed. Destructors that run then may restore members of the dead instance, but must not run
// code of the program. InstanceGone must not leave the engine: entry points, window procedures and callbacks from C
// libraries catch it.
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

// Adds the instance to the registry, which owns it from then on.
VX_INSTANCE& registerInstance(std::unique_ptr<VX_INSTANCE> instance);

VX_INSTANCE* findInstance(InstanceHandle handle);  // null if the handle is unknown or its instance was destroyed
void destroyInstance(VX_INSTANCE& instance);       // can be called in an event

// A running operation, with the instances that it has pinned. Create it on the stack. Operations can be nested. If the
// program starts one in an event, this inner operation goes on even if instances of the outer operations were
// destroyed, because it needs only its own instances.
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
    // The instance that was pinned first. It is not in `others_`, because a vector allocates memory, and most
    // operations pin only one instance.
    VX_INSTANCE* first_ = nullptr;
    std::vector<VX_INSTANCE*> others_;
};

// The instances of all running operations of this thread, those of the innermost operation first. Some may be listed
// several times.
std::vector<VX_INSTANCE*> pinnedInstances();

// Call it after everything that may run code of the program, before you use an instance again.
void checkPinned();

// Runs the work. Returns `gone` if the work ends because an instance was destroyed.
template <class Result, class Work>
Result recover(Result gone, Work&& work) {
    try {
        return std::forward<Work>(work)();
    } catch (const InstanceGone&) { return gone; }
}

// Writes the reason for a failure to stderr, because result codes do not contain it.
void logFailure(const char* where, const std::exception& reason);
