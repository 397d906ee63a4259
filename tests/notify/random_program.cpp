// A program that does anything at all in any event. It only asks whether everything survives.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_notify --gtest_filter=RandomProgram*
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/functions.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/places.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/web.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <string>

namespace {

// Objects and columns have the same names everywhere, so every statement means something in each of them.
constexpr const char16_t* definitions[] = {
    uR"_(release 10; orvex(units=1) header(height=20) detail(height=40 height.autosize=yes) summary(height=24) footer(height=20)
table(column=(type=long key=yes update=yes name=n dbname="n" validation="n < 90") column=(type=char(9) update=yes name=t dbname="t" values="One~ta/Two~tb/Three~tc/")
 column=(type=char(9) update=yes name=u dbname="u") retrieve="select n, t, u from things order by n" update="things")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="50" y="0" width="80" height="18" tabsequence=20 ddlb.allowedit=yes)
column(band=detail id=3 name=u x="140" y="0" width="60" height="18" height.autosize=yes tabsequence=30 checkbox.text="Yes" checkbox.on="a" checkbox.off="b")
compute(band=summary name=total expression="sum(n for all)" x="0" y="0" width="80" height="18")
button(band=footer name=go text="&Go" x="0" y="0" width="60" height="18" action="11" enabled=yes)
)_",
    uR"_(release 10; orvex(units=1) header(height=0) detail(height=50 height.autosize=yes) summary(height=40) footer(height=0)
table(column=(type=long name=n dbname="n") column=(type=char(9) name=t dbname="t") column=(type=char(9) name=u dbname="u") retrieve="select n, t, u from things")
group(level=1 header.height=20 trailer.height=20 by=("t") sort="sum(n for group 1) D")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10 color="0~tif(n = getrow(), 0, 255)")
report(band=detail name=go dataobject="inner" nest_arguments=(("n")) x="60" y="0" width="100" height="40" height.autosize=yes)
compute(band=trailer.1 name=total expression="sum(n for group 1)" x="0" y="0" width="80" height="18")
)_",
    uR"_(release 10; orvex(units=1 processing=4 crosstab.dynamic=yes) header[1](height=20) header[2](height=20) detail(height=20) summary(height=20) footer(height=0)
table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n") retrieve="select t, u, n from things")
crosstab(band=foreground columns="u" rows="t" values="sum(n for crosstab)" sourcenames="t, u, n" crosstabonly=yes)
text(band=header[2] text="@u" x="110" y="0" width="50" height="18" name=go)
column(band=detail id=1 name=t x="0" y="0" width="100" height="18" tabsequence=10)
column(band=detail id=2 name=n x="110" y="0" width="50" height="18")
)_",
    uR"_(release 10; orvex(units=1 processing=4 crosstab.dynamic=yes) header[1](height=20) header[2](height=20) detail(height=20) summary(height=90) footer(height=0)
table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n") retrieve="select t, u, n from things")
crosstab(band=foreground columns="u" rows="t" values="sum(asked(n) for crosstab)" sourcenames="t, u, n" crosstabonly=yes)
text(band=header[2] text="@u" x="110" y="0" width="50" height="18" name=u)
column(band=detail id=1 name=t x="0" y="0" width="100" height="18" tabsequence=10)
column(band=detail id=2 name=n x="110" y="0" width="50" height="18" visible="1~tasked(1)")
graph(band=summary name=go x="0" y="0" width="150" height="90" graphtype="7" category="t" values="asked(n)" range=0)
)_",
    uR"_(release 10; orvex(units=1 processing=7)
detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD t}{\fldrslt x}}, {\field{\*\fldinst MERGEFIELD n}{\fldrslt x}} {\field{\*\fldinst MERGEFIELD go}{\fldrslt x}}}")
table(column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t dbname="t") column=(type=char(9) name=u dbname="u")
 retrieve="select n, t, u from things" update="things")
column(id=1 tabsequence=10 width.autosize=yes)
column(id=2 tabsequence=20 width.autosize=yes protect="0~tasked(0)")
column(id=3)
compute(name=go expression="asked(n) * 2" width.autosize=yes)
)_",
    uR"_(release 10; orvex(units=1) header(height=0) detail(height=60) summary(height=0) footer(height=0)
