/*
 * Shows a scrolling list of texts and turns the mouse, the wheel, keys and typed letters into one
 * chosen entry. User input ends in choose(), which scrolls the entry into view through show() and
 * updateBar(); the callers of choose() then decide whether the parent is notified. Pressing the
 * mouse button starts a phase with capture and a timer, which leftUp() ends. The free functions
 * look up the control behind a handle and do nothing, or return a neutral value, if there is none.
 * TypeAhead turns letters into words to search for, and leaves the search itself to a callback.
 */
#include "platform/windows/lists.h"

#include "platform/text/unicode.h"
#include "platform/values/collation.h"
#include "platform/windows/control_base.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr int scrollTimer = 2, scrollDelay = 100, linesByWheel = 3;

struct ListBox final : WindowControl {
    using WindowControl::WindowControl;

    AccessibleRole role() const override { return AccessibleRole::list; }
    std::vector<Text> entries() const override { return texts; }
    int chosenEntry() const override { return chosen; }
    void takeEntry(int number) override {
        choose(number);
        notifyParent(window, noticeChosen);
    }

    // Read once when the control is created, so a later change of the window style has no effect
    // here.
    const std::uint32_t style = styleOf(window);
    std::vector<Text> texts;
    ListPicture picture;
    // `top` is the first visible entry, and updateBar() keeps it in range. `chosen` is -1 or an
    // index below count().
    int top = 0, chosen = -1;
    bool tracks = false;
    int pressed = -1;  // the chosen entry after the mouse button was pressed
    TypeAhead word;

    bool isPopup() const { return (style & stylePopup) != 0; }
    bool offers() const { return (style & listOffers) != 0; }
    // Painting, scrolling and the search for the entry under the mouse all use this height, so
    // they must go on sharing it.
    int lineHeight() const { return font->metrics().lineHeight() + 1; }
    // At least 1, so that Page Up and Page Down still move in a very low window. With a height of
    // 50 and lines of 16 the result is 3; the partly visible fourth line is not counted.
    int linesShown() const { return std::max(1, clientRect(window).height() / lineHeight()); }
    int count() const { return static_cast<int>(texts.size()); }

