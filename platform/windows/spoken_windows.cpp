// What windows and controls tell of themselves.
#include "platform/windows/choices.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"
#include "platform/windows/month_sheet.h"
#include "platform/windows/record.h"
#include "platform/windows/spoken.h"
#include "platform/windows/tabs.h"

#include <algorithm>

namespace {

// Null until speakOfParts sets it, and isPainted is false for as long. An object with a part goes
// to it without that test, so parts may be asked about only after speakOfParts.
PaintedParts* painted = nullptr;

bool isPainted(WindowHandle window) { return painted && painted->areIn(window); }

enum class Control { none, label, button, edit, list, dropDown, tabs, scrollBar, calendar };
// Finds the kind by the name of the window's class. registerWindowClass keeps names in lower case,
// so the table must be in lower case too. An unknown window has an empty class name, which matches
// no row and gives none.
Control controlOf(WindowHandle window) {
    static constexpr std::pair<std::u16string_view, Control> classes[] = {
        {u"static", Control::label},      {u"button", Control::button},       {u"edit", Control::edit},
        {u"kredit100", Control::edit},    {u"listbox", Control::list},        {u"tabs", Control::tabs},
        {u"combobox", Control::dropDown}, {u"scrollbar", Control::scrollBar}, {u"monthsheet", Control::calendar}};
    const Text name = classOf(window);
    const auto* const found = std::ranges::find(classes, name.view(), &std::pair<std::u16string_view, Control>::first);
    return found == std::end(classes) ? Control::none : found->second;
}

// The low four bits of a button's style hold its kind, a number from 0 to 15.
std::uint32_t buttonKind(WindowHandle button) { return styleOf(button) & 0xF; }

AccessibleRole roleOf(WindowHandle spoken) {
    using enum AccessibleRole;
    switch (controlOf(spoken)) {
        case Control::label:
            return staticText;
        case Control::button: {
            constexpr AccessibleRole kinds[] = {pushButton, pushButton, checkButton, radioButton, grouping};
            // Kinds beyond buttonGroupBox are told as groupings. The limit also keeps the index
            // inside the table, which needs buttonGroupBox to be no more than 4.
            return kinds[std::min<std::uint32_t>(buttonKind(spoken), buttonGroupBox)];
        }
        case Control::edit:
            return text;
        case Control::list:
        case Control::calendar:
            return list;
        case Control::dropDown:
            return comboBox;
        case Control::tabs:
            return pageTabList;
        case Control::scrollBar:
            return scrollBar;
        case Control::none:
            break;
    }
    // Only windows that are no known control get here. One inside another window is a pane; a
    // top-level one is a dialog or a window, depending on its frame.
    if (topLevelOf(spoken) != spoken) return pane;
    return styleOf(spoken) & styleDialogFrame ? dialog : window;
}

// The text that stands before a control without one of its own
WindowHandle labelOf(WindowHandle control) {
    // Stays 0 if the control is the first child. controlOf(0) is none, so the result is then 0 as
    // well.
    WindowHandle before = 0;
    for (const WindowHandle each : childrenOf(parentOf(control))) {
        if (each == control) break;
        before = each;
    }
    return controlOf(before) == Control::label ? before : 0;
}
// The text of these controls is their content and not their name, so tellWindow takes the name
// from the label before them.
bool needsLabel(WindowHandle window) {
    const Control control = controlOf(window);
    return control == Control::edit || control == Control::list || control == Control::dropDown;
}

// Lists. Their entries are children.
WindowHandle listIn(WindowHandle window) {
    // The list of a drop-down is a window of its own. Any other window is passed on as it is.
    return controlOf(window) == Control::dropDown ? listOfDropDown(window) : window;
}
std::vector<Text> entriesOf(WindowHandle window) {
    if (controlOf(window) == Control::calendar) return daysToRead(window);
    return controlOf(window) == Control::tabs ? tabNames(window) : listTexts(listIn(window));
}
// The functions asked here count from 0. Their -1, which chosenTab gives for a window of another
// class, becomes 0, and 0 means that no entry is chosen.
int chosenEntry(WindowHandle window) {  // from 1
    if (controlOf(window) == Control::calendar) return 1 + dayToRead(window);
    return 1 + (controlOf(window) == Control::tabs ? chosenTab(window) : chosenInList(listIn(window)));
}
// Entries count from 1 here and from 0 in the controls, so entry 3 is item 2 there.
void takeEntry(WindowHandle window, int entry) {
    if (controlOf(window) == Control::calendar) return takeDayToRead(window, entry - 1);
    if (controlOf(window) == Control::tabs) return takeTab(window, entry - 1);
    chooseInList(listIn(window), entry - 1);
    // For a drop-down, the notice is sent on behalf of its list window and not of the drop-down
    // itself.
    notifyParent(listIn(window), noticeChosen);
}

// A drop-down list that takes texts has an edit within it.
WindowHandle editIn(WindowHandle window) {
    // Gives the edit itself, the first edit inside a drop-down, or 0. Callers use the 0 to tell
    // that nothing can be typed there.
    if (controlOf(window) == Control::edit) return window;
    if (controlOf(window) != Control::dropDown) return 0;
    const auto parts = childrenOf(window);
    const auto edit = std::ranges::find(parts, Control::edit, controlOf);
    return edit == parts.end() ? 0 : *edit;
}

std::vector<WindowHandle> windowsIn(WindowHandle window) {
    std::vector<WindowHandle> windows;
    // Known controls have no windows to tell of. The edit inside a drop-down, for example, is
    // reached through the drop-down only.
    if (window && controlOf(window) != Control::none) return windows;
    // Window 0 is the root of the tree. Its children are the windows without a parent, owned ones
    // included. Calendars are left out because parentOf looks for a place for them among the
    // painted objects.
    if (window)
        windows = childrenOf(window);
    else
        for (const auto& [handle, record] : allWindows())
            if (!record->parent && controlOf(handle) != Control::calendar) windows.push_back(handle);
    // Numbers of children count visible windows only, so they shift when a sibling is shown or
    // hidden.
    std::erase_if(windows, [](WindowHandle each) { return !isVisible(each); });
    return windows;
}

class Windows final : public SpokenTree {
public:
    std::optional<Spoken> tell(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        // A painted window is told by its painter, but an entry of it still goes to tellEntry.
        if (part || (isPainted(window) && !entry)) return painted->tell(object);
        if (!isWindow(window)) return {};
        return entry ? tellEntry(window, entry) : tellWindow(window);
    }

