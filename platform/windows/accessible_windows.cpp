// Describes windows and controls for screen readers.
#include "platform/windows/accessibility.h"
#include "platform/windows/choices.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"
#include "platform/windows/month_calendar.h"
#include "platform/windows/tabs.h"
#include "platform/windows/window_record.h"

#include <algorithm>

namespace {

// Null until exposePaintedParts() sets it. The object belongs to the caller, so it has to stay
// alive as long as screen readers may ask. A nonzero part in an AccessibleObject presupposes that
// it is set, because the methods of Windows then use it without a test.
AccessibleParts* painted = nullptr;

bool isPainted(WindowHandle window) { return painted && painted->areIn(window); }

using enum AccessibleRole;

AccessibleRole roleIn(WindowHandle window) {  // `pane` if the window is not a control
    const auto control = anyControlIn(window);
    return control ? control->role() : pane;
}
bool isButton(WindowHandle window) {
    const AccessibleRole role = roleIn(window);
    return role == pushButton || role == checkButton || role == radioButton;
}
bool isCalendar(WindowHandle window) { return dayInSheet(window).has_value(); }

// Only a top-level window without a control becomes `dialog` or `window`. A child window without a
// control stays `pane`, and a control keeps its own role even if it is a top-level window.
AccessibleRole roleOf(WindowHandle spoken) {
    const AccessibleRole role = roleIn(spoken);
    if (role != pane || topLevelOf(spoken) != spoken) return role;
    return styleOf(spoken) & styleDialogFrame ? dialog : window;
}

// Returns the label directly before a control, or 0 if there is none.
WindowHandle labelOf(WindowHandle control) {
    // Only the direct neighbour counts: for the children static, button, edit, the edit has no
    // label, because the button stands between them. If the control comes first, this stays 0,
    // which has the role `pane`, so the result is 0 too.
    WindowHandle before = 0;
    for (const WindowHandle each : childrenOf(parentOf(control))) {
        if (each == control) break;
        before = each;
    }
    return roleIn(before) == staticText ? before : 0;
}
// The window text of these controls is not used as their name; tellWindow() takes the name from
// the label before them. A calendar also has the role `list`, but is named by its own window text.
bool needsLabel(WindowHandle window) {
    const AccessibleRole role = roleIn(window);
    return role == text || role == comboBox || (role == list && !isCalendar(window));
}

// For screen readers, the entries of a list are its children.
std::vector<Text> entriesOf(WindowHandle window) {
    const auto control = anyControlIn(window);
    return control ? control->entries() : std::vector<Text>();
}
int chosenEntry(WindowHandle window) {  // counted from 1; 0 for none
    const auto control = anyControlIn(window);
    // The shift turns the control's -1 for none into 0, and its index 2 into 3. This is how
    // AccessibleObject counts entries, where 0 stands for the window itself.
    return control ? 1 + control->chosenEntry() : 0;
}

// The edit of a control. In a drop-down list where other texts can be typed, it is a child window.
WindowHandle editIn(WindowHandle window) {
    if (roleIn(window) == text) return window;
    if (roleIn(window) != comboBox) return 0;
    const auto parts = childrenOf(window);
    const auto edit = std::ranges::find(parts, text, roleIn);
    // A drop-down list without an edit gives 0. focusIn() and textOf() take this as the sign that
    // the user can only choose from the entries.
    return edit == parts.end() ? 0 : *edit;
}

// The window 0 stands for the root, whose children are the windows without a parent, except
// calendars. A control shows no child windows here, so the edit inside a drop-down list does not
// appear as a separate object.
std::vector<WindowHandle> windowsIn(WindowHandle window) {
    std::vector<WindowHandle> windows;
    if (window && roleIn(window) != pane) return windows;
    if (window)
        windows = childrenOf(window);
    else
        for (const auto& [handle, record] : allWindows())
            if (!record->parent && !isCalendar(handle)) windows.push_back(handle);
    // child() and numberOf() both count in this shortened list. Their numbers agree only as long
    // as no window is shown, hidden or closed between the calls.
    std::erase_if(windows, [](WindowHandle each) { return !isVisible(each); });
    return windows;
}

// The tree of all windows. An object with a part belongs to `painted`, and so does a painted
// window itself in most methods. Otherwise a nonzero entry is a line of a list, counted from 1,
// and an object with neither is the window. Nothing is stored between calls: each answer is read
// from the windows again, so an object that a screen reader has kept may describe a window that is
// gone.
class Windows final : public AccessibleTree {
public:
    std::optional<AccessibleInfo> tell(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || (isPainted(window) && !entry)) return painted->tell(object);
        // This test has to come before tellWindow(), which uses the record of the window without
        // checking that it exists.
        if (!isWindow(window)) return {};
        return entry ? tellEntry(window, entry) : tellWindow(window);
    }

