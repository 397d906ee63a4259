// The user corrects one character of a value. Afterwards, the stored value must be the one that the field shows, unless
// a message says that it is refused. A value that is copied into the same column of another row must not change.
#include "tests/edit/corrections.h"
#include "orvex/import.h"
#include "orvex/properties.h"
#include "orvex/rows.h"
#include "platform/settings/regional.h"
#include "platform/windows/queue.h"
#include "tests/edit/form.h"

#include <gtest/gtest.h>

#include <vector>

// Each correction is tried in 88 ways for each region: in a letter or not, with or without Delete,
// with or without a typed "2", at 11 cursor positions. Where nothing is deleted or typed, the
// value must survive a mere visit of the cursor.
TEST(Corrections, storeWhatTheFieldShows) {
    withoutDisplay([&] {
        int taken = 0;
        for (const char* const region : correctedIn) {
            const DesktopIn here(region);
            for (const auto& [type, look, value] : corrections)
                for (const bool isLetter : {false, true})
                    for (const bool deletes : {false, true})
                        for (const char16_t* const types : {u"", u"2"})
                            for (std::size_t at = 0; at < 11; ++at) {
                                const OpenForm form({type, look}, value, isLetter);
                                press({"End", "Home"});
                                for (std::size_t i = 0; i < at; ++i) press({"Right"});
                                if (deletes) press({"Delete"});
                                orvexType(types);
                                // The declarations are evaluated from left to right, so the text
                                // on display is read before entered() is called. The order matters
                                // if entering the value changes what the field shows.
                                const std::string seen = form.seen(), stored = form.entered();
                                if (seen.empty() || stored == refused) continue;
                                // Empty fields and refused values are skipped above. This count
                                // keeps the test from passing when nearly everything is skipped.
                                ++taken;
                                EXPECT_TRUE(isWhatStandsThere(stored, seen, look))
                                    << region << ", " << type << " " << look << (isLetter ? " in a letter: " : ": ")
                                    << seen << " became " << stored;
                            }
        }
        EXPECT_GT(taken, 4000);  // most of the changed texts are valid values, which are stored
    });
}

TEST(Copies, haveTheSameValueWhenPastedIntoAnotherRow) {
    // The codes are the two values of the `long` group below, so 12345 is shown as "Open" and -7
    // as "Paid" where the code table is in use.
    const char* const codes = "values=\"Open~t12345/Paid~t-7/\"";
    // Each value of a group is tried with each field of that group. Many looks show less than the
    // value holds: "dd.mm.yy" shows 1848-03-18 without its century, and "hh:mm" shows 17:45:23
    // without its seconds. The copy must still have the whole value.
    const struct {
        std::vector<const char*> values;
        std::vector<OpenForm::Field> fields;
    } cases[] = {
        {{"2024-11-23", "1947-05-08", "2055-02-03", "1848-03-18"},
         {{"date"},
          {"date", "editmask.mask=\"dd.mm.yy\""},
          {"date", "edit.format=\"m/d/yy\""},
          {"date", "edit.format=\"mm/yyyy\""},
          {"date", "ddlb.allowedit=yes format=\"dd/mm/yy\""}}},
        {{"2024-11-23 17:45:00", "1947-05-08 00:00:00", "2024-11-23 17:45:12.345"},
         {{"datetime"}, {"datetime", "editmask.mask=\"mm/dd/yy\""}, {"datetime", "edit.format=\"dd/mm/yyyy hh:mm\""}}},
        {{"17:45:23", "00:00:00", "09:05:00.25"},
         {{"time"}, {"time", "editmask.mask=\"hh:mm\""}, {"time", "edit.format=\"h:mm am/pm\""}}},
        {{"12345.67", "-0.125", "1e20", "0"},
         {{"number"},
          {"number", "editmask.mask=\"#,##0\""},
          {"number", "edit.format=\"#,##0.0;(#,##0.0)\""},
          {"number", "editmask.mask=\"0.0%\""},
          {"decimal(2)", "editmask.mask=\"#,##0.00\""},
          {"real", "ddlb.allowedit=yes format=\"$#,##0\""}}},
        {{"12345", "-7"},
         {{"long", "editmask.mask=\"#,##0\""},
          {"long", "ddlb.allowedit=yes", codes},
          {"long", "edit.codetable=yes", codes},
          {"long", "editmask.codetable=yes editmask.mask=\"###\"", codes}}},
        {{"\"2125551234\"", "\" a  b \"", "\"a~r~nb\"", "\"a~tb\"", "\"+49 170 55\""},
         {{"char(20)"},
          {"char(20)", "editmask.mask=\"(###) ###-####\""},
          {"char(20)", "edit.format=\"(@@@) @@@-@@@@\""},
          {"char(20)", "ddlb.allowedit=yes"}}},
    };
    withoutDisplay([&] {
        for (const char* const region : correctedIn) {
            const DesktopIn here(region);
            for (const auto& [values, fields] : cases)
                for (const char* const value : values)
                    for (const OpenForm::Field& field : fields) {
                        // The second row starts as null, so a paste that does nothing is noticed.
                        const OpenForm form(field, std::string(value) + ", null");
                        press({"Ctrl+A", "Ctrl+C"});
                        form.goToRow(2);
                        press({"Ctrl+A", "Ctrl+V"});
                        // goToRow counts rows from 1, but entered and stored count from 0. The
                        // copy is compared with what the first row really stores, not with the
                        // literal, which the type of the column may hold differently.
                        EXPECT_EQ(form.entered(1), form.stored(0)) << region << ", " << field.type << " " << field.look;
                    }
        }
    });
}