    std::optional<SpokenText> textOf(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->textOf(object);
        if (entry || !isWindow(window)) return {};
        // This comes before the test for a drop-down, so that one with an edit gives what is typed
        // and not the chosen entry.
        if (const WindowHandle edit = editIn(window)) return typedText(edit);
        if (controlOf(window) == Control::label) return SpokenText{readMnemonics(windowText(window)).text};
        if (controlOf(window) != Control::dropDown) return {};
        const std::vector<Text> entries = entriesOf(window);
        // The :: is needed, because the method of the same name hides the function. With 2 chosen,
        // the text is entries[1]; with 0 it is empty.
        const int chosen = ::chosenEntry(window);
        return SpokenText{chosen > 0 ? std::u16string(entries[chosen - 1].view()) : u""};
    }
    void select(const SpokenObject& object, int start, int end) override {
        if (object.part || isPainted(object.window)) return painted->select(object, start, end);
        selectInEdit(editIn(object.window), {start, end});
    }

    int childCount(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->childCount(object);
        // Entries are leaves.
        if (entry) return 0;
        const std::vector<Text> entries = entriesOf(window);
        // Entries take the place of child windows. child makes the same choice in the same order,
        // so its numbers fit this count.
        return static_cast<int>(entries.empty() ? windowsIn(window).size() : entries.size());
    }
    SpokenObject child(const SpokenObject& object, int number) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->child(object, number);
        // Numbers of children start at 0 and entries at 1, so child 0 of a list is its entry 1.
        // Numbers outside the range give an empty object.
        if (number < 0 || number >= childCount(object)) return {};
        if (!entriesOf(window).empty()) return {window, 0, number + 1};
        return {windowsIn(window)[number]};
    }
    // The reverse of child. A window that windowsIn leaves out gets -1, such as a hidden one or
    // the edit within a drop-down.
    int numberOf(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        if (entry) return entry - 1;
        if (part) return painted->numberOf(object);
        const auto beside = windowsIn(parentOf(object).window);
        const auto found = std::ranges::find(beside, window);
        return found == beside.end() ? -1 : static_cast<int>(found - beside.begin());
    }
    SpokenObject parentOf(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        if (part) return painted->parentOf(object);
        if (entry) return {window};
        // ::parentOf gives the owner of a calendar without a parent. The painted object around
        // that window becomes the parent; if there is none, the result is an empty object.
        if (controlOf(window) == Control::calendar) return around(::parentOf(window));
        // ::parentOf would give the owner of a top-level window, but in this tree such a window
        // stands directly below the root.
        return {topLevelOf(window) == window ? 0 : ::parentOf(window)};
    }
    SpokenObject childAt(const SpokenObject& object, Point onScreen) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->childAt(object, onScreen);
        // The window found may lie deeper than a direct child, so the loop climbs until its parent
        // is the one asked. For the root and an edit in a dialog, it goes from the edit to the
        // dialog and stops. If the climb never meets the asked window, it ends at 0 and the object
        // is empty.
        WindowHandle at = windowAt(onScreen);
        while (at && parentOf({at}) != SpokenObject{window}) at = parentOf({at}).window;
        return {at};
    }

    int chosenEntry(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        if (part || isPainted(window)) return painted->chosenEntry(object);
        return entry || entriesOf(window).empty() ? 0 : ::chosenEntry(window);
    }

    SpokenObject focusIn(const SpokenObject&) override {
        const WindowHandle focus = focusWindow();
        if (!focus) return {};
        // An open menu, and after it a calendar, is reported instead of the window that has the
        // focus.
        if (const WindowHandle menu = openChoices()) return {menu, 0, ::chosenEntry(menu)};
        if (const WindowHandle calendar = calendarOf(focus)) return {calendar, 0, ::chosenEntry(calendar)};
        if (const SpokenObject part = around(focus)) return part;
        // If the edit within a drop-down has the focus, the drop-down is reported for it, since
        // the edit is not in the tree.
        const WindowHandle parent = parentOf({focus}).window;
        const WindowHandle control = controlOf(parent) == Control::dropDown ? parent : focus;
        // An entry is reported only where moving through entries is what the user does: in lists,
        // tabs and open drop-downs without an edit. An open one with entry 3 chosen gives entry 3,
        // a closed one gives 0.
        const bool isInList = controlOf(control) == Control::list || controlOf(control) == Control::tabs ||
                              (!editIn(control) && isOpen(control));
        return {control, 0, isInList ? ::chosenEntry(control) : 0};
    }

    void takeFocus(const SpokenObject& object) override {
        if (object.part) return painted->takeFocus(object);
        // An entry cannot have the focus itself, so its window gets it.
        setFocus(object.window);
    }
    void act(const SpokenObject& object) override {
        const auto& [window, part, entry] = object;
        if (part) return painted->act(object);
        // Both tests look at the windows above too, so nothing can be done in a disabled dialog.
        if (!isVisible(window) || !isEnabled(window)) return;
        if (entry) return takeEntry(window, entry);
        setFocus(window);
        // The control gets the key as if it had been pressed, so its own procedure does the work.
        // If setFocus led to the end of the window, controlOf gives none and no key is sent.
        if (controlOf(window) == Control::button) sendMessage(window, messageKeyDown, keySpace);
        if (controlOf(window) == Control::dropDown) sendMessage(window, messageKeyDown, keyF4);
    }
    void letGo(const SpokenObject& object) override {
        if (object.part) painted->letGo(object);
    }

