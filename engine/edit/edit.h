// Data entry: the current item, the text that the user types into it, and the ways to go to another item.
//
// An item is what a column object shows for a row (engine/layout/viewport.h). The text of the current item is in an
// edit window over the item, or in the document of a rich text report. If an item has no edit window, as with check
// boxes, its text is in the state of the report.
//
// vxAcceptText() stores what the user has typed or chosen: it checks the text, asks the program, stores the value and
// repaints whatever depends on it.
//
// "The user" is the person at the window, "the program" is what links this library. Many functions here send events,
// and the program may do anything while it handles one, even destroy the report (InstanceGone in engine/model/life.h).
#pragma once

#include "engine/layout/viewport.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"
#include "orvex/events.h"
#include "platform/windows/window.h"

#include <optional>
#include <vector>

struct VX_GOB_BUTTON;
struct RetrieveOptions;  // engine/data
struct Message;          // engine/window/delegates.h

// Connects a new report with data entry. Call before its rows are shown or changed.
void connectEditDelegates(VX_INSTANCE& instance);
// Lets vxDescribe and vxModify work with the window of a report. Call before the report gets this window.
void showPropertiesInWindow(VX_INSTANCE& instance);

// The current item. Its row counts from 0 and is -1 if there is none.
//
// If no item has been chosen yet, ensureCurrentItem() chooses one, which may send events. It can still return none, for
// example if there are no rows or if the program refuses. currentItem() never chooses an item.
Item ensureCurrentItem(VX_INSTANCE& instance);
Item currentItem(VX_INSTANCE& instance);
// The current row, from 0; -1 if there is none. If rows are side by side, it can differ from currentItem().row, which
// is usually the first row of the line.
int currentRow(VX_INSTANCE& instance);
const VX_GOB_COLUMN* currentColumn(VX_INSTANCE& instance);  // null if no field is current
void showCurrentItem(VX_INSTANCE& instance);                // scrolls it into view

