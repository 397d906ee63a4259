// What the right button offers in an edit: the commands that make sense just now, in a list at the mouse.
#pragma once

#include "platform/windows/choices.h"

void openEditMenu(PopupChoices& menu, WindowHandle edit, Point at);
