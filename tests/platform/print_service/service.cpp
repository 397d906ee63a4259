// A print service of its own, with one printer, gets what is printed on paper.
#include "platform/print/print.h"
#include "tests/started_program.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>

namespace {

namespace fs = std::filesystem;

class PrintService {
public:
    PrintService() : folder_(fs::temp_directory_path() / ("orvex-cups-" + std::to_string(getpid()))) {
        for (const char* below : {"root", "spool", "cache", "state"}) fs::create_directories(folder_ / below);
        const std::string folder = folder_.string(), socket = folder + "/socket";
        std::ofstream(folder_ / "cupsd.conf")
            << "Listen " << socket << "\nDirtyCleanInterval 0\nWebInterface No\nBrowsing No\nDefaultAuthType None\n"
            << "<Location />\nAllow all\n</Location>\n<Policy default>\n<Limit All>\nAllow all\n</Limit>\n</Policy>\n";
        std::ofstream(folder_ / "cups-files.conf")
            << "FileDevice Yes\nServerRoot " << folder << "/root\nRequestRoot " << folder << "/spool\nCacheDir "
            << folder << "/cache\nStateDir " << folder << "/state\nAccessLog " << folder << "/access\nErrorLog "
            << folder << "/error\nPageLog " << folder << "/page\n";
        service_.emplace(std::vector<std::string>{"/usr/sbin/cupsd", "-f", "-c", folder + "/cupsd.conf", "-s",
                                                  folder + "/cups-files.conf"});
        setenv("CUPS_SERVER", socket.c_str(), 1);
        const std::string add =
            "/usr/sbin/lpadmin -p Office -E -v file:/dev/null 2>/dev/null && /usr/sbin/lpadmin -d Office";
        for (int i = 0; i < 200 && !hasPrinter_; ++i) {
            hasPrinter_ = fs::exists(socket) && std::system(add.c_str()) == 0;
            if (!hasPrinter_) usleep(100'000);
        }
    }
    ~PrintService() {
        service_.reset();
        fs::remove_all(folder_);
    }
    PrintService(const PrintService&) = delete;
    PrintService& operator=(const PrintService&) = delete;

    bool hasPrinter() const { return hasPrinter_; }
    std::string spooled(const char* file) const {
        std::string content;
        for (int i = 0; i < 100 && content.empty(); ++i) {  // it is written a little later
            if (i > 0) usleep(100'000);
            std::ifstream spool(folder_ / "spool" / file, std::ios::binary);
            content.assign(std::istreambuf_iterator<char>(spool), {});
        }
        return content;
    }

private:
    const fs::path folder_;
    std::optional<StartedProgram> service_;
    bool hasPrinter_ = false;
};

TEST(PrintService, getsPagesAndWhatToDoWithThem) {
    const PrintService service;
    ASSERT_TRUE(service.hasPrinter());
    ASSERT_TRUE(findPrinter(u"Office"));
    EXPECT_EQ(findPrinter(u"")->name, u"Office") << "a file is written only where there is no printer";
    EXPECT_FALSE(findPrinter(u"Cellar"));

    constexpr int a4 = 9, landscape = 2, likeABook = 2, lowerTray = 2;
    const auto print = [&](bool isWhole) {
        const auto printer = openPrinter({u"Office",
                                          {},
                                          {.orientation = landscape,
                                           .paper = a4,
                                           .copies = 3,
                                           .source = lowerTray,
                                           .duplex = likeABook,
                                           .collate = false}});
        EXPECT_TRUE(printer->startDocument(u"Orders") && printer->startPage() && printer->endPage());
        if (!isWhole) printer->abort();
        return isWhole && printer->endDocument();
    };
    EXPECT_FALSE(print(false));
    EXPECT_TRUE(print(true));
    EXPECT_THAT(service.spooled("d00001-001"), testing::StartsWith("%PDF")) << "what was given up never came";
    const std::string job = service.spooled("c00001");
    for (const char* wanted : {"Orders", "two-sided-long-edge", "iso_a4_210x297mm", "uncollated", "media-source"})
        EXPECT_THAT(job, testing::HasSubstr(wanted));
}

TEST(PrintService, keepsWhatThePrinterIsSetTo) {
    const PrintService service;
    ASSERT_TRUE(service.hasPrinter());
    ASSERT_EQ(std::system(
                  "/usr/sbin/lpadmin -p Office -o media-default=iso_a5_148x210mm -o sides-default=two-sided-long-edge "
                  "-o print-color-mode-default=monochrome 2>/dev/null"),
              0);
    const auto printer = openPrinter({u"Office", {}, {}});
    EXPECT_EQ(printer->device().traits().sheet.width, 148 * 300 * 10 / 254);
    EXPECT_TRUE(printer->startDocument(u"Orders") && printer->startPage() && printer->endPage() &&
                printer->endDocument());
    const std::string job = service.spooled("c00001");
    for (const char* kept : {"Orders", "iso_a5_148x210mm", "two-sided-long-edge", "monochrome"})
        EXPECT_THAT(job, testing::HasSubstr(kept));
}

}  // namespace
