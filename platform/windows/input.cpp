// Sends keys and clicks to the windows that they were meant for. If a window can't handle them now, they wait.
//
// A dialog can open while the user is typing or clicking. That input was meant for the window below, so it must not
// answer the dialog. Keys for the window below wait until the dialog is closed. Clicks on it while the dialog is open
// are dropped, sometimes together with the keys after them (see loseClick()). A message box also has to recognise text
// that the user was still typing (see TypedOn in dialogs.cpp).
#include "platform/memory/temporary_change.h"
#include "platform/windows/choices.h"
#include "platform/windows/control_base.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"
#include "platform/windows/queue_state.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <utility>

namespace {

using Input = Queue::Input;
using Busy = Queue::Busy;

constexpr int doubleClickWay = 4;

// The window that contains this one. A list belongs to the control that has opened it.
WindowHandle around(WindowHandle window) {
    return parentOf(window) && (styleOf(window) & (styleChild | stylePopup)) ? parentOf(window) : 0;
}
bool isWithin(WindowHandle window, WindowHandle place) {
    while (window && window != place) window = around(window);
    return window != 0;
}

const Busy* busyAround(WindowHandle window) {
    for (; window; window = around(window)) {
        const auto found = std::ranges::find(queue().busy, window, &Busy::window);
        if (found != queue().busy.end()) return &*found;
    }
    return nullptr;
}

bool canAnswer(WindowHandle place) {
    const WindowRef window = findWindow(place);
    return !window || (isEnabled(place) && !busyAround(window->lastFocus ? window->lastFocus : place));
}

}  // namespace

void handOut(WindowHandle atOnce) {
    Queue& all = queue();
    std::optional<WindowHandle> focusBefore;
    WindowHandle entered = 0;
    for (;;) {
        const auto next = std::ranges::find_if(all.input, [&](const Input& input) {
            return (atOnce && isWithin(atOnce, input.place)) || canAnswer(input.place);
        });
        if (next == all.input.end()) break;
        const Input input = std::move(*next);
        all.input.erase(next);
        if (all.input.empty()) all.clicked = 0;
        if (input.within && all.focus != input.within && !isWithin(all.focus, input.within)) {
            if (!focusBefore) focusBefore = all.focus;
            entered = input.within;
            topLevelOf(entered) == entered ? returnFocus(entered) : setFocus(entered);
        }
        all.keys = input.keys;
        all.messageTime = input.time;
        input.handle();
    }
    if (focusBefore && isWithin(all.focus, entered)) setFocus(*focusBefore);
}

