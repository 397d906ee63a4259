// Creates and destroys the window of a report.
#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/grid/grid.h"
#include "engine/layout/layout.h"
#include "engine/model/web_settings.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "engine/window/state.h"
#include "platform/draw/font.h"

#include <utility>

namespace {

// Registers the window class when needed, creates the window of a report, or hands an existing
// window over to another report. Both ways end in begin(), which measures the font, resets
// notifications, lays out the report, and starts its timer, scroll bars and edit delegate. The
// state of the window belongs to the instance and is made when windowState() is first called. In
// the other direction, the window carries the handle of the instance instead of a pointer, and
// reportIn() looks the instance up.
constexpr std::u16string_view className = u"krvx100";

void registerClass() {
    if (isWindowClass(className)) return;
    registerWindowClass({.name = className, .procedure = windowProcedure, .doubleClicks = true, .background = -1});
}

void measureScreen(VX_INSTANCE& instance) {
    const FontHandle font = prepareFont({});
    instance.characterHeight = font->metrics().height;
    instance.characterWidth = font->metrics().averageWidth;
}

void begin(VX_INSTANCE& instance) {
    measureScreen(instance);
    NotifyState& notify = notifyState(instance);
    // Sets all 32 bits of both masks, so masks from before the report had this window are lost.
    notify.masks[0] = notify.masks[1] = 0xFFFFFFFF;
    // A report in a window can show messages, even if the program first used it without one (isDataStore). A drop-down
    // list keeps its setting, because the report that opens it shows the messages.
    const WindowState& state = windowState(instance);
    if (state.has(styleDropDown))
        instance.selectedMouse = false;
    else
        instance.isDataStore = state.has(styleWithoutWindow);
    if (instance.nest) instance.nest->unopened.clear();
    startWebSettings(instance);
    if (instance.hasReports) instance.print.previewAnyway();
    startLayout(instance);
    showPlainPages(instance, state.has(stylePlainPages));
    if (instance.print.preview) vxGridLayoutColumns(instance);  // so that pages cut off as few columns as possible
    arrangeRows(instance);
    createSplitBars(instance);
    startRepaintTimer(instance);
    vxUpdateScrollBars(instance);
    // Comes last, when rows, split bars and scroll bars have been set up.
    windowState(instance).edit->begin(instance);
}

}  // namespace

// Both pointers start at default objects, so begin() can call the edit delegate without testing
// for null. The defaults are static and shared by the states of all reports, so they must not keep
// data of a single report.
WindowState::WindowState() {
    static WindowEditDelegate noEdit;
    static WindowPropsDelegate noProperties;
    edit = &noEdit;
    properties = &noProperties;
}

// Called when the report is destroyed. Destroys the window of the report, unless the window is already being destroyed.
void WindowState::close() {
    // The handle is cleared before anything is destroyed, so a second call, even one made during
    // the destruction, finds 0 and returns.
    const WindowHandle gone = std::exchange(window, 0);
    if (gone == 0) return;
    // Messages that arrive while the window is being destroyed must not lead back to this report.
    setWindowData(gone, nullptr);
    if (!isClosing) destroyWindow(gone);
}

// Makes the state if there is none yet, so even a question such as hasStyle() creates it.
// windowOf() doesn't, and returns 0 instead.
WindowState& windowState(VX_INSTANCE& instance) { return instance.window ? *instance.window : instance.window.make(); }

WindowDelegates& windowDelegates(VX_INSTANCE& instance) { return windowState(instance); }
std::uint32_t& styleOfReport(VX_INSTANCE& instance) { return windowState(instance).style; }
bool hasStyle(VX_INSTANCE& instance, std::uint32_t bits) { return windowState(instance).has(bits); }
bool isStoreOnly(VX_INSTANCE& instance) { return windowState(instance).isStoreOnly(); }

const ScrollLimits& scrollLimits(VX_INSTANCE& instance) { return windowState(instance).limits; }

WindowHandle windowOf(const VX_INSTANCE& instance) { return instance.window ? instance.window->window : 0; }

VX_INSTANCE* reportIn(WindowHandle window) {
    // Windows of other classes may keep anything in their data. Only a window with our procedure
    // has a handle there.
    if (classProcedureOf(window) != windowProcedure) return nullptr;
    return findInstance(reinterpret_cast<InstanceHandle>(windowData(window)));
}

WindowHandle createReportWindow(VX_INSTANCE& instance, const ReportWindowRequest& request) {
    // A report has at most one window. A further request gets 0 and leaves the existing window and
    // its style as they are.
    if (windowOf(instance)) return 0;
    registerClass();
    WindowState& state = windowState(instance);
    // A report that can be split always gets the style for horizontal scrolling, too, even if the
    // request lacks it.
    state.style = request.style | (request.style & styleSplits ? std::uint32_t{styleHorizontalScroll} : 0);
    if (state.has(styleDropDown)) state.style |= styleList;
    const InstanceHandle handle = instance.handle;
    // The scroll bars appear when there is something to scroll.
    const std::uint32_t shown =
        state.style & ~(std::uint32_t{styleHorizontalScroll} | styleVerticalScroll | styleVisible);
    const WindowHandle window = createWindow({.className = className,
                                              .text = request.text,
                                              .style = shown,
                                              .area = request.area,
                                              .parent = request.parent,
                                              .id = request.id,
                                              .creation = reinterpret_cast<void*>(handle)});
    checkPinned();
    if (!window) return 0;
    begin(instance);
    checkPinned();
    // The window was created without styleVisible, so it appears only now, after begin() has
    // arranged its contents.
    if (state.has(styleVisible)) showWindow(window, true, !(request.style & styleChild));
    checkPinned();
    // Messages handled during begin() or while the window was shown may have destroyed it, so the
    // handle is tested again.
    return isWindow(window) ? window : 0;
}

void takeWindow(VX_INSTANCE& from, VX_INSTANCE& instance) {
    // Takes the window away from the old report first. Otherwise close() would destroy it together
    // with that report.
    const WindowHandle window = std::exchange(windowState(from).window, 0);
    // Must come before destroyInstance(), because the old state ends with its instance.
    windowState(instance).style = windowState(from).style;
    destroyInstance(from);
    for (const WindowHandle child : childrenOf(window)) destroyWindow(child);
    // The window exists already, so creating it can't announce the new report. The message is sent
    // by hand instead, with the handle itself as its last parameter. It must precede begin(),
    // which works with the window of the new report.
    sendMessage(window, messageCreate, 0, static_cast<std::intptr_t>(instance.handle));
    checkPinned();
    begin(instance);
    invalidateReport(instance);
}
