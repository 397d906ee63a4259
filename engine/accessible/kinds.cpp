// Finds the properties of the accessible objects in a report, such as name, role and state, for screen readers and for
// the program. These properties depend on the kind of object and on its edit style.
#include "engine/accessible/accessible.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/edit/edit.h"
#include "engine/expr/attr_value.h"
#include "engine/items/codes.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/layout/viewport.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/window/window.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Null for any object that is not a column. The functions below use this to tell columns from
// other kinds.
const VX_GOB_COLUMN* columnOf(const AccessibleChild& child) { return as<VX_GOB_COLUMN>(child.object); }

Text messageText(MessageName name) { return vxFormatMessage(name); }

// A text that is given but empty counts as missing here, so the second text replaces it.
Text otherwise(Text first, const Text& second) { return first.given() && !first.empty() ? first : second; }

// isListOpen() knows only the report, so the child must also be the current item for the open list
// to be its own.
bool showsList(VX_INSTANCE& instance, const AccessibleChild& child) {
    return isCurrent(instance, child) && isListOpen(instance);
}

// The position of the "&" before an access key, as in "&Save". It must be the only "&" in the caption.
std::size_t markIn(std::u16string_view caption) {
    const std::size_t mark = caption.find(u'&');
    // A mark needs a character after it and no second "&". "Save&" and "R&&D" therefore have no
    // mark and keep their text unchanged.
    const bool isOne =
        mark != caption.npos && mark + 1 < caption.size() && caption.find(u'&', mark + 1) == caption.npos;
    return isOne ? mark : caption.npos;
}

// Returns the text beside a check box or radio button, or on a button. This text is also the name of the child, unless
// it is empty or the definition gives the child another name.
Text captionOf(VX_INSTANCE& instance, const AccessibleChild& child) {
    if (const auto* button = as<VX_GOB_BUTTON>(child.object)) return vxEvalStringAttr(instance, button->text);
    const VX_GOB_COLUMN* const column = columnOf(child);
    const auto* box = column ? as<CheckBox>(column->edit) : nullptr;
    if (box) return box->text;
    // child.button is an index into the entries of the code table. It is negative for a child that
    // is not a single button, which then has no caption here.
    const CodeTable* codes = column && child.button >= 0 ? codeTableOf(instance, column->column) : nullptr;
    return codes ? codes->entries()[child.button].shown : Text();
}

// Compares the text of the item with the value that stands for "on". A check box ignores case and
// is never checked if its definition gives no such value. A radio button needs an exact match with
// the stored value of its own entry.
bool isChecked(VX_INSTANCE& instance, const AccessibleChild& child) {
    const VX_GOB_COLUMN* const column = columnOf(child);
    if (!column) return false;
    const Text now = vxItemEditText(instance, child.row, *column);
    if (const auto* box = as<CheckBox>(column->edit)) return box->on.given() && lowerCase(now) == lowerCase(box->on);
    const CodeTable* codes = child.button >= 0 ? codeTableOf(instance, column->column) : nullptr;
    return codes && codes->entries()[child.button].stored == now;
}

// Null if the child is not a column or its edit in this row is not a drop-down, so callers must
// test the result.
std::unique_ptr<DropDownSource> listOf(VX_INSTANCE& instance, const AccessibleChild& child) {
    const VX_GOB_COLUMN* const column = columnOf(child);
    const bool hasList = column && as<DropDownEdit>(editOf(instance, *column, child.row));
    return hasList ? choicesOf(instance, *column, child.row) : nullptr;
}

AccessibleRole roleOfStyle(const AnyEditStyle& edit) {
    using enum AccessibleRole;
    return byStyle(
        edit, [](const RadioButtons&) { return radioButton; }, [](const CheckBox&) { return checkButton; },
        [](const DropDownList&) { return comboBox; }, [](const DropDownOrvex&) { return dropList; },
        [](const TypedEdit&) { return text; });
}

// The role that follows from the kind of object. roleOf() uses it only if the definition sets no
// role.
AccessibleRole ownRole(VX_INSTANCE& instance, const AccessibleChild& child) {
    using enum AccessibleRole;
    switch (child.object->kind) {
        case ObjectKind::bitmap:
        case ObjectKind::graph:
            return graphic;
        case ObjectKind::column:
            return roleOfStyle(editOf(instance, *columnOf(child), child.row));
        case ObjectKind::compute:
        case ObjectKind::text:
            return staticText;
        case ObjectKind::tableBlob:
        case ObjectKind::report:
        case ObjectKind::ole:
            return window;
        case ObjectKind::button:
            return pushButton;
        case ObjectKind::groupBox:
            return grouping;
        default:
            return none;
    }
}

