// What the window room keeps with a report, and how its files work together.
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
    bool isLikelyPlace = false;  // where the view is, as the host was told
    struct HeldRow {
        RowId id = 0;
        int above = 0;                    // its pixels above the view
    } held;                               // see holdFirstRow()
    std::optional<int> limitAtDragStart;  // the limit when somebody took hold of the bar's thumb
    struct Bars {
        bool down = false, across = false;
        friend bool operator==(const Bars&, const Bars&) = default;
    } bars;             // those that are shown
    bool isOld = true;  // bars and positions
    bool updatesBars = false;
    int paintings = 0;  // within each other: an expression or a document may call the host, who changes things
    bool wasPaintedWithin = false;  // so what the outer one paints is old
    bool isPainted = false;         // just now, or about to be: what that needs may call the program, too
    bool isPaintDeferred = false;   // another painting, until this one is over
    int repeats = 0;                // for that reason, one after the other
    bool isClosing = false;
    int wheelRemainder = 0;
    WindowHandle pageTip = 0;  // tells the page while the thumb of a preview is held
    std::unordered_map<Text, std::shared_ptr<const CursorPicture>> pointerFiles;  // null: there is no picture in it

    // Of a window that can be split: its own bars stand in place of the system's.
    struct Split {
        WindowHandle left = 0, right = 0, box = 0, down = 0, corner = 0;
    } split;

    WindowState();
    void close();

    bool has(std::uint32_t bits) const { return (style & bits) == bits; }
    bool isStoreOnly() const { return window == 0 || has(styleWithoutWindow); }
};
WindowState& windowState(VX_INSTANCE& instance);

// Connects the report with what this folder implements for lower ones. Called as soon as the window exists.
void connectWindowDelegates(VX_INSTANCE& instance);

void vxOnSetCursor(VX_INSTANCE& instance);  // shows the pointer that belongs where the mouse is

// Scrolling, from the messages of the bars
constexpr int barRange = 10000;  // from one end of a bar to the other, however long the report is
void vxOnVScroll(VX_INSTANCE& instance, int code, int position);
void vxOnHScroll(VX_INSTANCE& instance, WindowHandle bar, int code, int position);
void vxOnMouseWheel(VX_INSTANCE& instance, int turned, bool zooms);
void createSplitBars(VX_INSTANCE& instance);
void fillView(VX_INSTANCE& instance);  // with rows that are pending as long as there is room for them