table(column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t dbname="t") column=(type=blob name=u dbname="u")
 column=(type=blob name=drawing dbname="drawing") retrieve="select n, t from things" update="things" sort="asked(n) D")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="0" y="20" width="40" height="18" tabsequence=20)
tableblob(band=detail id=3 name=more x="50" y="0" width="60" height="50" table="things" keyclause="n = :n" template="" clientname="")
inkpic(band=detail id=4 name=go x="120" y="0" width="60" height="50" table="things" keyclause="n = :n" backimage="" inkpic.inkenabled=yes enabled=yes)
)_",
    uR"_(release 10; orvex(units=1 htmlvx=yes) header(height=20) detail(height=20) summary(height=0) footer(height=20)
table(column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t dbname="t" values="One~ta/Two~tb/")
 column=(type=char(9) update=yes name=u dbname="u") retrieve="select n, t, u from things" update="things" filter="asked(n) > 0")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="50" y="0" width="80" height="18" tabsequence=20 ddlb.limit=0)
column(band=detail id=3 name=u x="140" y="0" width="60" height="18" tabsequence=30 visible="1~tasked(1)")
compute(band=footer name=go expression="sum(n for page)" x="0" y="0" width="80" height="18")
htmlgen(pagesize="2")
)_",
    uR"_(release 10; orvex(units=1 processing=1) header(height=120) detail(height=20) summary(height=0) footer(height=0)
table(column=(type=long name=n dbname="n") column=(type=char(9) name=t dbname="t") column=(type=char(9) name=u dbname="u") retrieve="select n, t, u from things")
graph(band=header name=go x="0" y="0" width="150" height="110" graphtype="7" category="t" values="sum(n for graph)" series="u" range=0)
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="50" y="0" width="80" height="18" tabsequence=20)
)_"};

constexpr const char16_t* statements[] = {
    u"n.color=255",
    u"n.visible=\"0\"",
    u"n.visible=\"1\"",
    u"t.protect=\"1\"",
    u"n.tabsequence=0",
    u"t.tabsequence=40",
    u"n.x=\"30\"",
    u"destroy t",
    u"destroy go",
    u"destroy column n",
    uR"(create text(band=detail name=more text="x" x="0" y="0" width="9" height="9"))",
    u"orvex.zoom=50",
    u"orvex.detail.height=70",
    u"orvex.print.preview=yes",
    u"orvex.print.preview=no",
    u"orvex.querymode=yes",
    u"orvex.querymode=no",
    u"orvex.table.select=\"select n, t, u from things where n > 2\"",
    u"t.edit.limit=3",
    u"orvex.table.select=\"select n, t, u from nowhere\"",
    u"go.x=\"5\"",
    u"orvex.crosstab.columns=\"t\"",
    u"orvex.crosstab.rows=\"u\"",
    u"orvex.detail.text=\"Dear\"",
    u"n.visible=\"1~tasked(1)\"",
    u"n.height.autosize=yes"};

