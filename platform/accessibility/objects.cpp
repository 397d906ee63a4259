/*
 * Answers the questions that ATK asks about the program's objects, by looking them up in an
 * AccessibleTree at that moment. objectFor() makes a GObject for an object of the tree and picks
 * its type by whether it is a window, has a text or has a list. The type's function tables lead
 * ATK's calls to the small functions above, which find the tree through the shared pointer `all`,
 * so startBusObjects() has to run before an object is made. Requests that would change something
 * are put into `wishes` and do not touch the tree here. When the last reference to an object goes,
 * its finalize function calls forget(), which removes it from the map and gives it back to the
 * tree.
 */
#include "platform/accessibility/objects.h"

#include "platform/text/surrogates.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

// ATK passes its callbacks an object but no context of ours, so they reach the tree through this
// pointer. It is null until startBusObjects(), and the callbacks do not check it.
BusObjects* all = nullptr;

// GObject makes and frees these objects, so the struct has no constructor.
struct BusObject {
    // This must stay the first member. GObject hands out pointers to the base, and busObject()
    // casts them to the whole struct, so both need the same address.
    AtkObject base;
    // GObject fills new instances with zeros, and objectFor() assigns this right after creation.
    // No destructor runs either, so a new member that owns memory must be freed in the finalize
    // function, as `answer` is.
    AccessibleObject object;
    char* answer;  // the last text that was returned; ATK requires that it belongs to the object
};
// Also takes the interface pointers, such as AtkText*, because in GObject they point to the
// instance itself.
BusObject& busObject(gpointer object) { return *static_cast<BusObject*>(object); }
// The result is empty if the tree has nothing to tell about the object; states() then reports it
// as defunct.
std::optional<AccessibleInfo> said(gpointer object) { return all->tree.tell(busObject(object).object); }

// The caller must release the result with g_free(). It is null if the text is not valid UTF-16.
char* utf8(const std::u16string& text) {
    return g_utf16_to_utf8(reinterpret_cast<const gunichar2*>(text.data()), static_cast<glong>(text.size()), nullptr,
                           nullptr, nullptr);
}
// Frees the previous answer of the same object, so a returned pointer is valid until the next
// name, description, action name or shortcut is asked of that object. An empty text is returned as
// null.
const char* answer(gpointer object, const std::u16string& text) {
    char*& last = busObject(object).answer;
    g_free(last);
    last = text.empty() ? nullptr : utf8(text);
    return last;
}

// Role, name and state

