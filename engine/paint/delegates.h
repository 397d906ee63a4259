// What engine/paint needs from engine/edit, for example which item is current. PaintState::edit points to the object
// that implements this interface. Rows count from 0.
#pragma once

#include "engine/model/instance.h"

class DeviceContext;

// Reports without a window use the default implementations below.
struct PaintEditDelegate {
    virtual ~PaintEditDelegate() = default;

    virtual bool hasFocus(VX_INSTANCE&) { return false; }
    virtual int currentRow(VX_INSTANCE&) { return -1; }
    virtual bool isCurrentItem(VX_INSTANCE&, const VX_GOB_COLUMN&, int /*row*/) { return false; }

    struct Button {
        bool isCurrent = false, isPressed = false;
    };
    virtual Button stateOf(VX_INSTANCE&, const VX_GOB_BUTTON&, int /*row*/) { return {}; }

    // Whether the mouse is over a column or button, or over one of a column's radio buttons. `part` is the index of the
    // radio button, or -1 for the column or button itself.
    virtual bool isHot(VX_INSTANCE&, const VX_GOB&, int /*row*/, int /*part*/, Pane) { return false; }

    // Draws the frame of the current item on top of the rows.
    virtual void drawFocus(VX_INSTANCE&, DeviceContext&, Pane) {}

    // Called between the objects of a print job. Returns false if the job was cancelled. For a report without a window,
    // such as a nested report, always returns true.
    virtual bool mayGoOn(VX_INSTANCE&) { return true; }
};
void setPaintDelegate(VX_INSTANCE& instance, PaintEditDelegate& edit);
