// Messages that are sent and posted, timers, keyboard, mouse and the clipboard.
#pragma once

#include "platform/pictures/stock.h"
#include "platform/windows/window.h"

// Sent messages are handled before the call returns; posted ones in their order, by the loop.
std::intptr_t sendMessage(WindowHandle window, unsigned message, std::uintptr_t word = 0, std::intptr_t value = 0);
bool postMessage(WindowHandle window, unsigned message, std::uintptr_t word = 0, std::intptr_t value = 0);
// The same for any thread. Whether the window is there turns out when the loop takes the message over.
bool postFromAnywhere(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
bool isMessagePosted();  // for the loop of the program: not while long work lets in what people do
std::intptr_t defaultProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);

// The loop of a program: runs until someone quits, and answers the value. pumpMessages handles what is waiting, for
// long work in between; it answers false when the program shall quit, and leaves that to the loop.
int runMessages();
bool pumpMessages();
void quitMessages(int value = 0);
// The loop of a dialog: until `until` is true or the program quits.
void runMessagesUntil(const bool& until);

// A report that cannot answer now: its program is asked about a text or a move, or it is printed. What people type and
// click there, as far as pumpMessages() lets it in, waits and comes in its order when the report can answer again.
class InputWaits {
public:
    explicit InputWaits(WindowHandle window, bool keepsPicture = false);  // then nothing scrolls there either
    ~InputWaits();
    InputWaits(const InputWaits&) = delete;
    InputWaits& operator=(const InputWaits&) = delete;

private:
    const WindowHandle window_;
};
void dropWaitingInput(WindowHandle window);  // it was meant for what came next, and that does not come

void setTimer(WindowHandle window, int id, int milliseconds);
void killTimer(WindowHandle window, int id);
// Calls the step once, when nothing else waits and nobody types: for long work in steps, each too short to be noticed
// and the last to ask for another. The same step of a window waits only once. pumpMessages() calls none.
void callWhenIdle(WindowHandle window, void (*step)(WindowHandle));
std::int64_t tickCount();    // milliseconds since the start
std::int64_t messageTime();  // of the message being handled

// Focus and mouse. A window that is hidden or disabled cannot have the focus.
WindowHandle focusWindow();
void setFocus(WindowHandle window);
void setFocusForProgram(WindowHandle window);
unsigned focusesFromProgram();            // so many it has set, also where the focus was already
void returnFocus(WindowHandle topLevel);  // to what had it there last, or to the nearest around that can have it now
WindowHandle captureWindow();
void setCapture(WindowHandle window);
void releaseCapture();
Point cursorPosition();  // on the screen
bool isLeftButtonDown();
double penPressure();  // while somebody draws: 0 to 1
void trackMouseLeave(WindowHandle window);
// Whether a click there comes from another window: that had the keys when the mouse last moved or a button was let go,
// and this is where they were before.
bool isBackIn(WindowHandle window);

// Whether Shift, Ctrl or Alt was down when the message being handled came.
bool isKeyDown(int key);
bool isKeyRepeated();           // the one being handled: it comes again because it is held down
int keyOf(char16_t character);  // the key that types it, 0 for none
// What the key being handled types on a Latin keyboard, 0 for no letter: texts may name their keys in one script while
// people have the keyboard of another.
char16_t latinLetterOfKey();

// What a person does just now. Her clicks and keys are steps, of which others take note, until whoever handles a key
// says that it only goes on in a text. Timers, posted messages and painting are nobody's doing.
enum class PersonDoes : std::uint8_t { nothing, types, acts };
PersonDoes personDoes();
void onlyTypes();
int stepOfPerson();  // the number of the one being handled, 0 for none; Shift, Ctrl and Alt alone are no steps
int textOfPerson();  // the step that began the text which she is typing: another one behind a click, Tab or Enter

// What the mouse looks like: a shape, or a picture in its place.
struct Cursor {
    Cursor(CursorShape ofShape) : shape(ofShape) {}
    explicit Cursor(std::shared_ptr<const CursorPicture> drawn) : picture(std::move(drawn)) {}

    CursorShape shape = CursorShape::arrow;
    std::shared_ptr<const CursorPicture> picture;
    friend bool operator==(const Cursor&, const Cursor&) = default;
};
Cursor setCursor(const Cursor& cursor);  // answers the one before
class WaitCursor {
public:
    WaitCursor() : before_(setCursor(CursorShape::wait)) {}
    ~WaitCursor() { setCursor(before_); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

private:
    Cursor before_;
};

Text clipboardText();  // not given() when there is none
void setClipboardText(std::u16string_view text, const Text& richText = {});
Text clipboardRichText();  // the same text with its formats, as RTF

// Input, as it comes from a display or a test: positions are on the screen.
struct MouseInput {
    Point at;
    unsigned message = messageMouseMove;
    int wheel = 0;
    WindowHandle seenThere = 0;   // see windowAt()
    std::uint32_t pressedAt = 0;  // by the clock of the display; 0: nobody knows
};
void mouseInput(const MouseInput& input);
// A window that cannot answer gets messageClickWaits with a click, and notes what that means. It finds it again when
// the click comes.
struct WaitingClick {
    Point at;  // in its client area
    unsigned message = 0;
    std::shared_ptr<const void> meaning;
    bool worksAtOnce = false;  // for the window to say
    bool isRepeated = false;   // it means what was pressed last
};
const void* meaningOfClick();                   // being handled; null: what lies there now
constexpr std::uintptr_t leftButtonIsDown = 1;  // in the word of a mouse message
constexpr int doubleClickTime = 500;            // milliseconds between two presses, at most
// With what it types. It is for the window in which it was pressed, also when another one has the focus by now.
void keyInput(int key, bool down, std::u16string_view characters = {}, WindowHandle pressedIn = 0);

// What an input method has not finished yet. It is seen at the caret and takes the place of a selection. It belongs to
// the window with the focus: whoever goes elsewhere or reads a text there has it typed first, with endComposing().
void composeInput(std::u16string_view text, WindowHandle pressedIn = 0);
const Text& composedText();
void endComposing();

// A clock that stands still until a script moves it; timers follow it.
void standClockStill();
void advanceClock(int milliseconds);
