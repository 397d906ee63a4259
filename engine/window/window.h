// The window that shows a report: it lays out, paints, scrolls and splits, and carries messages to whoever handles
// them.
//
// A window belongs to one report and ends it when it goes. What people do with items in it is the business of
// engine/edit, which joins through WindowEditDelegate (delegates.h).
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <optional>

struct Message;  // delegates.h

// Styles of these windows, in their lowest bits
enum ReportStyle : std::uint32_t {
    styleSplits = 1,           // can be divided into two panes side by side
    styleScrollsAtOnce = 2,    // while the thumb is dragged
    styleList = 4,             // the mouse selects rows by dragging
    styleDropDown = 0x10,      // the list of another report's column
    styleStaysShown = 0x20,    // such a list does not go away when a row was chosen
    styleNotActivated = 0x40,  // by the mouse, and without bars
    stylePlainPages = 0x100,   // the preview has no rulers and no box around the margins
    styleKeepsLeft = 0x200,    // it does not scroll across to show the current item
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
WindowHandle createReportWindow(VX_INSTANCE& instance, const ReportWindowRequest& request);  // 0 when it was refused
void takeWindow(VX_INSTANCE& from, VX_INSTANCE& instance);  // which shows this report from now on; the other one ends

VX_INSTANCE* reportIn(WindowHandle window);  // null for windows of other kinds
WindowHandle windowOf(const VX_INSTANCE& instance);

// Its style as it was given, with bars that are hidden while there is nothing to scroll
std::uint32_t& styleOfReport(VX_INSTANCE& instance);
bool hasStyle(VX_INSTANCE& instance, std::uint32_t bits);  // all of them
bool isStoreOnly(VX_INSTANCE& instance);                   // nobody sees it

// What a window does with a message. A report without one answers those by which programs call its operations.
std::intptr_t windowProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
std::intptr_t askWithoutWindow(VX_INSTANCE& instance, const Message& message);  // 0 for all other messages

// Something changed that moves rows or bars, or only how things look. Nothing is painted before the next message.
void viewChanged(VX_INSTANCE& instance);
void invalidateReport(VX_INSTANCE& instance);
void invalidateBand(VX_INSTANCE& instance, const VX_BAND& band);
void bringViewUpToDate(VX_INSTANCE& instance);  // at once, for whoever needs its positions

void startRepaintTimer(VX_INSTANCE& instance);  // Repaints at each interval what shows the time.
void refreshPointer(VX_INSTANCE& instance);     // Shows the right mouse pointer as soon as the program is idle.

// Rows shown, scroll bars and positions for the rows as they are now.
void vxUpdateScrollBars(VX_INSTANCE& instance);

// How far the view can move, in pixels.
struct ScrollLimits {
    int down = 0, left = 0, right = 0;  // the last two of each pane
    int lineDown = 1, lineAcross = 10;
    bool withinRow = false;  // the window is lower than a row
    bool isLikely = false;   // down: not all rows are laid out yet
};
const ScrollLimits& scrollLimits(VX_INSTANCE& instance);

bool isLowerThanRow(VX_INSTANCE& instance);  // the window, so it scrolls within its first row

// What a person would do at the bars.
enum class ScrollTo : std::uint8_t { lineBack, lineForth, pageBack, pageForth, position, first, last };
void scrollDown(VX_INSTANCE& instance, ScrollTo where, int position = 0);  // pixels of the report
void scrollAcross(VX_INSTANCE& instance, ScrollTo where, bool rightPane = false, int position = 0);

// A row far from all that are laid out is shown without waiting for those between. False when there is nothing to win.
bool jumpToRow(VX_INSTANCE& instance, int row);

// As programs count: a preview within the page that it shows. Beyond its ends come the pages beside it.
void scrollDownTo(VX_INSTANCE& instance, int position);

// Rows above the view go, or change their heights: the row at its top stays there. Before, and afterwards.
void holdFirstRow(VX_INSTANCE& instance, int goneFrom = 0, int goneTo = 0);
void showHeldRow(VX_INSTANCE& instance);
void scrollToRow(VX_INSTANCE& instance, int row);  // as far as needed; before painting, and nobody hears of it

// Preview: other pages, or the top of this one. False at the end.
bool turnPage(VX_INSTANCE& instance, int pages);
void showPageOf(VX_INSTANCE& instance, int row);
void turnAcross(VX_INSTANCE& instance, bool toEnd);  // of the pages side by side, where the report begins or ends

void changeStyle(VX_INSTANCE& instance, std::uint32_t style);  // of ReportStyle, and those of every window

void vxSetHSplitPosition(VX_INSTANCE& instance, int position);  // 0 and the window's width make it whole
bool vxPointOnSplitBar(VX_INSTANCE& instance, Point point);
void showSplitTrack(VX_INSTANCE& instance, std::optional<int> at);  // while the bar is dragged
void raiseSplitBars(VX_INSTANCE& instance);                         // above other windows in that of the report
