// Old programs read and set the texts of a rich text report by sending messages to its window.
#include "orvex/control.h"
#include "orvex/report.h"
#include "tests/person.h"

namespace {

// The program sends messages to the window of a rich text report to read or replace its text.
TEST(TextMessages, returnAndReplaceTheBodyAndTheFooter) {
    withoutDisplay([] {
        const VX_HANDLE report = vxCompile(
            uR"(release 10; orvex(processing=7) detail(text="Old"))"
            uR"(table(column=(type=char(9) name=a dbname="a")) column(id=1))",
            nullptr, nullptr, nullptr);
        const VX_HANDLE frame = vxMakeWindow(u"", 300, 200, vxDefaultProcedure);
        const VX_HANDLE window =
            vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 300, 200, frame, 1, nullptr, report);
        enum { giveText = 3048, textLength = 3049, takeText = 3050, editFooter = 3058 };
        const auto textNow = [&] {
            std::u16string text(static_cast<std::size_t>(vxSendMessage(window, textLength, 0, 0)) + 1, u'x');
            vxSendMessage(window, giveText, 0, reinterpret_cast<intptr_t>(text.data()));
            return toUtf8(text.c_str());
        };
        EXPECT_EQ(textNow(), "Old");
        vxSendMessage(window, takeText, 0, reinterpret_cast<intptr_t>(u"New body"));
        vxSendMessage(window, takeText, 3, reinterpret_cast<intptr_t>(u"Foot"));
        EXPECT_EQ(textNow(), "New body");
        vxSendMessage(window, editFooter, 0, 0);
        EXPECT_EQ(textNow(), "Foot");
        vxDestroyWindow(frame);
    });
}

}  // namespace
