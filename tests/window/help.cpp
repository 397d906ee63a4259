/*
 * Checks that a missing help file makes vxShowHelp() return 0, and that a function set with
 * vxSetHelpFunc() gets the request instead and supplies the result. That function writes its
 * arguments into a shared string, which the test compares after each call.
 */
#include "engine/window/help.h"

#include "engine/model/life.h"
#include "orvex/help.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string asked;

int answer(VX_HANDLE, const char16_t* file, int command, const char16_t* topic) {
    asked = toUtf8(file) + " " + std::to_string(command) + " " + toUtf8(topic);
    return 7;
}

TEST(Help, failsWithoutItsFileUnlessTheProgramShowsTheHelp) {
    const VX_HANDLE report = vxCompile(uR"(release 10; detail(height=20) table(column=(type=long name=n dbname="n")))",
                                       nullptr, nullptr, nullptr);
    ASSERT_TRUE(report);
    EXPECT_EQ(vxModify(report, u"orvex.help.file='no such file.pdf' orvex.help.command=2 orvex.help.typeid='orders'"),
              nullptr);
    VX_INSTANCE& instance = *findInstance(report);
    EXPECT_EQ(vxShowHelp(instance), 0) << "there is no such file";
    vxSetHelpFunc(answer);
    EXPECT_EQ(vxShowHelp(instance), 7);
    EXPECT_EQ(asked, "no such file.pdf 2 orders");
    // A topic passed here takes the place of the one from orvex.help.typeid.
    vxShowHelp(instance, u"customers");
    EXPECT_EQ(asked, "no such file.pdf 2 customers");
    // The function was set without naming a report, so freeing the report is not relied on to
    // remove it.
    vxSetHelpFunc(nullptr);
    vxFree(report);
}

}  // namespace