// Returns the part of the window in which an accessible object can be visible. If its band scrolls with the rows, that
// is only the space between headers and footer. For an object in a nested report, the band that counts is the one in
// the outermost report. It contains the nested report.
Region seenPart(VX_INSTANCE& instance, const AccessibleChild& child, WindowHandle window) {
    VX_INSTANCE* report = &instance;
    const VX_BAND* band = child.object->band;
    // Climbs to the outermost report, taking at each step the band that holds the nested report.
    // At the end, report and band belong together, as kindOf() and bandClip() need.
    for (; isNestedChild(*report); report = report->nest->parent) band = report->nest->object->band;
    const bool moves = band && movesWithRows(kindOf(*report, *band));
    const Region client = clientRect(window);
    return moves ? client & bandClip(*report, *band, Pane::left) : client;
}

bool isOutsideView(VX_INSTANCE& instance, const AccessibleChild& child) {
    const WindowHandle window = windowShowing(instance);
    // Without a window, a child of a nested report counts as outside the view, but a child of an
    // outermost report does not.
    if (!window) return isNestedChild(instance);
    if (child.band == ChildBand::detail && !isOnScreen(instance, child.row)) return true;
    const Rect place = vxObjectClientRect(instance, *child.object, child.row);
    // An empty rectangle could not meet any region, so it is grown by 1 first. An object without
    // width or height can then still count as visible.
    return !seenPart(instance, child, window).meets(place.empty() ? place.grownBy(1) : place);
}

}  // namespace

// A nested report has no window of its own here: the result is the window of the outermost report,
// or 0 while the nested report has no width in the client area.
WindowHandle windowShowing(VX_INSTANCE& instance) {
    const bool hasPlace = !isNestedChild(instance) || targetOf(instance).client.width > 0;
    return hasPlace ? windowOf(outermost(instance)) : 0;
}

// Removes the access mark: "E&xit" becomes "Exit". A caption without a valid mark is returned
// whole.
Text nameIn(std::u16string_view caption) {
    const std::size_t mark = markIn(caption);
    if (mark == caption.npos) return Text(caption);
    return Text(std::u16string(caption.substr(0, mark)).append(caption.substr(mark + 1)));
}
// Appends the one character after the mark to the message text for shortcuts, so "E&xit" yields
// that text followed by "x". Without a mark the result is empty.
Text shortcutIn(std::u16string_view caption) {
    const std::size_t mark = markIn(caption);
    if (mark == caption.npos) return {};
    return Text(std::u16string(messageText(MessageName::actionShortcut).view()).append(caption.substr(mark + 1, 1)));
}

int entryCount(VX_INSTANCE& instance, const AccessibleChild& child) {
    const auto list = listOf(instance, child);
    return list ? list->count() : 0;
}

// Entries are numbered from 1 for callers, but from 0 in the list, so 0 can mean that nothing is
// chosen. The stored values are compared, not the shown ones, and the first of several equal
// entries wins.
int chosenEntry(VX_INSTANCE& instance, const AccessibleChild& child) {
    const auto list = listOf(instance, child);
    if (!list) return 0;
    const Text stored = vxItemEditText(instance, child.row, *columnOf(child));
    for (int entry = 1; entry <= list->count(); ++entry)
        if (list->entry(entry - 1).stored == stored) return entry;
    return 0;
}

Text nameOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    // vxEvalStringAttr() is given no row, so the scope has to supply it and must exist before the
    // first expression is evaluated.
    const EvaluationRow scope(instance, child.row);
    if (entry > 0) {
        const auto list = listOf(instance, child);
        return list && entry <= list->count() ? list->entry(entry - 1).shown : Text();
    }
    const Text own = vxEvalStringAttr(instance, child.object->accessible.name);
    const Text caption = captionOf(instance, child);
    // The first text that is not empty wins: the name from the definition, then the caption
    // without its mark, then the name of the object. A button captioned "&Save" with no name of
    // its own is called "Save".
    return otherwise(own, otherwise(caption.given() ? nameIn(caption) : Text(), child.object->name));
}

// Static texts lose their access mark, and computed fields give their display text. Columns with a
// MarkEdit, and the remaining kinds of objects, have an empty value.
Text valueOf(VX_INSTANCE& instance, const AccessibleChild& child) {
    const EvaluationRow scope(instance, child.row);
    if (const auto* text = as<VX_GOB_TEXT>(child.object)) return nameIn(vxEvalStringAttr(instance, text->text));
    if (const auto* field = as<VX_GOB_COMPUTE>(child.object)) return vxComputeDisplayText(instance, *field).text;
    const VX_GOB_COLUMN* const column = columnOf(child);
    const bool hasText = column && !as<MarkEdit>(editOf(instance, *column, child.row));
    return hasText ? shownText(instance, *column, child.row).text : Text();  // hides a password if the screen does
}

