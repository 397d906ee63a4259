// How a call of the host reaches an instance, and how every failure becomes a result code.
#pragma once

#include "engine/model/life.h"
#include "engine/notify/host_codes.h"

#include <exception>
#include <stdexcept>
#include <type_traits>
#include <utility>

// The instance behind a handle of the host: its own, or that of the window that shows it. Null for any other value.
VX_INSTANCE* instanceBehind(InstanceHandle handle);

// Fills a buffer of the host. The text ends with a zero only when it is shorter.
void giveText(const Text& text, char16_t* buffer, int size);

// Fills a place of the host, if it gave one.
template <class Place>
void tell(Place* place, auto answer) {
    if (place) *place = static_cast<Place>(answer);
}

// What the host must give. Without it the call ends as one that failed.
template <class T>
T& given(T* place) {
    if (!place) throw std::invalid_argument("a place or value is null");
    return *place;
}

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

// Runs a worker on what was found behind a handle, an instance or a chart. Null gives `missing`.
template <class Result, class Subject, class Missing, class Worker>
Result answerWith(const char* function, const Subject& subject, Missing missing, Worker&& worker) {
    if (!subject) return toHost<Result>(missing);
    return guarded<Result>(function, [&] {
        Operation operation(Operation::StartedBy::host);
        if constexpr (std::is_same_v<Subject, VX_INSTANCE*>) operation.pin(*subject);
        return std::forward<Worker>(worker)(*subject);
    });
}
template <class Result, class Missing, class Worker>
Result answerHost(const char* function, InstanceHandle handle, Missing missing, Worker&& worker) {
    return answerWith<Result>(function, instanceBehind(handle), missing, std::forward<Worker>(worker));
}
