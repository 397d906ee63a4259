// Runs the example program order_entry. The user enters an order, makes mistakes, and later changes an old order, in a
// form with a list of lines below it. This is played twice, without a display and with real keys and clicks on a real
// one, and must store the same rows. A picture of the window is saved in the folder for temporary files.
#include "orvex/events.h"
#include "orvex/properties.h"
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

// The example program. Instead of waiting for a user, it calls playPerson().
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

const std::vector<Step> newOrder = {
    // The customer is chosen from the list, the seller by the first letters of the name.
    {Step::keys, "Alt+Down Down Down Enter Tab"},
    {Step::text, "vic"},
    // A date that does not exist is refused.
    {Step::keys, "Tab"},
    {Step::text, "20260231"},
    {Step::box, "OK"},
    {Step::keys, "Tab"},
    {Step::keys, "Esc"},
    {Step::text, "20260302"},
    // The user ticks express delivery, and writes a note. From the note, Tab leads to the lines.
    {Step::click, "543 116"},
    {Step::click, "300 197"},
    {Step::text, "Ring twice"},
    {Step::keys, "Tab"},
    {Step::text, "wil"},
    // From a product, Enter leads to its quantity, even if the list of products is open. From the last line, Enter
    // leads to the product of a new line.
    {Step::keys, "Enter"},
    {Step::text, "13"},
    {Step::keys, "Tab Tab"},
    {Step::text, "10"},
    {Step::keys, "Enter Alt+Down Down Enter"},
    {Step::text, "7"},
    {Step::keys, "Tab Tab"},
    {Step::text, "10%"},
    // The order cannot be saved while a product is in two lines, so the user removes the second line. The empty line
    // below is not saved.
    {Step::click, "150 352"},
    {Step::keys, "Esc"},
    {Step::text, "wil"},
    {Step::box, "OK"},
    {Step::keys, "Alt+S"},
    {Step::click, "169 519"},
    // The database refuses the first line, so the order is not saved yet. Meanwhile another user enters an order, and
    // gets the number that the first user's order would have had.
    {Step::box, "OK"},
    {Step::keys, "Alt+S"},
    {Step::keys, "F11"},
    {Step::click, "330 292"},
    {Step::text, "15"},
    // Esc after looking through the list of products leaves the line empty.
    {Step::click, "150 352"},
    {Step::keys, "Down Down Esc"},
    // The user saves in the middle of the note and goes on typing there.
    {Step::click, "300 197"},
    {Step::text, ", phone 212 "},
    {Step::click, "69 519"},
    {Step::text, "555"},
    {Step::box, "OK"},
    {Step::keys, "Alt+I"},
    {Step::keys, "F12"},
};

// The user opens an order that is already in the database, corrects its quantities, deletes its second line, and adds
// two lines. While the user enters the first new line, another user adds a line, too. After the first user's new line
// was saved, the other user deletes that line. The program asks whether to save when the window is closed. If the empty
// line at the end is deleted, there is a new one.
const std::vector<Step> oldOrder = {
    {Step::click, "330 292"},
    {Step::text, "8"},
    {Step::keys, "Enter Enter"},
    {Step::text, "9"},
    {Step::click, "330 382"},
    {Step::text, "5"},
    {Step::keys, "Alt+D Alt+D"},
    {Step::click, "330 322"},
    {Step::click, "169 519"},
    {Step::click, "330 352"},
    {Step::keys, "Shift+Tab"},
    {Step::text, "sal"},
    {Step::keys, "F10 Alt+S F10 Enter Enter"},
    {Step::text, "wil"},
    {Step::box, "Yes"},
    {Step::keys, "F12"},
};

const std::vector<Step>* steps = nullptr;
std::u16string shownFirst;  // the name of the customer, and the product of the first line

void runSql(const std::string& statement) { EXPECT_EQ(everythingFrom("sqlite3 sample.db \"" + statement + "\""), ""); }

