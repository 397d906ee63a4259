// Copying text from the edit, and pasting text into it. The edit is the window in which the user changes the current
// item.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <cstdint>
#include <functional>

bool isAllSelected(WindowHandle edit);  // false if there is no text

// Call before the edit copies or cuts. If the whole text of an item is selected, and the user has not changed it,
// remembers the value of the item. The copied text may say less: the year of a date may have only two digits.
void rememberCopied(VX_INSTANCE& instance, WindowHandle edit);

// Handles messagePaste for the edit, and returns the answer to the message. If the field can have several lines, has a
// mask or is read-only, calls `passOn`, which lets the edit itself handle the message. Otherwise inserts the first line
// of the clipboard text. It inserts all lines if the text was copied as a whole from a single-line field of this
// report.
std::intptr_t paste(VX_INSTANCE& instance, WindowHandle edit, const std::function<std::intptr_t()>& passOn);
