// A report within the tree that screen readers are told of.
#include "platform/windows/spoken.h"
#include "engine/accessible/accessible.h"
#include "engine/edit/edit.h"
#include "engine/edit/list_control.h"
#include "engine/edit/state.h"
#include "engine/rows/rows.h"

namespace {

// Makes a copy that owns its characters, so an answer no longer depends on the Text once the work
// has returned.
std::u16string given(const Text& text) { return std::u16string(text.view()); }

// Answers about a part or its report, while both are there.
template <class Result, class Work>
Result ask(const SpokenObject& object, Result gone, Work work) {
    // The two catches decide how failures end: a report that goes away during the work gives
    // `gone` silently, while other standard exceptions are logged first. Either way the caller
    // gets an ordinary answer.
    try {
        FoundAccessible found;
        // Part 0 stands for the report itself. It is found by its window, and the work gets an
        // empty child. Any other part is looked up by its number. If neither way finds an
        // instance, the work does not run.
        if (!object.part)
            found.instance = reportIn(object.window);
        else if (const auto part = findAccessible(object.part))
            found = *part;
        if (!found.instance) return gone;
        // Made before the work and kept until it has returned, so that all of the work runs within
        // one operation.
        const Operation operation(*found.instance, Operation::StartedBy::host);
        return work(*found.instance, found.child);
    } catch (const InstanceGone&) { return gone; } catch (const std::exception& reason) {
        logFailure("accessible", reason);
        return gone;
    }
}
using Child = std::optional<AccessibleChild>;

// Turns a child into something that can be handed out. keepChild supplies the part number by which
// `ask` finds the child again, and letGo gives that number back. Entry 0 is the part itself, and
// the entries of its list count from 1. Without a child the result is empty, which callers can
// test for.
SpokenObject give(VX_INSTANCE& instance, const Child& child, int entry = 0) {
    if (!child) return {};
    return {windowOf(instance), keepChild(instance, *child), entry};
}

// A text says what it shows, unless it was given another name.
Text spokenName(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    const bool isShown = child.object->kind == ObjectKind::text || child.object->kind == ObjectKind::compute;
    // An empty value falls through to nameOf, so a text that shows nothing still gets the name it
    // would otherwise have.
    if (isShown && !child.object->accessible.name)
        if (Text shown = valueOf(instance, child); !shown.empty()) return shown;
    return nameOf(instance, child, entry);
}

int spokenState(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    int state = stateOf(instance, child, entry);
    const auto* column = as<VX_GOB_COLUMN>(child.object);
    // An entry can take the focus in any case, a column only if it can be edited in this very row.
    // For other objects the answer of stateOf stands.
    if (entry > 0 || (column && canBeEdited(instance, *column, child.row))) state |= stateFocusable;
    if (entry > 0 && !(state & stateInvisible) && !isListOpen(instance))
        state |= stateSelected;  // a closed list shows it
    // isListOpen is asked of the whole report, so isCurrent is needed to keep every other part
    // from being told as expanded too. The state belongs to the part, not to its entries.
    if (entry == 0 && isCurrent(instance, child) && isListOpen(instance)) state |= stateExpanded;
    return state;
}

// Answers for reports what PaintedParts asks. It has no fields: the window, part and entry in a
// SpokenObject are all there is to find something by. Most calls therefore go through `ask`, and
// their fallback values are what a caller sees once the report has gone.
class ReportParts final : public PaintedParts {
public:
    bool areIn(std::uintptr_t window) override { return reportIn(window) != nullptr; }
    void begin() override {
        startAccessibles();
        listenToAccessibles(
            [](WindowHandle window, AccessibleNews news, int id) {
                if (news != AccessibleNews::stateChanged) return;  // the focus is looked for in all windows
                // The news has only a window and an id, so the child is looked up here and handed
                // out through `give` like any other. `changed` stays empty if the report has gone
                // or the id finds no child.
                const SpokenObject changed = ask({window}, SpokenObject(), [&](VX_INSTANCE& instance, const Child&) {
                    return give(instance, childOf(instance, id));
                });
                // Told after `ask` has returned, and so outside the operation on the report.
                if (changed) speakOfState(changed);
            },
            true);
    }

    // Without a child the report as a whole is described, from the text, visibility and rectangle
    // of its window. No result at all means that the object is no longer there.
    std::optional<Spoken> tell(const SpokenObject& object) override {
        return ask(object, std::optional<Spoken>(), [&](VX_INSTANCE& instance, const Child& child) {
            const WindowHandle window = windowOf(instance);
            if (!child)
                return std::optional(Spoken{.name = given(nameIn(windowText(window))),
                                            .role = static_cast<int>(AccessibleRole::client),
                                            .state = isVisible(window) ? 0 : int{stateInvisible},
                                            .place = windowRect(window)});
            const int entry = object.entry;
            // The list can have become shorter since the entry was handed out: entry 4 of a list
            // with 3 entries gets no answer. Entry 0 passes, as it is the part itself.
            if (entry > entryCount(instance, *child) && entry > 0) return std::optional<Spoken>();
            // An entry has its own name, shortcut, action, role and state, but no description, and
            // its place is that of the whole part.
            return std::optional(Spoken{.name = given(spokenName(instance, *child, entry)),
                                        .description = entry ? u"" : given(descriptionOf(instance, *child)),
                                        .shortcut = given(shortcutOf(instance, *child, entry)),
                                        .action = given(actionOf(instance, *child, entry)),
                                        .role = roleOf(instance, *child, entry),
                                        .state = spokenState(instance, *child, entry),
                                        .place = placeOf(instance, *child)});
        });
    }