// With the first F10, another user adds line 4 to order 66. With the second F10, the other user deletes line 5, which
// the first user has saved in between. F11: another user enters an order, and a picture of the window is saved. F12:
// the window is closed.
intptr_t watchedProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    const auto report = static_cast<VX_HANDLE>(value);
    if (message == VX_COMMAND && (word >> 16 & 0xFFFF) == VX_EVENT_KEY_DOWN) {
        enum { f10 = 121, f11, f12 };
        const auto key = vxGetNotifyArgs(report)[0];
        if (key == f10)
            runSql(
                "insert or ignore into order_lines (order_id, line, product_id, quantity) values (66, 4, 2, 6);"
                "delete from order_lines where order_id = 66 and line = 5");
        if (key == f11) {
            orvexSavePicture(report, (testing::TempDir() + "orvex_order_entry.png").c_str());
            runSql("insert into orders (customer_id) values (1)");
        }
        if (key == f12) vxSend(window, VX_CLOSE, 0, 0);
    }
    return program::procedure(window, message, word, value);
}

int playPerson() {
    shownFirst = vxDescribe(program::order, u"evaluate(\"lookupdisplay(customer_id)\", 1)");
    shownFirst.append(u", ").append(vxDescribe(program::lines, u"evaluate(\"lookupdisplay(product_id)\", 1)"));
    if (vxHasDisplay())
        playByHand("Order entry", *steps);
    else
        playByScript(program::frame, *steps);
    return 0;
}

void enter(const std::vector<Step>& toPlay, std::vector<std::string> words) {
    steps = &toPlay;
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    EXPECT_EQ(program::run(static_cast<int>(pointers.size()), pointers.data()), 0);
}

// Runs the example program in a folder of its own, because it writes the invoice into the current folder.
void work(const std::string& name) {
    const std::string examples = std::filesystem::absolute("examples"), folder = testing::TempDir() + name;
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(makeSampleDatabase(folder + "/sample.db"));
    std::filesystem::current_path(folder);
    runSql(
        "create trigger refuses before insert on order_lines when new.quantity = 13 "
        "begin select raise(abort, 'Thirteen'); end");

    enter(newOrder, {"order_entry", "sample.db", examples});
    EXPECT_EQ(outputOf("sqlite3 sample.db 'select * from orders where id > 241'"),
              "242|2|4|2026-03-02||Y|N|Ring twice, phone 212 555|\n");
    EXPECT_EQ(outputOf("sqlite3 sample.db 'select * from order_lines where order_id > 240'"),
              "242|1|15|15|8.25|0.1|111.38\n242|2|7|7|4.95|0.1|31.19\n");
    const std::string invoice = outputOf("pdftotext -layout 'Invoice 242.pdf' -");
    for (const char* const amount : {" 111.38\n", " 31.19\n", " 142.57\n"})
        EXPECT_NE(invoice.find(amount), invoice.npos) << amount << invoice;

    enter(oldOrder, {"order_entry", "sample.db", examples, "66"});
    // The form also shows a customer who is no longer active, and a product that is no longer sold.
    EXPECT_EQ(shownFirst, u"La Bodega, Anchovies in oil");
    EXPECT_EQ(outputOf("sqlite3 sample.db 'select line, product_id, quantity from order_lines where order_id = 66'"),
              "1|11|8\n3|1|9\n4|2|6\n6|15|1\n");
    std::filesystem::current_path(examples);
    std::filesystem::remove_all(folder);
}

TEST(OrderEntry, isSavedWhenEnteredWithFunctionCalls) {
    withoutDisplay([] { work("orvex_by_script"); });
}

TEST(OrderEntry, isSavedWhenEnteredWithRealKeys) {
    onDisplay("740x544", [](RealDisplay& display) {
        work("orvex_by_hand");
        display.close();
        vxRunMessages();  // returns because the display is gone, and the process goes on
        EXPECT_EQ(vxHasDisplay(), 0);
    });
}

}  // namespace
