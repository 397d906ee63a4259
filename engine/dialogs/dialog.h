// What the dialogs of a report have in common.
//
// A dialog is a template and a class: begin() fills the controls, command() answers to them, and accept() takes what
// was typed when somebody presses OK. A mistake is told and keeps the dialog open with everything in it. The window of
// the report takes no input meanwhile. Whatever the program does to the report on the way, the dialog is over then and
// run() ends with InstanceGone.
//
//     bool FilterDialog::accept() { return check(text(expression)); }
//     if (FilterDialog dialog(instance); dialog.run(form)) use(dialog.result());
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/file_dialog.h"
#include "platform/windows/queue.h"

#include <optional>

// Whether anybody can be asked: the report is seen, and neither it nor its program wants silence.
bool canAsk(VX_INSTANCE& instance);

// The procedure of a control of ours: Tab, Enter and Esc are for the dialog.
std::intptr_t leaveKeysToDialog(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);

class ReportDialog {
public:
    // Programs know the window of each dialog by a property of it.
    ReportDialog(VX_INSTANCE& instance, const char16_t* property) : instance_(instance), property_(property) {}
    virtual ~ReportDialog() = default;
    ReportDialog(const ReportDialog&) = delete;
    ReportDialog& operator=(const ReportDialog&) = delete;

    // Over the report, or over another dialog. True when it ended with OK.
    bool run(const DialogTemplate& form, WindowHandle owner = 0);

protected:
    virtual void begin() {}
    virtual bool accept() { return true; }  // false: it stays open
    virtual void command(int /*id*/, int /*notice*/) {}
    virtual bool handle(unsigned /*message*/, std::uintptr_t /*word*/, std::intptr_t /*value*/) { return false; }

    // A help button is there only when the report has help.
    void offerHelp(int id, const Text& topic);
    void tell(const Text& message,
              MessageName caption = MessageName::orvexError) const;  // the title of the report goes before the caption

    WindowHandle window() const { return dialog_->window(); }
    WindowHandle item(int id) const { return dialog_->item(id); }
    Text text(int id) const { return dialog_->text(id); }
    std::optional<int> number(int id) const { return dialog_->number(id); }
    void setText(int id, std::u16string_view text) const { dialog_->setText(id, text); }
    void goTo(int id) const { dialog_->goTo(id); }
    // What is wrong with the text in a field, where it can be mended at once.
    void tellMistake(int id, const Text& message) const {
        tell(message, MessageName::orvex);
        setFocus(item(id));
    }
    void press(int id) const { sendMessage(window(), messageCommand, static_cast<std::uintptr_t>(id)); }

    VX_INSTANCE& instance_;

private:
    bool answer(unsigned message, std::uintptr_t word, std::intptr_t value);

    const char16_t* const property_;
    Dialog* dialog_ = nullptr;
    int help_ = 0;
    Text helpTopic_;
    std::optional<WaitCursor> opening_;
};

// Asks for a file over the report; with a topic there is help.
std::optional<ChosenFile> askFile(VX_INSTANCE& instance, FileRequest request, const Text* helpTopic = nullptr);

// What an open dialog with this property answers to a message; 0 for every other window. An empty property is that of
// any dialog.
std::intptr_t askDialog(WindowHandle dialog, std::u16string_view property, unsigned message, std::uintptr_t word,
                        std::intptr_t value);
