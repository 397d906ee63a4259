// Makes reports accessible. Screen readers and programs see a report as a tree of accessible objects, with their roles,
// texts, states and actions.
//
// The accessible objects in a report are called its children. There are children for all objects of the report except
// lines, shapes and drawings. An object in the detail band is a separate child in each row, and an object in the header
// or trailer of a group is a separate child in each group. Any other object is one child. If several rows are side by
// side, each object belongs to the row whose values it shows. In a column of radio buttons, each button is a child, and
// the column itself is not. The entries of a drop-down list are children of their column.
//
// Children count from 1, in this order: foreground and headers; then row by row the group headers, the detail band and
// the group trailers; then summary, footer and background. Children are not stored. Their numbers are computed from
// counts, so a million rows cost nothing.
//
// Screen readers also get the children of nested reports, as children of the object that shows the nested report. In
// nested reports, they do not get the entries of drop-down lists. They read a rich text report as one text.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "platform/draw/geometry.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/window.h"

#include <optional>

// The kinds of bands in which the objects of a report can be.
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
    int row = 0;      // from 0; if the band is not repeated, the row whose values it shows
    int button = -1;  // the number of the radio button, from 0; -1 for other objects
    bool operator==(const AccessibleChild&) const = default;
};
// If the band of a child is not repeated for rows or groups, sets `child.row` to the row whose values the band shows
// now. For headers this is the first visible row, for the summary the last row, and for other bands the last visible
// row.
void followBand(VX_INSTANCE& instance, AccessibleChild& child);

int childCount(VX_INSTANCE& instance);
std::optional<AccessibleChild> childOf(VX_INSTANCE& instance, int id);
int idOf(VX_INSTANCE& instance, const AccessibleChild& child);  // 0 if there is no such child
std::optional<AccessibleChild> childAt(VX_INSTANCE& instance, Point onScreen);
std::optional<AccessibleChild> currentChild(VX_INSTANCE& instance);  // the current item
// If the user chooses whole rows instead of items, returns the first visible object of the current row that is a
// computed field or a column without radio buttons. Otherwise returns std::nullopt.
std::optional<AccessibleChild> chosenRowChild(VX_INSTANCE& instance);
// Returns the current item, or the document that the user is editing.
std::optional<AccessibleChild> childWithFocus(VX_INSTANCE& instance);
bool isCurrent(VX_INSTANCE& instance, const AccessibleChild& child);  // true for all radio buttons of the current item

// The handle of a report or of one of its children. Each call of keepReport(), keepChild() or retainAccessible() that
// returned the handle needs a call of releaseAccessible(). Until then, keepReport() and keepChild() return the same
// handle again for the same report or child. The handle of a child belongs to its object and its row, even if these
// have moved.
using AccessibleHandle = std::uintptr_t;
AccessibleHandle keepReport(VX_INSTANCE& instance);
bool isReportKept(const VX_INSTANCE& instance);
bool isChildKept(VX_INSTANCE& instance, const AccessibleChild& child);
// Returns the handle of `child`, an accessible object of the report `instance`. If this report is nested, `around` is
// the handle of the object that shows it in its parent. findAccessible() then finds `child` only while the nested
// report is entered (engine/data/nest.h).
AccessibleHandle keepChild(VX_INSTANCE& instance, const AccessibleChild& child, AccessibleHandle around = 0);
AccessibleHandle retainAccessible(AccessibleHandle handle);  // 0 if there is no such handle
AccessibleHandle objectAround(AccessibleHandle handle);      // 0 for children of the outermost report
// Returns the window that shows the report. For a nested report, returns the window of the outermost report, or 0 if no
// ChildInView (engine/layout/nested.h) gives the nested report a position there.
WindowHandle windowShowing(VX_INSTANCE& instance);

struct FoundAccessible {
    VX_INSTANCE* instance = nullptr;
    std::optional<AccessibleChild> child;  // empty for the report itself
};
// Returns the report and the child to which a handle belongs. Returns std::nullopt if the report, its window, the
// object, the row or the radio button is gone, or if the object has another name now. For a child of a nested report,
// call this only while an EnteredChild (engine/data/nest.h) exists for that report. Otherwise the result is
// std::nullopt, too.
std::optional<FoundAccessible> findAccessible(AccessibleHandle handle);

struct ReleasedAccessible {
    InstanceHandle report = 0;
    int id = 0;  // the number of the child when its handle was made
    bool isLast = false;
};
// Releases one of the references to a handle. Returns std::nullopt if there is no such handle.
std::optional<ReleasedAccessible> releaseAccessible(AccessibleHandle handle);

// The properties of a child. `entry` is the number of an entry in its drop-down list, from 1, or 0 for the child
// itself. A null text means that the child does not have this property.
int entryCount(VX_INSTANCE& instance, const AccessibleChild& child);
// Returns the number of the entry that has the value of the item, or 0 if there is none.
int chosenEntry(VX_INSTANCE& instance, const AccessibleChild& child);
Text nameOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text valueOf(VX_INSTANCE& instance, const AccessibleChild& child);
Text descriptionOf(VX_INSTANCE& instance, const AccessibleChild& child);
int roleOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
int stateOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text shortcutOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text actionOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Rect placeOf(VX_INSTANCE& instance, const AccessibleChild& child);  // on the screen

// Return the name and the shortcut for a caption. For "&Save" these are "Save" and "Alt+S".
Text nameIn(std::u16string_view caption);
Text shortcutIn(std::u16string_view caption);

// Carries out the action that actionOf() names, such as pressing a button or opening a list. Returns false if there is
// no action, or if the object cannot be used now. Returns true even if the action changes nothing, for example in a
// read-only report.
bool act(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
// Makes an item current, or the next one that can be edited. Returns false if the item is gone, or if the typed text
// was refused. Returns true even if the program refuses the change to another row.
bool goToItem(VX_INSTANCE& instance, const AccessibleChild& column);

// The values of this enum and of AccessibleEvent are the numbers that programs use (orvex/accessible.h).
enum class AccessibleDirection { next = 5, previous, firstChild, lastChild };
std::optional<AccessibleChild> goFrom(VX_INSTANCE& instance, const std::optional<AccessibleChild>& start,
                                      AccessibleDirection way);

// Events. A listener gets the window, and the number of a child of its report, or 0 for the report itself.
enum class AccessibleEvent { created = 0x8000, destroyed = 0x8001, focused = 0x8005, stateChanged = 0x800A };
using AccessibleListener = void (*)(WindowHandle window, AccessibleEvent event, int child);
void listenToAccessibles(AccessibleListener listener, bool listens);
void tellAccessible(VX_INSTANCE& instance, AccessibleEvent event, int child);
void startAccessibles();  // events of items are sent from then on

// Shows the objects of reports to screen readers, which otherwise get only the windows. Call this before the first
// report is shown.
void exposeReportsToScreenReaders();
