// The interface by which print jobs use the window of a report. PrintState::window points to the object that implements
// it.
#pragma once

#include "engine/model/instance.h"

// Reports without a window use the default implementations below.
struct PrintWindowDelegate {
    virtual ~PrintWindowDelegate() = default;
    // From begin() to end(), the window takes no input and keeps its picture.
    virtual void begin(VX_INSTANCE&, const Text& /*title*/, bool /*showsProgress*/) {}
    virtual void showProgress(VX_INSTANCE&, const Text&) {}
    virtual bool dispatchMessages(VX_INSTANCE&) { return true; }  // false if the program is to quit
    virtual void end(VX_INSTANCE&) {}
};
