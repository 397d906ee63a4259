// A program shows a crosstab all day, and retrieves its rows again and again. The objects of earlier retrieves must be
// freed.
#include "orvex/database.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <malloc.h>

TEST(Crosstabs, takeNoMoreMemoryWithEachRetrieve) {
    orvexStandAlone();
    const std::u16string path(fromUtf8(testing::TempDir() + "wide.db").view());
    const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", path.c_str(), u"", u"", u"");
    // The select needs no database table. It counts from 1 to 250 with the same `t`, so the
    // crosstab has a single row and 250 columns, and each retrieve creates many objects.
    const VX_HANDLE report = vxCompile(
        uR"_(release 10; orvex(units=1 processing=4 crosstab.dynamic=yes) header[1](height=20) header[2](height=20) detail(height=20)
table(column=(type=char(9) name=t dbname="t") column=(type=number name=n dbname="n")
 retrieve="with recursive numbers(u) as (select 1 union all select u + 1 from numbers where u < 250) select 'a' as t, u, u as n from numbers")
crosstab(band=foreground columns="u" rows="t" values="sum(n for crosstab)" sourcenames="t, u, n" crosstabonly=yes)
text(band=header[2] text="@u" x="110" y="0" width="50" height="18" name=title)
column(band=detail id=1 name=t x="0" y="0" width="100" height="18")
column(band=detail id=2 name=n x="110" y="0" width="50" height="18")
)_",
        nullptr, nullptr, nullptr);
    vxSetTrans(report, transaction);
    vxInstanceInit(report);
    // Returns the bytes that are allocated after the given number of retrieves. Each must return
    // 1, the single row of the crosstab.
    const auto usedAfter = [&](int retrieves) {
        for (int i = 0; i < retrieves; ++i) EXPECT_EQ(vxRetrieve(report, nullptr, 0), 1);
        return mallinfo2().uordblks;
    };
    // `before` is measured first. Its three retrieves let memory that is allocated only once
    // settle. If the objects stayed, 20 more retrieves would add about 7,700,000 bytes, far above
    // the limit of 1,000,000.
    const std::size_t before = usedAfter(3), after = usedAfter(20);
    EXPECT_LT(after, before + 1'000'000) << "the objects of one retrieve take 385,000 bytes";
    vxFree(report);
    vxTransDisconnect(transaction);
}
