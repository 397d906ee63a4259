// How a call of the host reaches an instance, and how every failure becomes a result code.
#pragma once

#include "engine/model/life.h"
#include "engine/notify/host_codes.h"

#include <exception>
#include <utility>

// The instance behind a handle of the host: its own, or that of the window that shows it. Null for any other value.
VX_INSTANCE* instanceBehind(InstanceHandle handle);

// Fills a buffer of the host. The text ends with a zero only when it is shorter.
void giveText(const Text& text, char16_t* buffer, int size);

// Runs the work for the host. An instance that the host destroys in an event, and a failure that nothing else answers,
// give the answer of a failure.
template <class Result, class Work>
Result guarded(const char* function, Work&& work) {
    try {
        return toHost<Result>(std::forward<Work>(work)());
    } catch (const InstanceGone&) { return toHost<Result>(Status::failed); } catch (const std::exception& reason) {
        logFailure(function, reason);
        return toHost<Result>(Status::failed);
    }
}

// Runs a worker on the instance behind a handle. A handle without one gives `missing`.
template <class Result, class Missing, class Worker>
Result answerHost(const char* function, InstanceHandle handle, Missing missing, Worker&& worker) {
    VX_INSTANCE* instance = instanceBehind(handle);
    if (!instance) return toHost<Result>(missing);
    return guarded<Result>(function, [&] {
        const Operation operation(*instance, Operation::StartedBy::host);
        return std::forward<Worker>(worker)(*instance);
    });
}
