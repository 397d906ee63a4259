// Calls functions of the library with a nested report. One of its rows has been changed, and another one inserted.
#include "orvex/devices.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/methods.h"
#include "orvex/paint.h"
#include "orvex/places.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/result_set.h"
#include "orvex/rows.h"
#include "orvex/services.h"
#include "orvex/storage.h"
#include "orvex/web.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

namespace {

// The report to be nested has two rows, 30 and 7. The fixture changes the first to 31, so a test
// that finds 31 knows that it sees the current data and not the data of the definition.
constexpr const char16_t* within =
    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
    uR"(table(column=(type=long name=stock dbname="stock")) data(30, 7))"
    uR"(column(name=stock band=detail id=1 x="0" y="0" width="90" height="18"))";
// The outer report refers to the nested one by the name "stocks", which must match the file that
// the fixture writes to its library folder.
constexpr const char16_t* around =
    u"release 10; orvex(units=1 processing=5) detail(height=100)"
    uR"(table(column=(type=long name=x dbname="x") unbound="yes"))"
    uR"(report(name=stocks band=detail dataobject="stocks" x="0" y="0" width="90" height="90"))";

// Gives each test a nested report whose rows are 31, 7 and a new one. `outer` is compiled before
// the constructor's body runs, but the nested definition is looked up only after the file has been
// written and the folder set.
struct ReportWithin : testing::Test {
    ReportWithin() {
        std::ofstream(testing::TempDir() + "stocks.orvex") << toUtf8(within);
        const std::u16string folder(fromUtf8(testing::TempDir()).view());
        const char16_t* const folders[] = {folder.c_str()};
        EXPECT_EQ(vxInstanceInit(outer), 1);
        EXPECT_EQ(vxSetLibrary(outer, folders, 1), 0);
        VX_METHODS* const methods = CreateSemanticFunctions();
        // Starts as 1 so that the check below proves that GetChild writes 0: a nested report has
        // no window here.
        VX_HANDLE window = 1;
        // The capital letter is intended: the name is found regardless of case, and both ways of
        // asking give the same handle.
        EXPECT_EQ(methods->table->GetChild(methods, outer, u"Stocks", &report, &window), 1);
        EXPECT_EQ(report, vxOpGetChildWindow(outer, u"stocks"));
        EXPECT_EQ(window, 0u);
        const double more = 31;
        EXPECT_EQ(vxSetItemDouble(report, 1, 1, &more), 0);
        // The result is the number of the new row. It is 3, so the row was added after the two
        // that exist.
        EXPECT_EQ(vxOpInsertRow(report, 0, 0), 3);
    }
    // Only the outer report is freed. The handle of the nested one was obtained from it and is not
    // freed separately.
    ~ReportWithin() override { vxFree(outer); }

    const VX_HANDLE outer = vxCompile(around, nullptr, nullptr, nullptr);
    VX_HANDLE report = 0;
};

}  // namespace

TEST_F(ReportWithin, resultSetOfANestedReportHasAllRowsWithTheirChanges) {
    IKR_ResultSet* set = nullptr;
    // The test stops here on failure, because `set` would still be null and the calls below go
    // through its table.
    ASSERT_EQ(vxCreateResultSet(report, 0, &set), 0);
    std::int32_t count = 0, isNull = 0;
    EXPECT_EQ(set->table->GetRowCount(set, &count), 0);
    EXPECT_EQ(count, 3);
    double stock = 0;
    EXPECT_EQ(set->table->GetItemNumber(set, 1, 1, &stock, &isNull), 0);
    EXPECT_EQ(stock, 31);
    set->table->Release(set);
}

TEST_F(ReportWithin, rowsOfANestedReportAreFoundByTheirIds) {
    VX_METHODS* const methods = CreateSemanticFunctions();
    intptr_t id = 0, row = 0;
    // Takes the inserted row, which is not in the definition, to its id and back again. Row 3 must
    // come out as row 3.
    methods->table->GetRowIdFromRow(methods, report, 3, 0, &id);
    EXPECT_GT(id, 0);
    methods->table->GetRowFromRowId(methods, report, static_cast<int>(id), 0, &row);
    EXPECT_EQ(row, 3);
}

