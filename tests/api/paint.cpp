// Painting reports into pictures that a program has created, and the commands of an automated test tool.
#include "orvex/paint.h"

#include "orvex/control.h"
#include "orvex/devices.h"
#include "orvex/report.h"
#include "orvex/testing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <span>
#include <string>

namespace {

// The text starts at x 5 and the picture at x 100, so a strip 5 pixels wide contains neither.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) detail(height=20)"
    uR"(table(column=(type=char(10) name=fruit dbname="fruit"))data("Apple", "Plum"))"
    uR"(column(band=detail id=1 x="5" y="0" width="90" height="18"))"
    uR"(bitmap(band=detail filename="https://example.org/fruit.png" x="100" y="0" width="18" height="18"))";

// A new picture is entirely white, so each pixel of another value has been painted. The size must
// be width times height of the device.
int paintedPixels(VX_HANDLE device, int size) {
    const std::span pixels(vxGetDCPixels(device), std::size_t(size));
    return size - static_cast<int>(std::ranges::count(pixels, 0xFFFFFFFF));
}

int asked = 0;
// A local file takes the place of the download, so no network is needed. Its path is relative, so
// the test must run in the folder that contains tests.
int fetch(VX_HANDLE, const char16_t* address, char16_t* fileName, int size) {
    ++asked;
    EXPECT_EQ(std::u16string(address), u"https://example.org/fruit.png");
    const std::u16string_view name = u"tests/paint/boxes.png";
    EXPECT_GT(size, static_cast<int>(name.size()));
    std::ranges::copy(name, fileName);
    return 1;
}

TEST(Painting, drawsReportsIntoPicturesAndPdfFiles) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    constexpr int width = 200, height = 60;
    const VX_HANDLE device = vxCreateDC(width, height);
    ASSERT_TRUE(device);
    EXPECT_EQ(paintedPixels(device, width * height), 0);
    EXPECT_EQ(vxPaintDC(report, device, 0, 0, 5, height), 0);
    EXPECT_EQ(paintedPixels(device, width * height), 0) << "only the margin is painted";
    EXPECT_EQ(vxPaintDC(report, device, 0, 0, width, height), 0);
    // Counted before the callback is set, as the measure that the picture must exceed later.
    const int texts = paintedPixels(device, width * height);
    EXPECT_GT(texts, 50);

    EXPECT_EQ(vxSetWebLoadCallback(report, fetch), 0);
    vxPaintDC(report, device, 0, 0, width, height);
    vxPaintDC(report, device, 0, 0, width, height);
    EXPECT_EQ(asked, 1) << "it is kept";
    EXPECT_GT(paintedPixels(device, width * height), texts);

    const std::string path = testing::TempDir() + "painted.pdf";
    const VX_HANDLE page = vxOpenDevice(std::u16string(path.begin(), path.end()).c_str(), width, height);
    EXPECT_EQ(vxPaintDC(report, page, 0, 0, width, height), 0);
    // The device is closed before the size of its file is read.
    EXPECT_EQ(vxCloseDevice(page), 1);
    constexpr int emptyPage = 1000;
    EXPECT_GT(std::filesystem::file_size(path), emptyPage);

    EXPECT_EQ(vxDeleteDC(device), 1);
    // A deleted device is recognized: deleting it again gives 0, it has no pixels, and painting on
    // it gives -1.
    EXPECT_EQ(vxDeleteDC(device), 0);
    EXPECT_FALSE(vxGetDCPixels(device));
    EXPECT_EQ(vxPaintDC(report, device, 0, 0, width, height), -1);
    EXPECT_EQ(vxCreateDC(0, 5), 0u);
    EXPECT_EQ(vxCreateDC(1 << 20, 5), 0u);
    vxFree(report);
    EXPECT_EQ(vxSetWebLoadCallback(report, fetch), -5);
}

TEST(Automation, writesTheResultOfACommandToAFile) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "automation";
    std::filesystem::create_directories(folder / "orvex");
    // The settings are looked up below this folder, so the variable is set before the library
    // starts.
    setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
    const std::string output = folder / "answer.txt";
    std::ofstream(folder / "orvex/vxautotest.ini") << "[Describe]\nCommand=orvex.units orvex.column.count\n"
                                                   << "[Item]\nRow=2\nColumn=1\n[Output]\nFilename=" << output << '\n';
    orvexStandAlone();
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, 0x10000000, 0, 0, 200, 100, 0, 1, nullptr, report);
    // The old answer is removed first, so a command that writes nothing leaves only its number in
    // the returned text.
    const auto ask = [&](int command) {
        std::filesystem::remove(output);
        const intptr_t result = vxSendMessage(window, 1362, static_cast<uintptr_t>(command), 0);
        std::ifstream file(output, std::ios::binary);
        std::string text{std::istreambuf_iterator<char>(file), {}};
        std::erase(text, '\0');  // the answer is ASCII text, encoded as UTF-16
        return std::to_string(result) + text;
    };
    // The answer holds the units and the column count, one per line, behind the UTF-16 byte order
    // mark. The literal is split because the digit 1 directly after \xFE would be read as part of
    // the escape.
    EXPECT_EQ(ask(1),
              "0\xFF\xFE"
              "1\n1");
    // Row 2 and column 1 come from the Item section.
    EXPECT_EQ(ask(2), "0\xFF\xFEPlum");
    EXPECT_EQ(ask(3), "-1") << "no file is named";
    EXPECT_EQ(ask(7), "0\xFF\xFE");
    // This replaces the whole file, so the Describe and Output sections are gone too. The window
    // is the same, which shows that the settings are read again for each command.
    std::ofstream(folder / "orvex/vxautotest.ini") << "[Item]\nRow=0\n";
    EXPECT_EQ(ask(1), "-5");
    EXPECT_EQ(ask(2), "-5");
    EXPECT_EQ(ask(7), "-1") << "nowhere to answer";
    vxFree(report);
    // Other tests in the same process must not find these settings.
    unsetenv("XDG_CONFIG_HOME");
}

}  // namespace
