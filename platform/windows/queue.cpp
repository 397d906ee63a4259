#include "platform/windows/queue.h"

#include "platform/text/unicode.h"
#include "platform/windows/control_base.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"
#include "platform/windows/record.h"
#include "platform/windows/spoken.h"

#include <algorithm>
#include <atomic>
#include <bitset>
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

namespace {

struct Posted {
    WindowHandle window;
    unsigned message;
    std::uintptr_t word;
    std::intptr_t value;
};
struct Timer {
    WindowHandle window;
    int id, interval;
    std::int64_t due;
    void (*step)() = nullptr;  // called in place of a message
};

// What other threads have posted, until the loop takes it over.
struct FromThreads {
    std::mutex lock;
    std::vector<Posted> posted;
    std::atomic<bool> isAny = false;
    std::atomic<std::thread::id> loop;        // that has the windows
    std::atomic<Display*> waiting = nullptr;  // where that waits
};
FromThreads& fromThreads() {
    static FromThreads* const only = new FromThreads;
    return *only;
}

struct IdleStep {
    WindowHandle window;
    void (*step)(WindowHandle);
    bool operator==(const IdleStep&) const = default;
};

// What a person did, until it can be handled.
struct Input {
    WindowHandle place = 0;   // that has to answer
    WindowHandle within = 0;  // where the focus has to be for it; 0 for the mouse
    std::function<void()> handle;
    std::int64_t time = 0;
    std::bitset<256> keys;  // that were down
};
struct Busy {
    WindowHandle window;
    bool keepsPicture;
};

struct Queue {
    std::deque<Input> input;
    std::vector<Busy> busy;
    WindowHandle clicked = 0;             // what the last click that waits is for: the keys behind it go there
    bool releasesAtOnce = false;          // what was pressed last
    std::shared_ptr<const void> meaning;  // of the click being handled
    bool isPumping = false;               // in the innermost loop

    std::deque<Posted> posted;
    std::vector<Timer> timers;
    std::deque<IdleStep> idle;
    std::optional<int> quit;
    std::optional<std::int64_t> standingClock;
    std::int64_t messageTime = 0;

    WindowHandle focus = 0, capture = 0, underMouse = 0, tracked = 0;
    Point cursor;
    Cursor shape = CursorShape::arrow;
    std::bitset<256> keys, keysNow;  // of the message being handled, and those that are down
    bool leftButton = false;
    int pressedKey = 0;
    PersonDoes does = PersonDoes::nothing;
    Text composed;
    Text clipboard, richClipboard;

