// The program changes the report while the user is typing into it. The typed text must be stored or still be in the
// edit, the events must name the current item, and the next key must go to this item.
#include "engine/edit/state.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/compiler/statements.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <string>

namespace {

const std::string definition = R"--(release 10; orvex(units=1)
    header(height=20) detail(height=20) summary(height=5) footer(height=5)
    table(column=(type=char(30) name=a dbname="a") column=(type=char(30) name=b dbname="b")
     column=(type=char(30) name=c dbname="c") column=(type=number name=price dbname="price"))
    data("a1", "b1", "c1", 1, "a2", "b2", "c2", 2, "a3", "b3", "c3", 3)
    column(band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=10)
    column(band=detail id=2 name=b x="70" y="0" width="60" height="18" tabsequence=20 @)
    column(band=detail id=3 x="140" y="0" width="60" height="18" tabsequence=30)
    text(name=text band=header x="0" y="0" width="60" height="18" text="a")
    compute(name=compute band=summary x="0" y="0" width="60" height="4" expression="sum(price for all)")
    button(name=button band=footer x="0" y="0" width="60" height="4" text="b")
    line(name=line band=header x1="70" y1="0" x2="100" y2="18")
    rectangle(name=rectangle band=detail x="300" y="0" width="9" height="9"))--";

class TypedReport {
public:
    explicit TypedReport(const std::string& text) {
        current = this;
        frame_ = vxMakeWindow(u"", 400, 100, hear);
        const VX_HANDLE compiled = vxCompile(fromUtf8(text).c_str(), nullptr, nullptr, nullptr);
        report_ = vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 400, 100, frame_, 1, nullptr, compiled);
        vxSetEventFlags(report_, ~0u, ~0u);
        vxShowWindow(frame_, 1);
        vxSetFocus(report_);
        vxSetCurrentRowCol(report_, 2, 2);
        orvexWait(0);
        changed = 0;
    }
    ~TypedReport() { vxDestroyWindow(frame_); }
    TypedReport(const TypedReport&) = delete;
    TypedReport& operator=(const TypedReport&) = delete;

    VX_HANDLE handle() const { return report_; }
    std::string item(int row, int column) const {
        std::array<char16_t, 100> text = {};
        vxGetItemString(report_, row, column, text.data(), int(text.size()), 0, 0);
        return toUtf8(text.data());
    }
    std::string edit() const {
        std::array<char16_t, 100> text = {};
        vxGetCurrentText(report_, text.data(), int(text.size()));
        return toUtf8(text.data());
    }
    std::string place() const {
        int row = 0, column = 0;
        vxGetCurrentRowCol(report_, &row, &column);
        return std::to_string(row) + " " + std::to_string(column);
    }
    // Returns the row and the column that the events have reported as current.
    std::string heardPlace() const { return std::to_string(row_) + " " + std::to_string(column_); }
    bool modify(const std::string& statement) const {
        const char16_t* error = vxModify(report_, fromUtf8(statement).c_str());
        vxStgFree(report_, error);
        return !error;
    }
    int changed = 0;                  // number of ITEM_CHANGED events
    std::function<void()> whenTyped;  // called for each typed character

private:
    static intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
        if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
        const auto* arguments = vxGetNotifyArgs(static_cast<VX_HANDLE>(value));
        const auto event = word >> 16 & 0xFFFF;
        if (event == VX_EVENT_ITEM_CHANGED) ++current->changed;
        if (event == VX_EVENT_EDIT_CHANGED && current->whenTyped) current->whenTyped();
        if (event == VX_EVENT_ROW_FOCUS_CHANGED) current->row_ = int(arguments[0]);
        if (event == VX_EVENT_ITEM_FOCUS_CHANGED) {
            current->row_ = int(arguments[0]);
            current->column_ = int(arguments[2]);
        }
        return 0;
    }
    inline static TypedReport* current = nullptr;
    VX_HANDLE frame_ = 0, report_ = 0;
    int row_ = 1, column_ = 1;
};

// The program changes all attributes of these tables while the user is typing. In a statement for vxModify(), each
// attribute name follows the text in `path`, as in "b.width".
const struct {
    const AttributeTable& table;
    std::string path;
} changed[] = {
    {orvexTable, "orvex."},         {bandTable, "orvex.summary."}, {bandTable, "orvex.header."},
    {detailTable, "orvex.detail."}, {columnTable, "b."},           {columnTable, "a."},
    {tableColumnTable, "b."},       {textTable, "text."},          {computeTable, "compute."},
    {buttonTable, "button."},       {lineTable, "line."},          {rectangleTable, "rectangle."},
};

// Returns whether this statement ends the typing, or changes the characters that the user types.
bool endsTyping(const std::string& style, const std::string& statement) {
    const auto isAbout = [&](const char* part) { return statement.find(part) != statement.npos; };
    constexpr std::array ends = {"destroy b",        "b.visible",         "b.protect",     "b.tabsequence",
                                 "b.width",          "b.checkbox",        "b.radiobutton", "b.ddvx",
                                 "b.editmask.mask=", ".limit=",           ".case=upper",   ".displayonly=",
                                 "readonly",         "print.preview=yes", "querymode",     "orvex.processing"};
    return std::ranges::any_of(ends, isAbout) || (isAbout("b.ddlb") && (!style.starts_with("ddlb") || isAbout("=no")));
}

// When the program changes the report: between two typed characters, or in the event that follows each of them.
enum class When { between, inEachEvent };

