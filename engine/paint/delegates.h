// What painting asks of data entry. An instance points to who answers, in its PaintState. Rows count from 0.
#pragma once

#include "engine/model/instance.h"

class DeviceContext;

// Without a window nothing is current and nobody interrupts.
struct PaintEditDelegate {
    virtual ~PaintEditDelegate() = default;

    virtual bool hasFocus(VX_INSTANCE&) { return false; }
    virtual int currentRow(VX_INSTANCE&) { return -1; }
    virtual bool isCurrentItem(VX_INSTANCE&, const VX_GOB_COLUMN&, int /*row*/) { return false; }

    struct Button {
        bool isCurrent = false, isPressed = false;
    };
    virtual Button stateOf(VX_INSTANCE&, const VX_GOB_BUTTON&, int /*row*/) { return {}; }

    // Whether the mouse is over an object, and over which of its buttons.
    virtual bool isHot(VX_INSTANCE&, const VX_GOB&, int /*row*/, int /*part*/, Pane) { return false; }

    // Over the rows: the frame of the current item.
    virtual void drawFocus(VX_INSTANCE&, DeviceContext&, Pane) {}

    // Between objects of a long job, while messages are handled. False: stop.
    virtual bool mayGoOn(VX_INSTANCE&) { return true; }
};
void setPaintDelegate(VX_INSTANCE& instance, PaintEditDelegate& edit);
