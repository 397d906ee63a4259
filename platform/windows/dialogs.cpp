#include "platform/windows/dialogs.h"

#include "platform/text/unicode.h"
#include "platform/values/number_text.h"
#include "platform/windows/control_base.h"
#include "platform/windows/display.h"
#include "platform/windows/tabs.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace {

struct Prepared {
    int answer = 0;
    std::function<void(WindowHandle)> fillIn;
};
struct Script {
    std::deque<Prepared> answers;
    std::vector<ShownBox> shown;
};
Script script;

Prepared nextAnswer(int unprepared) {
    if (script.answers.empty()) return {unprepared, {}};
    Prepared next = std::move(script.answers.front());
    script.answers.pop_front();
    return next;
}

FontHandle dialogFont() { return prepareFont({.face = u"Tahoma", .height = heightOfPoints(8, 96)}); }

bool isDialog(WindowHandle window) { return classOf(window) == u"dialog"; }

// The controls of a dialog in the order in which Tab reaches them. A page of a dialog is a dialog within it. The list
// does not contain the page itself, but the controls on it.
std::vector<WindowHandle> controlsOf(WindowHandle dialog) {
    std::vector<WindowHandle> controls;
    for (const WindowHandle child : childrenOf(dialog)) {
        if (!isDialog(child)) {
            controls.push_back(child);
            continue;
        }
        const auto onPage = controlsOf(child);
        controls.insert(controls.end(), onPage.begin(), onPage.end());
    }
    return controls;
}

// The control with the focus. If a part of it has the focus, such as the edit of a drop-down list, this is the whole
// control.
WindowHandle controlWithFocus() {
    WindowHandle control = focusWindow();
    const WindowHandle top = topLevelOf(control);
    while (control != top && !isDialog(parentOf(control))) control = parentOf(control);
    return control;
}

bool isTabStop(WindowHandle control) {
    return (styleOf(control) & styleTabStop) && isVisible(control) && isEnabled(control);
}

// The control to which Tab moves the focus. If `from` is not in the dialog, this is the first or last one.
WindowHandle nextTabStop(WindowHandle dialog, WindowHandle from, int by) {
    const auto controls = controlsOf(dialog);
    const int count = static_cast<int>(controls.size());
    const auto start = std::ranges::find(controls, from);
    int at = start != controls.end() ? static_cast<int>(start - controls.begin()) : by > 0 ? -1 : 0;
    for (int i = 0; i < count; ++i) {
        at = (at + by + count) % count;
        if (isTabStop(controls[at])) return controls[at];
    }
    return from;
}

// Sets the focus. In a field with one line also selects the text, so that typing replaces it.
void focusOn(WindowHandle control) {
    setFocus(control);
    const bool isLine = classOf(control) == u"edit" && !(styleOf(control) & editMultiline);
    if (isLine || maskOf(control)) selectInEdit(control, {0, -1});
}

// Moves the focus to another button of a group, for the arrow keys. After the last button comes the first. A radio
// button that gets the focus is checked.
void moveInGroup(WindowHandle from, int by) {
    const auto group = groupOf(from);
    const int count = static_cast<int>(group.size());
    int at = static_cast<int>(std::ranges::find(group, from) - group.begin());
    for (int i = 1; i < count; ++i) {
        at = (at + by + count) % count;
        const WindowHandle next = group[at];
        if (classOf(next) != u"button" || !isVisible(next) || !isEnabled(next)) continue;
        setFocus(next);
        if ((styleOf(next) & 0xF) == buttonRadio) sendMessage(next, messageKeyDown, keySpace);
        return;
    }
}

bool isPushButton(WindowHandle control) {
    return classOf(control) == u"button" && (styleOf(control) & 0xF) <= buttonDefault;
}

WindowHandle defaultButton(WindowHandle dialog) {
    for (const WindowHandle control : controlsOf(dialog))
        if (sendMessage(control, messageDialogKeys) & isDefaultButton) return control;
    return 0;
}

void press(WindowHandle button) {
    if (button && isEnabled(button))
        sendMessage(parentOf(button), messageCommand, static_cast<std::uintptr_t>(idOf(button)),
                    static_cast<std::intptr_t>(button));
}

WindowHandle tabsOf(WindowHandle dialog) {
    const auto controls = childrenOf(dialog);
    const auto found = std::ranges::find(controls, u"tabs", classOf);
    return found == controls.end() ? 0 : *found;
}

