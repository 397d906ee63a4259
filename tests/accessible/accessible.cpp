// Reports as screen readers see them: objects with names, values, states and actions.
#include "orvex/accessible.h"

#include "orvex/control.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

namespace {

// The ids in the tests follow from this definition. The title is 1, then each row takes six ids:
// name, paid, three radio buttons for size, and color. The button in the footer comes last, and
// the line has no id. Row r therefore begins at 2 + 6 * (r - 1): Bob's name is 8, his check box 9,
// his color list 13, and the button is 20. A control added here shifts these numbers.
constexpr const char16_t* definition =
    uR"(release 10;
orvex(units=1)
header(height=20) detail(height=60) footer(height=30)
table(column=(type=char(9) name=name dbname="n") column=(type=char(1) name=paid dbname="p" values="Paid~tY/Open~tN/")
 column=(type=char(1) name=size dbname="s" values="&Small~tS/&Large~tL/X~tX/") column=(type=char(9) name=color dbname="c" values="Red~tr/Green~tg/")
 retrieve="select n, p, s, c from orders")
data("Ann", "Y", "S", "r", "Bob", "N", "L", "g", "Cid", "N", "X", "r")
text(band=header name=title text="&Orders" x="0" y="0" width="100" height="18")
column(band=detail id=1 name=name x="0" y="0" width="100" height="18" tabsequence=10 accelerator="n" edit.limit=9
 accessiblename="Who" accessibledescription="The customer")
column(band=detail id=2 name=paid x="0" y="20" width="100" height="18" tabsequence=20 checkbox.text="&Paid" checkbox.on="Y" checkbox.off="N")
column(band=detail id=3 name=size x="110" y="0" width="200" height="40" tabsequence=30 radiobuttons.columns=2)
column(band=detail id=4 name=color x="0" y="40" width="100" height="18" tabsequence=40 ddlb.limit=0)
line(band=detail x1="0" y1="59" x2="300" y2="59")
button(band=footer name=add text="&New" action="12" enabled=yes x="0" y="0" width="80" height="20")
)";

// What the listener of show() has heard, in order, as pairs of event and child id. It outlives a
// single test, so show() empties it.
std::vector<std::pair<int, int>> news;

bool addsRows = false;  // if true, the program inserts a row at the top when an item has changed
// The bits of `word` from 16 upwards tell the kind of notification, and `value` is the window that
// sent it. The flag is tested after `isText`, so other messages leave it set. It is cleared before
// the row is inserted, so a change reported during the insertion can't insert another row.
intptr_t hear(VX_HANDLE frame, unsigned message, uintptr_t word, intptr_t value) {
    const bool isText = message == VX_COMMAND && word >> 16 == VX_EVENT_ITEM_CHANGED;
    if (isText && std::exchange(addsRows, false)) vxOpInsertRow(static_cast<VX_HANDLE>(value), 1, 0);
    return isText ? 0 : vxDefaultProcedure(frame, message, word, value);
}

class Accessible : public testing::Test {
protected:
    void SetUp() override {
        orvexStandAlone();
        show(definition);
    }
    // Can be called again within a test, so it destroys the previous frame first; `frame` is 0 on
    // the first call. The report is shown and gets the focus before the listener is added, so a
    // test starts without the events of that.
    void show(const char16_t* shown) {
        vxDestroyWindow(frame);
        char16_t error[256] = {};
        const VX_HANDLE report = vxCompile(shown, error, nullptr, nullptr);
        ASSERT_NE(report, 0u) << toUtf8(error);
        frame = vxMakeWindow(u"Frame", 400, 400, hear);
        window = vxCreateWindow(nullptr, u"&Orders of today", 0x50000000, 0, 0, 400, 150, frame, 1, nullptr, report);
        ASSERT_NE(window, 0u);
        vxShowWindow(frame, 1);
        vxSetFocus(window);
        orvexWait(0);
        ASSERT_EQ(KR_CreateOrvexAccessible(window, &all), 0);
        // In a second call, the listener of the first one may have heard how the old window
        // closed.
        news.clear();
        vxListenToAccessibles([](VX_HANDLE, int what, int child) { news.emplace_back(what, child); }, 1);
    }
    // An empty listener replaces the real one before the window goes, so that events of closing
    // don't get into `news`.
    void TearDown() override {
        vxListenToAccessibles([](VX_HANDLE, int, int) {}, 0);
        vxDestroyWindow(frame);
    }

