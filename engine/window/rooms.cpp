// What other rooms ask of the window.
#include "engine/data/data.h"
#include "engine/data/retrieve.h"
#include "engine/data/retrieve_state.h"
#include "engine/layout/viewport.h"
#include "engine/model/units.h"
#include "engine/notify/notify.h"
#include "engine/print/print_job.h"
#include "engine/window/state.h"
#include "platform/windows/dialogs.h"

#include <algorithm>

namespace {

// Events go to the window around the report, or to the one that a list belongs to.
struct ParentWindow final : EventWindow {
    bool send(VX_INSTANCE& instance, VX_EVENT event) override {
        const WindowState& state = windowState(instance);
        const WindowHandle receiver = state.has(styleWithoutWindow) ? 0 : parentOf(state.window);
        // A report without a window of its own has receiver 0, so this returns false and no event
        // is sent.
        if (!isWindow(receiver)) return false;
        // The step through std::uint32_t keeps the upper 32 bits of a 64-bit word zero, even if
        // halves() gives a negative number.
        const auto word = static_cast<std::uintptr_t>(static_cast<std::uint32_t>(halves(idOf(state.window), event)));
        // The receiver runs its code before this returns and may change the report, so nothing
        // here reads the state afterwards.
        sendMessage(receiver, VX_COMMAND, word, static_cast<std::intptr_t>(state.window));
        return true;
    }
};

struct DatabaseView final : DatabaseWindow {
    void showMessage(VX_INSTANCE& instance, const Text& caption, const Text& message) override {
        if (instance.suppressesMessages()) return;
        showMessageBox({.caption = caption, .text = message, .owner = topLevelOf(windowOf(instance))});
    }
    void showWaiting(VX_INSTANCE&, bool isWaiting) override {
        setCursor(isWaiting ? CursorShape::wait : CursorShape::arrow);
    }
    bool dispatchMessages(VX_INSTANCE&) override { return pumpMessages(); }
    int rowsThatFit(VX_INSTANCE& instance) override {
        // At least 1, because the height is a divisor, and a very low detail band can come out as
        // 0 pixels.
        const int height = std::max(1, vxUnitsToPixelsY(instance, instance.detail.height));
        // One more for a row cut off at the bottom: 400 pixels with rows of 30 give 13 + 1 = 14.
        return targetOf(instance).client.height / height + 1;
    }
    void showFirstRow(VX_INSTANCE& instance) override {
        ScrollPosition& scroll = targetOf(instance).scroll;
        scroll.y = scroll.rowOffset = scroll.page = scroll.pageTop = scroll.pageLeft = 0;
        viewChanged(instance);
    }
};

// While a job runs the window keeps its picture, and a small one tells how far it is.
struct JobProgress final : PrintWindow {
    static constexpr int textId = 146, cancelId = 2;

    void begin(VX_INSTANCE& instance, const Text& title, bool showsProgress) override {
        const WindowHandle window = windowOf(instance);
        // Once the report is laid out for the printer, paintOnce() only validates the window, so
        // painting still pending then would be dropped.
        updateWindow(window);
        // Remembered so that end() doesn't enable a window that was already disabled before the
        // job.
        wasEnabled = isEnabled(window);
        focus = focusWindow();
        if (wasEnabled) enableWindow(window, false);
        if (showsProgress && !windowState(instance).has(styleWithoutWindow)) open(instance, title);
    }
    void showProgress(VX_INSTANCE&, const Text& text) override {
        // The user can have closed the progress window while the job goes on, or begin() may not
        // have opened one.
        if (!isWindow(progress)) return;
        setWindowText(label, text);
        updateWindow(progress);
    }
    bool dispatchMessages(VX_INSTANCE&) override { return pumpMessages(); }
    void end(VX_INSTANCE& instance) override {
        if (isWindow(progress)) destroyWindow(progress);
        progress = label = 0;
        // Enable the window before setFocus(), because a disabled window can't take the focus.
        if (wasEnabled) enableWindow(windowOf(instance), true);
        viewChanged(instance);
        setFocus(focus);
    }

private:
    static std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
        if (message != messageCommand && message != messageClose) return defaultProcedure(window, message, word, value);
        // The window data holds a handle, not a pointer, so a report that is gone by now is just
        // not found.
        if (VX_INSTANCE* instance = findInstance(reinterpret_cast<InstanceHandle>(windowData(window))))
            cancelPrint(*instance);
        // The window closes at once, without waiting for end(), which therefore checks isWindow()
        // before it destroys anything.
        destroyWindow(window);
        return 0;
    }
    void open(VX_INSTANCE& instance, const Text& title) {
        constexpr std::u16string_view className = u"krvxjob";
        if (!isWindowClass(className))
            registerWindowClass({.name = className, .procedure = procedure, .background = colorButtonFace});
        const Rect around = windowRect(topLevelOf(windowOf(instance)));
        const Size size = {360, 100};
        // Centred over the top-level window: with left 100 and width 1000, the corner is at 100 +
        // (1000 - 360) / 2 = 420.
        const Point corner = {around.left + (around.width() - size.width) / 2,
                              around.top + (around.height() - size.height) / 2};
        progress = createWindow({.className = className,
                                 .text = title,
                                 .area = rectAt(corner, size),
                                 .parent = topLevelOf(windowOf(instance))});
        setWindowData(progress, reinterpret_cast<void*>(instance.handle));
        const std::uint32_t shown = styleChild | styleVisible;
        label = createWindow(
            {.className = u"static", .style = shown | 1, .area = {12, 16, 348, 40}, .parent = progress, .id = textId});
        createWindow({.className = u"button",
                      .text = u"Cancel",
                      .style = shown,
                      .area = {136, 56, 224, 84},
                      .parent = progress,
                      .id = cancelId});
        showWindow(progress);
    }

    // These describe one job at a time, since all reports share one JobProgress; begin() and end()
    // have to come in pairs.
    WindowHandle progress = 0, label = 0, focus = 0;
    bool wasEnabled = false;
};

}  // namespace

// The objects are static because each report keeps only pointers to them, so they have to outlive
// the reports.
void joinRooms(VX_INSTANCE& instance) {
    static ParentWindow parent;
    static DatabaseView database;
    static JobProgress progress;
    notifyState(instance).window = &parent;
    retrieveState(instance).window = &database;
    printState(instance).window = &progress;
}