struct UnitSize {
    int across, down;
};
UnitSize unitSize() {
    const FontMetrics metrics = dialogFont()->metrics();
    return {std::max(1, metrics.averageWidth), std::max(1, metrics.height)};
}

class DisabledOwner {
public:
    explicit DisabledOwner(WindowHandle owner) : owner_(isEnabled(owner) ? owner : 0) { enableWindow(owner_, false); }
    ~DisabledOwner() { enableWindow(owner_, true); }
    DisabledOwner(const DisabledOwner&) = delete;
    DisabledOwner& operator=(const DisabledOwner&) = delete;

private:
    const WindowHandle owner_;
};

Rect centred(Size size, WindowHandle owner) {
    const Rect around = isWindow(owner) ? windowRect(topLevelOf(owner)) : screenAt({});
    return rectAt({around.left + (around.width() - size.width) / 2, around.top + (around.height() - size.height) / 2},
                  size);
}

}  // namespace

Size sizeOfDialog(const DialogTemplate& form) {
    const UnitSize unit = unitSize();
    return {form.width * unit.across / 4, form.height * unit.down / 8};
}

Dialog::Dialog(const DialogTemplate& form, WindowHandle owner, Procedure procedure) : procedure_(std::move(procedure)) {
    const std::uint32_t keys = form.leavesKeys ? std::uint32_t{styleLeavesKeys} : 0;
    makeWindow(form, owner, styleDialogFrame | keys, centred(sizeOfDialog(form), owner));
    showWindow(window_, true, !form.leavesKeys);
    if (form.leavesKeys) return;
    focusOn(first_ ? item(first_) : nextTabStop(window_, 0, 1));
}

Dialog::Dialog(const DialogTemplate& form, WindowHandle parent, Point at, Procedure procedure)
    : procedure_(std::move(procedure)) {
    makeWindow(form, parent, styleChild, rectAt(at, sizeOfDialog(form)));
}

void Dialog::makeWindow(const DialogTemplate& form, WindowHandle parent, std::uint32_t style, const Rect& area) {
    constexpr std::u16string_view className = u"dialog";
    if (!isWindowClass(className))
        registerWindowClass({.name = className, .procedure = handle, .background = colorButtonFace});
    window_ = createWindow({.className = className,
                            .text = form.caption,
                            .style = style,
                            .area = area,
                            .parent = parent,
                            .creation = this});
    makeItems(form);
    sendMessage(window_, messageInitDialog);
}

Dialog::~Dialog() {
    setWindowData(window_, nullptr);
    destroyWindow(window_);
}

void Dialog::makeItems(const DialogTemplate& form) {
    const UnitSize unit = unitSize();
    const auto across = [&](int units) { return units * unit.across / 4; };
    const auto down = [&](int units) { return units * unit.down / 8; };
    for (const DialogItem& item : form.items) {
        const WindowHandle control =
            createWindow({.className = item.className,
                          .text = item.text,
                          .style = item.style | styleChild | styleVisible,
                          .area = rectAt({across(item.x), down(item.y)}, {across(item.width), down(item.height)}),
                          .parent = window_,
                          .id = item.id});
        setEditFont(control, dialogFont());
    }
}

// The window procedure of dialogs. If the window is destroyed, alone or with its owner, the dialog ends.
std::intptr_t Dialog::handle(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) setWindowData(window, reinterpret_cast<void*>(value));
    auto* dialog = static_cast<Dialog*>(windowData(window));
    if (message == messageCreate || !dialog || !dialog->window_) return defaultProcedure(window, message, word, value);
    const bool isTaken = dialog->procedure_ && dialog->procedure_(*dialog, message, word, value);
    dialog = static_cast<Dialog*>(windowData(window));  // the procedure may have destroyed the dialog
    if (message == messageDestroy && dialog) {
        dialog->isOver_ = true;
        dialog->window_ = 0;
    }
    if (isTaken || !dialog) return isTaken;
    if (message != messageClose && (message != messageCommand || lowWord(word) != answerCancel))
        return defaultProcedure(window, message, word, value);
    dialog->end(answerCancel);
    return 0;
}

bool Dialog::ask(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    auto* const dialog = classProcedureOf(window) == handle ? static_cast<Dialog*>(windowData(window)) : nullptr;
    return dialog && dialog->procedure_ && dialog->procedure_(*dialog, message, word, value);
}

