// A list that opens at a place and goes when something was chosen: menus, and what a button of a bar offers.
#pragma once

#include "platform/windows/lists.h"

constexpr int keyMenu = 93;
bool opensMenu(int key);     // at the caret: the Menu key, or Shift+F10
WindowHandle openChoices();  // the list that is open now; 0 for none

// The keys stay with the window that opened it, which hands them on.
class PopupChoices {
public:
    PopupChoices() = default;
    ~PopupChoices() { close(); }
    PopupChoices(const PopupChoices&) = delete;
    PopupChoices& operator=(const PopupChoices&) = delete;

    void open(WindowHandle owner, Point screen, std::vector<Text> texts, std::function<void(int)> take,
              const ListPicture& picture = {}, int minWidth = 0);
    void close();
    bool isOpen() const { return isWindow(list_); }
    bool key(int key);                   // false: it is closed, and the key means something else
    bool chosenIn(WindowHandle window);  // false: the message came from another window

private:
    WindowHandle list_ = 0;
    std::function<void(int)> take_;
};
