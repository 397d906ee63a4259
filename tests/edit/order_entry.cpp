// Someone fills in an order, a form with the list of its lines below it, as a program would show them: once by script
// and without a display, once on a real one with real keys and clicks. Both end with the same rows. A picture of the
// window lies beside the temporary files.
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <string>
#include <vector>

namespace {

std::string outputOf(const std::string& command) {
    const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    std::string output;
    for (std::array<char, 256> part; pipe && fgets(part.data(), part.size(), pipe.get());) output += part.data();
    return output;
}

// The program: both reports on one transaction, which is committed when both are stored.
struct OrderEntry {
    VX_HANDLE transaction = 0, order = 0, lines = 0;
    int commits = 0;

    VX_HANDLE open(const char* name, VX_HANDLE frame, int top, int height, int id) const {
        std::ifstream file("examples/" + std::string(name) + ".orvex");
        const std::string definition((std::istreambuf_iterator<char>(file)), {});
        const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        const char16_t* const folder = u"examples";
        vxSetLibrary(report, &folder, 1);
        vxSetTrans(report, transaction);
        vxSetEventFlags(report, ~0u, ~0u);
        return vxCreateWindow(nullptr, nullptr, 0x50000000, 0, top, 740, height, frame, id, nullptr, report);
    }
    void addLine() const {
        double number = 0;
        vxGetItemDouble(order, 1, 1, &number, 0, 0);
        const int row = vxOpInsertRow(lines, 0, 0);
        const double line = vxOpRowCount(lines);
        vxSetItemDouble(lines, row, 1, &number);
        vxSetItemDouble(lines, row, 2, &line);
        vxSetCurrentRowCol(lines, row, 3);
    }
    void hear(VX_HANDLE report, int event) {
        if (report == order && event == VX_EVENT_TAB_OUT) {
            addLine();
            vxSetFocus(lines);
        } else if (report == lines && event == VX_EVENT_DOWN_OUT) {
            addLine();
        } else if (report == lines && event == VX_EVENT_UPDATE_START) {
            vxSetRC(lines, vxOpUpdate(order, 0, 0) == 0 ? 0 : 1);
        } else if (report == lines && event == VX_EVENT_UPDATE_END) {
            commits += vxTransCommit(transaction) == 0;
        } else if (event == VX_EVENT_KEY_DOWN) {
            enum { f11 = 122, f12 = 123 };
            const auto key = vxGetNotifyArgs(report)[0];
            if (key == f11) orvexSavePicture(report, (testing::TempDir() + "orvex_order_entry.png").c_str());
            if (key == f12) vxQuit(0);
        }
    }
};
OrderEntry* program = nullptr;

intptr_t frameProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    program->hear(static_cast<VX_HANDLE>(value), static_cast<int>(word >> 16 & 0xFFFF));
    return 0;
}

const std::vector<Step> steps = {
    // the number, a customer from the list, a seller by his first letters
    {Step::text, "900"},
    {Step::keys, "Tab Alt+Down Down Down Enter Tab"},
    {Step::text, "vic"},
    // a day that does not exist is refused
    {Step::keys, "Tab"},
    {Step::text, "20260231"},
    {Step::box, "OK"},
    {Step::keys, "Tab"},
    {Step::keys, "Esc"},
    {Step::text, "20260302"},
    // express, and from the note to the lines
    {Step::click, "543 116"},
    {Step::click, "300 197"},
    {Step::text, "Ring twice"},
    {Step::keys, "Tab"},
    {Step::text, "rye"},
    {Step::keys, "Tab"},
    {Step::text, "3"},
    {Step::keys, "Tab"},
    {Step::text, "2.5"},
    {Step::keys, "Enter"},
    {Step::text, "oli"},
    {Step::keys, "Tab Tab"},
    {Step::text, "11.9"},
    {Step::keys, "Tab F11 Alt+S F12"},
};

void enterOrder(const std::string& database) {
    std::filesystem::remove(database);
    ASSERT_EQ(std::system(("sqlite3 " + database + " < examples/sample.sql").c_str()), 0);
    OrderEntry entry;
    program = &entry;
    entry.transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
    const VX_HANDLE frame = vxMakeWindow(u"Order entry", 740, 480, frameProcedure);
    entry.order = entry.open("order", frame, 0, 294, 1);
    entry.lines = entry.open("order_lines", frame, 294, 186, 2);
    ASSERT_TRUE(entry.order && entry.lines);
    vxOpInsertRow(entry.order, 0, 0);
    vxShowWindow(frame, 1);
    vxSetFocus(entry.order);
    if (vxHasDisplay())
        playByHand("Order entry", steps);
    else
        playByScript(frame, steps);
    vxDestroyWindow(frame);
    vxTransDisconnect(entry.transaction);

    EXPECT_EQ(entry.commits, 1);
    EXPECT_EQ(outputOf("sqlite3 " + database + " 'select * from orders where id = 900'"),
              "900|2|4|2026-03-02||Y|N|Ring twice|\n");
    EXPECT_EQ(outputOf("sqlite3 " + database + " 'select * from order_lines where order_id = 900'"),
              "900|1|6|3|2.5|0\n900|2|2|1|11.9|0\n");
    std::filesystem::remove(database);
}

TEST(OrderEntry, byScript) {
    withoutDisplay([] { enterOrder(testing::TempDir() + "orvex_by_script.db"); });
}

TEST(OrderEntry, byHand) {
    onDisplay("740x480", [](RealDisplay& display) {
        enterOrder(testing::TempDir() + "orvex_by_hand.db");
        display.close();
        vxRunMessages();  // ends where nobody is left to type, and the program goes on
        EXPECT_EQ(vxHasDisplay(), 0);
    });
}

}  // namespace