// Answers a dialog if there is no display: the prepared answers press its buttons. If the dialog is still open after
// the last one, it is cancelled.
void Dialog::answerUnattended() {
    Text said;
    for (const WindowHandle control : childrenOf(window_))
        if (const Text text = windowText(control); classOf(control) == u"static" && !text.empty())
            said = said.empty() ? text : Text(std::u16string(said.view()) + u'\n' + std::u16string(text.view()));
    script.shown.push_back({windowText(window_), said});
    while (!isOver_) {
        const Prepared next = nextAnswer(answerCancel);
        if (next.fillIn) next.fillIn(window_);
        if (isOver_) return;  // fillIn() has ended the dialog
        sendMessage(window_, messageCommand, static_cast<std::uintptr_t>(next.answer),
                    static_cast<std::intptr_t>(item(next.answer)));
        runMessagesUntil(isOver_);
        if (next.answer == answerCancel) isOver_ = true;
    }
}

int Dialog::run(const DialogTemplate& form, WindowHandle owner, Procedure procedure) {
    const WindowHandle before = topLevelOf(focusWindow());
    int answer = answerCancel;
    {
        std::optional<DisabledOwner> waits(std::in_place, topLevelOf(owner));
        Dialog dialog(form, owner, std::move(procedure));
        if (!dialog.window_) dialog.isOver_ = true;
        runMessagesUntil(dialog.isOver_);
        if (!display()) dialog.answerUnattended();
        waits.reset();  // enable the owner before the dialog closes, so that it can get the focus
        answer = dialog.answer_;
    }
    returnFocus(before);
    return answer;
}

WindowHandle Dialog::item(int id) const {
    for (const WindowHandle control : childrenOf(window_))
        if (idOf(control) == id) return control;
    return 0;
}

void Dialog::goTo(int id) const { focusOn(item(id)); }

std::optional<int> Dialog::number(int id) const { return parseLong(text(id), NumberForm::typed); }

void Dialog::end(int answer) {
    answer_ = answer;
    isOver_ = true;
}

namespace {

char16_t mnemonicOf(WindowHandle control) {
    const bool isText = classOf(control) == u"static" && !(styleOf(control) & staticPlain);
    if (classOf(control) != u"button" && !isText) return 0;
    return lowerCase(readMnemonics(windowText(control)).key());
}

// Presses the button with this mnemonic. If a label has it, moves the focus to the control after the label. If several
// have the same mnemonic, each key press takes the next one.
bool useMnemonic(WindowHandle dialog, char16_t character) {
    if (character == 0) return false;
    auto controls = controlsOf(dialog);
    const auto now = std::ranges::find(controls, controlWithFocus());
    if (now != controls.end()) std::ranges::rotate(controls, now + 1);
    for (const WindowHandle control : controls) {
        if (mnemonicOf(control) != lowerCase(character) || !isVisible(control) || !isEnabled(control)) continue;
        const bool isButton = classOf(control) == u"button" && (styleOf(control) & 0xF) != buttonGroupBox;
        focusOn(isButton ? control : nextTabStop(dialog, control, 1));
        if (isButton) sendMessage(control, messageKeyDown, keySpace);
        return true;
    }
    return false;
}

}  // namespace

