// Dialogs: windows with controls that wait for an answer.
//
// Without a display nobody can answer, so a message box takes its default button at once and a dialog Cancel, unless
// the answer was prepared. What they said is kept, for tests.
#pragma once

#include "platform/windows/controls.h"

#include <functional>
#include <optional>
#include <span>

enum class BoxButtons : std::uint8_t { ok, okCancel, yesNo, yesNoCancel };
enum BoxAnswer { answerOk = 1, answerCancel = 2, answerYes = 6, answerNo = 7 };

struct MessageBox {
    Text caption, text;
    BoxButtons buttons = BoxButtons::ok;
    WindowHandle owner = 0;
    bool defaultsToNo = false;  // Yes loses something: Enter and Escape mean No
};
int showMessageBox(const MessageBox& box);

// Places are dialog units: a quarter of a letter's width and an eighth of its height.
struct DialogItem {
    std::u16string_view className, text;
    int id = 0;
    int x = 0, y = 0, width = 0, height = 0;
    std::uint32_t style = 0;
};
struct DialogTemplate {
    std::u16string_view caption;
    int width = 0, height = 0;
    std::span<const DialogItem> items;
    bool leavesKeys = false;  // to the window below it, except Escape
};

// A dialog. Its procedure gets every message first and answers whether it took it.
class Dialog {
public:
    using Procedure = std::function<bool(Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value)>;

    // Modal: the owner is disabled until the procedure ends the dialog. Answers the value that it ends with.
    static int run(const DialogTemplate& form, WindowHandle owner, Procedure procedure);

    // Modeless: shown at once, and gone with this object.
    Dialog(const DialogTemplate& form, WindowHandle owner, Procedure procedure);
    // A page within another window, hidden at first. Keys go through its controls as if they were the other window's.
    Dialog(const DialogTemplate& form, WindowHandle parent, Point at, Procedure procedure);
    ~Dialog();
    Dialog(const Dialog&) = delete;
    Dialog& operator=(const Dialog&) = delete;

    // What the procedure of an open dialog says to a message; false for every other window.
    static bool ask(WindowHandle dialog, unsigned message, std::uintptr_t word, std::intptr_t value);

    WindowHandle window() const { return window_; }  // 0 when it is gone
    WindowHandle item(int id) const;
    Text text(int id) const { return windowText(item(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(item(id), text); }
    std::optional<int> number(int id) const;
    void startAt(int id) { first_ = id; }  // for messageInitDialog: the focus goes there and not to the first control
    void goTo(int id) const;               // what is typed there takes the place of its text
    void end(int answer);

private:
    static std::intptr_t handle(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
    void makeWindow(const DialogTemplate& form, WindowHandle parent, std::uint32_t style, const Rect& area);
    void makeItems(const DialogTemplate& form);
    void answerUnattended();

    WindowHandle window_ = 0;
    Procedure procedure_;
    int answer_ = answerCancel, first_ = 0;
    bool isOver_ = false;
};

Size sizeOfDialog(const DialogTemplate& form);  // in pixels

// The keys that dialogs use: Tab, arrows, Enter, Esc and mnemonics. False when the control wants the key itself.
bool dialogKey(WindowHandle dialog, int key, std::u16string_view characters);

bool canBeAnswered();  // by a person at a display, or as it was prepared

// For tests. A dialog can be filled in before its button is pressed. What it says are its static texts, a line each.
struct ShownBox {
    Text caption, text;
};
void prepareBoxAnswer(int answer, std::function<void(WindowHandle dialog)> fillIn = {});
void forgetBoxAnswers();  // those that no box came for
std::vector<ShownBox> takeShownBoxes();
