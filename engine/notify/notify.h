// Events: how the engine tells the program what happens, and gets its answer.
//
// The program handles an event inside vxNotifyHost(), and may destroy any instance there. If the operation that runs
// now has pinned that instance, vxNotifyHost() throws InstanceGone (see engine/model/life.h). So the code after the
// call need not check whether its instances still exist.
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "orvex/events.h"
#include "platform/text/text.h"

#include <array>
#include <concepts>
#include <cstdint>
#include <initializer_list>

// A number, or a text that stays valid until the event is over.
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

struct NotifyWindowDelegate;  // delegates.h

struct NotifyState {
    std::array<std::intptr_t, 6> slots{};
    int answer = 0;
    std::uint32_t masks[2] = {0xFFFFFFFF, 0xFFFFFFFF};  // which events to send, as the bits in VX_EVENT_LIST
    VX_NOTIFY_FUNC function = nullptr;
    NotifyWindowDelegate* window = nullptr;
};

NotifyState& notifyState(VX_INSTANCE& instance);

// Whether the program wants this event. Check it first if the arguments are costly to prepare.
bool hostWants(VX_INSTANCE& instance, VX_EVENT event);

// Sends an event and returns the program's answer. Returns 0 if the program does not want the event, or if nothing
// receives events of this report.
int vxNotifyHost(VX_INSTANCE& instance, VX_EVENT event, std::initializer_list<EventArgument> arguments = {});

// Tells the program what the engine is doing, as a text for its status line.
void vxNotifyHostMessage(VX_INSTANCE& instance, MessageName message);