    std::optional<AccessibleText> textOf(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->textOf(object);
        if (entry || !isWindow(window)) return {};
        // The edit comes first, so a drop-down list where the user can type answers with the typed
        // text and its caret, not with the chosen entry.
        if (const WindowHandle edit = editIn(window)) return typedText(edit);
        if (roleIn(window) == staticText) return AccessibleText{readMnemonics(windowText(window)).text};
        if (roleIn(window) != comboBox) return {};
        const std::vector<Text> entries = entriesOf(window);
        const int chosen = ::chosenEntry(window);
        // Entries count from 1 here, so entry 3 is at index 2. If none is chosen, the result is an
        // empty text, which differs from the empty optional of windows that have no text at all.
        return AccessibleText{chosen > 0 ? std::u16string(entries[chosen - 1].view()) : u""};
    }
    void select(const AccessibleObject& object, int start, int end) override {
        if (object.part || isPainted(object.window)) return painted->select(object, start, end);
        selectInEdit(editIn(object.window), {start, end});
    }

    int childCount(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->childCount(object);
        if (entry) return 0;
        const std::vector<Text> entries = entriesOf(window);
        // Entries take precedence over windows. child() makes the same choice, so each number
        // below this count leads to an object of the same kind.
        return static_cast<int>(entries.empty() ? windowsIn(window).size() : entries.size());
    }
    AccessibleObject child(const AccessibleObject& object, int number) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->child(object, number);
        if (number < 0 || number >= childCount(object)) return {};
        // Children count from 0 but entries from 1: child 0 becomes entry 1, and numberOf() turns
        // it back into 0.
        if (!entriesOf(window).empty()) return {window, 0, number + 1};
        return {windowsIn(window)[number]};
    }
    int numberOf(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        if (entry) return entry - 1;
        if (part) return painted->numberOf(object);
        // For a top-level window the parent is 0, so its neighbours are the other top-level
        // windows. An invisible window is missing from the list and gets -1.
        const auto beside = windowsIn(parentOf(object).window);
        const auto found = std::ranges::find(beside, window);
        return found == beside.end() ? -1 : static_cast<int>(found - beside.begin());
    }
    AccessibleObject parentOf(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        if (part) return painted->parentOf(object);
        if (entry) return {window};
        // A calendar is a separate window that windowsIn() leaves out of the root. It is placed
        // below the painted object around the window that opened it, or below the root if there is
        // none.
        if (isCalendar(window)) return around(::parentOf(window));
        // The 0 for a top-level window also ends the loops in childAt() and around(), which climb
        // from parent to parent.
        return {topLevelOf(window) == window ? 0 : ::parentOf(window)};
    }
    AccessibleObject childAt(const AccessibleObject& object, Point onScreen) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->childAt(object, onScreen);
        // Starts at the innermost window and climbs until it reaches a direct child of this
        // window. For a point on the edit of a drop-down list in a dialog, the dialog gets the
        // drop-down list. If the climb ends without meeting this window, the result is an empty
        // object.
        WindowHandle at = windowAt(onScreen);
        while (at && parentOf({at}) != AccessibleObject{window}) at = parentOf({at}).window;
        return {at};
    }

    int chosenEntry(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->chosenEntry(object);
        return entry || entriesOf(window).empty() ? 0 : ::chosenEntry(window);
    }

    // The argument is not needed, as there is one focus for all windows. The order matters: an
    // open menu or calendar does not have the keyboard focus itself, so both are tried before the
    // window that has it.
    AccessibleObject focusIn(const AccessibleObject&) override {
        const WindowHandle focus = focusWindow();
        if (!focus) return {};
        if (const WindowHandle menu = openChoices()) return {menu, 0, ::chosenEntry(menu)};
        if (const WindowHandle calendar = calendarOf(focus)) return {calendar, 0, ::chosenEntry(calendar)};
        if (const AccessibleObject part = around(focus)) return part;
        const WindowHandle parent = parentOf({focus}).window;
        // The edit in a drop-down list has the keyboard focus, but is not an object of its own in
        // this tree, so the drop-down list is reported instead.
        const WindowHandle control = roleIn(parent) == comboBox ? parent : focus;
        const AccessibleRole role = roleIn(control);
        // A drop-down list reports its entry only while it is open and has no edit. With entry 3
        // chosen, it gives entry 3 when open, and 0, the control itself, when closed.
        const bool isInList = role == list || role == pageTabList || (!editIn(control) && isOpen(control));
        return {control, 0, isInList ? ::chosenEntry(control) : 0};
    }

    void takeFocus(const AccessibleObject& object) override {
        if (object.part) return painted->takeFocus(object);
        setFocus(object.window);
    }
    void act(const AccessibleObject& object) override {
        const auto& [window, part, entry] = object;
        endTyping();
        if (part) return painted->act(object);
        if (!isVisible(window) || !isEnabled(window)) return;
        if (entry) {
            // The pointer keeps the control alive while takeEntry() runs, even if the choice
            // closes its window. Controls count entries from 0, hence the subtraction.
            if (const auto control = anyControlIn(window)) control->takeEntry(entry - 1);
            return;
        }
        setFocus(window);
        // Buttons and drop-down lists get the key that a user would press, so their usual handling
        // runs. The role is read again for the second test, because the first message may have
        // closed the window; it then counts as `pane` and gets no key.
        if (isButton(window)) sendMessage(window, messageKeyDown, keySpace);
        if (roleIn(window) == comboBox) sendMessage(window, messageKeyDown, keyF4);
    }
    void letGo(const AccessibleObject& object) override {
        if (object.part) painted->letGo(object);
    }

