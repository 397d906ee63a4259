// Reports that a program prints as one document.
#include "orvex/control.h"
#include "orvex/devices.h"
#include "orvex/events.h"
#include "orvex/paint.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/windows/dialogs.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

namespace {

VX_HANDLE reportThatShows(const std::u16string& word, const std::u16string& settings) {
    orvexStandAlone();
    const std::u16string definition = u"release 10; orvex(units=1 " + settings +
                                      uR"() detail(height=20) table(column=(type=char(9) name=word dbname="word")))"
                                      u"data(\"" +
                                      word + u"\") column(band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\")";
    return vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
}

class DocumentOfReports : public testing::Test {
protected:
    ~DocumentOfReports() override { std::filesystem::remove(path_); }

    VX_HANDLE open() const {
        return vxOpenPrinter(u"PDF", std::u16string(path_.begin(), path_.end()).c_str(), u"All of them");
    }

    const std::string path_ = testing::TempDir() + "orvex_document.pdf";
    const VX_HANDLE first_ = reportThatShows(u"first", u"print.paper.size=11"),
                    second_ = reportThatShows(u"second", u"print.paper.size=11 print.overrideprintjob=yes");
};

TEST_F(DocumentOfReports, hasTheirPagesOnItsPaper) {
    const VX_HANDLE document = open();
    ASSERT_TRUE(document);
    EXPECT_EQ(vxPaintDC(first_, document, 0, 0, 50, 50), -1) << "only whole pages go there";
    EXPECT_EQ(vxPrintObject(first_, 0, document), 0);
    EXPECT_EQ(vxPrintObject(second_, 0, document), 0);
    vxStgFree(first_, vxModify(first_, u"orvex.print.copies=2 orvex.print.collate=no"));
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, 0, 0, 0, 200, 100, 0, 1, nullptr, first_);
    EXPECT_EQ(vxSendMessage(window, 1303, 0, static_cast<intptr_t>(document)), 0);
    EXPECT_FALSE(std::filesystem::exists(path_)) << "it is not whole yet";
    EXPECT_EQ(vxCloseDevice(document), 1);
    EXPECT_EQ(outputOf("pdftotext -nopgbrk " + path_ + " -"), "first\n\nsecond\n\nfirst\n\nfirst\n\n");
    const std::string sizes = outputOf("pdfinfo -l 4 " + path_ + " | grep -o 'size: .* pts' | tr -s ' '");
    EXPECT_EQ(sizes,
              "size: 612 x 792 pts\nsize: 419.52 x 595.2 pts\nsize: 612 x 792 pts\n"
              "size: 612 x 792 pts\n");
    EXPECT_EQ(vxPrintObject(first_, 0, document), -1) << "it is closed";
}

TEST_F(DocumentOfReports, hasThePagesThatAPersonChose) {
    constexpr unsigned visible = 0x10000000, ask = 1366;
    const VX_HANDLE document = open(),
                    window = vxCreateWindow(nullptr, nullptr, visible, 0, 0, 200, 100, 0, 1, nullptr, first_);
    vxShowWindow(window, 1);
    for (const int answer : {answerOk, answerCancel}) {
        prepareBoxAnswer(answer);
        vxSendMessage(window, ask, 0, static_cast<intptr_t>(document));
    }
    EXPECT_EQ(vxCloseDevice(document), 1);
    EXPECT_EQ(outputOf("pdftotext -nopgbrk " + path_ + " -"), "first\n\n");
}

TEST_F(DocumentOfReports, isNoFileWithoutPages) {
    const VX_HANDLE document = open();
    vxStgFree(first_, vxModify(first_, u"orvex.print.page.range='7'"));
    EXPECT_EQ(vxPrintObject(first_, 0, document), 0);
    EXPECT_EQ(vxCloseDevice(document), 0);
    EXPECT_FALSE(std::filesystem::exists(path_));
}

TEST_F(DocumentOfReports, isThrownAwayUnfinished) {
    const VX_HANDLE document = open();
    EXPECT_EQ(vxPrintObject(first_, 0, document), 0);
    EXPECT_EQ(vxDeleteDC(document), 1);
    EXPECT_FALSE(std::filesystem::exists(path_));
    EXPECT_FALSE(vxOpenPrinter(u"Nobody's", u"", u""));
}

int pixelsOnScreen[2] = {-1, -1};
intptr_t uncoverWhilePrinting(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    if (word >> 16 != VX_EVENT_PRINT_PAGE) return 0;
    vxShowWindow(window, 0);
    vxShowWindow(window, 1);
    orvexWait(0);
    for (const int i : {0, 1}) pixelsOnScreen[i] = orvexPixel(static_cast<VX_HANDLE>(value), 20 + 30 * i, 10);
    return 0;
}

// While its pages are made the report is measured for paper, where everything is many times as large.
TEST(PrintedReport, staysOnTheScreenAsItIs) {
    orvexStandAlone();
    const VX_HANDLE report = vxCompile(
        uR"(release 10; orvex(units=1 color=255) detail(height=20) table(column=(type=long name=n dbname="n")) data(1))"
        uR"( rectangle(band=detail x="0" y="0" width="40" height="20" brush.hatch="6" brush.color="0"))",
        nullptr, nullptr, nullptr);
    const VX_HANDLE frame = vxMakeWindow(u"Printed", 200, 100, uncoverWhilePrinting);
    const VX_HANDLE window =
        vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 200, 100, frame, 1, nullptr, report);
    vxShowWindow(frame, 1);
    orvexWait(0);
    vxStgFree(window, vxModify(window, u"orvex.print.filename='/dev/null'"));
    EXPECT_EQ(vxPrintObject(window, 0, 0), 0);
    EXPECT_EQ(pixelsOnScreen[0], 0);
    EXPECT_EQ(pixelsOnScreen[1], 255);
    vxDestroyWindow(frame);
}

}  // namespace
