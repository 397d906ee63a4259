#include "orvex/windows.h"
#include "platform/draw/paragraph.h"
#include "platform/text/boundaries.h"
#include "platform/text/unicode.h"
#include "platform/windows/choices.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"
#include "platform/windows/window_record.h"
#include "tests/platform/scripts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <limits>
#include <string>
#include <thread>
#include <vector>

namespace {

std::vector<std::string> heard;
std::function<void(WindowHandle, unsigned)> host;

std::intptr_t listen(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const auto note = [&](const char* name) { heard.push_back(name + std::to_string(idOf(window))); };
    if (message == messageCreate) note("create");
    if (message == messageDestroy) note("destroy");
    if (message == messageSetFocus) note("focus");
    if (message == messageKillFocus) note("blur");
    if (message == messageCommand) heard.push_back("notice" + std::to_string(highWord(word)));
    if (message == messageVerticalScroll)
        heard.push_back("scroll" + std::to_string(lowWord(word)) + ":" + std::to_string(highWord(word)));
    if (host) host(window, message);
    return defaultProcedure(window, message, word, value);
}

struct Windows : testing::Test {
    void SetUp() override {
        useNoDisplay();
        registerWindowClass({.name = u"listen", .procedure = listen, .background = colorWindow});
        top = createWindow({.className = u"Listen", .style = styleVisible, .area = {100, 100, 500, 400}, .id = 1});
        heard.clear();
    }
    void TearDown() override {
        host = nullptr;
        destroyWindow(top);
    }
    WindowHandle add(std::u16string_view className, Rect area, int id, std::uint32_t style = 0) {
        return createWindow({.className = className,
                             .style = style | styleChild | styleVisible,
                             .area = area,
                             .parent = top,
                             .id = id});
    }
    void type(std::u16string_view text) {
        for (const char16_t character : text) keyInput(keyOf(character), true, std::u16string_view(&character, 1));
    }
    void click(Point at) {
        mouseInput({at, messageLeftDown});
        mouseInput({at, messageLeftUp});
    }
    WindowHandle top = 0;
};

}  // namespace

TEST_F(Windows, getTheirMessagesBeforeSetFocusOrDestroyWindowReturns) {
    const WindowHandle first = add(u"listen", {0, 0, 100, 100}, 2), second = add(u"listen", {50, 50, 150, 150}, 3);
    setFocus(first);
    setFocus(second);
    enableWindow(second, false);
    EXPECT_EQ(focusWindow(), 0u);
    EXPECT_EQ(heard, (std::vector<std::string>{"create2", "create3", "blur1", "focus2", "blur2", "focus3", "blur3"}));
    heard.clear();
    destroyWindow(top);
    EXPECT_EQ(heard, (std::vector<std::string>{"destroy1", "destroy3", "destroy2"}));
    EXPECT_FALSE(isWindow(second));
    EXPECT_EQ(sendMessage(second, messagePaint), 0);
    EXPECT_EQ(createWindow({.className = u"nothing"}), 0u);
    EXPECT_EQ(createWindow({.className = u"listen", .style = styleChild, .parent = 12345}), 0u);
}

// The messages of each thread must arrive in their order, and none may be lost.
TEST_F(Windows, everyThreadCanPostMessages) {
    static int last[4], wrong;
    std::ranges::fill(last, 0);
    wrong = 0;
    constexpr unsigned counted = messageUser + 7;
    constexpr int count = 20000;
    replaceProcedure(top, [](WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
        if (message != counted) return defaultProcedure(window, message, word, value);
        wrong += ++last[word] != value;
        return std::intptr_t{0};
    });
    std::vector<std::thread> threads;
    for (std::uintptr_t number = 0; number < 4; ++number)
        threads.emplace_back([this, number] {
            for (int i = 1; i <= count; ++i) vxPost(top, counted, number, i);
        });
    for (int i = 0; i < 1000; ++i) pumpMessages();
    for (std::thread& thread : threads) thread.join();
    pumpMessages();
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(std::ranges::count(last, count), 4);
}

