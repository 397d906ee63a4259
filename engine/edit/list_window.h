// The list that a drop-down column opens: texts with one of them chosen. It never takes the focus.
#pragma once

#include "platform/windows/lists.h"

WindowHandle makeListWindow(WindowHandle owner, std::uint32_t style);
