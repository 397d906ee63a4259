// Adds reports to the tree of objects that screen readers get.
#include "engine/accessible/accessible.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/edit/edit.h"
#include "engine/edit/in_place_document.h"
#include "engine/edit/list_control.h"
#include "engine/layout/layout.h"
#include "engine/layout/nested.h"
#include "engine/layout/viewport.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/richtext/richtext.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/controls.h"
#include "platform/windows/queue.h"

#include <functional>

namespace {

std::u16string given(const Text& text) { return std::u16string(text.view()); }

using Child = std::optional<AccessibleChild>;

bool isReport(const AccessibleChild& child) { return child.object->kind == ObjectKind::report; }

// Enters the nested report that an object shows. While a ReportWithin exists, the nested report contains the rows for
// the row of that object. If the object has a position in the window, the nested report is laid out there, too.
class ReportWithin {
public:
    ReportWithin(VX_INSTANCE& parent, const AccessibleChild& child)
        : scope_(parent, child.row), entered_(made(parent, child), *child.object, child.row) {
        if (entered_ && windowShowing(parent))
            place_.emplace(parent, static_cast<VX_GOB_REPORT&>(*child.object), child.row,
                           vxObjectClientRect(parent, *child.object, child.row));
    }
    explicit operator bool() const { return bool(entered_); }
    VX_INSTANCE& operator*() const { return *entered_; }

private:
    static VX_INSTANCE& made(VX_INSTANCE& parent, const AccessibleChild& child) {
        vxNestCreateChild(parent, static_cast<VX_GOB_REPORT&>(*child.object), child.row);
        return parent;
    }
    const EvaluationRow scope_;
    const EnteredChild entered_;
    std::optional<ChildInView> place_;
};

using Work = std::function<void(VX_INSTANCE& instance, const Child& child)>;

void findPart(AccessibleHandle part, const Work& work) {
    if (const AccessibleHandle around = objectAround(part))
        return findPart(around, [&](VX_INSTANCE& parent, const Child& object) {
            const ReportWithin report(parent, *object);
            if (const auto found = report ? findAccessible(part) : std::nullopt) work(*found->instance, found->child);
        });
    const auto found = findAccessible(part);
    if (!found) return;
    const Operation operation(*found->instance, Operation::StartedBy::host);
    work(*found->instance, found->child);
}

// `object` represents a report, or a child of a report. Calls `answer` with the report and, if there is one, the child.
// Returns `gone` if the report or the child no longer exists, or if an exception is thrown.
template <class Result, class Answer>
Result ask(const AccessibleObject& object, Result gone, Answer answer) {
    try {
        Result result = gone;
        const Work work = [&](VX_INSTANCE& instance, const Child& child) { result = answer(instance, child); };
        if (object.part) {
            findPart(object.part, work);
        } else if (VX_INSTANCE* const instance = reportIn(object.window)) {
            const Operation operation(*instance, Operation::StartedBy::host);
            work(*instance, {});
        }
        return result;
    } catch (const InstanceGone&) { return gone; } catch (const std::exception& reason) {
        logFailure("accessible", reason);
        return gone;
    }
}

// Calls `answer` with a report: the one that `object` represents, or the nested report that `object` shows. Returns
// `none` if there is no such report, or if an exception is thrown.
template <class Result, class Answer>
Result askReport(const AccessibleObject& object, Result none, Answer answer) {
    return ask(object, none, [&](VX_INSTANCE& instance, const Child& child) {
        if (!child) return answer(instance);
        if (!isReport(*child)) return none;
        const ReportWithin report(instance, *child);
        return report ? answer(*report) : none;
    });
}

// Makes the object by which screen readers know a child, or an entry of the child's drop-down list. If the child
// belongs to a nested report, `object` is the object that shows this report. Returns an empty object if there is no
// child.
AccessibleObject give(const AccessibleObject& object, VX_INSTANCE& instance, const Child& child, int entry = 0) {
    if (!child) return {};
    return {object.window, keepChild(instance, *child, isNestedChild(instance) ? object.part : 0), entry};
}

// Returns the name that screen readers get. For a text or computed field this is valueOf(), unless the value is empty
// or the definition sets a name for screen readers.
Text accessibleName(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    const bool isShown = child.object->kind == ObjectKind::text || child.object->kind == ObjectKind::compute;
    if (isShown && !child.object->accessible.name)
        if (Text shown = valueOf(instance, child); !shown.empty()) return shown;
    return nameOf(instance, child, entry);
}

// The state that screen readers get. Children of nested reports are read-only.
int accessibleState(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    int state = stateOf(instance, child, entry);
    if (isNestedChild(instance)) return state | stateReadOnly;
    const auto* column = as<VX_GOB_COLUMN>(child.object);
    if (entry > 0 || (column && canBeEdited(instance, *column, child.row))) state |= stateFocusable;
    if (entry > 0 && !(state & stateInvisible) && !isListOpen(instance))
        state |= stateSelected;  // a closed list shows the selected entry
    if (entry == 0 && isCurrent(instance, child) && isListOpen(instance)) state |= stateExpanded;
    if (entry == 0 && child.band == ChildBand::detail && hasStyle(instance, styleList) &&
        currentRow(instance) == child.row)
        state |= stateSelected;
    return state;
}

class ReportParts final : public AccessibleParts {
public:
    ReportParts() { exposePaintedParts(*this); }
    bool areIn(std::uintptr_t window) override { return reportIn(window) != nullptr; }
    void begin() override {
        startAccessibles();
        listenToAccessibles(
            [](WindowHandle window, AccessibleEvent event, int id) {
                // Only changes of a state are reported here. The module for screen readers finds changes of the focus
                // by itself (pollChanges()).
                if (event != AccessibleEvent::stateChanged) return;
                const AccessibleObject report = {window},
                                       changed = askReport(report, AccessibleObject(), [&](VX_INSTANCE&found) {
                                           return give(report, found, childOf(found, id));
                                       });
                if (changed) notifyStateChanged(changed);
            },
            true);
    }

