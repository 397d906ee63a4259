// Implements the interfaces through which events, the database and print jobs use the window of a report.
#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/model/units.h"
#include "engine/notify/delegates.h"
#include "engine/notify/notify.h"
#include "engine/print/delegates.h"
#include "engine/print/print_job.h"
#include "engine/window/dialogs.h"
#include "engine/window/state.h"
#include "platform/windows/dialogs.h"

#include <algorithm>
#include <memory>

namespace {

// Sends events to the window around the report. For a drop-down list, this is the window of the report that opens it.
struct NotifyWindowDelegateImpl final : NotifyWindowDelegate {
    bool send(VX_INSTANCE& instance, VX_EVENT event) override {
        const WindowState& state = windowState(instance);
        // Without a window there is no receiver, so the event is not sent and the result is false.
        const WindowHandle receiver = state.has(styleWithoutWindow) ? 0 : parentOf(state.window);
        if (!isWindow(receiver)) return false;
        const auto word = static_cast<std::uint32_t>(packWords(idOf(state.window), event));
        // The message has the form of a notification from a control: id and event share one
        // parameter, and the window is the other. The answer of the receiver is dropped, so true
        // only means that there was a window to send to.
        sendMessage(receiver, VX_COMMAND, word, static_cast<std::intptr_t>(state.window));
        return true;
    }
    bool isPopup(VX_INSTANCE& instance) override { return windowState(instance).has(stylePopup); }
};

// Reads a portion of the pending rows and schedules itself again as long as there are more. It is
// given the window and not the report, because the report may be gone by the time the program is
// idle. Then reportIn() returns null and the reading ends.
void readAhead(WindowHandle window) {
    VX_INSTANCE* const instance = reportIn(window);
    if (instance && readPendingAhead(*instance)) callWhenIdle(window, readAhead);
}

struct DataWindowDelegateImpl final : DataWindowDelegate {
    void showMessage(VX_INSTANCE& instance, const Text& caption, const Text& message) override {
        if (instance.suppressesMessages()) return;
        showMessageBox({.caption = caption, .text = message, .owner = topLevelOf(windowOf(instance))});
    }
    void showWaiting(VX_INSTANCE&, bool isWaiting) override {
        setCursor(isWaiting ? CursorShape::wait : CursorShape::arrow);
    }
    bool dispatchMessages(VX_INSTANCE&) override { return pumpMessages(); }
    std::optional<GivenArguments> askArguments(VX_INSTANCE& instance) override {
        const Cursor waiting = setCursor(CursorShape::arrow);  // we wait for the user now, not for the database
        const auto given = reportDialogs().askArguments(instance);
        // Restores the previous cursor in either case, whether the user has given arguments or
        // not.
        setCursor(waiting);
        return given;
    }
    bool askCriteria(VX_INSTANCE& instance) override { return reportDialogs().askCriteria(instance); }
    // Estimates how many rows fill the page or window. With 600 pixels of room, bands 20 pixels
    // high and two rows side by side, this is (600 / 20 + 1) * 2 = 62. The added band covers one
    // that is only partly visible.
    int rowsThatFit(VX_INSTANCE& instance) override {
        if (instance.richTextView) return 1;
        // A detail band may have no height, or less than a pixel, so at least 1 is used as the
        // divisor below.
        const int height = std::max(1, vxUnitsToPixelsY(instance, instance.detail.height));
        const LayoutTarget& target = targetOf(instance);
        const int room = target.isPaper() ? target.area().height : target.client.height;
        return (room / height + 1) * std::max(1, instance.rowsPerDetail);
    }
    void scheduleReadAhead(VX_INSTANCE& instance) override { callWhenIdle(windowOf(instance), readAhead); }
    void showFirstRow(VX_INSTANCE& instance) override {
        targetOf(instance).scroll.toTop();
        viewChanged(instance);
    }
};

constexpr int progressText = 146, progressCancel = 2;
// The dialog is 220 units wide. The text leaves 8 units free on both sides (8 + 204 + 8), and the
// button 90 (90 + 40 + 90).
constexpr DialogItem progressItems[] = {
    {u"static", u"", progressText, 8, 7, 204, 10, 1 | staticPlain},
    {u"button", u"Cancel", progressCancel, 90, 21, 40, 14, std::uint32_t{styleTabStop} | buttonDefault}};

// During a print job, the window of the report is not repainted, and a small window can show the progress.
struct PrintWindowDelegateImpl final : PrintWindowDelegate {
    void begin(VX_INSTANCE& instance, const Text& title, bool showsProgress) override {
        const WindowHandle window = windowOf(instance);
        // Paints what is still outstanding, because the window is not repainted once the job has
        // begun.
        updateWindow(window);
        // Needed for each job, so it precedes the return for jobs that show no progress.
        waits = std::make_unique<DeferredInput>(window, true);
        if (!showsProgress || windowState(instance).has(styleWithoutWindow)) return;
        // Keeps the handle of the report, not a reference, because the report may be destroyed
        // while the dialog is open. The id of a command is not tested, since the button is the
        // only item to click. A further button would need such a test.
        const auto cancel = [job = instance.handle](Dialog& dialog, unsigned message, std::uintptr_t, std::intptr_t) {
            if (message != messageCommand && message != messageClose) return false;
            if (VX_INSTANCE* printed = findInstance(job)) cancelPrint(*printed);
            destroyWindow(dialog.window());
            return true;
        };
        dialog = std::make_unique<Dialog>(DialogTemplate{title, 220, 40, progressItems, true}, window, cancel);
    }
    void showProgress(VX_INSTANCE&, const Text& text) override {
        // There is no dialog if the job shows no progress, and the dialog has no window after the
        // user has cancelled. The Dialog object itself remains until end().
        if (!dialog || !dialog->window()) return;
        dialog->setText(progressText, text);
        // Paints the new text at once instead of waiting until the job lets messages through.
        updateWindow(dialog->window());
    }
    bool dispatchMessages(VX_INSTANCE&) override { return pumpMessages(); }
    void end(VX_INSTANCE& instance) override {
        // The dialog goes first, while input is still deferred. Then input is released, and
        // finally the report is told to show its current state again.
        dialog = nullptr;
        waits = nullptr;
        viewChanged(instance);
    }

private:
    std::unique_ptr<Dialog> dialog;
    std::unique_ptr<DeferredInput> waits;
};

}  // namespace

// The delegates are static, so the pointers stay valid for as long as a report can exist, and all
// connected reports share them. The first two have no fields and work only with the instance
// passed to them.
void connectWindowDelegates(VX_INSTANCE& instance) {
    static NotifyWindowDelegateImpl parent;
    static DataWindowDelegateImpl database;
    static PrintWindowDelegateImpl progress;
    notifyState(instance).window = &parent;
    databaseDelegates(instance).window = &database;
    printState(instance).window = &progress;
}
