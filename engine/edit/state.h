// What the edit room keeps with a report, and how its files work together.
//
// She is whoever works in the report with keys and mouse. All else is done by the program, which is also called the
// host. Between two messages (not those that a program handles in the middle of an event) the current item is in one of
// four places:
//
//   in a field     Only here is anything typed.
//   in a row       and in none of its fields: she has clicked its name, writes a letter around them, or can edit none.
//   still to come  The first row is current as soon as anybody asks, as a window that is seen does: itemOrFirst().
//   nowhere        There are no rows, or the program has refused the one that was to come.
//
// She is away while her rows are read again, or lie aside for conditions. If her row is there then, she is back in it,
// in the middle of her text, and the first one is not asked for.
//
// What else the words of this room mean:
//
//   typed  What she enters letter by letter. Given is what comes whole, from a program or a list; but that a Text is
//          given() only says that it is not null.
//   meant  What she saw when she pressed a key or the mouse. The program hears of that first and may move her row or
//          delete it, so a MeantRow finds it again.
//   lost   What she types on for an item that went, or got another value. It is for nobody.
//   led    To an item, by a program. What she does there counts at once, unless it still belongs to a lost text.
//   held   With the mouse, until she lets go.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/row_key.h"
#include "engine/documents/ink_picture.h"
#include "engine/edit/edit.h"
#include "engine/edit/meant_item.h"
#include "engine/edit/placed_document.h"
#include "engine/grid/grid.h"
#include "engine/items/codes.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/objects.h"
#include "engine/model/embedded.h"
#include "engine/model/life.h"
#include "engine/model/shapes.h"
#include "engine/notify/notify.h"
#include "engine/window/margins.h"
#include "engine/window/questions.h"
#include "engine/window/window.h"
#include "platform/values/number_text.h"
#include "platform/windows/controls.h"

#include <memory>
#include <unordered_map>
#include <vector>

// One way of editing. Plain texts share their window where they can; others have one for each column.
struct Editor {
    std::u16string_view className;
    std::uint32_t style = 0;
    const VX_GOB_COLUMN* column = nullptr;  // null: shared
    WindowHandle window = 0;                // made when first needed
    WindowHandle list = 0;                  // of a drop-down column
    FontHandle font;
    double zoom = 0;  // that the font was made for
};

enum class Drag : std::uint8_t { none, split, rows, margin, column, cells, object, rowEdge, ink, count };

// The edit as a person left it: taken before something else happens to its item, and put back when she goes on.
struct KeptEdit {
    TypedText typed;  // its text as it would be stored
    Text shown;
    WindowHandle window = 0;  // that shows it
    TextRange selection;
    std::optional<MaskEditor> mask;
};

constexpr int firstEditorId = 10;  // of the windows in which items are edited; smaller numbers are other controls

// A lost text is for nobody until she clicks, goes elsewhere or stops typing.
struct LostText {
    LostText(std::int64_t lastKeyAt, bool ends = false, bool isThere = false)
        : at(lastKeyAt), endsWhereLed(ends), isItemThere(isThere) {}
    std::int64_t at;    // when she last pressed a key of it; 0: there is none
    bool endsWhereLed;  // by a program: she was done with that item
    bool isItemThere;   // with another value: a key that leaves it goes on from there
};

// The item of a report whose rows went, or are aside, while somebody works with them there or in another one. It is
// current again as soon as they are there.
struct LeftItem {
    KeyedRow row, beside, first;  // of the same list
    bool isHers = false;          // else she is in the other report
    bool isHerDoing = false;      // the rows went for what she did just then
    bool isDone = false;          // she has entered a value there
    LostText lostTextAt = 0;      // that of another item, before
    const VX_GOB_COLUMN* column = nullptr;
    int number = 0;                          // of the column in the table
    Value before;                            // what the database holds there
    std::optional<KeptEdit> edit;            // what she was typing
    std::optional<KeptEdit> seen;            // what she would go on in, or replace
    std::optional<Text> chosenFrom, chosen;  // in a list
    std::optional<VX_DATETIME> calendarDay;
};

struct EditState : EditedItem {
    // Where the current item is
    Item item;                              // read it with itemNow()
    const VX_GOB_COLUMN* column = nullptr;  // of the item: follows when columns move. In no field, the one before
    std::weak_ptr<RowSet> rowsOfItem;       // conditions have rows of their own
    // Unless it is made, an item is still to come, of which the program is told or not.
    enum class Choice : std::uint8_t { made, silent, told } choice = Choice::made;
    int rowToChoose = 0;  // in which it will be

    // Away
    std::optional<LeftItem> left;
    // The program hears of an item that has come back behind reading the rows. Whatever it reads while it hears of a
    // row is no news for the other reports.
    enum class News : std::uint8_t { none, waits, isHeard } news = News::none;
    // She is in the middle of a text then, wherever the program takes the keys. It stays, whatever is filled in.
    bool isTypingMeanwhile() const { return hasBegun && news == News::isHeard; }