AtkRole roleOf(const AccessibleObject& object, int code) {
    // The index is the role code from the tree, so the order matters: an entry inserted in the
    // middle shifts the ones after it. For example, the twelfth row begins with code 44, which
    // gives a check box. The last code is 61.
    static constexpr AtkRole roles[] = {
        ATK_ROLE_UNKNOWN,       ATK_ROLE_PANEL,         ATK_ROLE_MENU_BAR,    ATK_ROLE_SCROLL_BAR,
        ATK_ROLE_UNKNOWN,       ATK_ROLE_UNKNOWN,       ATK_ROLE_UNKNOWN,     ATK_ROLE_UNKNOWN,
        ATK_ROLE_ALERT,         ATK_ROLE_PANEL,         ATK_ROLE_FORM,        ATK_ROLE_MENU,
        ATK_ROLE_MENU_ITEM,     ATK_ROLE_TOOL_TIP,      ATK_ROLE_APPLICATION, ATK_ROLE_DOCUMENT_FRAME,
        ATK_ROLE_PANEL,         ATK_ROLE_CHART,         ATK_ROLE_DIALOG,      ATK_ROLE_PANEL,
        ATK_ROLE_PANEL,         ATK_ROLE_SEPARATOR,     ATK_ROLE_TOOL_BAR,    ATK_ROLE_STATUSBAR,
        ATK_ROLE_TABLE,         ATK_ROLE_COLUMN_HEADER, ATK_ROLE_ROW_HEADER,  ATK_ROLE_PANEL,
        ATK_ROLE_TABLE_ROW,     ATK_ROLE_TABLE_CELL,    ATK_ROLE_LINK,        ATK_ROLE_TOOL_TIP,
        ATK_ROLE_TEXT,          ATK_ROLE_LIST,          ATK_ROLE_LIST_ITEM,   ATK_ROLE_TREE,
        ATK_ROLE_TREE_ITEM,     ATK_ROLE_PAGE_TAB,      ATK_ROLE_PANEL,       ATK_ROLE_INFO_BAR,
        ATK_ROLE_IMAGE,         ATK_ROLE_LABEL,         ATK_ROLE_TEXT,        ATK_ROLE_PUSH_BUTTON,
        ATK_ROLE_CHECK_BOX,     ATK_ROLE_RADIO_BUTTON,  ATK_ROLE_COMBO_BOX,   ATK_ROLE_COMBO_BOX,
        ATK_ROLE_PROGRESS_BAR,  ATK_ROLE_DIAL,          ATK_ROLE_TEXT,        ATK_ROLE_SLIDER,
        ATK_ROLE_SPIN_BUTTON,   ATK_ROLE_IMAGE,         ATK_ROLE_ANIMATION,   ATK_ROLE_IMAGE,
        ATK_ROLE_PUSH_BUTTON,   ATK_ROLE_PUSH_BUTTON,   ATK_ROLE_PUSH_BUTTON, ATK_ROLE_FILLER,
        ATK_ROLE_PAGE_TAB_LIST, ATK_ROLE_IMAGE};
    // An empty object stands for the program itself, whatever the code is.
    if (!object) return ATK_ROLE_APPLICATION;
    // A part with this same role code is not a top-level frame and takes its role from the table.
    if (code == static_cast<int>(AccessibleRole::window) && !object.part) return ATK_ROLE_FRAME;
    if (code < 0 || code >= static_cast<int>(std::size(roles))) return ATK_ROLE_UNKNOWN;
    // ATK has a role of its own for password fields, but the tree's role code does not tell them
    // apart, so the text has to be asked.
    if (code == static_cast<int>(AccessibleRole::text)) {
        const auto text = all->tree.textOf(object);
        if (text && text->isSecret) return ATK_ROLE_PASSWORD_TEXT;
    }
    return roles[code];
}
AtkRole role(AtkObject* object) {
    const auto spoken = said(object);
    // If the tree tells nothing, code 0 is used, the first entry of the table. For the program,
    // roleOf() does not look at the code.
    return roleOf(busObject(object).object, spoken ? spoken->role : 0);
}

const char* name(AtkObject* object) {
    // This string belongs to GLib, so it must not go through answer(), which would later free what
    // it stores.
    if (!busObject(object).object) return g_get_prgname();
    const auto spoken = said(object);
    return answer(object, spoken ? spoken->name : u"");
}
const char* description(AtkObject* object) {
    const auto spoken = said(object);
    return answer(object, spoken ? spoken->description : u"");
}

