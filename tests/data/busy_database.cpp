// While the database computes the rows of one report, the program and the user can work with other reports that use the
// same connection. Their nested reports have to wait for the database.
#include "engine/data/database/state.h"
#include "engine/data/nest.h"
#include "engine/messages/messages.h"
#include "orvex/database.h"
#include "orvex/library.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/transaction.h"
#include "platform/db/db.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <vector>

// Starts a slow query on a report's connection and, from the callback that runs while it waits,
// asks twice for the nested report and once for a PDF. All three requests must be refused, the PDF
// with a message instead of a file that lacks the nested rows. After the query has ended, the same
// requests must succeed.
TEST(BusyDatabase, nestedReportIsOpenedOnceAndNotMissingInFiles) {
    std::ofstream(testing::TempDir() + "numbers.orvex")
        << R"(release 10; table(column=(type=long name=n dbname="n") retrieve="select :up" arguments=(("up", number))))";
    // The union gives two rows, 1 and 2, and each passes its n to the nested report as the
    // argument "up".
    const VX_HANDLE report = vxCompile(
        uR"(release 10; detail(height=20) table(column=(type=long name=n dbname="n") retrieve="select 1 union select 2"))"
        uR"(report(name=numbers band=detail dataobject="numbers" nest_arguments=(("n")) x="0" y="0" width="90" height="18"))",
        nullptr, nullptr, nullptr);
    const std::u16string folder(fromUtf8(testing::TempDir()).view()), file = folder + u"numbers.pdf";
    const char16_t* const folders[] = {folder.c_str()};
    ASSERT_EQ(vxInstanceInit(report), 1);
    ASSERT_EQ(vxSetLibrary(report, folders, 1), 0);
    const VX_HANDLE transaction =
        vxTransConnect(u"SQLite", nullptr, nullptr, nullptr, u":memory:", nullptr, nullptr, nullptr);
    vxSetTrans(report, transaction);
    ASSERT_EQ(vxRetrieve(report, nullptr, 0), 2);

    VX_INSTANCE& instance = *findInstance(report);
    std::vector<InstanceHandle> opened;
    DatabaseRequest slow(*retrieveState(instance).transaction);
    slow.setWaitCallback([&] {
        for (int i = 0; i < 2; ++i) EXPECT_EQ(vxOpGetChildWindow(report, u"numbers"), 0u);
        EXPECT_EQ(vxOpSaveAs(report, file.c_str(), VX_SAVE_PDF, 0), -1);
        EXPECT_EQ(instance.messageText, vxFormatMessage(MessageName::rowsAreComing));
        opened = nestState(instance).children;
        return false;
    });
    // The recursion has no end condition, so the query is still running when the callback is
    // called. The callback returns false to end it.
    slow.prepare(u"with recursive n(i) as (select 1 union all select i + 1 from n) select sum(i) from n");
    slow.execute();

    // The list was copied during the wait, after three attempts to use the nested report. It must
    // hold exactly one handle, the one returned now.
    EXPECT_EQ(opened, std::vector{vxOpGetChildWindow(report, u"numbers")});
    EXPECT_EQ(vxOpSaveAs(report, file.c_str(), VX_SAVE_PDF, 0), 1);
    vxFree(report);
    vxTransDisconnect(transaction);
}
