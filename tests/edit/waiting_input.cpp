// The user goes on typing and clicking while a report cannot react. No input may be lost, and all of it must reach the
// item that it was meant for.
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/dialogs.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"
#include "tests/person.h"

#include <functional>
#include <map>
#include <string>

namespace {

constexpr const char16_t* definition =
    uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
    table(column=(type=char(20) name=a dbname="a") column=(type=char(20) name=b dbname="b") column=(type=char(20) name=c dbname="c")
     column=(type=char(1) name=done dbname="done"))
    data("a1", "b1", "c1", "N", "a2", "b2", "c2", "N", "a3", "b3", "c3", "N", "a4", "b4", "c4", "N")
    column(band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=10)
    column(band=detail id=2 x="70" y="0" width="60" height="18" tabsequence=20)
    column(band=detail id=3 x="140" y="0" width="60" height="18" tabsequence=30)
    column(band=detail id=4 x="210" y="0" width="60" height="18" tabsequence=40 checkbox.text="" checkbox.on="Y" checkbox.off="N"))";

// What the program does when it gets an event, by the number of the event. Each function is called only once.
std::map<int, std::function<int(VX_HANDLE report)>> program;

constexpr unsigned personComes = 1500;
std::function<void()> person;  // what the user does while the program dispatches messages

intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message == personComes) std::exchange(person, nullptr)();
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const auto found = program.find(static_cast<int>(word >> 16 & 0xFFFF));
    if (found == program.end()) return 0;
    const auto work = found->second;
    program.erase(found);
    vxSetRC(static_cast<VX_HANDLE>(value), work(static_cast<VX_HANDLE>(value)));
    return 0;
}

struct Window {
    explicit Window(int reports = 1) : frame(vxMakeWindow(u"One", 300, 100 * reports, hear)) {
        for (int i = 0; i < reports; ++i) {
            const VX_HANDLE compiled = vxCompile(definition, nullptr, nullptr, nullptr);
            report[i] = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 100 * i, 300, 100, frame, i + 1,
                                       nullptr, compiled);
        }
        vxShowWindow(frame, 1);
        vxSetFocus(report[0]);
        orvexWait(0);
    }
    ~Window() { vxDestroyWindow(frame); }
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    // The user does these steps while the program dispatches messages in an event.
    void meanwhile(std::function<void()> steps) const {
        person = std::move(steps);
        vxPost(frame, personComes, 0, 0);
        vxPrtAbortProc(0, 0);
        EXPECT_FALSE(person);
    }

    std::string row(int number, int of = 0) const {
        std::string all;
        for (int column = 1; column <= 4; ++column) {
            char16_t text[21] = u"";
            vxGetItemString(report[of], number, column, text, 21, 0, 0);
            all += (column > 1 ? " " : "") + toUtf8(text);
        }
        return all;
    }

    const VX_HANDLE frame;
    VX_HANDLE report[2] = {};
};

int numberOf(VX_HANDLE report, const char16_t* attribute) {
    const char16_t* const text = vxDescribe(report, attribute);
    const int number = std::stoi(toUtf8(text));
    vxStgFree(report, text);
    return number;
}

void typeAndTab(const char16_t* text) {
    orvexType(text);
    orvexPressKey("Tab");
}

// If the user types while the program handles an event, the input waits until the program has finished.
TEST(WaitingInput, reachesTheFieldsInWhichItWasTyped) {
    withoutDisplay([] {
        for (const int event : {VX_EVENT_ITEM_CHANGED, VX_EVENT_ROW_FOCUS_CHANGING}) {
            const Window window;
            int changes = 0;
            program[event] = [&](VX_HANDLE) {
                window.meanwhile([] {
                    typeAndTab(u"two");
                    orvexType(u"three");
                });
                program[VX_EVENT_ITEM_CHANGED] = [&](VX_HANDLE) { return ++changes, 0; };
                return 0;
            };
            if (event == VX_EVENT_ROW_FOCUS_CHANGING) orvexPressKey("Down");
            if (event == VX_EVENT_ITEM_CHANGED) typeAndTab(u"one");
            orvexPressKey("Tab");
            EXPECT_EQ(event == VX_EVENT_ITEM_CHANGED ? window.row(1) : window.row(2),
                      event == VX_EVENT_ITEM_CHANGED ? "one two three N" : "two three c2 N");
            // The program is also notified of the text that was typed during the event. `changes` counts only the first
            // of these events, because each function in `program` is called once.
            EXPECT_EQ(changes, 1);
            program.clear();
        }
    });
}