AtkStateSet* states(AtkObject* object) {
    // The caller receives the only reference to this new set and has to release it.
    AtkStateSet* const set = atk_state_set_new();
    const AccessibleObject& asked = busObject(object).object;
    const auto add = [&](bool isSo, std::initializer_list<AtkStateType> states) {
        for (const AtkStateType state : states)
            if (isSo) atk_state_set_add_state(set, state);
    };
    if (!asked) return set;
    // The object can change without an event. This state tells screen readers not to cache its properties.
    add(true, {ATK_STATE_TRANSIENT});
    const auto spoken = said(object);
    // A defunct object gets no states beyond this one and the transient state, since the rest is
    // derived from what the tree tells.
    add(!spoken, {ATK_STATE_DEFUNCT});
    if (!spoken) return set;
    const int state = spoken->state;
    const auto role = static_cast<AccessibleRole>(spoken->role);
    using enum AccessibleRole;
    const bool isEntry = role == listItem || role == pageTab;
    const bool isBox = role == checkButton || role == radioButton, hasList = role == comboBox || role == dropList;
    // Either flag makes the object read-only, and also keeps a text from being called editable
    // below.
    const bool isFixed = state & (stateReadOnly | stateProtected);
    // In ATK, visible means that the object is meant to be seen, and showing that it can be seen
    // now. An object scrolled out of view, with both stateInvisible and stateOffScreen set, is
    // therefore visible but not showing.
    add(!(state & stateInvisible) || (state & stateOffScreen), {ATK_STATE_VISIBLE});
    add(!(state & stateInvisible), {ATK_STATE_SHOWING});
    add(!(state & stateUnavailable), {ATK_STATE_ENABLED, ATK_STATE_SENSITIVE});
    add(state & stateFocusable, {ATK_STATE_FOCUSABLE});
    // Compares with the focus that was last reported and not with the tree's, so this state agrees
    // with the events that screen readers have received.
    add(object == all->focus, {ATK_STATE_FOCUSED});
    add(isBox, {ATK_STATE_CHECKABLE});
    add(state & stateChecked, {ATK_STATE_CHECKED});
    add(isEntry, {ATK_STATE_SELECTABLE});
    add(state & stateSelected, {ATK_STATE_SELECTED});
    add(hasList, {ATK_STATE_EXPANDABLE});
    add(state & stateExpanded, {ATK_STATE_EXPANDED});
    add(state & stateSizeable, {ATK_STATE_RESIZABLE});
    add(isFixed, {ATK_STATE_READ_ONLY});
    add(role == text && !isFixed, {ATK_STATE_EDITABLE});
    // A report can have millions of children, so screen readers must not read all of them.
    add(role == client, {ATK_STATE_MANAGES_DESCENDANTS});
    // Without a focus, windowAround() returns null, which equals no object, so no window is
    // active.
    add(object == windowAround(all->focus), {ATK_STATE_ACTIVE});
    return set;
}

// Parents, children and positions

int childCount(AtkObject* object) { return all->tree.childCount(busObject(object).object); }
AtkObject* child(AtkObject* object, int number) {
    const AccessibleObject found = all->tree.child(busObject(object).object, number);
    // ATK expects a new reference that the caller releases. The check for an empty result is
    // needed because objectFor() would return the program for it.
    return found ? static_cast<AtkObject*>(g_object_ref(all->objectFor(found))) : nullptr;
}
int numberInParent(AtkObject* object) {
    // The program has no parent, which ATK expresses as -1.
    return busObject(object).object ? all->tree.numberOf(busObject(object).object) : -1;
}

void extents(AtkComponent* object, int* x, int* y, int* width, int* height, AtkCoordType from) {
    const auto spoken = said(object);
    Rect place = spoken ? spoken->place : Rect();
    // The tree gives places on the screen, so screen coordinates need no outer object. The others
    // start at the direct parent, and window coordinates go on up to the window.
    AtkObject* around = from == ATK_XY_SCREEN ? nullptr : ATK_OBJECT(object)->accessible_parent;
    if (from == ATK_XY_WINDOW) around = windowAround(around);
    // The program has no place, so a top-level window keeps its screen coordinates even if asked
    // relative to its parent.
    const auto outer = around && objectBehind(around) ? said(around) : std::nullopt;
    // For example, an object at 150, 220 whose outer object is at 100, 200 gets the position 50,
    // 20.
    if (outer) place = place.movedBy(-outer->place.left, -outer->place.top);
    *x = place.left;
    *y = place.top;
    *width = place.width();
    *height = place.height();
}
AtkObject* childAt(AtkComponent* object, int x, int y, AtkCoordType from) {
    int left = 0, top = 0, width = 0, height = 0;
    // If the point is not in screen coordinates, take it as relative to the corner of the object.
    if (from != ATK_XY_SCREEN) extents(object, &left, &top, &width, &height, ATK_XY_SCREEN);
    // The tree takes screen coordinates. With the object's corner at 300, 100, the relative point
    // 10, 5 becomes 310, 105. For a point on the screen, left and top are still 0.
    const AccessibleObject found = all->tree.childAt(busObject(object).object, {x + left, y + top});
    return found ? static_cast<AtkObject*>(g_object_ref(all->objectFor(found))) : nullptr;
}

