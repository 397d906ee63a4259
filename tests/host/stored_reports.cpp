// A stored report without a database is saved in its own file, with its rows and its documents.
#include "host/report.h"
#include "orvex/documents.h"
#include "orvex/items.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/storage.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

TEST(StoredReport, isSavedWithItsRowsAndDocuments) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "orvex_stored.vxr";
    const VX_HANDLE made = vxCompile(
        uR"(release 10; orvex(units=1) header(height=20) table(column=(type=char(9) name=a dbname="a")))"
        uR"( data("Ann") ole(name=terms band=header x="0" y="0" width="9" height="9" clientname="T"))",
        nullptr, nullptr, nullptr);
    vxInstanceInit(made);
    vxSetObjectBytes(made, u"terms", "old", 3);
    ASSERT_EQ(vxOpSaveAs(made, file.u16string().c_str(), VX_SAVE_REPORT, VX_ENCODING_UTF8), 1);
    vxFree(made);

    void (*const changes[])(VX_HANDLE report) = {
        [](VX_HANDLE report) { vxSetItemString(report, 1, 1, u"Bob"); },
        [](VX_HANDLE report) { vxSetObjectBytes(report, u"terms", "new", 3); },
    };
    for (const auto change : changes) {
        ReportFile report(file.string());
        EXPECT_FALSE(report.hasChanges());
        change(report.handle());
        EXPECT_TRUE(report.hasChanges());
        EXPECT_TRUE(report.save());
    }
    const ReportFile report(file.string());
    char16_t name[4] = {};
    char document[4] = {};
    vxGetItemString(report.handle(), 1, 1, name, 3, 0, 0);
    vxGetObjectBytes(report.handle(), u"terms", document, 3);
    EXPECT_EQ(std::u16string(name), u"Bob");
    EXPECT_STREQ(document, "new");
    std::filesystem::remove(file);
}

}  // namespace
