// The user goes from window to window. Most tests use real keys and clicks, with a window manager and without one.
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/command.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace {

constexpr const char16_t* definition =
    uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
    table(column=(type=char(13) name=a dbname="a") column=(type=char(20) name=b dbname="b"))
    data("", "", "", "", "", "", "", "", "", "", "", "", "", "")
    column(band=detail id=1 x="0" y="0" width="120" height="18" tabsequence=10)
    column(band=detail id=2 x="130" y="0" width="120" height="18" tabsequence=20))";

struct Shown {
    VX_HANDLE frame = 0, report = 0;

    std::string row(int number) const {
        std::string all;
        for (int column = 1; column <= 2; ++column) {
            char16_t text[21] = u"";
            vxGetItemString(report, number, column, text, 21, 0, 0);
            all += toUtf8(text) + "|";
        }
        return all;
    }
} form, other;
std::vector<std::string> heard;

Shown open(const char16_t* title, int top, VX_WINDOW_PROCEDURE procedure) {
    Shown shown{.frame = vxMakeWindow(title, 400, 150, procedure)};
    shown.report = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 400, 150, shown.frame, 1, nullptr,
                                  vxCompile(definition, nullptr, nullptr, nullptr));
    vxMoveWindow(shown.frame, 50, top, 400, 150);
    vxShowWindow(shown.frame, 1);
    vxSetFocus(shown.report);
    return shown;
}

bool isKey(int event, intptr_t report, int key) {
    return event == VX_EVENT_KEY_DOWN && vxGetNotifyArgs(static_cast<VX_HANDLE>(report))[0] == key;
}
constexpr int f11 = 122, f12 = 123;

intptr_t hearOther(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
    if (isKey(event, value, f11)) return vxSend(window, VX_CLOSE, 0, 0);
    if (message == VX_CLOSE) {
        vxOpAcceptText(other.report);
        heard.push_back(other.row(1));
    }
    if (message == VX_DESTROYED) vxQuit(0);
    return vxDefaultProcedure(window, message, word, value);
}

intptr_t hearForm(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
    if (isKey(event, value, f12)) vxQuit(0);
    if (event != VX_EVENT_ITEM_CHANGED) return vxDefaultProcedure(window, message, word, value);
    const std::string text = toUtf8(reinterpret_cast<const char16_t*>(vxGetNotifyArgs(form.report)[2]));
    if (text == "ask") heard.push_back(std::to_string(vxAskPerson(window, u"Question", u"Really?", VX_BOX_YES_NO)));
    if (text == "sort") heard.push_back(std::to_string(vxOpSetSort(form.report, nullptr)));
    if (text == "open") {
        other = open(u"Other", 400, hearOther);
        vxRunMessages();
    }
    return 0;
}

template <class Test>
void withAndWithoutManager(Test test) {
    for (const char* const manager : {"", "openbox"}) {
        SCOPED_TRACE(manager);
        onDisplay("700x700", [&](RealDisplay&) {
            std::optional<StartedProgram> running;
            if (*manager) running.emplace(std::vector<std::string>{manager});
            // A window that opens before the window manager is ready may never be shown.
            if (*manager)
                std::system(
                    "for i in $(seq 100); do xdotool get_num_desktops && break; sleep 0.1; done >/dev/null 2>&1; "
                    "sleep 0.5");
            test();
        });
    }
}

std::string await(const std::string& title) {
    return "timeout 20 xdotool search --sync --onlyvisible --name '" + title + "' >/dev/null; sleep 0.3;";
}
std::string click(const std::string& title, const std::string& place) {
    return "xdotool search --name " + title + " mousemove --window %1 " + place + " click 1;";
}

}  // namespace

