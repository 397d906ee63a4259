// The interface by which painting gets the current item and the object under the mouse. PaintState::edit points to the
// object that implements it. Rows count from 0.
#pragma once

#include "engine/model/instance.h"

class DeviceContext;

// The defaults are for a report without a window.
struct PaintEditDelegate {
    virtual ~PaintEditDelegate() = default;

    virtual bool hasFocus(VX_INSTANCE&) { return false; }
    virtual int currentRow(VX_INSTANCE&) { return -1; }
    virtual bool isCurrentItem(VX_INSTANCE&, const VX_GOB_COLUMN&, int /*row*/) { return false; }

    struct Button {
        bool isCurrent = false, isPressed = false;
    };
    virtual Button stateOf(VX_INSTANCE&, const VX_GOB_BUTTON&, int /*row*/) { return {}; }

    // Whether the mouse is over an object. `part` is the index of a radio button in an item, and -1 for anything else.
    virtual bool isHot(VX_INSTANCE&, const VX_GOB&, int /*row*/, int /*part*/, Pane) { return false; }

    // Draws the focus rectangle of the current item. Called after the rows are painted.
    virtual void drawFocus(VX_INSTANCE&, DeviceContext&, Pane) {}

    // Called between the objects of a print job. Returns false if the user has cancelled it.
    virtual bool mayGoOn(VX_INSTANCE&) { return true; }
};