    using Ask = int (*VX_ACCESSIBLE_TABLE::*)(VX_HANDLE, int, const char16_t**);
    // Returns "-" if the object has no such property, and "?" if there is no text for another
    // reason, such as a deleted row. Tests can thus tell the two apart. Without `object`, the
    // question goes to the report itself, and `child` 0 means the object that is asked.
    std::string ask(Ask function, int child, VX_HANDLE object = 0) const {
        const char16_t* text = nullptr;
        const int result = (all.table->*function)(object ? object : all.object, child, &text);
        const std::string answer = text ? toUtf8(text) : result == VX_ACC_NOTHING ? "-" : "?";
        vxStgFree(window, text);
        return answer;
    }
    // Returns -1 if the call fails, so an expected state of 0 also proves that the call succeeded.
    int number(int (*VX_ACCESSIBLE_TABLE::*function)(VX_HANDLE, int, int*), int child, VX_HANDLE object = 0) const {
        int answer = -1;
        return (all.table->*function)(object ? object : all.object, child, &answer) == 0 ? answer : -1;
    }
    // The handle is counted: whoever asks for a child twice has to release it twice. It is 0 if
    // there is no such child.
    VX_HANDLE child(int id) const {
        VX_HANDLE found = 0;
        all.table->get_accChild(all.object, id, &found);
        return found;
    }
    // Asks for the present id. It changes when rows above are inserted or deleted, while the
    // handle stays the same.
    int idOf(VX_HANDLE object) const {
        int id = -1;
        return all.table->GetChildId(object, &id) == 0 ? id : -1;
    }

    VX_HANDLE frame = 0, window = 0;
    VX_ACCESSIBLE all = {};
};

