// The user types into many rows on a real display. When a text is accepted, and sometimes between two texts, the
// program prints the report, saves it as a PDF, or retrieves many rows in another report. Each text must arrive where
// it was typed, and all documents must have the same number of pages.
//
// For a long run: ORVEX_STEPS=60 ORVEX_PACE=60 test_edit --gtest_filter=Meanwhile*
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/command.h"
#include "tests/given_number.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace {

const unsigned records = givenNumber("ORVEX_STEPS", 8);

// Returns the definition of a report with `count` rows. The value is SQL for the texts in its two columns.
std::u16string definition(unsigned count, const char* value) {
    const std::string text =
        "release 10; orvex(units=1) header(height=0) detail(height=20)"
        "table(column=(type=char(20) name=a dbname=\"a\") column=(type=char(20) name=b dbname=\"b\")"
        " retrieve=\"with recursive n(i) as (select 1 union all select i + 1 from n where i < " +
        std::to_string(count) + ") select " + value + " as a, " + value +
        " as b from n\")"
        "column(band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\" tabsequence=10)"
        "column(band=detail id=2 x=\"100\" y=\"0\" width=\"90\" height=\"18\" tabsequence=20)";
    return std::u16string(fromUtf8(text).view());
}

VX_HANDLE frame = 0, typedIn = 0, others = 0;
unsigned changes = 0;
unsigned worksInEvents = 0, worksByItself = 0;
std::set<intptr_t> pages;  // how many pages each document had
std::set<int> answers;     // the results of all print jobs

bool isWorking = false;
void work(unsigned number) {
    if (std::exchange(isWorking, true)) return;  // one job at a time
    const std::u16string file = fromUtf8(testing::TempDir() + "orvex_meanwhile.pdf").c_str();
    switch (number % 4) {
        case 0:
        case 1:
            answers.insert(vxPrintObject(typedIn, number % 2 == 0, 0));  // with and without a progress window
            break;
        case 2:
            EXPECT_EQ(vxOpSaveAs(typedIn, file.c_str(), VX_SAVE_PDF, 0), 1);
            break;
        default:
            EXPECT_GT(vxRetrieve(others, nullptr, 1), 0);
    }
    isWorking = false;
}

constexpr unsigned timeToWork = 1500;
intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message == timeToWork) work(worksByItself++);
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const auto report = static_cast<VX_HANDLE>(value);
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    constexpr int f11 = 122, f12 = 123;
    if (event == VX_EVENT_KEY_DOWN && report == others && vxGetNotifyArgs(report)[0] == f11) work(0), work(0);
    if (event == VX_EVENT_ITEM_CHANGED && report == others) work(0);
    if (event == VX_EVENT_KEY_DOWN && vxGetNotifyArgs(report)[0] == f12 && !isWorking) vxQuit(0);
    if (event == VX_EVENT_PRINT_END) pages.insert(vxGetNotifyArgs(report)[0]);
    if (event == VX_EVENT_ITEM_CHANGED && report == typedIn) {
        if (++changes % 4 == 1) work(worksInEvents++);
        if (changes % 4 == 3) vxPost(frame, timeToWork, 0, 0);
    }
    return 0;
}

std::string item(int row, int column) {
    char16_t text[21] = u"";
    vxGetItemString(typedIn, row, column, text, 21, 0, 0);
    return toUtf8(text);
}

// Opens a window with two reports, `typedIn` above `others`.
void showReports(const std::u16string& first, const std::u16string& second) {
    const VX_HANDLE transaction =
        vxTransConnect(u"SQLite", nullptr, nullptr, nullptr, u":memory:", nullptr, nullptr, nullptr);
    frame = vxMakeWindow(u"Records", 500, 300, hear);
    const auto open = [&](int top, const std::u16string& text) {
        const VX_HANDLE report = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, top, 500, 150, frame, 1,
                                                nullptr, vxCompile(text.c_str(), nullptr, nullptr, nullptr));
        vxSetTrans(report, transaction);
        return report;
    };
    typedIn = open(0, first);
    others = open(150, second);
    vxRetrieve(typedIn, nullptr, 0);
    vxModify(typedIn, u"orvex.print.filename='/dev/null'");
    vxShowWindow(frame, 1);
    vxSetFocus(typedIn);
}