namespace {

// Whether input for a busy report must wait. It always waits if the report must keep its picture (see DeferredInput).
// Otherwise it only waits during pumpMessages(). A program that runs a message loop of its own may need the report in
// that loop.
bool mustWait(const Busy& busy) { return queue().isPumping || busy.keepsPicture; }

void take(WindowHandle place, WindowHandle within, std::function<void()> handle) {
    Queue& all = queue();
    all.input.push_back({place, within, std::move(handle), tickCount(), all.keysNow});
    const bool isElsewhere = within && !isWithin(all.focus, within);
    const Busy* const busy = busyAround(place);
    handOut(busy && !isElsewhere && !mustWait(*busy) ? place : 0);
}

// Sends a key to the control with the focus, in the window where the key was pressed. If this window can't handle the
// key now, the key waits.
void takeKey(WindowHandle pressedIn, std::function<void()> handle) {
    const Queue& all = queue();
    WindowHandle top = topLevelOf(isWindow(pressedIn) ? pressedIn : all.focus);
    while (styleOf(top) & (stylePopup | styleLeavesKeys)) top = topLevelOf(parentOf(top));
    // Drop the key if its window is blocked by the dialog that has also blocked a click (see loseClick()).
    if (top != all.clickLostTo && waitingAbove(top) == all.clickLostTo) return;
    const Busy* const busy = busyAround(all.focus);
    const WindowHandle place = all.clicked && isWithin(all.clicked, top) ? all.clicked
                               : !isWithin(all.focus, top)               ? top
                               : busy                                    ? busy->window
                                                                         : all.focus;
    if (all.focus)
        take(place, top, std::move(handle));
    else
        take(0, 0, std::move(handle));
}

// Returns the progress window of the job that Escape cancels, or 0. If the report that waits for the job has the focus,
// Escape cancels the job. If another control in the same top-level window has the focus, the user may need Escape
// there. Then it only cancels the job if the user has done nothing since the key or click that started the job.
WindowHandle progressOver(WindowHandle window) {
    if (styleOf(topLevelOf(window)) & styleLeavesKeys) return topLevelOf(window);
    const Queue& all = queue();
    const WindowHandle place = isWithin(all.focus, window) ? all.focus : window;
    const auto isOver = [&](WindowHandle owner) {
        const bool isAnswer = all.answered == all.steps && topLevelOf(owner) == topLevelOf(place);
        return isAnswer || isWithin(place, owner) || isWithin(owner, place);
    };
    for (const auto& [each, record] : allWindows())
        if ((record->style & styleLeavesKeys) && record->visible && isOver(record->owner)) return each;
    return 0;
}

bool isPress(unsigned message) { return message == messageLeftDown || message == messageRightDown; }

// Returns the time between the last press of a mouse button and this one. Only the display knows it exactly, because a
// busy program may get both of them late.
std::int64_t sinceLastPress(const MouseInput& input) {
    const Queue::Click& last = queue().lastClick;
    const bool isKnown = last.pressedAt != 0 && input.pressedAt != 0;
    return isKnown ? std::uint32_t{input.pressedAt - last.pressedAt} : queue().messageTime - last.time;
}

bool isRepeated(const MouseInput& input) {
    const Queue::Click& last = queue().lastClick;
    return last.window != 0 && last.message == input.message && sinceLastPress(input) <= doubleClickTime &&
           std::abs(last.at.x - input.at.x) <= doubleClickWay && std::abs(last.at.y - input.at.y) <= doubleClickWay;
}

// Whether a click is the second one of a double click, but the list, calendar or dialog under the mouse has closed at
// the first one. The second click is not meant for the window below.
bool isMeantForClosedPopup(const MouseInput& input) {
    Queue& all = queue();
    if (input.message == messageLeftUp || input.message == messageRightUp)
        return std::exchange(all.dropsRelease, false);
    if (!isPress(input.message)) return false;
    all.dropsRelease = all.lastClick.owned && !isVisible(all.lastClick.owned) && isRepeated(input);
    if (all.dropsRelease) all.lastClick = {};
    return all.dropsRelease;
}

// Returns the message for a press. Only classes with `doubleClicks` get a message for double clicks. The second click
// may be on a child window that the first one has put under the mouse. It is then a double click on the child.
unsigned withDoubleClick(WindowHandle window, const MouseInput& input) {
    Queue::Click& last = queue().lastClick;
    const WindowHandle around = topLevelOf(window);
    const Queue::Click click{
        window, input.message, queue().messageTime, input.at, parentOf(around) ? around : 0, input.pressedAt};
    const bool isThere = last.window != 0 && (last.window == window || last.window == parentOf(window));
    const bool isDouble = isThere && isRepeated(input);
    last = isDouble ? Queue::Click{} : click;
    const WindowRef record = findWindow(window);
    if (!isDouble || !record || !record->windowClass->doubleClicks) return input.message;
    return input.message == messageLeftDown ? messageLeftDouble : messageRightDouble;
}

void noticeLeaving(WindowHandle now) {
    Queue& all = queue();
    if (std::exchange(all.underMouse, now) == now || !all.tracked || all.tracked == now) return;
    sendMessage(std::exchange(all.tracked, 0), messageMouseLeave);
}

// Shows the dialog that has to be answered first. It may be behind other windows, or minimised.
void showWaitingDialog(WindowHandle topLevel) {
    const WindowHandle dialog = waitingAbove(topLevel);
    if (Display* shown = dialog != topLevel ? display() : nullptr) shown->raise(dialog);
}

// Drops a click on a disabled window. If a dialog blocks the window, later keys for the window are dropped, too,
// because they are probably meant for what was clicked. But if the user clicked into the text field that had the focus,
// these keys are kept. A repeated click (WaitingClick::isRepeated) does not change whether keys are dropped.
void loseClick(WindowHandle target, const MouseInput& input) {
    Queue& all = queue();
    const WindowHandle top = topLevelOf(target), typedIn = findWindow(top)->lastFocus;
    const bool isTypedThere = classCursorOf(typedIn) == CursorShape::text && windowRect(typedIn).contains(input.at);
    WaitingClick click{toClient(target, input.at), input.message};
    sendMessage(target, messageClickWaits, 0, reinterpret_cast<std::intptr_t>(&click));
    if (!click.isRepeated) all.clickLostTo = isTypedThere ? 0 : waitingAbove(top);
}

// If the top-level window is minimised, shows it and returns true. The caller then drops the key that was pressed,
// because users don't answer a dialog that they can't see.
bool isOutOfSight(WindowHandle topLevel) {
    Display* const shown = display();
    if (!shown || !shown->isMinimised(topLevel)) return false;
    shown->raise(topLevel);
    return true;
}

// Returns the window that has captured the mouse. A window that is hidden loses the capture, for example if the program
// has closed it while the button was down.
WindowHandle holder() {
    if (queue().capture && !isVisible(queue().capture)) releaseCapture();
    return queue().capture;
}

void handleMouse(const MouseInput& input) {
    Queue& all = queue();
    // A key may have led the user to another field, but the edit moves there only when the window is painted. So paint
    // it before the click. Without such a key, don't paint what the program has changed: the click is meant for what
    // the user still sees.
    if (isPress(input.message) && std::exchange(all.hasUnpaintedKey, false)) updateWindow(topLevelOf(all.focus));
    const bool isMove =
        input.message == messageMouseMove || input.message == messageMouseWheel || input.message == messageWheelAcross;
    const TemporaryChange doing(queue().does, isMove ? UserActivity::nothing : UserActivity::acts);
    const TemporaryChange answered(all.answered, isMove ? all.answered : all.steps);
    const WindowHandle held = holder(), under = windowAt(input.at, input.seenThere), target = held ? held : under;
    if (input.message == messageLeftDown || input.message == messageLeftUp)
        all.leftButton = input.message == messageLeftDown;
    if (isPress(input.message)) endComposing();
    noticeLeaving(under);
    if (isMeantForClosedPopup(input)) return;
    // Close an open menu that was not clicked. Otherwise it could stay open, because not every click takes the focus
    // from the window that has opened it.
    if (const WindowHandle menu = openChoices(); menu && isPress(input.message) && target != menu) destroyWindow(menu);
    if (heldScrollBarInput(input.at, input.message)) return;
    const WindowRef window = findWindow(target);
    if (!window) return;
    if (!isEnabled(target)) {
        if (!isPress(input.message)) return;
        loseClick(target, input);
        showWaitingDialog(topLevelOf(target));
        return;
    }
    const unsigned message = isPress(input.message) ? withDoubleClick(target, input) : input.message;
    if (!all.capture && scrollBarInput(*window, input.at, message)) return;

    const Point at = toClient(target, input.at);
    if (input.message == messageMouseWheel || input.message == messageWheelAcross) {
        sendMessage(target, input.message, static_cast<std::uintptr_t>(packWords(0, input.wheel)),
                    packWords(input.at.x, input.at.y));
        return;
    }
    if (!all.capture) sendMessage(target, messageSetCursor, target, packWords(1, static_cast<int>(input.message)));
    const std::uintptr_t keys =
        (all.leftButton ? leftButtonIsDown : 0u) | (all.keys[keyShift] ? 4u : 0u) | (all.keys[keyControl] ? 8u : 0u);
    sendMessage(target, message, keys, packWords(at.x, at.y));
}

// Whether a click on a busy report is handled at once: on scroll bars, and if the report says so in reply to
// messageClickWaits. If the report must keep its picture, the click always waits. A release is only handled at once if
// its press on the busy report was, too.
bool worksAtOnce(const Busy& busy, WindowHandle target, const MouseInput& input, WaitingClick& click) {
    Queue& all = queue();
    if (!isPress(input.message)) return std::exchange(all.releasesAtOnce, false);
    if (busy.keepsPicture) return false;
    const WindowRef window = findWindow(target);
    if (!all.capture && window && isOnScrollBar(*window, input.at)) click.worksAtOnce = true;
    if (!click.worksAtOnce && topLevelOf(target) == topLevelOf(busy.window))
        sendMessage(busy.window, messageClickWaits, 0, reinterpret_cast<std::intptr_t>(&click));
    return all.releasesAtOnce = click.worksAtOnce;
}

}  // namespace

