// A list of texts that a drop-down column opens. It never takes the focus.
#pragma once

#include "platform/windows/lists.h"

WindowHandle makeListWindow(WindowHandle owner, std::uint32_t style);
