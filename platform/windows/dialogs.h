// Dialogs: windows with controls that wait for an answer.
//
// Without a display, nobody can answer. Then a message box returns its default button at once, and a modal dialog is
// cancelled, unless a test has prepared the answer. Tests can also read the texts that would have been shown.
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
    bool defaultsToNo = false;  // for BoxButtons::yesNo, if Yes loses data: Enter and Escape mean No
};
int showMessageBox(const MessageBox& box);

// Positions and sizes are in dialog units. Horizontally, a unit is a quarter of the average width of a letter;
// vertically, an eighth of the height.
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
    bool leavesKeys = false;  // keys still go to the window below, except Escape, which is for the dialog
};

// A dialog. Its procedure gets messages first, and returns whether it has handled them.
class Dialog {
public:
    using Procedure = std::function<bool(Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value)>;

    // Shows a modal dialog, and disables the owner until the dialog ends. Returns the value that end() was called with,
    // or answerCancel if it was not called.
    static int run(const DialogTemplate& form, WindowHandle owner, Procedure procedure);

    // Shows a modeless dialog. It closes when this object is destroyed.
    Dialog(const DialogTemplate& form, WindowHandle owner, Procedure procedure);
    // Makes a page inside another window. It is hidden at first. If the other window is a dialog, Tab and the other
    // keys of dialogs treat the controls of the page as if they belonged to that dialog.
    Dialog(const DialogTemplate& form, WindowHandle parent, Point at, Procedure procedure);
    ~Dialog();
    Dialog(const Dialog&) = delete;
    Dialog& operator=(const Dialog&) = delete;

    // Passes a message directly to the procedure of a dialog, and returns its result. Returns false if the window is
    // not a dialog.
    static bool ask(WindowHandle dialog, unsigned message, std::uintptr_t word, std::intptr_t value);

    WindowHandle window() const { return window_; }  // 0 if it no longer exists
    WindowHandle item(int id) const;
    Text text(int id) const { return windowText(item(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(item(id), text); }
    std::optional<int> number(int id) const;
    // Chooses the control that has the focus at first. Call this for messageInitDialog. Without this call, the focus is
    // on the first control that Tab can reach.
    void startAt(int id) { first_ = id; }
    void goTo(int id) const;  // sets the focus; in a field with one line also selects the text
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

// Handles the keys of dialogs: Tab, arrows, Enter, Esc and mnemonics. Returns false for all other keys, and if the
// control with the focus needs the key itself.
bool dialogKey(WindowHandle dialog, int key, std::u16string_view characters);

bool canBeAnswered();  // whether there is a display or a prepared answer

// For tests: what was shown, and answers for the next message boxes and dialogs. `fillIn` can change the controls of a
// dialog before its button is pressed. `text` has the static texts of a dialog, one on each line.
struct ShownBox {
    Text caption, text;
};
void prepareBoxAnswer(int answer, std::function<void(WindowHandle dialog)> fillIn = {});
void forgetBoxAnswers();  // removes prepared answers that were not used
std::vector<ShownBox> takeShownBoxes();