class Program {
public:
    explicit Program(unsigned seed) : random_(seed) {
        orvexStandAlone();
        const std::string table = below(4) == 0 ? "nowhere" : "things";  // a failure is an event, too
        std::ofstream(folder_ + "inner.orvex")
            << "release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0) "
               R"(table(column=(type=long name=n dbname="n") retrieve="select n from )" +
                   table +
                   " where n <= :up\" "
                   R"(arguments=(("up", number))) column(band=detail id=1 name=n x="0" y="0" width="50" )"
                   R"(height="18"))";
        const std::u16string path(fromUtf8(folder_ + "things.db").view());
        transaction_ = vxTransConnect(u"SQLite", u"", u"", u"", path.c_str(), u"", u"", u"");
        frame_ =
            vxMakeWindow(u"Frame", 300, 200, [](VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
                if (message == VX_COMMAND) current->hear();
                return vxDefaultProcedure(window, message, word, value);
            });
        current = this;
        vxRegisterFunction(
            u"asked", "nn",
            [](void*, VX_HANDLE, const VX_CALL_VALUE* arguments, int, VX_CALL_VALUE* result) {
                const VX_CALL_VALUE answer = *arguments;
                if (current) current->hear();
                *result = answer;
            },
            nullptr);
        for (VX_HANDLE& report : reports_) open(report);
    }
    ~Program() {
        current = nullptr;
        for (const VX_HANDLE report : reports_) vxFree(report);
        vxDestroyWindow(frame_);
        vxTransDisconnect(transaction_);
        vxRegisterFunction(u"asked", "nn", nullptr, nullptr);
        orvexShownBoxes([](void*, const char16_t*, const char16_t*) {}, nullptr);
    }

    void step() {
        VX_HANDLE& report = reports_[below(2)];
        const int row = below(6), column = below(4);
        switch (below(36)) {
            case 0:
                return free(report);
            case 1:
            case 2:
            case 3:
                return modify(report);
            case 4:
                return void(vxRetrieve(report, nullptr, below(2)));
            case 5:
                return void(vxOpInsertRow(report, row, 0));
            case 6:
                return void(vxOpDeleteRow(report, row));
            case 7:
                return void(vxOpReset(report));
            case 8:
                vxOpSetFilter(report, pick({u"n > 1", u"", u"t = 'a'", u"sum(n for all) > 3", u"asked(n) > 1"}));
                return void(vxOpFilter(report));
            case 9:
                vxOpSetSort(report, pick({u"n D", u"t A, n A", u"", u"u D", u"asked(n) D, t A"}));
                return void(vxOpSort(report));
            case 10:
                return void(vxShareData(reports_[below(2)], report));
            case 11:
                return void(vxShareDataOff(report));
            case 12:
                return void(vxSetItemString(report, row, column, pick({u"a", u"7", u"", u"nothing of the kind"})));
            case 13:
                return void(vxSetCurrentRowCol(report, row, column));
            case 14:
                return void(vxOpAcceptText(report));
            case 15:
                return void(vxSetCurrentText(report, pick({u"b", u"12", u"Two"})));
            case 16:
                return void(vxOpUpdate(report, below(2), below(2)));
            case 17:
                return void(below(2) ? vxTransCommit(transaction_) : vxTransRollback(transaction_));
            case 18:
                return void(vxOpScrollNextPage(report));
            case 19:
                return void(vxOpScrollToRow(report, row));
            case 20:
                return void(orvexPressKey(pickKey()));
            case 21:
                return orvexType(pick({u"1", u"dd", u"x", u" "}));
            case 22:
                return void(orvexMouse(report, below(300), below(200), below(3) ? "click" : "double", 0));
            case 23:
                return void(orvexMouse(report, below(300), below(200), "wheel", below(5) - 2));
            case 24:
                return orvexWait(below(100));
            case 25:
                return void(vxRowsMove(report, row, row + 1, 0, reports_[below(2)], 1, below(3), below(2)));
            case 26:
                return void(vxRowsDiscard(report, row, row + below(3), below(3)));
            case 27:
                return void(vxGroupCalc(report));
            case 28:
                return void(vxSetRC(report, below(4)));
            case 29:
                return void(vxOpReselectRow(report, row));
            case 30:
                return void(vxSetDetailHeight(report, row, row + 2, below(80)));
            case 31:
                return print(report);
            case 32:
                return void(vxStgFree(
                    report, vxDescribe(report, pick({u"orvex.data.html", u"orvex.data.xhtml", u"orvex.data.xslfo",
                                                     u"orvex.detail.text", u"orvex.syntax", u"orvex.objects"}))));
            case 33:
                return void(vxSetHTMLAction(report, pick({u"PageNext", u"PageLast", u"PageFirst", u"AppendRow"}), u""));
            case 34:
                return void(vxOpSaveAs(report, file(u"saved").c_str(), pickFormat(), VX_ENCODING_UTF8));
            default:
                return void(vxSetColumnValue(report, 2, u"Four\td", below(4)));
        }
    }