    // She
    bool wasEntered = false;    // she is in the item, whatever is shown, until she goes to another report or it goes
    std::int64_t cameAt = 0;    // when she went there; 0: she has done something else since then
    bool hasLeftItems = false;  // she clicked beside them
    bool hasFocus = false;      // the control or a window in it
    int leftInStep = 0;         // the click or key that took her to another report of the window; 0: none
    int markedInStep = -1;      // the one that brought her back and marked the field: it puts no caret there

    // What she sees
    bool isInRightPane = false;  // the item
    std::optional<int> seenAt;   // its row's place in the window, as it was painted last
    bool hasMoved = false;       // with its row, since then
    bool isTurnedAway = false;   // the view, since she clicked into her item
    struct Hot {
        const VX_GOB* object = nullptr;
        int row = -1, part = -1;
        Pane pane = Pane::left;
        friend bool operator==(const Hot&, const Hot&) = default;
    } hot;  // under the mouse

    // Typed and given: see also EditedItem
    std::vector<std::unique_ptr<Editor>> editors;
    Editor* editor = nullptr;                // of the current item
    bool isHidden = true;                    // its window
    bool isCut = false;                      // the edit lies partly outside the rows
    bool opensList = false;                  // when the edit takes its place, where lists are always shown
    std::optional<VX_DATETIME> calendarDay;  // the same for a calendar that was open when the program moved the row
    struct DropDownReport {
        InstanceHandle report = 0;
        Text name;  // that it was opened for
        bool isRead = false;
    };
    std::unordered_map<const VX_GOB_COLUMN*, DropDownReport> dropDowns;
    InstanceHandle listOf = 0;                    // the report that has this one as the list of a column
    Text listName;                                // by which it asked for it
    std::unique_ptr<PlacedDocument> placed;       // a document that she writes where it stands
    std::pair<RowId, const VX_GOB*> openedByKey;  // last
    struct HandledKey {
        char16_t systemCharacter = 0;      // while the host hears of it; 0 for none
        bool isForReport = false;          // a system key that was used here, so the menu of the window doesn't get it
        bool enterStays = false;           // in the edit: its character goes where the key went
        std::optional<bool> enterIsTaken;  // by the host, which is asked once
        int lastToEnd = 0;                 // the step with Ctrl+Home or Ctrl+End
    } key;
    Text copiedWhole;  // from a field of one line
    struct CopiedValue {
        int column = 0;
        ColumnType type = ColumnType::unknown;  // a statement may have given the number to another column since
        int length = 0, decimalPlaces = 0;
        RowId row = 0;
        Value value;
        Text text;  // which may say less: 5/18/47

        bool isOf(int number, const VX_COLUMN_DESC& described) const {
            return column == number && type == described.type && length == described.length &&
                   decimalPlaces == described.decimalPlaces;
        }
    };
    std::optional<CopiedValue> copied;  // of a whole item

    // Meant
    struct Press {
        const VX_GOB* object = nullptr;
        std::optional<MeantRow> row;  // none outside the rows
        int part = -1;                // of an item
        bool wasCurrent = false;      // the item, behind the press

        bool isSame(const Press& later) const {
            if (object != later.object || part != later.part || row.has_value() != later.row.has_value()) return false;
            return !row || (!row->isGone() && row->find() == later.row->find());
        }
    };
    std::optional<Press> lastPress;  // none when people did something else since
    PressedButton lastPressed;
    struct Deleted {
        std::int64_t at = 0;
        MeantRow next;  // which came in its place
    };
    std::optional<Deleted> deleted;  // a row, by a button

    // Lost
    LostText lostTextAt = 0;

    // Held
    VX_GOB_BUTTON* pressedButton = nullptr;
    std::optional<MeantRow> pressedRow;
    bool looksPressed = false;
    Drag drag = Drag::none;
    MarginSide draggedMargin = MarginSide::none;
    GridHandle heldColumn;
    struct HeldObject {
        VX_GOB* object = nullptr;
        DragMode mode = DragMode::none;
        int row = 0;
        Point from;
        Rect box;    // in the window, when the drag began
        Margins by;  // how far each edge went
    } heldObject;
    struct HeldInk {
        const VX_GOB_INKPIC* picture = nullptr;
        KeyedRow row;
        InkMode mode = {};  // when the pen came down
        Rect box;           // of the picture in the window
        Point from, last;
        bool isMoving = false;  // what is selected
    } heldInk;
    struct HeldRow {
        int row = -1, height = 0, from = 0;
    } heldRow;

