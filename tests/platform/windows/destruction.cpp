// Any message can destroy a window, and the call that sent this message must still return safely. In each run, a
// simulated user works with a window of several controls and with a dialog. The first run destroys a window during the
// first message, the second run during the second message, and so on. The sanitizers find the faults.
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"

#include <gtest/gtest.h>

#include <utility>

namespace {

enum class Victim { window, parent, dialog };

struct Fate {
    Victim victim = Victim::window;
    int message = 0, heard = 0;
    WindowHandle frame = 0, dialog = 0;

    void meet(WindowHandle window) {
        if (++heard != message) return;
        destroyWindow(victim == Victim::window ? window : victim == Victim::parent ? frame : dialog);
    }
} fate;

std::intptr_t meetFate(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const WindowProcedure original = classProcedureOf(window);
    fate.meet(window);
    if (!original || original == meetFate) return defaultProcedure(window, message, word, value);
    return original(window, message, word, value);
}

void press(int key, std::u16string_view typed = {}) {
    keyInput(key, true, typed);
    keyInput(key, false);
}
void click(WindowHandle window, Point at) {
    const Point place = toScreen(window, at);
    mouseInput({place});
    mouseInput({place, messageLeftDown});
    mouseInput({{place.x + 5, place.y + 30}});
    mouseInput({place, messageLeftUp});
}

constexpr std::uint32_t stop = styleTabStop, border = styleBorder;
constexpr DialogItem items[] = {
    {u"edit", u"text", 10, 5, 5, 50, 12, stop | border},
    {u"kredit100", u"12", 11, 5, 20, 50, 12, stop | border | editSpin},
    {u"edit", u"one\r\ntwo\r\nthree", 12, 5, 35, 50, 15, stop | border | editMultiline | styleVerticalScroll},
    {u"button", u"&Box", 13, 5, 55, 50, 10, stop | buttonCheckBox},
    {u"button", u"Radio", 14, 5, 65, 50, 10, stop | buttonRadio},
    {u"scrollbar", u"", 15, 60, 5, 10, 50, 1},
    {u"button", u"OK", answerOk, 5, 80, 50, 14, stop | buttonDefault}};

void use(WindowHandle window) {
    setFocus(window);
    press('A', u"a");
    press(keyBackspace, u"\b");
    press(keyDown);
    sendMessage(window, messagePaste);
    sendMessage(window, messageUndo);
    click(window, {3, 3});
    click(window, {clientRect(window).right - 2, clientRect(window).bottom - 2});
    mouseInput({toScreen(window, {3, 3}), messageMouseWheel, -120});
}

int askInDialog(WindowHandle owner) {
    prepareBoxAnswer(answerOk, [](WindowHandle dialog) {
        for (const WindowHandle control : childrenOf(dialog)) replaceProcedure(control, meetFate);
        press(keyTab, u"\t");
        press('A', u"a");
        keyInput(keyAlt, true);
        press('B', u"b");
        keyInput(keyAlt, false);
        press(keyEnter, u"\r");
    });
    return Dialog::run({u"Dialog", 100, 100, items}, owner,
                       [](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
                           if (message == messageInitDialog) fate.dialog = dialog.window();
                           fate.meet(dialog.window());
                           if (message == messageCommand && lowWord(word) == answerOk) dialog.end(answerOk);
                           return false;
                       });
}

// Uses the controls and the dialog. Destroys a window while the message with this number is being handled. Returns the
// number of messages.
int useEverything(Victim victim, int message) {
    fate = {victim, message};
    const WindowHandle frame = fate.frame =
        createWindow({.className = u"fate", .style = styleVisible | styleVerticalScroll, .area = {0, 0, 200, 300}});
    for (const DialogItem& item : items) {
        const WindowHandle control =
            createWindow({.className = item.className,
                          .text = item.text,
                          .style = item.style | styleChild | styleVisible,
                          .area = rectAt({item.x, item.y * 3}, {item.width * 2, item.height * 2}),
                          .parent = frame});
        replaceProcedure(control, meetFate);
        use(control);
    }
    setScrollBar(frame, ScrollDirection::vertical, {.most = 100, .page = 10, .visible = true});
    click(frame, {clientRect(frame).right + 3, 30});
    setTimer(frame, 1, 1);
    askInDialog(frame);
    advanceClock(5);
    moveWindow(frame, {10, 10, 180, 200});
    updateWindow(frame);
    showWindow(frame, false);
    destroyWindow(frame);
    forgetBoxAnswers();
    takeShownBoxes();
    return std::exchange(fate, {}).heard;
}

TEST(Destruction, ofWindowsIsSafeInAnyMessage) {
    useNoDisplay();
    freezeClock();
    setClipboardText(u"pasted");
    registerWindowClass({.name = u"fate", .procedure = meetFate, .background = colorWindow});
    const int messages = useEverything(Victim::window, 0);
    EXPECT_GT(messages, 200);
    for (const Victim victim : {Victim::window, Victim::parent, Victim::dialog})
        for (int message = 1; message <= messages; ++message) useEverything(victim, message);
    EXPECT_EQ(useEverything(Victim::window, 0), messages);  // the earlier runs have no effect on this one
    EXPECT_EQ(focusWindow(), 0u);
    EXPECT_EQ(captureWindow(), 0u);
}

}  // namespace