TEST_F(Windows, idleWorkWaitsForPostedMessages) {
    struct Steps {
        static void take(WindowHandle window) {
            if (std::ranges::count(heard, "step") < 2) callWhenIdle(window, take);
            if (std::ranges::count(heard, "step") == 0) postMessage(window, messageCommand, packWords(0, 7));
            heard.push_back("step");
        }
    };
    const WindowHandle gone = add(u"listen", {0, 0, 10, 10}, 2);
    heard.clear();
    callWhenIdle(gone, Steps::take);
    destroyWindow(gone);
    callWhenIdle(top, Steps::take);
    callWhenIdle(top, Steps::take);
    postMessage(top, messageCommand, packWords(0, 6));
    pumpMessages();
    runMessages();
    EXPECT_EQ(heard, (std::vector<std::string>{"destroy2", "notice6", "step", "notice7", "step", "step"}));
}

// Two windows repaint each other again and again. The message loop must still handle other messages, and end.
TEST_F(Windows, endlessPaintingDoesNotBlockMessages) {
    const WindowHandle part = add(u"listen", {10, 10, 110, 60}, 2);
    int painted = 0;
    host = [&](WindowHandle window, unsigned message) {
        if (message == messagePaint && ++painted) invalidate(window == part ? top : part);
    };
    invalidate(top);
    updateWindow(top);
    EXPECT_GT(painted, 1);
    bool isClosed = false;
    host = [&, before = host](WindowHandle window, unsigned message) {
        before(window, message);
        if (message == messageClose) isClosed = true;
    };
    postMessage(part, messageClose);
    runMessages();
    EXPECT_TRUE(isClosed);
}

TEST_F(Windows, childrenAreClippedWithoutGettingSmaller) {
    const WindowHandle child = add(u"listen", {}, 2);
    moveWindow(child, {10, -20, 60, 30}, {0, 10, 400, 300});
    EXPECT_EQ(clientRect(child), (Rect{0, 0, 50, 50}));
    EXPECT_EQ(windowAt(toScreen(top, {20, 9})), top);
    EXPECT_EQ(windowAt(toScreen(top, {20, 10})), child);
    EXPECT_EQ(deviceOf(child).reach(), (Rect{0, 30, 50, 50}));
    EXPECT_EQ(deviceOf(top).reach().top, 0);
}

TEST_F(Windows, editSupportsSelectionAndUndo) {
    const WindowHandle edit = add(u"edit", {10, 10, 210, 30}, 5);
    setEditLimit(edit, 12);
    setFocus(edit);
    type(u"Plum and pear tree");
    EXPECT_EQ(windowText(edit), u"Plum and pea");
    selectInEdit(edit, {5, 8});
    sendMessage(edit, messageCut);
    EXPECT_EQ(clipboardText(), u"and");
    type(u"\b\b");
    EXPECT_EQ(windowText(edit), u"Plu pea");
    sendMessage(edit, messageUndo);  // restores both deleted characters at once
    EXPECT_EQ(windowText(edit), u"Plum  pea");
    EXPECT_TRUE(canUndoEdit(edit));
    setWindowText(edit, u"x");
    EXPECT_FALSE(canUndoEdit(edit));
    EXPECT_EQ(heard.back(), "notice768");

    const WindowHandle lines = add(u"edit", {10, 40, 110, 140}, 6, editMultiline);
    setFocus(lines);
    type(u"one two three four five six seven\rnext");
    EXPECT_GT(editLineCount(lines), 2);
    EXPECT_EQ(editLineOf(lines, -1), editLineCount(lines) - 1);
    updateWindow(top);
}

TEST_F(Windows, maskKeepsWrongCharactersUntilTheyAreDeleted) {
    const WindowHandle edit = add(u"kredit100", {10, 10, 110, 30}, 5);
    maskOf(edit)->setMask(u"##-##", FormatKind::text);
    setFocus(edit);
    type(u"1x");
    EXPECT_EQ(windowText(edit), u"1x");
    type(u"\b234");
    EXPECT_EQ(maskOf(edit)->value(), u"1234");
    EXPECT_EQ(windowText(edit), u"12-34");
    updateWindow(top);
}

