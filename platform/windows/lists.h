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

// Letters that follow each other on a list are a word. Where no entry begins so, the next letter begins another word;
// but if that doesn't go on either, it was a slip. Whoever has typed three letters of an entry, or both of a short one,
// means it: only behind a pause does another word begin, and only if this one can't go on. Behind a pause a second
// letter is first taken for another word, and the third one tells.
class TypeAhead {
public:
    // The next entry that begins so is chosen. Answers its text; not given: there is none. The same letter again goes
    // round all that begin with it, also where one of them is just this letter.
    using Choose = std::function<Text(std::u16string_view word, bool isAgain)>;
    void type(char16_t letter, const Choose& choose);
    bool isBegun() const;

private:
    void goOn(char16_t letter, const Choose& choose);

    static constexpr std::int64_t longestPause = 1000;  // milliseconds
    struct Word {
        std::u16string typed;   // as far as it has chosen
        std::size_t older = 0;  // so many letters came before the last pause
        Text chosen;
    } word_;
    std::optional<Word> before_;  // which a slip may have ended
    bool hasSlipped_ = false;     // since the last pause: no other word begins
    bool isLost_ = false;         // until a pause: no entry begins with what was typed
    int text_ = 0;                // of the person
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
