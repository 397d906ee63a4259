#include "platform/windows/dialogs.h"

#include "platform/text/unicode.h"
#include "platform/values/number_text.h"
#include "platform/windows/display.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace {

struct Script {
    std::deque<int> answers;
    std::vector<ShownBox> shown;
};
Script script;

std::optional<int> preparedAnswer() {
    if (script.answers.empty()) return {};
    const int answer = script.answers.front();
    script.answers.pop_front();
    return answer;
}

FontHandle dialogFont() { return prepareFont({.face = u"Tahoma", .height = heightOfPoints(8, 96)}); }

bool isTabStop(WindowHandle control) {
    return (styleOf(control) & styleTabStop) && isVisible(control) && isEnabled(control);
}

WindowHandle nextTabStop(WindowHandle dialog, WindowHandle from, int by) {
    const auto controls = childrenOf(dialog);
    const int count = static_cast<int>(controls.size());
    int at = static_cast<int>(std::ranges::find(controls, from) - controls.begin());
    for (int i = 0; i < count; ++i) {
        at = (at + by + count) % count;
        if (isTabStop(controls[static_cast<std::size_t>(at)])) return controls[static_cast<std::size_t>(at)];
    }
    return from;
}

// A radio button passes the arrow keys on to the next one of its group.
void moveInGroup(WindowHandle dialog, WindowHandle from, int by) {
    const auto controls = childrenOf(dialog);
    auto at = std::ranges::find(controls, from);
    if (by > 0 && at + 1 != controls.end() && !(styleOf(*(at + 1)) & styleGroup))
        ++at;
    else if (by < 0 && at != controls.begin() && !(styleOf(*at) & styleGroup))
        --at;
    if (*at == from || classOf(*at) != u"button") return;
    setFocus(*at);
    sendMessage(*at, messageKeyDown, keySpace);
}

WindowHandle defaultButton(WindowHandle dialog) {
    for (const WindowHandle control : childrenOf(dialog))
        if (sendMessage(control, messageDialogKeys) & isDefaultButton) return control;
    return 0;
}

void press(WindowHandle dialog, WindowHandle button) {
    if (button && isEnabled(button))
        sendMessage(dialog, messageCommand, static_cast<std::uintptr_t>(idOf(button)),
                    static_cast<std::intptr_t>(button));
}

std::intptr_t dialogProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);

}  // namespace

struct DialogAccess {
    static bool handle(Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value) {
        return dialog.procedure_ && dialog.procedure_(dialog, message, word, value);
    }
    static void setWindow(Dialog& dialog, WindowHandle window) { dialog.window_ = window; }
};

namespace {

std::intptr_t dialogProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) setWindowData(window, reinterpret_cast<void*>(value));
    auto* dialog = static_cast<Dialog*>(windowData(window));
    if (message == messageCreate || !dialog) return defaultProcedure(window, message, word, value);
    if (DialogAccess::handle(*dialog, message, word, value)) return 1;
    if (message == messageClose || (message == messageCommand && lowWord(word) == answerCancel)) {
        dialog->end(answerCancel);
        return 0;
    }
    return defaultProcedure(window, message, word, value);
}

struct UnitSize {
    int across, down;
};
UnitSize unitSize() {
    const FontMetrics metrics = dialogFont()->metrics();
    return {std::max(1, metrics.averageWidth), std::max(1, metrics.height)};
}

void makeItems(Dialog& dialog, const DialogTemplate& form) {
    const UnitSize unit = unitSize();
    const auto across = [&](int units) { return units * unit.across / 4; };
    const auto down = [&](int units) { return units * unit.down / 8; };
    for (const DialogItem& item : form.items) {
        const WindowHandle control =
            createWindow({.className = item.className,
                          .text = item.text,
                          .style = item.style | styleChild | styleVisible,
                          .area = rectAt({across(item.x), down(item.y)}, {across(item.width), down(item.height)}),
                          .parent = dialog.window(),
                          .id = item.id});
        setEditFont(control, dialogFont());
    }
}

Rect centred(Size size, WindowHandle owner) {
    const Rect around = isWindow(owner) ? windowRect(topLevelOf(owner)) : rectAt({}, screenSize());
    return rectAt({around.left + (around.width() - size.width) / 2, around.top + (around.height() - size.height) / 2},
                  size);
}

}  // namespace

int Dialog::run(const DialogTemplate& form, WindowHandle owner, Procedure procedure) {
    static const bool isRegistered = [] {
        registerWindowClass({.name = u"dialog", .procedure = dialogProcedure, .background = colorButtonFace});
        return true;
    }();
    (void)isRegistered;
    Dialog dialog;
    dialog.procedure_ = std::move(procedure);
    const UnitSize unit = unitSize();
    const Size size = {form.width * unit.across / 4, form.height * unit.down / 8};
    DialogAccess::setWindow(dialog, createWindow({.className = u"dialog",
                                                  .text = form.caption,
                                                  .area = centred(size, owner),
                                                  .parent = owner,
                                                  .creation = &dialog}));
    if (!dialog.window_) return answerCancel;
    makeItems(dialog, form);

    const WindowHandle top = topLevelOf(owner), focus = focusWindow();
    enableWindow(top, false);
    const bool choosesFocus = !sendMessage(dialog.window_, messageInitDialog);
    showWindow(dialog.window_);
    if (choosesFocus) setFocus(nextTabStop(dialog.window_, 0, 1));
    if (const auto answer = display() ? std::nullopt : preparedAnswer(); answer && !dialog.isOver_) {
        sendMessage(dialog.window_, messageCommand, static_cast<std::uintptr_t>(*answer));
        if (!dialog.isOver_) dialog.end(*answer);
    }
    runMessagesUntil(dialog.isOver_);
    enableWindow(top, true);
    setWindowData(dialog.window_, nullptr);
    destroyWindow(dialog.window_);
    setFocus(focus);
    return dialog.answer_;
}

