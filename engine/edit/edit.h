// Data entry: the current item, the text typed into it, and everything that moves it.
//
// An item is what a column object shows in a line of rows (engine/layout/viewport.h). One of them is current: its text
// stands in an edit window over it, or, in a report without a window, in the state of the report. Every way of changing
// an item takes one road: vxAcceptText checks the text, asks the host, stores the value and has everything painted
// again that depends on it. The host is asked or told on the way and may do anything to its reports (InstanceGone).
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
struct Message;          // engine/window/questions.h

// The current item; rows from 0, -1 for none. Where none was chosen yet, the first is, and the host may hear of it.
Item itemOrFirst(VX_INSTANCE& instance);
Item itemNow(VX_INSTANCE& instance);    // without choosing one
int currentRow(VX_INSTANCE& instance);  // of the table, from 0: a line may show several
const VX_GOB_COLUMN* currentColumn(VX_INSTANCE& instance);
void showCurrentItem(VX_INSTANCE& instance);  // comes into view

// Whether the current item may be there; otherwise the next one is taken.
bool canBeEdited(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

struct MoveItem {
    bool asksHost = true;   // whether the row may change
    bool tellsHost = true;  // that another item has the focus
    bool isGoing = true;    // somebody goes there, so a document that she writes in its place is over
};
// The nearest item from there on that can be edited. What was typed before is lost.
void vxMakeItemCurrent(VX_INSTANCE& instance, Item wanted, MoveItem how = {});
Status vxSetCurrentCell(VX_INSTANCE& instance, int row, int column);  // of the table; 0: the column does not matter
// Goes to the item after what was typed has been accepted. False when it was refused: nothing moved.
bool vxMoveEditToItem(VX_INSTANCE& instance, Item wanted, MoveItem how = {});
void noItemIsCurrent(VX_INSTANCE& instance);

// Where a message goes that reached the report or its edit, if it is a key: to the window of what is written there, on
// in the report (0), or nowhere.
std::optional<WindowHandle> wayOfKey(VX_INSTANCE& instance, const Message& message);
void letterIsClicked(VX_INSTANCE& instance);  // somebody is in it from now on, as behind a key

// The report changed under the current item. What was typed is accepted before the item goes elsewhere; when it is
// refused, it stays in the edit and the item stays current.
enum class UnderItem : std::uint8_t {
    everything,  // shown from the first row on; who is typing stays where she is
    access,      // a column was hidden, protected, or the contrary
    tabOrder,    // a column entered or left it
    heights,     // of rows
};
void reportHasChanged(VX_INSTANCE& instance, UnderItem what, const VX_GOB_COLUMN* changed = nullptr);

// Takes the text of the edit, or the one given, into the current item. False when it was refused and the item has to
// keep the focus.
enum class Accept : std::uint8_t {
    all,  // a person is done with it
    // A program does something while she may be in the middle of a text. A value goes into the row; what is none yet
    // stays in the edit without a word.
    soFar,
    toLeave,  // the same, but the program goes to another item, and so only when all was taken
    changes,  // the item is not left, so one in which nothing was typed need not be complete
};
bool vxAcceptText(VX_INSTANCE& instance, Accept what = Accept::all);
bool vxAcceptText(VX_INSTANCE& instance, const Text& text);

Text vxGetEditText(VX_INSTANCE& instance);  // as it would be stored; not given for null
void vxSetEditText(VX_INSTANCE& instance, const Text& text);
void textWasTyped(VX_INSTANCE& instance);                    // by a person, into the edit or the document
void typeIntoEdit(VX_INSTANCE& instance, const Text& text);  // as if a person had typed or chosen this value
Text valueNamed(VX_INSTANCE& instance, const Text& text);    // by a program, which may know what a list shows
Text textBeingChecked(VX_INSTANCE& instance);                // in an event about it; else not given
WindowHandle editControl(VX_INSTANCE& instance);             // 0 when nothing can be typed there
void measureEdit(VX_INSTANCE& instance);                     // one that is hidden gets its size
Text textInDocument(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);  // what people go on from there

// The text of an item, and what somebody makes of it. Another item begins with an empty one.
struct TypedText {
    Text text;  // of the item, until it is modified
    bool isModified = false;
    bool hasBegun = false;         // since the item became current, though a part of it may be stored already
    bool isDone = false;           // a value was entered, whatever the program made of it
    bool isGiven = false;          // by a program, which wants to hear when it breaks a rule
    bool replacesAll = false;      // what is being typed or pasted just now
    bool isTypedAnew = false;      // nothing is left of the text that was there
    std::optional<Text> asStored;  // read before the choices changed that it was made with
    Text pasted;                   // what shows the copied value in the edit, as long as nobody changes it
    // What the item held when somebody began to type, and as programs took it over since then
    std::vector<Text> textsBefore;
    struct Refused {
        Text text;
        int timesTyped = 0;  // until then
    } refused;               // when she was done with it last
    // Before somebody chose from a list, since it was opened, saved or the item became current; not given: null
    std::optional<Text> chosenFrom;
};

// What was typed into the current item. It stands in the window of the edit when there is one. Of a letter it stands in
// the document, which keeps this up to date.
struct EditedItem : TypedText {
    TypedText& typedText() { return *this; }

    RowId row = 0;       // of the table: follows when rows move
    int timesTyped = 0;  // letters and the like, also those that were taken back
};
EditedItem& editedItem(VX_INSTANCE& instance);

// The value that would be stored if a person entered this one in an item of the table; nothing when nobody could:
// neither the edit styles nor the rules of the column allow it there. No one is asked or told. The row counts from 0.
std::optional<Value> enteredValue(VX_INSTANCE& instance, const Value& value, int row, int column);

// The codes are those of the host.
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
    row,     // the nearest one that there is
    column,  // by its number in the table
};
bool vxNavigate(VX_INSTANCE& instance, Navigation action, int argument = 0);  // false at an edge
// For programs, who hear which row is the first one shown then, from 1. Of nested reports the outermost moves.
int vxNavigateByMessage(VX_INSTANCE& instance, Navigation action, int argument = 0);