    // What is being typed stands in the edit, everything else in the row.
    std::optional<SpokenText> textOf(const SpokenObject& object) override {
        // Texts, computed values and columns have a text, except columns edited through a
        // MarkEdit. Having no text is an empty optional, which is different from a text without
        // characters.
        return ask(object, std::optional<SpokenText>(), [&](VX_INSTANCE& instance, const Child& child) {
            const auto* column = child ? as<VX_GOB_COLUMN>(child->object) : nullptr;
            const bool isText =
                child && (child->object->kind == ObjectKind::text || child->object->kind == ObjectKind::compute ||
                          (column && !as<MarkEdit>(column->edit)));
            if (!isText || object.entry) return std::optional<SpokenText>();
            // The edit belongs to the current item only. For any other column its text would be
            // that of the wrong item, so those are read from the row.
            const WindowHandle edit = column && isCurrent(instance, *child) ? editControl(instance) : 0;
            return std::optional(edit ? typedText(edit) : SpokenText{given(valueOf(instance, *child))});
        });
    }
    void select(const SpokenObject& object, int start, int end) override {
        // The true and false are there because `ask` needs a result; nobody reads them. A part
        // that is not current is left alone, because the edit does not show its text.
        ask(object, false, [&](VX_INSTANCE& instance, const Child& child) {
            if (child && isCurrent(instance, *child)) selectInEdit(editControl(instance), {start, end});
            return true;
        });
    }

    int childCount(const SpokenObject& object) override {
        if (object.entry) return 0;
        // The report counts its children and a part counts the entries of its list. The `::` is
        // needed to reach the function outside the class, which has the same name.
        return ask(object, 0, [](VX_INSTANCE& instance, const Child& child) {
            return child ? entryCount(instance, *child) : ::childCount(instance);
        });
    }
    // Numbers count from 0 here, but ids and entries count from 1. Number 0 of the report is the
    // child with id 1, and number 2 of a list is entry 3. Entries have no children.
    SpokenObject child(const SpokenObject& object, int number) override {
        return ask(object, SpokenObject(), [&](VX_INSTANCE& instance, const Child& child) {
            if (!child) return give(instance, childOf(instance, number + 1));
            const bool exists = number >= 0 && number < entryCount(instance, *child);
            return exists && !object.entry ? give(instance, child, number + 1) : SpokenObject();
        });
    }
    // The way back from `child`: id 1 gives number 0. The report itself has no number and gives
    // -1, as does a part that has gone.
    int numberOf(const SpokenObject& object) override {
        return ask(object, -1,
                   [](VX_INSTANCE& instance, const Child& child) { return child ? idOf(instance, *child) - 1 : -1; });
    }
    SpokenObject parentOf(const SpokenObject& object) override {
        // A part belongs directly to the report, which needs only the window and no lookup. The
        // parent of an entry is its part, so `give` is called below without the entry number.
        if (!object.entry) return {object.window};
        return ask(object, SpokenObject{object.window},
                   [](VX_INSTANCE& instance, const Child& child) { return give(instance, child); });
    }
    SpokenObject childAt(const SpokenObject& object, Point onScreen) override {
        // Only the report searches for what is at a point. A part gives nothing, so the search
        // does not go down to entries.
        if (object.part) return {};
        return ask(object, SpokenObject(),
                   [&](VX_INSTANCE& instance, const Child&) { return give(instance, ::childAt(instance, onScreen)); });
    }
    // In an open list, people are where its mark is, unless they type.
    SpokenObject focusIn(const SpokenObject& window) override {
        // The window comes back unchanged if there is no current child or the report has gone, so
        // the focus then counts as being on the report.
        return ask(window, window, [&](VX_INSTANCE& instance, const Child&) {
            const Child current = currentChild(instance);
            if (!current) return window;
            const bool isInList = isListOpen(instance) && !allowsTyping(instance);
            const auto list = isInList ? currentList(instance) : nullptr;
            // The list counts its chosen entry from 0, so 2 becomes entry 3. Without a list the
            // entry is 0, and the focus is on the part.
            return give(instance, current, list ? list->chosen() + 1 : 0);
        });
    }

    void takeFocus(const SpokenObject& object) override {
        ask(object, false, [&](VX_INSTANCE& instance, const Child& child) {
            // For a column the report must first go to that item. If it refuses, the window does
            // not get the focus either. Other parts, and the report itself, need no such move.
            if (child && as<VX_GOB_COLUMN>(child->object) && !goToItem(instance, *child)) return false;
            setFocus(windowOf(instance));
            return true;
        });
    }
    void act(const SpokenObject& object) override {
        ask(object, false,
            [&](VX_INSTANCE& instance, const Child& child) { return child && ::act(instance, *child, object.entry); });
    }
    // Does not go through `ask`, so the number is given back even if the report has gone.
    void letGo(const SpokenObject& object) override { letGoOfAccessible(object.part); }
};

}  // namespace

void speakOfReports() {
    // Static, so that the object is still there after this function has returned.
    static ReportParts parts;
    speakOfParts(parts);
}