TEST_F(Accessible, listsObjectsWithTheirProperties) {
    using T = VX_ACCESSIBLE_TABLE;
    // The "&" in the title of the window is left out of the name, and marks the letter O for the
    // shortcut.
    EXPECT_EQ(ask(&T::get_accName, 0), "Orders of today");
    EXPECT_EQ(ask(&T::get_accKeyboardShortcut, 0), "Alt+O");
    int count = 0;
    EXPECT_EQ(all.table->get_accChildCount(all.object, &count), 0);
    ASSERT_EQ(count, 1 + 3 * 6 + 1);  // lines are not counted, and each radio button is a child of its own
    // A sample from each band. "-" means that the object lacks the property: a check box has no
    // value, and the color list has no key. Actions depend on the state: Ann has paid ("Y"), so
    // her box offers "Uncheck", and Bob's offers "Check". Names come from `accessiblename` or the
    // label, else from the control, as with "color".
    const struct {
        int id, role;
        const char *name, *value, *key, *action;
    } children[] = {
        {1, 41, "title", "Orders", "-", "-"},     {2, 42, "Who", "Ann", "Alt+n", "-"},
        {3, 44, "Paid", "-", "Alt+P", "Uncheck"}, {4, 45, "Small", "-", "Alt+S", "Check"},
        {5, 45, "Large", "-", "Alt+L", "Check"},  {7, 46, "color", "Red", "-", "Open"},
        {8, 42, "Who", "Bob", "Alt+n", "-"},      {9, 44, "Paid", "-", "Alt+P", "Check"},
        {13, 46, "color", "Green", "-", "Open"},  {20, 43, "New", "-", "Alt+N", "Press"},
    };
    for (const auto& each : children) {
        EXPECT_EQ(number(&T::get_accRole, each.id), each.role) << each.id;
        EXPECT_EQ(ask(&T::get_accName, each.id), each.name) << each.id;
        EXPECT_EQ(ask(&T::get_accValue, each.id), each.value) << each.id;
        EXPECT_EQ(ask(&T::get_accKeyboardShortcut, each.id), each.key) << each.id;
        EXPECT_EQ(ask(&T::get_accDefaultAction, each.id), each.action) << each.id;
        const VX_HANDLE object = child(each.id);
        EXPECT_EQ(idOf(object), each.id);
        all.table->Release(object);
    }
    EXPECT_EQ(ask(&T::get_accDescription, 8), "The customer");
    EXPECT_EQ(number(&T::get_accState, 3), 0x10) << "checked";
    EXPECT_EQ(number(&T::get_accState, 9), 0);
    // The footer covers the window from 150 - 30 = 120 downwards. Bob's row begins at 20 + 60 =
    // 80, and his color list 40 below that, at 120, so it is hidden completely.
    EXPECT_EQ(number(&T::get_accState, 13), 0x18000) << "behind the footer";
    // The third row begins at 20 + 2 * 60 = 140, which is also past the 120 where the footer
    // begins.
    EXPECT_EQ(number(&T::get_accState, 14), 0x18000) << "below the window";
    EXPECT_EQ(number(&T::get_accState, 20), 0) << "in the footer";
    // There are 20 children, so 21 is the first id that fails.
    EXPECT_EQ(ask(&T::get_accName, 21), "?");

    // A list is an object with children of its own, which count from 1: Red is 1 and Green is 2.
    // They exist even while the list is closed, but are then reported as invisible.
    const VX_HANDLE list = child(13);
    EXPECT_EQ(all.table->get_accChildCount(list, &count), 0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(ask(&T::get_accName, 2, list), "Green");
    EXPECT_EQ(number(&T::get_accRole, 1, list), 34);
    EXPECT_EQ(number(&T::get_accState, 2, child(7)), 0x8000) << "in a closed list";
}

// Both requests return the same handle, which is counted. Only the first request reports the
// creation, and only the last release reports the destruction.
TEST_F(Accessible, aChildRequestedTwiceIsCreatedAndDestroyedOnce) {
    const VX_HANDLE first = child(9), again = child(9);
    EXPECT_EQ(first, again);
    all.table->Release(first);
    all.table->Release(again);
    EXPECT_EQ(news, (std::vector<std::pair<int, int>>{{VX_ACC_CREATED, 9}, {VX_ACC_DESTROYED, 9}}));
}

TEST_F(Accessible, findsObjectsByDirectionPointAndFocus) {
    const auto go = [&](int way, int start) {
        VX_HANDLE end = 0;
        return all.table->accNavigate(all.object, way, start, &end) == 0 ? idOf(end) : -1;
    };
    EXPECT_EQ(go(VX_ACC_NEXT, 9), 10);
    EXPECT_EQ(go(VX_ACC_PREVIOUS, 9), 8);
    EXPECT_EQ(go(VX_ACC_PREVIOUS, 8), -1);
    EXPECT_EQ(go(VX_ACC_FIRST_CHILD, 0), -1 + 3);
    // Navigation visits the tab stops of one row, so the last one is the color list of the first
    // row, not the button 20. For the same reason, nothing comes before 8, the first field of
    // Bob's row.
    EXPECT_EQ(go(VX_ACC_LAST_CHILD, 0), 7);
    EXPECT_EQ(go(VX_ACC_NEXT, 1), -1) << "a text is no tab stop";

    int left = 0, top = 0, width = 0, height = 0;
    // The middle of each object must lead back to the same object. The ids cover the header, two
    // rows and the footer, and 5 is a single radio button within its column. Objects behind the
    // footer, such as 13, can't be used here.
    for (const int id : {1, 2, 5, 8, 20}) {
        EXPECT_EQ(all.table->accLocation(all.object, &left, &top, &width, &height, id), 0);
        VX_HANDLE found = 0;
        EXPECT_EQ(all.table->accHitTest(all.object, left + width / 2, top + height / 2, &found), 0);
        EXPECT_EQ(idOf(found), id);
    }
    VX_HANDLE focus = 0;
    EXPECT_EQ(all.table->get_accFocus(all.object, &focus), 0);
    EXPECT_EQ(idOf(focus), 2);
}

TEST_F(Accessible, defaultActionsOperateCheckBoxesListsAndButtons) {
    using News = std::vector<std::pair<int, int>>;
    EXPECT_EQ(all.table->accDoDefaultAction(all.object, 9), 0);
    char16_t text[10] = {};
    // Reads row 2, column 2, which is where child 9 stores its value. The limit of 9 characters
    // leaves room for the final zero.
    vxGetItemString(window, 2, 2, text, 9, 0, 0);
    EXPECT_EQ(toUtf8(text), "Y");
    EXPECT_EQ(news, (News{{VX_ACC_STATE_CHANGED, 9}}));
    news.clear();
    EXPECT_EQ(all.table->accDoDefaultAction(all.object, 5), 0);
    // Choosing "Large" also turns off "Small", so two buttons report a change. The order is
    // checked, too.
    EXPECT_EQ(news, (News{{VX_ACC_STATE_CHANGED, 5}, {VX_ACC_FOCUSED, 5}, {VX_ACC_STATE_CHANGED, 4}}));
    news.clear();
    orvexPressKey("Tab");
    // The keyboard focus was still on 2, Ann's name, so Tab leads to 3. Had the action on 5 moved
    // it to the radio buttons, Tab would have led on to the color list, 7.
    EXPECT_EQ(news, (News{{VX_ACC_FOCUSED, 3}})) << "people stay where they were, and are followed";
    const VX_HANDLE list = child(7);
    EXPECT_EQ(all.table->accDoDefaultAction(list, 2), VX_ACC_NOTHING) << "it is closed";
    // Action 0 opens the list. Only then can an entry be chosen, although the same call on the
    // closed list did nothing.
    EXPECT_EQ(all.table->accDoDefaultAction(list, 0), 0);
    EXPECT_EQ(all.table->accDoDefaultAction(list, 2), 0);
    vxGetItemString(window, 1, 4, text, 9, 0, 0);
    EXPECT_EQ(toUtf8(text), "g") << "it is taken at once";
    all.table->Release(list);
    EXPECT_EQ(all.table->accDoDefaultAction(all.object, 20), 0);
    // The action of this button inserts a row, so three rows become four.
    EXPECT_EQ(vxOpRowCount(window), 4);
    EXPECT_EQ(all.table->accDoDefaultAction(all.object, 2), VX_ACC_NO_MEMBER);
}

// A screen reader asks the report to change a check box. Before that, the report accepts the text that the user is
// typing, and the program inserts a row. The check box must still be changed in the same row, although this row has
// another number now.
TEST_F(Accessible, actionFollowsItsRowIfTheProgramInsertsAnother) {
    // The typed x is still in the edit field of Ann's name when the action begins. Accepting it
    // makes hear() insert a row at the top, which moves Bob from row 2 to row 3.
    addsRows = true;
    orvexType(u"x");
    EXPECT_EQ(all.table->accDoDefaultAction(all.object, 9), 0);
    char16_t text[10] = {};
    vxGetItemString(window, 3, 2, text, 9, 0, 0);
    EXPECT_EQ(toUtf8(text), "Y");
}

// In query mode, the first row contains the sort orders. There, even text fields and check boxes become lists of sort
// orders.
TEST_F(Accessible, offersSortOrdersInQueryMode) {
    using T = VX_ACCESSIBLE_TABLE;
    vxStgFree(window, vxModify(window, u"orvex.querysort=name"));
    // A text field, a check box and a list, all in the first row. Each must have the role 46 that
    // the color list has in normal mode, and three entries, the second of which is "Descending".
    for (const int id : {2, 3, 7}) {
        EXPECT_EQ(number(&T::get_accRole, id), 46) << id;
        const VX_HANDLE list = child(id);
        int count = 0;
        all.table->get_accChildCount(list, &count);
        EXPECT_EQ(count, 3) << id;
        EXPECT_EQ(ask(&T::get_accName, 2, list), "Descending") << id;
        EXPECT_EQ(all.table->accDoDefaultAction(list, 0), 0) << id;
        EXPECT_EQ(all.table->accDoDefaultAction(list, 2), 0) << id;
        EXPECT_EQ(ask(&T::get_accValue, 0, list), "Descending") << id;
        all.table->Release(list);
    }
}

// When a screen reader opens a list, the report that contains the list gets the focus, as after a click. Otherwise the
// list would be closed again.
TEST_F(Accessible, opensAListIfTheFocusIsInAnotherReport) {
    const VX_HANDLE other = vxCompile(definition, nullptr, nullptr, nullptr);
    // The second report lies below the first in the same frame, and takes the focus away from it.
    vxSetFocus(vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 200, 400, 150, frame, 2, nullptr, other));
    orvexWait(0);
    const VX_HANDLE list = child(7);
    EXPECT_EQ(all.table->accDoDefaultAction(list, 0), 0);
    // Gives the report the opportunity to close the list. The next action succeeds only if the
    // list is still open.
    orvexWait(0);
    EXPECT_EQ(all.table->accDoDefaultAction(list, 2), 0);
    char16_t text[10] = {};
    vxGetItemString(window, 1, 4, text, 9, 0, 0);
    EXPECT_EQ(toUtf8(text), "g");
    all.table->Release(list);
}

