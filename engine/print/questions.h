// What print jobs ask of the window. An instance points to who answers, in its PrintState.
#pragma once

#include "engine/model/instance.h"

// What a job asks of the window that shows the report.
struct PrintAsksWindow {
    virtual ~PrintAsksWindow() = default;
    virtual void begin(VX_INSTANCE&, const Text& /*title*/, bool /*showsProgress*/) {}  // it takes no input from now on
    virtual void showProgress(VX_INSTANCE&, const Text&) {}
    virtual bool dispatchMessages(VX_INSTANCE&) { return true; }  // false: the program is to end
    virtual void end(VX_INSTANCE&) {}
};