void expectKept(const std::string& style, const std::string& statement, When when) {
    SCOPED_TRACE(style + " " + statement + (when == When::between ? "" : " in each event"));
    const bool ends = endsTyping(style, statement);
    if (ends && when == When::inEachEvent) return;
    std::string text = definition;
    TypedReport report(text.replace(text.find('@'), 1, style));
    if (when == When::inEachEvent) report.whenTyped = [&] { report.modify(statement); };
    orvexType(u"zz");
    report.whenTyped = nullptr;
    if (when == When::between) report.modify(statement);
    orvexWait(0);
    const bool isStored = report.item(2, 2) == "zz", isInEdit = report.place() == "2 2" && report.edit() == "zz";
    EXPECT_TRUE(isStored || isInEdit || ends) << report.item(2, 2) << " / " << report.edit();
    EXPECT_EQ(report.changed, int{isStored});
    EXPECT_EQ(report.heardPlace(), report.place());
    if (!ends) {
        EXPECT_TRUE(isInEdit);
        orvexType(u"y");
        EXPECT_EQ(report.place(), "2 2");
        EXPECT_EQ(report.edit(), "zzy");
    }
    const std::string typed = ends ? "zz" : "zzy";
    vxSetCurrentRowCol(report.handle(), 3, 1);
    EXPECT_TRUE(report.item(2, 2) == typed || report.place() == "2 2") << "later: " << report.item(2, 2);
}

TEST(TypedText, isKeptWhenTheProgramChangesAnAttribute) {
    withoutDisplay([] {
        for (const When when : {When::between, When::inEachEvent})
            for (const char* style : {"", "ddlb.allowedit=yes", "editmask.mask=\"aaaa\""}) {
                for (const auto& [table, path] : changed)
                    for (const AttributeEntry& entry : schemaOf(table).entries())
                        for (const std::string& sample : samplesOf(entry))
                            if (!has(entry.refuse, By::modify))
                                expectKept(style, path + entry.name + "=" + sample, when);
                for (const char* statement : {"destroy a", "destroy b", "destroy text"})
                    expectKept(style, statement, when);
            }
    });
}

// After each character, the program changes the typed text to capitals, stores it in capitals, or sorts the rows.
TEST(TypedText, canBeContinuedAfterTheProgramHasChangedIt) {
    withoutDisplay([] {
        const auto inCapitals = [](const std::string& text) { return toUtf8(upperCase(Text(fromUtf8(text))).view()); };
        struct Case {
            const char *style, *typed, *stored;
            std::function<void(TypedReport&)> program;
        };
        const auto correct = [&](TypedReport& report) {
            vxSetCurrentText(report.handle(), fromUtf8(inCapitals(report.edit())).c_str());
        };
        const auto store = [&](TypedReport& report) {
            vxSetItemString(report.handle(), 2, 2, fromUtf8(inCapitals(report.edit())).c_str());
        };
        const auto sort = [](TypedReport& report) {
            vxOpSetSort(report.handle(), u"b A");
            vxOpSort(report.handle());
            vxOpFilter(report.handle());
        };
        const Case cases[] = {
            {"", "abcde", "ABCDE", correct},
            {"ddlb.allowedit=yes", "abcde", "ABCDE", correct},
            {"editmask.mask=\"###############\"", "123456789012345", "123456789012345", correct},
            {"", "abcde", "ABCDE", store},
            {"", "cde", "cde", sort},
            {"editmask.mask=\"aaaa\"", "cde", "cde", sort},
        };
        for (const Case& each : cases) {
            SCOPED_TRACE(std::string(each.style) + " " + each.typed);
            std::string text = definition;
            TypedReport report(text.replace(text.find('@'), 1, each.style));
            report.whenTyped = [&] { each.program(report); };
            orvexType(fromUtf8(each.typed).c_str());
            orvexPressKey("Tab");
            std::string stored;
            for (int row = 1; row <= 3; ++row)
                if (report.item(row, 1) == "a2") stored = report.item(row, 2);
            EXPECT_EQ(stored, each.stored);
        }
    });
}

TEST(TypedText, isZoomedLikeTheRestOfTheReport) {
    withoutDisplay([] {
        std::string text = definition;
        const TypedReport report(text.replace(text.find('@'), 1, ""));
        const auto height = [&] {
            return editState(*reportIn(static_cast<WindowHandle>(report.handle()))).editor->font->metrics().height;
        };
        const int before = height();
        orvexType(u"12");
        report.modify("orvex.zoom=200");
        orvexWait(0);
        EXPECT_GE(height(), 2 * before - 1);
    });
}

TEST(TypedText, hasTheAlignmentThatIsComputedForItsRow) {
    withoutDisplay([] {
        std::string text = definition;
        const std::string alignment = R"--(alignment="0~tif(getrow() = 2, 1, 0)")--";
        const TypedReport report(text.replace(text.find('@'), 1, alignment));
        const auto isAtTheRight = [&] {
            const auto& editor = *editState(*reportIn(static_cast<WindowHandle>(report.handle()))).editor;
            return (styleOf(editor.window) & editRight) != 0;
        };
        EXPECT_TRUE(isAtTheRight());
        vxSetCurrentRowCol(report.handle(), 3, 2);
        EXPECT_FALSE(isAtTheRight());
    });
}