    struct Click {
        WindowHandle window = 0;
        unsigned message = 0;
        std::int64_t time = 0;
        Point at;
        bool onPopup = false;
    } lastClick;
    bool dropsRelease = false;  // of a press that nobody heard of
};
Queue& queue() {
    static Queue* const only = new Queue;
    return *only;
}

// As long as it is handled. Loops within hand out other messages.
class Doing {
public:
    explicit Doing(PersonDoes now) : before_(std::exchange(queue().does, now)) {}
    ~Doing() { queue().does = before_; }
    Doing(const Doing&) = delete;
    Doing& operator=(const Doing&) = delete;

private:
    PersonDoes before_;
};

constexpr int doubleClickTime = 500, doubleClickWay = 4, longestWait = 1000;
constexpr int mostPaintings = 100;  // one after the other, where nobody is there to end what paints for ever

std::int64_t runningClock() {
    using namespace std::chrono;
    static const auto start = steady_clock::now();
    return duration_cast<milliseconds>(steady_clock::now() - start).count();
}

bool dispatchPosted() {
    Queue& all = queue();
    if (all.posted.empty()) return false;
    const Posted next = all.posted.front();
    all.posted.pop_front();
    all.messageTime = tickCount();
    sendMessage(next.window, next.message, next.word, next.value);
    return true;
}

// One timer that is due. It starts anew before its message, so that the procedure may stop it.
bool fireTimer() {
    Queue& all = queue();
    const std::int64_t now = tickCount();
    const auto due = std::ranges::min_element(all.timers, {}, &Timer::due);
    if (due == all.timers.end() || due->due > now) return false;
    due->due = std::max(due->due + due->interval, now);
    const Timer timer = *due;
    if (timer.step)
        timer.step();
    else
        sendMessage(timer.window, messageTimer, static_cast<std::uintptr_t>(timer.id));
    return true;
}

void takeFromThreads() {
    FromThreads& others = fromThreads();
    if (!others.isAny.exchange(false)) return;
    std::vector<Posted> posted;
    {
        const std::lock_guard guard(others.lock);
        posted.swap(others.posted);
    }
    for (const auto& [window, message, word, value] : posted) postMessage(window, message, word, value);
}

void displayIsLost() {
    fromThreads().waiting = nullptr;
    useNoDisplay();
    quitMessages();
}

int timeToNextTimer() {
    const auto next = std::ranges::min_element(queue().timers, {}, &Timer::due);
    if (next == queue().timers.end()) return longestWait;
    return static_cast<int>(std::clamp<std::int64_t>(next->due - tickCount(), 0, longestWait));
}

void handOut(WindowHandle atOnce = 0);

class InnermostLoop {
public:
    explicit InnermostLoop(bool isPumping) : before_(std::exchange(queue().isPumping, isPumping)) {}
    ~InnermostLoop() { queue().isPumping = before_; }
    InnermostLoop(const InnermostLoop&) = delete;
    InnermostLoop& operator=(const InnermostLoop&) = delete;

private:
    const bool before_;
};

// Whether there was something to do. What messages post comes behind the input that waits.
bool handleMessages(const bool& until) {
    takeFromThreads();
    handOut();
    std::size_t waiting = queue().posted.size();
    const bool isAny = waiting > 0;
    while (waiting-- > 0 && !until && !queue().quit && dispatchPosted()) {}
    return isAny || fireTimer();
}

bool takeIdleStep() {
    auto& steps = queue().idle;
    if (steps.empty()) return false;
    const IdleStep next = steps.front();
    steps.pop_front();
    next.step(next.window);
    return true;
}

}  // namespace

std::intptr_t sendMessage(WindowHandle handle, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const WindowRef window = findWindow(handle);
    return window ? window->procedure(handle, message, word, value) : 0;
}

bool postMessage(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (!isWindow(window)) return false;
    queue().posted.push_back({window, message, word, value});
    return true;
}

void haveWindowsHere() { fromThreads().loop = std::this_thread::get_id(); }

bool postFromAnywhere(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    FromThreads& others = fromThreads();
    if (others.loop.load() == std::this_thread::get_id()) return postMessage(window, message, word, value);
    const std::lock_guard guard(others.lock);
    others.posted.push_back({window, message, word, value});
    if (others.isAny.exchange(true)) return true;
    if (Display* const waits = others.waiting) waits->wake();
    return true;
}

std::intptr_t defaultProcedure(WindowHandle handle, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const WindowRef window = findWindow(handle);
    if (!window) return 0;
    switch (message) {
        case messageClose:
            destroyWindow(handle);
            return 0;
        case messagePaint: {
            WindowPaint paint(handle);
            if (window->windowClass->background >= 0)
                paint.device.fill(paint.area, systemColor(window->windowClass->background));
            return 0;
        }
        case messageSetRedraw:
            window->redraw = word != 0;
            if (window->redraw) invalidate(handle);
            return 0;
        case messageSetText:
            window->text = *reinterpret_cast<const Text*>(value);
            if (Display* shown = window->parent ? nullptr : display()) shown->setTitle(handle, window->text);
            invalidate(handle);
            return 1;
        case messageGetText:
            *reinterpret_cast<Text*>(value) = window->text;
            return 0;
        case messageGetTextLength:
            return static_cast<std::intptr_t>(window->text.size());
        case messageSize:
            if (window->windowClass->repaintWhenSized) invalidate(handle);
            return 0;
        case messageSetCursor:
            setCursor(window->windowClass->cursor);
            return 1;
        case messageMouseWheel:  // whoever is around may scroll
        case messageWheelAcross:
            return window->parent ? sendMessage(window->parent->handle, message, word, value) : 0;
        default:
            return 0;
    }
}

int runMessages() {
    static const bool never = false;
    runMessagesUntil(never);
    return std::exchange(queue().quit, std::nullopt).value_or(0);
}

