// The context menu of an edit. It leaves out commands that the edit does not allow now, such as Copy if no text is
// selected.
#pragma once

#include "platform/windows/choices.h"

void openEditMenu(PopupChoices& menu, WindowHandle edit, Point at);