    // Only set while something runs, and never between two messages
    bool staysInItem = false;                                // while the report is laid out anew around a person
    bool setsText = false;                                   // in the edit, where nobody types it
    bool tellsItemChanged = false, tellsRowChanged = false;  // events that do not nest
    Text beingChecked;
    bool worksForButton = false;  // the program, or a retrieve; until she types on
    LastClick lastClick;          // while the host hears of it
    bool reloads = false;         // another row took the place of one that goes
    // What these hold afterwards says nothing.
    int rowBefore = -1;                             // when rows were about to go
    std::pair<RowId, int> storedMeanwhile;          // the item whose text was accepted last while the host heard of one
    NumberForm numbersChecked = NumberForm::typed;  // how the text that is checked writes them

    void close();
};
EditState& editState(VX_INSTANCE& instance);

// What the current item holds, as text; not given for null. Reloading shows it in place of what was typed.
Text textOfItem(VX_INSTANCE& instance);
std::optional<Text> typedInLetter(VX_INSTANCE& instance);  // nothing in reports with bands
void takeBackChosen(VX_INSTANCE& instance);                // from a list
void reloadText(VX_INSTANCE& instance);
bool markWhole(VX_INSTANCE& instance);    // so that what is typed takes its place; false where that isn't wanted
void textIsTyped(VX_INSTANCE& instance);  // takes the place of what was typed before into the same item elsewhere
void readTyped(VX_INSTANCE& instance);    // the choices of the item are about to change
// What the mask of the current item handed on as it was typed, since it has no place for it.
bool isUnreadInMask(VX_INSTANCE& instance, const Text& text);

KeptEdit keepEdit(VX_INSTANCE& instance);
void storeKept(VX_INSTANCE& instance, int row, int column, const KeptEdit& kept);  // where nobody can go on
bool putBack(VX_INSTANCE& instance, const KeptEdit& kept);                         // false: the edit has no room for it
// While the host heard of a text of this item, somebody has gone on and is in the middle of another one.
bool isTypedElsewhere(VX_INSTANCE& instance, const MeantItem& item);
bool acceptToGo(VX_INSTANCE& instance);    // also that one: to an item that is meant whatever happens
bool isBeingTyped(VX_INSTANCE& instance);  // so the item stays current, whatever else is shown

// Editors. How the current item is edited; there has to be one.
const AnyEditStyle& currentEdit(VX_INSTANCE& instance);
Editor* editorFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);  // null for columns edited without a window
void placeEdit(VX_INSTANCE& instance);
void hideEdit(VX_INSTANCE& instance);
void remakeEditors(VX_INSTANCE& instance, const VX_GOB_COLUMN* changed = nullptr);  // of this column, or all
std::intptr_t vxWinProcEdit(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
constexpr std::u16string_view displayClass = u"krvxst100";
void registerDisplay();
constexpr int displayMargin = 1;           // what is chosen keeps off the edge of its highlight
bool takesText(const AnyEditStyle& edit);  // in a window where people type
bool breaksLines(VX_INSTANCE& instance);   // where Enter goes into the text of the current item
bool keepsEnter(VX_INSTANCE& instance);
bool spins(VX_INSTANCE& instance);       // to the next value, with an arrow key
bool takesEnter(VX_INSTANCE& instance);  // the host
// Comes into view; both from 0. Behind the last whole row it needs no new page, nor behind the one that people come
// from.
void showRow(VX_INSTANCE& instance, int row, int from = -1);
bool isRowShown(VX_INSTANCE& instance, int row);  // with a height; the letter of a row has none to ask for
// In a window lower than the row the view moves until all of this is seen, or its upper end.
void showWithinRow(VX_INSTANCE& instance, int row, const Rect& item);

// Lists of drop-down columns
bool hasList(VX_INSTANCE& instance);     // the current item
bool staysOpen(VX_INSTANCE& instance);   // as long as the item is edited
bool isChoosing(VX_INSTANCE& instance);  // from one that she has opened, or in a calendar
void openList(VX_INSTANCE& instance);
std::optional<VX_DATETIME> calendarDay(VX_INSTANCE& instance);        // where she is in an open calendar
bool turnWheelOfList(VX_INSTANCE& instance, const Message& message);  // false: none is open
bool moveInList(VX_INSTANCE& instance, int key);                      // false without a list
// What was typed where nobody can type: as QuickWord::Choose
Text chooseByPrefix(VX_INSTANCE& instance, std::u16string_view typed, bool isAgain);
void readWholeList(VX_INSTANCE& instance);  // one that is read as needed: what somebody types may still come
void showTextInList(VX_INSTANCE& instance, std::u16string_view text);
void markEntryAgain(VX_INSTANCE& instance);  // of the current item
void listHasChosen(VX_INSTANCE& instance, WindowHandle list);
VX_INSTANCE* dropDownReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);
WindowHandle makeList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);
void placeList(VX_INSTANCE& instance);
// Those that read themselves, on the connection of the report that has the rows
void retrieveDropDownReports(VX_INSTANCE& instance, ListsToRead which);
void listHasOtherRows(VX_INSTANCE& list);  // or values: those who show them are painted again