// The user types half of a value and later the rest. In between, the program changes the report, or the user visits
// another window.
TEST(TypedText, canBeContinuedInNumbersAndDates) {
    const struct {
        const char *type, *style;
        const char16_t *first, *second;
        const char* stored;
    } cases[] = {
        {"long", "editmask.mask=\"####0\"", u"12", u"34", "1234"},
        {"long", R"(editmask.mask="####0" editmask.spin=yes)", u"12", u"34", "1234"},
        {"decimal(2)", "editmask.mask=\"#,##0.00\"", u"12", u"34.5", "1234.5"},
        {"date", R"(editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes)", u"2024", u"0815", "8/15/24"},
        {"char(9)", "editmask.mask=\"##-##\"", u"12", u"34", "1234"},
        {"char(9)", "ddlb.allowedit=yes", u"12", u"34", "1234"},
        {"number", "", u"12", u"34", "1234"},
    };
    withoutDisplay([&] {
        for (const auto& each : cases)
            for (const char* between : {"", "a.background.color=65535", "a.alignment=\"1\"", "a.font.height=\"-12\"",
                                        "orvex.header.height=30", "orvex.zoom=120", "a.righttoleft=1"}) {
                SCOPED_TRACE(std::string(each.type) + " " + each.style + " " + between);
                const TypedReport report(
                    "release 10; orvex(units=1) header(height=20) detail(height=20) table(column=(type=" +
                    std::string(each.type) + R"( name=a dbname="a")) data(null, null))" +
                    " column(band=detail id=1 name=a x=\"0\" y=\"0\" width=\"90\" height=\"18\"" + " tabsequence=10 " +
                    each.style + ")");
                vxSetCurrentRowCol(report.handle(), 2, 1);
                orvexType(each.first);
                if (*between) {
                    EXPECT_TRUE(report.modify(between));
                } else {
                    const VX_HANDLE other = vxMakeWindow(u"", 100, 100, vxDefaultProcedure);
                    vxShowWindow(other, 1);
                    vxSetFocus(other);
                    orvexWait(0);
                    vxDestroyWindow(other);
                    vxSetFocus(report.handle());
                }
                orvexWait(0);
                orvexType(each.second);
                orvexPressKey("Tab");
                EXPECT_EQ(report.item(2, 1), each.stored);
                EXPECT_EQ(report.item(1, 1), "");
            }
    });
}

// The program changes the mask while the user is typing a date. The digits that were typed move to their positions in
// the new mask, and so does the caret.
TEST(TypedText, canBeContinuedInAnotherMask) {
    const struct {
        const char* mask;
        const char16_t* first;
        const char* other;
        const char *between, *stored;
        const char16_t* second;
    } cases[] = {
        {"yyyy-mm-dd", u"202408", "dd.mm.yyyy", "__.08.2024", "8/15/24", u"15"},
        {"dd.mm.yy", u"1508", "yyyy-mm-dd", "____-08-15", "8/15/24", u"2024"},
        {"yy-mm-dd", u"2408", "dd.mm.yyyy", "__.08.2024", "8/15/24", u"15"},
        {"yyyy-mm-dd", u"19991", "mm/dd/yy", "1_/__/99", "12/31/99", u"231"},
        {"yyyy-mm-dd", u"20240815", "dd.mm.yyyy", "15.08.2024", "8/15/24", u""},
    };
    withoutDisplay([&] {
        for (const auto& [mask, first, other, between, stored, second] : cases) {
            SCOPED_TRACE(std::string(mask) + " " + other);
            const TypedReport report(R"(release 10; orvex(units=1) header(height=20) detail(height=20)
                table(column=(type=date name=a dbname="a")) data(null, null)
                column(band=detail id=1 name=a x="0" y="0" width="90" height="18" tabsequence=10 editmask.mask=")" +
                                     std::string(mask) + "\")");
            orvexType(first);
            report.modify("a.editmask.mask=\"" + std::string(other) + '"');
            EXPECT_EQ(toUtf8(windowText(editControl(*reportIn(static_cast<WindowHandle>(report.handle()))))), between);
            orvexType(second);
            orvexPressKey("Tab");
            EXPECT_EQ(report.item(1, 1), stored);
        }
    });
}

// The user holds the arrow button of a field down while the program goes to the next row. The value in that row must
// not change.
TEST(TypedText, isNotChangedByTheArrowButtonOfAnotherRow) {
    withoutDisplay([] {
        TypedReport report(R"(release 10; orvex(units=1) header(height=0) detail(height=20)
            table(column=(type=long name=a dbname="a")) data(1, 1)
            column(band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=10 editmask.mask="##0"
             editmask.spin=yes))");
        vxSetCurrentRowCol(report.handle(), 1, 1);
        orvexWait(0);
        report.whenTyped = [&] { vxSetCurrentRowCol(report.handle(), 2, 1); };
        orvexMouse(report.handle(), 55, 4, "down", 0);
        orvexWait(1000);
        orvexMouse(report.handle(), 55, 4, "up", 0);
        EXPECT_EQ(report.item(1, 1), "2");
        EXPECT_EQ(report.item(2, 1), "1");
    });
}

// The program discards the row of a note that the user is writing. The note cannot be saved as a file either, so a
// message shows its text.
TEST(KeptText, isShownInAMessageIfItCannotBeSaved) {
    withoutDisplay([] {
        const TypedReport report(R"--(release 10; orvex(units=1) detail(height=50)
            table(column=(type=long name=id dbname="id") column=(type=blob name=a dbname="a")) data(1, 2, 3)
            tableblob(band=detail id=2 x="0" y="0" width="100" height="50" table="t" keyclause="1 = 1" template=""
             oleclass="text/plain" clientname="'Note'"))--");
        ASSERT_EQ(vxOleActivateItem(report.handle(), 2, 2, 0), 0);
        orvexType(u"to be paid");
        setenv("TMPDIR", "/dev/null", 1);
        vxOpReset(report.handle());
        orvexWait(20);
        std::string told;
        orvexShownBoxes(
            [](void* all, const char16_t*, const char16_t* text) { *static_cast<std::string*>(all) += toUtf8(text); },
            &told);
        EXPECT_EQ(told,
                  "'Note' can no longer be saved in the report, nor as a file. Copy your text from here: to be paid");
    });
}

// The user types into the same item in two windows. The text that was typed last counts.
TEST(KeptText, isTheOneThatWasTypedLastInTwoWindows) {
    withoutDisplay([] {
        const VX_HANDLE frame = vxMakeWindow(u"", 300, 200, vxDefaultProcedure);
        VX_HANDLE windows[2];
        for (int i = 0; i < 2; ++i) {
            const VX_HANDLE report = vxCompile(
                uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                    table(column=(type=char(9) name=a dbname="a") column=(type=char(9) name=b dbname="b")) data("old", "other")
                    column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
                    column(band=detail id=2 x="100" y="0" width="90" height="18" tabsequence=20))",
                nullptr, nullptr, nullptr);
            windows[i] = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 100 * i, 300, 100, frame, 1, nullptr, report);
        }
        ASSERT_EQ(vxShareData(windows[0], windows[1]), 0);
        vxShowWindow(frame, 1);
        const auto stored = [&] {
            std::array<char16_t, 10> text = {};
            vxGetItemString(windows[0], 1, 1, text.data(), int(text.size()), 0, 0);
            return toUtf8(text.data());
        };
        const auto typeInto = [&](VX_HANDLE window, const char16_t* text) {
            orvexMouse(window, 40, 8, "click", 0);
            orvexPressKey("Ctrl+A");
            orvexType(text);
        };
        typeInto(windows[0], u"First");
        typeInto(windows[1], u"Second");
        EXPECT_EQ(stored(), "First") << "taken when the keys went elsewhere";
        EXPECT_EQ(vxOpAcceptText(windows[0]), 1);
        EXPECT_EQ(stored(), "First");
        vxOpSetSort(windows[0], u"b A");
        vxOpSort(windows[0]);  // accepts what was typed in all windows
        EXPECT_EQ(stored(), "Second");
        vxDestroyWindow(frame);
    });
}