    // Must run after each change of `top`, the number of entries, the font or the size. With 10
    // entries and 4 visible lines, `most` is 6, so a `top` of 8 becomes 6.
    void updateBar() {
        const int page = linesShown(), most = std::max(0, count() - page);
        top = std::clamp(top, 0, most);
        setScrollBar(window, ScrollDirection::vertical, {0, std::max(0, count() - 1), page, top, most > 0});
        invalidate(window);
    }
    // Returns true only if it accepted a new number, and callers use that to avoid needless
    // notices. A number beyond the end is refused, a negative one removes the choice. It never
    // notifies the parent itself.
    bool choose(int number) {
        if (number == chosen || number >= count()) return false;
        chosen = std::max(-1, number);
        show(chosen);
        invalidate(window);
        return true;
    }
    // Scrolls no further than needed. With `top` 2 and 4 visible lines, entry 7 gives a `top` of
    // 4, so that it becomes the last full line. The number -1 scrolls to the beginning.
    void show(int number) {
        const int page = linesShown();
        if (number < top) top = std::max(0, number);
        if (number >= top + page) top = number - page + 1;
        updateBar();
    }
    // `top` may leave its range here, for example with scrollBottom, because updateBar() clamps it
    // afterwards. `position` counts only for the two thumb codes.
    void scroll(int code, int position) {
        const int page = linesShown();
        switch (code) {
            case scrollLineUp:
                --top;
                break;
            case scrollLineDown:
                ++top;
                break;
            case scrollPageUp:
                top -= page;
                break;
            case scrollPageDown:
                top += page;
                break;
            case scrollThumb:
            case scrollTrack:
                top = position;
                break;
            case scrollTop:
                top = 0;
                break;
            case scrollBottom:
                top = count();
                break;
            default:
                return;
        }
        updateBar();
    }
    void paint() override {
        WindowPaint painting(window);
        DeviceContext& device = painting.device;
        const Rect client = clientRect(window);
        device.fill(client, systemColor(colorWindow));
        device.setFont(font);
        device.setOpaque(false);
        const unsigned format = textSingleLine | textMiddle | textNoMnemonics |
                                (style & listRightToLeft ? textRight | textRightToLeft : unsigned{textLeft});
        // In a list with listOffers, the chosen entry is only the position from which the arrow keys continue. So it is
        // marked only if the list has the focus.
        const bool isEnabledNow = isEnabled(window),
                   marksChosen = isEnabledNow && (!offers() || focusWindow() == window);
        // Goes one line beyond linesShown(), so that a partly visible line at the bottom is
        // painted, too.
        for (int i = top; i < std::min(count(), top + linesShown() + 1); ++i) {
            const Rect line = {0, (i - top) * lineHeight(), client.right, (i - top + 1) * lineHeight()};
            const bool isMarked = i == chosen && marksChosen;
            if (isMarked) device.fill(line, systemColor(colorHighlight));
            device.setTextColor(systemColor(isMarked       ? colorHighlightText
                                            : isEnabledNow ? colorWindowText
                                                           : colorGrayText));
            drawItem(device, i, line.grownBy(-3, 0), format);
        }
    }
    // Sets neither font nor text color, so the caller must have prepared the device. `number` must
    // be the index of an existing entry.
    void drawItem(DeviceContext& device, int number, Rect place, unsigned format) const {
        constexpr int gap = 4;
        if (picture.draw) {
            const KeepState keep(device);
            picture.draw(device, Rect{place.left, place.top, place.left + picture.width, place.bottom}.grownBy(0, -2),
                         number);
            place.left += picture.width + gap;
        }
        drawText(device, texts[number], place, format);
    }
    // Chooses the entry under the mouse, or the last one if the mouse is in the empty area below it. If the mouse is
    // above or below the list, chooses the next entry that is not visible, so that the list scrolls while the button is
    // down.
    bool follow(int y) {
        // With `top` 5, 4 visible lines of 16 pixels and a height of 70, y = 40 gives entry 7, y =
        // -3 gives 4 and y = 80 gives 9.
        const int line = y < 0                              ? top - 1
                         : y >= clientRect(window).height() ? top + linesShown()
                                                            : top + y / lineHeight();
        // The test for an empty list must come first, because std::clamp must not get an upper
        // limit below the lower one.
        return count() > 0 && choose(std::clamp(line, 0, count() - 1));
    }

    void fontChanged() override { updateBar(); }
    void sizeChanged() override { updateBar(); }
    bool canBeActivated() const override { return !isPopup(); }

    void scrolled(ScrollDirection direction, int code, int position) override {
        if (direction == ScrollDirection::vertical) scroll(code, position);
    }
    bool wheelTurned(int way) override {
        for (int i = 0; i < linesByWheel; ++i) scroll(way > 0 ? scrollLineUp : scrollLineDown, 0);
        return true;
    }

    void leftDown(Point at) override {
        if (!isPopup()) setFocus(window);
        tracks = true;
        setCapture(window);
        // A resting mouse sends no messages. The timer repeats follow() meanwhile, so the list
        // goes on scrolling while the mouse is held outside it.
        setTimer(window, scrollTimer, scrollDelay);
        const bool isOther = follow(at.y);
        // Remembered after follow(), so leftUp() reports only what dragging has changed since. A
        // click on entry 5 is notified here at once; if the mouse is then dragged to 7, leftUp()
        // notifies again.
        pressed = chosen;
        if (isOther && !isPopup() && !offers()) notifyParent(window, noticeChosen);
    }
    void leftDouble(Point at) override {
        leftDown(at);
        if (isPopup() || offers()) return;
        // The parent may show a dialog. Release the mouse first, otherwise the list would go on following it.
        leftUp(at);
        notifyParent(window, noticeTaken);
    }
    void mouseMoved(Point at) override {
        if (tracks) follow(at.y);
    }
    void timerRang() override {
        if (tracks) follow(toClient(window, cursorPosition()).y);
    }
    void leftUp(Point) override {
        killTimer(window, scrollTimer);
        // Ends here if no press is being followed, as for the real release after leftDouble(),
        // which has already called leftUp() itself.
        if (!std::exchange(tracks, false)) return;
        releaseCapture();
        if (offers() && chosen >= 0) return notifyParent(window, noticeTaken);
        if (isPopup() && !(style & listStaysShown)) showWindow(window, false, false);
        if (isPopup() || chosen != pressed) notifyParent(window, noticeChosen);
    }

