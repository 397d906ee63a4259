// The state that data entry keeps for each report. Only engine/edit and tests include this header.
//
// Between two messages the current item is in one of four states:
//
//     a field   The only state in which the user can type into an item.
//     a row     No field is current: the user clicked beside the fields, writes in the rich text around them, or
//               cannot edit any.
//     pending   No item has been chosen yet. ensureCurrentItem() chooses one. A visible window calls this function
//               before it paints.
//     nowhere   There are no rows, or the program refused the row that was to become current.
//
// While the program handles an event, the item can also be between two of these states.
//
// While all rows are retrieved again, or query mode shows its conditions instead, the item in which the user works is
// suspended (see SuspendedItem). It becomes current again when its row is found again, so that the user can go on
// typing there.
//
// Users type ahead while the program is busy. This input must not get into the wrong item. So TrackedRow finds the row
// that the user saw when pressing a key or button, even if the program has moved it since. StrayTyping discards what is
// still being typed for an item that is gone.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/row_key.h"
#include "engine/documents/ink_picture.h"
#include "engine/edit/edit.h"
#include "engine/edit/in_place_document.h"
#include "engine/edit/tracked_item.h"
#include "engine/grid/grid.h"
#include "engine/items/codes.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/objects.h"
#include "engine/model/embedded.h"
#include "engine/model/life.h"
#include "engine/model/shapes.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "engine/window/margins.h"
#include "engine/window/window.h"
#include "platform/values/number_text.h"
#include "platform/windows/controls.h"

#include <memory>
#include <unordered_map>
#include <vector>

// A window in which items are edited. Columns that are edited as plain text share one window if they need the same
// class and style. Other columns have windows of their own. The exception is the row of query mode where the user
// chooses how to sort: there, all columns that need the same class and style share a window.
struct Editor {
    std::u16string_view className;
    std::uint32_t style = 0;
    const VX_GOB_COLUMN* column = nullptr;  // null if shared
    WindowHandle window = 0;                // created when first needed
    WindowHandle list = 0;                  // the list of a drop-down column
    FontHandle font;
    double zoom = 0;  // the zoom for which the font was made
};

enum class Drag : std::uint8_t { none, split, rows, margin, column, cells, object, rowEdge, ink, count };

// The edit as the user left it, saved before something happens to the item. See restoreEdit().
struct EditSnapshot {
    TypedText typed;  // with the text as it would be stored
    Text shown;
    WindowHandle window = 0;  // the edit that showed it
    TextRange selection;
    std::optional<MaskEditor> mask;
};

constexpr int firstEditorId = 10;  // Window ids of editors start here. Smaller ones belong to other controls.

// Keys that the user still presses for an item that has gone, or whose value was replaced. They are discarded until the
// user pauses, clicks or goes to another report. Commands such as Ctrl+S still work.
struct StrayTyping {
    StrayTyping(std::int64_t lastKeyAt, bool ends = false, bool isThere = false)
        : at(lastKeyAt), endsAtNextItem(ends), itemStillExists(isThere) {}
    std::int64_t at;  // when the item was lost, or the last of these keys was pressed; 0 if no keys are discarded
    // The user had already finished with the item, and has pressed no key since. If the program makes another item
    // current now, no keys are discarded.
    bool endsAtNextItem;
    bool itemStillExists;  // Only the value was replaced, so keys such as Tab still work.
    // The user had entered a value in the row that has gone, pressed a key such as Tab, and typed nothing since. The
    // row has probably gone because of this value, as in a list of unpaid orders. So keys such as Tab still work. No
    // keys are discarded any more if the program then chooses a field for the user, or goes to a new row.
    bool followsEntry = false;
};

// When and how the user entered the current item
struct EnteredAt {
    EnteredAt(std::int64_t time, bool follows = false) : at(time), followsEntry(follows) {}
    std::int64_t at;
    bool followsEntry;  // The user came from another item of the same row, after entering a value in this row.
};

