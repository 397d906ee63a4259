// The window of a report. It lays out, paints, scrolls and splits the report.
//
// The window and its report are destroyed together, unless takeWindow() gives the window to another report. Data entry
// is in engine/edit, which gets its messages through WindowEditDelegate (delegates.h).
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <optional>

struct Message;  // delegates.h

// Styles of report windows. They are the lowest bits of the window style.
enum ReportStyle : std::uint32_t {
    styleSplits = 1,           // can be divided into two panes side by side
    styleScrollsAtOnce = 2,    // also scrolls while the thumb is dragged
    styleList = 4,             // a list, in which the current row is selected
    styleDropDown = 0x10,      // the drop-down list of a column in another report
    styleStaysShown = 0x20,    // with styleDropDown: the list stays open after a row was chosen
    styleNotActivated = 0x40,  // a click does not activate the window; it has no scroll bars
    stylePlainPages = 0x100,   // the preview has no rulers, and no lines that show the margins
    styleKeepsLeft = 0x200,    // does not scroll horizontally to show the current item
    styleWithoutWindow = 0x400,
    styleRightToLeft = 0x800,
};

struct ReportWindowRequest {
    std::u16string_view text;
    std::uint32_t style = 0;
    Rect area;
    WindowHandle parent = 0;
    int id = 0;
};
WindowHandle createReportWindow(VX_INSTANCE& instance, const ReportWindowRequest& request);  // 0 if that failed
// Shows this report in the window of `from`, and destroys `from`.
void takeWindow(VX_INSTANCE& from, VX_INSTANCE& instance);

VX_INSTANCE* reportIn(WindowHandle window);  // null for windows of other kinds
WindowHandle windowOf(const VX_INSTANCE& instance);

// The style of the window. It includes scroll bars that are hidden because there is nothing to scroll.
std::uint32_t& styleOfReport(VX_INSTANCE& instance);
bool hasStyle(VX_INSTANCE& instance, std::uint32_t bits);  // whether the window has all of these styles
bool isStoreOnly(VX_INSTANCE& instance);                   // whether it has no window, or one with styleWithoutWindow

std::intptr_t windowProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
// Handles a message to a report without a window. Only messages that call a function of the report work, see
// answerEngineMessages(). The result of all others is 0.
std::intptr_t askWithoutWindow(VX_INSTANCE& instance, const Message& message);

// Call viewChanged() after a change that can move rows or scroll bars, and one of the two functions below it if only
// colours or texts have changed. The window is painted later, when no other message waits.
void viewChanged(VX_INSTANCE& instance);
void invalidateReport(VX_INSTANCE& instance);
void invalidateBand(VX_INSTANCE& instance, const VX_BAND& band);
void bringViewUpToDate(VX_INSTANCE& instance);  // computes positions at once, for code that needs them

void startRepaintTimer(VX_INSTANCE& instance);  // from now on, repaints at intervals what depends on the time
// If the mouse is over the window, posts a message that updates the mouse pointer.
void refreshPointer(VX_INSTANCE& instance);

// Lays out the rows in view, and updates the scroll bars and the scroll position.
void vxUpdateScrollBars(VX_INSTANCE& instance);

// How far the view can move, in pixels.
struct ScrollLimits {
    int down = 0, left = 0, right = 0;  // `left` and `right` are for the two panes
    int lineDown = 1, lineAcross = 10;
    // All rows have the same height, and the window has no space for a whole one. So the window scrolls only within the
    // current row.
    bool withinRow = false;
    bool isLikely = false;  // `down` is estimated, because some rows are not laid out yet
};
const ScrollLimits& scrollLimits(VX_INSTANCE& instance);

bool isLowerThanRow(VX_INSTANCE& instance);  // see ScrollLimits::withinRow

// Scrolls as the user does with a scroll bar.
enum class ScrollTo : std::uint8_t { lineBack, lineForth, pageBack, pageForth, position, first, last };
// `position` is in pixels, and is measured like ScrollLimits::down.
void scrollDown(VX_INSTANCE& instance, ScrollTo where, int position = 0);
void scrollAcross(VX_INSTANCE& instance, ScrollTo where, bool rightPane = false, int position = 0);

// Scrolls to a row that is not laid out yet. If the row is far down, the rows in between are not laid out. Returns
// false and does not scroll if the row is laid out already, if it does not exist, or if it can't be laid out without
// the rows above it, for example in a report with groups.
bool jumpToRow(VX_INSTANCE& instance, int row);

// Scrolls to `position`, which the program has assigned to an attribute of the report. In the preview, `position`
// counts from the top of the current page. If the page can't be scrolled that far, shows the next one.
void scrollDownTo(VX_INSTANCE& instance, int position);

// Keep the row at the top of the window in place while rows above it are removed or change their heights. Call
// holdFirstRow() before the change, with the rows that will be removed, and showHeldRow() after it. They do nothing in
// the preview.
void holdFirstRow(VX_INSTANCE& instance, int goneFrom = 0, int goneTo = 0);
void showHeldRow(VX_INSTANCE& instance);
// Scrolls to a row. A row that is below the view and fits into it is shown at the bottom, any other at the top if
// possible. Sends no event.
void scrollToRow(VX_INSTANCE& instance, int row);

// Turns the pages of the preview. With 0, shows the top of the current page. Returns false if the view has not moved,
// for example because there is no further page.
bool turnPage(VX_INSTANCE& instance, int pages);
void showPageOf(VX_INSTANCE& instance, int row);
void turnAcross(VX_INSTANCE& instance, bool toEnd);  // to the first or the last of the pages that are side by side

void changeStyle(VX_INSTANCE& instance, std::uint32_t style);  // ReportStyle and general window styles

void vxSetHSplitPosition(VX_INSTANCE& instance, int position);  // 0 or the width of the window ends the split
bool vxPointOnSplitBar(VX_INSTANCE& instance, Point point);
void showSplitTrack(VX_INSTANCE& instance, std::optional<int> at);  // shows a line while the bar is dragged
void raiseSplitBars(VX_INSTANCE& instance);                         // above the other child windows
