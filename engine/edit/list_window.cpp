#include "engine/edit/list_window.h"

#include <algorithm>

namespace {

constexpr std::u16string_view className = u"krvxlb100";

// Programs send these messages, so their numbers cannot change.
enum ListMessage : unsigned {
    listAdd = messageUser + 1,
    listFind,
    listCount,
    listSelection,
    listSelectedText,
    listReset,
    listSelect,
    listSort,
    listFindCharacter,
    listSelectPrefix,
    listMakeVisible,
    listFindPrefixBehind,
};

int findFrom(WindowHandle list, std::u16string_view text, int first) {
    const auto& texts = listTexts(list);
    for (int number = std::max(0, first); !text.empty() && number < static_cast<int>(texts.size()); ++number)
        if (texts[number] == text) return number;
    return -1;
}

int copySelected(WindowHandle list, char16_t* to) {
    const int chosen = chosenInList(list);
    const Text text = chosen < 0 ? Text() : listTexts(list)[chosen];
    *std::ranges::copy(text.view(), to).out = 0;
    return chosen < 0 ? -1 : static_cast<int>(text.size());
}

int selectPrefix(WindowHandle list, std::u16string_view typed, int first) {
    int found = findPrefixInList(list, typed, std::max(0, first) - 1);
    if (found < first) found = -1;  // the search has continued at the start of the list
    const bool isWhole = found >= 0 && listTexts(list)[found] == typed;
    chooseInList(list, isWhole ? found : -1);
    return found;
}

// Finds the next entry after the chosen one that begins with the typed text. If the text is a single letter, the search
// continues at the start of the list, so that typing the letter again and again goes through all entries that begin
// with it. Otherwise the search ends with the last entry.
int findPrefixBehind(WindowHandle list, std::u16string_view typed) {
    const int chosen = chosenInList(list), found = findPrefixInList(list, typed, chosen);
    return found > chosen || (typed.size() == 1 && found < chosen) ? found : -1;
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
            return findFrom(window, typed(), number);
        case listCount:
            return count;
        case listSelection:
            return chosenInList(window);
        case listSelectedText:
            return value ? copySelected(window, reinterpret_cast<char16_t*>(value)) : -1;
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
        case listFindCharacter: {
            const auto character = static_cast<char16_t>(word);
            return findPrefixInList(window, {&character, 1}, chosenInList(window));
        }
        case listSelectPrefix:
            return selectPrefix(window, typed(), number);
        case listMakeVisible:
            if (number >= count) return -1;
            makeVisibleInList(window, number);
            return 0;
        case listFindPrefixBehind:
            return findPrefixBehind(window, typed());
        default:
            return listProcedure(window, message, word, value);
    }
}

}  // namespace

WindowHandle makeListWindow(WindowHandle owner, std::uint32_t style) {
    if (!isWindowClass(className)) registerWindowClass({.name = className, .procedure = procedure});
    return createWindow({.className = className, .style = stylePopup | styleBorder | style, .parent = owner});
}