const void* clickTarget() { return queue().meaning.get(); }

bool isReturningTo(WindowHandle window) {
    const WindowRef top = findWindow(topLevelOf(window));
    return top && queue().usedBefore != top->handle && isWithin(top->lastFocus, window);
}

void mouseInput(const MouseInput& input) {
    Queue& all = queue();
    all.cursor = input.at;
    if (!isPress(input.message)) all.usedBefore = topLevelOf(all.focus);
    const WindowHandle held = holder(), target = held ? held : windowAt(input.at, input.seenThere);
    const bool isRelease = input.message == messageLeftUp || input.message == messageRightUp;
    const Busy* const around = isEnabled(target) ? busyAround(target) : nullptr;
    const std::optional<Busy> busy = around && mustWait(*around) ? std::optional(*around) : std::nullopt;
    if (busy && busy->keepsPicture && !isPress(input.message) && !isRelease) return;

    WaitingClick click{busy ? toClient(busy->window, input.at) : Point(), input.message};
    const bool waits = busy && (isPress(input.message) || isRelease) && !worksAtOnce(*busy, target, input, click);
    if (isPress(input.message)) {
        ++all.steps;
        endTyping();
        all.clicked = waits ? busy->window : 0;
        // Keys that still wait were typed before this click. So they are for the window that had the focus then.
        if (!waits)
            for (Input& each : all.input)
                if (each.within) each.within = each.place;
    }
    if (!waits) {
        handOut(around && !busy ? around->window : 0);
        all.keys = all.keysNow;
        all.messageTime = tickCount();
        return handleMouse(input);
    }
    take(busy->window, 0, [input, target, meaning = click.meaning] {
        // Ignore the click if it was on a list or calendar that has closed since then.
        if ((styleOf(target) & stylePopup) && !isVisible(target)) return;
        const Point now = std::exchange(queue().cursor, input.at);
        const auto outer = std::exchange(queue().meaning, meaning);
        handleMouse(input);
        queue().meaning = outer;
        queue().cursor = now;
    });
}

