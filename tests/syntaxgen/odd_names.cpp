// Tables from spreadsheets have columns with names such as "Tel.". The values must be saved in the right columns.
#include "orvex/database.h"
#include "orvex/items.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/syntax.h"
#include "orvex/transaction.h"
#include "platform/db/sql_text.h"
#include "tests/platform/db/databases.h"

#include <utility>
#include <vector>

namespace {

// Saves changed, deleted and inserted rows through a generated report whose table and columns have
// odd names, then reads the table back with plain selects. The fixture's connection creates the
// table and checks the result, while the report works on a second connection, so both sides must
// commit before the other one looks. Each saved text contains the name of its own column, which
// reveals a value that landed in the wrong one.
class OddNames : public DatabaseTest {};

TEST_P(OddNames, valuesAreSavedInTheRightColumns) {
    // The first name becomes the integer key. The others hold their own name with up to four
    // characters in front, so a name may have at most 16 characters to fit varchar(20).
    std::vector<std::u16string> names = {u"Nr.", u"Tel.", u"Tel. home", u"First name", u"a.b",
                                         u"[x]", u"No#",  u"a@b",       u"$c",         u"say \"hi\""};
    if (!isMariadb()) names.push_back(u"Phone ");  // MariaDB refuses this name
    const std::u16string table = database->quotedName(quotedWith(u"Our members 1.2", u'"'));
    const auto quoted = [&](const std::u16string& name) { return database->quotedName(quotedWith(name, u'"')); };
    std::u16string columns;
    // Both tests of empty() see the text as it was before this name is appended, so only the first
    // column becomes the key and gets no comma.
    for (const std::u16string& name : names)
        columns += (columns.empty() ? u"" : u", ") + quoted(name) +
                   (columns.empty() ? u" integer primary key" : u" varchar(20)");
    create(table, columns);
    run(u"insert into " + table + u" (" + quoted(names[0]) + u") values (1), (2), (3)");
    database->commit();

    const std::u16string vendor(parameters.vendor.view()), server(parameters.server.view()),
        path(parameters.database.view());
    const VX_HANDLE transaction = vxTransConnect(vendor.c_str(), u"", u"", server.c_str(), path.c_str(), u"", u"", u"");
    char16_t error[256] = u"";
    const char16_t* const syntax =
        vxSyntaxFromSQL(transaction, (u"select * from " + table).c_str(), nullptr, nullptr, error);
    ASSERT_NE(syntax, nullptr) << toUtf8(error);
    const VX_HANDLE report = vxCompile(syntax, error, nullptr, nullptr);
    vxSyntaxFree(syntax);
    ASSERT_NE(report, 0) << toUtf8(error);
    vxInstanceInit(report);
    vxSetTrans(report, transaction);
    ASSERT_EQ(vxRetrieve(report, nullptr, 0), 3);
    // Fill the second row and change it again. Delete the third row, and insert a fourth one.
    const auto fill = [&](int row, const std::u16string& before) {
        // Index 0 is the key and is skipped. Report columns count from 1, so names[1], "Tel.",
        // goes to column 2.
        for (std::size_t i = 1; i < names.size(); ++i)
            vxSetItemString(report, row, static_cast<int>(i) + 1, (before + names[i]).c_str());
    };
    const auto save = [&] {
        EXPECT_EQ(vxOpUpdate(report, 1, 1), 0);
        EXPECT_EQ(vxTransCommit(transaction), 0);
        vxClearOriginalValues(report);
    };
    fill(2, u"");
    save();
    fill(2, u"my ");
    vxOpDeleteRow(report, 3);
    const double four = 4;
    // Two rows are left after the deletion, so the row with key 4 is not row 4. Its number must
    // come from the return value.
    const int added = vxOpInsertRow(report, 0, 0);
    vxSetItemDouble(report, added, 1, &four);
    fill(added, u"new ");
    save();
    vxFree(report);
    vxTransDisconnect(transaction);

    // Three rows, less the deleted one, plus the new one: the keys are now 1, 2 and 4.
    EXPECT_EQ(ask(u"select count(*) from " + table), "3");
    for (std::size_t i = 1; i < names.size(); ++i)
        for (const auto& [row, before] : {std::pair(u"2", u"my "), std::pair(u"4", u"new ")})
            EXPECT_EQ(
                ask(u"select " + quoted(names[i]) + u" from " + table + u" where " + quoted(names[0]) + u" = " + row),
                toUtf8(before + names[i]));
}

ON_ALL_DATABASES(OddNames);

}  // namespace
