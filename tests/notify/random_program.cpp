// A program that does random things in events, and in functions that are called by expressions. Nothing may crash.
// While an expression of a report is evaluated, the report must keep its rows and objects.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_notify --gtest_filter=RandomProgram*
#include "engine/api/entry.h"
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/data/data.h"
#include "engine/items/typed_text.h"
#include "engine/model/rich_text.h"
#include "engine/rows/rows.h"
#include "orvex/accessible.h"
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/criteria.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/expressions.h"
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

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace {

// The reports use the same names for their objects and columns, so most statements below can be used with each of them.
// In the definitions, "$n" means the column `n`, or a function of the program that is called with this column. open()
// chooses one of the two at random.
constexpr const char16_t* definitions[] = {
    uR"_(release 10; orvex(units=1) header(height=20) detail(height=40 height.autosize=yes) summary(height=24) footer(height=20)
table(column=(type=long key=yes update=yes name=n dbname="n" validation="$n < 90") column=(type=char(9) update=yes name=t dbname="t" values="One~ta/Two~tb/Three~tc/")
 column=(type=char(9) update=yes name=u dbname="u") retrieve="select n, t, u from things order by n" update="things")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="50" y="0" width="80" height="18" tabsequence=20 ddlb.allowedit=yes)
column(band=detail id=3 name=u x="140" y="0" width="60" height="18" height.autosize=yes tabsequence=30 checkbox.text="Yes" checkbox.on="a" checkbox.off="b")
compute(band=summary name=total expression="sum($n for all)" x="0" y="0" width="80" height="18")
button(band=footer name=go text="&Go" x="0" y="0" width="60" height="18" action="11" enabled=yes)
)_",
    uR"_(release 10; orvex(units=1) header(height=0) detail(height=50 height.autosize=yes) summary(height=40) footer(height=0)
table(column=(type=long name=n dbname="n") column=(type=char(9) name=t dbname="t") column=(type=char(9) name=u dbname="u") retrieve="select n, t, u from things")
group(level=1 header.height=20 trailer.height=20 by=("$t") sort="sum($n for group 1) D")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10 color="0~tif(n = getrow(), 0, 255)")
report(band=detail name=go dataobject="inner" nest_arguments=(("$n")) x="60" y="0" width="100" height="40" height.autosize=yes)
compute(band=trailer.1 name=total expression="sum($n for group 1)" x="0" y="0" width="80" height="18")
)_",
    uR"_(release 10; orvex(units=1 processing=4 crosstab.dynamic=yes) header[1](height=20) header[2](height=20) detail(height=20) summary(height=20) footer(height=0)
table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n") retrieve="select t, u, n from things")
crosstab(band=foreground columns="$u" rows="$t" values="sum($n for crosstab)" sourcenames="t, u, n" crosstabonly=yes)
text(band=header[2] text="@u" x="110" y="0" width="50" height="18" name=go)
column(band=detail id=1 name=t x="0" y="0" width="100" height="18" tabsequence=10)
column(band=detail id=2 name=n x="110" y="0" width="50" height="18")
)_",
    uR"_(release 10; orvex(units=1 processing=4 crosstab.dynamic=yes) header[1](height=20) header[2](height=20) detail(height=20) summary(height=90) footer(height=0)
table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n") retrieve="select t, u, n from things")
crosstab(band=foreground columns="u" rows="t" values="sum($n for crosstab)" sourcenames="t, u, n" crosstabonly=yes)
text(band=header[2] text="@u" x="110" y="0" width="50" height="18" name=u)
column(band=detail id=1 name=t x="0" y="0" width="100" height="18" tabsequence=10)
column(band=detail id=2 name=n x="110" y="0" width="50" height="18" visible="1~tasked(1)")
graph(band=summary name=go x="0" y="0" width="150" height="90" graphtype="7" category="$t" values="$n" range=0)
)_",
    uR"_(release 10; orvex(units=1 processing=7)
detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD t}{\fldrslt x}}, {\field{\*\fldinst MERGEFIELD n}{\fldrslt x}} {\field{\*\fldinst MERGEFIELD go}{\fldrslt x}}}")
table(column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t dbname="t") column=(type=char(9) name=u dbname="u")
 retrieve="select n, t, u from things" update="things")
column(id=1 tabsequence=10 width.autosize=yes)
column(id=2 tabsequence=20 width.autosize=yes protect="0~tasked(0)")
column(id=3)
compute(name=go expression="$n * 2" width.autosize=yes)
)_",
    uR"_(release 10; orvex(units=1) header(height=0) detail(height=60) summary(height=0) footer(height=0)
table(column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t dbname="t") column=(type=blob name=u dbname="u")
 column=(type=blob name=drawing dbname="drawing") retrieve="select n, t from things" update="things" sort="$n D")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="0" y="20" width="40" height="18" tabsequence=20)
tableblob(band=detail id=3 name=more x="50" y="0" width="60" height="50" table="things" keyclause="n = :n" template="" clientname="$t")
inkpic(band=detail id=4 name=go x="120" y="0" width="60" height="50" table="things" keyclause="n = :n" backimage="" inkpic.inkenabled=yes enabled=yes)
)_",
    uR"_(release 10; orvex(units=1 htmlvx=yes) header(height=20) detail(height=20) summary(height=0) footer(height=20)
table(retrieve.asneeded=yes column=(type=long key=yes update=yes name=n dbname="n") column=(type=char(9) update=yes name=t dbname="t" values="One~ta/Two~tb/")
 column=(type=char(9) update=yes name=u dbname="u") retrieve="select n, t, u from things" update="things" filter="$n > 0")
column(band=detail id=1 name=n x="0" y="0" width="40" height="18" tabsequence=10)
column(band=detail id=2 name=t x="50" y="0" width="80" height="18" tabsequence=20 ddlb.limit=0)
column(band=detail id=3 name=u x="140" y="0" width="60" height="18" tabsequence=30 visible="1~tasked(1)")
compute(band=footer name=go expression="sum($n for page)" x="0" y="0" width="80" height="18")
htmlgen(pagesize="2")
)_",
    uR"_(release 10; orvex(units=1 processing=1) header(height=120) detail(height=20) summary(height=0) footer(height=0)
table(column=(type=long name=n dbname="n") column=(type=char(9) name=t dbname="t") column=(type=char(9) name=u dbname="u") retrieve="select n, t, u from things")
graph(band=header name=go x="0" y="0" width="150" height="110" graphtype="7" category="$t" values="sum($n for graph)" series="$u" range=0)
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
    u"n.height.autosize=yes"};

// Returns statements that set the attributes of reports, bands and objects. If an attribute takes an expression, the
// expression calls the program. If it takes a number, there is one statement with the smallest number and one with the
// largest.
std::vector<std::u16string> statementsOfAllAttributes() {
    const auto valueFor = [](const AttrForm& form) -> const char16_t* {
        if (form.root == Root::text || form.root == Root::format) return u"\"a~taskedText('a')\"";
        if (form.root == Root::picture || form.root == Root::pointer) return u"\"a~taskedText('a')\"";
        return form.written == Written::expression ? u"\"asked(n)\"" : u"\"1~tasked(1)\"";
    };
    std::set<std::u16string> all;
    const auto add = [&](std::u16string_view owner, const Schema& schema) {
        forEachEntry(schema, [&](const AttributeEntry& entry) {
            // The test itself sets these paths, so that all files stay in its folder.
            if (entry.name.ends_with("publishpath")) return;
            const std::u16string name = std::u16string(owner) + u"." + std::u16string(fromUtf8(entry.name)) + u"=";
            const AttrForm* const form = attrFormOf(entry.attribute->form);
            if (form) all.insert(name + valueFor(*form));
            const bool isNumber =
                form ? form->root == Root::whole || form->root == Root::number : entry.attribute->form == Form::number;
            for (const char16_t* const number : {u"-2147483648", u"2147483647"})
                if (isNumber) all.insert(name + (form ? u"\"" : u"") + number + (form ? u"\"" : u""));
        });
    };
    for (int kind = 0; kind < static_cast<int>(ObjectKind::count); ++kind)
        for (const char16_t* const name : {u"n", u"t", u"go"}) add(name, schemaOf(ObjectKind(kind)));
    add(u"orvex", schemaOf(orvexTable));
    add(u"orvex.detail", schemaOf(detailTable));
    add(u"orvex.header", schemaOf(bandTable));
    add(u"orvex.table", schemaOf(liveTableTable));
    return {all.begin(), all.end()};
}