// The item that was current when all rows were removed, for example to retrieve them again or to show query mode. It
// becomes current again when its row is found among the new rows. It is only remembered if the user was working in this
// report, or in another one with the same rows.
struct SuspendedItem {
    // The row of the item, a row beside it and the first row. If the row of the item is not found again, but one of the
    // other two is, the row of the item is assumed to be deleted.
    KeyedRow row, beside, first;
    bool wasInUse = false;          // The user was in this report, not in another one with the same rows.
    bool isCausedByUser = false;    // The rows were removed because of a click or a command, not because of typing.
    bool hasEnteredValue = false;   // as in TypedText
    StrayTyping strayTypingAt = 0;  // EditState::strayTypingAt when the rows were removed
    const VX_GOB_COLUMN* column = nullptr;
    int number = 0;  // the number of the column in the table
    // The value in the database. If the row is found again with another value, typed text is discarded.
    Value before;
    std::optional<EditSnapshot> edit;  // what the user was typing; query mode also sets it if nothing was typed
    // If nothing was being typed: the text in the edit, and its selection, which is restored later.
    std::optional<EditSnapshot> seen;
    std::optional<Text> valueBeforeChoice, chosen;  // values before and after a choice from a list
    std::optional<VX_DATETIME> calendarDay;         // see EditState::calendarDay
};

struct EditState : EditedItem {
    // The current item

    Item item;  // may be out of date after columns have moved: use currentItem()
    // The column of the item. If no field is current, this is the column that was current last.
    const VX_GOB_COLUMN* column = nullptr;
    std::weak_ptr<RowSet> rowsOfItem;  // The rows to which EditedItem::row belongs. Query mode shows other rows.
    // Whether an item is still to be chosen, and whether this sends the usual events.
    enum class ItemToChoose : std::uint8_t { none, silently, withEvents } itemToChoose = ItemToChoose::none;
    int rowToChoose = 0;

    // The following members restore the current item after all rows were retrieved again.

    std::optional<SuspendedItem> suspended;
    // The events that the program gets when an item has become current again. They are `pending` until the retrieve has
    // ended or paused, and `running` while the program handles them. `notice` is also `running` whenever the program is
    // asked whether another row may become current.
    //
    // If the program retrieves the rows again while `notice` is `running`, other reports with the same rows do not send
    // such events, because the user has not moved in those reports.
    enum class Notice : std::uint8_t { none, pending, running } notice = Notice::none;
    // Whether the user is in the middle of a text while `notice` is `running`. The text then counts as unfinished, and
    // stays in the edit if the program fills in a value.
    bool isTypingMeanwhile() const { return hasStartedTyping && notice == Notice::running; }

    // What the user does. Clicks and key presses are steps, which inputStep() counts.

    // The user is working in the current item. Becomes true when the user chooses an item or a row with a click, or
    // presses a key, except in the list of a drop-down column. Becomes false, for example, when another report of the
    // same window gets the focus, or when the program removes the item by itself.
    bool isUserInItem = false;
    // When the user entered the item, or the program went to it with vxNavigate(). Keys that do more than edit the
    // text, such as Ctrl+S, reset the time to 0.
    EnteredAt enteredItemAt = 0;
    // The user has clicked outside all items that can be edited, and has not gone to an item since. For clicks on
    // buttons, see leftDown().
    bool clickedBesideItems = false;
    bool hasFocus = false;  // The window of the report, or one within it, has the focus.
    // The step (the click or key press) that moved the focus to another report of the window. 0 if there was none,
    // after the user has come back, and after another item has become current.
    int leftReportInStep = 0;
    // The step that brought the user back from another report of the window, and selected the whole text of the current
    // item. If this step was a click, it must not move the caret.
    int returnedInStep = -1;

    // The view

    bool isInRightPane = false;        // The item is being edited in the right pane of a split view.
    std::optional<int> paintedRowTop;  // The row's top when last painted or scrolled. No value if out of view.
    bool hasRowMoved = false;          // The row may have moved since it was last painted.
    // The view was scrolled vertically since the user chose an item or a row with a click.
    bool wasScrolledAway = false;
    struct Hot {
        const VX_GOB* object = nullptr;
        int row = -1, part = -1;
        Pane pane = Pane::left;
        friend bool operator==(const Hot&, const Hot&) = default;
    } hot;  // the column or button under the mouse, which can look different then

    // Editors and lists

