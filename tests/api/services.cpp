// Tests the services, which are the functions in the table of orvex/services.h: what they return if there is no report,
// and what only they can do, because the library has no other function for it.
#include "orvex/services.h"

#include "orvex/columns.h"
#include "orvex/items.h"
#include "orvex/paint.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "tests/api/anything.h"

#include <gtest/gtest.h>
#include <sys/xattr.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <string>
#include <string_view>

namespace {

// All tests of this file share this one object. The table below is a reference into it, so the
// object has to be defined first: within a file, globals are initialised from top to bottom.
VX_SERVICES* const services = CreateExternalFunctions();
const VX_SERVICE_TABLE& table = *services->table;

// Compiles a report with two rows: "Apple" with a stock of 30, and "Plum" with null. Column 1 is
// fruit, a text, and column 2 is stock, a number. The first argument is put inside orvex(...), the
// second inside table(...) after the columns, so both must be valid there. The caller has to free
// the report with vxFree.
VX_HANDLE open(const std::u16string& attributes, const std::u16string& more = u"") {
    const VX_HANDLE report = vxCompile(
        (u"release 10; orvex(units=1 " + attributes +
         u") detail(height=20)"
         uR"(table(column=(type=char(10) name=fruit dbname="fruit") column=(type=long name=stock dbname="stock"))" +
         more +
         uR"() data("Apple", 30, "Plum", null))"
         uR"(column(name=fruit band=detail id=1 x="0" y="0" width="30" height="9" format="(@@@) @@"))")
            .c_str(),
        nullptr, nullptr, nullptr);
    EXPECT_EQ(table.InitInstance(services, report), 1);
    return report;
}

// Calls a service of any signature. The compiler deduces the parameter types from the function
// pointer, and the one Anything is cast to each of them in turn. So a new service in the list
// needs no call of its own here.
template <class... Arguments>
intptr_t callService(intptr_t (*service)(VX_SERVICES*, Arguments...), Anything anything) {
    return service(services, static_cast<Arguments>(anything)...);
}

TEST(Services, failIfThereIsNoReport) {
    // The handle comes from a report that did exist, so the services get one that was valid once
    // and not just an invented number.
    const VX_HANDLE gone = open(u"");
    vxFree(gone);
    // These services return 1 although the report does not exist. They need no report, or their result says that there
    // is none.
    const std::set<std::string_view> handled = {"CreateControlEx",
                                                "CreateControl",
                                                "LoadLibraryEntry",
                                                "LoadFile",
                                                "Compile",
                                                "IsInstanceAlive",
                                                "SetEventFlags",
                                                "FreePoolMemory",
                                                "InfoResourceNames",
                                                "DefaultArgs",
                                                "FreePoolMemoryIfSet",
                                                "OleDeactivate",
                                                "GetColumnNumber",
                                                "GetDBErrorLength",
                                                "GetColumnFormatLength",
                                                "GetColumnType",
                                                "GetItemLength",
                                                "GetCurrentTextLength",
                                                "GetDBvendorLength",
                                                "GetDBlogidLength",
                                                "GetDBlogpassLength",
                                                "GetDBserverLength",
                                                "GetDBdatabaseLength",
                                                "GetDBuseridLength",
                                                "GetDBdatabasepassLength",
                                                "GetDBparmLength",
                                                "GetColumnValidationLength",
                                                "GetColumnValueLength",
                                                "SetVureDirudWindowBehavior",
                                                "GetLibraryEntryListLength",
                                                "GetLibraryEntryList",
                                                "GetLibraryDirectoryLength",
                                                "GetLibraryDirectory",
                                                "GetEditControl",
                                                "GetControlCreateInfo",
                                                "SyntaxFromSQLForTrans",
                                                "SyntaxFromSQL"};
    // The codes that the listed services store in their result. A service that is not in this map
    // must store -5, if it stores anything.
    const std::map<std::string_view, intptr_t> codes = {
        {"IsInstanceAlive", 0},       {"GraphObjectHasGraph", -13}, {"GetDataSourceKind", -13},
        {"SetDataBlob", -1},          {"GetDataBlob", -5},          {"GenerateScriptFile", -1},
        {"GetItemText", -5},          {"GetItemTextByWindow", -5},  {"GetItemTextComputed", -5},
        {"GetItemFormattedText", -5}, {"OleDeactivate", 0}};
    // A mark for "not written". It differs from each code expected here, so a result that is still
    // 77 shows that the service has left it alone, and then it is not compared.
    constexpr intptr_t nothing = 77;
// The list calls this macro with the name of each service and further arguments, which are ignored
// here. The name serves twice: as the member of the table and, through #name, as the key of the
// two collections. GetItemText is an exception because it returns the code -5 itself, where others
// return 0 or 1.
#define VX_SERVICE(name, ...)                                                                                     \
    {                                                                                                             \
        intptr_t result = nothing;                                                                                \
        const intptr_t answer = callService(table.name, {gone, &result});                                         \
        EXPECT_EQ(answer, std::string_view(#name) == "GetItemText" ? -5 : int{handled.contains(#name)}) << #name; \
        if (result != nothing) { EXPECT_EQ(result, codes.contains(#name) ? codes.at(#name) : -5) << #name; }      \
    }
    VX_SERVICE_LIST(VX_SERVICE)
#undef VX_SERVICE
    table.SetVureDirudWindowBehavior(services, 1, nullptr);
    // These two take nothing but the services, so there is no report whose absence could matter.
    EXPECT_EQ(table.SharedLibraryHook(services), 1);
    EXPECT_EQ(table.Release(services), 1);
}

// Converts each text to a decimal and back. A decimal keeps 18 places: 0.1234567890123456789 has
// 19, so it is rounded to 0.123456789012345679 and reported as not exact. An empty expected text
// stands for input that gives no number, such as a word or 32 digits.
TEST(Services, convertTextsToDecimals) {
    const struct {
        const char16_t *text, *made;
        int isExact;
    } cases[] = {
        {u"1.25", u"1.25", 1},
        {u"-0.50", u"-0.50", 1},
        {u"1234567890123.000000000000000001", u"1234567890123.000000000000000001", 1},
        {u"0.1234567890123456789", u"0.123456789012345679", 0},
        {u"12", u"12", 1},
        {u"twelve", u"", 0},
        {u"12345678901234567890123456789012", u"", 0},
    };
    for (const auto& [text, made, expected] : cases) {
        VX_DECIMAL decimal{};
        // Starts with 7, which is neither of the expected values, so the comparison also proves
        // that the service has written its answer.
        int isExact = 7, isDone = 0;
        char16_t written[40] = u"";
        // The service returns 1 even for a text that is no number. Only isExact tells the caller,
        // so both have to be looked at.
        EXPECT_EQ(table.TextToDecimal(services, text, &decimal, &isExact), 1);
        EXPECT_EQ(isExact, expected) << std::string(text, text + std::char_traits<char16_t>::length(text));
        // Without a number there is nothing to convert back. The buffer then stays empty, which
        // equals the empty expected text in the comparison below.
        if (*made) {
            EXPECT_EQ(table.DecimalToText(services, &decimal, written, &isDone), 1);
            EXPECT_EQ(isDone, 1);
        }
        EXPECT_EQ(std::u16string(written), made);
    }
    // Null pointers are the case in which the service itself returns 0.
    EXPECT_EQ(table.TextToDecimal(services, nullptr, nullptr, nullptr), 0);
}

// The same files are listed twice, under two folder names. While the name ends in .KRL, only the
// .orvex files count. After the renaming the .vxo files count too, which adds plums. Apples exists
// with both endings but is listed once. The names come sorted and without their endings, and
// notes.txt never appears.
TEST(Services, listTheReportsInALibrary) {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "orvex_services.KRL";
    // A run that was broken off may have left files here, which would appear in the lists.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directory(folder);
    for (const char* name : {"pears.orvex", "apples.orvex", "apples.vxo", "plums.vxo", "notes.txt"})
        std::ofstream(folder / name) << "x";
    const std::string comment = "Sweet\nand\tround", file = folder / "apples.orvex";
    // Not every file system accepts extended attributes. If this one refuses, the test goes on and
    // expects an empty comment further down.
    const bool takesComments = setxattr(file.c_str(), "user.xdg.comment", comment.data(), comment.size(), 0) == 0;
    // Asks for the length first and then for the text, as a caller does who has to reserve memory.
    // The room includes the final zero: with 5, four characters fit ("appl"), and with 1 none. The
    // announced length may be larger than the text but never smaller.
    const auto ask = [](const std::filesystem::path& library, auto length, auto text, int room) {
        int characters = -1;
        char16_t answer[200] = u"?";
        EXPECT_EQ(length(services, library.u16string().c_str(), &characters), 1);
        EXPECT_EQ(text(services, library.u16string().c_str(), answer, room), 1);
        EXPECT_GE(characters, static_cast<int>(std::u16string_view(answer).size()));
        return std::u16string(answer);
    };
    EXPECT_EQ(ask(folder, table.GetLibraryEntryListLength, table.GetLibraryEntryList, 200), u"apples\tpears");
    EXPECT_EQ(ask(folder, table.GetLibraryEntryListLength, table.GetLibraryEntryList, 5), u"appl");
    EXPECT_EQ(ask(folder, table.GetLibraryEntryListLength, table.GetLibraryEntryList, 1), u"");
    const std::u16string lines = ask(folder, table.GetLibraryDirectoryLength, table.GetLibraryDirectory, 200);
    // The date differs from run to run, but its width does not. A sample with the same layout
    // gives the place where the comment starts: 7 characters for the name and its tab, 19 for date
    // and time, and 1 for the second tab, so 27.
    const std::size_t place = std::u16string_view(u"apples\t12/31/2003 23:59:59\t").size();
    // The line break and the tab of the comment must have become spaces, because these characters
    // separate the lines and fields of the list.
    EXPECT_EQ(lines.substr(place, lines.find(u'\r') - place), takesComments ? u"Sweet and round" : u"");
    // Two reports need one line break between them. A second one would mean a break at the end, or
    // one left over from the comment.
    EXPECT_EQ(std::ranges::count(lines, u'\n'), 1);

    const std::filesystem::path other = folder.parent_path() / "orvex_services";
    std::filesystem::remove_all(other);
    // Only the name of the folder changes, so any difference in the next list comes from the
    // missing ending.
    std::filesystem::rename(folder, other);
    EXPECT_EQ(ask(other, table.GetLibraryEntryListLength, table.GetLibraryEntryList, 200), u"apples\tpears\tplums");
    std::filesystem::remove_all(other);
    // Starts with 5 to show that the service sets the length to 0 when it fails, here because the
    // folder has just been removed.
    int length = 5;
    EXPECT_EQ(table.GetLibraryDirectoryLength(services, other.u16string().c_str(), &length), 0);
    EXPECT_EQ(length, 0);
}

// Each case gives the attributes of a report and the codes expected for it. The second case is the
// only one with a retrieve statement and a table to update, and so the only one with another data
// source and the only updatable one.
TEST(Services, returnTheKindOfAReport) {
    const struct {
        const char16_t *attributes, *table;
        intptr_t presentation, source, isUpdatable;
    } cases[] = {
        {u"", u"", 1, 1, 0},
        {u"processing=1", u" retrieve=\"SELECT fruit, stock FROM fruits\" update=\"fruits\"", 2, 2, 1},
        {u"processing=2", u"", 6, 1, 0},
    };
    for (const auto& [attributes, more, presentation, source, isUpdatable] : cases) {
        const VX_HANDLE report = open(attributes, more);
        intptr_t result = -1;
        table.GetPresentationCode(services, report, &result);
        EXPECT_EQ(result, presentation);
        table.GetDataSourceKind(services, report, &result);
        EXPECT_EQ(result, source);
        table.IsUpdatable(services, report, &result);
        EXPECT_EQ(result, isUpdatable);
        table.GetChildKind(services, report, &result);
        EXPECT_EQ(result, 0);
        uint32_t style = 0;
        table.GetStyle(services, report, &style, 0);
        EXPECT_EQ(style, 0x400u);
        // This structure is both input and output: the service has to keep the style bits given
        // here and add its own. None of the added bits overlaps with 0x801, so the sum below
        // equals their combination.
        VX_CONTROL_INFO info{.style = 0x801};
        table.GetControlCreateInfo(services, report, &info);
        EXPECT_EQ(info.style, 0x801u + 0x1000 + 0x100000 + 0x6000000);
        EXPECT_EQ(info.extendedStyle, 0x6000u);
        EXPECT_EQ(info.report, report);
        vxFree(report);
    }
}

TEST(Services, returnItemsAsTexts) {
    const VX_HANDLE report = open(u"");
    // Reads an item through one of the services that answer with either a pointer or a negative
    // code in the same integer. A code becomes a digit, so that texts and failures can be compared
    // alike: -4 gives "4". A text belongs to the caller, so it is copied before it is given back
    // with FreeInstanceMemory.
    const auto read = [&](auto service, int row, int column) {
        intptr_t answer = 0;
        service(services, report, row, column, 0, 0, &answer);
        if (answer < 0) return std::u16string(1, static_cast<char16_t>(u'0' - answer));
        const auto* text = reinterpret_cast<const char16_t*>(answer);
        std::u16string copy = text;
        EXPECT_EQ(table.FreeInstanceMemory(services, report, text), 1);
        return copy;
    };
    EXPECT_EQ(read(table.GetItemText, 1, 1), u"Apple");
    // Each @ of the format takes one character of "Apple": three go between the brackets, and two
    // follow after the space.
    EXPECT_EQ(read(table.GetItemFormattedText, 1, 1), u"(App) le");
    // Column 2 holds the number 30 here, and the service answers with -4 for it.
    EXPECT_EQ(read(table.GetItemFormattedText, 1, 2), u"4") << "no text";
    EXPECT_EQ(read(table.GetItemText, 9, 1), u"1") << "no such row";
    const std::u16string longer(500, u'x');  // longer than the column and its object allow
    // Column fruit is declared as char(10), yet all 500 characters must come back. The computed
    // field joins the text to itself, so its answer has 1000.
    vxSetItemString(report, 1, 1, longer.c_str());
    vxModify(report,
             uR"(create compute(name=twice band=detail expression="fruit + fruit" x="0" y="0" width="9" )"
             uR"(height="9"))");
    EXPECT_EQ(read(table.GetItemTextComputed, 1, vxGetColumnNumber(report, u"twice")), longer + longer);
    vxFree(report);
}

// Moves the rows of one report to another through a block of bytes. The first report has one row
// left after the deletion and the second has two. A count of 1 afterwards shows that the rows were
// replaced, since adding would give 3.
TEST(Services, copyRowsAsBytes) {
    const VX_HANDLE report = open(u""), other = open(u"");
    vxOpDeleteRow(report, 1);
    void* bytes = nullptr;
    int length = 0;
    intptr_t result = -9;
    EXPECT_EQ(table.GetDataBlob(services, report, &bytes, &length, &result), 1);
    EXPECT_EQ(result, 0);
    EXPECT_EQ(table.SetDataBlob(services, other, bytes, length, &result), 1);
    EXPECT_EQ(result, 0);
    EXPECT_EQ(vxOpRowCount(other), 1);
    // Half of the block cannot be read as rows. The service then returns 0 and also sets the
    // result to -1, which was 0 from the call before.
    EXPECT_EQ(table.SetDataBlob(services, other, bytes, length / 2, &result), 0) << "damaged";
    EXPECT_EQ(result, -1);
    // The block is given back through the report that made it. This has to wait until the last
    // SetDataBlob and come before that report is freed.
    table.FreeInstanceMemory(services, report, bytes);
    vxFree(report);
    vxFree(other);
}

TEST(Services, paintWithinARectangle) {
    const VX_HANDLE report = open(u"color=255"), picture = vxCreateDC(40, 40);
    const VX_RECTANGLE area = {10, 10, 30, 30};
    EXPECT_EQ(table.PaintToDC(services, report, picture, &area), 1);
    const uint32_t* const pixels = vxGetDCPixels(picture);
    // Pixels lie row by row, so the index is y * 40 + x. Point (5, 5) is outside the rectangle and
    // stays white. Point (11, 29) is in its last row and has the background colour: 255 is red in
    // a report, where red is the lowest byte, while a pixel holds red above green and blue.
    EXPECT_EQ(pixels[5 * 40 + 5], 0xFFFFFFFF);
    EXPECT_EQ(pixels[29 * 40 + 11], 0xFFFF0000);
    vxDeleteDC(picture);
    vxFree(report);
}

}  // namespace