// Boxes and round buttons
void vxCheckBoxClick(VX_INSTANCE& instance);
void chooseRadioButton(VX_INSTANCE& instance, int number);

// Lists of drop-down columns
bool allowsTyping(VX_INSTANCE& instance);
bool isListOpen(VX_INSTANCE& instance);
void toggleList(VX_INSTANCE& instance);
void closeList(VX_INSTANCE& instance);                // or the calendar of a date
bool takeFromList(VX_INSTANCE& instance, int entry);  // of the open one; false: it is not taken
VX_INSTANCE* ownerOfList(VX_INSTANCE& list);          // null: it is the list of no column
// Whether this is the list of a column that names the report so, or one within such a list.
bool isListCalled(VX_INSTANCE& list, const Text& name);
void lookForListsAgain(VX_INSTANCE& instance);  // those that were not there may be found now

// Who tells others where people are: the item that is current now, and that its box or round button has changed.
struct ItemFollower {
    virtual ~ItemFollower() = default;
    virtual void isCurrent(VX_INSTANCE&) {}
    virtual void markChanged(VX_INSTANCE&, int /*formerButton*/) {}  // from 0; -1 for none, and for a box
};
void followItems(ItemFollower* follower);

constexpr int everyRow = -1;
void selectRow(VX_INSTANCE& instance, int row, bool select);  // not in a nested report

// What actions of buttons and pages do on the transaction of the program is ended at once: nobody else does it.
void endWork(VX_INSTANCE& instance, bool isGood);
Expected<int> retrieveByAction(VX_INSTANCE& instance, const RetrieveOptions& options);  // 0 in query mode
Status updateAndCommit(VX_INSTANCE& instance);  // rows keep their marks unless both succeed

// The action of a button, with its events
void vxButtonAction(VX_INSTANCE& instance, VX_GOB_BUTTON& button, int row);

// Alt with a letter: goes to the column or presses the button that it is for. False: there is none.
bool vxOnSysChar(VX_INSTANCE& instance, char16_t key);
bool pressAccelerator(VX_INSTANCE& instance, char16_t key);  // what that key does, for a program

// What programs ask for in events
struct LastClick {
    int row = 0, column = 0;  // both from 1; 0 for none
};
LastClick lastClick(VX_INSTANCE& instance);
struct PressedButton {
    Text name;
    int row = -1;  // from 0
};
const PressedButton& lastPressedButton(VX_INSTANCE& instance);  // by mouse or key
char16_t systemCharacter(VX_INSTANCE& instance);                // being handled; 0 for none

// How an event names an object, so that the program can ask for more. One without a name gets one, and keeps it.
Text objectReference(VX_INSTANCE& instance, const VX_GOB* object);
// While the event runs the host can ask what was clicked. Rows count from 1.
int tellMouseEvent(VX_INSTANCE& instance, VX_EVENT event, Point at, int row, const VX_GOB* object);
int tellKeyDown(VX_INSTANCE& instance, int key);
