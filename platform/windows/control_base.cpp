/*
 * Turns window messages into calls of the virtual functions of WindowControl, and holds helpers
 * for placing, colouring and grouping controls. A control is created with its window, stored in
 * the window's record and dropped when the window is destroyed. In between, each message is looked
 * up in three tables, for events without data, with a mouse position and with a key. What they
 * don't contain goes to answer(), and what that leaves open goes to defaultProcedure().
 */
#include "platform/windows/control_base.h"

#include "platform/windows/window_record.h"

#include <algorithm>

namespace {

// Pairs a message with a member function. The call through the pointer is virtual, so the override
// of the actual control runs.
template <class... Facts>
struct Event {
    unsigned message;
    void (WindowControl::*tell)(Facts...);
};

constexpr Event<> events[] = {
    {messagePaint, &WindowControl::paint},
    {messageSize, &WindowControl::sizeChanged},
    {messageEnable, &WindowControl::enabledChanged},
    {messageSetFocus, &WindowControl::focusGot},
    {messageKillFocus, &WindowControl::focusLost},
    {messageCopy, &WindowControl::copy},
    {messageCut, &WindowControl::cut},
    {messagePaste, &WindowControl::paste},
    {messageClear, &WindowControl::clear},
    {messageUndo, &WindowControl::undo},
    {messageMouseLeave, &WindowControl::mouseLeft},
    {messageCaptureLost, &WindowControl::captureLost},
    {messageTimer, &WindowControl::timerRang},
};
constexpr Event<Point> mouseEvents[] = {
    {messageLeftDown, &WindowControl::leftDown},     {messageLeftUp, &WindowControl::leftUp},
    {messageLeftDouble, &WindowControl::leftDouble}, {messageRightUp, &WindowControl::rightUp},
    {messageMouseMove, &WindowControl::mouseMoved},
};
constexpr Event<int> keyEvents[] = {
    {messageKeyDown, &WindowControl::keyPressed},
    {messageSystemKeyDown, &WindowControl::systemKeyPressed},
};

// Calls the function that the table has for the message. It returns only whether there was one;
// controlProcedure() then answers 0, so functions in the tables cannot give the sender a result.
template <class Events, class... Facts>
bool tell(WindowControl& control, const Events& known, unsigned message, Facts... facts) {
    const auto event = std::ranges::find(known, message, [](const auto& each) { return each.message; });
    if (event == std::end(known)) return false;
    (control.*event->tell)(facts...);
    return true;
}

// Handles the messages that are not in the tables above. Returns std::nullopt if defaultProcedure() has to handle the
// message.
std::optional<std::intptr_t> answer(WindowControl& control, unsigned message, std::uintptr_t word,
                                    std::intptr_t value) {
    constexpr std::intptr_t notByTheMouse = 3;
    switch (message) {
        case messageSetFont:
            // Without a font the control keeps its present one, but is still told of a change.
            if (const auto* font = reinterpret_cast<const FontHandle*>(value)) control.font = *font;
            control.fontChanged();
            return 0;
        case messageSetText:
            // A control that does not store its text returns false, and the default procedure
            // handles the message. The two cases for reading the text below follow the same rule.
            return control.takeText(*reinterpret_cast<const Text*>(value)) ? std::optional(1) : std::nullopt;
        case messageGetText:
        case messageGetTextLength: {
            const std::optional<Text> text = control.ownText();
            if (!text) return {};
            if (message == messageGetTextLength) return static_cast<std::intptr_t>(text->size());
            *reinterpret_cast<Text*>(value) = *text;
            return 0;
        }
        case messageSetCursor:
            setCursor(control.cursor());
            return 1;
        case messageDialogKeys:
            return control.dialogKeys();
        case messageCharacter:
            control.typed(static_cast<char16_t>(word));
            return 0;
        case messageActivate:
        case messageMouseActivate:
            return control.canBeActivated() ? std::nullopt : std::optional(notByTheMouse);
        case messageMouseWheel:
            return control.wheelTurned(highHalf(static_cast<std::intptr_t>(word))) ? std::optional(1) : std::nullopt;
        case messageHorizontalScroll:
        case messageVerticalScroll:
            control.scrolled(message == messageVerticalScroll ? ScrollDirection::vertical : ScrollDirection::horizontal,
                             lowWord(word), highWord(word));
            return 0;
        case messageCommand:
            // The sender's handle and the notice arrive as notifyParent() packs them: the handle
            // in `value`, the notice in the high word.
            control.childNotified(static_cast<WindowHandle>(value), highWord(word));
            return 0;
        default:
            return {};
    }
}

}  // namespace

std::shared_ptr<WindowControl> anyControlIn(WindowHandle window) {
    const WindowRef record = findWindow(window);
    return record ? record->control : nullptr;
}