// Whether this column is visible and not protected in this row. Does not consider what else prevents editing, such as a
// read-only report or the preview.
bool canBeEdited(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

struct MoveOptions {
    bool asksHost = true;   // ask the program whether another row may become current, and notify it afterwards
    bool tellsHost = true;  // tell the program which item has the focus
    // Close a document that is being edited in place. If the document refuses, the current item stays.
    bool closesDocument = true;
};
// Makes the wanted item current, or the next one that can be edited, unless the program refuses. If there is none, only
// the row becomes current. Discards text that was typed but not accepted.
void vxMakeItemCurrent(VX_INSTANCE& instance, Item wanted, MoveOptions how = {});
// Goes to the item of a row, counted from 0, and a column of the table. Accepts the typed text before it leaves the
// current item. Column 0 keeps the current column.
Status vxSetCurrentCell(VX_INSTANCE& instance, int row, int column);
// Accepts the typed text, then moves. Returns false without moving if the text was refused.
bool vxMoveEditToItem(VX_INSTANCE& instance, Item wanted, MoveOptions how = {});
void clearCurrentItem(VX_INSTANCE& instance);

// Decides which window handles a key that the report or its edit has received: the returned window, the one that
// received it (0), or none (std::nullopt). Returns 0 for all messages that are not keys.
std::optional<WindowHandle> routeKey(VX_INSTANCE& instance, const Message& message);
// Call when the user clicks into a rich text report. From then on the user is working in the current item, as after a
// key press.
void onRichTextClicked(VX_INSTANCE& instance);

// What the user is typing survives most changes of the report. The following code handles these changes:
//
//     the definition changed          onReportChanged(), and remakeEditors() for another edit style
//     the value or the rows changed   DataEditDelegateImpl
//     all rows were retrieved again   resumeItem(), which finds the row again and puts the text back
//
// If the program stores another value in the item, this value replaces the typed text. But the typed text stays in
// these cases:
//
// - The program is handling VX_EVENT_ITEM_CHANGED. The text is still to be stored then.
// - The program is getting the events for an item that has become current again after a retrieve.
// - The item has already had this value since the user began to type, and the user has not pressed a button since. An
// unfinished text can be stored in the row while the user goes on typing (see Accept::soFar).

enum class ReportChange : std::uint8_t {
    // The report starts again at its first row. But the current row stays if the user is typing in it, unless it is
    // hidden.
    everything,
    access,    // The column passed to onReportChanged() was hidden or shown, protected or released.
    tabOrder,  // The column passed to onReportChanged() may have entered or left the tab order.
    heights,   // Rows have other heights.
};
// Makes another item current if the change requires it. The typed text is accepted first. If it is refused, it stays in
// the edit and the item stays current.
void onReportChanged(VX_INSTANCE& instance, ReportChange what, const VX_GOB_COLUMN* changed = nullptr);

// How strict vxAcceptText() is.
enum class Accept : std::uint8_t {
    all,  // The text is checked in full, unless EditState::isTypingMeanwhile() is true.
    // The program does something while the user may be typing. If the user is typing, a valid text is stored, and any
    // other text stays in the edit without a message. If the user has finished, this is the same as `all`.
    soFar,
    toLeave,  // Like soFar, but vxAcceptText() returns false for an invalid text, so that the item can stay current.
    // Like soFar, but a text that was not changed is not checked, even if a required value is missing. The user can
    // still enter it later.
    changes,
};
// Stores the text of the edit, or the given one, in the current item. Returns false if the text was refused, or if a
// document that is being edited in place refuses to be stored. The item then has to keep the focus.
bool vxAcceptText(VX_INSTANCE& instance, Accept what = Accept::all);
bool vxAcceptText(VX_INSTANCE& instance, const Text& text);

// The text in the edit. A stored text is what goes into the row: a code, for example, and not the name that a list
// shows for it. Null is a Text that is not given().
Text vxGetEditText(VX_INSTANCE& instance);                    // as it would be stored
void vxSetEditText(VX_INSTANCE& instance, const Text& text);  // takes a stored text
void onTextTyped(VX_INSTANCE& instance);                      // call when the user has typed, cut or pasted
void typeIntoEdit(VX_INSTANCE& instance, const Text& text);   // sets a stored text, which is still to be accepted
// Converts a text from the program to a stored text. The program may name a value by the text that a list shows for it.
Text toStoredText(VX_INSTANCE& instance, const Text& text);
// The text that is being checked at the moment, by the rules of a column or by the program. Null at other times.
Text textBeingChecked(VX_INSTANCE& instance);
WindowHandle editControl(VX_INSTANCE& instance);  // the window in which the user types; 0 if the current item has none
void sizeHiddenEdit(VX_INSTANCE& instance);       // gives a hidden edit the size of its item
// The text with which the user starts to edit an item in a rich text report. It may differ from the text that is shown.
Text textInDocument(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

// The text of the current item and what has happened to it. Reset whenever an item becomes current.
struct TypedText {
    // The stored text that was last put into the edit or written to the row. What the user has typed since then is in
    // the edit window or the document.
    Text text;
    bool isModified = false;
    // The user has typed, and has not finished with the text. Unlike isModified, this stays true when the text is
    // stored in the row. It becomes false when the user is done, for example when another item becomes current.
    bool hasStartedTyping = false;
    bool hasEnteredValue = false;  // A new value was offered to the program, which may have rejected it.
    // The text was set by typeIntoEdit(), for the program or for a choice from a list, and not typed. It is always
    // checked in full, because the program needs to know if the text breaks a rule. Stays false while the text is in
    // the document of a rich text report.
    bool isAssigned = false;
    bool replacesAll = false;  // The key or one-line paste that is being handled replaces the whole text.
    bool isTypedAnew = false;  // The whole text was replaced (see replacesAll) or deleted.
    // The value that the typed text stood for before the choices of the column changed. With the new choices, the text
    // could mean another value.
    std::optional<Text> valueBeforeNewChoices;
    Text pasted;  // The text of EditState::copied, if it was pasted here from another row. Cleared by the next change.
    // The value when the user started typing, and every unfinished text that was stored since then. If the row gets one
    // of these values again, typing goes on. Any other value usually replaces the text.
    std::vector<Text> knownTexts;
    // The finished text that was refused last in an edit window, and EditedItem::timesTyped at that time.
    struct Refused {
        Text text;
        int timesTyped = 0;
    } refused;
    // The value that Esc restores after choices from a list. This is the value before the first choice since the list
    // was opened, the rows were saved or the item became current.
    std::optional<Text> valueBeforeChoice;
};

// The current item and its text. If there is an edit window, the actual text is in it. In a rich text report, it is in
// the document, which keeps this struct up to date.
struct EditedItem : TypedText {
    TypedText& typedText() { return *this; }

    RowId row = 0;  // stays the same when rows move
    // Counts how often typing, pasting or the like has changed the text in the edit, even if that was undone. Choices
    // from a list do not count. Never reset.
    int timesTyped = 0;
};
EditedItem& editedItem(VX_INSTANCE& instance);

// Returns the value that would be stored if the user entered `value` in an item of the table, or std::nullopt if the
// user could not enter it. The rules of the column do not apply to the value that the item already has. Does not ask
// the program whether it accepts the value, and shows no message if the value is refused. The row counts from 0.
std::optional<Value> enteredValue(VX_INSTANCE& instance, const Value& value, int row, int column);

enum class Navigation {
    previousRow = 1,
    nextRow,
    previousColumn,
    nextColumn,
    firstColumn,
    firstItem,
    lastColumn,
    lastItem,
    previousPage,
    nextPage,
    row,     // by its number from 0, or the nearest one that exists
    column,  // by its number in the table
};
// Goes to another item. Returns false if there is none to go to, for example at an edge of the report. Returns true if
// the typed text was refused, although the item then stays current. In the preview, scrolls instead, and returns true
// even at the end of the report.
bool vxNavigate(VX_INSTANCE& instance, Navigation action, int argument = 0);
// Does the same for programs, and returns the first visible row, from 1. If the report is nested, this moves in the
// outermost report.
int vxNavigateByMessage(VX_INSTANCE& instance, Navigation action, int argument = 0);

// Check boxes and radio buttons
void vxCheckBoxClick(VX_INSTANCE& instance);
void chooseRadioButton(VX_INSTANCE& instance, int number);

// Lists of drop-down columns
bool allowsTyping(VX_INSTANCE& instance);
bool isListOpen(VX_INSTANCE& instance);
void toggleList(VX_INSTANCE& instance);
void closeList(VX_INSTANCE& instance);  // also closes the calendar of a date
// Chooses an entry of the open list. Returns false if that is not possible, or if the value was refused.
bool takeFromList(VX_INSTANCE& instance, int entry);
// The report with the drop-down column that uses `list` for its choices. Null if `list` is not such a list.
VX_INSTANCE* ownerOfList(VX_INSTANCE& list);
// Call before a column of `list` opens the list with this name. Returns true if that list would contain itself, because
// `list` or a list that uses it, directly or through further lists, was opened with this name. The column must not open
// the list then.
bool isListCalled(VX_INSTANCE& list, const Text& name);
void retryMissingLists(VX_INSTANCE& instance);  // call when lists that could not be found may exist now

// For screen readers. currentItemChanged() is called whenever the program gets VX_EVENT_ITEM_FOCUS_CHANGED, and
// markChanged() when the user chooses another value in a check box or radio buttons.
struct ItemListener {
    virtual ~ItemListener() = default;
    virtual void currentItemChanged(VX_INSTANCE&) {}
    // If another radio button was chosen before, `formerButton` is its number, from 0. Otherwise it is -1.
    virtual void markChanged(VX_INSTANCE&, int /*formerButton*/) {}
};
void setItemListener(ItemListener* listener);

constexpr int everyRow = -1;
void selectRow(VX_INSTANCE& instance, int row, bool select);  // does nothing in nested reports

// Commits what a button or a web page has done in the database, or rolls it back if `isGood` is false. Buttons and web
// pages use the transaction of the program, but the program would not end it after their work, so this function does.
void endWork(VX_INSTANCE& instance, bool isGood);
Expected<int> retrieveByAction(VX_INSTANCE& instance, const RetrieveOptions& options);  // 0 in query mode
// Rows stay marked as changed unless both the update and the commit succeed.
Status updateAndCommit(VX_INSTANCE& instance);

// Runs the action of a button, with its events.
void vxButtonAction(VX_INSTANCE& instance, VX_GOB_BUTTON& button, int row);

// Handles Alt with a letter: goes to the column or presses the button with this accelerator. Returns false if no column
// or visible button has it. Columns do not count if there are no rows.
bool vxOnSysChar(VX_INSTANCE& instance, char16_t key);
// For programs: does the same as vxOnSysChar(), although the user has not pressed a key. If a column was found, the
// report takes the focus. If a button was found, it only does so if no other report of the window has the focus.
bool pressAccelerator(VX_INSTANCE& instance, char16_t key);

// What the program can find out while it handles an event
struct LastClick {
    int row = 0, column = 0;  // from 1; 0 for none
};
LastClick lastClick(VX_INSTANCE& instance);
struct PressedButton {
    Text name;
    int row = -1;  // from 0
};
const PressedButton& lastPressedButton(VX_INSTANCE& instance);  // pressed by mouse or key
char16_t systemCharacter(VX_INSTANCE& instance);                // of VX_EVENT_SYSTEM_CHARACTER; 0 at other times

// The name by which an event refers to an object, so that the program can look it up. A column without a name is called
// "#" and its number. Any other object without a name gets a permanent one. If there is no object, the name is "orvex",
// which stands for the report.
Text objectReference(VX_INSTANCE& instance, const VX_GOB* object);
// Sends a mouse event, during which the program can ask for lastClick(). Rows count from 1.
int tellMouseEvent(VX_INSTANCE& instance, VX_EVENT event, Point at, int row, const VX_GOB* object);
int tellKeyDown(VX_INSTANCE& instance, int key);
