// Messages that are sent and posted, timers, keyboard, mouse and the clipboard.
#pragma once

#include "platform/pictures/stock.h"
#include "platform/windows/window.h"

// A sent message is handled before the call returns. Posted messages are handled later by the message loop, in order.
std::intptr_t sendMessage(WindowHandle window, unsigned message, std::uintptr_t word = 0, std::intptr_t value = 0);
bool postMessage(WindowHandle window, unsigned message, std::uintptr_t word = 0, std::intptr_t value = 0);
// Like postMessage(), but any thread may call it. Another thread gets true even if the window does not exist. The loop
// drops such a message later.
bool postFromAnywhere(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
// Whether posted messages are waiting. The display checks this after each click, so that these messages are handled
// before further input. Always false within pumpMessages(), which takes all input at once.
bool isMessagePosted();
std::intptr_t defaultProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);

// The message loop of a program. Runs until quitMessages() is called, and returns its value. Without a display, it also
// ends as soon as there is nothing to do.
int runMessages();
// Handles the waiting messages, and all input that can be handled now (see DeferredInput). Call it from time to time
// during long work. Returns false if the program is to quit. End the work then, and runMessages() ends, too.
bool pumpMessages();
void quitMessages(int value = 0);
// The message loop of a dialog. Runs until `until` is true or the program quits. Without a display, it also ends as
// soon as there is nothing to do.
void runMessagesUntil(const bool& until);

// While this object exists, the report in the window cannot handle input, because it is being printed, or because the
// program is deciding about a text or a move to another row. Most keys and clicks that arrive during pumpMessages()
// wait, and are handled in their order afterwards. But if the program runs a message loop of its own meanwhile, input
// is handled at once, because the program may need the report in that loop.
class DeferredInput {
public:
    // With `keepsPicture`, the user can't even scroll, and input also waits if the program runs a message loop of its
    // own.
    explicit DeferredInput(WindowHandle window, bool keepsPicture = false);
    ~DeferredInput();
    DeferredInput(const DeferredInput&) = delete;
    DeferredInput& operator=(const DeferredInput&) = delete;

private:
    const WindowHandle window_;
};
// Discards the input that waits for the window, or for one around it. Call this if a text is refused. What the user has
// typed meanwhile was meant for the next item.
void dropWaitingInput(WindowHandle window);

void setTimer(WindowHandle window, int id, int milliseconds);
void killTimer(WindowHandle window, int id);
// Calls the step once, as soon as there is nothing else to do. Long work is divided into steps that are too short to be
// noticed, and each of them requests the next one. A request is ignored if the same step is already waiting for the
// window. pumpMessages() calls no steps.
void callWhenIdle(WindowHandle window, void (*step)(WindowHandle));
std::int64_t tickCount();    // milliseconds since the first call
std::int64_t messageTime();  // of the last input or posted message

// Focus and mouse. A window that is hidden or disabled cannot have the focus.
WindowHandle focusWindow();
void setFocus(WindowHandle window);
// Sets the focus for the program, and counts these calls. So the engine can tell whether the program has set the focus
// during an event, even if it was there already.
void setFocusForProgram(WindowHandle window);
unsigned focusesFromProgram();
// Gives the focus to the window that had it last within this top-level window. If that window cannot have it now, the
// nearest one around it gets the focus.
void returnFocus(WindowHandle topLevel);
WindowHandle captureWindow();
void setCapture(WindowHandle window);
void releaseCapture();
Point cursorPosition();  // on the screen
bool isLeftButtonDown();
double penPressure();  // from 0 to 1, while the user draws
void trackMouseLeave(WindowHandle window);
// Whether the click being handled brings the user back to this window from another top-level window or another
// application. This window, or one within it, must have had the focus when the user left. The click may already have
// given the focus back to its top-level window, so the function uses the focus from before: when the mouse last moved
// or a button was released.
bool isReturningTo(WindowHandle window);

