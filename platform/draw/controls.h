// How controls look: one drawing for the controls of windows and for those that a report paints into its rows.
#pragma once

#include "platform/draw/surface.h"

enum class ControlPart : std::uint8_t { pushButton, radioButton, checkBox, groupBox, dropDownButton, editFrame };

enum class CheckState : std::uint8_t { off, on, mixed };

struct ControlState {
    CheckState check = CheckState::off;
    bool hot = false;  // the mouse is over it
    bool pressed = false;
    bool disabled = false;
    bool focused = false;  // has the keyboard; a push button: is pressed by Enter
    bool readOnly = false;
};

void drawControl(DeviceContext& device, ControlPart part, const ControlState& state, const Rect& area);
// Check boxes and radio buttons have a size of their own, 13 pixels on a screen of 96 dots per inch. Others have none.
Size controlSize(ControlPart part, int dotsPerInch = 96);
// What the frame leaves for text.
Rect controlContent(ControlPart part, const Rect& area);
Color controlTextColor(ControlPart part, const ControlState& state);

// Two buttons, one above the other, that count a value up and down. `pressed` is 1 for the upper one, -1 for the other.
void drawSpinButtons(DeviceContext& device, const Rect& area, int pressed = 0, bool enabled = true);

// Signs, as large as the box allows.
void drawCheckMark(DeviceContext& device, const Rect& box, Color color);
enum class ArrowDirection : std::uint8_t { up, down, left, right };
void drawArrow(DeviceContext& device, const Rect& box, ArrowDirection direction, Color color);
