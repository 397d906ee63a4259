// What the message loop, the focus and the input share. Only queue.cpp, focus.cpp and input.cpp use this.
#pragma once

#include "platform/windows/queue.h"

#include <bitset>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

struct Queue {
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
        void (*step)() = nullptr;  // called instead of sending a message
    };
    struct IdleStep {
        WindowHandle window;
        void (*step)(WindowHandle);
        bool operator==(const IdleStep&) const = default;
    };

    // Keyboard input or a click that waits until it can be handled.
    struct Input {
        WindowHandle place = 0;   // the input waits until this window can handle it
        WindowHandle within = 0;  // the window in which the focus must be; 0 if the focus does not matter
        std::function<void()> handle;
        std::int64_t time = 0;
        std::bitset<256> keys;  // keys that were down at the time
    };
    struct Busy {
        WindowHandle window;
        bool keepsPicture;
    };

    std::deque<Input> input;
    std::vector<Busy> busy;
    int steps = 0, answered = 0;   // numbers of the newest key or click, and of the one being handled
    bool hasUnpaintedKey = false;  // a key was handled since the windows were last painted
    // The busy window for which the last click waits, or 0. Later keys in the same top-level window wait, too.
    WindowHandle clicked = 0;
    // The last press on a busy report did not wait, so its release must not wait, either.
    bool releasesAtOnce = false;
    std::shared_ptr<const void> meaning;  // WaitingClick::meaning of the click being handled
    bool isPumping = false;               // the innermost loop is pumpMessages()

    // Keys that the user types one after the other count as one text (see typingStep()). A text is identified by the
    // number of its first key. `newestTypingStep` is the text that the user is typing in the window `textIn`, even if
    // its keys have not been handled yet. `handledTypingStep` is the text to which the key being handled belongs. Both
    // numbers are 0 if there is no such text.
    int newestTypingStep = 0, handledTypingStep = 0;
    WindowHandle textIn = 0;
    // After a click on a window that is blocked by a dialog, this is the dialog. As long as it blocks the window, later
    // keys for the window are dropped. See loseClick() for the exceptions.
    WindowHandle clickLostTo = 0;

    std::deque<Posted> posted;
    std::vector<Timer> timers;
    std::deque<IdleStep> idle;
    std::optional<int> quit;
    std::optional<std::int64_t> frozenClock;
    std::int64_t messageTime = 0;

    unsigned focusesFromProgram = 0;
    WindowHandle focus = 0, capture = 0, underMouse = 0, tracked = 0;
    // The top-level window that had the focus at the last mouse event before a press. isReturningTo() needs it, because
    // the press itself can move the focus.
    WindowHandle usedBefore = 0;
    Point cursor;
    Cursor shape = CursorShape::arrow;
    std::bitset<256> keys, keysNow;  // keys that were down for the message being handled, and those that are down now
    bool leftButton = false;
    int pressedKey = 0;
    // Whether the key being handled repeats, because it is held down. Meaningless for key 0 (see keyInput()).
    bool isKeyRepeated = false;
    UserActivity does = UserActivity::nothing;  // what the user does in the message being handled
    Text composed;

    struct Click {
        WindowHandle window = 0;
        unsigned message = 0;
        std::int64_t time = 0;
        Point at;
        // The list, dialog or other top-level window that contains `window`, if this top-level window has an owner.
        // Otherwise 0.
        WindowHandle owned = 0;
        std::uint32_t pressedAt = 0;
    } lastClick;
    bool dropsRelease = false;  // the last press was ignored (see isMeantForClosedPopup()), so its release is, too
};
Queue& queue();

// Handles the waiting input that can be handled now, in its order. Input for `atOnce` is handled even if that window is
// busy.
void handOut(WindowHandle atOnce = 0);

WindowHandle waitingAbove(WindowHandle topLevel);  // the dialog that has to be answered first, or the window itself
