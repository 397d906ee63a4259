// Numbers as users type them in regions where a point separates thousands
#include "engine/data/query/criterion.h"
#include "orvex/current_item.h"
#include "orvex/import.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

// Checks how numbers written with points and commas are read when the settings make the comma the
// decimal sign and the point the thousands separator. The tests compile a small report definition,
// put text into it by editing an item, by entering a query condition or by importing rows, and
// compare the resulting doubles. The settings are chosen before the report is compiled, and
// useSettings is called again at the end of each test, after the last report is freed.
TEST(TypedNumbers, areReadWithTheSeparatorsOfTheRegion) {
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    // The digits after the point decide. Three digits make a thousands group, so "15.000" is
    // 15000, while two make a fraction, so "12.50" is 12.5. "0.125" is a fraction in spite of its
    // three digits, and decimal(2) rounds it to 0.13.
    const struct {
        const char16_t* typed;
        double price;
    } cases[] = {{u"1.500", 1500}, {u"1.500,25", 1500.25}, {u"15.000", 15000},
                 {u"12.50", 12.5}, {u"0.125", 0.13},       {u"1,5", 1.5}};
    for (const char16_t* edit : {u"", u"edit.format=\"#,##0.00\"", u"editmask.mask=\"#,##0.00\""}) {
        for (const auto& [typed, price] : cases) {
            // The validation also checks that expressions keep the point as decimal sign:
            // number('1.500') must be 1.5 there, which string() writes as '1,5'. If it were read
            // as 1500, the rule would fail and the text would not be accepted. data(7) supplies
            // the row that is edited.
            const std::u16string definition =
                u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
                u"table(column=(type=decimal(2) name=price dbname=\"price\""
                uR"( validation="number(gettext()) > 0 and string(number('1.500')) = '1,5'")) data(7))"
                uR"(column(band=detail id=1 x="0" y="0" width="80" height="18" tabsequence=10 )" +
                std::u16string(edit) + u")";
            const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
            vxInstanceInit(report);
            vxSetCurrentRowCol(report, 1, 1);
            vxSetCurrentText(report, typed);
            // The typed text reaches the item only when it is accepted, so this must come before
            // the value is read.
            EXPECT_EQ(vxOpAcceptText(report), 1);
            double stored = 0;
            vxGetItemDouble(report, 1, 1, &stored, 0, 0);
            EXPECT_EQ(stored, price) << toUtf8(typed) << " " << toUtf8(edit);
            vxFree(report);
        }
    }
    useSettings(u"");
}

// In query mode, a condition is stored as a text, and this text must later be read as the number that the user meant.
// The typed "1.500" means 1500 in this region. But "2.500" means 2.5, because it is the code of "Light" in the
// definition, where a point is always the decimal sign.
TEST(TypedNumbers, keepTheirValueInConditions) {
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    const VX_HANDLE report = vxCompile(
        u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
        uR"(table(column=(type=number name=price dbname="price" values="Light~t2.500/") retrieve="select price from )"
        u"t\")"
        uR"(column(band=detail id=1 x="0" y="0" width="80" height="18" tabsequence=10 ddlb.allowedit=yes))",
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    vxStgFree(report, vxModify(report, u"orvex.querymode=yes"));
    // The text that is kept must follow the region. "12.50" becomes "12,50", and the code "2.500"
    // becomes "2,500", since with its point it would be read back as 2500. "1.500" already means
    // 1500 and stays as it is.
    const struct {
        const char16_t* typed;
        double price;
        const char16_t* shown;
    } cases[] = {{u"1.500", 1500, u"1.500"},       {u"> 1.500,25", 1500.25, u"> 1.500,25"},
                 {u"<> 12.50", 12.5, u"<> 12,50"}, {u"in (1.5)", 1.5, u"in (1,5)"},
                 {u"-1,5", -1.5, u"-1,5"},         {u"2.500", 2.5, u"2,500"}};
    for (const auto& [typed, price, shown] : cases) {
        vxSetCurrentRowCol(report, 1, 1);
        vxSetCurrentText(report, typed);
        EXPECT_EQ(vxOpAcceptText(report), 1) << toUtf8(typed);
        // The condition is the first line of the data, up to the carriage return. kept only points
        // into rows, so rows must not be freed before the last use of kept.
        const char16_t* const rows = vxDescribe(report, u"orvex.data");
        const std::u16string_view kept = std::u16string_view(rows).substr(0, std::u16string_view(rows).find(u'\r'));
        EXPECT_EQ(kept, shown) << toUtf8(kept);
        const auto criterion = readCriterion(kept, ColumnType::number, false);
        // This has to be an ASSERT, because the next line reads the first value without checking
        // that there is one.
        ASSERT_TRUE(criterion && criterion->values.size() == 1) << toUtf8(kept);
        EXPECT_EQ(std::get<double>(criterion->values[0].value), price) << toUtf8(typed);
        vxStgFree(report, rows);
    }
    vxFree(report);
    useSettings(u"");
}

