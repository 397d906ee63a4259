// How a call of the host reaches an instance, and how every failure becomes a result code.
#pragma once

#include "engine/model/life.h"

#include <exception>
#include <type_traits>
#include <utility>

// What functions answer to the host when they fail.
enum class [[nodiscard]] Status : int{
    ok = 0,           badRow = -1,      failed = -1,    badColumn = -2,   noCurrentItem = -3,
    wrongType = -4,   badArgument = -5, isNull = -6,    notCompiled = -7, cancelled = -9,
    noInstance = -13, noGraph = -14,    badIndex = -15,
};

// The instance behind a handle of the host: its own, or that of the window that shows it. Null for any other value.
VX_INSTANCE* instanceBehind(InstanceHandle handle);

// Fills a buffer of the host. The text ends with a zero only when it is shorter.
void giveText(const Text& text, char16_t* buffer, int size);

// What a function answers when it fails: -1, or null and 0 where -1 could be taken for an answer.
template <class Result>
constexpr Result failedAnswer() {
    if constexpr (std::is_integral_v<Result> && std::is_signed_v<Result>)
        return static_cast<Result>(Status::failed);
    else
        return Result{};
}

// Runs the work for the host. An instance that the host destroys in an event, and a failure that nothing else answers,
// give the answer of a failure.
template <class Result, class Work>
Result guarded(const char* function, Work&& work) {
    try {
        return static_cast<Result>(std::forward<Work>(work)());
    } catch (const InstanceGone&) { return failedAnswer<Result>(); } catch (const std::exception& reason) {
        logFailure(function, reason);
        return failedAnswer<Result>();
    }
}

// Runs a worker on the instance behind a handle. A handle without one gives `missing`.
template <class Result, class Worker>
Result answerHost(const char* function, InstanceHandle handle, Result missing, Worker&& worker) {
    VX_INSTANCE* instance = instanceBehind(handle);
    if (!instance) return missing;
    return guarded<Result>(function, [&] {
        const Operation operation(*instance, Operation::StartedBy::host);
        return std::forward<Worker>(worker)(*instance);
    });
}
