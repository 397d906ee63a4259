// A report for people who cannot see it: a tree of objects that tell what they are, what they show and what can be
// done.
//
// The report has a child for each of its objects: one for those of bands that stand once, and one for each row for the
// others. Where several rows stand side by side, each has the objects that show it. Each button of a radio button
// column is a child of its own. Children count from 1, in the order foreground, headers, row by row group headers,
// detail and group trailers, then summary, footer and background. Nothing is kept of them: a number is computed from
// counts, so a million rows cost nothing. The entries of a drop-down list are children of their column.
//
// Screen readers also hear what stands in nested reports, as children of the object that shows them, and read a letter
// as the text of its report.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "platform/draw/geometry.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/window.h"

#include <optional>

// The codes are those of hosts, and so are those of roles, states and directions.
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
    int row = 0;      // from 0; in bands that stand once the one that is painted there
    int button = -1;  // of radio buttons, from 0
    bool operator==(const AccessibleChild&) const = default;
};
void followBand(VX_INSTANCE& instance, AccessibleChild& child);  // to the row that its band shows now

int childCount(VX_INSTANCE& instance);
std::optional<AccessibleChild> childOf(VX_INSTANCE& instance, int id);
int idOf(VX_INSTANCE& instance, const AccessibleChild& child);  // 0: it is none
std::optional<AccessibleChild> childAt(VX_INSTANCE& instance, Point onScreen);
std::optional<AccessibleChild> currentChild(VX_INSTANCE& instance);  // the current item
// Where people go through rows and not through items: what the row shows first
std::optional<AccessibleChild> chosenRowChild(VX_INSTANCE& instance);
std::optional<AccessibleChild> childWithFocus(VX_INSTANCE& instance);  // the same, or a text that is written in its row
bool isCurrent(VX_INSTANCE& instance, const AccessibleChild& child);   // all buttons of the current item are

// The report or one of its children, as long as somebody keeps it. A child keeps to its object and its row, wherever
// they are now. Whoever asks for the same twice gets the same handle, and lets it go twice.
using AccessibleHandle = std::uintptr_t;
AccessibleHandle keepReport(VX_INSTANCE& instance);
bool isReportKept(const VX_INSTANCE& instance);
bool isChildKept(VX_INSTANCE& instance, const AccessibleChild& child);
// A report within others is found only while it is entered for the row that shows it. The object that does so is given.
AccessibleHandle keepChild(VX_INSTANCE& instance, const AccessibleChild& child, AccessibleHandle around = 0);
AccessibleHandle retainAccessible(AccessibleHandle handle);  // 0: nobody keeps it
AccessibleHandle objectAround(AccessibleHandle handle);      // 0 for children of the outermost report
WindowHandle windowShowing(VX_INSTANCE& instance);           // 0 while a report within others has no place in it

struct FoundAccessible {
    VX_INSTANCE* instance = nullptr;
    std::optional<AccessibleChild> child;  // none: the report itself
};
std::optional<FoundAccessible> findAccessible(AccessibleHandle handle);  // nothing: the report, object or row is gone

struct ReleasedAccessible {
    InstanceHandle report = 0;
    int id = 0;  // when it was first kept
    bool isLast = false;
};
std::optional<ReleasedAccessible> releaseAccessible(AccessibleHandle handle);  // nothing: nobody kept it

// What a child tells. Entries of a list count from 1, and 0 is the child itself. Texts that are not given are none.
int entryCount(VX_INSTANCE& instance, const AccessibleChild& child);
int chosenEntry(VX_INSTANCE& instance, const AccessibleChild& child);  // that the item holds; 0: none
Text nameOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text valueOf(VX_INSTANCE& instance, const AccessibleChild& child);
Text descriptionOf(VX_INSTANCE& instance, const AccessibleChild& child);
int roleOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
int stateOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text shortcutOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Text actionOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
Rect placeOf(VX_INSTANCE& instance, const AccessibleChild& child);  // on the screen

// "&Save" as a name and as a shortcut
Text nameIn(std::u16string_view caption);
Text shortcutIn(std::u16string_view caption);

// Does what a click would do. False: there is nothing to do, or not now.
bool act(VX_INSTANCE& instance, const AccessibleChild& child, int entry);
bool goToItem(VX_INSTANCE& instance, const AccessibleChild& column);  // false: people stay where they are

enum class AccessibleDirection { next = 5, previous, firstChild, lastChild };
std::optional<AccessibleChild> goFrom(VX_INSTANCE& instance, const std::optional<AccessibleChild>& start,
                                      AccessibleDirection way);

// News. Whoever listens is told of a window and a child of its report, 0 for the report itself.
enum class AccessibleEvent { created = 0x8000, destroyed = 0x8001, focused = 0x8005, stateChanged = 0x800A };
using AccessibleListener = void (*)(WindowHandle window, AccessibleEvent event, int child);
void listenToAccessibles(AccessibleListener listener, bool listens);
void tellAccessible(VX_INSTANCE& instance, AccessibleEvent event, int child);
void startAccessibles();  // news of items come from then on

// Screen readers are told of reports as well as of other windows. To be called before the first one is shown.
void exposeReportsToScreenReaders();
