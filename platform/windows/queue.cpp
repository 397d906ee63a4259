#include "platform/memory/temporary_change.h"
#include "platform/windows/queue_state.h"

#include "platform/text/unicode.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/display.h"
#include "platform/windows/window_record.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

namespace {

using Posted = Queue::Posted;
using Timer = Queue::Timer;
using IdleStep = Queue::IdleStep;
using Input = Queue::Input;

// Messages that other threads have posted, until the message loop takes them over.
struct FromThreads {
    std::mutex lock;
    std::vector<Posted> posted;
    std::atomic<bool> isAny = false;
    std::atomic<std::thread::id> loop;        // the thread to which the windows belong
    std::atomic<Display*> waiting = nullptr;  // the display that can wake `loop`
};
FromThreads& fromThreads() {
    static FromThreads* const only = new FromThreads;
    return *only;
}

constexpr int longestWait = 1000;
// Without this limit, pumpMessages() and a loop without a display might never end, because a window may repaint itself
// forever.
constexpr int maxPaintings = 100;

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

// Handles one timer that is due. It is started again before its message is sent, so that the procedure can stop it.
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

// Handles waiting input, and then as many messages as have been posted by then. Leaves further messages for the next
// call, so that new input can come before them. If no messages were posted, handles one timer that is due. Returns
// whether there was a message or a timer.
bool handleMessages(const bool& until) {
    takeFromThreads();
    handOut();
    std::size_t waiting = queue().posted.size();
    const bool isAny = waiting > 0;
    while (waiting-- > 0 && !until && !queue().quit && dispatchPosted()) {}
    return isAny || fireTimer();
}

bool paintAll() {
    queue().hasUnpaintedKey = false;
    return paintWindows();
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

Queue& queue() {
    static Queue* const only = new Queue;
    return *only;
}

std::intptr_t sendMessage(WindowHandle handle, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const WindowRef window = findWindow(handle);
    return window ? window->procedure(handle, message, word, value) : 0;
}

bool postMessage(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (!isWindow(window)) return false;
    queue().posted.push_back({window, message, word, value});
    return true;
}

bool isMessagePosted() { return !queue().posted.empty() && !queue().isPumping; }

void claimWindowThread() { fromThreads().loop = std::this_thread::get_id(); }

WindowThread::WindowThread() {
    std::thread::id before;  // no thread
    isBorrowed_ = fromThreads().loop.compare_exchange_strong(before, std::this_thread::get_id());
    isThis_ = isBorrowed_ || before == std::this_thread::get_id();
}
WindowThread::~WindowThread() {
    // Windows belong to this thread only until the end of the scope. But if another thread has made a window meanwhile,
    // all windows belong to that thread now, and this must not change.
    std::thread::id borrower = std::this_thread::get_id();
    if (isBorrowed_) fromThreads().loop.compare_exchange_strong(borrower, {});
}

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
        case messageMouseWheel:  // a window that does not handle the wheel passes it on to its parent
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
    const TemporaryChange nothing(queue().does, UserActivity::nothing);
    const TemporaryChange loop(queue().isPumping, false);
    fromThreads().waiting = display();
    int paintings = 0;
    while (!until && !all.quit) {
        const bool hasMessages = handleMessages(until);
        const bool isBusy = hasMessages || paintAll();
        if (until || all.quit) return;
        paintings = isBusy && !hasMessages ? paintings + 1 : 0;
        Display* const shown = display();
        if (!shown) {
            // Without a display, there is no input. So end the loop if there is nothing to do at the moment, or if a
            // window repaints itself forever.
            if ((!isBusy || paintings > maxPaintings) && !takeIdleStep()) return;
            continue;
        }
        // Get new input even if messages or paintings keep the loop busy, so that the user can still type and close
        // windows.
        const int longest = isBusy ? 0 : answerScreenReaders(all.idle.empty() ? timeToNextTimer() : 0);
        if (!shown->wait(longest))
            displayIsLost();
        else if (!isBusy && !until && !all.quit && !handleMessages(until) && !paintAll())
            takeIdleStep();
    }
}

bool pumpMessages() {
    const TemporaryChange nothing(queue().does, UserActivity::nothing);
    const TemporaryChange loop(queue().isPumping, true);
    if (Display* shown = display(); shown && !shown->wait(answerScreenReaders(0))) displayIsLost();
    static const bool never = false;
    int paintings = 0;
    while (!queue().quit && (handleMessages(never) || (paintings++ < maxPaintings && paintAll()))) {}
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

std::int64_t tickCount() { return queue().frozenClock.value_or(runningClock()); }
std::int64_t messageTime() { return queue().messageTime; }
void freezeClock() {
    if (!queue().frozenClock) queue().frozenClock = runningClock();
}
void advanceClock(int milliseconds) {
    Queue& all = queue();
    freezeClock();
    const std::int64_t end = *all.frozenClock + milliseconds;
    for (;;) {  // handles each timer with the clock at the time when it is due
        const auto next = std::ranges::min_element(all.timers, {}, &Timer::due);
        if (next == all.timers.end() || next->due > end) break;
        all.frozenClock = std::max(*all.frozenClock, next->due);
        fireTimer();
    }
    all.frozenClock = end;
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