    std::vector<std::unique_ptr<Editor>> editors;
    Editor* editor = nullptr;  // the editor of the current item
    bool isHidden = true;      // The window of this editor is hidden.
    bool isCut = false;        // The window is partly outside the area of the rows.
    // What to open once the editor is placed: a list that is always open while the item is edited, or the calendar
    // (with the selected day) that was open when the program moved the row.
    bool opensList = false;
    std::optional<VX_DATETIME> calendarDay;
    struct DropDownReport {
        InstanceHandle report = 0;
        Text name;  // the name by which it was opened
        bool isRead = false;
    };
    std::unordered_map<const VX_GOB_COLUMN*, DropDownReport> dropDowns;
    InstanceHandle listOf = 0;                    // the report that uses this one as the list of a column
    Text listName;                                // the name by which the column refers to this report
    std::unique_ptr<InPlaceDocument> placed;      // a document that is being edited in place
    std::pair<RowId, const VX_GOB*> openedByKey;  // the document last opened with F2

    // Keys and the clipboard

    struct HandledKey {
        // The character of a system key while the program handles its event; otherwise 0.
        char16_t systemCharacter = 0;
        bool isForReport = false;  // A column or the program has used a system key, so the menu must not get it.
        // The edit got the key press of Enter, so it must also get the character that follows.
        bool enterStays = false;
        std::optional<bool> enterIsTaken;  // the program's answer to ENTER_KEY, which is sent only once for each press
        int lastToEnd = 0;                 // the number of the last step (see inputStep()) with Ctrl+Home or Ctrl+End
    } key;
    // The text that was copied last from this report, if it was the whole text of a single-line field. Such a text can
    // contain line ends, although the field does not show them. They are kept if the text is pasted into a single-line
    // field of a text column without a list or mask. Of all other texts, only the first line is pasted there.
    Text copiedWhole;
    // An item whose whole text was copied. If this text replaces the one in the same column of another row, `value` is
    // stored, because the text may say less than the value. For example, 5/18/47 does not say the century.
    struct CopiedValue {
        int column = 0;
        // Another column may have got this number since, so the type has to match, too.
        ColumnType type = ColumnType::unknown;
        int length = 0, decimalPlaces = 0;
        RowId row = 0;
        Value value;
        Text text;

        bool isOf(int number, const VX_COLUMN_DESC& described) const {
            return column == number && type == described.type && length == described.length &&
                   decimalPlaces == described.decimalPlaces;
        }
    };
    std::optional<CopiedValue> copied;

    // Clicks and what they were meant for

    struct Press {
        const VX_GOB* object = nullptr;
        std::optional<TrackedRow> row;  // std::nullopt unless a band that scrolls was pressed
        int part = -1;                  // the part of an item, such as one of its radio buttons
        bool wasCurrent = false;        // The item was current after the press.

        bool isSame(const Press& later) const {
            if (object != later.object || part != later.part || row.has_value() != later.row.has_value()) return false;
            return !row || (!row->isGone() && row->find() == later.row->find());
        }
    };
    // The last press, to recognise double clicks. None if the user has pressed a key or turned the wheel since.
    std::optional<Press> lastPress;
    PressedButton lastPressed;
    struct Deleted {
        std::int64_t at = 0;
        TrackedRow next;  // the row that appeared in place of the deleted one
    };
    // The last row deleted by a button. A double click must not delete the next one, too.
    std::optional<Deleted> deleted;

    StrayTyping strayTypingAt = 0;

    // What the mouse holds until its button is released

    VX_GOB_BUTTON* pressedButton = nullptr;
    std::optional<TrackedRow> pressedRow;
    bool looksPressed = false;
    Drag drag = Drag::none;
    MarginSide draggedMargin = MarginSide::none;
    GridHandle heldColumn;
    struct HeldObject {
        VX_GOB* object = nullptr;
        DragMode mode = DragMode::none;
        int row = 0;
        Point from;
        Rect box;    // of the object in the window, when the drag began
        Margins by;  // how far each edge has moved
    } heldObject;
    struct HeldInk {
        const VX_GOB_INKPIC* picture = nullptr;
        KeyedRow row;
        InkMode mode = {};  // the mode when the pen came down
        Rect box;           // of the picture in the window
        Point from, last;
        bool isMoving = false;  // The drag moves what is selected.
    } heldInk;
    struct HeldRow {
        int row = -1, height = 0, from = 0;
    } heldRow;

    // Set only during an operation, never between two messages