// The two reports of the following tests
VX_HANDLE lists[2];

// Opens two reports with the same definition, one below the other. Returns the window around them.
VX_HANDLE openLists(VX_WINDOW_PROCEDURE procedure, const char16_t* definition) {
    const VX_HANDLE frame = vxMakeWindow(u"", 300, 200, procedure);
    for (int i = 0; i < 2; ++i)
        lists[i] = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 100 * i, 300, 100, frame, 1, nullptr,
                                  vxCompile(definition, nullptr, nullptr, nullptr));
    return frame;
}
// When the user goes to another row in one report, makes the same row current in the other report. The rows of a report
// that loses the focus become one pixel less high.
intptr_t keepInStep(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const auto list = static_cast<VX_HANDLE>(value), other = lists[list == lists[0]];
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    if (event == VX_EVENT_FOCUS_LOST) vxStgFree(list, vxModify(list, u"orvex.detail.height=19"));
    if (event == VX_EVENT_ROW_FOCUS_CHANGED && vxOpGetRow(other) != vxOpGetRow(list))
        vxOpScrollToRow(other, vxOpGetRow(list));
    return 0;
}

// Two lists show the same rows, and the program makes the same row current in both. The user clicks row 3 in one list,
// then in the other one, and types a text there. This text must be stored in row 3.
TEST(KeptText, isStoredInTheClickedRow) {
    withoutDisplay([] {
        const VX_HANDLE frame = openLists(keepInStep,
                                          uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                                          table(column=(type=char(9) name=a dbname="a")) data("a", "b", "c", "d")
                                          column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10))");
        ASSERT_EQ(vxShareData(lists[0], lists[1]), 0);
        vxShowWindow(frame, 1);
        for (const VX_HANDLE list : lists) orvexMouse(list, 40, 45, "click", 0);
        orvexPressKey("Ctrl+A");
        orvexType(u"new");
        EXPECT_EQ(vxOpAcceptText(lists[1]), 1);
        std::string all;
        for (int row = 1; row <= 4; ++row) {
            std::array<char16_t, 10> text = {};
            vxGetItemString(lists[0], row, 1, text.data(), int(text.size()), 0, 0);
            all += toUtf8(text.data()) + " ";
        }
        EXPECT_EQ(all, "a b new d ");
        vxDestroyWindow(frame);
    });
}

// The following test shows the same rows in a list and in a form below it. The program keeps both in the same row, and
// changes the rows whenever it is notified of a text from the form.
const char16_t* workOnRows = nullptr;
void workWithText() {
    const std::u16string_view work = workOnRows;
    if (work == u"delete") vxOpDeleteRow(lists[0], 1);
    if (work == u"insert") vxOpInsertRow(lists[0], 1, 0);
    if (work == u"sort") vxOpSetSort(lists[0], u"a D"), vxOpSort(lists[0]);
    if (work == u"filter") vxOpSetFilter(lists[0], u"a <> 'a'"), vxOpFilter(lists[0]);
}
intptr_t workWhileInStep(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const bool isText = message == VX_COMMAND && (word >> 16 & 0xFFFF) == VX_EVENT_ITEM_CHANGED;
    if (isText && static_cast<VX_HANDLE>(value) == lists[1]) workWithText();
    return keepInStep(window, message, word, value);
}

