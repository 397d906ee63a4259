// The program changes attributes with vxModify(), and an open window uses them at once.
#include "engine/model/life.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "platform/windows/messages.h"
#include "platform/windows/queue.h"

#include <gmock/gmock.h>

namespace {

int ticks = 0;

// Counts the timer messages and hands every message on to the window's class procedure, so the
// window goes on working as before.
std::intptr_t countTicks(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    ticks += message == messageTimer;
    return classProcedureOf(window)(window, message, word, value);
}

TEST(OpenWindow, appliesANewTimerIntervalAndMousePointerAtOnce) {
    orvexStandAlone();
    const VX_HANDLE report = vxCompile(
        u"release 10; orvex(units=1 timer_interval=5000) detail(height=20) "
        uR"(table(column=(type=long name=n dbname="n")))",
        nullptr, nullptr, nullptr);
    ASSERT_TRUE(vxCreateWindow(nullptr, nullptr, 0x10000000, 0, 0, 200, 100, 0, 1, nullptr, report));
    const WindowHandle window = windowOf(*findInstance(report));
    replaceProcedure(window, countTicks);

    orvexWait(100);
    EXPECT_EQ(ticks, 0);
    EXPECT_EQ(vxModify(report, u"orvex.timer_interval=10"), nullptr);
    orvexWait(100);
    // Waiting 100 at an interval of 10 gives 10 ticks. The count was still 0 before the change, so
    // it needs no reset.
    EXPECT_EQ(ticks, 10);

    // Puts the mouse over the window first. No further move follows, so the new shape has to come
    // from vxModify() itself.
    orvexMouse(window, 50, 50, "move", 0);
    EXPECT_EQ(vxModify(report, u"orvex.pointer='hyperlink!'"), nullptr);
    orvexWait(0);
    // The shape in use is read by replacing it, as setCursor() returns the previous one.
    EXPECT_EQ(setCursor(CursorShape::arrow), CursorShape::hand) << "though the mouse has not moved";
    vxFree(report);
}

// The message that asks for the size limits arrives before the window has a report.
TEST(OpenWindow, hasNoSizeLimitsBeforeItHasAReport) {
    // Ten different values show which ones the message leaves alone. Only the last two pairs
    // change: the smallest size becomes 0 by 0, the largest 32767 by 32767.
    std::int32_t limits[10] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    EXPECT_EQ(vxSendMessage(0, 36, 0, reinterpret_cast<intptr_t>(limits)), 0);
    EXPECT_THAT(limits, testing::ElementsAre(1, 2, 3, 4, 5, 6, 0, 0, 32767, 32767));
}

}  // namespace
