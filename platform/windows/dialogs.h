// Dialogs: windows with controls that wait for an answer.
//
// Without a display nobody can answer, so a message box takes its default button at once and a dialog Cancel, unless
// the answer was prepared. What they said is kept, for tests.
#pragma once

#include "platform/windows/controls.h"

#include <functional>
#include <optional>
#include <span>
#include <string>

enum class BoxButtons : std::uint8_t { ok, okCancel, yesNo, yesNoCancel };
enum BoxAnswer { answerOk = 1, answerCancel = 2, answerYes = 6, answerNo = 7 };

struct MessageBox {
    Text caption, text;
    BoxButtons buttons = BoxButtons::ok;
    WindowHandle owner = 0;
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
};

// A dialog that runs. Its procedure gets every message first and answers whether it took it; it ends the dialog.
class Dialog {
public:
    using Procedure = std::function<bool(Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value)>;

    // Modal: the owner is disabled meanwhile. The answer is the value that the procedure ends with.
    static int run(const DialogTemplate& form, WindowHandle owner, Procedure procedure);

    WindowHandle window() const { return window_; }
    WindowHandle item(int id) const;
    Text text(int id) const { return windowText(item(id)); }
    void setText(int id, std::u16string_view text) const { setWindowText(item(id), text); }
    std::optional<int> number(int id) const;
    void end(int answer);

private:
    friend struct DialogAccess;
    WindowHandle window_ = 0;
    Procedure procedure_;
    int answer_ = answerCancel;
    bool isOver_ = false;
};

// The keys that dialogs use: Tab, arrows, Enter, Esc and mnemonics. False when the control wants the key itself.
bool dialogKey(WindowHandle dialog, int key, std::u16string_view characters);

// For tests
struct ShownBox {
    Text caption, text;
};
void prepareBoxAnswer(int answer);
std::vector<ShownBox> takeShownBoxes();