void runMessagesUntil(const bool& until) {
    Queue& all = queue();
    const Doing nothing(PersonDoes::nothing);
    const InnermostLoop loop(false);
    fromThreads().waiting = display();
    int paintings = 0;
    while (!until && !all.quit) {
        const bool hasMessages = handleMessages(until);
        const bool isBusy = hasMessages || paintWindows();
        if (until || all.quit) return;
        paintings = isBusy && !hasMessages ? paintings + 1 : 0;
        Display* const shown = display();
        if (!shown) {
            // Nobody types without a display: what does not end by itself would wait for ever.
            if ((!isBusy || paintings > mostPaintings) && !takeIdleStep()) return;
            continue;
        }
        // Whatever keeps the loop busy, people can still type, and end it.
        const int longest = isBusy ? 0 : answerScreenReaders(all.idle.empty() ? timeToNextTimer() : 0);
        if (!shown->wait(longest))
            displayIsLost();
        else if (!isBusy && !until && !all.quit && !handleMessages(until) && !paintWindows())
            takeIdleStep();
    }
}

bool pumpMessages() {
    const Doing nothing(PersonDoes::nothing);
    const InnermostLoop loop(true);
    if (Display* shown = display(); shown && !shown->wait(answerScreenReaders(0))) displayIsLost();
    static const bool never = false;
    int paintings = 0;
    while (!queue().quit && (handleMessages(never) || (paintings++ < mostPaintings && paintWindows()))) {}
    return !queue().quit;
}

void quitMessages(int value) { queue().quit = value; }

void setTimer(WindowHandle window, int id, int milliseconds) {
    killTimer(window, id);
    if (isWindow(window))
        queue().timers.push_back({window, id, std::max(1, milliseconds), tickCount() + std::max(1, milliseconds)});
}
void killTimer(WindowHandle window, int id) {
    std::erase_if(queue().timers, [&](const Timer& timer) { return timer.window == window && timer.id == id; });
}

void callWhenIdle(WindowHandle window, void (*step)(WindowHandle)) {
    auto& steps = queue().idle;
    const IdleStep next = {window, step};
    if (isWindow(window) && std::ranges::find(steps, next) == steps.end()) steps.push_back(next);
}

void callEvery(int milliseconds, void (*step)()) {
    auto& timers = queue().timers;
    std::erase_if(timers, [&](const Timer& timer) { return timer.step == step; });
    if (milliseconds > 0) timers.push_back({0, 0, milliseconds, tickCount() + milliseconds, step});
}

std::int64_t tickCount() { return queue().standingClock.value_or(runningClock()); }
std::int64_t messageTime() { return queue().messageTime; }
void standClockStill() {
    if (!queue().standingClock) queue().standingClock = runningClock();
}
void advanceClock(int milliseconds) {
    Queue& all = queue();
    standClockStill();
    const std::int64_t end = *all.standingClock + milliseconds;
    for (;;) {  // each timer at its own time
        const auto next = std::ranges::min_element(all.timers, {}, &Timer::due);
        if (next == all.timers.end() || next->due > end) break;
        all.standingClock = std::max(*all.standingClock, next->due);
        fireTimer();
    }
    all.standingClock = end;
    pumpMessages();
}

void forgetWindow(WindowHandle window) {
    Queue& all = queue();
    std::erase_if(all.posted, [&](const Posted& posted) { return posted.window == window; });
    std::erase_if(all.timers, [&](const Timer& timer) { return timer.window == window; });
    std::erase_if(all.idle, [&](const IdleStep& step) { return step.window == window; });
    std::erase_if(all.input, [&](const Input& input) { return input.place == window || input.within == window; });
    if (all.focus == window) all.composed = Text();
    for (WindowHandle* place : {&all.focus, &all.capture, &all.underMouse, &all.tracked, &all.clicked})
        if (*place == window) *place = 0;
}

// Focus

WindowHandle focusWindow() { return queue().focus; }

static bool canHaveFocus(WindowHandle window) { return isVisible(window) && isEnabled(window); }

void setFocus(WindowHandle window) {
    Queue& all = queue();
    if (window == all.focus) return;
    endComposing();  // which may do anything
    if (window == all.focus || (window && !canHaveFocus(window))) return;
    const WindowHandle before = std::exchange(all.focus, window), left = topLevelOf(before),
                       entered = topLevelOf(window);
    if (const WindowRef top = findWindow(entered)) top->lastFocus = window;
    if (left != entered) {
        sendMessage(left, messageActivate, 0);
        if (all.focus == window) sendMessage(entered, messageActivate, 1);
    }
    sendMessage(before, messageKillFocus, window);
    if (all.focus == window) sendMessage(window, messageSetFocus, before);  // the loser may have sent it elsewhere
}