// Imported numbers are read as if the user had typed them. Only CSV files have a decimal point in every region.
TEST(TypedNumbers, canBeImportedWithTheSeparatorsOfTheRegion) {
    useSettings(u"[intl]\nsDecimal=,\nsThousand=.");
    const VX_HANDLE report = vxCompile(
        uR"(release 10; table(column=(type=number name=price dbname="price"))"
        uR"( column=(type=number name=weight dbname="weight" values="Light~t2.500/")))",
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    const std::u16string rows = u"1.500\tLight\n12.50\t1.500";
    const std::string file = testing::TempDir() + "sheet";
    for (const char* extension : {".txt", ".csv"}) {
        std::string text = toUtf8(rows);
        // The comma can separate the columns here because none of the numbers contains one.
        if (extension[1] == 'c') std::ranges::replace(text, '\t', ',');
        std::ofstream(file + extension) << text;
    }
    const std::u16string name(file.begin(), file.end()), sheet = name + u".txt", values = name + u".csv";
    setClipboardText(rows);
    // light is the price expected in the row with "Light", and price is the weight expected in the
    // second row. Both are written as "1.500".
    const struct {
        const char16_t* source;
        int format;
        double light, price;
    } sources[] = {{nullptr, VX_IMPORT_FROM_CLIPBOARD, 1500, 1500},
                   {rows.c_str(), VX_IMPORT_FROM_STRING, 1500, 1500},
                   {sheet.c_str(), VX_IMPORT_BY_ENDING, 1500, 1500},
                   // CSV files are written by programs, with a decimal point
                   {values.c_str(), VX_IMPORT_BY_ENDING, 1.5, 1.5}};
    for (const auto& [source, format, light, price] : sources) {
        // Rows from the previous source must be gone, so that rows 1 and 2 are those of this
        // import.
        vxOpReset(report);
        const VX_IMPORT_REQUEST request = {.source = source, .format = format};
        EXPECT_EQ(vxOpImportFile(report, &request), 2);
        const double expected[][2] = {{light, 2.5}, {12.5, price}};
        for (int row = 1; row <= 2; ++row) {
            for (int column = 1; column <= 2; ++column) {
                double value = 0;
                vxGetItemDouble(report, row, column, &value, 0, 0);
                EXPECT_EQ(value, expected[row - 1][column - 1]) << format << ' ' << row << ' ' << column;
            }
        }
    }
    vxFree(report);
    useSettings(u"");
}

// In regions where a point separates thousands, 1.234 in a CSV file has two meanings: programs write a fraction like
// this, and spreadsheets a whole number. So columns for whole numbers refuse it.
TEST(TypedNumbers, areRefusedInWholeNumberColumnsIfAmbiguous) {
    constexpr int refused = -4;
    // Only a single point before exactly three digits is ambiguous. "12.50" must be a fraction,
    // which a long column cuts to 12, and the two points in "1.234.567" must separate thousands.
    // In the last case the region has another thousands separator, so the point can only be a
    // decimal sign.
    const struct {
        const char16_t* region;
        const char16_t* type;
        const char16_t* written;
        double value;
    } cases[] = {
        {u"sDecimal=,\nsThousand=.", u"long", u"1.234", refused},
        {u"sDecimal=,\nsThousand=.", u"decimal(0)", u"-1.234", refused},
        {u"sDecimal=,\nsThousand=.", u"long", u"12.50", 12},
        {u"sDecimal=,\nsThousand=.", u"ulong", u"1.234.567", 1234567},
        {u"sDecimal=,\nsThousand=.", u"decimal(2)", u"1.234", 1.23},
        {u"sDecimal=,\nsThousand=\u202F", u"long", u"1.234", 1},
    };
    for (const auto& [region, type, written, value] : cases) {
        useSettings(std::u16string(u"[intl]\n") + region);
        const std::u16string definition =
            std::u16string(u"release 10; table(column=(type=") + type + uR"( name=a dbname="a")))";
        const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        const VX_IMPORT_REQUEST request = {.source = written, .format = VX_IMPORT_FROM_STRING | VX_IMPORT_CSV};
        const int came = vxOpImportFile(report, &request);
        // read starts as the result of the import and is replaced by the stored number only if one
        // row came in. So a single comparison covers both outcomes: -4 for a refused text, or the
        // value.
        double read = came;
        if (came == 1) vxGetItemDouble(report, 1, 1, &read, 0, 0);
        EXPECT_EQ(read, value) << toUtf8(type) << ' ' << toUtf8(written);
        vxFree(report);
    }
    useSettings(u"");
}