// The rows and objects of a report. None of them must be removed while the engine works with the report.
struct Kept {
    InstanceHandle owner = 0;  // the report that owns the rows; when it is destroyed, they are gone, too
    std::weak_ptr<const RowSet> set;
    std::vector<RowId> rows;
    std::vector<const VX_GOB*> objects;
    explicit Kept(VX_HANDLE report) {
        VX_INSTANCE* const instance = instanceBehind(report);
        if (!instance || !instance->rows.set) return;
        owner = ownerOfRows(*instance).handle;
        set = instance->rows.set;
        const auto all = instance->rows.set->rows();
        rows.assign(all.begin(), all.end());
        forEachObjectAndField(*instance, [&](const VX_GOB& object) { objects.push_back(&object); });
        std::ranges::sort(objects);
    }
};

class Program {
public:
    explicit Program(unsigned seed) : random_(seed) {
        orvexStandAlone();
        // The table `nowhere` does not exist, so retrieving fails.
        const std::string table = below(4) == 0 ? "nowhere" : "things";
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
                if (message == VX_COMMAND && current) current->hear();
                return vxDefaultProcedure(window, message, word, value);
            });
        current = this;
        const VX_FUNCTION asked = [](void*, VX_HANDLE report, const VX_CALL_VALUE* arguments, int,
                                     VX_CALL_VALUE* result) {
            const std::u16string text = arguments->kind == VX_CALL_TEXT ? arguments->text : u"";
            VX_CALL_VALUE answer = *arguments;
            if (current) current->hearInTheMiddle(report);
            *result = answer;
            if (answer.kind == VX_CALL_TEXT) result->text = (current ? current->answer_ = text : text).c_str();
        };
        vxRegisterFunction(u"asked", "nn", asked, nullptr);
        vxRegisterFunction(u"askedText", "tt", asked, nullptr);
        vxListenToAccessibles(hearNews, 1);
        for (VX_HANDLE& report : reports_) open(report);
    }
    ~Program() {
        current = nullptr;
        for (const VX_HANDLE report : reports_) vxFree(report);
        vxDestroyWindow(frame_);
        vxTransDisconnect(transaction_);
        vxListenToAccessibles(hearNews, 0);
        vxRegisterFunction(u"asked", "nn", nullptr, nullptr);
        vxRegisterFunction(u"askedText", "tt", nullptr, nullptr);
        orvexShownBoxes([](void*, const char16_t*, const char16_t*) {}, nullptr);
    }

    void step() {
        VX_HANDLE& report = reports_[below(2)];
        const int row = below(6), column = below(4);
        switch (below(41)) {
            case 0:
                return free(report);
            case 1:
            case 2:
            case 3:
                return modify(report);
            case 4:
                return attempt("vxRetrieve", [&] { return vxRetrieve(report, nullptr, below(2)); });
            case 5:
                return attempt("vxOpInsertRow", [&] { return vxOpInsertRow(report, row, 0); });
            case 6:
                return attempt("vxOpDeleteRow", [&] { return vxOpDeleteRow(report, row); });
            case 7:
                return attempt("vxOpReset", [&] { return vxOpReset(report); });
            case 8:
                vxOpSetFilter(report, pick({u"n > 1", u"", u"t = 'a'", u"sum(n for all) > 3", u"asked(n) > 1"}));
                return attempt("vxOpFilter", [&] { return vxOpFilter(report); });
            case 9:
                vxOpSetSort(report, pick({u"n D", u"t A, n A", u"", u"u D", u"asked(n) D, t A"}));
                return attempt("vxOpSort", [&] { return vxOpSort(report); });
            case 10:
                return attempt("vxShareData", [&] { return vxShareData(reports_[below(2)], report); });
            case 11:
                return attempt("vxShareDataOff", [&] { return vxShareDataOff(report); });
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
                return void(
                    orvexMouse(report, below(300), below(200), pick({"click", "double", "down", "move", "up"}), 0));
            case 23:
                return void(orvexMouse(report, below(300), below(200), "wheel", below(5) - 2));
            case 24:
                return orvexWait(below(100));
            case 25:
                return attempt("vxRowsMove", [&] {
                    return vxRowsMove(report, row, row + 1, 0, reports_[below(2)], 1, below(3), below(2));
                });
            case 26:
                return attempt("vxRowsDiscard", [&] { return vxRowsDiscard(report, row, row + below(3), below(3)); });
            case 27:
                return attempt("vxGroupCalc", [&] { return vxGroupCalc(report); });
            case 28:
                return void(vxSetRC(report, below(4)));
            case 29:
                return attempt("vxOpReselectRow", [&] { return vxOpReselectRow(report, row); });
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
            case 35:
                return void(vxFind(report, u"asked(n) > 1", 1, 4));
            case 36:
                return void(vxSetColumnValidation(report, column, u"asked(n) < 90"));
            case 37:
                return void(
                    vxStgFree(report, vxDescribe(report, u"evaluate(\"asked(n) + sum(asked(n) for all)\", 1)")));
            case 38:
                return void(vxSetColumnValue(report, 2, u"Four\td", below(4)));
            default:
                return openDialog(report);
        }
    }