// The edit of a report is hidden while that has no keys, and comes when the report gets them.
void returnFocus(WindowHandle topLevel) {
    const WindowRef top = findWindow(topLevel);
    if (!top) return;
    WindowHandle window = top->lastFocus ? top->lastFocus : topLevel;
    while (isWindow(window) && window != topLevel && !canHaveFocus(window)) window = parentOf(window);
    setFocus(window);
}

// The dialog that waits above a window, or the window itself.
static WindowHandle waitingAbove(WindowHandle topLevel) {
    if (isEnabled(topLevel)) return topLevel;
    for (const auto& [each, record] : allWindows())
        if ((record->style & styleDialogFrame) && record->visible && topLevelOf(record->owner) == topLevel)
            return waitingAbove(each);
    return topLevel;
}

void activateWindow(WindowHandle handle) {
    if (!isWindow(handle)) return setFocus(0);
    if (styleOf(handle) & styleLeavesKeys) handle = topLevelOf(parentOf(handle));
    if (topLevelOf(focusWindow()) != handle) returnFocus(waitingAbove(handle));
}

WindowHandle captureWindow() { return queue().capture; }
void setCapture(WindowHandle window) {
    const WindowHandle before = std::exchange(queue().capture, isWindow(window) ? window : 0);
    if (before && before != window) sendMessage(before, messageCaptureLost, window);
}
void releaseCapture() { setCapture(0); }
Point cursorPosition() { return queue().cursor; }
double penPressure() { return display() ? display()->penPressure() : 1; }
void trackMouseLeave(WindowHandle window) { queue().tracked = window; }

bool isKeyDown(int key) { return key >= 0 && key < 256 && queue().keys[key]; }

PersonDoes personDoes() { return queue().does; }
void onlyTypes() {
    if (queue().does == PersonDoes::acts) queue().does = PersonDoes::types;
}

int keyOf(char16_t character) {
    if (character >= u'a' && character <= u'z') return character - u'a' + 'A';
    const bool isItself =
        (character >= u'A' && character <= u'Z') || (character >= u'0' && character <= u'9') || character == u' ';
    return isItself || character == keyTab || character == keyEnter || character == keyBackspace ||
                   character == keyEscape
               ? character
               : 0;
}

char16_t latinLetterOfKey() {
    const int key = queue().pressedKey;
    return key >= 'A' && key <= 'Z' ? static_cast<char16_t>(key - 'A' + 'a') : u'\0';
}

// Displays know few of the shapes; the others are drawn.
static const CursorPicture* drawnShape(CursorShape shape) {
    static const std::map<CursorShape, CursorPicture> drawn = {{CursorShape::column, stockCursor(3)},
                                                               {CursorShape::split, stockCursor(4)},
                                                               {CursorShape::row, stockCursor(5)},
                                                               {CursorShape::up, stockCursor(8)}};
    const auto found = drawn.find(shape);
    return found == drawn.end() ? nullptr : &found->second;
}

Cursor setCursor(const Cursor& cursor) {
    const Cursor before = std::exchange(queue().shape, cursor);
    if (Display* shown = before != cursor ? display() : nullptr)
        shown->setCursor(cursor.shape, cursor.picture ? cursor.picture.get() : drawnShape(cursor.shape));
    return before;
}

Text clipboardText() {
    Display* const shown = display();
    return shown ? Text(shown->clipboard()) : queue().clipboard;
}
Text clipboardRichText() {
    if (clipboardText() == queue().clipboard) return queue().richClipboard;
    Display* const shown = display();
    const std::string rtf = shown ? shown->richClipboard() : std::string();
    return rtf.starts_with("{\\rtf") ? fromUtf8(rtf)
                                     : Text();  // some programs give the same text whatever is asked for
}
void setClipboardText(std::u16string_view text, const Text& richText) {
    queue().clipboard = Text(text);
    queue().richClipboard = richText;
    if (Display* shown = display()) shown->setClipboard(text, toUtf8(richText));
}

// Input