// What a person made of the text that an item shows; nothing when that is no value of the column.
std::optional<Value> readEditedText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text,
                                    NumberForm numbers);

// A text for any item, read and checked as if a person had typed it there. Rows count from 0.
struct CheckedText {
    bool isAccepted = false;
    std::optional<Value> value;  // to be stored; none when the host lets the text go
};
CheckedText vxTextToItemValue(VX_INSTANCE& instance, const Text& text, int row, int column, NumberForm numbers);
// Whether the column takes a value that was read from this text.
bool fitsRules(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& text, const Value& value);
// Masks give moments with all their parts, which nobody typed and cells of conditions have no room for.
Text withoutZeroTime(const Text& text);
// Conditions are read like typed texts, also numbers that were chosen and stand there as the definition writes them.
Text chosenAsTyped(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text);
// The same for a condition in query mode, which is stored at once. False when it was refused.
bool vxAcceptQueryCriteria(VX_INSTANCE& instance, const Text& text, int column, int row);

// Boxes and round buttons
enum class RadioStep { previous, next };
void stepRadioButton(VX_INSTANCE& instance, RadioStep step);

// She has pressed a button for what the program does just now. That comes after her text, which she has not handed
// over: "Undo" and "Cancel" mean it, too.
bool isTakenBack(VX_INSTANCE& instance);
// Whether somebody works in the current item, or writes a document in its place, so that sorting and filtering keep it
bool isHers(VX_INSTANCE& instance);
// The item goes, and not by what she does just now. The rest of her text belongs to nobody.
void itemIsLost(VX_INSTANCE& instance);
// While its rows are still there, or, in query mode, aside
void leaveToComeBack(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows);
bool isDeletedInList(VX_INSTANCE& instance, const LeftItem& gone);  // which is still the same without that row
bool isMeantForIt(VX_INSTANCE& instance, const LeftItem& gone);     // what she types next
void goesOnWhereLed(VX_INSTANCE& instance);  // a program has chosen the item; the rest of a text is still for none
void comeBack(VX_INSTANCE& instance);  // where her row is there again: with her text, and without a word to anybody

// Input
std::optional<std::intptr_t> mouseMessage(VX_INSTANCE& instance, const Message& message);
std::optional<std::intptr_t> keyMessage(VX_INSTANCE& instance, const Message& message);
std::intptr_t command(VX_INSTANCE& instance, const Message& message);

VX_INSTANCE* reportWithKeys();               // in which somebody types; null: none
void takeFreeKeys(VX_INSTANCE& instance);    // unless another report of the window has them
void lookUnderMouse(VX_INSTANCE& instance);  // where something else may lie now

// Drags. The window has the mouse until they end.
void startDrag(VX_INSTANCE& instance, Drag drag);
bool pressColumn(VX_INSTANCE& instance, Point at);  // in the headers of a grid; false: there is none to hold
bool pressObject(VX_INSTANCE& instance, Point at);  // or the lower edge of a row
struct PaperUnderPen {
    const VX_GOB_INKPIC* picture;
    MeantRow row;
    Rect box;  // of the picture in the window
    Point at;
};
std::optional<PaperUnderPen> paperUnderPen(VX_INSTANCE& instance, const Hit& hit, Point at);
bool pressInk(VX_INSTANCE& instance, const PaperUnderPen& paper);  // false: nobody may draw there
bool pressCells(VX_INSTANCE& instance, Point at, int row);         // begins to select some; false: not in this report
void followGridDrag(VX_INSTANCE& instance, Point at);
void endColumnDrag(VX_INSTANCE& instance, Point at);
void endCellDrag(VX_INSTANCE& instance, Point at);
void followObjectDrag(VX_INSTANCE& instance, Point at);
void endObjectDrag(VX_INSTANCE& instance, Point at);  // tells the host
void endRowDrag(VX_INSTANCE& instance, Point at);
void followInk(VX_INSTANCE& instance, Point at);
void endInk(VX_INSTANCE& instance, Point at);  // the row takes what was drawn

// Events about items
bool mayChangeRow(VX_INSTANCE& instance, int from, int to);
void rowHasChanged(VX_INSTANCE& instance, int from, int to, bool tells);
void itemHasChanged(VX_INSTANCE& instance);
ItemFollower& itemFollower();

int stopOrLast(VX_INSTANCE& instance);  // who is in no field of her row goes on in the column where she was last

void repaint(VX_INSTANCE& instance, const Repaint& parts);
void repaintItem(VX_INSTANCE& instance, Item item);