TEST_F(Accessible, focusIsOnTheDocumentThatTheUserTypesInto) {
    show(
        uR"(release 10; orvex(units=1) header(height=0) detail(height=60)
         table(column=(type=char(9) name=name dbname="n") column=(type=blob name=note dbname="note"))
         data("Ann", "Bob")
         column(band=detail id=1 name=name x="0" y="0" width="80" height="18" tabsequence=10)
         tableblob(band=detail id=2 name=note x="100" y="0" width="200" height="50" table="t" keyclause="1 = 1" template=""
          oleclass="text/plain" clientname="name")
)");
    // Rows are 60 high and there is no header, so y = 80 lies in the second row, and x = 150 in
    // its document. Each row has two objects here, so this document is child 4.
    orvexMouse(window, 150, 80, "double", 0);
    orvexType(u"Call");
    VX_HANDLE focus = 0;
    EXPECT_EQ(all.table->get_accFocus(all.object, &focus), 0);
    EXPECT_EQ(idOf(focus), 4);
    all.table->Release(focus);
}

TEST_F(Accessible, handlesFollowTheirRowAndFailWhenItIsDeleted) {
    using T = VX_ACCESSIBLE_TABLE;
    // The handles are taken before anything is deleted, and are used to the end. Bob's id falls
    // from 8 to 2 when Ann's row goes. Cid becomes 2 after the next deletion, and 1 when the title
    // is destroyed as well.
    const VX_HANDLE bob = child(8), cid = child(14), title = child(1);
    vxOpDeleteRow(window, 1);
    EXPECT_EQ(idOf(bob), 2);
    EXPECT_EQ(ask(&T::get_accValue, 0, bob), "Bob");
    vxOpDeleteRow(window, 1);
    EXPECT_EQ(ask(&T::get_accValue, 0, bob), "?");
    EXPECT_EQ(ask(&T::get_accValue, 0, cid), "Cid");
    vxStgFree(window, vxModify(window, u"destroy title"));
    EXPECT_EQ(ask(&T::get_accName, 0, title), "?");
    EXPECT_EQ(idOf(cid), 1);
    vxDestroyWindow(window);
    int count = 0;
    EXPECT_EQ(all.table->get_accChildCount(all.object, &count), VX_ACC_FAILED);
    EXPECT_EQ(ask(&T::get_accValue, 0, cid), "?");
    // A handle must still be released after its window is gone. Its questions fail by then, but
    // only a second release is an error.
    EXPECT_EQ(all.table->Release(cid), 0);
    EXPECT_EQ(all.table->Release(cid), VX_ACC_BAD_ARGUMENT);
}