// The user types "form" into the form, clicks another row in the list, and types "list" there. Meanwhile, the program
// changes the rows. Each text must stay in the row into which it was typed.
TEST(KeptText, staysInItsRowWhenTheProgramChangesTheRows) {
    const struct {
        const char16_t* work;
        const char* rows;
    } cases[] = {
        {u"delete", "b form d list f "},
        {u"insert", " a b form d list f "},
        {u"sort", "form f list d b a "},
        {u"filter", "b form d list f "},
    };
    for (const auto& [work, rows] : cases) {
        SCOPED_TRACE(toUtf8(work));
        workOnRows = work;
        withoutDisplay([&] {
            const VX_HANDLE frame = vxMakeWindow(u"", 300, 300, workWhileInStep);
            for (int i = 0; i < 2; ++i)
                lists[i] =
                    vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 200 * i, 300, i ? 20 : 200, frame, 1, nullptr,
                                   vxCompile(uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                                          table(column=(type=char(9) name=a dbname="a")) data("a", "b", "c", "d", "e", "f")
                                          column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10))",
                                             nullptr, nullptr, nullptr));
            ASSERT_EQ(vxShareData(lists[0], lists[1]), 0);
            vxShowWindow(frame, 1);
            orvexMouse(lists[0], 40, 50, "click", 0);
            orvexMouse(lists[1], 40, 10, "click", 0);
            orvexPressKey("Ctrl+A");
            orvexType(u"form");
            orvexMouse(lists[0], 40, 90, "click", 0);
            orvexPressKey("Ctrl+A");
            orvexType(u"list");
            EXPECT_EQ(vxOpAcceptText(lists[0]), 1);
            std::string all;
            for (int row = 1; row <= vxOpRowCount(lists[0]); ++row) {
                std::array<char16_t, 10> text = {};
                vxGetItemString(lists[0], row, 1, text.data(), int(text.size()), 0, 0);
                all += toUtf8(text.data()) + " ";
            }
            EXPECT_EQ(all, rows);
            vxDestroyWindow(frame);
        });
    }
}

// A list of orders, and below it the lines of the current order. The program retrieves the lines at once, or only after
// a while.
bool readsAtOnce = true;
void readLines() {
    const double order = vxOpGetRow(lists[0]);
    const VX_ARG_VALUE argument = {2, -1, &order};
    const VX_ARG_VALUES arguments = {1, &argument};
    vxRetrieve(lists[1], &arguments, 0);
}
intptr_t hearOrders(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const bool isOrder = message == VX_COMMAND && static_cast<VX_HANDLE>(value) == lists[0];
    if (!isOrder || (word >> 16 & 0xFFFF) != VX_EVENT_ROW_FOCUS_CHANGED)
        return vxDefaultProcedure(window, message, word, value);
    if (readsAtOnce) readLines();
    return 0;
}

// The user types "this" into a line of the first order, goes to the second order, and types "that" into one of its
// lines. This line must contain only "that".
TEST(KeptText, isNotContinuedInAnotherOrder) {
    withoutDisplay([] {
        const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", u":memory:", u"", u"", u"");
        const VX_HANDLE frame = vxMakeWindow(u"", 300, 200, hearOrders);
        const char16_t* const definitions[] = {
            uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                table(column=(type=char(9) name=a dbname="a")) data("Mon", "Tue")
                column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10))",
            uR"x(release 10; orvex(units=1) header(height=0) detail(height=20)
                table(column=(type=long name=id dbname="id") column=(type=char(9) name=a dbname="a")
                 retrieve="select :o * 10 as id, 'old' as a union all select :o * 10 + 1, 'old'" arguments=(("o", number)))
                column(band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes))x"};
        for (int i = 0; i < 2; ++i) {
            const VX_HANDLE report = vxCompile(definitions[i], nullptr, nullptr, nullptr);
            vxSetTrans(report, database);
            lists[i] = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 100 * i, 300, 100, frame, 1, nullptr, report);
        }
        vxShowWindow(frame, 1);
        for (const auto& [byMouse, atOnce] : {std::pair(true, true), {false, true}, {true, false}, {false, false}}) {
            readsAtOnce = true;
            vxOpScrollToRow(lists[0], 1);
            orvexWait(0);
            orvexMouse(lists[1], 40, 10, "click", 0);
            orvexType(u"this");
            readsAtOnce = atOnce;
            if (!byMouse) vxSetFocus(lists[0]);
            byMouse ? orvexMouse(lists[0], 40, 30, "click", 0) : orvexPressKey("Down");
            orvexWait(0);
            if (!atOnce) readLines();
            vxSetFocus(lists[1]);
            orvexType(u"that");
            std::array<char16_t, 10> text = {};
            EXPECT_EQ(vxOpAcceptText(lists[1]), 1);
            vxGetItemString(lists[1], 1, 2, text.data(), int(text.size()), 0, 0);
            EXPECT_EQ(toUtf8(text.data()), "that") << (byMouse ? "by mouse" : "by keys") << (atOnce ? "" : ", later");
        }
        vxDestroyWindow(frame);
        vxTransDisconnect(database);
    });
}