    std::optional<AccessibleInfo> tell(const AccessibleObject& object) override {
        return ask(object, std::optional<AccessibleInfo>(), [&](VX_INSTANCE& instance, const Child& child) {
            if (!child) return std::optional(tellReport(instance));
            const int entry = object.entry;
            if (entry > entryCount(instance, *child) && entry > 0) return std::optional<AccessibleInfo>();
            const bool isUsable = !isNestedChild(instance);
            return std::optional(AccessibleInfo{.name = given(accessibleName(instance, *child, entry)),
                                                .description = entry ? u"" : given(descriptionOf(instance, *child)),
                                                .shortcut = isUsable ? given(shortcutOf(instance, *child, entry)) : u"",
                                                .action = isUsable ? given(actionOf(instance, *child, entry)) : u"",
                                                .role = roleOf(instance, *child, entry),
                                                .state = accessibleState(instance, *child, entry),
                                                .place = placeOf(instance, *child)});
        });
    }

    // Returns the text of an object. The text of the current item is read from its edit if there is one, because the
    // user may have typed something there that is not stored yet.
    std::optional<AccessibleText> textOf(const AccessibleObject& object) override {
        return ask(object, std::optional<AccessibleText>(), [&](VX_INSTANCE& instance, const Child& child) {
            if (!child) return instance.richTextView ? accessibleRichText(instance) : std::nullopt;
            if (as<VX_GOB_TABLEBLOB>(child->object) && child == childWithFocus(instance))
                return accessibleText(inPlaceDocument(instance));
            const auto* column = as<VX_GOB_COLUMN>(child->object);
            const bool isText = child->object->kind == ObjectKind::text || child->object->kind == ObjectKind::compute ||
                                (column && !as<MarkEdit>(editOf(instance, *column, child->row)));
            if (!isText || object.entry) return std::optional<AccessibleText>();
            const WindowHandle edit = column && isCurrent(instance, *child) ? editControl(instance) : 0;
            return std::optional(edit ? typedText(edit) : AccessibleText{given(valueOf(instance, *child))});
        });
    }
    void select(const AccessibleObject& object, int start, int end) override {
        ask(object, false, [&](VX_INSTANCE& instance, const Child& child) {
            if (!child && instance.richTextView) selectInLetter(instance, start, end);
            if (child && isCurrent(instance, *child)) selectInEdit(editControl(instance), {start, end});
            return true;
        });
    }