// The program deletes the row above the clicked one. The click, and the keys that follow, still belong to the row that
// the user saw.
TEST(WaitingInput, clicksReachTheSameRowAfterADeletionAbove) {
    withoutDisplay([] {
        const Window window;
        program[VX_EVENT_ITEM_CHANGED] = [&](VX_HANDLE report) {
            window.meanwhile([&] {
                orvexMouse(report, 220, 70, "click", 0);
                orvexMouse(report, 100, 50, "click", 0);
                orvexType(u"x");
            });
            vxOpDeleteRow(report, 2);
            return 0;
        };
        typeAndTab(u"one");
        orvexWait(0);
        orvexPressKey("Tab");
        EXPECT_EQ(window.row(2), "a3 x c3 N");
        EXPECT_EQ(window.row(3), "a4 b4 c4 Y");
    });
}

// After Enter, the next row is current, but until the window is painted, the user still sees the field of the previous
// row. A click on this field goes back to the previous row.
TEST(WaitingInput, clicksReachTheRowThatTheUserHasJustLeft) {
    withoutDisplay([] {
        const Window window;
        const auto correct = [&](const char16_t* text) {
            for (const char* const what : {"down", "up"}) orvexMouse(window.report[0], 30, 30, what, 0);
            orvexPressKey("Ctrl+A");
            orvexType(text);
            orvexPressKey("Enter");
        };
        correct(u"14:56");
        correct(u"14:02");
        EXPECT_EQ(window.row(2), "14:02 b2 c2 N");
        EXPECT_EQ(window.row(3), "a3 b3 c3 N");
    });
}

// The program inserts a row. Until the window is painted, a click hits the row that the user still sees there.
TEST(WaitingInput, clicksReachTheRowThatIsStillPaintedThere) {
    withoutDisplay([] {
        const Window window;
        const auto clickAndType = [&](const char16_t* text) {
            for (const char* const what : {"down", "up"}) orvexMouse(window.report[0], 100, 30, what, 0);
            orvexPressKey("Ctrl+A");
            orvexType(text);
        };
        clickAndType(u"one");
        orvexWait(0);
        vxOpInsertRow(window.report[0], 1, 0);
        clickAndType(u"two");
        orvexPressKey("Tab");
        EXPECT_EQ(window.row(2), "a1 b1 c1 N");
        EXPECT_EQ(window.row(3), "a2 two c2 N");
    });
}

// While the program handles an event of the first report, the user types into this report and then clicks into the
// second one. What was typed before the click stays in the first report.
TEST(WaitingInput, staysInTheReportInWhichItWasTyped) {
    withoutDisplay([] {
        const Window window(2);
        program[VX_EVENT_ITEM_CHANGED] = [&](VX_HANDLE) {
            window.meanwhile([&] {
                typeAndTab(u"two");
                orvexMouse(window.report[1], 100, 10, "click", 0);
                orvexType(u"x");
                EXPECT_EQ(vxGetFocus() == window.report[0], false);
            });
            return 0;
        };
        typeAndTab(u"one");
        orvexType(u"y");
        vxOpAcceptText(window.report[1]);
        EXPECT_EQ(window.row(1), "one two c1 N");
        EXPECT_EQ(window.row(1, 1), "a1 xy c1 N");
    });
}

TEST(WaitingInput, isDiscardedIfThePreviousTextIsRefused) {
    withoutDisplay([] {
        const Window window;
        program[VX_EVENT_ITEM_CHANGED] = [&](VX_HANDLE) {
            window.meanwhile([] { typeAndTab(u"two"); });
            return 1;
        };
        typeAndTab(u"one");
        orvexWait(0);
        typeAndTab(u"!");
        EXPECT_EQ(window.row(1), "one! b1 c1 N");
    });
}

// The program opens another window and waits until it is closed. This window gets only what is typed there, not the
// input that is already waiting.
TEST(WaitingInput, doesNotGoToAWindowThatIsOpenedMeanwhile) {
    withoutDisplay([] {
        const Window window;
        program[VX_EVENT_ITEM_CHANGED] = [&](VX_HANDLE) {
            window.meanwhile([] { orvexType(u"tw"); });
            const Window opened;
            person = [&] {
                keyInput('O', true, u"o", window.frame);
                orvexType(u"three");
                vxOpAcceptText(opened.report[0]);
            };
            vxPost(window.frame, personComes, 0, 0);
            vxRunMessages();
            EXPECT_EQ(opened.row(1), "three b1 c1 N");
            return 0;
        };
        typeAndTab(u"one");
        orvexWait(0);
        vxOpAcceptText(window.report[0]);
        EXPECT_EQ(window.row(1), "one two c1 N");
    });
}

