// Calls functions by their names in random order, with random arguments, on four kinds of reports. The test only checks
// that nothing crashes.
//
// For a long run: ORVEX_STEPS=1000000 ORVEX_SEED=7 test_api --gtest_filter=AnyFunction*
#include "orvex/calls.h"
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/library.h"
#include "orvex/report.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/given_number.h"
#include "tests/person.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <vector>

namespace {

// Prepares a folder with a small SQLite database and one report definition, then lets a Caller
// make random calls on three report slots. Each step picks a slot, opens a new report there if the
// old one no longer answers, and draws argument lists until one is accepted. Events of the reports
// and commands of the frame window come back through a static pointer to the Caller and can start
// further steps inside the running call. The folder must be current and the database filled before
// the Caller is made, because it uses relative names.
#define TABLE                                                                                                  \
    uR"(table(column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t)" \
    uR"( dbname="t" values="One~ta/Two~tb/") column=(type=datetime name=d dbname="d") column=(type=blob)"      \
    uR"( name=b dbname="b") retrieve="select n, t, d from things" update="things"))"
// callAnything also writes the first entry to things.orvex, which the fourth names as its nested
// report, so a change to the first affects both. Names such as n, t, c, g and inner are repeated
// among the texts of any(). Rename them in both places, or random calls will no longer hit these
// objects.
constexpr const char16_t* definitions[] = {
    u"release 10; orvex(units=1) header(height=20) detail(height=20) summary(height=90) footer(height=20)" TABLE
    uR"(group(level=1 header.height=10 trailer.height=10 by=("t")))"
    uR"(column(name=n band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10))"
    uR"(column(name=t band=detail id=2 x="60" y="0" width="50" height="18" tabsequence=20))"
    uR"(column(name=d band=detail id=3 x="120" y="0" width="50" height="18" tabsequence=30))"
    uR"(compute(name=c band=detail expression="n * 2" x="180" y="0" width="50" height="18"))"
    uR"(graph(band=summary name=g x="0" y="0" width="150" height="90" graphtype="7" category="t" values="n"))",
    u"release 10; orvex(units=1 processing=7) detail(text=\"{\\rtf1 {\\field{\\*\\fldinst MERGEFIELD t}{\\fldrslt x}}}\")"
    TABLE uR"(column(id=1 name=n) column(id=2 name=t tabsequence=10) compute(name=c expression="n * 2"))",
    u"release 10; orvex(units=1 processing=4 crosstab.dynamic=yes) header(height=20) detail(height=20)"
    uR"(table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n"))"
    uR"( retrieve="select t, n from things"))"
    uR"_(crosstab(band=foreground columns="n" rows="t" values="sum(n for crosstab)" sourcenames="t, n"))_"
    uR"(column(band=detail id=1 name=t x="0" y="0" width="100" height="18" tabsequence=10))"
    uR"(column(band=detail id=2 name=n x="110" y="0" width="50" height="18"))",
    uR"(release 10; orvex(units=1 processing=5) detail(height=100) table(column=(type=long name=x dbname="x"))"
    uR"( unbound="yes") report(name=inner band=detail dataobject="things" x="0" y="0" width="190" height="90"))",
};

class Caller {
public:
    explicit Caller(unsigned seed) : random_(seed) {
        transaction_ = vxTransConnect(u"SQLite", u"", u"", u"", u"things.db", u"", u"", u"");
        frame_ = vxMakeWindow(u"", 400, 300, [](VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
            if (message == VX_COMMAND) current->hear();
            return vxDefaultProcedure(window, message, word, value);
        });
        // The callbacks capture nothing, so they reach the Caller through this pointer. It is set
        // before the window is shown, since showing a window can already send messages. As there
        // is one pointer, only one Caller can be in use at a time.
        current = this;
        vxShowWindow(frame_, 1);
    }

    void step() {
        // A reference to the slot, not a copy of the handle: open stores the new handle through
        // it. The slots start at 0 and are filled nowhere else.
        VX_HANDLE& report = reports_[below(std::size(reports_))];
        if (vxExprValidate(report, u"1") != 0) open(report);  // an earlier call has closed the report
        const std::string& name = names()[below(names().size())];
        for (int attempt = 0; attempt < 40; ++attempt) {
            std::vector<VX_CALL_VALUE> values(below(8));
            for (VX_CALL_VALUE& value : values) value = any();
            tell(name, values);
            // After any answer but 1, the same function gets a new list of 0 to 7 arguments. If 40
            // lists fail, the step ends without being counted.
            if (vxCallByName(name.c_str(), report, values.data(), int(values.size()), nullptr, nullptr) != 1) continue;
            ++called;
            return;
        }
    }
    int called = 0;