// If this is set, the program moves the focus there when the user clicks into the upper report.
VX_HANDLE givenTo = 0;
intptr_t giveKeys(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const bool isClick = message == VX_COMMAND && (word >> 16 & 0xFFFF) == VX_EVENT_CLICKED;
    if (isClick && static_cast<VX_HANDLE>(value) == lists[0] && givenTo) vxSetFocus(givenTo);
    return vxDefaultProcedure(window, message, word, value);
}

// The user types into the lower report, and then clicks a name in the upper one. The name cannot be edited, so what is
// typed next is discarded, unless the program moves the focus back to the lower report.
TEST(TypedText, isDiscardedAfterAClickOnANameInAnotherReport) {
    withoutDisplay([] {
        const VX_HANDLE frame = openLists(giveKeys,
                                          uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                                          table(column=(type=char(9) name=a dbname="a") column=(type=char(9) name=b dbname="b"))
                                          data("Mon", "old", "Tue", "old")
                                          column(band=detail id=1 x="0" y="0" width="90" height="18")
                                          column(band=detail id=2 x="120" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes))");
        vxShowWindow(frame, 1);
        const auto item = [](VX_HANDLE list) {
            std::array<char16_t, 10> text = {};
            EXPECT_EQ(vxOpAcceptText(list), 1);
            vxGetItemString(list, 1, 2, text.data(), int(text.size()), 0, 0);
            return toUtf8(text.data());
        };
        for (const int row : {1, 2}) {
            givenTo = 0;
            orvexMouse(lists[1], 130, 10, "click", 0);
            orvexMouse(lists[0], 40, 20 * row - 10, "click", 0);
            orvexType(u"7");
            EXPECT_EQ(item(lists[0]) + " " + item(lists[1]), "old old") << row;
            EXPECT_EQ(vxOpGetRow(lists[0]), row);
        }
        orvexMouse(lists[1], 130, 10, "click", 0);
        orvexType(u"1");
        orvexMouse(lists[0], 40, 70, "click", 0);  // beside all objects, so typing goes on
        orvexType(u"2");
        EXPECT_EQ(item(lists[1]), "12");
        givenTo = lists[1];
        orvexMouse(lists[0], 40, 10, "click", 0);
        orvexType(u"7");
        EXPECT_EQ(item(lists[0]) + " " + item(lists[1]), "old 127");
        vxDestroyWindow(frame);
    });
}

// Tab leads from each report to the other one. Alt with the accelerator of a field leads to the report that has this
// field.
intptr_t leadToOther(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const auto report = static_cast<VX_HANDLE>(value), other = lists[report == lists[0]];
    const auto event = word >> 16 & 0xFFFF;
    if (event == VX_EVENT_TAB_OUT) vxSetFocus(other);
    if (event == VX_EVENT_SYSTEM_CHARACTER && vxSendMessage(other, 1349, vxSendMessage(report, 1347, 0, 0), 0))
        vxSetRC(report, 1);
    return 0;
}

// The user types into a report, clicks into a second report in the same window, and comes back. What is typed next
// replaces the old text. But it continues the old text if the user has visited another window instead, or if the
// program has moved the focus away only for a moment.
TEST(TypedText, replacesTheOldOneAfterAVisitToAnotherReport) {
    withoutDisplay([] {
        const VX_HANDLE frame = vxMakeWindow(u"", 300, 200, leadToOther);
        const VX_HANDLE elsewhere = vxMakeWindow(u"", 100, 100, vxDefaultProcedure);
        for (const char16_t letter : {u'p', u'q'}) {
            std::u16string text =
                uR"(release 10; orvex(units=1) header(height=0) detail(height=70)
                table(column=(type=char(9) name=a dbname="a") column=(type=char(90) name=b dbname="b")) data("old", "long")
                column(band=detail id=2 x="120" y="0" width="90" height="60" tabsequence=10 edit.autoselect=yes)
                column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=20 edit.autoselect=yes accelerator="@")
                button(band=detail text="&#" x="220" y="0" width="20" height="18"))";
            text[text.find(u'@')] = letter;
            text[text.find(u'#')] = static_cast<char16_t>(letter + 2);
            const int number = letter == u'q';
            lists[number] = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 100 * number, 300, 100, frame, 1, nullptr,
                                           vxCompile(text.c_str(), nullptr, nullptr, nullptr));
        }
        vxShowWindow(elsewhere, 1);
        vxShowWindow(frame, 1);
        const auto click = [](int report, int x) { orvexMouse(lists[report], x, 8, "click", 0); };
        const struct {
            const char* what;
            std::function<void()> go;
            const char* text;
        } cases[] = {
            {"by a click", [&] { click(0, 40), click(1, 85); }, "7"},
            {"with what is typed there stored before", [&] { vxOpAcceptText(lists[1]), click(0, 40), click(1, 85); },
             "7"},
            {"by Tab", [&] { click(0, 40), orvexPressKey("Tab"); }, "7"},
            {"by a letter", [&] { click(0, 40), orvexPressKey("Alt+Q"); }, "7"},
            {"by a letter there and a click", [&] { orvexPressKey("Alt+P"), click(1, 85); }, "7"},
            {"to a second click", [&] { click(0, 40), click(1, 85), orvexWait(600), click(1, 85); }, "olda7"},
            {"from another window", [&] { vxSetFocus(elsewhere), vxSetFocus(frame), click(1, 85); }, "olda7"},
            {"led by the program", [&] { vxSetFocus(lists[0]), vxSetFocus(lists[1]); }, "olda7"},
        };
        for (const auto& [what, go, text] : cases) {
            SCOPED_TRACE(what);
            vxSetItemString(lists[1], 1, 1, u"old");
            click(1, 85);
            orvexPressKey("End");
            orvexType(u"a");
            go();
            orvexWait(0);
            orvexType(u"7");
            std::array<char16_t, 10> now = {};
            EXPECT_EQ(vxOpAcceptText(lists[1]), 1);
            vxGetItemString(lists[1], 1, 1, now.data(), int(now.size()), 0, 0);
            EXPECT_EQ(toUtf8(now.data()), text);
        }
        const auto longText = [](int report) {
            std::array<char16_t, 20> now = {};
            EXPECT_EQ(vxOpAcceptText(lists[report]), 1);
            vxGetItemString(lists[report], 1, 2, now.data(), int(now.size()), 0, 0);
            return toUtf8(now.data());
        };
        click(1, 200);
        orvexPressKey("End");
        click(0, 40);
        click(1, 200);
        orvexType(u" text");
        EXPECT_EQ(longText(1), "long text");
        // Alt+P moves the focus to a field of the first report. Alt+S belongs to a button of the second report, so it
        // does not move the focus back.
        orvexPressKey("Alt+P");
        click(0, 200);
        orvexPressKey("End");
        orvexPressKey("Alt+S");
        orvexType(u"er");
        EXPECT_EQ(longText(0) + " " + longText(1), "longer long text");
        vxDestroyWindow(frame);
        vxDestroyWindow(elsewhere);
    });
}