// The program dispatches messages in the event ITEM_CHANGED. What the user types meanwhile takes effect at once, not
// only after the event.
TEST(WaitingInput, isHandledAtOnceIfTheProgramDispatchesMessages) {
    withoutDisplay([] {
        const struct {
            const char *meanwhile, *key, *row;
        } cases[] = {
            {"x", "Tab", "onex b1! c1 N"},        // the user types in the current item
            {"x\t", "Tab", "onex b1 c1! N"},      // the user also goes to the next item
            {"x\ttwo", "Tab", "onex two! c1 N"},  // the user is typing in the next item when the event ends
            {"\ttwo\tthree", "Tab", "one two three! N"},
            {"x\ttwo", "click", "onex two c1! N"},  // the click leaves the field with "two"
        };
        for (const auto& [meanwhile, key, row] : cases) {
            const Window window;
            program[VX_EVENT_ITEM_CHANGED] = [&](VX_HANDLE) {
                person = [&] {
                    for (const char* each = meanwhile; *each; ++each) {
                        orvexWait(0);
                        *each == '\t' ? static_cast<void>(orvexPressKey("Tab"))
                                      : orvexType(std::u16string(1, char16_t(*each)).c_str());
                    }
                };
                vxPost(window.frame, personComes, 0, 0);
                vxRunMessages();
                return 0;
            };
            orvexType(u"one");
            if (std::string(key) == "Tab")
                orvexPressKey(key);
            else
                orvexMouse(window.report[0], 150, 10, "click", 0);
            orvexWait(0);
            orvexPressKey("End");
            orvexType(u"!");
            vxOpAcceptText(window.report[0]);
            EXPECT_EQ(window.row(1), row) << meanwhile << " " << key;
        }
    });
}

TEST(WaitingInput, isHandledAfterPrinting) {
    withoutDisplay([] {
        for (const bool showsProgress : {false, true}) {
            const Window window;
            vxSetFocus(window.report[0]);
            program[VX_EVENT_PRINT_PAGE] = [&](VX_HANDLE report) {
                window.meanwhile([&] {
                    orvexType(u"two three");
                    orvexPressKey("Tab");
                    orvexType(u"four");
                    orvexMouse(report, 10, 50, "click", 0);
                    orvexType(u"five");
                });
                return 0;
            };
            orvexType(u"one");
            vxModify(window.report[0], u"orvex.print.filename='/dev/null'");
            EXPECT_EQ(vxPrintObject(window.report[0], showsProgress, 0), 0);
            orvexWait(0);
            orvexPressKey("Tab");
            EXPECT_EQ(window.row(1), "onetwo three four c1 N");
            EXPECT_EQ(window.row(3), "five b3 c3 N");
        }
    });
}

