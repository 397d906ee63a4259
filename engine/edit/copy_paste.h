// Copies text from the edit and pastes text into it. The edit is the window in which the user changes the current item.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <cstdint>
#include <functional>

bool isAllSelected(WindowHandle edit);  // false if there is no text

// Remembers what the copied text does not show: the value of the item, and whether its whole text was copied. Call
// before the edit copies or cuts.
void rememberCopied(VX_INSTANCE& instance, WindowHandle edit);

// Handles messagePaste for the edit. If the field has several lines or a mask, or is read-only, calls `passOn`, which
// lets the edit itself handle the message. Otherwise inserts the text of the clipboard, changed so that it suits a
// single line. Returns the answer to the message.
std::intptr_t paste(VX_INSTANCE& instance, WindowHandle edit, const std::function<std::intptr_t()>& passOn);
