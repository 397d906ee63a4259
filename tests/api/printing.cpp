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
#include <fstream>
#include <functional>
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

// While a report in a window is printed
std::function<void(VX_HANDLE report)> atEachPage;
intptr_t hearOfPages(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    if (word >> 16 == VX_EVENT_PRINT_PAGE && atEachPage) atEachPage(static_cast<VX_HANDLE>(value));
    return 0;
}

class PrintedReport : public testing::Test {
protected:
    void SetUp() override {
        orvexStandAlone();
        const VX_HANDLE report = vxCompile(
            uR"(release 10; orvex(units=1 color=255) detail(height=20) table(column=(type=long name=n dbname="n")))"
            uR"( data(1, 2) group(level=1 header.height=0 trailer.height=0 by=("n") newpage=yes))"
            uR"( rectangle(band=detail x="0" y="0" width="40" height="20" brush.hatch="6" brush.color="0"))",
            nullptr, nullptr, nullptr);
        report_ = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 200, 100, frame_, 1, nullptr, report);
        vxShowWindow(frame_, 1);
        orvexWait(0);
    }
    void TearDown() override {
        atEachPage = nullptr;
        vxDestroyWindow(frame_);
    }
    int printTo(const std::string& file) const {
        const std::string statement = "orvex.print.filename='" + file + "'";
        vxStgFree(report_, vxModify(report_, std::u16string(statement.begin(), statement.end()).c_str()));
        return vxPrintObject(report_, 0, 0);
    }

    const VX_HANDLE frame_ = vxMakeWindow(u"Printed", 200, 100, hearOfPages);
    VX_HANDLE report_ = 0;
};

// While its pages are made the report is measured for paper, where everything is many times as large.
TEST_F(PrintedReport, staysOnTheScreenAsItIs) {
    int within = -1, beside = -1;
    atEachPage = [&](VX_HANDLE report) {
        vxShowWindow(frame_, 0);
        vxShowWindow(frame_, 1);
        orvexWait(0);
        within = orvexPixel(report, 20, 10), beside = orvexPixel(report, 50, 10);
    };
    EXPECT_EQ(printTo("/dev/null"), 0);
    EXPECT_EQ(within, 0);
    EXPECT_EQ(beside, 255);
}

// Nobody takes half a report, or that of yesterday, for the one that was asked for.
TEST_F(PrintedReport, isThereWholeOrFails) {
    const std::string path = testing::TempDir() + "orvex_printed.pdf";
    std::ofstream(path) << "yesterday";
    int pages = 0;
    atEachPage = [&](VX_HANDLE report) {
        EXPECT_NE(vxPrintObject(report, 0, 0), 0) << "one job at a time";
        if (++pages == 2) vxCancelPrint(report);
    };
    EXPECT_NE(printTo(path), 0) << "cancelled";
    EXPECT_EQ(pages, 2);
    atEachPage = nullptr;
    EXPECT_NE(printTo("/dev/full"), 0);
    vxStgFree(report_, vxModify(report_, u"orvex.print.page.range='7'"));
    EXPECT_NE(printTo(path), 0) << "no page was wanted";
    EXPECT_EQ(outputOf("cat " + path), "yesterday");
    std::filesystem::remove(path);
    EXPECT_EQ(printTo(path), 0) << "without an older file nothing is mistaken";
    EXPECT_FALSE(std::filesystem::exists(path));
}

}  // namespace