// Actions

void wish(gpointer object, BusObjects::Wish::Kind kind, int start = 0, int end = 0) {
    // The reference keeps the object alive while the request waits. Whoever takes the wish from
    // the queue must release it, as runRequests() does.
    all->wishes.push_back({kind, static_cast<AtkObject*>(g_object_ref(object)), start, end});
}
gboolean takeFocus(AtkComponent* object) {
    const auto spoken = said(object);
    const bool canBe = spoken && (spoken->state & stateFocusable) && !(spoken->state & stateUnavailable);
    if (canBe) wish(object, BusObjects::Wish::takeFocus);
    // TRUE means that the request was accepted; the focus has not moved yet.
    return canBe;
}
gboolean act(AtkAction* object, int number) {
    const auto spoken = said(object);
    // An object has at most one action, so 0 is the one valid number. The test for a nonempty
    // action is the same as in actionCount().
    const bool canBe = number == 0 && spoken && !spoken->action.empty() && !(spoken->state & stateUnavailable);
    if (canBe) wish(object, BusObjects::Wish::act);
    return canBe;
}
int actionCount(AtkAction* object) {
    const auto spoken = said(object);
    return spoken && !spoken->action.empty();
}
const char* actionName(AtkAction* object, int) {
    const auto spoken = said(object);
    return answer(object, spoken ? spoken->action : u"");
}
// Returns the shortcut in the notation of ATK: "Alt+N" becomes "<Alt>N".
const char* shortcut(AtkAction* object, int) {
    const auto spoken = said(object);
    if (!spoken || spoken->shortcut.empty()) return nullptr;
    // Takes what follows the last plus sign. Without a plus sign the whole text is the key, so "N"
    // also becomes "<Alt>N".
    const std::size_t plus = spoken->shortcut.rfind(u'+');
    return answer(object, u"<Alt>" + spoken->shortcut.substr(plus == spoken->shortcut.npos ? 0 : plus + 1));
}

// Texts

SaidText textIn(gpointer object) { return all->textOf(busObject(object).object).value_or(SaidText()); }
int length(const SaidText& said) { return static_cast<int>(said.text.size()); }
char* part(const SaidText& said, int start, int end) {
    // A negative end means the end of the text. The end is clamped to the start, so the length
    // cannot be negative: in a text of 5 characters, 3 to 1 gives an empty string.
    const int from = std::clamp(start, 0, length(said)),
              to = end < 0 ? length(said) : std::clamp(end, from, length(said));
    return g_ucs4_to_utf8(reinterpret_cast<const gunichar*>(said.text.data()) + from, to - from, nullptr, nullptr,
                          nullptr);
}

char* textBetween(AtkText* object, int start, int end) { return part(textIn(object), start, end); }
gunichar characterAt(AtkText* object, int offset) {
    const SaidText said = textIn(object);
    // The position right after the last character is a valid caret offset but has no character, so
    // it also gives 0.
    return offset >= 0 && offset < length(said) ? said.text[offset] : 0;
}
int characterCount(AtkText* object) { return length(textIn(object)); }
int caretOffset(AtkText* object) { return textIn(object).caret; }
// Describes the whole text as one run without attributes. Without any run, screen readers would not read the text.
AtkAttributeSet* attributesAt(AtkText* object, int, int* start, int* end) {
    *start = 0;
    *end = characterCount(object);
    // An AtkAttributeSet is a GSList, so null is a valid set without entries.
    return nullptr;
}

