// Events: how every room tells the host what happens, and hears its answer.
//
// The host's code runs inside vxNotifyHost and may destroy any instance. When something that the innermost operation
// pinned is gone afterwards, InstanceGone is thrown, so the code behind the call can go on without asking.
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "orvex/events.h"
#include "platform/text/text.h"

#include <array>
#include <concepts>
#include <cstdint>
#include <initializer_list>

// A number, or a text that is kept until the event is over.
class EventArgument {
public:
    EventArgument(std::integral auto number) : number_(static_cast<std::intptr_t>(number)) {}
    EventArgument(Text text) : text_(std::move(text)), isText_(true) {}

    bool isText() const { return isText_; }
    std::intptr_t slot() const { return isText_ ? reinterpret_cast<std::intptr_t>(text_.c_str()) : number_; }

private:
    std::intptr_t number_ = 0;
    Text text_;
    bool isText_ = false;
};

struct NotifyAsksWindow;  // questions.h

struct NotifyState {
    std::array<std::intptr_t, 6> slots{};
    int answer = 0;
    std::uint32_t masks[2] = {0xFFFFFFFF, 0xFFFFFFFF};  // all are sent until the host chooses
    VX_NOTIFY_FUNC function = nullptr;
    NotifyAsksWindow* window = nullptr;
};

NotifyState& notifyState(VX_INSTANCE& instance);

// Whether the host asked for the event; for callers that must prepare costly arguments.
bool hostWants(VX_INSTANCE& instance, VX_EVENT event);

// The answer of the host; 0 when it did not ask for the event or nobody is there.
int vxNotifyHost(VX_INSTANCE& instance, VX_EVENT event, std::initializer_list<EventArgument> arguments = {});

// What the engine is at, for a status line: the number of a message.
void vxNotifyHostMessage(VX_INSTANCE& instance, MessageName message);
