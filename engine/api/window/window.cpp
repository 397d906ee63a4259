// Exported functions for reports in windows.
#include "engine/window/window.h"

#include "engine/api/calls/window_messages.h"
#include "engine/api/functions.h"
#include "engine/dialogs/dialogs.h"
#include "engine/edit/edit.h"
#include "engine/window/delegates.h"
#include "orvex/control.h"
#include "orvex/report.h"

#include <utility>

namespace {

// Covers two bits of the extended style, and either one is enough to mirror the window.
constexpr std::uint32_t mirroredWindow = 0x6000;
// The lowest int marks a position or width that the caller leaves open.
constexpr auto defaultPlace = static_cast<int>(0x80000000);

// Set by vxSetVureDirudHWndBehavior() and read through storesHaveWindows(). It applies to all
// reports of the process.
int storesGetWindows = 1;

struct Placed {
    const char16_t* name;
    std::uint32_t style;
    int x, y, width, height;
    VX_HANDLE parent;
    int id;
};

Rect areaOf(const Placed& placed) {
    constexpr Size usual = {800, 600};
    // The width alone decides. If it is left open, the given height is ignored too and the size is
    // 800 by 600.
    const bool isUsual = placed.width == defaultPlace;
    const Size size = isUsual ? usual : Size{placed.width, placed.height};
    // x and y fall back separately: an open x with a y of 40 asks for a place at (100, 40).
    return nearestArea({placed.x == defaultPlace ? 100 : placed.x, placed.y == defaultPlace ? 100 : placed.y}, size);
}

VX_HANDLE show(VX_HANDLE report, const Placed& placed) {
    return answerHost<VX_HANDLE>("vxCreateWindow", report, 0, [&](VX_INSTANCE& instance) -> VX_HANDLE {
        // This style leads to no window only while the setting is 0. The report is initialised all
        // the same, and the host gets 0 as the window.
        if ((placed.style & styleWithoutWindow) && !storesHaveWindows()) {
            vxInstanceInit(report);
            return 0;
        }
        // These are joined before the window is created, so that messages sent during its creation
        // already find their handlers.
        joinWindowMessages();
        joinButtons();
        joinDialogs();
        showPropertiesInWindow(instance);
        return createReportWindow(instance, {.text = placed.name ? placed.name : u"",
                                             .style = placed.style,
                                             .area = areaOf(placed),
                                             .parent = placed.parent,
                                             .id = placed.id});
    });
}

int nothingToDo(VX_INSTANCE&, int) { return 0; }

}  // namespace

VX_HANDLE vxCreateWindow(const char16_t*, const char16_t* name, uint32_t style, int x, int y, int width, int height,
                         VX_HANDLE parent, int id, void*, VX_HANDLE report) {
    return show(report, {name, style, x, y, width, height, parent, id});
}

VX_HANDLE vxCreateWindowEx(uint32_t extendedStyle, const char16_t*, const char16_t* name, uint32_t style, int x, int y,
                           int width, int height, VX_HANDLE parent, int id, void*, VX_HANDLE report) {
    // Mirroring is turned into an ordinary style bit, so that show() needs no extended style.
    const std::uint32_t mirrored = (extendedStyle & mirroredWindow) != 0 ? std::uint32_t{styleRightToLeft} : 0;
    return show(report, {name, style | mirrored, x, y, width, height, parent, id});
}

bool storesHaveWindows() { return storesGetWindows != 0; }
// Returns the previous setting, so that a caller can restore it.
int vxSetVureDirudHWndBehavior(int behavior) { return std::exchange(storesGetWindows, behavior); }

// The handle may name a window or a report. An unknown one goes straight to the window procedure,
// and a report with a window is answered by that window. Without a window the report handles the
// message itself.
intptr_t vxWinProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    VX_INSTANCE* const report = findInstance(window);
    if (!report) return windowProcedure(window, message, word, value);
    if (const WindowHandle shown = windowOf(*report)) return windowProcedure(shown, message, word, value);
    joinWindowMessages();  // usually done by show(), but perhaps no window was created yet
    return askWithoutWindow(*report, {message, word, value});
}
// Calls the procedure directly, so the answer is there on return and nothing is queued.
intptr_t vxSendMessage(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    return vxWinProc(window, message, word, value);
}

// These calls accept their argument and answer 0 without changing anything.
ORVEX_FUNCTION(int, vxGDICacheControl, -5, nothingToDo, (int keeps), (keeps))
ORVEX_FUNCTION(int, vxStorageDump, -5, nothingToDo, (int what), (what))

int vxControlFlags(uint32_t, uint32_t, uint32_t) { return 0; }
int vxControlInfo() { return 0; }
int vxControlStyle(uint32_t, uint32_t, uint32_t, uint32_t) { return 0; }
int vxControlStyleDlgProc(VX_HANDLE, unsigned, uintptr_t, intptr_t) { return 1; }
void WEP(uint32_t) {}