// Returns the character, word, sentence or line at this offset, or the last one if the offset is the end of the text.
// It extends to the start of the next one, so a word includes the spaces after it. If a paragraph is wrapped, only the
// line with the caret is known. The lines before it are then returned as one, and so are those after it.
char* unitAt(AtkText* object, int offset, AtkTextGranularity unit, int* start, int* end) {
    // Read once, so that the boundaries and the returned part come from the same state of the
    // text.
    const SaidText said = textIn(object);
    const auto at = [&](int i) { return said.text[i]; };
    // Tells whether a unit starts at i. It reads the character before i as well as the one at i,
    // so i must be at least 1 and less than the length; both loops below check this first.
    const auto beginsAt = [&](int i) {
        const char32_t before = at(i - 1);
        switch (unit) {
            case ATK_TEXT_GRANULARITY_CHAR:
                return true;
            case ATK_TEXT_GRANULARITY_WORD:
                // A word starts where a letter or digit follows something else. In "ab, cd",
                // offset 1 gives "ab, " because the next start is at 4.
                return g_unichar_isalnum(at(i)) && !g_unichar_isalnum(before);
            case ATK_TEXT_GRANULARITY_SENTENCE:
                // A sentence starts after a line break, or after a space that follows one of these
                // marks, as at 4 in "Hi. Go". The test i > 1 keeps i - 2 from going below 0.
                return before == U'\n' || (i > 1 && before == U' ' &&
                                           std::u32string_view(U".!?").find(at(i - 2)) != std::u32string_view::npos);
            default:
                // lineEnd already includes the line break, see textOf(), so it is the place where
                // the text after the caret's line starts.
                return before == U'\n' || i == said.lineStart || i == said.lineEnd;
        }
    };
    // Offset -1 becomes 0. At the end of the text, the first loop steps back at least once: in "ab
    // cd", offset 5 gives the word from 3 to 5. An empty text gives an empty string from 0 to 0.
    const int from = std::clamp(offset, 0, length(said));
    *start = from;
    while (*start > 0 && (*start == length(said) || !beginsAt(*start))) --*start;
    *end = std::min(from + 1, length(said));
    while (*end < length(said) && !beginsAt(*end)) ++*end;
    return part(said, *start, *end);
}
char* textAt(AtkText* object, int offset, AtkTextBoundary boundary, int* start, int* end) {
    // The index is the AtkTextBoundary. This older ATK call distinguishes units by their starts
    // and by their ends, and both are answered with the same unit.
    constexpr AtkTextGranularity units[] = {ATK_TEXT_GRANULARITY_CHAR,     ATK_TEXT_GRANULARITY_WORD,
                                            ATK_TEXT_GRANULARITY_WORD,     ATK_TEXT_GRANULARITY_SENTENCE,
                                            ATK_TEXT_GRANULARITY_SENTENCE, ATK_TEXT_GRANULARITY_LINE,
                                            ATK_TEXT_GRANULARITY_LINE};
    // As an unsigned number, a negative value would be huge, so one comparison below covers both
    // ends of the table.
    const auto number = static_cast<std::size_t>(boundary);
    return unitAt(object, offset, number < std::size(units) ? units[number] : ATK_TEXT_GRANULARITY_LINE, start, end);
}

int selectionCount(AtkText* object) {
    const SaidText said = textIn(object);
    // Gives 1 or 0. Equal positions are just a caret and do not count as a selection.
    return said.end > said.start;
}
char* selected(AtkText* object, int number, int* start, int* end) {
    const SaidText said = textIn(object);
    *start = *end = 0;
    // There is at most one selection, with number 0. The positions were set to 0 before, so the
    // caller gets defined values here too.
    if (number != 0 || said.end <= said.start) return nullptr;
    *start = said.start;
    *end = said.end;
    return part(said, said.start, said.end);
}
gboolean select(AtkText* object, int start, int end) {
    // The positions count characters. They are converted to UTF-16 units when the wish is carried
    // out, using the text as it is then.
    wish(object, BusObjects::Wish::select, start, end);
    return TRUE;
}

