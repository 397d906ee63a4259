// What the loop, the focus and the input of people share; for queue.cpp, focus.cpp and input.cpp alone.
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
        void (*step)() = nullptr;  // called in place of a message
    };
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

    std::deque<Input> input;
    std::vector<Busy> busy;
    int steps = 0, answered = 0;          // keys and clicks that came, and the one being handled
    bool hasUnpaintedKey = false;         // a key was handled after the last painting
    WindowHandle clicked = 0;             // what the last click that waits is for: the keys behind it go there
    bool releasesAtOnce = false;          // what was pressed last
    std::shared_ptr<const void> meaning;  // of the click being handled
    bool isPumping = false;               // in the innermost loop

    // The text that somebody is typing, wherever it goes: the step with its first letter, 0 for none, and the window
    // that had the keys then.
    int newestTypingStep = 0, handledTypingStep = 0;  // the newest, and that of the key being handled
    WindowHandle textIn = 0;
    WindowHandle clickLostTo = 0;  // the question that took a click away, and the keys behind it

    std::deque<Posted> posted;
    std::vector<Timer> timers;
    std::deque<IdleStep> idle;
    std::optional<int> quit;
    std::optional<std::int64_t> frozenClock;
    std::int64_t messageTime = 0;

    unsigned focusesFromProgram = 0;
    WindowHandle focus = 0, capture = 0, underMouse = 0, tracked = 0;
    WindowHandle usedBefore = 0;  // the top level that had the keys when the mouse last moved or a button was let go
    Point cursor;
    Cursor shape = CursorShape::arrow;
    std::bitset<256> keys, keysNow;  // of the message being handled, and those that are down
    bool leftButton = false;
    int pressedKey = 0;
    bool isKeyRepeated = false;                 // the one being handled
    UserActivity does = UserActivity::nothing;  // as long as a message is handled; loops within hand out other ones
    Text composed;

    struct Click {
        WindowHandle window = 0;
        unsigned message = 0;
        std::int64_t time = 0;
        Point at;
        WindowHandle owned = 0;  // the list or dialog around it; 0 for a window that belongs to no other
        std::uint32_t pressedAt = 0;
    } lastClick;
    bool dropsRelease = false;  // of a press that nobody heard of
};
Queue& queue();

// Hands out the input that can be handled, in its order. What is for the one window comes now, although it has to
// wait: nothing behind it does.
void handOut(WindowHandle atOnce = 0);

WindowHandle waitingAbove(WindowHandle topLevel);  // the dialog that waits above a window, or the window itself
