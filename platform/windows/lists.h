// Lists of texts, one of which can be chosen: the class "listbox", and "combobox", which shows the chosen text and can
// open its list. If the user can also type other texts into a combo box, windowText() returns the text in its field.
//
// A list with stylePopup belongs to the window that has opened it, and never gets the focus. While the mouse button is
// down, the entry under the mouse is chosen. When the button is released, the list closes unless it has listStaysShown,
// and then notifies its owner.
#pragma once

#include "platform/windows/controls.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum ListStyle : std::uint32_t {
    listSorted = 1,
    listStaysShown = 2,
    listRightToLeft = 4,
    listOffers = 8,  // a click, Space or Enter takes an entry; the arrow keys only move in the list
};

enum DropDownStyle : std::uint32_t {
    dropDownTyped = 0x10,  // other texts can be typed, too; the parent then gets noticeChanged
    dropDownShown = 0x20,  // the list is always shown below the field, in which other texts can be typed
};

enum ListNotice {
    // The user has chosen an entry, maybe the same one as before, or has clicked an empty list with stylePopup. After
    // Esc in a drop-down list, there may be no chosen entry any more.
    noticeChosen = 1,
    // The user has double-clicked an entry, or an empty list. With listOffers: the user has clicked an entry, or
    // pressed Space or Enter.
    noticeTaken = 2,
};

void setListTexts(WindowHandle list, std::vector<Text> texts);
int addToList(WindowHandle list, std::u16string_view text);  // adds an entry at the end, and returns its index
const std::vector<Text>& listTexts(WindowHandle list);
int chosenInList(WindowHandle list);  // index of the chosen entry; -1 for none
void chooseInList(WindowHandle list, int number);
int findInList(WindowHandle list, std::u16string_view text);  // -1 if no entry has this text, or if the text is empty
// Finds the next entry after `behind` that begins with `typed`, in upper or lower case. If there is none up to the end
// of the list, continues at its beginning.
int findPrefixInList(WindowHandle list, std::u16string_view typed, int behind = -1);
// Finds the next entry that begins with a word. With a single letter, the search begins after the chosen entry, so that
// the same letter finds one entry after the other. With more letters, it begins at the chosen entry, which may already
// be the right one.
int findWordInList(WindowHandle list, std::u16string_view word);
int lineHeightOfList(WindowHandle list);
int linesShownInList(WindowHandle list);
void makeVisibleInList(WindowHandle list, int number);

// Returns by how many entries a key moves in a list: 1 for Down, `linesShown` for Page Down, `wholeList` for End, and
// the same numbers, but negative, for Up, Page Up and Home. Returns 0 for all other keys.
constexpr int wholeList = 1 << 30;
int stepInList(int key, int linesShown);

// Finds entries of a list by the letters that the user types. This is the whole rule:
//
// 1. The letters that the user types are the beginning of an entry. Backspace takes back the last letter. After a
//    click, or a key such as an arrow, the user begins a new word.
// 2. If no entry begins with all these letters, only the letters since the last pause are tried. A pause is a second
//    without a letter. If that fails, too, the new letter is tried alone in three cases, as the beginning of another
//    word: if it is the first letter after a pause, if it is the second letter of a word, or if all letters so far are
//    the same as the new one. Otherwise the new letter is ignored.
// 3. If no entry begins with the first letter of a word, the rest of the word chooses nothing, up to the next pause.
// 4. If the user pauses after the first letter, the second letter is tried the other way round: first alone, and then
//    together with the first letter. If a third letter follows, all three are first tried together.
class TypeAhead {
public:
    // Chooses the next entry that begins with the word, and returns false if there is none. An entry that is exactly
    // the word may be preferred, unless `isAgain` is true. The user has then typed the same letter again, to go through
    // all entries that begin with it.
    using Choose = std::function<bool(std::u16string_view word, bool isAgain)>;
    void type(char16_t character, const Choose& choose);
    // Whether to pass the character to type(); false, for example, for a space after a pause.
    bool takes(char16_t character) const;

private:
    struct Word {
        std::u16string letters;  // the letters so far; empty if no entry begins with the first one
        std::size_t older = 0;   // how many letters rule 2 can leave out; the user typed them before the last pause
    };
    Word goOn(char16_t letter, const Choose& choose) const;
    bool isAfterPause() const;

    static constexpr std::int64_t longestPause = 1000;  // milliseconds
    // The word as it was after each letter; Backspace removes the last one.
    std::vector<Word> words_;
    int text_ = 0;  // typingStep() when these words were typed; it changes when the user begins a new text
    std::int64_t typedAt_ = -longestPause;
};

// A picture in front of the text of each entry in a list.
struct ListPicture {
    int width = 0;
    std::function<void(DeviceContext& device, const Rect& place, int number)> draw;
};
void setListPicture(WindowHandle list, ListPicture picture);

// The procedure of lists. Other classes can use it for the messages that they don't handle themselves.
extern const WindowProcedure listProcedure;

// Returns the list that belongs to a combo box. Use it to set and read the entries.
WindowHandle listOfDropDown(WindowHandle comboBox);