// The chosen entry of a list

int chosenCount(AtkSelection* object) { return all->tree.chosenEntry(busObject(object).object) > 0; }
gboolean isChosen(AtkSelection* object, int entry) {
    // chosenEntry() counts from 1 and gives 0 if nothing is chosen, while ATK counts children from
    // 0.
    return all->tree.chosenEntry(busObject(object).object) == entry + 1;
}
AtkObject* chosen(AtkSelection* object, int number) {
    // At most one entry can be chosen, so another number is treated as no entry. If entry 3 is
    // chosen, number 0 returns child 2.
    const int entry = number == 0 ? all->tree.chosenEntry(busObject(object).object) : 0;
    return entry > 0 ? child(ATK_OBJECT(object), entry - 1) : nullptr;
}

// The types of objects. They differ in the ATK interfaces that they implement.

template <class Interface, void (*fill)(Interface&)>
void implement(GType type, GType interface) {
    // GObject needs a plain C function here. Because `fill` is a template argument, the lambda
    // captures nothing and converts to one.
    const GInterfaceInfo info = {[](gpointer made, gpointer) { fill(*static_cast<Interface*>(made)); }, nullptr,
                                 nullptr};
    g_type_add_interface_static(type, interface, &info);
}
void fillComponent(AtkComponentIface& component) {
    component.get_extents = extents;
    component.ref_accessible_at_point = childAt;
    component.grab_focus = takeFocus;
}
void fillAction(AtkActionIface& action) {
    action.do_action = act;
    action.get_n_actions = actionCount;
    action.get_name = actionName;
    action.get_keybinding = shortcut;
}
void fillText(AtkTextIface& text) {
    text.get_text = textBetween;
    text.get_character_at_offset = characterAt;
    text.get_character_count = characterCount;
    text.get_caret_offset = caretOffset;
    text.get_run_attributes = attributesAt;
    text.get_string_at_offset = unitAt;
    text.get_text_at_offset = textAt;
    text.get_n_selections = selectionCount;
    text.get_selection = selected;
    text.add_selection = select;
    // With a single selection, its number does not matter, and setting it is the same as adding
    // it.
    text.set_selection = [](AtkText* object, int, int start, int end) { return select(object, start, end); };
    // Moving the caret is a selection that starts and ends at the same place.
    text.set_caret_offset = [](AtkText* object, int offset) { return select(object, offset, offset); };
}
void fillSelection(AtkSelectionIface& selection) {
    selection.get_selection_count = chosenCount;
    selection.is_child_selected = isChosen;
    selection.ref_selection = chosen;
}
// There is nothing to fill in. The interface is still needed: it provides the window signals, such
// as "activate", and windowAround() recognizes windows by it.
void fillWindow(AtkWindowIface&) {}

void fillClass(gpointer made, gpointer) {
    static gpointer parent = nullptr;
    // Runs once for each registered type. They are all derived directly from AtkObject, so sharing
    // one static variable is enough, and the finalize lambda can use it without a capture.
    parent = g_type_class_peek_parent(made);
    auto& object = *static_cast<AtkObjectClass*>(made);
    object.get_name = name;
    object.get_description = description;
    object.get_role = role;
    object.ref_state_set = states;
    object.get_n_children = childCount;
    object.ref_child = child;
    object.get_index_in_parent = numberInParent;
    G_OBJECT_CLASS(made)->finalize = [](GObject* gone) {
        // This must come first, while the struct still tells which object of the tree it stands
        // for. The parent's function comes last, because it cleans up the base that the others
        // rely on.
        all->forget(ATK_OBJECT(gone));
        g_free(busObject(gone).answer);
        G_OBJECT_CLASS(parent)->finalize(gone);
    };
}