private:
    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }
    const char16_t* pick(std::initializer_list<const char16_t*> texts) {
        return texts.begin()[below(static_cast<int>(texts.size()))];
    }
    const char* pickKey() {
        constexpr const char* keys[] = {"Tab", "Shift+Tab", "Enter", "F4", "Down", "Up", "PageDown", "Esc", "Space"};
        return keys[below(std::size(keys))];
    }
    int pickFormat() {
        constexpr int formats[] = {VX_SAVE_CSV, VX_SAVE_HTML_PAGE, VX_SAVE_XML, VX_SAVE_REPORT, VX_SAVE_EXCEL8};
        return formats[below(std::size(formats))];
    }
    std::u16string file(const char16_t* name) const { return std::u16string(fromUtf8(folder_).view()) + name; }

    // Events come within events; a few levels are enough.
    void hear() {
        if (depth_ >= 3 || below(4) != 0) return;
        ++depth_;
        step();
        --depth_;
    }

    void open(VX_HANDLE& report) {
        const char16_t* const definition = definitions[below(std::size(definitions))];
        char16_t error[256] = {};
        report = vxCompile(definition, error, nullptr, nullptr);
        EXPECT_NE(report, 0u) << toUtf8(error);
        const std::u16string folder(fromUtf8(folder_).view());
        const char16_t* const folders[] = {folder.c_str()};
        vxSetLibrary(report, folders, 1);
        const std::u16string publishes = u".publishpath=\"" + folder + u"\" ";
        vxStgFree(report, vxModify(report, (u"orvex.cssgen" + publishes + u"orvex.jsgen" + publishes).c_str()));
        vxSetTrans(report, transaction_);
        DS_SetNotifyFunc(report, [](VX_HANDLE, unsigned, uintptr_t, VX_HANDLE, void*) { current->hear(); });
        if (below(4) == 0) return void(vxInstanceInit(report));
        const VX_HANDLE opened = report;
        const VX_HANDLE window =
            vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 300, below(2) ? 200 : 60, frame_, 1, nullptr, opened);
        if (report == opened && window) report = window;
        vxShowWindow(frame_, 1);
        vxSetFocus(report);
    }
    void free(VX_HANDLE& report) {
        if (below(3) != 0) return;
        vxFree(report);
        if (depth_ == 0) open(report);
    }
    void modify(VX_HANDLE report) { vxStgFree(report, vxModify(report, statements[below(std::size(statements))])); }
    void print(VX_HANDLE report) {
        vxStgFree(report, vxModify(report, (u"orvex.print.filename=\"" + file(u"printed.pdf") + u"\"").c_str()));
        vxPrintObject(report, 0, 0);
    }

    static Program* current;
    const std::string folder_ = testing::TempDir();
    std::mt19937 random_;
    VX_HANDLE frame_ = 0, transaction_ = 0, reports_[2] = {};
    int depth_ = 0;
};
Program* Program::current = nullptr;

}  // namespace

TEST(RandomProgram, doesNoHarm) {
    sqlite3* database = nullptr;
    std::remove((testing::TempDir() + "things.db").c_str());
    ASSERT_EQ(sqlite3_open((testing::TempDir() + "things.db").c_str(), &database), SQLITE_OK);
    constexpr const char* things =
        "create table things (n integer primary key, t text, u text, drawing blob); "
        "insert into things values (1, 'a', 'a', null), (2, 'b', 'b', null), (3, 'a', 'b', x'00'), (4, 'c', 'a', null)";
    ASSERT_EQ(sqlite3_exec(database, things, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
    const unsigned steps = givenNumber("ORVEX_STEPS", 6000);
    unsigned seed = givenNumber("ORVEX_SEED", 1);
    for (unsigned done = 0; done < steps; ++seed) {
        // Whoever looks for a fault sees here which one it was.
        if (std::getenv("ORVEX_STEPS")) std::fprintf(stderr, "seed %u\n", seed);
        Program program(seed);
        for (int i = 0; i < 40; ++i, ++done) program.step();
    }
}
