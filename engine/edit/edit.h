// Data entry: the current item, the text typed into it, and everything that moves to another item.
//
// An item is what a column object shows in one line of rows (engine/layout/viewport.h). The text of the current item is
// in an edit window placed over it, or, in a report without a window, in the state of the report.
//
// All changes to items go through vxAcceptText(): it checks the text, asks the program, stores the value and repaints
// whatever depends on it.
//
// "The user" is the person at the window, "the program" is what links this library. Most functions here send events,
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
// Call before the report gets a window. From then on, vxDescribe and vxModify work with this window, too.
void showPropertiesInWindow(VX_INSTANCE& instance);

// The current item. Its row counts from 0 and is -1 if no item is current.
//
// If no item has been chosen yet, ensureCurrentItem() makes the first one current, which may send events. currentItem()
// never does.
Item ensureCurrentItem(VX_INSTANCE& instance);
Item currentItem(VX_INSTANCE& instance);
// The row of the table, from 0. It may differ from currentItem().row, which is the first of the rows that share a line.
int currentRow(VX_INSTANCE& instance);
const VX_GOB_COLUMN* currentColumn(VX_INSTANCE& instance);  // null if no field is current
void showCurrentItem(VX_INSTANCE& instance);                // scrolls it into view

// Whether the item of this column and row can become current. Otherwise vxMakeItemCurrent() tries the next one.
bool canBeEdited(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

struct MoveOptions {
    bool asksHost = true;        // ask the program whether another row may become current, and notify it afterwards
    bool tellsHost = true;       // tell the program which item has the focus
    bool closesDocument = true;  // close a document that is being edited in place; if it refuses, nothing moves
};
// Makes the wanted item current, or the next one that can be edited. Discards text that was typed but not accepted.
void vxMakeItemCurrent(VX_INSTANCE& instance, Item wanted, MoveOptions how = {});
// The same by row and column of the table, but accepts the typed text first. Column 0 keeps the current column.
Status vxSetCurrentCell(VX_INSTANCE& instance, int row, int column);
// Accepts the typed text, then moves. Returns false if the text was refused; nothing has moved then.
bool vxMoveEditToItem(VX_INSTANCE& instance, Item wanted, MoveOptions how = {});
void clearCurrentItem(VX_INSTANCE& instance);

// Decides who handles a key that reached the report or its edit: the returned window, the report itself (0), or nobody
// (std::nullopt). Other messages always stay with the report.
std::optional<WindowHandle> routeKey(VX_INSTANCE& instance, const Message& message);
// Call when the user clicks into a rich text report. From then on the user is working in the current item, as after a
// key press.
void onRichTextClicked(VX_INSTANCE& instance);

// What the user is typing survives changes of the report. Three places decide how:
//
//     the definition changed          onReportChanged()
//     the value or the rows changed   DataEditDelegateImpl
//     all rows were retrieved again   resumeItem(), which finds the row by its key and puts the text back
//
// A value that the program stores replaces the text. The value that came from this text does not.
//
// This says what has changed in the report under the current item:
enum class ReportChange : std::uint8_t {
    everything,  // The report starts again at its first row. An item that the user is typing in stays current.
    access,      // A column was hidden or protected, or the opposite.
    tabOrder,    // A column entered or left the tab order.
    heights,     // Rows have other heights.
};
// Makes another item current if the change requires it. The typed text is accepted first. If it is refused, it stays in
// the edit and the item stays current.
void onReportChanged(VX_INSTANCE& instance, ReportChange what, const VX_GOB_COLUMN* changed = nullptr);

// How strict vxAcceptText() is.
enum class Accept : std::uint8_t {
    all,  // The user is done with the item, so the text has to be valid.
    // The program does something while the user may still be typing. A valid text is stored. Any other stays in the
    // edit, and no message is shown.
    soFar,
    toLeave,  // Like soFar, but the program wants to move on, so an invalid text is refused.
    changes,  // The item stays current. If nothing was typed, a required value may still be missing.
};
// Stores the text of the edit, or the given one, in the current item. Returns false if it was refused and the item has
// to keep the focus.
bool vxAcceptText(VX_INSTANCE& instance, Accept what = Accept::all);
bool vxAcceptText(VX_INSTANCE& instance, const Text& text);

// The text in the edit. A stored text is what goes into the row: a code, for example, and not the name that a list
// shows for it. Null is a Text that is not given().
Text vxGetEditText(VX_INSTANCE& instance);                    // as it would be stored
void vxSetEditText(VX_INSTANCE& instance, const Text& text);  // takes a stored text
void onTextTyped(VX_INSTANCE& instance);                      // call after each change by the user
void typeIntoEdit(VX_INSTANCE& instance, const Text& text);   // a stored text, as if the user had typed or chosen it
// Converts a text from the program to a stored text. The program may name a value by the text that a list shows for it.
Text toStoredText(VX_INSTANCE& instance, const Text& text);
// The text about which the program is being asked. Not given() at other times.
Text textBeingChecked(VX_INSTANCE& instance);
WindowHandle editControl(VX_INSTANCE& instance);  // 0 if the current item takes no typed text
void sizeHiddenEdit(VX_INSTANCE& instance);       // gives a hidden edit the size that it would have if visible
// What an item shows in a rich text report. This is the text that the user edits.
Text textInDocument(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

// The text of the current item and what has happened to it. Reset whenever an item becomes current.
struct TypedText {
    // The stored text, or the last one that the program has set or the user has chosen. What the user types is only in
    // the window.
    Text text;
    bool isModified = false;
    // The user has typed since the item became current. Part of the text may be stored already.
    bool hasStartedTyping = false;
    bool hasEnteredValue = false;  // The user has entered a value, even if the program rejected it.
    // The text was set by the program or chosen from a list, not typed. It is always checked in full, because the
    // program needs to know if it breaks a rule.
    bool isAssigned = false;
    bool replacesAll = false;  // The key or paste that is being handled replaces the whole text.
    bool isTypedAnew = false;  // Nothing is left of the original text.
    // The value that the typed text stood for before the choices of the column changed. With the new ones it could mean
    // another value.
    std::optional<Text> valueBeforeNewChoices;
    Text pasted;  // The text of EditState::copied, if it was pasted here. Cleared by the next change.
    // The value when the user started typing, and every part of the text that was stored since then. If the row gets
    // one of these values again, typing goes on. Any other value replaces the text.
    std::vector<Text> knownTexts;
    // The text that was refused last, and EditedItem::timesTyped at that time.
    struct Refused {
        Text text;
        int timesTyped = 0;
    } refused;
    // The value that Esc restores after choices from a list: the one before the first choice since the list was opened,
    // the rows were saved or the item became current.
    std::optional<Text> valueBeforeChoice;
};

// The current item and its text. If the edit has a window, the actual text is there. In a rich text report it is in the
// document, which keeps this struct up to date.
struct EditedItem : TypedText {
    TypedText& typedText() { return *this; }

    RowId row = 0;       // stays the same when rows move
    int timesTyped = 0;  // Counts all changes by the user, even if they were undone. Never reset.
};
EditedItem& editedItem(VX_INSTANCE& instance);

// The value that would be stored if the user entered this one in an item of the table, or std::nullopt if the edit
// style or the rules of the column do not allow it. Sends no events and shows no messages. The row counts from 0.
std::optional<Value> enteredValue(VX_INSTANCE& instance, const Value& value, int row, int column);

// Programs pass these numbers, so they cannot change.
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
bool vxNavigate(VX_INSTANCE& instance, Navigation action, int argument = 0);  // returns false at an edge of the report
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
void closeList(VX_INSTANCE& instance);                // also closes the calendar of a date
bool takeFromList(VX_INSTANCE& instance, int entry);  // chooses from the open list; false if that was refused
VX_INSTANCE* ownerOfList(VX_INSTANCE& list);          // the report that has the column; null if this is no list
// Whether a column uses this list under that name. Lists can have lists of their own, so the lists around it count,
// too.
bool isListCalled(VX_INSTANCE& list, const Text& name);
void retryMissingLists(VX_INSTANCE& instance);  // call when lists that could not be found may exist now

// Is notified when another item becomes current and when its check box or radio buttons change. Used for screen
// readers.
struct ItemListener {
    virtual ~ItemListener() = default;
    virtual void currentItemChanged(VX_INSTANCE&) {}
    // The radio button that was chosen before, from 0; -1 if there was none, and for check boxes.
    virtual void markChanged(VX_INSTANCE&, int /*formerButton*/) {}
};
void setItemListener(ItemListener* listener);

constexpr int everyRow = -1;
void selectRow(VX_INSTANCE& instance, int row, bool select);  // does nothing in nested reports

// Actions of buttons and web pages use the transaction of the program. They commit or roll back right away, because
// nobody else would.
void endWork(VX_INSTANCE& instance, bool isGood);
Expected<int> retrieveByAction(VX_INSTANCE& instance, const RetrieveOptions& options);  // returns 0 in query mode
Status updateAndCommit(VX_INSTANCE& instance);  // rows stay marked as changed unless both succeed

// Runs the action of a button, with its events.
void vxButtonAction(VX_INSTANCE& instance, VX_GOB_BUTTON& button, int row);

// Handles Alt with a letter: goes to the column or presses the button with this accelerator. Returns false if there is
// none.
bool vxOnSysChar(VX_INSTANCE& instance, char16_t key);
bool pressAccelerator(VX_INSTANCE& instance, char16_t key);  // does the same for programs

// What programs can ask for during events
struct LastClick {
    int row = 0, column = 0;  // from 1; 0 for none
};
LastClick lastClick(VX_INSTANCE& instance);
struct PressedButton {
    Text name;
    int row = -1;  // from 0
};
const PressedButton& lastPressedButton(VX_INSTANCE& instance);  // pressed by mouse or key
char16_t systemCharacter(VX_INSTANCE& instance);                // the character that is being handled; 0 for none

// The name by which an event refers to an object, so that the program can look it up. An unnamed object gets a
// permanent name.
Text objectReference(VX_INSTANCE& instance, const VX_GOB* object);
// Sends a mouse event, during which the program can ask for lastClick(). Rows count from 1.
int tellMouseEvent(VX_INSTANCE& instance, VX_EVENT event, Point at, int row, const VX_GOB* object);
int tellKeyDown(VX_INSTANCE& instance, int key);
