#include "engine/notify/notify.h"

#include "engine/messages/messages.h"
#include "engine/notify/delegates.h"

#include <algorithm>
#include <string_view>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>

#include <cstdio>
#include <cstdlib>
#endif

namespace {

struct EventRow {
    VX_EVENT event;
    int mask;
    std::uint32_t bit;
    std::string_view arguments;
};

constexpr EventRow events[] = {
#define VX_EVENT_ROW(name, code, mask, bit, arguments) {VX_EVENT_##name, mask, bit, arguments},
    VX_EVENT_LIST(VX_EVENT_ROW)
#undef VX_EVENT_ROW
};

#ifdef __SANITIZE_ADDRESS__
// Aborts if the arguments are not those of VX_EVENT_LIST. Programs rely on that list, and would crash if they used a
// number as the address of a text.
void mustBeAsListed(VX_EVENT event, std::initializer_list<EventArgument> arguments) {
    const auto row = std::ranges::find(events, event, &EventRow::event);
    const auto isListed = [](const EventArgument& argument, char kind) { return argument.isText() == (kind != 'n'); };
    if (row != std::end(events) && std::ranges::equal(arguments, row->arguments, isListed)) return;
    std::fprintf(stderr, "Event 0x%X has other arguments than VX_EVENT_LIST says:\n", static_cast<unsigned>(event));
    __sanitizer_print_stack_trace();
    std::abort();
}
#endif

bool isSwitchedOn(const NotifyState& state, VX_EVENT event) {
    const auto row = std::ranges::find(events, event, &EventRow::event);
    if (row == std::end(events) || row->mask == 0) return true;
    return (state.masks[row->mask - 1] & row->bit) != 0;
}

// Sends an event to the window around the report. If there is none, it goes to the function of the program, which gets
// 10 as the number of the control if the report is a popup.
void deliver(VX_INSTANCE& instance, const NotifyState& state, VX_EVENT event) {
    if (state.window && state.window->send(instance, event)) return;
    if (!state.function) return;
    const std::uintptr_t control = state.window && state.window->isPopup(instance) ? 10 : 0;
    state.function(instance.handle, VX_COMMAND, static_cast<std::uintptr_t>(event) << 16 | control, instance.handle,
                   instance.hostContext);
}

}  // namespace

NotifyState& notifyState(VX_INSTANCE& instance) { return instance.notify ? *instance.notify : instance.notify.make(); }

bool hostWants(VX_INSTANCE& instance, VX_EVENT event) {
    const NotifyState& state = notifyState(instance);
    return (state.window || state.function) && isSwitchedOn(state, event);
}

int vxNotifyHost(VX_INSTANCE& instance, VX_EVENT event, std::initializer_list<EventArgument> arguments) {
#ifdef __SANITIZE_ADDRESS__
    mustBeAsListed(event, arguments);
#endif
    if (!hostWants(instance, event)) return 0;

    Operation operation(instance);  // keeps the state in memory, even if the program destroys the report
    NotifyState& state = *instance.notify;
    std::ranges::transform(arguments, state.slots.begin(), &EventArgument::slot);
    // The program may cause another event before it answers this one. Each event has an answer of its own.
    const int outer = std::exchange(state.answer, 0);
    deliver(instance, state, event);
    const int answer = std::exchange(state.answer, outer);
    state.slots.fill(0);
    checkPinned();
    return answer;
}

void vxNotifyHostMessage(VX_INSTANCE& instance, MessageName message) {
    vxNotifyHost(instance, VX_EVENT_STATUS_TEXT, {Text(messageTemplate(message))});
}
