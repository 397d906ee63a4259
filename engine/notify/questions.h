// What events ask of the window. An instance points to who answers, in its NotifyState.
#pragma once

#include "engine/model/instance.h"
#include "orvex/events.h"

struct NotifyAsksWindow {
    virtual ~NotifyAsksWindow() = default;
    virtual bool send(VX_INSTANCE& instance, VX_EVENT event) = 0;  // to the window around it; false: there is none
    virtual bool isPopup(VX_INSTANCE& instance) = 0;
};