private:
    // The painted object that a control belongs to. Reports, for example, put an edit over an item while it is edited.
    AccessibleObject around(WindowHandle control) {
        // Begins with the control itself and climbs through the member parentOf(). The nearest
        // painted window decides which of its parts is meant. Without one, the result is an empty
        // object, which counts as false in focusIn().
        for (WindowHandle each = control; each; each = parentOf({each}).window)
            if (isPainted(each)) return painted->focusIn({each});
        return {};
    }
    static bool isOpen(WindowHandle window) { return roleIn(window) == comboBox && isVisible(listOfDropDown(window)); }

    static AccessibleInfo tellWindow(WindowHandle window) {
        const WindowHandle speaker = needsLabel(window) ? labelOf(window) : window;
        const MnemonicText caption = readMnemonics(windowText(speaker));
        // A name given by setAccessibleName() replaces the caption only as the name. The shortcut
        // below still comes from the caption or the label.
        const Text given = findWindow(window)->accessibleName;
        AccessibleInfo spoken{.name = given.empty() ? caption.text : std::u16string(given.view()),
                              .role = static_cast<int>(roleOf(window)),
                              .place = windowRect(window)};
        if (caption.key()) spoken.shortcut = std::u16string(u"Alt+") + caption.key();
        if (!isVisible(window)) spoken.state |= stateInvisible;
        if (!isEnabled(window)) spoken.state |= stateUnavailable;
        if (styleOf(window) & styleTabStop) spoken.state |= stateFocusable;
        if (isChecked(window)) spoken.state |= stateChecked;
        if (isOpen(window)) spoken.state |= stateExpanded;
        // For a drop-down list, the style of the edit inside it counts, not its own.
        if (editIn(window) && (styleOf(editIn(window)) & editReadOnly)) spoken.state |= stateReadOnly;
        if (roleIn(window) == comboBox) spoken.action = isOpen(window) ? u"Close" : u"Open";
        if (isButton(window))
            spoken.action = roleIn(window) == pushButton ? u"Press" : isChecked(window) ? u"Uncheck" : u"Check";
        return spoken;
    }
    static std::optional<AccessibleInfo> tellEntry(WindowHandle window, int entry) {
        const std::vector<Text> entries = entriesOf(window);
        // The list may have become shorter since the screen reader received this entry.
        if (entry > static_cast<int>(entries.size())) return {};
        const bool isTab = roleIn(window) == pageTabList, isDropDown = roleIn(window) == comboBox;
        // The entries of a closed drop-down list exist but cannot be seen, so they are reported as
        // invisible although the control is visible.
        const bool isSeen = !isDropDown || isOpen(window);
        // Each entry gets the area of the whole list as its place, not that of its own line.
        return AccessibleInfo{
            .name = std::u16string(entries[entry - 1].view()),
            .action = u"Select",
            .role = static_cast<int>(isTab ? pageTab : listItem),
            .state = int{stateFocusable} | (entry == ::chosenEntry(window) ? int{stateSelected} : 0) |
                     (isSeen && isVisible(window) ? 0 : int{stateInvisible}),
            .place = windowRect(isDropDown ? listOfDropDown(window) : window),
        };
    }
};

}  // namespace

AccessibleTree& accessibleWindows() {
    static Windows windows;
    return windows;
}

void setAccessibleName(std::uintptr_t control, std::u16string_view name) {
    // An unknown control is ignored. An empty name brings the caption back, because tellWindow()
    // uses only names that are not empty.
    if (const WindowRef window = findWindow(control)) window->accessibleName = Text(name);
}

void exposePaintedParts(AccessibleParts& parts) { painted = &parts; }
// Does nothing unless exposePaintedParts() was called before.
void startAccessibility() {
    if (painted) painted->begin();
}

// Returns the text of an edit for screen readers. Passwords are replaced by dots, so that they are not read aloud.
AccessibleText typedText(WindowHandle edit) {
    constexpr char16_t dot = 0x2022;
    const Text text = windowText(edit);
    const TextRange selected = editSelection(edit);
    // There is one dot for each UTF-16 unit, so the caret, the selection and the line keep their
    // positions: `abc` with the caret at 2 becomes three dots with the caret at 2. An edit with a
    // mask is read as it is, whatever its password style.
    const bool isSecret = roleIn(edit) == AccessibleRole::text && !maskOf(edit) && (styleOf(edit) & editPassword);
    const TextRange line = editLineAtCaret(edit);
    return {.text = isSecret ? std::u16string(text.size(), dot) : std::u16string(text.view()),
            .caret = editCaret(edit),
            .start = selected.start,
            .end = selected.end,
            .isSecret = isSecret,
            .lineStart = line.start,
            .lineEnd = line.end};
}