// When an item has changed, the program opens a message box, a dialog or another window, and waits until the user has
// closed it.
TEST(OpenedWindows, canBeUsedWhileTheProgramHandlesAnEvent) {
    withAndWithoutManager([] {
        form = open(u"Form", 100, hearForm);
        playByHand("Form", "xdotool type ask; xdotool key Tab;" + await("Question") +
                               "xdotool key alt+n sleep 0.5 type sort; xdotool key Tab;" + await("Sort") +
                               "xdotool key Escape sleep 0.5 type open; xdotool key Tab;" + await("Other") +
                               "xdotool type in; xdotool key Tab; xdotool type it; xdotool key F11 sleep 0.5 type on;"
                               "xdotool key Tab;");
        EXPECT_EQ(heard, (std::vector<std::string>{"7", "-1", "in|it|"}));
        EXPECT_EQ(form.row(1) + form.row(2), "ask|sort|open|on|");
    });
}

// The first click into another window already chooses a field, and all that is typed afterwards arrives there, even
// from a barcode scanner, which types faster than a user.
TEST(OpenedWindows, goToTheClickedFieldAtTheFirstClick) {
    withAndWithoutManager([] {
        other = open(u"Other", 400, vxDefaultProcedure);
        form = open(u"Form", 100, hearForm);
        std::string scans;
        for (const char last : {'1', '2', '3', '4', '5'})
            scans += std::string("xdotool key --delay 1 4 0 0 6 3 8 1 3 3 3 9 3 ") + last + " Return;";
        playByHand("Form", click("Other", "140 10") + "xdotool type one;" + click("Form", "140 10") +
                               "xdotool type two;" + click("Other", "10 30") + "xdotool type three;" +
                               click("Form", "10 30") + scans);
        vxOpAcceptText(other.report);
        EXPECT_EQ(other.row(1) + other.row(2), "|one|three||");
        EXPECT_EQ(form.row(1), "|two|");
        for (int i = 1; i <= 5; ++i) EXPECT_EQ(form.row(i + 1), "400638133393" + std::to_string(i) + "||");
    });
}

// A double click in a list closes its window before the mouse button is released. The next click must reach the form.
TEST(OpenedWindows, canCloseWhileAMouseButtonIsDown) {
    withAndWithoutManager([] {
        form = open(u"Form", 100, hearForm);
        other = open(u"Other", 400, [](VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) -> intptr_t {
            const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
            if (event != VX_EVENT_DOUBLE_CLICKED) return vxDefaultProcedure(window, message, word, value);
            vxDestroyWindow(window);
            return vxSetFocus(form.report);
        });
        playByHand("Other",
                   "xdotool search --name Other mousemove --window %1 140 10 click 1 mousedown 1 sleep 0.5 "
                   "mouseup 1 sleep 0.3;" +
                       click("Form", "140 10") + "xdotool type two;");
        vxOpAcceptText(form.report);
        EXPECT_EQ(form.row(1), "|two|");
    });
}

// The user goes on in another application while the program is busy. Then the program closes a window. The other
// application must keep the keyboard focus.
TEST(OpenedWindows, takeNoKeysFromOtherApplicationsWhenTheyClose) {
    onDisplay("700x700", [](RealDisplay&) {
        form = open(u"Form", 100, hearForm);
        other = open(u"Other", 400, [](VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
            const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
            if (!isKey(event, value, f11)) return vxDefaultProcedure(window, message, word, value);
            usleep(700'000);
            return intptr_t{vxDestroyWindow(window)};
        });
        playByHand("Other", click("Other", "60 10") +
                                "eval $(xdotool key F11 mousemove 690 690 getmouselocation --shell);"
                                "xdotool windowfocus $WINDOW sleep 1.2 type letter;"
                                "xdotool search --name Form windowfocus sleep 0.4 type on;");
        vxOpAcceptText(form.report);
        EXPECT_EQ(form.row(1), "on||");
    });
}

// The user types the first half of a text into the first field, and visits another window. A click between the first
// two fields, close to the second one, brings the user back to the first field, where the second half is typed.
TEST(OpenedWindows, resumeAWordAfterAClickBesideItsField) {
    withAndWithoutManager([] {
        other = open(u"Other", 400, vxDefaultProcedure);
        form = open(u"Form", 100, hearForm);
        playByHand("Form", click("Form", "60 10") + "xdotool type Goat;" + click("Other", "60 10") +
                               "xdotool type note sleep 0.3;" + click("Form", "127 10") + "xdotool type ' hill';");
        vxOpAcceptText(form.report);
        EXPECT_EQ(form.row(1), "Goat hill||");
    });
}

// A window contains two reports. The user types into the first one, visits another window, and comes back with a click
// into the second report. The window gets this click before it gets the keyboard focus. If the click is far from all
// fields, the user is back in the first report. If it is close to a field of the second report, this field becomes
// current.
TEST(OpenedWindows, resumeTheReportInWhichTheUserWas) {
    withoutDisplay([] {
        form = open(u"Form", 100, vxDefaultProcedure);
        other = open(u"Other", 400, vxDefaultProcedure);
        const Shown beside = {
            form.frame, vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 80, 400, 70, form.frame, 2, nullptr,
                                       vxCompile(definition, nullptr, nullptr, nullptr))};
        orvexMouse(form.report, 60, 10, "click", 0);
        orvexType(u"Goat");
        vxSetFocus(other.report);
        orvexMouse(beside.report, 350, 10, "click", 0);
        orvexType(u" hill");
        vxSetFocus(other.report);
        orvexMouse(beside.report, 127, 10, "click", 0);
        orvexType(u"Bonn");
        vxOpAcceptText(form.report);
        vxOpAcceptText(beside.report);
        EXPECT_EQ(form.row(1), "Goat hill||");
        EXPECT_EQ(beside.row(1), "|Bonn|");
    });
}