// Headers, summaries and footers show the values of different rows. Screen readers must get the values that are
// painted.
TEST_F(Accessible, returnsTheValuesThatArePainted) {
    // Joins the values of the visible children in the order of their ids. If the state can't be
    // read, number() returns -1, which has the bit 0x8000 too, so such a child is left out.
    const auto heard = [&] {
        int count = 0;
        all.table->get_accChildCount(all.object, &count);
        std::string values;
        for (int id = 1; id <= count; ++id)
            if (!(number(&VX_ACCESSIBLE_TABLE::get_accState, id) & 0x8000))
                values += ask(&VX_ACCESSIBLE_TABLE::get_accValue, id) + " ";
        return values;
    };
    // The header shows the first row, and the summary and the footer show the last one. In the
    // footer, n is therefore 3, so the text "first" stays hidden, while the summary is visible.
    show(
        uR"--(release 10; orvex(units=1) header(height=20) detail(height=20) summary(height=20) footer(height=20)
table(column=(type=number name=n dbname="n")) data(1, 2, 3)
compute(band=header expression="'from ' + string(n)" x="0" y="0" width="90" height="18")
column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
compute(band=summary expression="'balance ' + string(n)" x="0" y="0" width="90" height="18" visible="1~tif(n = 3, 1, 0)")
column(band=footer id=1 x="0" y="0" width="90" height="18")
text(band=footer text="first" x="100" y="0" width="90" height="18" visible="1~tif(n = 1, 1, 0)")
)--");
    EXPECT_EQ(heard(), "from 1 1 2 3 balance 3 3 ");

    // Each detail band holds two rows, but its text "row" appears once. The second band has only
    // the row with 3, so the column for its second row adds nothing.
    show(
        uR"--(release 10; orvex(units=1 rows_per_detail=2) header(height=0) detail(height=20) summary(height=0) footer(height=0)
table(column=(type=number name=n dbname="n")) data(1, 2, 3)
text(band=detail text="row" x="0" y="0" width="30" height="18")
column(band=detail id=1 x="30" y="0" width="50" height="18")
column(band=detail id=1 x="90" y="0" width="50" height="18" row_in_detail=2)
)--");
    EXPECT_EQ(heard(), "row 1 2 row 3 ");
}

}  // namespace