    void focusGot() override {
        // Gives the arrow keys a position to start from. In an empty list, choose() refuses the 0.
        if (chosen < 0 && offers()) choose(0);
        invalidate(window);
    }
    int dialogKeys() const override { return wantsArrows | (offers() ? int{wantsEnter} : 0); }
    void keyPressed(int key) override {
        // `wholeList` is so large that the sum always lies beyond the list, and chooseByKey()
        // clamps it: with 10 entries and `chosen` 3, End leads to 9. With nothing chosen, both Up
        // and Down lead to entry 0.
        if (const int step = stepInList(key, linesShown())) chooseByKey(chosen + step);
    }
    void typed(char16_t character) override {
        if (offers() && (character == u' ' || character == u'\r')) {
            if (chosen >= 0) notifyParent(window, noticeTaken);
        } else if (word.takes(character)) {
            // The answer says whether an entry was found, not whether the choice changed.
            // Otherwise TypeAhead would reject a longer word that still fits the chosen entry.
            word.type(character, [this](std::u16string_view typed, bool) {
                const int found = findWordInList(window, typed);
                if (found >= 0) chooseByKey(found);
                return found >= 0;
            });
        }
    }

private:
    void chooseByKey(int line) {
        if (count() > 0 && choose(std::clamp(line, 0, count() - 1)) && !offers()) notifyParent(window, noticeChosen);
    }
};
using ListRef = std::shared_ptr<ListBox>;

}  // namespace

constinit const WindowProcedure listProcedure = procedureOf<ListBox>;

void setListTexts(WindowHandle list, std::vector<Text> texts) {
    const ListRef box = controlIn<ListBox>(list);
    if (!box) return;
    if (box->style & listSorted) {
        // Sorted before the comparison, because box->texts is already in sorted order.
        std::ranges::sort(texts, [](const Text& a, const Text& b) { return compareTexts(a, b) < 0; });
        if (texts == box->texts) return;  // the same texts as before, so the chosen one stays
    }
    box->texts = std::move(texts);
    box->chosen = -1;
    // Also needed for `top`, which may lie beyond the end of a shorter list.
    box->updateBar();
}

int addToList(WindowHandle list, std::u16string_view text) {
    const ListRef box = controlIn<ListBox>(list);
    if (!box) return -1;
    box->texts.emplace_back(text);
    box->updateBar();
    return box->count() - 1;
}

// The reference leads into the control, so it must not be used after the list window is gone. Its
// contents change with setListTexts() and addToList().
const std::vector<Text>& listTexts(WindowHandle list) {
    static const std::vector<Text> none;
    const ListRef box = controlIn<ListBox>(list);
    return box ? box->texts : none;
}
int chosenInList(WindowHandle list) {
    const ListRef box = controlIn<ListBox>(list);
    return box ? box->chosen : -1;
}
// Sends no notice, unlike a choice by the user.
void chooseInList(WindowHandle list, int number) {
    if (const ListRef box = controlIn<ListBox>(list)) box->choose(number);
}

int findInList(WindowHandle list, std::u16string_view text) {
    const auto& texts = listTexts(list);
    const auto found = std::ranges::find_if(texts, [&](const Text& each) { return each == text; });
    return found == texts.end() || text.empty() ? -1 : static_cast<int>(found - texts.begin());
}

int findPrefixInList(WindowHandle list, std::u16string_view typed, int behind) {
    const auto& texts = listTexts(list);
    const int count = static_cast<int>(texts.size());
    const Text wanted = lowerCase(Text(typed));
    if (wanted.empty()) return -1;
    for (int i = 1; i <= count; ++i) {
        // With 5 entries and `behind` 3, the order is 4, 0, 1, 2, 3, so the entry at `behind`
        // itself comes last. With -1 it is 0 to 4; adding `count` keeps the sum from being
        // negative.
        const int number = (behind + i + count) % count;
        if (lowerCase(texts[number]).view().starts_with(wanted.view())) return number;
    }
    return -1;
}

