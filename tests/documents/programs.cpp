// Documents that programs draw, open and fill.
#include "orvex/changes.h"
#include "orvex/control.h"
#include "orvex/documents.h"
#include "orvex/items.h"
#include "orvex/paint.h"
#include "orvex/report.h"
#include "tests/person.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <functional>

using testing::HasSubstr;

namespace {

constexpr const char16_t* definition =
    u"release 10; orvex(units=1) detail(height=60)"
    u" table(column=(type=char(9) name=kind dbname=\"kind\") column=(type=number name=sold dbname=\"sold\")"
    u" column=(type=blob name=letter dbname=\"letter\"))"
    u" data(\"Pear\", 2, \"Apple\", 1, \"Pear\", 3)"
    u" column(band=detail id=1 x=\"120\" y=\"0\" width=\"50\" height=\"50\")"
    u" tableblob(band=detail id=3 x=\"0\" y=\"0\" width=\"50\" height=\"50\" table=\"t\" keyclause=\"1 = 1\""
    u" oleclass=\"Letter\" clientname=\"kind\")"
    u" ole(name=chart band=detail x=\"60\" y=\"0\" width=\"50\" height=\"50\" clientname=\"Sales\" binaryindex=1"
    u" target=\"kind, sum(sold for object)\" groupby=\"kind\")";

struct Heard {
    std::string opened, tabText, richText;
    int drawn = 0;
} heard;

std::string bytesOf(const VX_DOCUMENT& document) {
    return {static_cast<const char*>(document.bytes), static_cast<std::size_t>(document.size)};
}

int draw(VX_HANDLE, const VX_DOCUMENT* document, uint32_t* pixels, int width, int height) {
    if (bytesOf(*document) != "filled") return 0;
    ++heard.drawn;
    std::fill_n(pixels, width * height, 0xFF0000FF);
    return 1;
}
int open(VX_HANDLE report, const VX_DOCUMENT* document) {
    heard.opened = toUtf8(document->name) + ", " + toUtf8(document->oleClass) + ", " + toUtf8(document->type);
    vxSetItemBytes(report, document->row, 3, "Dear", 4);
    return 1;
}
const void* fill(VX_HANDLE, const VX_DOCUMENT*, const VX_DOCUMENT_DATA* data, int32_t* size) {
    heard.tabText = toUtf8(data->tabText);
    heard.richText = data->richText;
    *size = 6;
    return "filled";
}

TEST(Documents, belongToTheProgramThatKnowsThem) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    ASSERT_TRUE(report);
    vxInstanceInit(report);
    const VX_DOCUMENT_FUNCTIONS functions = {draw, open, fill, 1};
    ASSERT_EQ(vxSetDocumentFunctions(report, &functions), 0);

    EXPECT_EQ(vxOleActivateItem(report, 4, 3, 0), -1);
    EXPECT_EQ(vxOleActivateItem(report, 2, 1, 0), -2);  // a text
    EXPECT_EQ(vxOleActivateItem(report, 2, 2, 0), -5);  // nothing shows it
    EXPECT_EQ(vxOleActivateItem(report, 2, 4, 0), -2);
    EXPECT_EQ(vxOleActivateItem(report, 2, 3, 0), 0);
    EXPECT_EQ(heard.opened, "Apple, Letter, ");
    char letter[9] = "";
    EXPECT_EQ(vxGetItemBytes(report, 2, 3, letter, 8, 0), 4);
    EXPECT_STREQ(letter, "Dear");
    EXPECT_EQ(vxGetItemStatus(report, 2, 3, 0), 1);

    ASSERT_EQ(vxSetObjectBytes(report, u"chart", "empty", 5), 0);
    const VX_HANDLE device = vxCreateDC(200, 200);
    vxPaintDC(report, device, 0, 0, 200, 200);
    EXPECT_EQ(heard.tabText, "\"kind\"\t\"sum(sold for object)\"\r\n\"Apple\"\t1\r\n\"Pear\"\t5\r\n");
    EXPECT_THAT(heard.richText,
                HasSubstr(" \\cellx1157 \\cellx2657 \\pard\\plain \\intbl \\f4\\fs20 Apple\\cell 1\\cell "
                          "\\pard \\intbl \\row \\trowd "));
    EXPECT_EQ(heard.drawn, 3);
    EXPECT_EQ(vxGetDCPixels(device)[25 * 200 + 85], 0xFF0000FF);
    vxDeleteDC(device);
    vxFree(report);
}

// The desktop knows a program for this type, which writes into the file at once.
TEST(Documents, comeBackFromTheDesktop) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_desktop";
    std::filesystem::create_directories(folder / "applications");
    std::ofstream(folder / "editor") << "#!/bin/sh\nprintf 'Dear Sir' >\"$1\"\n";
    std::filesystem::permissions(folder / "editor", std::filesystem::perms::owner_all);
    std::ofstream(folder / "applications/editor.desktop")
        << "[Desktop Entry]\nType=Application\nName=Editor\nMimeType=text/plain;\nExec=" << (folder / "editor").string()
        << " %f\n";
    std::ofstream(folder / "applications/mimeapps.list") << "[Default Applications]\ntext/plain=editor.desktop\n";
    setenv("XDG_DATA_HOME", folder.c_str(), 1);
    setenv("XDG_CONFIG_HOME", (folder / "applications").c_str(), 1);
    onDisplay("300x200", [](RealDisplay&) {
        const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
        const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
        const VX_HANDLE window =
            vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr, report);
        ASSERT_TRUE(window);
        vxShowWindow(frame, 1);
        void* changes = nullptr;
        const std::function<void()> ways[] = {[&] { vxGetChanges(report, &changes, nullptr); },  // the rows are taken
                                              [&] { vxSetFocus(frame), vxSetFocus(window); }};   // the person is back
        for (int row = 1; row <= 2; ++row) {
            vxSetItemBytes(report, row, 3, "Dear", 4);
            vxSetItemStatus(report, row, 0, 0, 0);
            ASSERT_EQ(vxOleActivateItem(report, row, 3, 0), 0);
            char letter[9] = "";
            for (int tenth = 0; tenth < 300 && std::string(letter) != "Dear Sir"; ++tenth) {
                usleep(100000);
                ways[row - 1]();
                vxGetItemBytes(report, row, 3, letter, 8, 0);
            }
            EXPECT_STREQ(letter, "Dear Sir");
            EXPECT_EQ(vxGetItemStatus(report, row, 3, 0), 1);
        }
        vxDestroyWindow(frame);
    });
    std::filesystem::remove_all(folder);
}

}  // namespace
