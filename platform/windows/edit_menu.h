// What the right button offers in an edit: the commands that make sense just now, in a list at the mouse.
#pragma once

#include "platform/windows/window.h"

class EditMenu {
public:
    void open(WindowHandle edit, Point at);
    void close();
    void take(WindowHandle edit, WindowHandle part);  // a part of the edit tells that something was chosen in it

private:
    WindowHandle list_ = 0;
};
