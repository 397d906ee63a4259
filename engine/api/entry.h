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

// Runs a worker for the host. A handle without an instance gives `missing`; an instance that the host destroys in an
// event, and a failure that nothing else answers, give -1, or null where a pointer is answered.
template <class Result, class Worker>
Result answerHost(const char* function, InstanceHandle handle, Result missing, Worker&& worker) {
    constexpr auto failed = [] {
        if constexpr (std::is_pointer_v<Result> || std::is_unsigned_v<Result>)
            return Result{};
        else
            return static_cast<Result>(Status::failed);
    };
    VX_INSTANCE* instance = instanceBehind(handle);
    if (!instance) return missing;
    try {
        Operation operation(*instance, Operation::StartedBy::host);
        if constexpr (std::is_same_v<std::invoke_result_t<Worker, VX_INSTANCE&>, Status>)
            return static_cast<Result>(std::forward<Worker>(worker)(*instance));
        else
            return std::forward<Worker>(worker)(*instance);
    } catch (const InstanceGone&) { return failed(); } catch (const std::exception& reason) {
        logFailure(function, reason);
        return failed();
    }
}