TEST_F(Windows, scrollBarsTakeSpaceAndNotifyTheirWindow) {
    const WindowHandle list = add(u"listen", {0, 0, 200, 200}, 2);
    std::vector<int> codes;
    host = [&](WindowHandle, unsigned message) { codes.push_back(static_cast<int>(message)); };
    const ScrollBar bar = {.most = 999, .page = 100, .visible = true};
    setScrollBar(list, ScrollDirection::vertical, bar);
    EXPECT_EQ(clientRect(list).width(), 200 - scrollBarWidth);
    EXPECT_EQ(codes, std::vector<int>{messageSize});

    // A scroll bar that is a control of its own sends its parent the same notifications as one at the edge of a window.
    const WindowHandle control = add(u"scrollbar", {200, 0, 216, 200}, 3, 1);
    setScrollBar(control, ScrollDirection::vertical, bar);
    for (const int x : {292, 308}) {
        heard.clear();
        click({x, 295});  // the arrow at the bottom
        click({x, 270});  // below the thumb
        EXPECT_EQ(heard, (std::vector<std::string>{"scroll1:0", "scroll8:0", "scroll3:0", "scroll8:0"}));
        heard.clear();
        mouseInput({{x, 120}, messageLeftDown});
        mouseInput({{x + 300, 194}});  // the thumb stays held, wherever the mouse moves
        mouseInput({{x + 300, 194}, messageLeftUp});
        EXPECT_EQ(heard, (std::vector<std::string>{"scroll5:450", "scroll4:450", "scroll8:0"}));
    }
    mouseInput({{292, 295}, messageLeftDown});  // scrolling continues while an arrow is held down
    heard.clear();
    advanceClock(600);
    EXPECT_GE(heard.size(), 3u);
    mouseInput({{292, 295}, messageLeftUp});
    updateWindow(top);
}

// The user selects a word by a double click, and types before releasing the mouse button. If the mouse moves after
// that, the typed text must not be selected.
TEST_F(Windows, textThatReplacesAWordIsNotSelected) {
    const WindowHandle edit = add(u"edit", {10, 10, 210, 30}, 5);
    setWindowText(edit, u"one two");
    const Point at = {115, 120};
    click(at);
    mouseInput({at, messageLeftDown});
    type(u"x");
    mouseInput({{at.x + 9, at.y}});
    type(u"y");
    EXPECT_EQ(windowText(edit), u"xytwo");
    mouseInput({at, messageLeftUp});
}

// `first` and `second` are the times at which the button was pressed. The time between them decides whether this is a
// double click, because a busy program receives both presses late. If `first` or `second` is 0, as on a touch screen,
// `heardBehind` decides. This is the time between receiving the presses.
TEST_F(Windows, quickPressesAreADoubleClick) {
    const WindowHandle edit = add(u"edit", {10, 10, 210, 30}, 5);
    setWindowText(edit, u"word");
    const struct {
        std::uint32_t first, second;
        int heardBehind;
        bool isDouble;
    } cases[] = {{5000, 5100, 700, true}, {5000, 5600, 0, false}, {0xFFFFFFF0, 0x20, 700, true},
                 {5000, 0, 100, true},    {5000, 0, 700, false},  {0, 5000, 700, false}};
    for (const auto& [first, second, heardBehind, isDouble] : cases) {
        advanceClock(1000);
        mouseInput({.at = {115, 120}, .message = messageLeftDown, .pressedAt = first});
        mouseInput({{115, 120}, messageLeftUp});
        advanceClock(heardBehind);
        mouseInput({.at = {115, 120}, .message = messageLeftDown, .pressedAt = second});
        mouseInput({{115, 120}, messageLeftUp});
        EXPECT_EQ(editSelection(edit).end - editSelection(edit).start, isDouble ? 4 : 0) << first << " " << second;
    }
}

// The program hides the field when the mouse button is pressed, so the field never receives the release of the button.
TEST_F(Windows, hiddenFieldReleasesTheMouse) {
    const WindowHandle mask = add(u"kredit100", {10, 10, 210, 30}, 5), edit = add(u"edit", {10, 40, 210, 60}, 6);
    mouseInput({{115, 120}, messageLeftDown});
    EXPECT_EQ(captureWindow(), mask);
    showWindow(mask, false);
    click({115, 150});
    EXPECT_EQ(focusWindow(), edit);
}