TEST(Meanwhile, theUserCanTypeWhileTheProgramPrintsAndRetrieves) {
    onDisplay("500x300", [](RealDisplay&) {
        showReports(definition(records * 900, "''"), definition(records * 4000, "i"));

        std::vector<Step> steps;
        for (unsigned i = 1; i <= records; ++i) {
            steps.push_back({Step::text, "left " + std::to_string(i)});
            steps.push_back({Step::keys, "Tab"});
            steps.push_back({Step::text, "right " + std::to_string(i)});
            steps.push_back({Step::keys, "Tab"});
        }
        pace = static_cast<int>(givenNumber("ORVEX_PACE", static_cast<unsigned>(pace)));
        playByHand("Records", steps);
        for (unsigned i = 1; i <= records; ++i) {
            const int row = static_cast<int>(i);
            EXPECT_EQ(item(row, 1) + "|" + item(row, 2), "left " + std::to_string(i) + "|right " + std::to_string(i));
        }
        EXPECT_GE(changes,
                  // There can be more events: if printing or saving begins in the middle of a text, its first part is
                  // stored at once.
                  2 * records);
        EXPECT_GE(worksInEvents + worksByItself, records);
        EXPECT_EQ(pages.size(), 1u);
        EXPECT_EQ(answers, std::set{0});
    });
}

// One of two reports is being printed. The progress window does not take the keyboard focus, but its button can be
// clicked. Escape cancels the print job, too, except while the user is working in the other report.
TEST(Meanwhile, theUserCanCancelPrintingWithAClickOrEscape) {
    const std::string cancel = "xdotool mousemove 250 170 click 1;";
    const std::string seen = "xdotool search --sync --onlyvisible --name Print: >/dev/null; sleep 0.5;";
    const std::string backAndOn = "xdotool key Escape; xdotool type two;" + cancel;
    const struct {
        std::string commands, printed, beside;
        const VX_HANDLE& focus = typedIn;
    } cases[] = {
        {"xdotool type one;" + cancel + "xdotool type two;", "onetwo", ""},
        {"xdotool type one; xdotool key Escape; xdotool type two;", "onetwo", ""},
        {"xdotool mousemove 20 160 click 1 type one; xdotool key Escape; xdotool type two;" + cancel, "", "two"},
        {"xdotool key Escape mousemove 20 10 click 1;", "", "", frame},
        {"xdotool key F11;" + seen + "xdotool key Escape;" + seen + "xdotool key Escape;", "", "", others},
        {"xdotool key F11;" + seen + "xdotool type one;" + cancel + seen + backAndOn, "", "two", others},
        {"xdotool key 1 Tab;" + seen + "xdotool type one;" + backAndOn, "", "two", others},
    };
    for (const auto& [commands, printed, beside, focus] : cases) {
        onDisplay("500x300", [&](RealDisplay&) {
            showReports(definition(1000000, "''"), definition(1, "''"));
            vxRetrieve(others, nullptr, 0);
            vxSetFocus(focus);
            const bool startsByKey = focus == others;
            if (!startsByKey) vxPost(frame, timeToWork, 0, 0);
            playByHand(startsByKey ? "Records" : "Print:", commands);
            EXPECT_EQ(answers, std::set{-1});
            const auto typedInto = [](VX_HANDLE report) {
                char16_t text[21] = u"";
                vxGetCurrentText(report, text, 21);
                return toUtf8(text);
            };
            EXPECT_EQ(typedInto(typedIn), printed) << commands;
            EXPECT_EQ(typedInto(others), beside) << commands;
        });
    }
}

}  // namespace