WindowHandle Dialog::item(int id) const {
    for (const WindowHandle control : childrenOf(window_))
        if (idOf(control) == id) return control;
    return 0;
}

std::optional<int> Dialog::number(int id) const { return parseLong(text(id), NumberForm::regional); }

void Dialog::end(int answer) {
    answer_ = answer;
    isOver_ = true;
}

bool dialogKey(WindowHandle dialog, int key, std::u16string_view characters) {
    const WindowHandle focus = focusWindow();
    const auto wanted = sendMessage(focus, messageDialogKeys);
    if (wanted & wantsAllKeys) return false;
    if (isKeyDown(keyAlt) && characters.size() == 1) {
        for (const WindowHandle control : childrenOf(dialog)) {
            const Text text = windowText(control);
            const std::size_t mark = text.view().find(u'&');
            if (mark == text.view().npos || mark + 1 >= text.size() ||
                lowerCase(text.view()[mark + 1]) != lowerCase(characters[0]))
                continue;
            setFocus(isTabStop(control) ? control : nextTabStop(dialog, control, 1));
            if (classOf(control) == u"button") sendMessage(control, messageKeyDown, keySpace);
            return true;
        }
    }
    switch (key) {
        case keyTab:
            if (wanted & wantsTab) return false;
            setFocus(nextTabStop(dialog, focus, isKeyDown(keyShift) ? -1 : 1));
            return true;
        case keyLeft:
        case keyUp:
        case keyRight:
        case keyDown:
            if (wanted & wantsArrows) return false;
            moveInGroup(dialog, focus, key == keyLeft || key == keyUp ? -1 : 1);
            return true;
        case keyEnter:
            press(dialog, classOf(focus) == u"button" ? focus : defaultButton(dialog));
            return true;
        case keyEscape:
            sendMessage(dialog, messageCommand, answerCancel);
            return true;
        default:
            return false;
    }
}

// Message boxes

namespace {

struct BoxButton {
    const char16_t* text;
    int answer;
};

std::vector<BoxButton> buttonsOf(BoxButtons buttons) {
    switch (buttons) {
        case BoxButtons::okCancel:
            return {{u"OK", answerOk}, {u"Cancel", answerCancel}};
        case BoxButtons::yesNo:
            return {{u"&Yes", answerYes}, {u"&No", answerNo}};
        case BoxButtons::yesNoCancel:
            return {{u"&Yes", answerYes}, {u"&No", answerNo}, {u"Cancel", answerCancel}};
        default:
            return {{u"OK", answerOk}};
    }
}

}  // namespace

int showMessageBox(const MessageBox& box) {
    const auto buttons = buttonsOf(box.buttons);
    script.shown.push_back({box.caption, box.text});
    if (!display()) return preparedAnswer().value_or(buttons.front().answer);

    constexpr int width = 240, buttonWidth = 50, buttonHeight = 14, margin = 10;
    const UnitSize unit = unitSize();
    DeviceContext measuring = deviceOf(0);
    measuring.setFont(dialogFont());
    Rect text = {0, 0, (width - 2 * margin) * unit.across / 4, 0};
    constexpr int most = 100;  // what is longer scrolls
    const int needed =
        drawText(measuring, box.text, text, textWordBreak | textMeasureOnly | textNoMnemonics) * 8 / unit.down + 2;
    const int lines = std::min(needed, most);
    const bool scrolls = needed > most;
    std::vector<DialogItem> items = {
        {scrolls ? u"edit" : u"static", box.text, -1, margin, margin, width - 2 * margin, lines,
         scrolls ? editMultiline | editReadOnly | editScrollDown | styleVerticalScroll | styleBorder : 0}};
    int x = width - margin - static_cast<int>(buttons.size()) * (buttonWidth + 4) + 4;
    for (const BoxButton& button : buttons) {
        const std::uint32_t kind = &button == &buttons.front() ? buttonDefault : buttonPush;
        items.push_back({u"button", button.text, button.answer, x, lines + 2 * margin, buttonWidth, buttonHeight,
                         kind | styleTabStop});
        x += buttonWidth + 4;
    }
    return Dialog::run({box.caption, width, lines + 3 * margin + buttonHeight, items}, box.owner,
                       [](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
                           if (message == messageCommand) dialog.end(lowWord(word));
                           return message == messageCommand;
                       });
}

void prepareBoxAnswer(int answer) { script.answers.push_back(answer); }
std::vector<ShownBox> takeShownBoxes() { return std::exchange(script.shown, {}); }
