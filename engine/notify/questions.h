// What events ask of the window. An instance points to who answers, in its NotifyState.
#pragma once

#include "engine/model/instance.h"
#include "orvex/events.h"

// Brings an event to the window that owns the report's window.
struct NotifyAsksWindow {
    virtual ~NotifyAsksWindow() = default;
    virtual bool send(VX_INSTANCE& instance, VX_EVENT event) = 0;  // false: nobody there, the host's function is called
};
