// Helpers for exported functions. They find the report for a handle, and turn every failure into a result code.
#pragma once

#include "engine/model/life.h"
#include "engine/notify/host_codes.h"

#include <exception>
#include <stdexcept>
#include <type_traits>
#include <utility>

// Finds a report by a handle from the program, which is that of the report or of its window. Returns null for any other
// value.
VX_INSTANCE* instanceBehind(InstanceHandle handle);

// Copies a text into a buffer of the program. There is a zero at the end only if the text is shorter than the buffer.
void giveText(const Text& text, char16_t* buffer, int size);

// Stores a result at an address from the program, unless the address is null.
template <class Place>
void tell(Place* place, auto answer) {
    if (place) *place = static_cast<Place>(answer);
}

// Returns the object to which a pointer from the program points. Throws an exception if the pointer is null, so that
// the exported function fails.
template <class T>
T& given(T* place) {
    if (!place) throw std::invalid_argument("a place or value is null");
    return *place;
}

// Runs the work of an exported function. Returns the code for Status::failed if the work throws an exception, for
// example because the program has destroyed a report that is needed.
template <class Result, class Work>
Result guarded(const char* function, Work&& work) {
    try {
        return toHost<Result>(std::forward<Work>(work)());
    } catch (const InstanceGone&) { return toHost<Result>(Status::failed); } catch (const std::exception& reason) {
        logFailure(function, reason);
        return toHost<Result>(Status::failed);
    }
}

// Runs the work of an exported function for an instance or a chart that was found by its handle. Returns `missing` if
// `subject` is null.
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
