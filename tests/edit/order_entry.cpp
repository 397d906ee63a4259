// Someone fills in an order, a form with the list of its lines below it, as a program would show them: once by script
// and without a display, once on a real one with real keys and clicks. Both end with the same rows. A picture of the
// window lies beside the temporary files.
#include "orvex/events.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "tests/command.h"
#include "tests/person.h"
#include "tests/sample_database.h"

#include <gtest/gtest.h>

#include <iconv.h>
#include <uchar.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

namespace {

// The program itself. Where it would wait for people, the test plays one.
int playPerson();
intptr_t watchedProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

namespace program {
#define main run
#define vxRunMessages playPerson
#define vxMakeWindow(title, width, height, procedure) vxMakeWindow(title, width, height, watchedProcedure)
#include "examples/order_entry.c"
#undef main
#undef vxRunMessages
#undef vxMakeWindow
}  // namespace program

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
    // one Enter too many brings up a message, and whoever closes it types on
    {Step::box, "OK"},
    {Step::keys, "Enter"},
    {Step::text, "oli"},
    {Step::keys, "Tab Tab"},
    {Step::text, "11.9"},
    // and Enter at the end begins a line that nobody needs; the button for Alt+S is in the lines, wherever one stands
    {Step::keys, "Tab F11 Enter"},
    {Step::click, "300 197"},
    {Step::keys, "Alt+S"},
    // who saves in the middle of the note goes on there, and not in a line
    {Step::text, ", phone 212 "},
    {Step::click, "60 360"},
    {Step::text, "555"},
    {Step::keys, "Alt+S F12"},
};

// F11 takes a picture, F12 ends the program.
intptr_t watchedProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const auto report = static_cast<VX_HANDLE>(value);
    if (message == VX_COMMAND && (word >> 16 & 0xFFFF) == VX_EVENT_KEY_DOWN) {
        enum { f11 = 122, f12 = 123 };
        const auto key = vxGetNotifyArgs(report)[0];
        if (key == f11) orvexSavePicture(report, (testing::TempDir() + "orvex_order_entry.png").c_str());
        if (key == f12) vxSend(window, VX_CLOSE, 0, 0);
    }
    return program::procedure(window, message, word, value);
}

int playPerson() {
    if (vxHasDisplay())
        playByHand("Order entry", steps);
    else
        playByScript(program::frame, steps);
    return 0;
}

void enterOrder(const std::string& database) {
    ASSERT_TRUE(makeSampleDatabase(database));
    std::string words[] = {"order_entry", database, "examples"};
    char* pointers[] = {words[0].data(), words[1].data(), words[2].data()};
    EXPECT_EQ(program::run(3, pointers), 0);

    EXPECT_EQ(outputOf("sqlite3 " + database + " 'select * from orders where id = 900'"),
              "900|2|4|2026-03-02||Y|N|Ring twice, phone 212 555|\n");
    EXPECT_EQ(outputOf("sqlite3 " + database + " 'select * from order_lines where order_id = 900'"),
              "900|1|6|3|2.5|0|7.5\n900|2|2|1|11.9|0|11.9\n");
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
