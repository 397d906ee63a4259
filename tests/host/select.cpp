// The rows of a select, changed in the window that the command makes for them.
#include "host/select.h"

#include "host/report.h"
#include "orvex/control.h"
#include "tests/person.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

TEST(Selects, areSavedAsMeant) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_select";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const std::string database = (folder / "garden.db").string();
    const auto run = [&](const std::string& statements) {
        return std::system(("sqlite3 " + database + " \"" + statements + "\"").c_str());
    };
    ASSERT_EQ(run("create table plots (id integer primary key, tenant varchar(40), since date, seen datetime);"
                  "insert into plots values (7, 'Ann', '1926-04-03', '2026-04-03 10:20:30.5'), (9, 'Ben', null, null)"),
              0);
    withoutDisplay([&] {
        const std::string select = "select id, tenant, since, seen from plots";
        ReportFile report("rows", definitionOf(select, database));
        EXPECT_TRUE(report.faults().empty());
        report.connect(database);
        const VX_HANDLE frame = vxMakeWindow(u"", 600, 300, nullptr);
        const VX_HANDLE window =
            vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 600, 300, frame, 1, nullptr, report.handle());
        report.isShownIn(window);
        vxShowWindow(frame, 1);
        vxSetFocus(window);
        report.retrieve({});
        EXPECT_EQ(report.title(), "plots");
        // Who types at once renames nobody's plot. Days and moments stay as they are when somebody goes through them.
        playByScript(window, {{Step::text, "Anna"},
                              {Step::keys, "Tab Tab Tab"},
                              {Step::text, "Bert"},
                              {Step::keys, "Tab"},
                              {Step::text, "2026-12-31"},
                              {Step::click, "20 32"},
                              {Step::text, "3"},
                              // A new row may have a number of its own, or gets the next one.
                              {Step::keys, "Alt+N"},
                              {Step::text, "12"},
                              {Step::keys, "Tab"},
                              {Step::text, "Eva"},
                              {Step::keys, "Alt+N Tab"},
                              {Step::text, "Tom"}});
        EXPECT_TRUE(report.save());
        vxDestroyWindow(frame);
    });
    EXPECT_EQ(run("create table wanted as select * from plots limit 0;"
                  "insert into wanted values (7, 'Anna', '1926-04-03', '2026-04-03 10:20:30.5'),"
                  "(9, 'Bert', '2026-12-31', null), (12, 'Eva', null, null), (13, 'Tom', null, null);"
                  "select case when exists (select * from plots except select * from wanted)"
                  "  or (select count(*) from plots) <> 4 then abs(-9223372036854775808) end"),
              0);
    std::filesystem::remove_all(folder);
}