// The user wants to delete a row. While the program asks for confirmation, it retrieves the rows again, and there is a
// new row above now. The row that the user meant must be deleted.
TEST(OpenedWindows, deleteTheRowForWhichTheyAskConfirmation) {
    onDisplay("700x700", [](RealDisplay&) {
        static const std::string file = testing::TempDir() + "orvex_asked" + std::to_string(getpid()) + ".db";
        static const auto run = [](const std::string& sql) { return outputOf("sqlite3 " + file + " \"" + sql + "\""); };
        run("create table t (id integer primary key, name); insert into t values (2, 'Bob'), (3, 'Cid'), (4, 'Dan')");
        static constexpr unsigned timer = 1500;
        const VX_HANDLE frame =
            vxMakeWindow(u"List", 400, 150, [](VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
                const int event = message == VX_COMMAND ? static_cast<int>(word >> 16 & 0xFFFF) : 0;
                if (isKey(event, value, f12)) vxQuit(0);
                if (message == timer) {
                    run("insert into t values (1, 'Ann')");
                    vxRetrieve(form.report, nullptr, 0);
                }
                if (event != VX_EVENT_BUTTON_CLICKING) return vxDefaultProcedure(window, message, word, value);
                vxPost(window, timer, 0, 0);
                constexpr int yes = 6;
                return intptr_t{vxAskPerson(window, u"Question", u"Really delete?", VX_BOX_YES_NO) != yes};
            });
        const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"");
        const VX_HANDLE list = vxCompile(
            uR"(release 10; orvex(units=1) detail(height=20)
            table(column=(type=long key=yes name=id dbname="t.id") column=(type=char(9) update=yes name=name dbname="t.name")
             retrieve="select id, name from t order by id" update="t" updatewhere=0)
            column(band=detail id=2 x="0" y="0" width="120" height="18" tabsequence=10)
            button(band=detail text="Delete" action="10" enabled=yes x="130" y="0" width="60" height="18"))",
            nullptr, nullptr, nullptr);
        vxSetTrans(list, database);
        form = {frame,
                vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 400, 150, frame, 1, nullptr, list)};
        vxRetrieve(form.report, nullptr, 0);
        vxShowWindow(frame, 1);
        vxSetFocus(form.report);
        playByHand("List", click("List", "150 30") + await("Question") + "xdotool key alt+y sleep 0.5;");
        EXPECT_EQ(vxOpUpdate(form.report, 0, 0), 0);
        vxTransCommit(database);
        EXPECT_EQ(run("select name from t"), "Ann\nBob\nDan\n");
        std::filesystem::remove(file);
    });
}