    int childCount(const AccessibleObject& object) override {
        if (object.entry) return 0;
        const int entries = ask(object, 0, [](VX_INSTANCE& instance, const Child& child) {
            return child && !isNestedChild(instance) ? entryCount(instance, *child) : 0;
        });
        return entries ? entries : askReport(object, 0, [](VX_INSTANCE& report) { return ::childCount(report); });
    }
    AccessibleObject child(const AccessibleObject& object, int number) override {
        if (object.entry || number < 0) return {};
        const AccessibleObject entry = ask(object, AccessibleObject(), [&](VX_INSTANCE& instance, const Child& child) {
            const bool exists = child && !isNestedChild(instance) && number < entryCount(instance, *child);
            return exists ? give(object, instance, child, number + 1) : AccessibleObject();
        });
        if (entry) return entry;
        return askReport(object, AccessibleObject(),
                         [&](VX_INSTANCE& report) { return give(object, report, childOf(report, number + 1)); });
    }
    int numberOf(const AccessibleObject& object) override {
        return ask(object, -1,
                   [](VX_INSTANCE& instance, const Child& child) { return child ? idOf(instance, *child) - 1 : -1; });
    }
    AccessibleObject parentOf(const AccessibleObject& object) override {
        return {object.window, retainAccessible(object.entry ? object.part : objectAround(object.part))};
    }
    AccessibleObject childAt(const AccessibleObject& object, Point onScreen) override {
        if (object.entry) return {};
        return askReport(object, AccessibleObject(),
                         [&](VX_INSTANCE& report) { return give(object, report, ::childAt(report, onScreen)); });
    }
    int chosenEntry(const AccessibleObject& object) override {
        return ask(object, 0, [&](VX_INSTANCE& instance, const Child& child) {
            return child && !object.entry ? ::chosenEntry(instance, *child) : 0;
        });
    }
    // Returns the object with the keyboard focus, usually the current item. If its list is open and the user cannot
    // type, returns the chosen entry of this list. If the user chooses rows instead of items, returns the object for
    // the current row (see chosenRowChild()).
    AccessibleObject focusIn(const AccessibleObject& window) override {
        return ask(window, window, [&](VX_INSTANCE& instance, const Child&) {
            if (instance.print.preview) return window;  // nothing can be edited there
            const Child current = childWithFocus(instance);
            if (!current) {
                const AccessibleObject chosen = give(window, instance, chosenRowChild(instance));
                return chosen ? chosen : window;
            }
            const bool isInList = isListOpen(instance) && !allowsTyping(instance);
            const auto list = isInList ? currentList(instance) : nullptr;
            return give(window, instance, current, list ? list->chosen() + 1 : 0);
        });
    }

    void takeFocus(const AccessibleObject& object) override {
        ask(object, false, [&](VX_INSTANCE& instance, const Child& child) {
            if (isNestedChild(instance)) return false;
            if (child && as<VX_GOB_COLUMN>(child->object) && !goToItem(instance, *child)) return false;
            setFocus(windowOf(instance));
            return true;
        });
    }
    void act(const AccessibleObject& object) override {
        ask(object, false, [&](VX_INSTANCE& instance, const Child& child) {
            return child && !isNestedChild(instance) && ::act(instance, *child, object.entry);
        });
    }
    void letGo(const AccessibleObject& object) override { releaseAccessible(object.part); }

private:
    // The page in view, and the number of pages as soon as it is known
    static std::u16string pageSeen(VX_INSTANCE& instance) {
        RowGeometry& rows = geometryOf(instance);
        const int onSheet = instance.print.pagesOnSheet();
        std::u16string text = std::u16string(vxFormatMessage(MessageName::page).view()) + u' ';
        appendNumber(text, rows.target.scroll.page / onSheet + 1);
        if (!rows.isComplete()) return text;
        appendNumber(text += u" of ", (rows.likelyPageCount() + onSheet - 1) / onSheet);
        return text;
    }

    // The properties of the report itself. A rich text report has the role of a text.
    static AccessibleInfo tellReport(VX_INSTANCE& instance) {
        const WindowHandle window = windowOf(instance);
        AccessibleInfo spoken = {
            .name = given(nameIn(windowText(window))),
            .role = static_cast<int>(instance.richTextView ? AccessibleRole::text : AccessibleRole::client),
            .state = isVisible(window) ? 0 : int{stateInvisible},
            .place = windowRect(window)};
        if (instance.richTextView || instance.print.preview) spoken.state |= stateFocusable;
        if (instance.print.preview) spoken.name.append(spoken.name.empty() ? u"" : u", ").append(pageSeen(instance));
        return spoken;
    }
};

}  // namespace

void exposeReportsToScreenReaders() {
    static ReportParts parts;  // created by the first call, whichever thread makes it
}
