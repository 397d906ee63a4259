// Draws buttons, check boxes and other controls: for windows, and for reports, which paint them into their rows.
#pragma once

#include "platform/draw/surface.h"

enum class ControlPart : std::uint8_t { pushButton, radioButton, checkBox, groupBox, dropDownButton, editFrame };

enum class CheckState : std::uint8_t { off, on, mixed };

struct ControlState {
    CheckState check = CheckState::off;
    bool hot = false;  // the mouse is over the control
    bool pressed = false;
    bool disabled = false;
    bool focused = false;  // highlighted as with the keyboard focus; also set for the default button of a dialog
    bool readOnly = false;
};

void drawControl(DeviceContext& device, ControlPart part, const ControlState& state, const Rect& area);
// Returns the size of a check box or radio button, which is 13 pixels at 96 dots per inch. Returns 0, 0 for other
// controls, because they can have any size.
Size controlSize(ControlPart part, int dotsPerInch = 96);
// Returns the part of a control that is inside its frame, for the text.
Rect controlContent(ControlPart part, const Rect& area);
Color controlTextColor(ControlPart part, const ControlState& state);

// Draws two buttons, one above the other, that increase and decrease a value. `pressed` is 1 if the upper one is
// pressed, and -1 if the lower one is.
void drawSpinButtons(DeviceContext& device, const Rect& area, int pressed = 0, bool enabled = true);

// These functions draw icons as large as fit into the box.
void drawCheckMark(DeviceContext& device, const Rect& box, Color color);
enum class ArrowDirection : std::uint8_t { up, down, left, right };
void drawArrow(DeviceContext& device, const Rect& box, ArrowDirection direction, Color color);