namespace {

// With the lists of its controls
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

// In its order. What is for the one window comes now, although it has to wait: nothing behind it does.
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

// In a loop of its own a program may need the report that it is asked about.
bool mustWait(const Busy& busy) { return queue().isPumping || busy.keepsPicture; }

void take(WindowHandle place, WindowHandle within, std::function<void()> handle) {
    Queue& all = queue();
    all.input.push_back({place, within, std::move(handle), tickCount(), all.keysNow});
    const bool isElsewhere = within && !isWithin(all.focus, within);
    const Busy* const busy = busyAround(place);
    handOut(busy && !isElsewhere && !mustWait(*busy) ? place : 0);
}

// Keys are for the control that has the focus in their window.
void takeKey(WindowHandle pressedIn, std::function<void()> handle) {
    const Queue& all = queue();
    WindowHandle top = topLevelOf(isWindow(pressedIn) ? pressedIn : all.focus);
    while (styleOf(top) & (stylePopup | styleLeavesKeys)) top = topLevelOf(parentOf(top));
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

// Of a job that the report waits for
WindowHandle progressOver(WindowHandle window) {
    if (styleOf(topLevelOf(window)) & styleLeavesKeys) return topLevelOf(window);
    for (const auto& [each, record] : allWindows())
        if ((record->style & styleLeavesKeys) && record->visible && isWithin(window, record->owner)) return each;
    return 0;
}

bool isPress(unsigned message) { return message == messageLeftDown || message == messageRightDown; }

bool isRepeated(const MouseInput& input) {
    const Queue::Click& last = queue().lastClick;
    return last.window != 0 && last.message == input.message && queue().messageTime - last.time <= doubleClickTime &&
           std::abs(last.at.x - input.at.x) <= doubleClickWay && std::abs(last.at.y - input.at.y) <= doubleClickWay;
}

// Who clicks twice on a list or a calendar that closes at once does not mean what lies below it.
bool isMeantForClosedPopup(const MouseInput& input) {
    Queue& all = queue();
    if (input.message == messageLeftUp || input.message == messageRightUp)
        return std::exchange(all.dropsRelease, false);
    if (!isPress(input.message)) return false;
    all.dropsRelease = all.lastClick.onPopup && !isVisible(all.lastClick.window) && isRepeated(input);
    if (all.dropsRelease) all.lastClick = {};
    return all.dropsRelease;
}

// Only classes that ask for it hear of a second click as such. The first one may have put a control under the mouse.
unsigned withDoubleClick(WindowHandle window, const MouseInput& input) {
    Queue::Click& last = queue().lastClick;
    const Queue::Click click{window, input.message, queue().messageTime, input.at, (styleOf(window) & stylePopup) != 0};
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

// Whoever turns to a window gets to see the question above it, which may lie below others or be minimised.
void showWaitingDialog(WindowHandle topLevel) {
    const WindowHandle dialog = waitingAbove(topLevel);
    if (Display* shown = dialog != topLevel ? display() : nullptr) shown->raise(dialog);
}

// Nobody answers a question that cannot be seen.
bool isOutOfSight(WindowHandle topLevel) {
    Display* const shown = display();
    if (!shown || !shown->isMinimised(topLevel)) return false;
    shown->raise(topLevel);
    return true;
}

void handleMouse(const MouseInput& input) {
    Queue& all = queue();
    const bool isMove =
        input.message == messageMouseMove || input.message == messageMouseWheel || input.message == messageWheelAcross;
    const Doing doing(isMove ? PersonDoes::nothing : PersonDoes::acts);
    const WindowHandle under = windowAt(input.at, input.seenThere);
    const WindowHandle target = all.capture ? all.capture : under;
    if (input.message == messageLeftDown || input.message == messageLeftUp)
        all.leftButton = input.message == messageLeftDown;
    if (isPress(input.message)) endComposing();
    noticeLeaving(under);
    if (isMeantForClosedPopup(input)) return;
    if (heldScrollBarInput(input.at, input.message)) return;
    const WindowRef window = findWindow(target);
    if (!window) return;
    if (!isEnabled(target)) {
        if (isPress(input.message)) showWaitingDialog(topLevelOf(target));
        return;
    }
    const unsigned message = isPress(input.message) ? withDoubleClick(target, input) : input.message;
    if (!all.capture && scrollBarInput(*window, input.at, message)) return;

    const Point at = toClient(target, input.at);
    if (input.message == messageMouseWheel || input.message == messageWheelAcross) {
        sendMessage(target, input.message, static_cast<std::uintptr_t>(halves(0, input.wheel)),
                    halves(input.at.x, input.at.y));
        return;
    }
    if (!all.capture) sendMessage(target, messageSetCursor, target, halves(1, static_cast<int>(input.message)));
    const std::uintptr_t keys =
        (all.leftButton ? leftButtonIsDown : 0u) | (all.keys[keyShift] ? 4u : 0u) | (all.keys[keyControl] ? 8u : 0u);
    sendMessage(target, message, keys, halves(at.x, at.y));
}

// Scrolling goes on, and whatever the report says. A release goes the way of its press.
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

const void* meaningOfClick() { return queue().meaning.get(); }

void mouseInput(const MouseInput& input) {
    Queue& all = queue();
    all.cursor = input.at;
    const WindowHandle target = all.capture ? all.capture : windowAt(input.at, input.seenThere);
    const bool isRelease = input.message == messageLeftUp || input.message == messageRightUp;
    const Busy* const around = isEnabled(target) ? busyAround(target) : nullptr;
    const std::optional<Busy> busy = around && mustWait(*around) ? std::optional(*around) : std::nullopt;
    if (busy && busy->keepsPicture && !isPress(input.message) && !isRelease) return;

    WaitingClick click{busy ? toClient(busy->window, input.at) : Point(), input.message};
    const bool waits = busy && (isPress(input.message) || isRelease) && !worksAtOnce(*busy, target, input, click);
    if (isPress(input.message)) {
        all.clicked = waits ? busy->window : 0;
        // Who goes elsewhere has typed the rest where she was.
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
        if ((styleOf(target) & stylePopup) && !isVisible(target)) return;  // a list that has closed
        const Point now = std::exchange(queue().cursor, input.at);
        const auto outer = std::exchange(queue().meaning, meaning);
        handleMouse(input);
        queue().meaning = outer;
        queue().cursor = now;
    });
}

// The outermost: a dialog may have others as its pages, and be a page of a window that is none.
static WindowHandle dialogAround(WindowHandle window) {
    const WindowHandle top = topLevelOf(window);
    WindowHandle outermost = 0;
    for (; window; window = window == top ? 0 : parentOf(window))
        if (classOf(window) == u"dialog") outermost = window;
    return outermost;
}

static void handleKey(int key, bool down, std::u16string_view characters) {
    Queue& all = queue();
    const Doing doing(down ? PersonDoes::acts : PersonDoes::nothing);
    all.pressedKey = key;
    if (down && isOutOfSight(topLevelOf(all.focus))) return;
    const bool isHeldWithOthers = key == keyShift || key == keyControl || key == keyAlt;
    if (key == 0)
        all.composed = Text();  // finished: the characters take its place
    else if (down && !isHeldWithOthers)
        endComposing();
    const bool withAlt = all.keys[keyAlt];
    const auto send = [&](unsigned message, std::uintptr_t word) { return sendMessage(all.focus, message, word); };
    if (!down) {
        send(withAlt ? messageSystemKeyUp : messageKeyUp, static_cast<std::uintptr_t>(key));
        return;
    }
    const WindowHandle dialog = dialogAround(all.focus);
    if (dialog && dialogKey(dialog, key, characters)) return;
    if (key) send(withAlt ? messageSystemKeyDown : messageKeyDown, static_cast<std::uintptr_t>(key));
    for (const char16_t character : characters) send(withAlt ? messageSystemCharacter : messageCharacter, character);
}

void keyInput(int key, bool down, std::u16string_view characters, WindowHandle pressedIn) {
    Queue& all = queue();
    if (key >= 0 && key < 256) all.keysNow[key] = down;
    if (const WindowHandle progress = key == keyEscape ? progressOver(pressedIn ? pressedIn : all.focus) : 0) {
        if (down) sendMessage(progress, messageCommand, answerCancel);
        return;
    }
    takeKey(pressedIn, [key, down, typed = std::u16string(characters)] { handleKey(key, down, typed); });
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

InputWaits::InputWaits(WindowHandle window, bool keepsPicture) : window_(window) {
    if (window) queue().busy.push_back({window, keepsPicture});  // reports without one may belong to other threads
}
InputWaits::~InputWaits() {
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
