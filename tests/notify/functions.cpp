// Expressions call functions of the program, and these functions work with the report meanwhile. If the library refuses
// something that they try, the report must not change.
#include "orvex/functions.h"
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/library.h"
#include "orvex/paint.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <cstdio>
#include <functional>
#include <string>
#include <utility>

namespace {

std::function<void(VX_HANDLE)> duringTheCall;

class FunctionsOfExpressions : public testing::Test {
protected:
    FunctionsOfExpressions() {
        orvexStandAlone();
        std::remove((testing::TempDir() + "rows.db").c_str());
        sqlite3* database = nullptr;
        sqlite3_open((testing::TempDir() + "rows.db").c_str(), &database);
        constexpr const char* rows =
            "create table rows as with recursive n(n) as (select 1 union all select n + 1 from n where n < 3000) "
            "select n from n";
        EXPECT_EQ(sqlite3_exec(database, rows, nullptr, nullptr, nullptr), SQLITE_OK);
        sqlite3_close(database);
        const std::u16string path(fromUtf8(testing::TempDir() + "rows.db").view());
        transaction_ = vxTransConnect(u"SQLite", u"", u"", u"", path.c_str(), u"", u"", u"");
        const VX_FUNCTION calls = [](void*, VX_HANDLE report, const VX_CALL_VALUE*, int, VX_CALL_VALUE* result) {
            *result = {.kind = VX_CALL_NUMBER, .number = 1};
            if (duringTheCall) duringTheCall(report);
        };
        vxRegisterFunction(u"calls", "n", calls, nullptr);
        report_ = vxCompile(
            uR"_(release 10; orvex(units=1) detail(height=20)
            table(retrieve.asneeded=yes column=(type=long key=yes update=yes name=n dbname="n") retrieve="select n from rows" update="rows")
            column(band=detail id=1 name=n x="0" y="0" width="50" height="18"))_",
            nullptr, nullptr, nullptr);
        frame_ = vxMakeWindow(u"", 300, 200, vxDefaultProcedure);
        report_ = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame_, 1, nullptr, report_);
        vxSetTrans(report_, transaction_);
        vxRetrieve(report_, nullptr, 0);
    }
    ~FunctionsOfExpressions() override {
        duringTheCall = nullptr;
        vxFree(report_);
        vxDestroyWindow(frame_);
        vxTransDisconnect(transaction_);
        vxRegisterFunction(u"calls", "n", nullptr, nullptr);
    }
    void evaluate(std::function<void(VX_HANDLE)> during) {
        duringTheCall = std::move(during);
        vxStgFree(report_, vxDescribe(report_, u"evaluate(\"calls()\", 1)"));
        duringTheCall = nullptr;
    }

    VX_HANDLE report_ = 0, frame_ = 0, transaction_ = 0;
};

}  // namespace

TEST_F(FunctionsOfExpressions, cannotSaveTheReport) {
    vxOpDeleteRow(report_, 1);
    int inTheMiddle = 1;
    evaluate([&](VX_HANDLE report) { inTheMiddle = vxOpUpdate(report, 0, 0); });
    EXPECT_EQ(inTheMiddle, -1);
    EXPECT_EQ(vxOpDeletedCount(report_), 1);
    EXPECT_EQ(vxOpUpdate(report_, 0, 0), 0);  // the deletion can still be saved
    EXPECT_EQ(vxOpDeletedCount(report_), 0);
}

// An expression calls a function of the program. This function tries to save the report as a file before all rows have
// been retrieved.
TEST_F(FunctionsOfExpressions, doNotKeepTheReportFromRetrievingTheRemainingRows) {
    const std::u16string path(fromUtf8(testing::TempDir() + "rows.csv").view());
    evaluate([&](VX_HANDLE report) { vxOpSaveAs(report, path.c_str(), VX_SAVE_CSV, VX_ENCODING_UTF8); });
    vxOpSort(report_);
    EXPECT_EQ(vxOpRowCount(report_), 3000);
}

// The expression calls a function of the program, which changes the height of the rows. So the expression has to be
// evaluated again, and calls the function again. This must not go on forever.
TEST_F(FunctionsOfExpressions, doNotRunForeverIfTheyChangeTheLayout) {
    vxStgFree(report_, vxModify(report_, u"orvex.table.select=\"select n from rows where n < 9\""));
    vxRetrieve(report_, nullptr, 0);
    vxShowWindow(frame_, 1);
    orvexWait(0);
    for (const char16_t* const attribute : {u"color", u"x", u"visible"}) {
        int calls = 0;
        duringTheCall = [&](VX_HANDLE report) {
            vxStgFree(report, vxModify(report, ++calls % 2 ? u"orvex.detail.height=30" : u"orvex.detail.height=40"));
        };
        const std::u16string name = std::u16string(u"n.") + attribute;
        vxStgFree(report_, vxModify(report_, (name + u"=\"1~tcalls()\"").c_str()));
        vxRunMessages();
        EXPECT_GT(calls, 0) << toUtf8(name);
        duringTheCall = nullptr;
        vxStgFree(report_, vxModify(report_, (name + u"=\"1\"").c_str()));
    }
}

// A chart computes with the rows of another report, which the program frees meanwhile.
TEST_F(FunctionsOfExpressions, mayFreeTheReportWhoseRowsAChartShows) {
    const VX_HANDLE chart = vxCompile(
        uR"_(release 10; orvex(units=1) header(height=100) table(column=(type=long name=n dbname="n"))
        graph(band=header name=g x="0" y="0" width="200" height="90" graphtype="7" category="n" values="sum(n + calls() for graph)" range=0))_",
        nullptr, nullptr, nullptr);
    vxInstanceInit(chart);
    ASSERT_EQ(vxShareData(report_, chart), 0);
    EXPECT_GT(vxOpRowCount(chart), 0);
    duringTheCall = [&](VX_HANDLE) { vxFree(std::exchange(report_, 0)); };
    const VX_HANDLE device = vxCreateDC(200, 100);
    vxPaintDC(chart, device, 0, 0, 200, 100);
    vxDeleteDC(device);
    EXPECT_EQ(report_, 0u);
    EXPECT_EQ(vxOpRowCount(chart), 0);
    vxFree(chart);
}