    bool staysInItem = false;  // The report is laid out again, and the user stays in the item.
    bool setsText = false;     // The text in the edit changes, but not by typing.
    // The program is handling VX_EVENT_ITEM_CHANGED or VX_EVENT_ROW_FOCUS_CHANGED. The same event is not sent again
    // meanwhile.
    bool tellsItemChanged = false, tellsRowChanged = false;
    Text beingChecked;  // see textBeingChecked()
    // The user has pressed a button, and the work that it has started has not ended yet. Only used for buttons that
    // retrieve rows, and for those without an action of their own, where the program decides what happens. Becomes
    // false early if the user types meanwhile.
    bool worksForButton = false;
    LastClick lastClick;   // the row and column of the mouse event that the program is handling
    bool reloads = false;  // Another row has replaced the current one and is yet to be loaded.

    // The following data members are only valid during the operation that has set them.

    int rowBefore = -1;  // the current row before rows were removed
    // The item in which a newer text was stored while the program was being asked about an older one. If both texts are
    // for the same item, the older one is then not stored.
    std::pair<RowId, int> storedMeanwhile;
    NumberForm numbersChecked = NumberForm::typed;  // how numbers are written in the text being checked

    void close();  // destroys the reports that list the choices of drop-down columns
};
EditState& editState(VX_INSTANCE& instance);

void connectPropsDelegates(VX_INSTANCE& instance);  // a step of connectEditDelegates()

// The value of the current item as text; null if it has none. reloadText() shows it in place of what was typed.
Text textOfItem(VX_INSTANCE& instance);
// Returns what the user is typing in a rich text report, otherwise std::nullopt.
std::optional<Text> typedInLetter(VX_INSTANCE& instance);
void revertListChoice(VX_INSTANCE& instance);  // restores TypedText::valueBeforeChoice
void reloadText(VX_INSTANCE& instance);
// Selects the whole text, so that typing replaces it. Returns false if there is no edit window, or if the definition of
// the column forbids this.
bool selectWholeText(VX_INSTANCE& instance);
// Marks the text as modified. If the user was typing a text for the same item in another report, that text is
// discarded, unless the program is just handling VX_EVENT_ITEM_CHANGED of that report.
void markTextModified(VX_INSTANCE& instance);
// Remembers the value that the typed text has with the present choices of the column, such as the entries of its list.
// Call before the choices change, because the same text could then mean another value.
void readBeforeNewChoices(VX_INSTANCE& instance);
// Whether the mask of the current item passed this text on as typed, because the text is incomplete or does not fit the
// mask.
bool isUnreadInMask(VX_INSTANCE& instance, const Text& text);

EditSnapshot snapshotEdit(VX_INSTANCE& instance);
// Stores the typed text, if it is valid. Used if the edit cannot be restored as it was when the snapshot was taken.
void storeSnapshot(VX_INSTANCE& instance, int row, int column, const EditSnapshot& kept);
bool restoreEdit(VX_INSTANCE& instance, const EditSnapshot& kept);  // false if the edit cannot hold the text
// Whether the user is now typing in another item than this one. This can happen while the program handles an event.
bool isTypingElsewhere(VX_INSTANCE& instance, const TrackedItem& item);
// Accepts the typed text before a move. If the user has started typing in another item meanwhile, accepts that text,
// too.
bool acceptBeforeMove(VX_INSTANCE& instance);
bool isUserTyping(VX_INSTANCE& instance);  // also true while EditState::staysInItem is set

// Editors