private:
    // What is painted there, where the control is only an edit over it
    SpokenObject around(WindowHandle control) {
        // Starts with the control itself and climbs by the method parentOf, so it ends at a
        // top-level window and does not go on to its owner. Only a calendar leads across to the
        // window it belongs to.
        for (WindowHandle each = control; each; each = parentOf({each}).window)
            if (isPainted(each)) return painted->focusIn({each});
        return {};
    }
    static bool isOpen(WindowHandle window) {
        // False for everything but drop-downs, so callers need not test the class first.
        return controlOf(window) == Control::dropDown && isVisible(listOfDropDown(window));
    }

    static Spoken tellWindow(WindowHandle window) {
        const WindowHandle speaker = needsLabel(window) ? labelOf(window) : window;
        const MnemonicText caption = readMnemonics(windowText(speaker));
        // The window must exist, as its record is used without a test. tell makes sure of that.
        const Text given = findWindow(window)->spokenName;
        // A name from nameForReaders goes before the caption, but the shortcut below still comes
        // from the caption.
        Spoken spoken{.name = given.empty() ? caption.text : std::u16string(given.view()),
                      .role = static_cast<int>(roleOf(window)),
                      .place = windowRect(window)};
        if (caption.key()) spoken.shortcut = std::u16string(u"Alt+") + caption.key();
        if (!isVisible(window)) spoken.state |= stateInvisible;
        if (!isEnabled(window)) spoken.state |= stateUnavailable;
        if (styleOf(window) & styleTabStop) spoken.state |= stateFocusable;
        if (isChecked(window)) spoken.state |= stateChecked;
        if (isOpen(window)) spoken.state |= stateExpanded;
        // For a drop-down, the style of the edit inside it counts.
        if (editIn(window) && (styleOf(editIn(window)) & editReadOnly)) spoken.state |= stateReadOnly;
        if (controlOf(window) == Control::dropDown) spoken.action = isOpen(window) ? u"Close" : u"Open";
        // A group box gets no action. Kinds below buttonCheckBox are pressed; the others, radio
        // buttons included, are named by whether they are checked now.
        if (controlOf(window) == Control::button && buttonKind(window) != buttonGroupBox)
            spoken.action = buttonKind(window) < buttonCheckBox ? u"Press" : isChecked(window) ? u"Uncheck" : u"Check";
        return spoken;
    }
    static std::optional<Spoken> tellEntry(WindowHandle window, int entry) {
        const std::vector<Text> entries = entriesOf(window);
        // The list may have become shorter since the object was made. Entry 5 of 4 gives nothing.
        if (entry > static_cast<int>(entries.size())) return {};
        const bool isTab = controlOf(window) == Control::tabs;
        // Entries of a closed drop-down can still be told, but as invisible.
        const bool isSeen = controlOf(window) != Control::dropDown || isOpen(window);
        // The place is that of the whole list, not of the single entry.
        return Spoken{
            .name = std::u16string(entries[entry - 1].view()),
            .action = u"Select",
            .role = static_cast<int>(isTab ? AccessibleRole::pageTab : AccessibleRole::listItem),
            .state = int{stateFocusable} | (entry == ::chosenEntry(window) ? int{stateSelected} : 0) |
                     (isSeen && isVisible(window) ? 0 : int{stateInvisible}),
            .place = windowRect(listIn(window)),
        };
    }
};

}  // namespace

