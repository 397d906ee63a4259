// Accessible objects for programs: handles for a report and its children, and a table of functions.
#include "orvex/accessible.h"

#include "engine/accessible/accessible.h"
#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/window/window.h"
#include "platform/windows/queue.h"

namespace {

// Lets programs explore a report and its children through handles and a table of plain functions.
// A program gets the table and a first handle from KR_CreateOrvexAccessible and passes handles
// back into the table. Functions that look into the report go through answer, which finds what a
// handle and a number mean, runs the work on it and turns exceptions into codes. Handles made on
// the way and last releases are told to the functions registered with vxListenToAccessibles.
enum { done = 0 };

// What a handle and the number of a child refer to: the report, one of its children, or an entry in the list of a
// child.
struct Meant {
    // Without a child the report itself is meant. An entry other than 0 occurs only together with
    // a child, so code that has a child may read both. The reference holds only while answer runs.
    VX_INSTANCE& instance;
    std::optional<AccessibleChild> child;
    int entry = 0;
};

// Finds the object, then runs the work with it and returns its code. The number depends on the
// handle: 3 means the third child for the handle of a report, but the third entry for the handle
// of a child.
template <class Work>
int answer(VX_HANDLE handle, int number, Work work) {
    try {
        const std::optional<FoundAccessible> found = findAccessible(handle);
        if (!found) return VX_ACC_FAILED;
        // Lives until the work has returned, so all of the work happens inside one operation
        // started by the host.
        const Operation operation(*found->instance, Operation::StartedBy::host);
        Meant meant{*found->instance, found->child};
        if (number != 0 && !meant.child) {
            meant.child = childOf(meant.instance, number);
            if (!meant.child) return VX_ACC_BAD_ARGUMENT;
        } else if (number != 0) {
            meant.entry = number;
            // Entries count from 1, and 0 never gets here, as it stands for the child itself.
            if (number < 0 || number > entryCount(meant.instance, *meant.child)) return VX_ACC_BAD_ARGUMENT;
        }
        return work(meant);
    } catch (const InstanceGone&) { return VX_ACC_FAILED; } catch (const std::exception& reason) {
        logFailure("accessible", reason);
        return VX_ACC_FAILED;
    }
}

int tell(const VX_INSTANCE& instance, const char16_t** to, const Text& text) {
    // A missing text and an empty one get the same answer, and the pointer stays null as the
    // caller set it.
    if (!text.given() || text.empty()) return VX_ACC_NOTHING;
    *to = copyForHost(instance, text);
    return done;
}

// Stores a text of an accessible object in `to`. If the object is the report itself, `ofReport` finds the text. For the
// other objects, `ofChild` finds it.
template <auto ofReport, auto ofChild>
int text(VX_HANDLE object, int child, const char16_t** to) {
    // Checked before the handle is looked up. The result is cleared next, so that it is null after
    // each failure that follows.
    if (!to) return VX_ACC_BAD_ARGUMENT;
    *to = nullptr;
    return answer(object, child, [&](const Meant& meant) {
        // A child's function gets the whole Meant, because its text may depend on the entry. The
        // report's function needs only the instance.
        return tell(meant.instance, to, meant.child ? ofChild(meant) : ofReport(meant.instance));
    });
}
// For texts that the report itself does not have: the missing text becomes VX_ACC_NOTHING in tell.
constexpr auto noText = [](VX_INSTANCE&) { return Text(); };
constexpr auto captionName = [](VX_INSTANCE& instance) { return nameIn(windowText(windowOf(instance))); };
constexpr auto captionKey = [](VX_INSTANCE& instance) { return shortcutIn(windowText(windowOf(instance))); };

// The counterpart of text for numbers. Here 0 is a proper answer, so the code is done whenever the
// object is found.
template <auto ofReport, auto ofChild>
int number(VX_HANDLE object, int child, int* to) {
    if (!to) return VX_ACC_BAD_ARGUMENT;
    *to = 0;
    return answer(object, child, [&](const Meant& meant) {
        *to = meant.child ? ofChild(meant.instance, *meant.child, meant.entry) : ofReport(meant.instance);
        return int{done};
    });
}
int stateOfReport(VX_INSTANCE& instance) { return isVisible(windowOf(instance)) ? 0 : stateInvisible; }
int roleOfReport(VX_INSTANCE&) { return static_cast<int>(AccessibleRole::client); }

// Only repeated bands have a row of their own; a child in another band reports 0, whatever row it
// carries.
int rowOf(const AccessibleChild& child) { return isRepeated(child.band) ? child.row : 0; }

// Answers without looking at the handle, so even an unknown one gets VX_ACC_NOTHING.
int noHelp(VX_HANDLE, int, const char16_t** to) {
    if (to) *to = nullptr;
    return VX_ACC_NOTHING;
}

// Notifies the listeners of an event. If one of them destroys the report, the function that caused the event succeeds
// all the same.
void tellListeners(VX_INSTANCE& instance, AccessibleEvent news, int child) {
    // The result is dropped on purpose; the lambda returns true only because recover wants a
    // value.
    recover(false, [&] {
        tellAccessible(instance, news, child);
        return true;
    });
}

// Returns a handle for a child, or for the report itself. If this is a new handle, the listeners are notified.
void hand(VX_INSTANCE& instance, const std::optional<AccessibleChild>& child, VX_HANDLE* to) {
    // Has to be asked before the handle is made, since afterwards the object is always kept.
    const bool isNew = child ? !isChildKept(instance, *child) : !isReportKept(instance);
    *to = child ? keepChild(instance, *child) : keepReport(instance);
    // Listeners are told after the handle is stored, so the caller has it even if one of them
    // fails. The number 0 stands for the report.
    if (isNew) tellListeners(instance, AccessibleEvent::created, child ? idOf(instance, *child) : 0);
}

// An empty child means that nothing was found. This differs from hand, where it means the report
// itself, so searches that may fail have to come through here.
int give(VX_INSTANCE& instance, const std::optional<AccessibleChild>& child, VX_HANDLE* to) {
    if (!child) return VX_ACC_NOTHING;
    hand(instance, child, to);
    return done;
}

int release(VX_HANDLE object) {
    const std::optional<ReleasedAccessible> gone = releaseAccessible(object);
    if (!gone) return VX_ACC_BAD_ARGUMENT;
    // Only the last release is news. The report may have gone before its handles, and then there
    // is nobody to tell about.
    VX_INSTANCE* const instance = gone->isLast ? findInstance(gone->report) : nullptr;
    if (instance) tellListeners(*instance, AccessibleEvent::destroyed, gone->id);
    return done;
}

int parentOfObject(VX_HANDLE object, VX_HANDLE* parent) {
    if (!parent) return VX_ACC_BAD_ARGUMENT;
    *parent = 0;
    return answer(object, 0, [&](const Meant& meant) {
        // The parent of the report is a window, which has no accessible object here.
        if (!meant.child) return int{VX_ACC_NOTHING};
        // The empty braces stand for the report, which is the parent of each child.
        hand(meant.instance, {}, parent);
        return int{done};
    });
}

int countOfChildren(VX_HANDLE object, int* count) {
    if (!count) return VX_ACC_BAD_ARGUMENT;
    *count = 0;
    return answer(object, 0, [&](const Meant& meant) {
        *count = meant.child ? entryCount(meant.instance, *meant.child) : childCount(meant.instance);
        // A child without entries answers VX_ACC_NOTHING, but a report without children answers
        // done with a count of 0.
        return meant.child && *count == 0 ? int{VX_ACC_NOTHING} : int{done};
    });
}

int childCalled(VX_HANDLE object, int child, VX_HANDLE* found) {
    if (!found) return VX_ACC_BAD_ARGUMENT;
    *found = 0;
    return answer(object, child, [&](const Meant& meant) {
        // The number 0 would mean the object itself, which is not one of its children.
        if (child == 0) return int{VX_ACC_BAD_ARGUMENT};
        // An entry has no handle of its own. Since a child's handle turns the number into an
        // entry, only a report's handle can yield a child here.
        return meant.entry ? int{VX_ACC_NOTHING} : give(meant.instance, meant.child, found);
    });
}

// Climbs from the window through its parents. The window around counts as within itself, and
// reaching the top without meeting it ends with 0.
bool isWithin(WindowHandle window, WindowHandle around) {
    while (window && window != around) window = parentOf(window);
    return window != 0;
}

int focusOf(VX_HANDLE object, VX_HANDLE* focus) {
    if (!focus) return VX_ACC_BAD_ARGUMENT;
    *focus = 0;
    return answer(object, 0, [&](const Meant& meant) {
        // The focus may be in a window inside that of the report, so the parents are searched too.
        if (!isWithin(focusWindow(), windowOf(meant.instance))) return int{VX_ACC_NOTHING};
        const auto current = childWithFocus(meant.instance);
        // Asked about a child that does not have the focus, the function succeeds with a handle of
        // 0.
        if (meant.child && meant.child != current) return int{done};
        // If the focus is in the report but on no child, this hands out the report itself.
        hand(meant.instance, current, focus);
        return int{done};
    });
}

int noSelection(VX_HANDLE, VX_HANDLE* selection) {
    if (selection) *selection = 0;
    return VX_ACC_NO_MEMBER;
}

int location(VX_HANDLE object, int* left, int* top, int* width, int* height, int child) {
    if (!left || !top || !width || !height) return VX_ACC_BAD_ARGUMENT;
    return answer(object, child, [&](const Meant& meant) {
        // The place of an entry is that of its whole child, as the entry is not looked at here.
        const Rect place = meant.child ? placeOf(meant.instance, *meant.child) : windowRect(windowOf(meant.instance));
        *left = place.left;
        *top = place.top;
        *width = place.width();
        *height = place.height();
        return int{done};
    });
}

int navigate(VX_HANDLE object, int way, int start, VX_HANDLE* end) {
    if (!end) return VX_ACC_BAD_ARGUMENT;
    *end = 0;
    return answer(object, 0, [&](const Meant& meant) {
        const bool isStep = way == VX_ACC_NEXT || way == VX_ACC_PREVIOUS;
        const bool isOfChildren = way == VX_ACC_FIRST_CHILD || way == VX_ACC_LAST_CHILD;
        // Only the report has children to go to; a child can only step to its neighbours.
        if ((!isStep && !isOfChildren) || (isOfChildren && meant.child)) return int{VX_ACC_NOTHING};
        // A start other than 0 makes sense only with the handle of the report, as a child's handle
        // already says where to start.
        if (meant.child && start != 0) return int{VX_ACC_NOTHING};
        const auto from = meant.child || start == 0 ? meant.child : childOf(meant.instance, start);
        // The report has no neighbours, so a step needs a child to start from: either the handle
        // or the start names it.
        if (isStep && !from) return int{VX_ACC_NOTHING};
        // The cast requires AccessibleDirection to use the same numbers as the VX_ACC_ ways.
        return give(meant.instance, goFrom(meant.instance, from, static_cast<AccessibleDirection>(way)), end);
    });
}

bool isInside(const Rect& place, Point point) {  // including the edges
    // As the edges count, a point on the edge shared by two children is inside both.
    return point.x >= place.left && point.x <= place.right && point.y >= place.top && point.y <= place.bottom;
}

int hitTest(VX_HANDLE object, int x, int y, VX_HANDLE* found) {
    if (!found) return VX_ACC_BAD_ARGUMENT;
    *found = 0;
    return answer(object, 0, [&](const Meant& meant) {
        const Point point{x, y};
        // The handle of a child tests only that child and never leads to another one.
        if (meant.child)
            return isInside(placeOf(meant.instance, *meant.child), point) ? give(meant.instance, meant.child, found)
                                                                          : int{VX_ACC_NOTHING};
        if (!isInside(windowRect(windowOf(meant.instance)), point)) return int{VX_ACC_NOTHING};
        const auto child = childAt(meant.instance, point);
        // A point in the window but on no child belongs to the report, so an empty child is meant
        // here.
        hand(meant.instance, child, found);
        return int{done};
    });
}

int doAction(VX_HANDLE object, int child) {
    return answer(object, child, [&](const Meant& meant) {
        // An object without a name for its action has no action. That is a different answer from
        // an action that was tried and did not succeed.
        const bool hasAction = meant.child && !actionOf(meant.instance, *meant.child, meant.entry).empty();
        if (!hasAction) return int{VX_ACC_NO_MEMBER};
        return act(meant.instance, *meant.child, meant.entry) ? int{done} : int{VX_ACC_NOTHING};
    });
}

// Runs a function that tests a child. Returns 0 if the test is true, 1 if it is false, or an error code.
template <class Test>
int outside(VX_HANDLE object, Test test) {
    return answer(object, 0, [&](const Meant& meant) {
        // The table names ask whether something is outside, so the test asks the opposite and its
        // result is turned round. The report itself cannot be tested.
        return meant.child ? int{!test(meant.instance, *meant.child)} : int{VX_ACC_NO_MEMBER};
    });
}

int currentItemChild(VX_HANDLE object, VX_HANDLE* child) {
    if (!child) return VX_ACC_BAD_ARGUMENT;
    *child = 0;
    // If there is no current child, give answers VX_ACC_NOTHING and the handle stays 0.
    return answer(object, 0,
                  [&](const Meant& meant) { return give(meant.instance, currentChild(meant.instance), child); });
}

// Callers get the address of this table, so it has to last as long as the program, as a constant
// of the namespace does. The initializers must follow the order of the members in the struct.
constexpr VX_ACCESSIBLE_TABLE table = {
    .Release = release,
    .get_accParent = parentOfObject,
    .get_accChildCount = countOfChildren,
    .get_accChild = childCalled,
    .get_accName = text<captionName, [](const Meant& m) { return nameOf(m.instance, *m.child, m.entry); }>,
    .get_accValue = text<noText, [](const Meant& m) { return m.entry ? Text() : valueOf(m.instance, *m.child); }>,
    .get_accDescription =
        text<noText, [](const Meant& m) { return m.entry ? Text() : descriptionOf(m.instance, *m.child); }>,
    .get_accRole = number<roleOfReport, roleOf>,
    .get_accState = number<stateOfReport, stateOf>,
    .get_accHelp = noHelp,
    .get_accHelpTopic =
        [](VX_HANDLE object, const char16_t** file, int child, int* topic) {
            // The topic is cleared here because noHelp knows only about the file.
            if (topic) *topic = 0;
            return noHelp(object, child, file);
        },
    .get_accKeyboardShortcut =
        text<captionKey, [](const Meant& m) { return shortcutOf(m.instance, *m.child, m.entry); }>,
    .get_accFocus = focusOf,
    .get_accSelection = noSelection,
    .get_accDefaultAction = text<noText, [](const Meant& m) { return actionOf(m.instance, *m.child, m.entry); }>,
    .accSelect = [](VX_HANDLE, int, int) { return int{VX_ACC_NOTHING}; },
    .accLocation = location,
    .accNavigate = navigate,
    .accHitTest = hitTest,
    .accDoDefaultAction = doAction,
    .put_accName = [](VX_HANDLE, int, const char16_t*) { return int{VX_ACC_NOT_IMPLEMENTED}; },
    .put_accValue = [](VX_HANDLE, int, const char16_t*) { return int{VX_ACC_NO_MEMBER}; },
    .GetChildId =
        [](VX_HANDLE object, int* id) {
            // The report answers 0, the same number that stands for it when listeners are told of
            // an event.
            return number<[](VX_INSTANCE&) { return 0; },
                          [](VX_INSTANCE& i, const AccessibleChild& c, int) { return idOf(i, c); }>(object, 0, id);
        },
    .GetGraphicObject =
        [](VX_HANDLE object, const char16_t** name) {
            // Reads the child without a check, which holds because text calls this function only
            // if there is one. The report gets no name.
            return text<noText, [](const Meant& m) { return m.child->object->name; }>(object, 0, name);
        },
    .GetChildRow =
        [](VX_HANDLE object, int* row) {
            return number<[](VX_INSTANCE&) { return 0; },
                          [](VX_INSTANCE&, const AccessibleChild& c, int) { return rowOf(c); }>(object, 0, row);
        },
    .IsOutsideRect =
        [](VX_HANDLE object, int left, int top, int right, int bottom) {
            return outside(object, [&](VX_INSTANCE& instance, const AccessibleChild& child) {
                const Rect place = placeOf(instance, child);
                // True if the rectangles meet, even at an edge: a child from 10 to 20 meets an
                // area from 0 to 10.
                return right >= place.left && place.right >= left && bottom >= place.top && place.bottom >= top;
            });
        },
    .IsNotCell =
        [](VX_HANDLE object, int row, int column) {
            return outside(object, [&](VX_INSTANCE&, const AccessibleChild& child) {
                const auto* shown = as<VX_GOB_COLUMN>(child.object);
                // The row goes through rowOf, so a column outside the repeated bands matches only
                // row 0.
                return shown && shown->column == column && rowOf(child) == row;
            });
        },
    .IsOutsidePoint =
        [](VX_HANDLE object, int x, int y) {
            return outside(object, [&](VX_INSTANCE& instance, const AccessibleChild& child) {
                return isInside(placeOf(instance, child), {x, y});
            });
        },
    .IsOutsideClientArea =
        [](VX_HANDLE object) {
            return outside(object, [&](VX_INSTANCE& instance, const AccessibleChild& child) {
                // The test is true while the child is on the screen, so the function answers 0
                // then and 1 once it is off.
                return !(stateOf(instance, child, 0) & stateOffScreen);
            });
        },
    .GetCurrentItemChild = currentItemChild,
    .GetChildOverWindow =
        [](VX_HANDLE object, VX_HANDLE window, VX_HANDLE* child) {
            if (!isWindow(window)) return int{VX_ACC_BAD_ARGUMENT};
            const Rect place = windowRect(window);
            // Only the middle of the window counts: one that reaches from 100 to 300 is looked up
            // at 200, even if it covers several children.
            return hitTest(object, (place.left + place.right) / 2, (place.top + place.bottom) / 2, child);
        },
    .GetCurrentItemChildId =
        [](VX_HANDLE object, int* id) {
            // The number is preset to -1 and not to 0, since 0 would mean the report.
            if (!id) return int{VX_ACC_BAD_ARGUMENT};
            *id = -1;
            return answer(object, 0, [&](const Meant& meant) {
                const auto current = currentChild(meant.instance);
                if (!current) return int{VX_ACC_NOTHING};
                *id = idOf(meant.instance, *current);
                return int{done};
            });
        },
};

void pass(WindowHandle window, AccessibleEvent news, int child);
// One list for the whole program, made when it is first asked for.
std::vector<VX_ACCESSIBLE_FUNC>& functions() {
    static std::vector<VX_ACCESSIBLE_FUNC> all;
    return all;
}
void pass(WindowHandle window, AccessibleEvent news, int child) {
    // Goes through a copy, because a listener may add or remove functions while it is called,
    // which would invalidate the iterators. A function removed during the round may still be
    // called once.
    for (const VX_ACCESSIBLE_FUNC function : std::vector(functions())) function(window, static_cast<int>(news), child);
}

}  // namespace

int KR_CreateOrvexAccessible(VX_HANDLE window, VX_ACCESSIBLE* report) {
    VX_INSTANCE* const instance = instanceBehind(window);
    // The answer is done here as well, with the report argument left untouched, so the code alone
    // does not tell whether an object was handed out.
    if (!report || !instance || !windowOf(*instance)) return done;
    startAccessibles();
    report->table = &table;
    // The handle is that of the report itself; the caller gives it back through Release in the
    // table.
    hand(*instance, {}, &report->object);
    return done;
}

int vxListenToAccessibles(VX_ACCESSIBLE_FUNC function, int listens) {
    if (!function) return VX_ACC_BAD_ARGUMENT;
    // Removing first serves both cases: a function that stops listening is gone, and one that
    // registers twice is still called only once.
    std::erase(functions(), function);
    if (listens) functions().push_back(function);
    startAccessibles();
    // The events are connected only while the list has a function in it, so this has to come after
    // the list is changed.
    listenToAccessibles(pass, !functions().empty());
    return done;
}
