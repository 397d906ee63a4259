/*
 * Runs a dialog of the platform layer for a report and turns its messages into the virtual calls
 * begin(), accept(), command() and handle(). For each message, run() first stores the Dialog in
 * dialog_, so the helpers that read a control work only once the first message has arrived. A
 * report destroyed in the meantime ends the dialog at the next message, and run() then throws
 * after the dialog has closed. The functions outside the class do the same for file dialogs and
 * pass messages to an open dialog.
 */
#include "engine/dialogs/dialog.h"

#include "engine/window/dialogs.h"
#include "engine/window/help.h"
#include "engine/window/window.h"

bool canAsk(VX_INSTANCE& instance) { return isVisible(windowOf(instance)) && !instance.suppressesMessages(); }

std::intptr_t leaveKeysToDialog(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageDialogKeys) return wantsArrows;
    return classProcedureOf(window)(window, message, word, value);
}

bool ReportDialog::run(const DialogTemplate& form, WindowHandle owner) {
    const Operation operation(instance_);
    // The wait cursor stays until begin() has filled the controls; answer() then removes it.
    opening_.emplace();
    const int answered =
        Dialog::run(form, owner ? owner : topLevelOf(windowOf(instance_)),
                    [this](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value) {
                        dialog_ = &dialog;
                        try {
                            checkPinned();  // the program may have destroyed the report since the last message
                            return answer(message, word, value);
                        } catch (const InstanceGone&) {
                            dialog.end(answerCancel);
                            return true;
                        }
                    });
    // Needed for a dialog that ended before begin() was through, since answer() has not removed
    // the wait cursor then.
    opening_.reset();
    // Without this check, the answerCancel from the handler above would look like a choice of the
    // user.
    checkPinned();
    return answered == answerOk;
}

bool ReportDialog::answer(unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageInitDialog) {
        setWindowProperty(window(), property_, 1);
        begin();
        opening_.reset();
        return true;
    }
    if (message != messageCommand) return handle(message, word, value);
    const int id = lowWord(word);
    // Cancel closes the dialog without a call of accept(). If accept() refuses OK, no branch
    // applies, and the dialog stays open.
    if (id == answerCancel || (id == answerOk && accept()))
        dialog_->end(id);
    else if (id == help_ && help_ != 0)
        vxShowHelp(instance_, helpTopic_);
    else if (id != answerOk)
        command(id, highWord(word));
    return true;
}

void ReportDialog::offerHelp(int id, const Text& topic) {
    help_ = id;
    helpTopic_ = topic;
    showWindow(item(id), !instance_.help.file.empty());
}

void ReportDialog::tell(const Text& message, MessageName caption) const {
    showMessageBox({.caption = captionOf(instance_, caption), .text = message, .owner = window()});
}

std::optional<ChosenFile> askFile(VX_INSTANCE& instance, FileRequest request, const Text* helpTopic) {
    const Operation operation(instance);
    request.owner = topLevelOf(windowOf(instance));
    // The lambda refers to the parameters of this function, so it must not be kept after the file
    // dialog has closed.
    if (helpTopic && !instance.help.file.empty()) request.help = [&] { vxShowHelp(instance, *helpTopic); };
    std::optional<ChosenFile> chosen = askFile(request);
    checkPinned();
    return chosen;
}

std::intptr_t askDialog(WindowHandle dialog, std::u16string_view property, unsigned message, std::uintptr_t word,
                        std::intptr_t value) {
    // ReportDialog sets its property to 1 when it opens, so 0 means that `dialog` is another kind
    // of window.
    const bool isMeant = property.empty() || windowProperty(dialog, property) != 0;
    return isMeant && Dialog::ask(dialog, message, word, value);
}
