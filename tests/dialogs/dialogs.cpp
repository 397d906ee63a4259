// What people are asked, and what a report makes of the answers.
#include "platform/windows/dialogs.h"
#include "orvex/control.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <iomanip>
#include <sstream>
#include <string>
#include <vector>

namespace {

using testing::_, testing::ElementsAre;

constexpr const char* staff = R"(release 10;
    orvex(units=1) header(height=20) detail(height=20) summary(height=0) footer(height=0)
    table(column=(type=char(20) name=name dbname="staff.name") column=(type=number name=salary dbname="staff.salary")
     column=(type=number dbname="staff.age"))
    data("Ann", 100, 30, "Bob", 300, 40, "Cid", 200, 50)
    text(band=header text="Staff" x="0" y="0" width="100" height="18")
    column(band=detail id=1 x="0" y="0" width="100" height="18" tabsequence=10)
    column(band=detail id=2 x="110" y="0" width="100" height="18" tabsequence=20)
    compute(band=detail name=double expression="salary * 2" x="220" y="0" width="100" height="18"))";

class Dialogs : public testing::Test {
protected:
    Dialogs() {
        orvexStandAlone();
        char16_t error[256];
        program = vxMakeWindow(u"Program", 700, 500, nullptr);
        report = vxCompile(fromUtf8(staff).c_str(), error, nullptr, nullptr);
        EXPECT_NE(report, 0u) << toUtf8(error);
        constexpr unsigned child = 0x40000000, visible = 0x10000000;
        vxCreateWindow(u"", u"", child | visible, 0, 0, 700, 500, program, 1, nullptr, report);
        vxShowWindow(program, 1);
    }
    ~Dialogs() override {
        vxDestroyWindow(program);
        forgetBoxAnswers();
        takeShownBoxes();
    }
    std::string describe(const char* request) { return toUtf8(vxDescribe(report, fromUtf8(request).c_str())); }

    VX_HANDLE program = 0, report = 0;
};

// What a person does in the dialog that comes next: keys by their names, and texts in quotes.
void type(const std::string& steps) {
    std::istringstream words(steps);
    for (std::string word; words >> std::ws && !words.eof();) {
        if (words.peek() == '\'') {
            words >> std::quoted(word, '\'');
            orvexType(fromUtf8(word).c_str());
        } else {
            words >> word;
            ASSERT_EQ(orvexPressKey(word.c_str()), 1) << word;
        }
        orvexWait(0);
    }
}
// Each message that comes up takes an answer too.
void closeMessage() { prepareBoxAnswer(answerOk); }
void answerWith(const std::string& steps, int button = answerOk) {
    prepareBoxAnswer(button, [=](WindowHandle) { type(steps); });
}
std::vector<std::string> messages() {
    std::vector<std::string> texts;
    for (const ShownBox& box : takeShownBoxes()) texts.push_back(toUtf8(box.text));
    return texts;
}

WindowHandle itemOf(WindowHandle dialog, int id) {
    for (const WindowHandle control : childrenOf(dialog))
        if (idOf(control) == id) return control;
    return 0;
}

TEST_F(Dialogs, filter) {
    constexpr int expression = 103, verify = 104;
    EXPECT_EQ(vxOpSetFilter(report, nullptr), -1) << "nobody answered";
    takeShownBoxes();

    // Functions and columns by the keyboard: the argument is typed over. A mistake keeps what was typed.
    Text kept;
    answerWith("Alt+F Space Alt+C s Space End '+ 1'");
    closeMessage();
    prepareBoxAnswer(verify, [&](WindowHandle dialog) {
        kept = windowText(itemOf(dialog, expression));
        type("Backspace Backspace Backspace '> 100'");
    });
    closeMessage();
    prepareBoxAnswer(answerOk);
    EXPECT_EQ(vxOpSetFilter(report, nullptr), 0);
    EXPECT_EQ(kept, u"abs( salary )+ 1");
    EXPECT_EQ(describe("orvex.table.filter"), "abs( salary )> 100");
    EXPECT_THAT(messages(), ElementsAre(_, "Expecting TRUE/FALSE expression.", "Filter is OK."));
    EXPECT_EQ(vxOpFilter(report), 1);

    answerWith("Ctrl+A 'sum(salary) > 1'");
    closeMessage();
    answerWith("Ctrl+A ' '");  // no filter
    EXPECT_EQ(vxOpSetFilter(report, nullptr), 0);
    EXPECT_THAT(messages(), ElementsAre(_, "Expression cannot contain an aggregate function."));
    EXPECT_EQ(describe("orvex.table.filter"), "?");
}

constexpr int rowHeight = 16;

void drag(WindowHandle from, int row, WindowHandle to, int before) {
    orvexWait(1000);  // no double click
    orvexMouse(from, 20, (row - 1) * rowHeight + 8, "down", 0);
    orvexMouse(to, 20, (before - 1) * rowHeight + 1, "move", 0);
    orvexMouse(to, 20, (before - 1) * rowHeight + 1, "up", 0);
}

TEST_F(Dialogs, sort) {
    constexpr int keys = 111, source = 112;
    EXPECT_EQ(vxOpSetSort(report, u"#3 d"), 1);
    const auto sortAfter = [&](const std::function<void(WindowHandle keyList, WindowHandle sourceList)>& work) {
        prepareBoxAnswer(answerOk, [=](WindowHandle dialog) { work(itemOf(dialog, keys), itemOf(dialog, source)); });
        vxOpSetSort(report, nullptr);
        return describe("orvex.table.sort");
    };
    // By keys
    EXPECT_EQ(sortAfter([](auto, auto) { type("Space Down Space Tab Space"); }), "#3 D, name A, salary D");
    EXPECT_EQ(sortAfter([](auto, auto) { type("Tab Down Down Ctrl+Up Ctrl+Up Down Delete"); }), "salary D, name A");
    // By mouse: in between, another order, out of the list, and below the last one
    EXPECT_EQ(sortAfter([](auto to, auto from) { drag(from, 3, to, 2); }), "salary D, #3 A, name A");
    EXPECT_EQ(sortAfter([](auto to, auto) {
                  drag(to, 1, to, 4);
                  orvexMouse(to, 192, 8, "click", 0);
              }),
              "#3 D, name A, salary D");
    EXPECT_EQ(sortAfter([](auto to, auto from) {
                  drag(to, 1, from, 1);
                  drag(from, 4, to, 5);
              }),
              "name A, salary D, double A");
}

}  // namespace
