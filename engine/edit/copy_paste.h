// Copying text from the edit, and pasting text into it. The edit is the window in which the user changes the current
// item.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <cstdint>
#include <functional>

bool isAllSelected(WindowHandle edit);  // false if there is no text

// If the whole text is selected, usually remembers it together with the value of the item, because the copied text may
// say less. Call before the edit copies or cuts.
void rememberCopied(VX_INSTANCE& instance, WindowHandle edit);

// Handles messagePaste for the edit. If the field can have several lines or has a mask, or is read-only, calls
// `passOn`, which lets the edit itself handle the message. Otherwise inserts the text of the clipboard, usually only
// its first line. Returns the answer to the message.
std::intptr_t paste(VX_INSTANCE& instance, WindowHandle edit, const std::function<std::intptr_t()>& passOn);
