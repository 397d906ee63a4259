// A list that opens at any position, and closes when an entry is chosen: for menus and the buttons of tool bars.
#pragma once

#include "platform/windows/lists.h"

constexpr int keyMenu = 93;
bool opensMenu(int key);     // whether the key opens the context menu: Menu or Shift+F10
WindowHandle openChoices();  // the list that is open now; 0 for none

// The list that a window opens, for example as a menu. The keyboard focus stays in that window, which has to pass its
// keys to key().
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
    bool key(int key);                   // false if the list is closed, and so does not need the key
    bool chosenIn(WindowHandle window);  // takes the chosen entry; false if `window` is not this list

private:
    WindowHandle list_ = 0;
    std::function<void(int)> take_;
};