Text descriptionOf(VX_INSTANCE& instance, const AccessibleChild& child) {
    const EvaluationRow scope(instance, child.row);
    const Attr& given = child.object->accessible.description;
    return given ? vxEvalStringAttr(instance, given) : Text();
}

// An entry of a list is a list item whatever the definition says. For the child itself, a role in
// the definition takes precedence, and 0 there means that none is set.
int roleOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    if (entry > 0) return static_cast<int>(AccessibleRole::listItem);
    return child.object->accessible.role ? child.object->accessible.role : static_cast<int>(ownRole(instance, child));
}

int stateOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    const EvaluationRow scope(instance, child.row);
    int state = 0;
    // An object hidden by its own expression is only invisible. The position is checked just for
    // the others, and those outside the view get both flags.
    if (child.object->visible && numberOf(instance, child.object->visible) == 0)
        state = stateInvisible;
    else if (isOutsideView(instance, child))
        state = stateInvisible | stateOffScreen;
    if (child.object->resizeable) state |= stateSizeable;
    const VX_GOB_COLUMN* const column = columnOf(child);
    if (!column) return state;
    if (column->tabSequence == VX_GOB_COLUMN::noTabStop || numberOf(instance, column->protect) != 0)
        state |= stateProtected;
    if (const auto* typed = as<TypedEdit>(column->edit); typed && typed->displayOnly) state |= stateReadOnly;
    if (isChecked(instance, child)) state |= stateChecked;
    // An entry starts with the flags collected for its column, such as protected or read-only. The
    // lines below add only what depends on the choice.
    if (entry == 0) return state;
    const auto list = listOf(instance, child);
    const Text stored = vxItemEditText(instance, child.row, *column);
    const bool isChosen = list && entry <= list->count() && list->entry(entry - 1).stored == stored;
    // With three entries and the second chosen, an open list marks entry 2 as selected and leaves
    // 1 and 3 plain. A closed list hides 1 and 3 and leaves entry 2 as it is.
    if (showsList(instance, child)) return isChosen ? state | stateSelected : state;
    return isChosen ? state : state | stateInvisible;
}

Text shortcutOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    if (entry > 0) return {};
    const EvaluationRow scope(instance, child.row);
    // A given caption decides alone. If it has no mark, the result is empty and the accelerator of
    // the column is not consulted.
    if (const Text caption = captionOf(instance, child); caption.given()) return shortcutIn(caption);
    const VX_GOB_COLUMN* const column = columnOf(child);
    if (!column || column->accelerator.empty()) return {};
    return Text(std::u16string(messageText(MessageName::actionShortcut).view()).append(column->accelerator.view()));
}

// Names what acting on the child would do next, so the text for a check box or drop-down changes
// with its state. Columns with a TypedEdit have no action.
Text actionOf(VX_INSTANCE& instance, const AccessibleChild& child, int entry) {
    using enum MessageName;
    if (child.object->kind == ObjectKind::button) return messageText(actionPress);
    const VX_GOB_COLUMN* const column = columnOf(child);
    if (!column) return {};
    if (entry > 0) return messageText(actionSelect);
    return byStyle(
        editOf(instance, *column, child.row), [&](const RadioButtons&) { return messageText(actionCheck); },
        [&](const CheckBox&) { return messageText(isChecked(instance, child) ? actionUncheck : actionCheck); },
        [&](const DropDownEdit&) { return messageText(showsList(instance, child) ? actionClose : actionOpen); },
        [](const TypedEdit&) { return Text(); });
}

// Returns screen coordinates, or an empty rectangle if no window shows the report. A single radio
// button gets its own cell within the rectangle of the column.
Rect placeOf(VX_INSTANCE& instance, const AccessibleChild& child) {
    const WindowHandle window = windowShowing(instance);
    if (!window) return {};
    const EvaluationRow scope(instance, child.row);
    Rect place = vxObjectClientRect(instance, *child.object, child.row);
    const VX_GOB_COLUMN* const column = columnOf(child);
    const auto* buttons = column ? as<RadioButtons>(column->edit) : nullptr;
    const CodeTable* codes = buttons && child.button >= 0 ? codeTableOf(instance, column->column) : nullptr;
    if (codes) {  // the buttons fill one column from the top, then the next
        const int count = static_cast<int>(codes->entries().size()), across = std::max(1, buttons->limit);
        // Rounds up, so that a last, partly filled column has room. Five buttons with a limit of 2
        // give 3 rows: button 3 is at the top of the second column (3 / 3 = 1, 3 % 3 = 0), and
        // button 4 is below it.
        const int down = (count + across - 1) / across;
        const Size cell{place.width() / across, place.height() / std::max(1, down)};
        place = rectAt({place.left + child.button / down * cell.width, place.top + child.button % down * cell.height},
                       cell);
    }
    const Point corner = toScreen(window, {place.left, place.top});
    return rectAt(corner, place.size());
}
