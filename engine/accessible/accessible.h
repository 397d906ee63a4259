// Makes reports accessible. Screen readers and programs see a report as a tree of objects, with their roles, texts,
// states and actions.
//
// A report has a child for each of its objects. In bands that are repeated, there is a child for each row. If several
// rows are side by side, each row has the objects that show it. Each button of a radio button column is a child, too.
// Children count from 1, in this order: foreground and headers; then row by row the group headers, the detail band and
// the group trailers; then summary, footer and background. Children are not stored. Their numbers are computed from
// counts, so a million rows cost nothing. The entries of a drop-down list are children of their column.
//
// Screen readers also get the children of nested reports, as children of the object that shows the nested report. They
// read a rich text report as one text.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "platform/draw/geometry.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/window.h"

#include <optional>

// Programs use the same codes. That is also true for roles, states and directions.
enum class ChildBand : std::uint8_t {
    foreground,
    header,
    detail,
    groupHeader,
    groupTrailer,
    footer,
    summary,
    background
};

constexpr bool isRepeated(ChildBand band) {
    return band == ChildBand::detail || band == ChildBand::groupHeader || band == ChildBand::groupTrailer;
}

struct AccessibleChild {
    VX_GOB* object = nullptr;
    ChildBand band = ChildBand::detail;
    int row = 0;      // from 0; if the band is not repeated, the row that it shows
    int button = -1;  // the number of the radio button, from 0; -1 for others
    bool operator==(const AccessibleChild&) const = default;
};
void followBand(VX_INSTANCE& instance, AccessibleChild& child);  // if the band is not repeated, updates the row

int childCount(VX_INSTANCE& instance);
std::optional<AccessibleChild> childOf(VX_INSTANCE& instance, int id);
int idOf(VX_INSTANCE& instance, const AccessibleChild& child);  // 0 if there is no such child
std::optional<AccessibleChild> childAt(VX_INSTANCE& instance, Point onScreen);
std::optional<AccessibleChild> currentChild(VX_INSTANCE& instance);  // the current item
// If the user chooses rows instead of items: the first text of the current row. Otherwise empty.
std::optional<AccessibleChild> chosenRowChild(VX_INSTANCE& instance);
// The current item, or a document that is being edited in its row.
std::optional<AccessibleChild> childWithFocus(VX_INSTANCE& instance);
bool isCurrent(VX_INSTANCE& instance, const AccessibleChild& child);  // true for all radio buttons of the current item

// The handle of a report or of one of its children. It must be released as often as it was returned. The same child has
// the same handle each time. The handle of a child belongs to its object and its row, even if these have moved.
using AccessibleHandle = std::uintptr_t;
AccessibleHandle keepReport(VX_INSTANCE& instance);
bool isReportKept(const VX_INSTANCE& instance);
bool isChildKept(VX_INSTANCE& instance, const AccessibleChild& child);
// If the report is nested, `around` is the handle of the object that shows it. The child is then found only while the
// report is entered for the row of that object.
AccessibleHandle keepChild(VX_INSTANCE& instance, const AccessibleChild& child, AccessibleHandle around = 0);
AccessibleHandle retainAccessible(AccessibleHandle handle);  // 0 if there is no such handle
AccessibleHandle objectAround(AccessibleHandle handle);      // 0 for children of the outermost report
WindowHandle windowShowing(VX_INSTANCE& instance);           // 0 while a nested report has no position in the window

struct FoundAccessible {
    VX_INSTANCE* instance = nullptr;
    std::optional<AccessibleChild> child;  // empty for the report itself
};
// Returns std::nullopt if the report, the object or the row is gone.
std::optional<FoundAccessible> findAccessible(AccessibleHandle handle);

struct ReleasedAccessible {
    InstanceHandle report = 0;
    int id = 0;  // the number of the child when its handle was made
    bool isLast = false;
};
// Returns std::nullopt if there is no such handle.
std::optional<ReleasedAccessible> releaseAccessible(AccessibleHandle handle);

// The properties of a child. `entry` is an entry of its list, from 1, or 0 for the child itself. A null text means that
// there is none.
int entryCount(VX_INSTANCE& instance, const AccessibleChild& child);
int chosenEntry(VX_INSTANCE& instance, const AccessibleChild& child);  // the one that the item contains; 0 for none
Text nameOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text valueOf(VX_INSTANCE& instance, const AccessibleChild& child);
Text descriptionOf(VX_INSTANCE& instance, const AccessibleChild& child);
int roleOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
int stateOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text shortcutOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text actionOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Rect placeOf(VX_INSTANCE& instance, const AccessibleChild& child);  // on the screen

// The name and the shortcut in a caption such as "&Save"
Text nameIn(std::u16string_view caption);
Text shortcutIn(std::u16string_view caption);

// Does what a click would do. Returns false if there is nothing to do, or if it is not possible now.
bool act(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
bool goToItem(VX_INSTANCE& instance, const AccessibleChild& column);  // false if the current item could not be left

enum class AccessibleDirection { next = 5, previous, firstChild, lastChild };
std::optional<AccessibleChild> goFrom(VX_INSTANCE& instance, const std::optional<AccessibleChild>& start,
                                      AccessibleDirection way);

// Events. A listener gets the window, and the number of a child of its report, or 0 for the report itself.
enum class AccessibleEvent { created = 0x8000, destroyed = 0x8001, focused = 0x8005, stateChanged = 0x800A };
using AccessibleListener = void (*)(WindowHandle window, AccessibleEvent event, int child);
void listenToAccessibles(AccessibleListener listener, bool listens);
void tellAccessible(VX_INSTANCE& instance, AccessibleEvent event, int child);
void startAccessibles();  // events of items are sent from then on

// Shows reports to screen readers, besides other windows. Call this before the first report is shown.
void exposeReportsToScreenReaders();