// Whether a key, for example Shift, was down at the time of the input that is being handled. Between inputs, for
// example in a timer, the last input counts.
bool isKeyDown(int key);
// Whether the key being handled repeats, because the user holds it down. Unreliable for typed characters, which can
// arrive without their key.
bool isKeyRepeated();
// Returns the key for a letter from A to Z, a digit, a space, Tab, Enter, Backspace or Esc, and 0 for all other
// characters.
int keyOf(char16_t character);
// The letter that the key being handled types on a Latin keyboard, in lower case, or 0. Needed for mnemonics, because a
// button may have a Latin one while the user has a Greek keyboard.
char16_t latinLetterOfKey();

// What the user is doing in the message being handled. Every click and key press is `acts`, until the code that handles
// a key calls markAsTyping() because the key only continues a text. Timers, posted messages, mouse moves and the wheel
// are `nothing`, and so is painting in the message loop.
enum class UserActivity : std::uint8_t { nothing, types, acts };
UserActivity userActivity();
void markAsTyping();
// Clicks and key presses are numbered, and called steps. Shift, Ctrl and Alt alone are not counted. A key and the
// character that it types can be two steps.
int inputStep();  // the step being handled, 0 for none
// Keys that the user presses one after the other while typing count as one text. A click ends this text, and so does a
// key such as Tab, Enter or an arrow. Returns the first step of the text to which the key being handled belongs, or 0
// if the key belongs to none.
int typingStep();

// The mouse pointer: a shape, or a picture instead.
struct Cursor {
    Cursor(CursorShape ofShape) : shape(ofShape) {}
    explicit Cursor(std::shared_ptr<const CursorPicture> drawn) : picture(std::move(drawn)) {}

    CursorShape shape = CursorShape::arrow;
    std::shared_ptr<const CursorPicture> picture;
    friend bool operator==(const Cursor&, const Cursor&) = default;
};
Cursor setCursor(const Cursor& cursor);  // returns the previous one
class WaitCursor {
public:
    WaitCursor() : before_(setCursor(CursorShape::wait)) {}
    ~WaitCursor() { setCursor(before_); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

private:
    Cursor before_;
};

Text clipboardText();  // empty if there is none
void setClipboardText(std::u16string_view text, const Text& richText = {});
Text clipboardRichText();  // the same text with its formats, as RTF; empty if there is no RTF

// Mouse input from a display or a test. Positions are on the screen.
struct MouseInput {
    Point at;
    unsigned message = messageMouseMove;
    int wheel = 0;
    WindowHandle seenThere = 0;   // see windowAt()
    std::uint32_t pressedAt = 0;  // time by the clock of the display, 0 if unknown
};
void mouseInput(const MouseInput& input);
// A click on a window that cannot handle input now. Except during a print job, the window gets this struct with
// messageClickWaits, and saves in `meaning` what the user clicked on, because something else may be there when the
// click is handled.
struct WaitingClick {
    Point at;  // in the client area of the window
    unsigned message = 0;
    std::shared_ptr<const void> meaning;
    bool worksAtOnce = false;  // The click must not wait, as on a scroll bar or a button that cancels the retrieve.
    bool isRepeated = false;   // Set by the window if the last input that it has handled was a click on the same thing.
};
// Returns what the user clicked on, as the window has saved it in WaitingClick::meaning. Returns null if the click
// being handled did not have to wait, or if nothing was saved.
const void* clickTarget();
constexpr std::uintptr_t leftButtonIsDown = 1;  // in the word of a mouse message, except for the wheel
constexpr int doubleClickTime = 500;            // milliseconds between two presses, at most
// Handles a key, and the characters that it types. They go to the top-level window in which the key was pressed, even
// if another one has the focus by now.
void keyInput(int key, bool down, std::u16string_view characters = {}, WindowHandle pressedIn = 0);

// The text that an input method has not finished yet. It is shown at the caret and replaces the selection.
// endComposing() types it into the window with the focus. Call that before you read a text that may be incomplete.
void composeInput(std::u16string_view text, WindowHandle pressedIn = 0);
const Text& composedText();
void endComposing();

// Stops the clock, for tests. From then on, only advanceClock() moves the clock and the timers.
void freezeClock();
void advanceClock(int milliseconds);