SpokenTree& spokenWindows() {
    static Windows windows;
    return windows;
}

// An empty name brings the caption back, and an unknown control is ignored.
void nameForReaders(std::uintptr_t control, std::u16string_view name) {
    if (const WindowRef window = findWindow(control)) window->spokenName = Text(name);
}

// Only the address is kept, so the parts must live as long as anything may be spoken.
void speakOfParts(PaintedParts& parts) { painted = &parts; }
void beginSpeaking() {
    if (painted) painted->begin();
}

// Nobody hears what nobody may see.
SpokenText typedText(WindowHandle edit) {
    constexpr char16_t dot = 0x2022;
    const Text text = windowText(edit);
    const TextRange selected = editSelection(edit);
    // The class is tested as well, because the same style bit can mean something else in another
    // class. An edit for which maskOf gives something is not treated as secret.
    const bool isSecret = controlOf(edit) == Control::edit && !maskOf(edit) && (styleOf(edit) & editPassword);
    const TextRange line = editLineAtCaret(edit);
    // There is one dot for each unit of the text, so the caret, selection and line still fit:
    // "abc" with the caret at 2 becomes three dots with the caret at 2.
    return {.text = isSecret ? std::u16string(text.size(), dot) : std::u16string(text.view()),
            .caret = editCaret(edit),
            .start = selected.start,
            .end = selected.end,
            .isSecret = isSecret,
            .lineStart = line.start,
            .lineEnd = line.end};
}
