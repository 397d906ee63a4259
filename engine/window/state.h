// The state of the window of a report, and functions that only this folder and tests use.
#pragma once

#include "engine/layout/bands.h"
#include "engine/rows/rows.h"
#include "engine/window/delegates.h"
#include "engine/window/window.h"
#include "platform/windows/queue.h"

#include <memory>
#include <optional>
#include <unordered_map>

struct WindowState : WindowDelegates {
    WindowHandle window = 0;
    std::uint32_t style = 0;
    ScrollLimits limits;
    // The program was notified of an estimated scroll position, and still has to be notified of the real one.
    bool isLikelyPlace = false;
    struct HeldRow {
        RowId id = 0;
        int above = 0;                    // how many pixels of the row are above the view
    } held;                               // see holdFirstRow()
    std::optional<int> limitAtDragStart;  // limits.down when the user began to drag the thumb
    struct Bars {
        bool down = false, across = false;
        friend bool operator==(const Bars&, const Bars&) = default;
    } bars;             // the scroll bars that are shown
    bool isOld = true;  // the scroll bars and positions have to be updated
    bool updatesBars = false;
    // How many paintings are running, one within the other. A painting can call the program, which may cause another
    // painting.
    int paintings = 0;
    // Another painting has run within the outer one. So what the outer one paints is out of date.
    bool wasPaintedWithin = false;
    // The window is being painted, or prepared for painting. Both can call the program.
    bool isPainted = false;
    bool isPaintDeferred = false;  // a painting was requested within another one, and has to wait
    int repeats = 0;               // the number of consecutive repeats of a painting; see Painting in procedure.cpp
    bool isClosing = false;
    int wheelRemainder = 0;
    WindowHandle pageTip = 0;  // shows the page number while the thumb is dragged in the preview
    // The pictures in pointer files. Null if a file can't be used as a pointer.
    std::unordered_map<Text, std::shared_ptr<const CursorPicture>> pointerFiles;

    // The scroll bars of a window that can be split. Such a window has no other scroll bars.
    struct Split {
        WindowHandle left = 0, right = 0, box = 0, down = 0, corner = 0;
    } split;

    WindowState();
    void close();

    bool has(std::uint32_t bits) const { return (style & bits) == bits; }
    bool isStoreOnly() const { return window == 0 || has(styleWithoutWindow); }
};
WindowState& windowState(VX_INSTANCE& instance);

// Registers what other subsystems need from the window, such as NotifyWindowDelegate. Called as soon as the window
// exists.
void connectWindowDelegates(VX_INSTANCE& instance);

void vxOnSetCursor(VX_INSTANCE& instance);  // sets the mouse pointer for what is under the mouse

// Handlers for messages of scroll bars and the mouse wheel
constexpr int barRange = 10000;  // the range of a scroll bar, however long the report is
void vxOnVScroll(VX_INSTANCE& instance, int code, int position);
void vxOnHScroll(VX_INSTANCE& instance, WindowHandle bar, int code, int position);
void vxOnMouseWheel(VX_INSTANCE& instance, int turned, bool zooms);
void createSplitBars(VX_INSTANCE& instance);
// Retrieves missing rows until they fill the window or, in the preview, the current page.
void fillView(VX_INSTANCE& instance);