const AnyEditStyle& currentEdit(VX_INSTANCE& instance);  // requires a current column
// Returns null for check boxes, radio buttons and rich text reports.
Editor* editorFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);
void placeEdit(VX_INSTANCE& instance);
void hideEdit(VX_INSTANCE& instance);
void remakeEditors(VX_INSTANCE& instance, const VX_GOB_COLUMN* changed = nullptr);  // null if all columns have changed
std::intptr_t vxWinProcEdit(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
constexpr std::u16string_view displayClass = u"krvxst100";
void registerDisplay();
constexpr int displayMargin = 1;           // between a chosen text and the edge of its highlight
bool takesText(const AnyEditStyle& edit);  // whether this edit style has a window to type into
bool breaksLines(VX_INSTANCE& instance);   // whether Enter begins a new line in the text of the current item
bool keepsEnter(VX_INSTANCE& instance);    // whether Enter begins a new line and the program does not want the key
bool spins(VX_INSTANCE& instance);         // whether the current item is a spin field
bool takesEnter(VX_INSTANCE& instance);    // asks the program whether it wants Enter
// Scrolls until a row and the group headers above it are at the upper edge of the view, or the end of the report is in
// view. Does nothing if they are completely visible already, or if the row is taller than the view and already at its
// upper edge. Rows count from 0.
//
// But the view only moves as far as necessary if the row comes right after the last one that is completely visible, or
// right after the row `from` while that row is on the screen.
void showRow(VX_INSTANCE& instance, int row, int from = -1);
bool isRowShown(VX_INSTANCE& instance, int row);  // whether it has a height; always true in rich text reports
// Scrolls within a row that is taller than the window, until `item` is visible, or at least its upper end.
void showWithinRow(VX_INSTANCE& instance, int row, const Rect& item);

// Lists of drop-down columns

bool hasList(VX_INSTANCE& instance);     // whether the current item has a list; requires a current column
bool staysOpen(VX_INSTANCE& instance);   // whether the list is open as long as the item is edited
bool isChoosing(VX_INSTANCE& instance);  // whether the user has opened a list or a calendar
void openList(VX_INSTANCE& instance);
// The selected day of a calendar that is open, or will be opened again.
std::optional<VX_DATETIME> calendarDay(VX_INSTANCE& instance);
bool turnWheelOfList(VX_INSTANCE& instance, const Message& message);  // false if no list is open
bool moveInList(VX_INSTANCE& instance, int key);                      // false if there is no list
// Chooses an entry by its first letters, in a field that takes no typed text. Parameters and result are those of
// TypeAhead::Choose.
bool chooseByPrefix(VX_INSTANCE& instance, std::u16string_view typed, bool isAgain);
// Retrieves the remaining rows of the list, because the typed text may be in one of them. Some lists retrieve only as
// many rows as they show.
void readWholeList(VX_INSTANCE& instance);
void showTextInList(VX_INSTANCE& instance, std::u16string_view text);
void reselectEntry(VX_INSTANCE& instance);  // selects the entry of the current item after the list was retrieved again
void onListItemChosen(VX_INSTANCE& instance, WindowHandle list);
VX_INSTANCE* dropDownReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);
WindowHandle makeList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);
void placeList(VX_INSTANCE& instance);
// Retrieves the lists that are defined to be retrieved automatically and have no rows yet. They use the connection that
// the report uses.
void retrieveDropDownReports(VX_INSTANCE& instance, ListsToRead which);
// Call after the rows or values of a list have changed. Repaints the reports that show its texts.
void onListRowsChanged(VX_INSTANCE& list);

// From text to value

// The value that the user meant by editing the text of an item. std::nullopt if the column cannot hold it.
std::optional<Value> readEditedText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text,
                                    NumberForm numbers);

struct CheckedText {
    bool isAccepted = false;
    std::optional<Value> value;  // to be stored; none if the text was refused, or if the program discarded it
};
// Reads a text for any item and checks it by the rules of the column. If the text breaks a rule, the program is asked.
// Rows count from 0.
CheckedText vxTextToItemValue(VX_INSTANCE& instance, const Text& text, int row, int column, NumberForm numbers);
// Whether the rules of the column allow a value that was read from this text.
bool fitsRules(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text, const Value& value);
// Removes zeros that masks add to dates and times: a time of 00:00:00, and microseconds. With them, the text may not
// fit into the cells of query mode.
Text withoutZeroTime(const Text& text);
// Returns the text as the user would have typed it. A number that the user has chosen from a check box, radio buttons
// or a code table comes from the definition of the report, so it is converted to the regional format. Any other text is
// returned as it is. Needed for conditions of query mode, which are always read as typed text.
Text chosenAsTyped(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text);
// Checks a condition of query mode and stores it at once. Returns false if it was refused.
bool vxAcceptQueryCriteria(VX_INSTANCE& instance, const Text& text, int column, int row);

// Radio buttons

enum class RadioStep { previous, next };
void stepRadioButton(VX_INSTANCE& instance, RadioStep step);

// The following functions deal with an item that disappears while the user is working in it.