TEST_F(Windows, textFieldsSupportPasswordsLimitsAndCombinedCharacters) {
    const WindowHandle secret = add(u"edit", {10, 10, 210, 30}, 5, editPassword);
    setClipboardText(u"before");
    setFocus(secret);
    type(u"hidden");
    selectInEdit(secret, {0, -1});
    type(u"\3\x18");  // Ctrl+C, Ctrl+X
    EXPECT_EQ(clipboardText(), u"before");
    EXPECT_EQ(windowText(secret), u"hidden");

    const WindowHandle edit = add(u"edit", {10, 40, 210, 60}, 6);
    setFocus(edit);
    type(u"a🍐b");
    keyInput(keyLeft, true);
    type(u"\b");
    EXPECT_EQ(windowText(edit), u"ab");
    setEditLimit(edit, 3);
    setClipboardText(u"🍐🍐");
    sendMessage(edit, messagePaste);
    // The pasted text is longer than the limit, but all of it is pasted. If its end were cut off, users would not
    // notice.
    EXPECT_EQ(windowText(edit), u"a🍐🍐b");
    type(u"c");
    EXPECT_EQ(windowText(edit), u"a🍐🍐b");
    setWindowText(edit, u"");

    // One Backspace deletes the letter e together with its accent. In Thai, it deletes only the vowel above a
    // consonant.
    setEditLimit(edit, 0);
    type(u"ดีe\u0301\b");
    EXPECT_EQ(windowText(edit), u"ดี");
    type(u"\b");
    EXPECT_EQ(windowText(edit), u"ด");
}

// Returns the positions of the caret in a text, character by character.
std::vector<int> placesOf(std::u16string_view text) {
    std::vector<int> places = {0};
    while (places.back() < static_cast<int>(text.size())) places.push_back(endOfCharacter(text, places.back()));
    return places;
}

TEST_F(Windows, textFieldsSupportManyWritingSystems) {
    const FontHandle font = prepareFont({.face = u"Arial", .height = -20});
    for (const auto& [script, text] : scriptTexts)
        for (const std::uint32_t style : {0u, editRight | editRightToLeft}) {
            SCOPED_TRACE(script + std::to_string(style));
            const WindowHandle edit = add(u"edit", {0, 0, 400, 30}, 5, style);
            setEditFont(edit, font);
            setFocus(edit);
            type(text);
            ASSERT_EQ(windowText(edit), text);

            const std::vector<int> places = placesOf(text);
            const TextParagraph paragraph(*font, text, style != 0);
            const PlacesOnLine onLine = paragraph.placesOn(0, paragraph.text().size());
            const bool runsLeft = TextParagraph(*font, text).isRightToLeft();
            const int onwards = runsLeft ? keyLeft : keyRight;
            const int left = 100 + (style ? 400 - static_cast<int>(onLine.right()) - 1 : 0);
            keyInput(keyHome, true);
            for (const int place : places) {
                EXPECT_EQ(editCaret(edit), place);
                keyInput(onwards, true);
            }
            // If the user clicks at a position where the caret can be, the caret must appear there. Where the direction
            // of writing changes, two places in the text can have the caret at the same position.
            for (const int place : places) {
                if (paragraph.isRightToLeft() != runsLeft) break;
                advanceClock(1000);  // otherwise it would be a double click
                const double x = onLine.caretAt(static_cast<std::size_t>(place));
                click({left + static_cast<int>(x), 110});
                EXPECT_NEAR(onLine.caretAt(static_cast<std::size_t>(editCaret(edit))), x, 1) << place;
            }
            keyInput(keyHome, true);
            EXPECT_EQ(editCaret(edit), 0);
            keyInput(keyShift, true);
            keyInput(onwards, true);
            keyInput(onwards, true);
            keyInput(keyShift, false);
            EXPECT_EQ(editSelection(edit).start, 0);
            EXPECT_EQ(editSelection(edit).end, places[2]);
            keyInput(keyDelete, true);
            keyInput(keyDelete, true);
            EXPECT_EQ(windowText(edit), paragraph.text().substr(static_cast<std::size_t>(places[3])));
            keyInput(keyEnd, true);
            EXPECT_EQ(editCaret(edit), static_cast<int>(windowText(edit).size()));
            updateWindow(top);
            destroyWindow(edit);
        }
}