// Millions of rows are being retrieved, and the window shows the first ones. The user can stop this at once, even if
// the program waits for the rows in an event.
TEST(WaitingInput, canStopALongRetrieveAtOnce) {
    static constexpr int all = 3000000;
    const char16_t* const rows =
        uR"(release 10; orvex(units=1) header(height=24) detail(height=20)
            table(column=(type=long name=n dbname="n")
             retrieve="with recursive r(n) as (select 1 union all select n + 1 from r where n < 3000000) select n from r")
            column(band=detail id=1 x="0" y="0" width="80" height="18" tabsequence=10)
            button(band=header text="Stop" action="3" enabled=yes x="0" y="0" width="60" height="20"))";
    const char16_t* const bar =
        uR"(release 10; orvex(units=1) header(height=24) detail(height=0) table(column=(type=long name=n dbname="n"))
            button(band=header text="Stop" action="0" enabled=yes x="0" y="0" width="60" height="20"))";
    withoutDisplay([&] {
        for (const std::string stops : {"the action", "the program", "closing"})
            for (const std::string asks : {"nobody", "another report", "the same report"}) {
                SCOPED_TRACE(stops + ", " + asks + " asks");
                const Window window;
                const VX_HANDLE transaction =
                    vxTransConnect(u"SQLite", nullptr, nullptr, nullptr, u":memory:", nullptr, nullptr, nullptr);
                const auto open = [&](const char16_t* shown, int left) {
                    return vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, left, 0, 100, 100, window.frame,
                                          left, nullptr, vxCompile(shown, nullptr, nullptr, nullptr));
                };
                vxMoveWindow(window.report[0], 0, 0, 100, 100);
                const VX_HANDLE list = open(rows, 100), tools = open(bar, 200);
                vxSetTrans(list, transaction);
                orvexWait(0);

                program[VX_EVENT_BUTTON_CLICKED] = [&](VX_HANDLE) { return vxDBCancel(list), 0; };
                person = [&] {
                    orvexMouse(list, 20, 60, "wheel", -1);
                    EXPECT_GT(numberOf(list, u"orvex.verticalscrollposition"), 0);
                    if (stops == "the action") orvexMouse(list, 20, 10, "click", 0);
                    if (stops == "the program") orvexMouse(tools, 20, 10, "click", 0);
                    if (stops == "closing") vxSend(window.frame, 16, 0, 0);
                };
                const auto retrieve = [&](VX_HANDLE) {
                    vxPost(window.frame, personComes, 0, 0);
                    vxRetrieve(list, nullptr, 1);
                    EXPECT_FALSE(person);
                    EXPECT_LT(vxOpRowCount(list), all);
                    return 0;
                };
                if (asks == "nobody") {
                    retrieve(0);
                } else {
                    program[VX_EVENT_ITEM_CHANGED] = retrieve;
                    vxOpInsertRow(list, 0, 0);
                    if (asks == "the same report") vxSetFocus(list);
                    typeAndTab(u"12");
                    EXPECT_FALSE(program.contains(VX_EVENT_ITEM_CHANGED));
                }
                if (stops != "closing") {
                    EXPECT_EQ(window.row(1), asks == "another report" ? "12 b1 c1 N" : "a1 b1 c1 N");
                }
                program.clear();
                vxTransDisconnect(transaction);
            }
    });
}

// While the database computes the rows of a list, it can do nothing else. Saving another report must be refused, and
// the list must still get its row.
TEST(WaitingInput, cannotSaveAnotherReportWhileTheDatabaseComputes) {
    const char16_t* const slow =
        uR"(release 10; orvex(units=1) detail(height=20) table(column=(type=long name=n dbname="n")
             retrieve="with recursive r(n) as (select 1 union all select n + 1 from r where n < 3000000) select max(n) from r")
            column(band=detail id=1 x="0" y="0" width="80" height="18" tabsequence=10))";
    const char16_t* const typed =
        uR"(release 10; orvex(units=1) header(height=24) detail(height=20)
            table(column=(type=long update=yes key=yes name=n dbname="n") retrieve="select n from t" update="t" updatewhere=0)
            column(band=detail id=1 x="0" y="0" width="80" height="18" tabsequence=10)
            button(band=header text="Save" action="13" enabled=yes x="0" y="0" width="60" height="20"))";
    withoutDisplay([&] {
        const Window window;
        const VX_HANDLE transaction =
            vxTransConnect(u"SQLite", nullptr, nullptr, nullptr, u":memory:", nullptr, nullptr, nullptr);
        VX_HANDLE reports[2];
        for (const int i : {0, 1}) {
            reports[i] =
                vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 100 * (i + 1), 0, 100, 100, window.frame, i + 5,
                               nullptr, vxCompile(i == 0 ? slow : typed, nullptr, nullptr, nullptr));
            vxSetTrans(reports[i], transaction);
        }
        vxOpInsertRow(reports[1], 0, 0);
        const double number = 7;
        vxSetItemDouble(reports[1], 1, 1, &number);
        orvexWait(0);
        program[VX_EVENT_BUTTON_CLICKING] = program[VX_EVENT_DATABASE_ERROR] = [](VX_HANDLE) { return 1; };
        person = [&] { orvexMouse(reports[1], 20, 10, "click", 0); };
        vxPost(window.frame, personComes, 0, 0);
        EXPECT_EQ(vxRetrieve(reports[0], nullptr, 1), 1);
        EXPECT_FALSE(person);
        EXPECT_EQ(program.size(), 2u) << "heard of the press";
        EXPECT_EQ(vxOpModifiedCount(reports[1]), 1);
        std::string boxes;
        orvexShownBoxes(
            [](void* to, const char16_t*, const char16_t* text) { *static_cast<std::string*>(to) += toUtf8(text); },
            &boxes);
        EXPECT_TRUE(boxes.starts_with("The rows are still being read.")) << boxes;
        program.clear();
        vxTransDisconnect(transaction);
    });
}

}  // namespace