// Whether a value that the program sets now replaces the typed text, even if the item already had this value. That is
// so if the user has typed a text and then pressed a button, which may mean "Undo" or "Cancel" (see
// EditState::worksForButton).
bool buttonDropsText(VX_INSTANCE& instance);
// Whether the user is in the current item or edits a document in place. If so, sorting and filtering keep the item
// current, unless the filter hides its row.
bool isItemInUse(VX_INSTANCE& instance);
// Call when the current item is no longer there, or when the text that the user was typing in it was replaced. If the
// user was in the middle of typing, the next keys are meant for the old item or text, so they are discarded. They are
// not discarded if the user has caused the change with a click or a key.
void onItemLost(VX_INSTANCE& instance);
// Remembers the current item, so that it can become current again when its row is found again (see SuspendedItem). Call
// it before the row is removed. `rows` are the rows to which the item belongs. In query mode, the report may already
// show other rows.
void suspendItem(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows);
// Whether the row of this item was deleted while the rows around it are still there. If the rows have no key, they may
// not be found again, so the row is assumed to be deleted.
bool isDeletedFromList(VX_INSTANCE& instance, const SuspendedItem& gone);
// Whether the user is still pressing keys that are meant for this item, although it has gone.
bool stillTypesFor(VX_INSTANCE& instance, const SuspendedItem& gone);
// Call when the program has chosen an item; see StrayTyping. `isFieldChosen` is false if it has only chosen the row.
void onItemChosenByProgram(VX_INSTANCE& instance, int row, bool isFieldChosen);
// Looks for the row of the suspended item. This may retrieve more rows. If the row is found, makes the item current
// again, and restores the text that the user was typing there, unless the value has changed in the database.
// ensureCurrentItem() sends the events for the item later.
void resumeItem(VX_INSTANCE& instance);

// Input

std::optional<std::intptr_t> mouseMessage(VX_INSTANCE& instance, const Message& message);
// Call when the user clicks into the current field and it has a list, because mouseMessage() does not get this click.
// `at` is the point in the window of the report. From then on the user is working in this item.
void onListFieldClicked(VX_INSTANCE& instance, Point at);
std::optional<std::intptr_t> keyMessage(VX_INSTANCE& instance, const Message& message);
std::intptr_t command(VX_INSTANCE& instance, const Message& message);

VX_INSTANCE* reportWithFocus();               // null if the focus is in no report
void takeFocusIfFree(VX_INSTANCE& instance);  // takes the focus unless another report of the window has it
void updateHover(VX_INSTANCE& instance);      // call when other objects may be under the mouse

// Dragging with the mouse. The window captures the mouse until the drag ends.

void startDrag(VX_INSTANCE& instance, Drag drag);
// Begin a drag, and return false if there is nothing to drag at this point. pressColumn() is for the column headers of
// a grid. pressObject() is for objects, and for the lower edges of rows.
bool pressColumn(VX_INSTANCE& instance, Point at);
bool pressObject(VX_INSTANCE& instance, Point at);
struct PaperUnderPen {
    const VX_GOB_INKPIC* picture;
    TrackedRow row;
    Rect box;  // of the picture in the window
    Point at;
};
std::optional<PaperUnderPen> paperUnderPen(VX_INSTANCE& instance, const Hit& hit, Point at);
bool pressInk(VX_INSTANCE& instance, const PaperUnderPen& paper);  // false if the user cannot draw there now
bool pressCells(VX_INSTANCE& instance, Point at, int row);         // false if cells cannot be selected there
void followGridDrag(VX_INSTANCE& instance, Point at);
void endColumnDrag(VX_INSTANCE& instance, Point at);
void endCellDrag(VX_INSTANCE& instance, Point at);
void followObjectDrag(VX_INSTANCE& instance, Point at);
void endObjectDrag(VX_INSTANCE& instance, Point at);  // notifies the program
void endRowDrag(VX_INSTANCE& instance, Point at);
void followInk(VX_INSTANCE& instance, Point at);
void endInk(VX_INSTANCE& instance, Point at);  // stores the drawing in the row

// Events about the current item

bool mayChangeRowFocus(VX_INSTANCE& instance, int from, int to);
void notifyRowFocusChanged(VX_INSTANCE& instance, int from, int to, bool tells);
void notifyItemFocusChanged(VX_INSTANCE& instance);
ItemListener& itemListener();

// Returns the current tab stop. If no field is current, returns the one that was current last, except in rich text
// reports. Returns -1 if there is none.
int currentOrLastStop(VX_INSTANCE& instance);

void repaint(VX_INSTANCE& instance, const Repaint& parts);
void repaintItem(VX_INSTANCE& instance, Item item);
