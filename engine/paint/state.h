// What the paint room keeps with an instance, and what it asks of the window that shows the report.
#pragma once

#include "engine/layout/bands.h"
#include "engine/model/column_object.h"
#include "engine/paint/picture_store.h"

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

// Without a window nothing is current and nobody interrupts.
struct PaintWindow {
    virtual ~PaintWindow() = default;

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

// What marks the current row at its left edge.
struct RowIndicator {
    enum class Kind : std::uint8_t { none, focusRectangle, picture };
    Kind kind = Kind::none;
    Bitmap picture;
    Point offset;
};

struct PaintState {
    PaintWindow* window;  // never null
    RowIndicator indicator;
    PictureStore pictures;

    // Pictures from the web: the program fetches each once and names the file that holds it.
    std::function<Text(VX_INSTANCE& instance, const Text& address)> fetch;
    std::unordered_map<Text, Text> fetched;

    PaintState();
};
PaintState& paintState(VX_INSTANCE& instance);