// When the user enters a field, its lines must break at the same words as before.
TEST_F(Windows, textFieldsBreakLinesLikeDrawnText) {
    const FontHandle font = prepareFont({.face = u"Arial", .height = -16});
    for (const auto& [script, text] : scriptTexts) {
        std::u16string words;
        for (int i = 0; i < 6; ++i) words.append(text).append(i % 2 ? u" " : u"");
        Recording recording({.size = {1000, 1000}});
        DeviceContext device(recording);
        device.setFont(font);
        device.setOpaque(false);
        drawText(device, words, Rect{0, 0, 170, 1000}, textWordBreak | textNoMnemonics);

        const WindowHandle edit = add(u"edit", {0, 0, 170, 300}, 5, editMultiline);
        setEditFont(edit, font);
        setWindowText(edit, words);
        const auto shown = recording.texts();
        ASSERT_EQ(editLineCount(edit), static_cast<int>(shown.size())) << script;
        for (int i = 0; i < editLineCount(edit); ++i)
            EXPECT_EQ(toUtf8(withoutTrailing(editLine(edit, i))), toUtf8(withoutTrailing(shown[i].text)));
        destroyWindow(edit);
    }
}

// In a wrapped text, the end of a line and the start of the next one are the same position in the text, but different
// positions of the caret.
TEST_F(Windows, textFieldsDistinguishTheEndsOfWrappedLines) {
    const WindowHandle edit = add(u"edit", {0, 0, 60, 100}, 5, editMultiline);
    setEditFont(edit, prepareFont({.face = u"Arial", .height = -20}));
    setWindowText(edit, u"中文中文中文中文");
    setFocus(edit);
    keyInput(keyEnd, true);
    const int end = editCaret(edit);
    EXPECT_EQ(end, static_cast<int>(editLine(edit, 0).size()));
    keyInput(keyHome, true);
    EXPECT_EQ(editCaret(edit), 0);
    keyInput(keyEnd, true);
    keyInput(keyDown, true);
    EXPECT_EQ(editCaret(edit), 2 * end);
    click({101, 101 + 25});
    EXPECT_EQ(editCaret(edit), end);
    keyInput(keyEnd, true);
    EXPECT_EQ(editCaret(edit), 2 * end);
    // The user selects the whole second line, and an arrow key moves the caret to one end of the selection. The caret
    // must then be on the second line, and not on the line before or after it.
    for (const auto& [back, arrow, forth] : {std::tuple(keyHome, keyRight, keyHome), {keyEnd, keyLeft, keyEnd}}) {
        keyInput(keyShift, true);
        keyInput(back, true);
        keyInput(keyShift, false);
        keyInput(arrow, true);
        keyInput(forth, true);
        EXPECT_EQ(editCaret(edit), forth == keyHome ? end : 2 * end);
    }
}

TEST_F(Windows, maskHasButtonsThatChangeTheNumber) {
    const WindowHandle edit = add(u"kredit100", {10, 10, 110, 30}, 5, editSpin);
    maskOf(edit)->setMask(u"##0", FormatKind::number);
    maskOf(edit)->setOptions({.spinIncrement = 5, .spinRange = u"0~12"});
    maskOf(edit)->setNumber(1);
    click({200, 114});
    EXPECT_EQ(windowText(edit), u"6");
    click({200, 126});
    EXPECT_EQ(windowText(edit), u"1");
    mouseInput({{200, 114}, messageLeftDown});  // while the button is held down, the number grows up to its maximum
    advanceClock(2000);
    mouseInput({{200, 114}, messageLeftUp});
    EXPECT_EQ(windowText(edit), u"12");
    EXPECT_EQ(captureWindow(), 0u);
}

TEST_F(Windows, dialogsCanBeAnsweredByTests) {
    EXPECT_EQ(showMessageBox({.caption = u"Orvex", .text = u"Save?", .buttons = BoxButtons::yesNo}), answerYes);
    prepareBoxAnswer(answerNo);
    EXPECT_EQ(showMessageBox({.caption = u"Orvex", .text = u"Save?", .buttons = BoxButtons::yesNo}), answerNo);
    EXPECT_EQ(takeShownBoxes().size(), 2u);

    constexpr DialogItem items[] = {{u"edit", u"7", 10, 5, 5, 50, 12, styleTabStop},
                                    {u"button", u"OK", answerOk, 5, 20, 40, 14, buttonDefault | styleTabStop}};
    const auto procedure = [](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
        if (message == messageCommand && lowWord(word) == answerOk) dialog.end(dialog.number(10).value_or(-1));
        return message == messageCommand && lowWord(word) == answerOk;
    };
    EXPECT_EQ(Dialog::run({u"Copies", 100, 40, items}, top, procedure), answerCancel);
    prepareBoxAnswer(answerOk);
    EXPECT_EQ(Dialog::run({u"Copies", 100, 40, items}, top, procedure), 7);
    EXPECT_TRUE(isEnabled(top));
}

