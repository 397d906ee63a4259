// Copies from the edit, the window over the current item, and pastes into it.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <cstdint>
#include <functional>

bool isAllSelected(WindowHandle edit);  // false if there is no text

// Remembers what the copied text does not show: the value of the item, and whether its whole text was copied. Call
// before the edit copies or cuts.
void rememberCopied(VX_INSTANCE& instance, WindowHandle edit);

// Pastes the text of the clipboard, changed so that it suits the field. If the edit can do that by itself, `passOn`
// lets it handle the message. Returns the answer to the message.
std::intptr_t paste(VX_INSTANCE& instance, WindowHandle edit, const std::function<std::intptr_t()>& passOn);
