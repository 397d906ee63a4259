// Lists of texts with one of them chosen: the class "listbox", and "combobox", which shows the chosen text and opens
// its list below. In one that can be typed in, the text of the window is what stands there.
//
// A list that is a popup belongs to whoever opens it. It never takes the focus, follows the mouse while its button is
// held, and then hides and tells its owner.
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
    listOffers = 8,  // a control from which a click, Space or Enter takes a text; the arrow keys only move in it
};

enum DropDownStyle : std::uint32_t {
    dropDownTyped = 0x10,  // takes other texts as well, and tells noticeChanged while somebody types
    dropDownShown = 0x20,  // one of those whose list always stands below; texts are typed in the first line
};

enum ListNotice {
    noticeChosen = 1,  // a person chose another text, or in a popup any
    noticeTaken = 2,   // by a double click, or as an offer
};

void setListTexts(WindowHandle list, std::vector<Text> texts);
int addToList(WindowHandle list, std::u16string_view text);  // at the end; answers its number
const std::vector<Text>& listTexts(WindowHandle list);
int chosenInList(WindowHandle list);  // -1: none
void chooseInList(WindowHandle list, int number);
int findInList(WindowHandle list, std::u16string_view text);  // the whole text; -1: it is not there
int findPrefixInList(WindowHandle list, std::u16string_view typed, int behind = -1);  // in any case, around the end
int findWordInList(WindowHandle list, std::u16string_view word);  // the chosen one stays while it begins so
int lineHeightOfList(WindowHandle list);
int linesShownInList(WindowHandle list);
void makeVisibleInList(WindowHandle list, int number);

// How far a key goes in a list that shows so many lines, Home and End as far as there is; 0: it is no key of lists.
constexpr int wholeList = 1 << 30;
int stepInList(int key, int linesShown);

// Finds entries of a list by the letters that the user types. This is the whole rule:
//
// 1. The letters that the user types are the beginning of an entry, and Backspace takes back the last one.
// 2. A letter with which no entry goes on is ignored. But the second letter, the same letter again, and the first
//    letter after a pause of a second begin another word instead. If no entry begins with the first letter, the rest of
//    that word chooses nothing either.
// 3. If the user pauses after the first letter, the second one counts alone until a third shows that they are one word.
class TypeAhead {
public:
    // Chooses the next entry that begins with the word. Returns false if there is none. `isAgain` means that the word
    // is the same letter again. It goes round all entries that begin with it, even if one of them is just this letter.
    using Choose = std::function<bool(std::u16string_view word, bool isAgain)>;
    void type(char16_t character, const Choose& choose);
    bool takes(char16_t character) const;  // letters and Backspace, and spaces within a word

private:
    struct Word {
        std::u16string letters;  // empty if no entry begins with the first one
        std::size_t older = 0;   // how many of them were typed before the last pause
    };
    Word goOn(char16_t letter, const Choose& choose) const;
    bool isAfterPause() const;

    static constexpr std::int64_t longestPause = 1000;  // milliseconds
    std::vector<Word> words_;                           // after each letter
    int text_ = 0;                                      // the typingStep() of these letters
    std::int64_t typedAt_ = -longestPause;
};

// What stands in front of each text
struct ListPicture {
    int width = 0;
    std::function<void(DeviceContext& device, const Rect& place, int number)> draw;
};
void setListPicture(WindowHandle list, ListPicture picture);

// For classes with messages of their own, which hand on all others
extern const WindowProcedure listProcedure;

// Its texts, and which is chosen
WindowHandle listOfDropDown(WindowHandle comboBox);
