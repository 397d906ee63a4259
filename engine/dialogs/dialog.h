// The base class for the dialogs of a report.
//
// A dialog consists of a template with its controls, and a class. begin() fills the controls, command() handles their
// notifications, and accept() reads the entries of the user when OK is pressed. If an entry is not valid, accept()
// shows a message and returns false. The dialog then stays open, with all entries. While it is open, the window that
// owns it accepts no input. If the program destroys the report in the meantime, the dialog closes and run() throws
// InstanceGone.
//
//     bool FilterDialog::accept() { result = text(expression); return isGood(); }
//     if (FilterDialog dialog(instance); dialog.run(form)) use(dialog.result);
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/file_dialog.h"
#include "platform/windows/queue.h"

#include <optional>

// Whether the user can be asked: the report has a visible window, and neither the report nor the program suppresses
// messages.
bool canAsk(VX_INSTANCE& instance);

// A window procedure for controls. It leaves Tab, Enter and Esc to the dialog; the control itself gets the arrow keys.
std::intptr_t leaveKeysToDialog(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);

class ReportDialog {
public:
    // `property` becomes a window property of the dialog, by which exported functions recognise the dialog.
    ReportDialog(VX_INSTANCE& instance, const char16_t* property) : instance_(instance), property_(property) {}
    virtual ~ReportDialog() = default;
    ReportDialog(const ReportDialog&) = delete;
    ReportDialog& operator=(const ReportDialog&) = delete;

    // Opens the dialog in front of `owner`, or in front of the report if there is none. Returns true if the user has
    // closed it with OK.
    bool run(const DialogTemplate& form, WindowHandle owner = 0);

protected:
    virtual void begin() {}
    virtual bool accept() { return true; }  // returns false to keep the dialog open
    virtual void command(int /*id*/, int /*notice*/) {}
    virtual bool handle(unsigned /*message*/, std::uintptr_t /*word*/, std::intptr_t /*value*/) { return false; }

    // Shows this help button only if the report has a help file. The button calls vxShowHelp() for the topic.
    void offerHelp(int id, const Text& topic);
    void tell(const Text& message,
              MessageName caption = MessageName::orvexError) const;  // `caption` is used if the report has no title

    WindowHandle window() const { return dialog_->window(); }
    WindowHandle item(int id) const { return dialog_->item(id); }
    Text text(int id) const { return dialog_->text(id); }
    std::optional<int> number(int id) const { return dialog_->number(id); }
    void setText(int id, std::u16string_view text) const { dialog_->setText(id, text); }
    void goTo(int id) const { dialog_->goTo(id); }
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

// Opens a file dialog in front of the report. It has a help button if `helpTopic` is not null and the report has a help
// file.
std::optional<ChosenFile> askFile(VX_INSTANCE& instance, FileRequest request, const Text* helpTopic = nullptr);

// Passes a message to the window `dialog`, and returns 1 if it has handled the message. Returns 0 if it has not, if it
// is not an open dialog, or if it does not have the window property `property`. If `property` is empty, any open dialog
// gets the message.
std::intptr_t askDialog(WindowHandle dialog, std::u16string_view property, unsigned message, std::uintptr_t word,
                        std::intptr_t value);
