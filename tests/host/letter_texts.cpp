// What somebody writes in a letter goes into the file that it came from, and nothing else in it changes.
#include "host/report.h"
#include "orvex/control.h"
#include "tests/person.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

std::string contentOf(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(LetterTexts, areSavedInTheirFile) {
    const std::string
        start = "release 10;\norvex(processing=7 units=1)\n",
        rest = "table(column=(type=char(9) name=a dbname=\"detail(text='x')\"))\ndata(\"Ann\")\ncolumn(id=1)\n",
        written = "\\par\n}\"";
    const struct {
        std::string before, startsWith, endsWith;
    } cases[] = {
        {start + "detail(text=\"Dear\")\n" + rest, start + "detail(text=\"{\\rtf1", written + ")\n" + rest},
        {start + "Detail( TEXT = 'Dear ~'' )" + rest, start + "Detail( text=\"{\\rtf1", written + " )" + rest},
        {start + rest + "detail()", start + rest + "detail(text=\"{\\rtf1", written + " )"},
        {start + rest, start.substr(0, start.size() - 1) + "\ndetail(text=\"{\\rtf1", written + ")\n" + rest},
    };
    const std::string path = testing::TempDir() + "letter.orvex";
    for (const auto& [before, startsWith, endsWith] : cases) {
        SCOPED_TRACE(before);
        std::ofstream(path) << before;
        withoutDisplay([&path] {
            const auto write = [&path](const char16_t* text, bool isFirst) {
                ReportFile report(path);
                const VX_HANDLE frame = vxMakeWindow(u"", 600, 300, vxDefaultProcedure);
                const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 600, 300, frame,
                                                        1, nullptr, report.handle());
                report.isShownIn(window);
                vxShowWindow(frame, 1);
                vxSetFocus(window);
                EXPECT_FALSE(report.hasChanges());
                orvexPressKey("End");
                orvexType(text);
                EXPECT_TRUE(report.hasChanges());
                EXPECT_TRUE(report.save());
                EXPECT_FALSE(report.hasChanges());
                if (isFirst) return vxDestroyWindow(frame);
                std::string shown;
                orvexDrawnTexts(
                    window, 0, 0, 600, 300,
                    [](void* all, int, int, const char16_t* drawn) {
                        *static_cast<std::string*>(all) += toUtf8(drawn);
                    },
                    &shown);
                EXPECT_TRUE(shown.ends_with("\"you\" ~ \\ 'all'!")) << shown;
                return vxDestroyWindow(frame);
            };
            write(u"\"you\" ~ \\ 'all'", true);
            write(u"!", false);
        });
        const std::string after = contentOf(path);
        EXPECT_TRUE(after.starts_with(startsWith)) << after;
        EXPECT_TRUE(after.ends_with(endsWith)) << after;
    }
}

}  // namespace