// The user types an invalid text, works in another report, and comes back with a click on another field or row. A
// message refuses the text, and its field is current again. What the user types next was meant for the clicked field,
// so it must not replace the refused text, which can still be corrected.
TEST(TypedText, canBeCorrectedAfterItWasRefused) {
    withoutDisplay([] {
        const VX_HANDLE frame = openLists(leadToOther,
                                          uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                    table(column=(type=long name=n dbname="n") column=(type=char(9) name=a dbname="a")) data(1, "Ann", 2, "Ben")
                    column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes accelerator="r")
                    column(band=detail id=2 x="100" y="0" width="90" height="18" tabsequence=20 edit.autoselect=yes accelerator="q")
                    text(band=detail text="Name" x="200" y="0" width="50" height="18"))");
        vxShowWindow(frame, 1);
        vxStgFree(lists[0], vxModify(lists[0], u"#1.accelerator=\"o\" #2.accelerator=\"p\""));
        const auto click = [](int x, int y) { orvexMouse(lists[1], x, y, "click", 0); };
        const struct {
            const char* what;
            std::function<void()> go;
            const char* text;
        } cases[] = {
            {"to a field", [&] { click(140, 8); }, "x7"},
            {"to a field by its letter", [] { orvexPressKey("Alt+Q"); }, "x7"},
            {"to the name of another row", [&] { click(220, 28); }, "x7"},
            {"to the text itself", [&] { click(40, 8); }, "7"},
            {"to the text itself by its letter", [] { orvexPressKey("Alt+R"); }, "7"},
        };
        for (const auto& [what, go, text] : cases) {
            SCOPED_TRACE(what);
            click(40, 8);
            orvexPressKey("Esc");
            orvexType(u"x");
            orvexMouse(lists[0], 140, 8, "click", 0);
            orvexAnswerBox(VX_ANSWER_OK);
            go();
            orvexType(u"7");
            std::array<char16_t, 10> now = {};
            vxGetCurrentText(lists[1], now.data(), int(now.size()) - 1);
            EXPECT_EQ(toUtf8(now.data()), text);
            vxGetCurrentText(lists[0], now.data(), int(now.size()) - 1);
            EXPECT_EQ(toUtf8(now.data()), "Ann");
        }
        vxDestroyWindow(frame);
    });
}

// The user types "Zoe" in place of "Ann", visits another report, and comes back. "Zoe" is not stored yet, so the row
// still has "Ann". If the program sets the item to "Ann" now, nothing changes, and the field still shows "Zoe". When
// the program deletes the row, further keys are discarded.
TEST(TypedText, isStillUnfinishedAfterAVisitToAnotherReport) {
    withoutDisplay([] {
        const VX_HANDLE frame = openLists(vxDefaultProcedure,
                                          uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                    table(column=(type=char(9) name=a dbname="a")) data("Ann", "Ben")
                    column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes))");
        vxShowWindow(frame, 1);
        orvexMouse(lists[1], 40, 8, "click", 0);
        orvexType(u"Zoe");
        for (const VX_HANDLE list : lists) orvexMouse(list, 40, 8, "click", 0);
        const auto text = [] {
            std::array<char16_t, 10> now = {};
            vxGetCurrentText(lists[1], now.data(), int(now.size()) - 1);
            return toUtf8(now.data());
        };
        vxSetItemString(lists[1], 1, 1, u"Ann");
        EXPECT_EQ(text(), "Zoe");
        vxOpDeleteRow(lists[1], 1);
        orvexType(u"y");
        EXPECT_EQ(text(), "Ben");
        vxDestroyWindow(frame);
    });
}