// A print job shows its progress in a window that takes no keys. Then it asks a question. If the user comes back to the
// report, the question must get the focus.
TEST_F(Windows, returningToTheWindowFocusesTheQuestion) {
    const auto showAbove = [&](std::uint32_t style) {
        return createWindow({.className = u"listen",
                             .style = style | styleDialogFrame | styleVisible,
                             .area = {100, 100, 300, 200},
                             .parent = top});
    };
    showAbove(styleLeavesKeys);
    const WindowHandle question = showAbove(0);
    showAbove(styleLeavesKeys);
    enableWindow(top, false);
    activateWindow(top);
    EXPECT_EQ(focusWindow(), question);
}

// Many users double-click everything. If the first click closes a question, the second one must have no effect.
TEST_F(Windows, doubleClickAnswersOnlyOneQuestion) {
    const WindowHandle below = add(u"button", {0, 0, 200, 60}, 2, buttonCheckBox);
    constexpr Point place = {120, 120};
    std::vector<WindowHandle> questions;
    for (int i = 0; i < 2; ++i) {
        questions.push_back(createWindow({.className = u"listen",
                                          .style = styleDialogFrame | styleVisible,
                                          .area = {100, 100, 300, 200},
                                          .parent = top}));
        createWindow({.className = u"button",
                      .style = styleChild | styleVisible,
                      .area = {0, 0, 100, 40},
                      .parent = questions.back()});
    }
    host = [&](WindowHandle window, unsigned message) {
        if (message != messageCommand || window == top) return;
        std::erase(questions, window);
        destroyWindow(window);
    };
    const auto clickTwice = [&] {
        advanceClock(1000);
        click(place);
        click(place);
    };
    clickTwice();
    EXPECT_EQ(questions.size(), 1u);
    clickTwice();
    EXPECT_EQ(questions.size(), 0u);
    EXPECT_FALSE(isChecked(below));
    click(place);  // a third click is intentional
    EXPECT_TRUE(isChecked(below));
}

TEST_F(Windows, dialogsCanBeUsedWithTheKeyboard) {
    constexpr std::uint32_t radio = buttonRadio, stop = styleTabStop, group = styleGroup;
    constexpr DialogItem items[] = {{u"static", u"&Name", 1, 5, 5, 40, 10, 0},
                                    {u"edit", u"", 10, 50, 5, 60, 12, stop | styleBorder},
                                    {u"edit", u"", 11, 50, 20, 60, 30, stop | styleBorder | editMultiline},
                                    {u"button", u"One", 20, 5, 60, 40, 10, radio | stop | group},
                                    {u"button", u"Two && a half", 21, 50, 60, 40, 10, radio},
                                    {u"button", u"&Also", 22, 5, 75, 40, 10, buttonCheckBox | stop | group},
                                    {u"button", u"Other", 23, 50, 75, 40, 10, radio | group},
                                    {u"button", u"OK", answerOk, 5, 90, 40, 14, buttonDefault | stop | group}};
    const auto press = [](int key, std::u16string_view typed = {}) {
        keyInput(key, true, typed);
        keyInput(key, false);
    };
    std::string state;
    prepareBoxAnswer(answerOk, [&](WindowHandle dialog) {
        const auto item = [&](int id) {
            for (const WindowHandle control : childrenOf(dialog))
                if (idOf(control) == id) return control;
            return WindowHandle{0};
        };
        setChecked(item(23), true);
        type(u"Ann");
        press(keyTab, u"\t");
        type(u"first\rsecond");  // in this field, Enter begins a new line
        press(keyTab, u"\t");
        // Selects "Two && a half", the second button of its group. "Other" stays selected, because it is in another
        // group.
        press(keyDown);
        keyInput(keyAlt, true);
        press('A', u"a");
        press('N', u"n");
        keyInput(keyAlt, false);
        for (const int id : {10, 11}) state += toUtf8(windowText(item(id))) + "|";
        for (const int id : {20, 21, 22, 23}) state += isChecked(item(id)) ? "x" : "-";
        state += focusWindow() == item(10) ? " name" : " elsewhere";
        press(keyEnter, u"\r");
    });
    const int answer = Dialog::run({u"Keys", 120, 110, items}, top,
                                   [](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
                                       if (message == messageCommand && lowWord(word) == answerOk) dialog.end(42);
                                       return false;
                                   });
    EXPECT_EQ(state, "Ann|first\r\nsecond|-xxx name");
    EXPECT_EQ(answer, 42);
    EXPECT_EQ(takeShownBoxes().back().text, u"&Name");
}

