/*
 * Opens a list box as a pop-up window, sized to its texts and moved onto the screen, and reports
 * the chosen entry through a callback. The owner passes its keys to key(), which moves the choice,
 * takes it or closes the list. Both Enter and an outside call end in chosenIn(), which runs the
 * callback once.
 */
#include "platform/windows/choices.h"

#include "platform/windows/control_base.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Not reset when the list closes; openChoices() checks that the window still exists.
WindowHandle opened = 0;

}  // namespace

bool opensMenu(int key) {
    constexpr int keyF10 = keyF1 + 9;
    return key == keyMenu || (key == keyF10 && isKeyDown(keyShift));
}
WindowHandle openChoices() { return isWindow(opened) ? opened : 0; }

void PopupChoices::open(WindowHandle owner, Point screen, std::vector<Text> texts, std::function<void(int)> take,
                        const ListPicture& picture, int minWidth) {
    constexpr int maxLines = 20, around = 6;
    close();
    const FontHandle font = prepareFont({});
    double width = 0;
    for (const Text& text : texts) width = std::max(width, font->widthOf(text));
    // An empty list still gets one line of height. With 25 texts, 20 lines are shown and the width
    // grows by a scroll bar.
    const int lines = std::clamp(static_cast<int>(texts.size()), 1, maxLines);
    const int bar = static_cast<int>(texts.size()) > maxLines ? scrollBarWidth : 0;
    list_ = createWindow({.className = u"listbox", .style = std::uint32_t{stylePopup} | styleBorder, .parent = owner});
    take_ = std::move(take);
    const Size size = {std::max(minWidth, static_cast<int>(std::ceil(width)) + picture.width + bar + 4 * around),
                       lines * lineHeightOfList(list_) + 2 * borderWidth};
    setListTexts(list_, std::move(texts));
    setListPicture(list_, picture);
    moveWindow(list_, movedOnto(screenAt(screen), rectAt(screen, size)));
    showWindow(list_, true, false);
    opened = list_;
}

void PopupChoices::close() {
    take_ = {};
    if (const WindowHandle list = std::exchange(list_, 0)) destroyWindow(list);
}

bool PopupChoices::key(int key) {
    if (!isOpen()) return false;
    const int last = static_cast<int>(listTexts(list_).size()) - 1, now = chosenInList(list_);
    if (const int step = stepInList(key, linesShownInList(list_)))
        chooseInList(list_, std::clamp(now + step, 0, last));
    else if (key == keyEnter && now >= 0)
        chosenIn(list_);
    else if (key != keyShift && key != keyControl)
        close();
    return true;
}

// Takes the chosen entry. The list is closed first, because the entry may open another list or destroy the owner.
bool PopupChoices::chosenIn(WindowHandle window) {
    if (!list_ || window != list_) return false;
    const int number = chosenInList(list_);
    // Has to come before close(), which clears take_. The callback may destroy this object, so no
    // member is used after it.
    const auto take = std::exchange(take_, {});
    close();
    if (take && number >= 0) take(number);
    return true;
}