TEST_F(ReportWithin, nestedReportIsCopiedWithItsRows) {
    void* state = nullptr;
    int count = 0;
    const int length = vxGetFullState(report, &state, &count);
    EXPECT_EQ(count, 3);
    VX_STORAGE* storage = nullptr;
    VX_HANDLE copy = 0;
    // The state yields a new report and a storage with its data. The rows are in the copy only
    // after vxLoadDataStorage, which follows the initialization of the copy. The caller owns both
    // and gives them back at the end.
    ASSERT_EQ(vxSetFullState(0, state, nullptr, length, &storage, &copy), 3);
    vxInstanceInit(copy);
    vxLoadDataStorage(storage, copy, 1);
    EXPECT_EQ(vxOpRowCount(copy), 3);
    storage->table->Release(storage);
    vxFree(copy);
}

TEST_F(ReportWithin, nestedReportCanBeAWebForm) {
    const char16_t *page = nullptr, *extra = nullptr;
    ASSERT_EQ(vxGenerateHTMLForm(report, &page, &extra, u"", 0, 0, 0, 0, 0), 0);
    // The text 31 occurs only if the form shows the changed value, as the definition contains 30.
    // The page must be read before it is freed below.
    EXPECT_NE(std::u16string(page).find(u"31"), std::u16string::npos) << toUtf8(page);
    vxStgFree(report, page);
    vxStgFree(report, extra);
}

// Both functions that paint a report show the current values of the nested report.
TEST_F(ReportWithin, nestedReportIsPaintedWithItsCurrentValues) {
    VX_SERVICES* const services = CreateExternalFunctions();
    const std::string file = testing::TempDir() + "within.png";
    // Paints to a picture of 100 by 100 and returns the bytes of the file. Closing the device
    // completes the file, so it must come before reading. The same file serves again for the next
    // picture because its content has been copied by then.
    const auto pictureBy = [&](auto paint) {
        const VX_HANDLE device = vxOpenDevice(std::u16string(fromUtf8(file).view()).c_str(), 100, 100);
        paint(device);
        EXPECT_EQ(vxCloseDevice(device), 1);
        std::ifstream in(file, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(in), {});
    };
    const auto byFunction = [&](VX_HANDLE device) { EXPECT_EQ(vxPaintDC(report, device, 0, 0, 100, 100), 0); };
    // The two ways report success differently: vxPaintDC returns 0, and PaintToDC returns 1.
    const auto byService = [&](VX_HANDLE device) {
        const VX_RECTANGLE all = {0, 0, 100, 100};
        EXPECT_EQ(services->table->PaintToDC(services, report, device, &all), 1);
    };
    // Each picture is compared with an earlier one made in the same way, so the two ways need not
    // give identical files. Changing 31 to 8 must alter both.
    const std::string before[] = {pictureBy(byFunction), pictureBy(byService)};
    const double other = 8;
    EXPECT_EQ(vxSetItemDouble(report, 1, 1, &other), 0);
    EXPECT_NE(pictureBy(byFunction), before[0]);
    EXPECT_NE(pictureBy(byService), before[1]);
}

TEST_F(ReportWithin, columnOfANestedReportIsFittedToItsValues) {
    const double wide = 123456789;
    EXPECT_EQ(vxSetItemDouble(report, 1, 1, &wide), 0);
    EXPECT_EQ(vxFitColumn(report, 1, 9, 0, nullptr), 0);
    // The text belongs to the caller and is converted to a number before it is released below.
    const char16_t* const width = vxDescribe(report, u"stock.width");
    EXPECT_GT(std::stoi(toUtf8(width)), 30);
    vxStgFree(report, width);
}