// The same keys select the same entries in each kind of list. In a list with a text field, Home and End move the caret.
TEST_F(Windows, keysSelectTheSameEntriesInDifferentLists) {
    std::vector<Text> texts;
    for (char16_t letter = u'a'; letter <= u'z'; ++letter) texts.emplace_back(std::u16string(1, letter));
    const WindowHandle list = add(u"listbox", {0, 0, 90, 100}, 1), box = add(u"combobox", {0, 110, 90, 130}, 2),
                       typed = add(u"combobox", {0, 140, 90, 160}, 3, dropDownTyped);
    PopupChoices menu;
    menu.open(top, {0, 0}, texts, {});
    for (const WindowHandle each : {list, listOfDropDown(box), listOfDropDown(typed)}) setListTexts(each, texts);
    const auto chosenIn = [&](WindowHandle control, WindowHandle its) {
        std::string chosen;
        setFocus(control);
        if (control != list) keyInput(keyF4, true);
        for (const int key : {keyDown, keyPageDown, keyEnd, keyPageUp, keyHome}) {
            keyInput(key, true);
            const int now = chosenInList(its), page = linesShownInList(its);
            chosen += now == 0           ? "first "
                      : now == page      ? "page "
                      : now == 25        ? "last "
                      : now == 25 - page ? "back "
                                         : "? ";
        }
        return chosen;
    };
    EXPECT_EQ(chosenIn(list, list), "first page last back first ");
    EXPECT_EQ(chosenIn(box, listOfDropDown(box)), "first page last back first ");
    EXPECT_EQ(chosenIn(typed, listOfDropDown(typed)), "first page page first first ");
    std::string chosen;
    for (const int key : {keyDown, keyEnd, keyPageUp, keyHome}) {
        menu.key(key);
        chosen += std::to_string(chosenInList(openChoices())) + " ";
    }
    EXPECT_EQ(chosen, "0 25 5 0 ");
}

// If the user presses the mouse button on one entry and releases it on another, the second one counts.
TEST_F(Windows, listNotifiesItsParentOfTheEntryOnWhichTheMouseButtonIsReleased) {
    const WindowHandle list = add(u"listbox", {0, 0, 90, 100}, 2);
    setListTexts(list, {u"a", u"b", u"c"});
    std::string chosen;
    host = [&](WindowHandle, unsigned message) {
        if (message == messageCommand) chosen += std::to_string(chosenInList(list)) + " ";
    };
    const auto drag = [&](int from, int to) {
        const auto place = [&](int entry) { return toScreen(list, {5, entry * lineHeightOfList(list) + 2}); };
        mouseInput({place(from), messageLeftDown});
        mouseInput({place(to), messageMouseMove});
        mouseInput({place(to), messageLeftUp});
    };
    drag(0, 2);
    EXPECT_EQ(chosen, "0 2 ");
    drag(1, 1);
    EXPECT_EQ(chosen, "0 2 1 ");
}

// After a double click, the parent may show a dialog. The list must not follow the mouse there.
TEST_F(Windows, listReleasesTheMouseBeforeItReportsADoubleClick) {
    const WindowHandle list = add(u"listbox", {0, 0, 90, 100}, 2);
    setListTexts(list, {u"a"});
    std::vector<WindowHandle> holders;
    host = [&](WindowHandle, unsigned message) {
        if (message == messageCommand) holders.push_back(captureWindow());
    };
    click(toScreen(list, {5, 5}));
    click(toScreen(list, {5, 5}));
    EXPECT_EQ(holders, (std::vector<WindowHandle>{list, 0}));
}