TEST(SelectedCells, canBeImportedAgainWithManyRegionalSettings) {
    // The texts contain what also separates cells and rows or encloses a cell: a line break, a
    // tab, a pair of quotes and a single quote at the beginning. The times go down to
    // microseconds.
    const char* const definition =
        R"(release 10; orvex(units=1) detail(height=20) table()"
        R"(column=(type=char(40) name=a dbname="a") column=(type=date name=b dbname="b") )"
        R"(column=(type=datetime name=c dbname="c") column=(type=time name=d dbname="d") )"
        R"(column=(type=decimal(2) name=e dbname="e")) data()"
        R"("two~r~nlines", 1812-01-02, 1947-05-18 10:20:30:000000, 08:05:00:000000, -1234.50, )"
        R"("~"Best~"~tflour", 2031-08-09, 2055-11-12 23:59:59:007000, 23:59:59:000000, 0.07, )"
        R"("~"Old box", 1899-12-30, 2031-08-09 00:00:00:123456, 00:00:00:000000, 1000000.00) )"
        R"(column(band=detail id=1 name=a x="0" y="0" width="9" height="9") )"
        R"(column(band=detail id=2 name=b x="10" y="0" width="9" height="9") )"
        R"(column(band=detail id=3 name=c x="20" y="0" width="9" height="9") )"
        R"(column(band=detail id=4 name=d x="30" y="0" width="9" height="9") )"
        R"(column(band=detail id=5 name=e x="40" y="0" width="9" height="9"))";
    // The answer is copied before it is released, since its memory belongs to the report's library
    // functions and must go back through vxStgFree.
    const auto describe = [](VX_HANDLE report, const char16_t* request) {
        const char16_t* const answer = vxDescribe(report, request);
        const std::u16string text = answer;
        vxStgFree(report, answer);
        return text;
    };
    std::vector<const char*> everywhere(std::begin(correctedIn), std::end(correctedIn));
    everywhere.insert(everywhere.end(), {"nl_NL", "pt_BR", "cs_CZ", "ko_KR", "fi_FI", "da_DK", "zh_CN"});
    for (const char* const region : everywhere) {
        const DesktopIn here(region);
        const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        const std::u16string before = describe(report, u"orvex.syntax.data");
        EXPECT_EQ(vxModify(report, u"orvex.selected=\"1/3/a/b/c/d/e\""), nullptr);
        // Rows 1 to 3 of the five columns come as text with tabs between the cells. The next check
        // demands the same year-month-day form in each region.
        const std::u16string cells = describe(report, u"orvex.selected.data");
        EXPECT_NE(cells.find(u"\t2031-08-09\t2055-11-12 23:59:59"), cells.npos) << region;
        // The rows are removed first, so the final comparison sees nothing but imported ones.
        // `cells` is a copy of its own and outlives them.
        vxOpReset(report);
        const VX_IMPORT_REQUEST request = {.source = cells.c_str(), .format = VX_IMPORT_FROM_STRING};
        // The line break inside the first cell must not count as the end of a row, or the result
        // would not be 3.
        EXPECT_EQ(vxOpImportFile(report, &request), 3) << region;
        EXPECT_EQ(toUtf8(describe(report, u"orvex.syntax.data")), toUtf8(before)) << region;
        vxFree(report);
    }
}
