// A customer signs a delivery note: once with function calls and without a display, once with a real mouse. The
// signature is saved, continued, and retrieved again. Another user cannot replace it without having seen it.
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/ink/ink.h"
#include "tests/person.h"
#include "tests/sample_database.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

// The number of the column that holds the signature, as used by the functions for items.
constexpr int signature = 8;

// One user with a connection and a report of his own. There is no destructor: sign() has to end
// both, and does so differently for a report in a window and one without.
struct DeliveryNote {
    VX_HANDLE transaction = 0, report = 0;

    explicit DeliveryNote(const std::string& database)
        : transaction(vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"")) {
        // The path is relative, so the tests have to run in the folder that contains "examples".
        std::ifstream file("examples/delivery_note.orvex");
        const std::string definition((std::istreambuf_iterator<char>(file)), {});
        report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        vxSetTrans(report, transaction);
    }
    void hear(int event) const {
        enum { f11 = 122, f12 = 123 };
        // The other user has a separate connection and can notice the saved signature only after
        // the commit.
        if (event == VX_EVENT_UPDATE_END) vxTransCommit(transaction);
        if (event != VX_EVENT_KEY_DOWN) return;
        const auto key = vxGetNotifyArgs(report)[0];
        if (key == f11) orvexSavePicture(report, (testing::TempDir() + "orvex_signed.png").c_str());
        if (key == f12) vxQuit(0);
    }
    void retrieve() const {
        // The argument is passed by address, so the number has to live until vxRetrieve() returns.
        // Exactly one row must come back.
        const double number = 17;
        const VX_ARG_VALUE value = {2, -1, &number};
        const VX_ARG_VALUES arguments = {1, &value};
        ASSERT_EQ(vxRetrieve(report, &arguments, 0), 1);
    }
    std::optional<Ink> ink() const {
        std::vector<std::byte> bytes(100000);
        const int size = vxGetItemBytes(report, 1, signature, bytes.data(), static_cast<int>(bytes.size()), 0);
        // A negative result is an error code and not a length. It is raised to 0 so that it cannot
        // become a huge size.
        return readInk(std::span(bytes).first(static_cast<std::size_t>(std::max(0, size))));
    }
};
// The window procedure is a plain function and finds the note only through this pointer. It must
// be set before the window can send events.
DeliveryNote* program = nullptr;

intptr_t frameProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    // The event is in bits 16 to 31 of the word.
    program->hear(static_cast<int>(word >> 16 & 0xFFFF));
    return 0;
}

// Two strokes are saved, then a third one is added to the saved signature and saved again. F11
// takes a picture and F12 ends the program, so they come last.
const std::vector<Step> steps = {
    {Step::drag, "40 400 120 340"},  {Step::drag, "120 340 260 410"}, {Step::click, "392 396"},  // save
    {Step::drag, "200 400 260 340"}, {Step::click, "392 396"},        {Step::keys, "F11 F12"},
};

void sign(const std::string& database) {
    ASSERT_TRUE(makeSampleDatabase(database));
    DeliveryNote note(database), others(database);
    program = &note;
    vxInstanceInit(others.report);
    // The other user has to retrieve before anything is signed, so that his report remembers the
    // note without a signature.
    others.retrieve();
    const char16_t* const folder = u"examples";
    vxSetLibrary(note.report, &folder, 1);
    // Asks for all events. hear() depends on them for the commit and for the keys.
    vxSetEventFlags(note.report, ~0u, ~0u);
    const VX_HANDLE frame = vxMakeWindow(u"Delivery", 660, 480, frameProcedure);
    const VX_HANDLE window =
        vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 660, 480, frame, 1, nullptr, note.report);
    note.retrieve();
    vxShowWindow(frame, 1);
    vxSetFocus(window);
    if (vxHasDisplay())
        playByHand("Delivery", steps);
    else
        playByScript(frame, steps);

    // Another user has the same note open, still without a signature.
    vxSetItemBytes(others.report, 1, signature, "other", 5);
    // The row in the database no longer matches what this report retrieved, so the update must
    // fail and leave the signature alone.
    EXPECT_EQ(vxOpUpdate(others.report, 0, 0), -1);
    vxFree(others.report);
    vxTransDisconnect(others.transaction);

    // Reads the note again, so that the ink compared below comes from the database and not from
    // the drawing in memory.
    note.retrieve();
    const std::optional<Ink> ink = note.ink();
    ASSERT_TRUE(ink);
    ASSERT_EQ(ink->size(), 3u);
    EXPECT_GE(ink->front().points.size(), 2u);
    const InkBox drawn = boxOf(ink->front());
    // The first stroke goes from x = 40 to 120, which is 80 pixels. At 96 pixels and 2540 units
    // per inch this gives 2116 units, and the 200 allow for a deviation of about 7 pixels.
    EXPECT_NEAR(drawn.right - drawn.left, 80 * 2540 / 96, 200);
    vxDestroyWindow(frame);
    vxTransDisconnect(note.transaction);
    std::filesystem::remove(database);
}

TEST(DeliveryNote, canBeSignedWithASimulatedMouse) {
    withoutDisplay([] { sign(testing::TempDir() + "orvex_signed_by_script.db"); });
}

// The program changes the mode of the pen while the pen is down. The new mode begins with the next stroke.
void changeModeWhileDrawing() {
    const VX_HANDLE frame = vxMakeWindow(u"Drawing", 200, 100, vxDefaultProcedure);
    const VX_HANDLE report = vxCreateWindow(
        nullptr, nullptr, 0x50000000, 0, 0, 200, 100, frame, 1, nullptr,
        vxCompile(uR"(release 10; orvex(units=1) detail(height=100) table(column=(type=blob name=ink dbname="ink")))"
                  u" inkpic(name=ink band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"90\" table=\"t\""
                  uR"( keyclause="1 = 1" backimage="" enabled=yes inkpic.inkenabled=yes))",
                  nullptr, nullptr, nullptr));
    // The definition has no data, and without a row there would be nothing to draw on.
    vxOpInsertRow(report, 0, 0);
    vxShowWindow(frame, 1);
    const char16_t* const modes[] = {u"ink.inkpic.editmode=2", u"ink.inkpic.editmode=0"};  // select, draw
    for (const char16_t* const mode : modes) {
        orvexMouse(report, 10, 10, "down", 0);
        // Each round changes the mode between pressing and moving, so the mode set in the first
        // round takes effect only in the second.
        vxStgFree(report, vxModify(report, mode));
        orvexMouse(report, 80, 80, "move", 0);
        orvexMouse(report, 80, 80, "up", 0);
        // The first stroke has begun in the mode for drawing. The second one has begun in the mode for selecting, so it
        // draws nothing.
        EXPECT_EQ(vxGetItemBytes(report, 1, 1, nullptr, 0, 0) > 0, mode == modes[0]);
        // Removes the first stroke. Otherwise the second round would find its bytes although it
        // draws nothing.
        vxSetItemBytes(report, 1, 1, "", 0);
    }
    vxDestroyWindow(frame);
}
TEST(Drawing, continuesToDrawOrSelectUntilThePenIsLifted) { withoutDisplay(changeModeWhileDrawing); }

// Uses another database file than the run with the simulated mouse, so that the two cannot disturb
// each other.
TEST(DeliveryNote, canBeSignedWithARealMouse) {
    onDisplay("660x480", [](RealDisplay&) { sign(testing::TempDir() + "orvex_signed_by_hand.db"); });
}

}  // namespace
