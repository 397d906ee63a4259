// The client library as a file, which pages can load.
#include "orvex/web_script.h"

#include "tests/web_script/browser.h"

#include <fstream>
#include <iterator>

namespace {

// The process id in the name keeps test programs that run at the same time from overwriting each
// other's file. The destructor removes the file, even if a test returns early.
struct LibraryFile {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("orvex-library-" + std::to_string(::getpid()) + ".js");
    ~LibraryFile() { std::filesystem::remove(path); }

    // Each call writes to the same path again and returns what the file then contains. Binary mode
    // keeps the line ends as they were written.
    std::string written(const VX_JS_FILE_OPTIONS& options) const {
        EXPECT_EQ(vxGenJSFile(path.u16string().c_str(), &options), 0);
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

}  // namespace

TEST(LibraryFile, containsTheRequestedFunctions) {
    const LibraryFile file;
    const struct {
        VX_JS_FILE_OPTIONS options;
        const char *has, *hasNot;
    } cases[] = {
        {{0, 0, 0, 0, 1, 1, 1}, "VX_Intl", "function VX_"},
        {{2, 0, 0, 0, 1, 1, 1}, "VX_Intl", "function VX_"},  // only 1 means yes
        {{1, 0, 0, 0, 0, 0, 0}, "function VX_In(", "new RegExp"},
        {{1, 0, 0, 0, 0, 0, 0}, "HTVX_OrvexClass", "GetItem"},
        {{1, 0, 0, 0, 0, 0, 0}, "function VX_Trim", "window[this.name"},
        {{1, 0, 0, 0, 0, 0, 1}, "VX_MatchPattern", "VX_FormatDate"},
        {{1, 0, 0, 0, 1, 1, 0}, "GetItem", "VX_MatchPattern"},
        {{1, 0, 0, 0, 1, 1, 0}, "window[this.name", "VX_FormatNumber"},
        {{0, 1, 0, 0, 0, 0, 0}, "function VX_DayName", "function VX_Fact"},
        {{0, 0, 1, 0, 0, 0, 0}, "function VX_Fact", "function VX_LogTen"},
        {{0, 0, 0, 1, 0, 0, 0}, "function VX_WordCap", "function VX_Fact"},
    };
    for (const auto& [options, has, hasNot] : cases) {
        // Each case proves both directions: a requested part is there, and a part that was not
        // requested is left out.
        const std::string text = file.written(options);
        EXPECT_NE(text.find(has), std::string::npos) << has;
        EXPECT_EQ(text.find(hasNot), std::string::npos) << hasNot;
    }
}

TEST(LibraryFile, isValidJavaScriptWithManyCombinationsOfOptions) {
    const LibraryFile file;
    std::string all;
    // Steps of 5 give 26 of the 128 combinations, and each bit is both 0 and 1 among them. For
    // example, 5 is binary 101, so it sets parts 0 and 2 only.
    for (int parts = 0; parts < 128; parts += 5) {
        const auto part = [&](int bit) { return parts >> bit & 1; };
        const std::string text = file.written({part(0), part(1), part(2), part(3), part(4), part(5), part(6)});
        // Each text gets a function of its own, so that it cannot use declarations of another
        // combination. The function is also called, so errors while it runs are printed too.
        all += "(function () {\n" + text + "})();\n";
    }
    EXPECT_EQ(runScript(fromUtf8(all)), "");
}

TEST(LibraryFile, returnsWhyItCannotBeWritten) {
    const VX_JS_FILE_OPTIONS options = {1, 1, 1, 1, 1, 1, 1};
    // A missing path, an empty path and missing options give one error code. A path whose folder
    // does not exist gives another.
    EXPECT_EQ(vxGenJSFile(nullptr, &options), VX_JS_FILE_FAILED);
    EXPECT_EQ(vxGenJSFile(u"", &options), VX_JS_FILE_FAILED);
    EXPECT_EQ(vxGenJSFile(u"library.js", nullptr), VX_JS_FILE_FAILED);
    EXPECT_EQ(vxGenJSFile(u"/no/such/folder/library.js", &options), VX_JS_FILE_UNWRITABLE);
}
