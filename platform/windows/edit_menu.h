// The menu of an edit, which the right mouse button opens. It only has the commands that are possible now.
#pragma once

#include "platform/windows/choices.h"

void openEditMenu(PopupChoices& menu, WindowHandle edit, Point at);