// The outermost dialog around a window. The pages of a dialog are dialogs, too, and a dialog can be a page of another
// window.
static WindowHandle dialogAround(WindowHandle window) {
    const WindowHandle top = topLevelOf(window);
    WindowHandle outermost = 0;
    for (; window; window = window == top ? 0 : parentOf(window))
        if (classOf(window) == u"dialog") outermost = window;
    return outermost;
}

static bool isHeldWithOthers(int key) { return key == keyShift || key == keyControl || key == keyAlt; }

void endTyping() { queue().newestTypingStep = 0; }

// Notes whether a key begins, continues or ends a text. A visible character begins a text if the previous text has
// ended or was typed in another window. Spaces and Backspace continue a text, and most other keys end it.
static void noteTyping(int key, std::u16string_view characters, WindowHandle pressedIn) {
    Queue& all = queue();
    const bool isCommand = all.keysNow[keyControl] || all.keysNow[keyAlt];
    const bool isLetter = (key >= '0' && key <= 'Z') || (!characters.empty() && characters[0] > u' ');
    if (!isCommand && isLetter && (all.newestTypingStep == 0 || all.textIn != pressedIn)) {
        all.newestTypingStep = all.steps;
        all.textIn = pressedIn;
    }
    const bool goesOn = isLetter || key == 0 || key == keySpace || key == keyBackspace || key == keyKeypadDecimal;
    if (isCommand || !goesOn) endTyping();
}