TEST_F(Windows, escapeInADropDownListRestoresWhatItShowedBefore) {
    const WindowHandle box = add(u"combobox", {0, 0, 90, 20}, 2),
                       typed = add(u"combobox", {0, 30, 90, 50}, 3, dropDownTyped);
    for (const WindowHandle control : {box, typed}) {
        const WindowHandle list = listOfDropDown(control);
        setListTexts(list, {u"a", u"b", u"c"});
        setFocus(control);
        for (const char16_t* text : {u"not in the list", u"b"}) {
            const int before = findInList(list, text);
            chooseInList(list, before);
            setWindowText(control, text);
            for (const int steps : {0, 1, 2}) {
                keyInput(keyF4, true);
                for (int i = 0; i < steps; ++i) keyInput(keyDown, true);
                keyInput(keyEscape, true);
                EXPECT_EQ(chosenInList(list), before) << idOf(control) << ", Down " << steps << " times";
                EXPECT_EQ(windowText(control), text);
            }
        }
    }
}

TEST_F(Windows, typedLettersSelectEntriesInLists) {
    const std::vector<Text> names = {u"Archer", u"Davis", u"Dornier", u"Wilson"};
    const WindowHandle list = add(u"listbox", {0, 0, 90, 100}, 1), box = add(u"combobox", {0, 110, 90, 130}, 2),
                       mask = add(u"kredit100", {0, 140, 90, 160}, 3);
    MaskOptions options;
    for (const Text& name : names) options.choices.push_back({name, name});
    maskOf(mask)->setOptions(std::move(options));
    for (const WindowHandle each : {list, listOfDropDown(box)}) setListTexts(each, names);
    const auto chosenIn = [&](WindowHandle control) {
        return control == mask ? Text(maskOf(mask)->text())
                               : names[chosenInList(control == box ? listOfDropDown(box) : list)];
    };
    for (const WindowHandle control : {list, box, mask}) {
        setFocus(control);
        std::vector<Text> chosen;
        for (const std::u16string_view word : {u"dor", u"dawvis", u"aw", u"wdornier"}) {
            type(word);
            chosen.push_back(chosenIn(control));
            keyInput(keyHome, true);  // ends the word
        }
        EXPECT_EQ(chosen, (std::vector<Text>{u"Dornier", u"Davis", u"Wilson", u"Dornier"})) << idOf(control);
        type(u"arc\b\b\bdor");
        EXPECT_EQ(chosenIn(control), u"Dornier") << idOf(control);
    }
    type(u"arc");
    keyInput(keyDelete, true);
    type(u"dor");
    EXPECT_EQ(chosenIn(mask), u"Dornier");
    setListTexts(list, {u"1.2", u"1.5", u"5"});
    setFocus(list);
    type(u"1");
    keyInput(keyKeypadDecimal, true);  // the "." that this key types arrives separately
    type(u".5");
    EXPECT_EQ(chosenInList(list), 1);
}

TEST_F(Windows, hugeTextsAndSizesAreAccepted) {
    const std::u16string megabytes(1'000'000, u'x');
    setClipboardText(megabytes);
    for (const std::uint32_t style : {0u, std::uint32_t{editMultiline}}) {
        const WindowHandle edit = add(u"edit", {10, 10, 110, 60}, 5, style);
        setFocus(edit);
        sendMessage(edit, messagePaste);
        EXPECT_EQ(windowText(edit).size(), megabytes.size());
        updateWindow(top);
        type(u"y\b");
        updateWindow(top);
    }
    moveWindow(top, {0, 0, 0, 0});
    updateWindow(top);
    moveWindow(top, {0, 0, 32767, 20});
    updateWindow(top);
    EXPECT_EQ(clientRect(top).width(), 32767);
    constexpr int most = std::numeric_limits<int>::max(), least = std::numeric_limits<int>::min();
    vxMoveWindow(top, most, least, most, least);
    EXPECT_EQ(windowRect(top), (Rect{32767, -32768, 32767 + 65535, -32768}));
}

// A program creates its window before the reports in it. When the window is shown, the program must be notified of its
// size, so that it can position them.
TEST_F(Windows, programsCanPositionTheChildrenOfAWindow) {
    static WindowHandle child;
    child = 0;
    const VX_HANDLE frame =
        vxMakeWindow(u"", 300, 200, [](VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
            if (message == VX_SIZED) vxMoveWindow(child, 0, 20, lowWord(value), highWord(value) - 20);
            return vxDefaultProcedure(window, message, word, value);
        });
    child = createWindow({.className = u"static", .style = styleChild | styleVisible, .parent = frame});
    vxShowWindow(frame, 1);
    EXPECT_EQ(clientRect(child), (Rect{0, 0, 300, 180}));
    vxDestroyWindow(frame);
}