    // Called for events of the reports. Sometimes calls another random function during the event.
    void hear() {
        // Limits the recursion, since a call made here can raise events itself. The outer step
        // runs with depth_ 0, a step from its event with 1, and one inside that with 2, where
        // further events are ignored. Otherwise one event in four starts a step.
        if (depth_ > 1 || below(4)) return;
        ++depth_;
        step();
        --depth_;
    }

private:
    // Prints the call if ORVEX_STEPS is set, so that you can see which call crashed.
    static void tell(const std::string& name, const std::vector<VX_CALL_VALUE>& values) {
        if (!std::getenv("ORVEX_STEPS")) return;
        std::fprintf(stderr, "%s", name.c_str());
        for (const VX_CALL_VALUE& value : values)
            std::fprintf(stderr, " %d:%g:%s", value.kind, value.number, value.text ? toUtf8(value.text).c_str() : "");
        std::fprintf(stderr, "\n");
    }
    // Gives 0 to end - 1, so end must not be 0. The generator yields the same sequence for a seed
    // with every standard library, and the remainder keeps that, which the standard distributions
    // do not promise.
    int below(std::size_t end) { return static_cast<int>(random_() % end); }

    void open(VX_HANDLE& report) {
        report = vxCompile(definitions[below(std::size(definitions))], nullptr, nullptr, nullptr);
        const char16_t* const folders[] = {u"."};
        vxSetLibrary(report, folders, 1);
        vxSetTrans(report, transaction_);
        // Set before the report is started and filled, so that events raised by the calls below
        // reach hear() as well.
        DS_SetNotifyFunc(report, [](VX_HANDLE, unsigned, uintptr_t, VX_HANDLE, void*) { current->hear(); });
        if (below(2))
            vxInstanceInit(report);
        else
            report = vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 300, 200, frame_, 1, nullptr, report);
        vxRetrieve(report, nullptr, 0);
        // For the definition with a nested report, the slot keeps the handle of the inner one, and
        // the random calls then go to that.
        if (const VX_HANDLE inner = vxOpGetChildWindow(report, u"inner")) report = inner;
    }

    VX_CALL_VALUE any() {
        static constexpr const char16_t* texts[] = {
            u"",           u"n",           u"t",          u"c",
            u"g",          u"inner",       u"n > 1",      u"n D",
            u"detail",     u"1",           u"a\tb",       u"things.txt",
            u"2003-01-31", u"n.color=255", u"orvex.data", u"select n, t, d from things"};
        static constexpr double numbers[] = {0, 0, 1, 1, 2, 3, 4, 5, 1001, -1, 100, 2147483647, -2147483648.0, 0.5};
        // Of eight equal chances, one gives an empty value, two a text, one a handle, one a date
        // and three a number. The handle may be 0, already closed, or the very report that is
        // called.
        switch (below(8)) {
            case 0:
                return {};
            case 1:
            case 2:
                return {.kind = VX_CALL_TEXT, .text = texts[below(std::size(texts))]};
            case 3:
                return {.kind = VX_CALL_HANDLE, .handle = reports_[below(std::size(reports_))]};
            case 4:
                return {.kind = VX_CALL_DATETIME, .datetime = {0, 103, 0, 31, 12, 0, 0, 0}};
            default:
                return {.kind = VX_CALL_NUMBER, .number = numbers[below(std::size(numbers))]};
        }
    }

    // Returns the names of the functions to call. Leaves out those for tests, and those that take addresses as numbers
    // or wait for messages.
    static const std::vector<std::string>& names() {
        static const std::vector<std::string> all = [] {
            std::vector<std::string> found;
            // The callback cannot capture the list, so it gets its address as the first argument.
            // It copies each name it keeps into a string of its own.
            orvexCallNames(
                [](void* to, const char* name) {
                    static constexpr std::string_view left[] = {
                        "vxSend", "vxPost", "vxSendMessage",        "vxWinProc", "vxDefaultProcedure", "vxRunMessages",
                        "vxQuit", "WEP",    "vxControlStyleDlgProc"};
                    const std::string_view called = name;
                    if (!called.starts_with("orvex") && std::ranges::find(left, called) == std::end(left))
                        static_cast<std::vector<std::string>*>(to)->emplace_back(name);
                },
                &found);
            return found;
        }();
        return all;
    }

    static Caller* current;
    std::mt19937 random_;
    int depth_ = 0;
    VX_HANDLE transaction_ = 0, frame_ = 0, reports_[3] = {};
};
Caller* Caller::current = nullptr;

void callAnything() {
    const std::string folder = testing::TempDir() + "any_function";
    std::filesystem::create_directories(folder);
    std::filesystem::current_path(folder);
    std::ofstream("things.orvex") << toUtf8(definitions[0]);
    // A database left by an earlier run already has the table, and creating it again would fail.
    std::remove("things.db");
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open("things.db", &database), SQLITE_OK);
    constexpr const char* things =
        "create table things (n integer primary key, t text, d text, b blob);"
        "insert into things values (1, 'a', '2003-01-31 12:00:00', null), (2, 'b', null, null),"
        " (3, 'a', null, x'00'), (4, 'c', null, null)";
    ASSERT_EQ(sqlite3_exec(database, things, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
    const unsigned steps = givenNumber("ORVEX_STEPS", 5000);
    Caller caller(givenNumber("ORVEX_SEED", 1));
    for (unsigned done = 0; done < steps; ++done) caller.step();
    // Without this, a run in which every call was refused for its arguments would pass.
    EXPECT_GT(caller.called, 0);
}

}  // namespace

// The calls leave windows and settings behind, so they are done in a process of their own.
TEST(AnyFunction, doesNotCrashWithRandomArguments) { withoutDisplay(callAnything); }