static void handleKey(int key, bool down, std::u16string_view characters, int newestTypingStep) {
    Queue& all = queue();
    const TemporaryChange doing(queue().does, down ? UserActivity::acts : UserActivity::nothing);
    all.pressedKey = key;
    if (down && isOutOfSight(topLevelOf(all.focus))) return;
    if (key == 0)
        all.composed = Text();  // `characters` replaces the unfinished text of the input method
    else if (down && !isHeldWithOthers(key))
        endComposing();
    const bool withAlt = all.keys[keyAlt];
    const auto send = [&](unsigned message, std::uintptr_t word) { return sendMessage(all.focus, message, word); };
    if (!down) {
        send(withAlt ? messageSystemKeyUp : messageKeyUp, static_cast<std::uintptr_t>(key));
        return;
    }
    const WindowHandle dialog = dialogAround(all.focus);
    if (dialog && Dialog::ask(dialog, messageTyped, static_cast<std::uintptr_t>(key), newestTypingStep)) return;
    if (dialog && dialogKey(dialog, key, characters)) return;
    if (key) send(withAlt ? messageSystemKeyDown : messageKeyDown, static_cast<std::uintptr_t>(key));
    for (const char16_t character : characters) send(withAlt ? messageSystemCharacter : messageCharacter, character);
}

void keyInput(int key, bool down, std::u16string_view characters, WindowHandle pressedIn) {
    Queue& all = queue();
    const bool hasPlace = key >= 0 && key < 256, isRepeated = down && hasPlace && all.keysNow[key];
    if (hasPlace) all.keysNow[key] = down;
    // Key 0 stands for all keys without a number, and for characters that are reported without their key, such as those
    // of an input method. These characters have no release. So key 0 counts as released when another key is pressed or
    // released.
    if (key) all.keysNow[0] = false;
    if (const WindowHandle progress = key == keyEscape ? progressOver(pressedIn ? pressedIn : all.focus) : 0) {
        if (down) sendMessage(progress, messageCommand, answerCancel);
        return;
    }
    int newestTypingStep = all.newestTypingStep;
    if (down && !isHeldWithOthers(key)) {
        ++all.steps;
        noteTyping(key, characters, pressedIn);
        // A key that ends the typed text, such as Enter, still belongs to this text.
        newestTypingStep = std::max(newestTypingStep, all.newestTypingStep);
    }
    takeKey(pressedIn, [key, down, isRepeated, typed = std::u16string(characters), step = all.steps, newestTypingStep] {
        const TemporaryChange answered(queue().answered, step);
        const TemporaryChange text(queue().handledTypingStep, newestTypingStep);
        const TemporaryChange repeated(queue().isKeyRepeated, isRepeated);
        handleKey(key, down, typed, newestTypingStep);
        queue().hasUnpaintedKey = true;
    });
}

void composeInput(std::u16string_view text, WindowHandle pressedIn) {
    takeKey(pressedIn, [composed = Text(text)] {
        Queue& all = queue();
        if (all.composed.empty() && !composed.empty()) sendMessage(all.focus, messageClear);
        all.composed = composed;
        restartCaret();
        invalidate(all.focus);
    });
}

DeferredInput::DeferredInput(WindowHandle window, bool keepsPicture) : window_(window) {
    if (window) queue().busy.push_back({window, keepsPicture});  // without a window, no input has to wait
}
DeferredInput::~DeferredInput() {
    if (!window_) return;
    auto& busy = queue().busy;
    const auto last = std::ranges::find(busy.rbegin(), busy.rend(), window_, &Busy::window);
    busy.erase(std::prev(last.base()));
}

void dropWaitingInput(WindowHandle window) {
    if (window) std::erase_if(queue().input, [&](const Input& input) { return isWithin(window, input.place); });
}

const Text& composedText() { return queue().composed; }

void endComposing() {
    Queue& all = queue();
    const Text text = std::exchange(all.composed, Text());
    if (text.empty()) return;
    if (Display* shown = display()) shown->endComposing();
    for (const char16_t character : text.view()) sendMessage(all.focus, messageCharacter, character);
}