bool dialogKey(WindowHandle dialog, int key, std::u16string_view characters) {
    const WindowHandle focus = controlWithFocus();
    const auto wanted = sendMessage(focusWindow(), messageDialogKeys);
    if (wanted & wantsAllKeys) return false;
    if (isKeyDown(keyAlt) && characters.size() == 1)
        return useMnemonic(dialog, characters[0]) || useMnemonic(dialog, latinLetterOfKey());
    switch (key) {
        case keyTab:
            if (wanted & wantsTab) return false;
            if (const WindowHandle tabs = isKeyDown(keyControl) ? tabsOf(dialog) : 0) {
                turnTab(tabs, isKeyDown(keyShift) ? -1 : 1);
                return true;
            }
            focusOn(nextTabStop(dialog, focus, isKeyDown(keyShift) ? -1 : 1));
            return true;
        case keyLeft:
        case keyUp:
        case keyRight:
        case keyDown:
            if (wanted & wantsArrows) return false;
            moveInGroup(focus, key == keyLeft || key == keyUp ? -1 : 1);
            return true;
        case keyEnter:
            if (wanted & wantsEnter) return false;
            press(isPushButton(focus) ? focus : defaultButton(dialog));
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

namespace {

constexpr int boxWidth = 250, boxMargin = 10, signSize = 20, textLeftInBox = boxMargin + signSize + 8;
constexpr int buttonWidth = 50, buttonHeight = 14, buttonGap = 4;  // dialog units

// The text of a message. If it is long, it can be selected and copied, and scrolls if necessary.
DialogItem boxText(const Text& text) {
    constexpr std::size_t longest = 100;
    constexpr int width = boxWidth - textLeftInBox - boxMargin, highest = 100;
    const UnitSize unit = unitSize();
    DeviceContext measuring = deviceOf(0);
    measuring.setFont(dialogFont());
    const Rect room = {0, 0, width * unit.across / 4, 0};
    const int height = drawText(measuring, text, room, textWordBreak | textMeasureOnly | textNoMnemonics);
    DialogItem item = {u"static", text, -1, textLeftInBox, boxMargin, width, height * 8 / unit.down + 2, staticPlain};
    if (text.size() <= longest) return item;
    item.className = u"edit";
    item.style = editMultiline | editReadOnly;
    item.height += 10;  // an edit may need more lines for the same text
    if (item.height > highest) item.style |= styleVerticalScroll | styleBorder;
    item.height = std::min(item.height, highest);
    return item;
}

// Recognises keys that are not meant as an answer to a message, because the user is still typing and has not read it
// yet. These keys press no button:
//
// - the keys of a text that the user began after the key or click that caused the message
// - the key that ends this text, such as Enter or Escape
// - a second Enter directly after the first, if the message was already there when the user began the text. It is
// probably meant for a report, where users press Enter twice to leave out a row.
class TypedOn {
public:
    bool takes(int key, int newestTypingStep) {
        const int step = inputStep();
        const bool isTyped = newestTypingStep > ledBy_, isOneMore = key == keyEnter && step == lastEnter_ + 1;
        const bool presses = key == keyEnter || key == keyEscape || key == keySpace || isKeyDown(keyAlt);
        lastEnter_ = newestTypingStep > cameBehind_ && key == keyEnter ? step : 0;
        // Ignore only keys that could press a button. Others, such as the arrow keys, may still move the focus or
        // scroll.
        return (isTyped && presses) || isOneMore;
    }

private:
    const int ledBy_ = inputStep();  // the key or click that led to the message; 0 if there was none
    // The newest key or click when the message appeared, even if it was still waiting to be handled.
    const int cameBehind_ = newestInputStep();
    int lastEnter_ = -1;
};

}  // namespace

int showMessageBox(const MessageBox& box) {
    const auto buttons = buttonsOf(box.buttons);
    const int usual = box.defaultsToNo ? int{answerNo} : buttons.front().answer;
    const WindowThread thread;
    if (!thread.isThis()) return usual;  // other threads must not open windows
    if (!display()) {
        script.shown.push_back({box.caption, box.text});
        return nextAnswer(usual).answer;
    }
    constexpr std::uint32_t warning = 5;
    std::vector<DialogItem> items = {{u"static", u"", -1, boxMargin, boxMargin, signSize, signSize, warning},
                                     boxText(box.text)};
    const int bottom = boxMargin + std::max(signSize, items[1].height) + boxMargin;
    int x = boxWidth - boxMargin - static_cast<int>(buttons.size()) * (buttonWidth + buttonGap) + buttonGap;
    for (const BoxButton& button : buttons) {
        const std::uint32_t kind = button.answer == usual ? buttonDefault : buttonPush;
        items.push_back(
            {u"button", button.text, button.answer, x, bottom, buttonWidth, buttonHeight, kind | styleTabStop});
        x += buttonWidth + buttonGap;
    }
    TypedOn typedOn;
    const bool canCancel = box.buttons != BoxButtons::yesNo || box.defaultsToNo;
    return Dialog::run({box.caption, boxWidth, bottom + buttonHeight + boxMargin, items}, box.owner,
                       [&](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value) {
                           if (message == messageTyped)
                               return typedOn.takes(static_cast<int>(word), static_cast<int>(value));
                           if (message == messageInitDialog) dialog.startAt(usual);
                           if (message == messageClose) return !canCancel;
                           if (message != messageCommand) return false;
                           const int answer = lowWord(word);
                           if (dialog.item(answer))
                               dialog.end(answer);
                           else if (answer == answerCancel && (box.buttons == BoxButtons::ok || box.defaultsToNo))
                               dialog.end(usual);
                           return true;
                       });
}

void prepareBoxAnswer(int answer, std::function<void(WindowHandle)> fillIn) {
    script.answers.push_back({answer, std::move(fillIn)});
}
bool canBeAnswered() { return display() || !script.answers.empty(); }
void forgetBoxAnswers() { script.answers.clear(); }
std::vector<ShownBox> takeShownBoxes() { return std::exchange(script.shown, {}); }