// The instance size makes room for the members that BusObject adds to its base. GObject accepts a
// type name once, so callers must keep the result and not register the same name again.
GType registerKind(const char* name) {
    const GTypeInfo info = {
        .class_size = sizeof(AtkObjectClass), .class_init = fillClass, .instance_size = sizeof(BusObject)};
    const GType type = g_type_register_static(ATK_TYPE_OBJECT, name, &info, GTypeFlags{});
    implement<AtkComponentIface, fillComponent>(type, ATK_TYPE_COMPONENT);
    return type;
}
GType windowKind() {
    // A static local is initialized at the first call, so the type is registered once.
    static const GType type = [] {
        const GType made = registerKind("OrvexWindow");
        implement<AtkWindowIface, fillWindow>(made, ATK_TYPE_WINDOW);
        return made;
    }();
    return type;
}
// In GObject, interfaces belong to a type and not to a single object. Each combination of text and
// list therefore needs its own type, registered when first used. For example, a text without a
// list is names[1][0], "OrvexText".
GType partKind(bool hasText, bool hasList) {
    static constexpr const char* names[2][2] = {{"OrvexObject", "OrvexList"}, {"OrvexText", "OrvexChoice"}};
    static GType kinds[2][2] = {};
    GType& kind = kinds[hasText][hasList];
    // A GType of 0 means that this kind has not been registered yet.
    if (kind) return kind;
    kind = registerKind(names[hasText][hasList]);
    implement<AtkActionIface, fillAction>(kind, ATK_TYPE_ACTION);
    if (hasText) implement<AtkTextIface, fillText>(kind, ATK_TYPE_TEXT);
    if (hasList) implement<AtkSelectionIface, fillSelection>(kind, ATK_TYPE_SELECTION);
    return kind;
}

}  // namespace

BusObjects& busObjects() { return *all; }
// Nothing here deletes the BusObjects, as bus objects still call it through `all` when they are
// finalized.
void startBusObjects(AccessibleTree& tree) { all = new BusObjects(tree); }
// objectFor() uses this to decide whether a new object implements the selection interface.
bool hasEntries(const AccessibleInfo& spoken) {
    using enum AccessibleRole;
    return std::ranges::count(std::array{comboBox, dropList, list, pageTabList},
                              static_cast<AccessibleRole>(spoken.role)) > 0;
}
// The search starts with the object itself, so a window returns itself. The program is not a
// window and has no parent, so the search ends with null there.
AtkObject* windowAround(AtkObject* object) {
    while (object && !ATK_IS_WINDOW(object)) object = object->accessible_parent;
    return object;
}
// The reference points into the bus object. Copy it if it must outlive that object.
const AccessibleObject& objectBehind(AtkObject* object) { return busObject(object).object; }

