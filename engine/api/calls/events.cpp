// The functions by which a program receives events and answers them.
#include "engine/api/functions.h"
#include "engine/notify/notify.h"

namespace {

int setFunction(VX_INSTANCE& instance, VX_NOTIFY_FUNC function) {
    notifyState(instance).function = function;
    return 0;
}

int setMasks(VX_INSTANCE& instance, std::uint32_t first, std::uint32_t second) {
    NotifyState& state = notifyState(instance);
    state.masks[0] = first;
    state.masks[1] = second;
    return 0;
}

std::intptr_t* arguments(VX_INSTANCE& instance) { return notifyState(instance).slots.data(); }

int setAnswer(VX_INSTANCE& instance, int answer) {
    notifyState(instance).answer = answer;
    return 0;
}

}  // namespace

ORVEX_FUNCTION(std::intptr_t, DS_SetNotifyFunc, 0, setFunction, (VX_NOTIFY_FUNC function), (function))
ORVEX_FUNCTION(int, vxSetEventFlags, -5, setMasks, (std::uint32_t first, std::uint32_t second), (first, second))
ORVEX_FUNCTION(std::intptr_t*, vxGetNotifyArgs, nullptr, arguments, (), ())
ORVEX_FUNCTION(int, vxSetRC, -5, setAnswer, (int answer), (answer))
