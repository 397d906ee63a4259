// The context menu of an edit. It only has the commands that are possible now.
#pragma once

#include "platform/windows/choices.h"

void openEditMenu(PopupChoices& menu, WindowHandle edit, Point at);
