#include "engine/edit/list_window.h"

namespace {

constexpr std::u16string_view className = u"krvxlb100";

// Messages that programs know
enum ListMessage : unsigned {
    listAdd = messageUser + 1,
    listFind,
    listCount,
    listSelection,
    listReset = messageUser + 6,
    listSelect,
    listSort,
    listSelectPrefix = messageUser + 10,
    listMakeVisible,
    listFindPrefixBehind,
};

int selectPrefix(WindowHandle list, std::u16string_view typed, int behind) {
    const int found = findPrefixInList(list, typed, behind);
    const bool isWhole = found >= 0 && listTexts(list)[found] == typed;
    chooseInList(list, isWhole ? found : -1);
    return found;
}

std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const auto typed = [&] {
        const auto* text = reinterpret_cast<const char16_t*>(value);
        return text ? std::u16string_view(text) : std::u16string_view();
    };
    const auto number = static_cast<int>(word), count = static_cast<int>(listTexts(window).size());
    switch (message) {
        case listAdd:
            return addToList(window, typed());
        case listFind:
            return findInList(window, typed());
        case listCount:
            return count;
        case listSelection:
            return chosenInList(window);
        case listReset:
            setListTexts(window, {});
            return 0;
        case listSelect:
            if (number >= count) return -1;
            chooseInList(window, number);
            return 0;
        case listSort:
            setListTexts(window, listTexts(window));
            return 0;
        case listSelectPrefix:
            return selectPrefix(window, typed(), number - 1);
        case listMakeVisible:
            if (number >= count) return -1;
            makeVisibleInList(window, number);
            return 0;
        case listFindPrefixBehind:
            return findPrefixInList(window, typed(), chosenInList(window));
        default:
            return listProcedure(window, message, word, value);
    }
}

}  // namespace

WindowHandle makeListWindow(WindowHandle owner, std::uint32_t style) {
    if (!isWindowClass(className)) registerWindowClass({.name = className, .procedure = procedure});
    return createWindow({.className = className, .style = stylePopup | styleBorder | style, .parent = owner});
}
