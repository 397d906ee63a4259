// If a column is too narrow, the first digits of a number are cut off, and nobody notices. So the columns of generated
// reports must be wide enough for the largest numbers.
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/syntax.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "tests/platform/db/databases.h"

#include <iterator>
#include <map>

namespace {

struct Drawn {
    int x;
    std::string text;
};

class WidestValues : public DatabaseTest {
protected:
    std::string describe(VX_HANDLE report, const std::string& request) {
        const char16_t* const answer = vxDescribe(report, fromUtf8(request).c_str());
        const std::string text = answer ? toUtf8(answer) : "";
        vxStgFree(report, answer);
        return text;
    }
};

TEST_P(WidestValues, areNotCutOffInGeneratedReports) {
    create(u"widest",
           u"kind varchar(5), whole integer, large bigint, amount decimal(12, 2), tiny decimal(15, 4), "
           u"weight double precision");
    for (int i = 0; i < 3; ++i)
        run(u"insert into widest values ('WWWWW', -2147483647, -8888888888888888888, -9999999999.99, "
            u"-77777777777.7777, -66666666666.6666)");
    database->commit();
    orvexStandAlone();
    const std::u16string vendor(parameters.vendor.view()), server(parameters.server.view()),
        path(parameters.database.view());
    const VX_HANDLE transaction = vxTransConnect(vendor.c_str(), u"", u"", server.c_str(), path.c_str(), u"", u"", u"");

    // Columns, and the texts that they must show: first values, then totals. A text that begins to the left of its
    // column would be cut off there.
    const std::pair<const char*, const char*> texts[] = {
        {"whole", "-2147483647"},         {"large", "-8888888888888888888"}, {"amount", "-9,999,999,999.99"},
        {"tiny", "-77,777,777,777.7777"}, {"weight", "-66666666666.6666"},   {"whole", "-6442450941"},
        {"amount", "-29,999,999,999.97"}};
    for (const char16_t* style : {u"tabular", u"grid", u"form", u"label", u"group", u"crosstab"}) {
        const std::u16string description = u"style(type=" + std::u16string(style) + u") orvex(units=1) group(1)";
        char16_t error[256];
        const char16_t* const syntax =
            vxSyntaxFromSQL(transaction, u"select * from widest", nullptr, description.c_str(), error);
        ASSERT_NE(syntax, nullptr) << toUtf8(error);
        const VX_HANDLE report = vxCompile(syntax, error, nullptr, nullptr);
        vxSyntaxFree(syntax);
        const VX_HANDLE frame = vxMakeWindow(u"", 1400, 900, vxDefaultProcedure);
        vxSetTrans(report, transaction);
        vxCreateWindow(u"", u"", 0x50000000, 0, 0, 1400, 900, frame, 1, nullptr, report);
        vxShowWindow(frame, 1);
        vxRetrieve(report, nullptr, 0);
        std::vector<Drawn> drawn;
        orvexDrawnTexts(
            report, 0, 0, 1400, 900,
            [](void* to, int x, int, const char16_t* text) {
                static_cast<std::vector<Drawn>*>(to)->push_back({x, toUtf8(text)});
            },
            &drawn);
        int found = 0;
        for (const auto& [column, text] : texts)
            for (const Drawn& each : drawn) {
                if (each.text != text) continue;
                ++found;
                EXPECT_GE(each.x, std::stoi(describe(report, std::string(column) + ".x"))) << toUtf8(style) << text;
            }
        // SQLite does not report how many digits a number has. So the column `large` can be too narrow there, and show
        // # instead of its value.
        const bool isSqlite = parameters.vendor == u"SQLite";
        EXPECT_GE(found, isSqlite ? 4 : 5) << toUtf8(style);
        vxDestroyWindow(frame);
    }
    vxTransDisconnect(transaction);
}

ON_ALL_DATABASES(WidestValues);

}  // namespace