AtkObject* BusObjects::objectFor(const AccessibleObject& given) {
    // Some objects, such as notes, have a text only while the user edits them. When the user begins, the bus object is
    // replaced by one with a text.
    const auto isSame = [&](AtkObject* object) {
        // Asks for a replacement just when an object without text support now has a text. One that
        // has lost its text is kept and answers with an empty text.
        return ATK_IS_TEXT(object) || ATK_IS_WINDOW(object) || !given || !tree.textOf(given);
    };
    if (const auto found = known_.find(given); found != known_.end() && isSame(found->second)) {
        // The known bus object already holds the tree's object, so the one that was passed in is
        // given back at once. A new bus object keeps it instead until forget().
        tree.letGo(given);
        return found->second;
    }
    const bool isWindow = given && !given.part && !given.entry && !tree.parentOf(given);
    const auto spoken = given ? tree.tell(given) : std::nullopt;
    // The interfaces are fixed from here on, even if the role changes later.
    const GType kind = isWindow ? windowKind() : partKind(given && tree.textOf(given), spoken && hasEntries(*spoken));
    auto* const made = static_cast<AtkObject*>(g_object_new(kind, nullptr));
    busObject(made).object = given;
    // The map holds no reference, so forget() has to remove the entry before the object is gone.
    // If an older bus object is replaced, it loses its entry here but can live on while others
    // refer to it.
    known_[given] = made;
    // The queue takes over the reference from g_object_new(). The caller gets a borrowed pointer
    // and must add a reference to keep it, as child() does.
    recent_.push_back(made);
    // The object keeps a reference to its parent, so the parent exists at least as long as the object.
    if (given) atk_object_set_parent(made, objectFor(tree.parentOf(given)));
    constexpr std::size_t maxRecent = 2000;
    // The addition that makes 2001 objects pushes out the first. An entry leaves the queue before
    // its release, so the queue does not keep a pointer to a freed object.
    while (recent_.size() > maxRecent) {
        AtkObject* const oldest = recent_.front();
        recent_.pop_front();
        g_object_unref(oldest);
    }
    return made;
}

void BusObjects::removeWindow(std::uintptr_t window) {
    // Removes the map entries but frees no objects. Those that are still referenced remain, and
    // their later forget() finds no entry, or a newer one that it leaves alone.
    std::erase_if(known_, [&](const auto& each) { return each.first.window == window; });
}

void BusObjects::forget(AtkObject* gone) {
    const AccessibleObject& object = objectBehind(gone);
    // The entry can already belong to the object that replaced this one, so it is erased only if
    // it still points here.
    if (const auto found = known_.find(object); found != known_.end() && found->second == gone) known_.erase(found);
    // Needed even without a map entry, because each bus object holds its own claim on the tree's
    // object.
    tree.letGo(object);
}

// Returns 2 for "\r\n", 1 for a single line break character, and 0 for others or at the end of the
// text. `at` must not exceed the size, or substr() throws.
static int lengthOfLineEnd(std::u16string_view text, std::size_t at) {
    if (text.substr(at, 2) == u"\r\n") return 2;
    return at < text.size() && (text[at] == u'\n' || text[at] == u'\r');
}

std::optional<SaidText> BusObjects::textOf(const AccessibleObject& object) const {
    const std::optional<AccessibleText> typed = tree.textOf(object);
    if (!typed) return {};
    SaidText said;
    const std::u16string& units = typed->text;
    // Is called before the character at this unit is added, so the size is the number of
    // characters in front of it. After one plain character and one surrogate pair, unit 3 becomes
    // position 2.
    const auto placeOf = [&](int unit) { return unit <= 0 ? 0 : static_cast<int>(said.text.size()); };
    // Runs one step past the last unit, because the caret and the ends can be there. The loop
    // stops before reading a unit at that place.
    for (std::size_t i = 0; i <= units.size(); ++i) {
        const int unit = static_cast<int>(i);
        if (typed->caret == unit) said.caret = placeOf(unit);
        if (typed->start == unit) said.start = placeOf(unit);
        if (typed->end == unit) said.end = placeOf(unit);
        if (typed->lineStart == unit) said.lineStart = placeOf(unit);
        // Moves the end behind the line break, where unitAt() expects the next line to start. In
        // "ab\r\ncd", the line end 2 becomes 4, the position of "c".
        if (typed->lineEnd == unit) said.lineEnd = placeOf(unit) + lengthOfLineEnd(units, i);
        if (i == units.size()) break;
        const bool isLong = isSurrogatePair(units, i);
        // Replace unpaired surrogates, because the accessibility bus rejects texts that contain them.
        said.text += !isLong && isSurrogate(units[i]) ? U'\xFFFD' : characterAt(units, i);
        // The pair has become one character, so its second unit must not be read as an unpaired
        // surrogate.
        if (isLong) ++i;
    }
    return said;
}