int findWordInList(WindowHandle list, std::u16string_view word) {
    // With entry 4 chosen, "b" is first looked for at 5, but "be" at 4. The maximum keeps -1 if
    // nothing is chosen.
    return findPrefixInList(list, word, std::max(-1, chosenInList(list) - (word.size() > 1 ? 1 : 0)));
}

int stepInList(int key, int linesShown) {
    switch (key) {
        case keyUp:
            return -1;
        case keyDown:
            return 1;
        case keyPageUp:
            return -linesShown;
        case keyPageDown:
            return linesShown;
        case keyHome:
            return -wholeList;
        case keyEnd:
            return wholeList;
        default:
            return 0;
    }
}

bool TypeAhead::isAfterPause() const { return words_.empty() || tickCount() - typedAt_ >= longestPause; }
bool TypeAhead::takes(char16_t character) const {
    return character > u' ' || character == keyBackspace || (character == u' ' && !isAfterPause());
}

// Each letter adds a state to `words_`, even a letter that goOn() ignores, so Backspace always
// takes back exactly one letter. It restores the earlier word but does not search again.
void TypeAhead::type(char16_t character, const Choose& choose) {
    if (const int text = typingStep(); std::exchange(text_, text) != text) words_.clear();
    if (character != keyBackspace)
        words_.push_back(goOn(character, choose));
    else if (!words_.empty())
        words_.pop_back();
    // Read the clock after the choice, which may keep the program busy. So letters that were typed meanwhile count as
    // typed without a pause.
    typedAt_ = tickCount();
}

// Returns the state after this letter and changes nothing itself. If "ab" was typed before a
// pause, "c" first tries "abc" and keeps 2 as `older`. If "abcd" then fails, "cd" is tried.
TypeAhead::Word TypeAhead::goOn(char16_t letter, const Choose& choose) const {
    const auto [word, older] = words_.empty() ? Word() : words_.back();
    const bool begins = isAfterPause();
    if (word.empty() && !begins) return {};
    // True if the word consists only of this letter, such as "aa" before another "a". `isAgain` is
    // passed on only when the letter is tried alone, not for "aaa".
    const bool isAgain = !word.empty() && word.find_first_not_of(letter) == word.npos;
    const auto chooses = [&](const std::u16string& letters) { return choose(letters, isAgain && letters.size() == 1); };

    if (begins && word.size() == 1) {
        if (chooses({letter})) return {word + letter, 1};  // the second letter is tried alone, see rule 4 of TypeAhead
        return chooses(word + letter) ? Word{word + letter} : Word();
    }
    const std::size_t before = begins ? word.size() : older;
    if (chooses(word + letter)) return {word + letter, before};
    if (before > 0 && chooses(word.substr(before) + letter)) return {word.substr(before) + letter};
    // The second case follows rule 4: after "b", a pause and "e", the state is "be" with `older`
    // 1, so the next letter is the second one since the pause.
    const bool isSecond = word.size() == 1 || (word.size() == 2 && older == 1);
    if (!begins && !isSecond && !isAgain) return {word, older};
    return chooses({letter}) ? Word{{letter}} : Word();
}

void setListPicture(WindowHandle list, ListPicture picture) {
    if (const ListRef box = controlIn<ListBox>(list)) box->picture = std::move(picture);
}
void drawListItem(WindowHandle list, DeviceContext& device, int number, const Rect& place, unsigned format) {
    if (const ListRef box = controlIn<ListBox>(list)) box->drawItem(device, number, place, format);
}

int lineHeightOfList(WindowHandle list) {
    const ListRef box = controlIn<ListBox>(list);
    return box ? box->lineHeight() : 0;
}
int linesShownInList(WindowHandle list) {
    const ListRef box = controlIn<ListBox>(list);
    return box ? box->linesShown() : 0;
}
// Scrolls only; the chosen entry stays the same.
void makeVisibleInList(WindowHandle list, int number) {
    if (const ListRef box = controlIn<ListBox>(list)) box->show(number);
}