// The user types 12 to choose an entry of a list, visits another window, and types 34. This chooses the entry 1234. If
// the user has visited another report in the same window instead, 34 chooses the entry 34.
TEST(TypedText, canBeContinuedAfterAVisitToAnotherWindow) {
    withoutDisplay([] {
        const VX_HANDLE frame = openLists(vxDefaultProcedure,
                                          uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                                          table(column=(type=char(9) name=a dbname="a" values="1200/34/1234/")) data("")
                                          column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 ddlb.allowedit=no))");
        vxShowWindow(frame, 1);
        const VX_HANDLE other = vxMakeWindow(u"", 300, 200, vxDefaultProcedure);
        vxShowWindow(other, 1);
        for (const VX_HANDLE visited : {other, lists[1]}) {
            vxSetFocus(lists[0]);
            orvexWait(0);
            orvexType(u"12");
            vxSetFocus(visited);
            orvexWait(0);
            vxSetFocus(lists[0]);
            orvexWait(0);
            orvexType(u"34");
            std::array<char16_t, 10> text = {};
            vxGetItemString(lists[0], 1, 1, text.data(), int(text.size()), 0, 0);
            EXPECT_EQ(toUtf8(text.data()), visited == other ? "1234" : "34");
        }
        vxDestroyWindow(other);
        vxDestroyWindow(frame);
    });
}

// The program filters lists[1] after each character that the user types into lists[0]. The test also calls
// filterLower() itself.
int hidden = 0;
void filterLower() { hidden = vxOpFilter(lists[1]); }
intptr_t filterAsTyped(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    if (static_cast<VX_HANDLE>(value) == lists[0] && (word >> 16 & 0xFFFF) == VX_EVENT_EDIT_CHANGED) filterLower();
    return 0;
}

// If a typed text cannot be stored, a filter fails as long as the user can see the text and correct it.
TEST(TypedText, preventsAFilterWhileItIsInvalidAndVisible) {
    withoutDisplay([] {
        constexpr int refused = -1;
        // With isNowhere, nothing was typed, but a new row lacks a required value.
        enum Place { isSeen, isBehindTab, isInHiddenWindow, isNowhere };
        const struct {
            Place place;
            int hidden, toldWhoTypes;
        } cases[] = {{isSeen, refused, 1}, {isBehindTab, 1, 0}, {isInHiddenWindow, 1, 0}, {isNowhere, 2, 0}};
        const auto* const definition =
            uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
            table(column=(type=number name=n dbname="n")) data(3, 2, 1)
            column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 edit.required=yes))";
        for (const auto& [place, rowsHidden, toldWhoTypes] : cases)
            for (const bool hasTwoWindows : {false, true})
                for (const bool isByItself : {false, true}) {
                    SCOPED_TRACE(std::to_string(place) + (hasTwoWindows ? ", two windows" : "") +
                                 (isByItself ? ", by itself" : ""));
                    const VX_HANDLE frame = openLists(filterAsTyped, definition),
                                    other = vxMakeWindow(u"", 300, 200, filterAsTyped);
                    vxMoveWindow(other, 400, 0, 300, 200);
                    // The user types the invalid text into a third report, which shows the same rows as lists[1].
                    const VX_HANDLE around = hasTwoWindows || place == isInHiddenWindow ? other : frame,
                                    shows = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 100, around, 1,
                                                           nullptr, vxCompile(definition, nullptr, nullptr, nullptr));
                    vxMoveWindow(lists[0], 0, 100, 150, 100);
                    vxMoveWindow(lists[1], 150, 100, 150, 100);
                    vxShareData(lists[1], shows);
                    for (const VX_HANDLE window : {frame, other}) vxShowWindow(window, 1);
                    vxOpSetFilter(lists[1], u"n > 1");
                    orvexMouse(shows, 40, 8, "click", 0);
                    if (place == isNowhere)
                        vxSetCurrentRowCol(shows, vxOpInsertRow(shows, 0, 0), 1);
                    else
                        orvexType(u"x");
                    orvexMouse(lists[0], 40, 8, "click", 0);
                    if (place == isBehindTab) vxShowWindow(shows, 0);
                    if (place == isInHiddenWindow) vxShowWindow(other, 0);

                    isByItself ? filterLower() : orvexType(u"7");
                    EXPECT_EQ(hidden, rowsHidden);
                    EXPECT_EQ(countBoxes(), isByItself ? 0 : toldWhoTypes);
                    for (const VX_HANDLE window : {frame, other}) vxDestroyWindow(window);
                }
    });
}

// The user corrects a text in one report and goes on in another one. If the program filters the first report now, the
// current row of this report stays the same.
TEST(TypedText, staysInItsRowWhenRowsAreFiltered) {
    withoutDisplay([] {
        const VX_HANDLE frame = openLists(vxDefaultProcedure,
                                          uR"(release 10; orvex(units=1) header(height=0) detail(height=20)
                    table(column=(type=char(9) name=a dbname="a")) data("Ann", "Ben")
                    column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes))");
        vxShowWindow(frame, 1);
        orvexMouse(lists[0], 40, 28, "click", 0);
        orvexType(u"Bea");
        orvexMouse(lists[1], 40, 8, "click", 0);
        vxOpSetFilter(lists[0], u"a <> 'Zoe'");
        EXPECT_EQ(vxOpFilter(lists[0]), 0);
        EXPECT_EQ(vxOpGetRow(lists[0]), 2);
        vxDestroyWindow(frame);
    });
}

}  // namespace
