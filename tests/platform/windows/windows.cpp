#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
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

TEST_F(Windows, messagesArriveBeforeTheCallReturns) {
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

TEST_F(Windows, editTypesSelectsAndUndoes) {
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
    sendMessage(edit, messageUndo);
    EXPECT_EQ(windowText(edit), u"Plum pea");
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

TEST_F(Windows, maskTakesOnlyWhatFits) {
    const WindowHandle edit = add(u"kredit100", {10, 10, 110, 30}, 5);
    maskOf(edit)->setMask(u"##-##", FormatKind::text);
    setFocus(edit);
    type(u"1x234");
    EXPECT_EQ(maskOf(edit)->value(), u"1234");
    EXPECT_EQ(windowText(edit), u"12-34");
    updateWindow(top);
}

TEST_F(Windows, scrollBarsTakeRoomAndTellTheirWindow) {
    const WindowHandle list = add(u"listen", {0, 0, 200, 200}, 2);
    std::vector<int> codes;
    host = [&](WindowHandle, unsigned message) { codes.push_back(static_cast<int>(message)); };
    setScrollBar(list, ScrollDirection::vertical, {.most = 100, .page = 10, .visible = true});
    EXPECT_EQ(clientRect(list).width(), 200 - scrollBarWidth);
    EXPECT_EQ(codes, std::vector<int>{messageSize});
    codes.clear();
    click({295, 295});  // the arrow at the bottom
    EXPECT_EQ(codes, std::vector<int>{messageVerticalScroll});
    updateWindow(top);
}

TEST_F(Windows, dialogsAnswerWithoutAnyone) {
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

TEST_F(Windows, hugeInputIsTaken) {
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
}

// Whatever a notice destroys, the call that sent it returns safely; the sanitizers tell.
TEST_F(Windows, anyNoticeMayDestroyAnyWindow) {
    const unsigned notices[] = {messageCommand, messageSetFocus, messageKillFocus, messageSize,
                                messageShow,    messagePaint,    messageMove,      messageTimer};
    for (const unsigned notice : notices) {
        for (const bool parent : {false, true}) {
            const WindowHandle frame =
                createWindow({.className = u"listen", .style = styleVisible, .area = {0, 0, 300, 300}, .id = 9});
            const WindowHandle edit = createWindow(
                {.className = u"edit", .style = styleChild | styleVisible, .area = {0, 0, 100, 20}, .parent = frame});
            host = [&](WindowHandle window, unsigned message) {
                if (message == notice && idOf(window) == 9) destroyWindow(parent ? frame : edit);
            };
            setTimer(frame, 1, 1);
            setFocus(edit);
            type(u"ab");
            setFocus(frame);
            moveWindow(frame, {10, 10, 200, 200});
            updateWindow(frame);
            advanceClock(5);
            showWindow(frame, false);
            host = nullptr;
            destroyWindow(frame);
        }
    }
}
