// Copying text from the edit, and pasting text into it. The edit is the window in which the user changes the current
// item.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <cstdint>
#include <functional>

bool isAllSelected(WindowHandle edit);  // false if there is no text

// Remembers what paste() needs to know about the text, such as the value of the item. The text may say less than this
// value: the year of a date may have only two digits. Call before the edit copies or cuts.
void rememberCopied(VX_INSTANCE& instance, WindowHandle edit);

// Handles messagePaste for the edit, and returns the answer to the message. If the field can have several lines, has a
// mask or is read-only, calls `passOn`, which lets the edit itself handle the message. Otherwise inserts the first line
// of the clipboard text. In a text column, it inserts all lines if the text was copied as a whole from a single-line
// field of this report.
std::intptr_t paste(VX_INSTANCE& instance, WindowHandle edit, const std::function<std::intptr_t()>& passOn);