private:
    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }
    template <class Letter>
    const Letter* pick(std::initializer_list<const Letter*> texts) {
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

    // Does something random in some events. This can cause further events, but from the fourth level on,
    // events are ignored.
    void hear() {
        if (depth_ >= 3 || below(4) != 0) return;
        ++depth_;
        ++heard_;
        step();
        --depth_;
    }
    // Does something random while the engine works with a report. No row or object of the report must be removed
    // meanwhile.
    void hearInTheMiddle(VX_HANDLE report) {
        const Kept before(report);
        hear();
        const Kept after(report);
        if (!findInstance(before.owner) || !instanceBehind(report)) return;
        EXPECT_EQ(before.set.lock(), after.set.lock()) << last_;
        EXPECT_EQ(before.rows, after.rows) << last_;
        EXPECT_TRUE(std::ranges::includes(after.objects, before.objects)) << last_;
    }
    static void hearNews(VX_HANDLE window, int, int) {
        if (current) current->hearInTheMiddle(window);
    }

    // Calls a function. If the function is refused because the engine is working with the rows, it must not have
    // changed anything.
    template <class Call>
    void attempt(const std::string& name, Call call) {
        last_ = name;
        const std::string before = whatIsWorkedWith();
        const int heard = heard_;
        if (call() >= 0 || heard != heard_ || before.empty()) return;
        EXPECT_EQ(before, whatIsWorkedWith()) << name;
    }
    std::string whatIsWorkedWith() const {
        std::string all;
        for (const VX_HANDLE report : reports_) {
            VX_INSTANCE* const instance = instanceBehind(report);
            if (!instance || !instance->rows.set || !instance->rows.set->isWalked()) continue;
            const RowSet& rows = *instance->rows.set;
            for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered, RowBuffer::deleted})
                for (const RowId row : rows.rows(buffer)) {
                    all += "\n" + std::to_string(static_cast<int>(buffer)) + " " + std::to_string(row);
                    for (int column = 1; column <= rows.columnCount(); ++column)
                        all += " " + toUtf8(textThatReadsBack(rows.value(row, column), rows.type(column)));
                }
            const char16_t* const syntax = vxDescribe(report, u"orvex.syntax");
            if (syntax) all += toUtf8(syntax);
            vxStgFree(report, syntax);
        }
        return all;
    }

    void open(VX_HANDLE& report) {
        std::u16string definition = definitions[below(std::size(definitions))];
        for (std::size_t place; (place = definition.find(u'$')) != definition.npos;) {
            const std::u16string column(1, definition[place + 1]);
            const std::u16string asked = (column == u"n" ? u"asked(" : u"askedText(") + column + u")";
            definition.replace(place, 2, below(2) ? asked : column);
        }
        char16_t error[256] = {};
        report = vxCompile(definition.c_str(), error, nullptr, nullptr);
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
    void modify(VX_HANDLE report) {
        static const std::vector<std::u16string> ofAllAttributes = statementsOfAllAttributes();
        const std::u16string statement =
            below(2) ? statements[below(std::size(statements))] : ofAllAttributes[below(ofAllAttributes.size())];
        attempt("vxModify " + toUtf8(statement), [&] {
            const char16_t* const fault = vxModify(report, statement.c_str());
            const int answer = fault ? -1 : 0;
            vxStgFree(report, fault);
            return answer;
        });
    }
    // Opens a dialog. Nobody can answer it, so some answers are set in advance.
    void openDialog(VX_HANDLE report) {
        if (const int answer = below(3)) orvexAnswerBox(answer);
        switch (below(6)) {
            case 0:
                return void(vxOpSetSort(report, nullptr));
            case 1:
                return void(vxOpSetFilter(report, nullptr));
            case 2:
                return void(vxStgFree(report, vxQryDialog(report, nullptr, 1, u"Things")));
            case 3: {
                const char16_t* text = u"asked(n)";
                if (vxExprDialog(report, frame_, u"Expression", &text, 1) == 0) vxStgFree(report, text);
                return;
            }
            case 4:
                return void(vxOleActivateItem(report, 1, 3, 0));
            default:
                return void(vxOpSaveAs(report, nullptr, VX_SAVE_CSV, VX_ENCODING_UTF8));
        }
    }
    void print(VX_HANDLE report) {
        vxStgFree(report, vxModify(report, (u"orvex.print.filename=\"" + file(u"printed.pdf") + u"\"").c_str()));
        vxPrintObject(report, 0, 0);
    }

    static Program* current;
    const std::string folder_ = std::filesystem::current_path().string() + "/";
    std::mt19937 random_;
    VX_HANDLE frame_ = 0, transaction_ = 0, reports_[2] = {};
    int depth_ = 0, heard_ = 0;
    std::string last_;  // the last function that the program has called
    std::u16string answer_;
};
Program* Program::current = nullptr;

}  // namespace

