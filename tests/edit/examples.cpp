// A user works in three reports of examples/, clicks Save in the middle of a text, and turns the wheel to look at other
// rows: once by function calls, once with real keys and clicks. The database must hold what the user saw.
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/report.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "tests/command.h"
#include "tests/person.h"
#include "tests/sample_database.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace {

// The frame, the report inside it and the display of the second test all have this size. The click
// positions in the steps are pixels within it, so another size can move what they hit.
constexpr int width = 740, height = 300;

const struct {
    std::string report;
    // The pieces typed before and after each click or wheel turn must join into one text. In
    // "products", 3.50 becomes 13.50 after Home and 1, then 173.50 with the 7, because the click
    // in between must leave the caret behind the 1. End, Backspace and 5 make it 173.55.
    std::vector<Step> steps;
    // The result is what sqlite3 prints: columns separated by a bar, and a line break after each
    // row. The 0 for "products" shows that no typed digit ended up as the name of a product.
    std::string select, result;
} examples[] = {
    // a form that is higher than its window
    {"customer",
     {{Step::click, "300 152"},
      {Step::keys, "Ctrl+A"},
      {Step::text, "Ann B"},
      {Step::click, "588 275"},
      {Step::text, "rown"},
      {Step::wheel, "300 150 -4"},
      {Step::keys, "Home"},
      {Step::text, "Jo"},
      {Step::wheel, "300 150 9"},
      {Step::keys, "End Left Delete"},
      {Step::text, "e"},
      {Step::keys, "Tab Alt+S F12"}},
     "select contact, count(*) from customers group by contact having contact like '%Brow%'",
     "JoAnn Browe|1\n"},
    // a list with more rows than the window shows
    {"products",
     {{Step::click, "500 90"},
      {Step::keys, "Ctrl+A"},
      {Step::text, "3.50"},
      {Step::wheel, "300 100 -3"},
      {Step::keys, "Home"},
      {Step::text, "1"},
      {Step::click, "132 279"},
      {Step::text, "7"},
      {Step::wheel, "300 100 -9"},
      {Step::keys, "End Backspace"},
      {Step::text, "5"},
      {Step::keys, "Enter"},
      {Step::keys, "Alt+S F12"}},
     "select count(*), sum(name in ('1', '7', '5')), sum(price = 173.55) from products",
     "16|0|1\n"},
    // texts that are edited in place
    {"customer_notes",
     {{Step::twice, "400 190"},
      {Step::keys, "Ctrl+End"},
      {Step::text, "to be paid"},
      {Step::click, "595 24"},
      {Step::text, " by Fri"},
      {Step::wheel, "300 200 -9"},
      {Step::text, "day"},
      {Step::wheel, "300 200 -9"},
      {Step::keys, "Home"},
      {Step::text, "All "},
      {Step::keys, "Alt+S Esc F12"}},
     "select count(*) from customers where cast(notes as text) like '%All %to be paid by Friday%'",
     "1\n"},
};

// Each example ends with F12, which closes the frame from here.
intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    constexpr int f12 = 123;
    if (message == VX_DESTROYED) vxQuit(0);
    const bool isKey = message == VX_COMMAND && (word >> 16 & 0xFFFF) == VX_EVENT_KEY_DOWN;
    // The key is read only after isKey holds, since other messages need not carry a report handle
    // in their value.
    if (isKey && vxGetNotifyArgs(static_cast<VX_HANDLE>(value))[0] == f12) vxPost(window, VX_CLOSE, 0, 0);
    return vxDefaultProcedure(window, message, word, value);
}

void work(bool byHand) {
    // Each test has its own file, so neither changes the rows that the other one reads. The
    // examples within a test share one file and run in order.
    const std::string file = testing::TempDir() + "orvex_examples" + (byHand ? "_by_hand.db" : ".db");
    ASSERT_TRUE(makeSampleDatabase(file));
    for (const auto& [name, steps, select, result] : examples) {
        const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"");
        // The path is relative, so the tests must start in the directory that contains examples/.
        std::ifstream definition("examples/" + name + ".orvex");
        const std::string text((std::istreambuf_iterator<char>(definition)), {});
        const VX_HANDLE compiled = vxCompile(fromUtf8(text).c_str(), nullptr, nullptr, nullptr);
        ASSERT_NE(compiled, 0) << name;
        vxSetTrans(compiled, database);
        const VX_HANDLE frame = vxMakeWindow(fromUtf8(name).c_str(), width, height, hear);
        const VX_HANDLE report =
            vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, width, height, frame, 1, nullptr, compiled);
        vxRetrieve(report, nullptr, 0);
        vxShowWindow(frame, 1);
        vxSetFocus(report);
        byHand ? playByHand(name, steps) : playByScript(frame, steps);
        vxDestroyWindow(frame);
        vxTransDisconnect(database);
        // A separate process reads the file after the disconnect, so it sees only what was really
        // saved. The statement stands in double quotes on the command line and must therefore use
        // single quotes itself.
        EXPECT_EQ(outputOf("sqlite3 " + file + " \"" + select + "\""), result) << name;
    }
    std::filesystem::remove(file);
}

TEST(Examples, saveTextsTypedWithSimulatedKeys) {
    withoutDisplay([] { work(false); });
}

TEST(Examples, saveTextsTypedWithRealKeys) {
    onDisplay("740x300", [](RealDisplay&) { work(true); });
}

}  // namespace
