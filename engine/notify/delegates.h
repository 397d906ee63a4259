// The interface by which events reach the window around a report. NotifyState::window points to the object that
// implements it.
#pragma once

#include "engine/model/instance.h"
#include "orvex/events.h"

struct NotifyWindowDelegate {
    virtual ~NotifyWindowDelegate() = default;
    // Sends the event to the window around the report. Returns false if there is none.
    virtual bool send(VX_INSTANCE& instance, VX_EVENT event) = 0;
    virtual bool isPopup(VX_INSTANCE& instance) = 0;
};