TEST(RandomProgram, neitherCrashesNorRemovesRowsThatTheEngineIsUsing) {
    // The test runs in a folder of its own. It types file names without a path into dialogs, so files are saved in the
    // current folder.
    const std::filesystem::path before = std::filesystem::current_path(), place = testing::TempDir() + "random_program";
    std::filesystem::create_directories(place);
    std::filesystem::current_path(place);
    std::remove("things.db");
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open("things.db", &database), SQLITE_OK);
    constexpr const char* things =
        "create table things (n integer primary key, t text, u text, drawing blob); "
        "insert into things values (1, 'a', 'a', null), (2, 'b', 'b', null), (3, 'a', 'b', x'00'), (4, 'c', 'a', null)";
    ASSERT_EQ(sqlite3_exec(database, things, nullptr, nullptr, nullptr), SQLITE_OK);
    sqlite3_close(database);
    const unsigned steps = givenNumber("ORVEX_STEPS", 6000);
    unsigned seed = givenNumber("ORVEX_SEED", 1);
    for (unsigned done = 0; done < steps; ++seed) {
        // Prints the seed during a long run, so that a fault can be reproduced.
        if (std::getenv("ORVEX_STEPS")) std::fprintf(stderr, "seed %u\n", seed);
        Program program(seed);
        for (int i = 0; i < 40; ++i, ++done) program.step();
    }
    std::filesystem::current_path(before);
}