std::intptr_t controlProcedure(MakeControl make, WindowHandle window, unsigned message, std::uintptr_t word,
                               std::intptr_t value) {
    // Creation comes first, because there is no control yet that could handle the message.
    if (message == messageCreate) {
        const WindowRef record = findWindow(window);
        record->control = make(window);
        return 0;
    }
    // This copy keeps the control alive until the procedure returns, even if one of its functions
    // destroys the window and the record lets go of it.
    const std::shared_ptr<WindowControl> control = anyControlIn(window);
    if (!control) return defaultProcedure(window, message, word, value);
    if (message == messageDestroy) {
        const WindowRef record = findWindow(window);
        // Runs while the record still holds the control, so code called from here can still find
        // it with anyControlIn(). Later messages go to the default procedure.
        control->windowWillClose();
        record->control = nullptr;
        return 0;
    }
    const Point at = {lowHalf(value), highHalf(value)};
    if (tell(*control, events, message) || tell(*control, mouseEvents, message, at) ||
        tell(*control, keyEvents, message, static_cast<int>(word)))
        return 0;
    const std::optional<std::intptr_t> answered = answer(*control, message, word, value);
    return answered ? *answered : defaultProcedure(window, message, word, value);
}

// The inner minimum pulls the area back from the right and bottom edges, and the outer maximum has
// the last word. On a screen from 0 to 1000, an area at 900 with width 200 moves to 800; with
// width 1200 it would get -200, and so begins at 0.
Rect movedOnto(const Rect& screen, const Rect& area) {
    return rectAt({std::max(screen.left, std::min(area.left, screen.right - area.width())),
                   std::max(screen.top, std::min(area.top, screen.bottom - area.height()))},
                  area.size());
}

Rect placeOfList(const Rect& field, Size size) {
    const Rect screen = screenAt({field.left, field.top});
    // With the screen ending at 768, a field from 700 to 720 and a list of height 100, the list
    // would reach 820, so it opens above, at 600.
    const bool fits = field.bottom + size.height <= screen.bottom;
    return movedOnto(screen, rectAt({field.left, fits ? field.bottom : field.top - size.height}, size));
}

bool isEditCommand(WindowHandle edit, char16_t typed) {
    static constexpr struct {
        char16_t sign;
        unsigned message;
    } commands[] = {{3, messageCopy}, {22, messagePaste}, {24, messageCut}, {26, messageUndo}};
    const auto command = std::ranges::find(commands, typed, [](const auto& each) { return each.sign; });
    if (command == std::end(commands)) return false;
    sendMessage(edit, command->message);
    return true;
}

void prepareControl(WindowHandle control, DeviceContext& device, unsigned colorMessage, int background) {
    device.setTextColor(systemColor(isEnabled(control) ? colorWindowText : colorGrayText));
    const WindowRef parent = findWindow(parentOf(control));
    // A control with the usual button background takes the background of its parent's window class
    // instead, if that class has one.
    const bool isOnParent = background == colorButtonFace && parent && parent->windowClass->background >= 0;
    device.setBackgroundColor(systemColor(isOnParent ? parent->windowClass->background : background));
    // The order matters: the usual colours are set first, the parent may then change them in the
    // device, and the background is filled last with whatever colour is set by then.
    sendMessage(parentOf(control), colorMessage, reinterpret_cast<std::uintptr_t>(&device),
                static_cast<std::intptr_t>(control));
    device.fill(clientRect(control), device.state().backgroundColor);
}

std::vector<WindowHandle> groupOf(WindowHandle control) {
    const auto all = childrenOf(parentOf(control));
    const auto begins = [](WindowHandle each) { return (styleOf(each) & styleGroup) != 0; };
    auto first = std::ranges::find(all, control);
    if (first == all.end()) return {control};
    // The search begins after the control, so that its own styleGroup does not end its group. With
    // A and D marked in A, B, C, D, the group of B ends before D, and the loop goes back to A: A,
    // B, C.
    const auto end = std::find_if(first + 1, all.end(), begins);
    while (first != all.begin() && !begins(*first)) --first;
    return {first, end};
}

Rect textRoom(WindowHandle edit, const FontHandle& font, bool hasLines) {
    constexpr int margin = 3;
    const Rect client = clientRect(edit);
    if (!(styleOf(edit) & styleBorder)) return client;
    const int left = std::min(margin, client.width() / 2);
    // Several lines begin 2 below the top, while a single line is centred: a height of 30 and a
    // line height of 16 leave 7 above. A line higher than the edit begins at 0. Half the width
    // limits the side margin, so the area never gets a negative width.
    const int above = hasLines ? margin - 1 : std::max(0, (client.height() - font->metrics().lineHeight()) / 2);
    return {left, std::min(above, client.bottom), client.right - left, client.bottom};
}
