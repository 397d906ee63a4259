// Printing on paper. The tests start their own print service with a printer.
#include "orvex/devices.h"
#include "orvex/print.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "platform/print/print.h"
#include "platform/text/unicode.h"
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

// Runs a CUPS service whose settings, socket and print jobs are all in one temporary folder. The
// constructor points CUPS_SERVER and HOME of the whole process to it, so the command line tools
// and the tested code reach this service and not that of the computer. The folder is named after
// the process, so only one such object can exist at a time.
class PrintService {
public:
    PrintService() : folder_(fs::temp_directory_path() / ("orvex-cups-" + std::to_string(getpid()))) {
        for (const char* below : {"root", "spool", "cache", "state"}) fs::create_directories(folder_ / below);
        const std::string folder = folder_.string(), socket = folder + "/socket";
        // Both settings files are written by temporary streams, which are closed before the
        // service starts and reads them. The service listens on a socket file and lets everyone do
        // everything, so lpadmin needs no password. The interval of 0 makes it save its state
        // files without the usual delay.
        std::ofstream(folder_ / "cupsd.conf")
            << "Listen " << socket << "\nDirtyCleanInterval 0\nWebInterface No\nBrowsing No\nDefaultAuthType None\n"
            << "<Location />\nAllow all\n</Location>\n<Policy default>\n<Limit All>\nAllow all\n</Limit>\n</Policy>\n";
        // FileDevice permits printers that write to a file. Without it, the printers below could
        // not use /dev/null.
        std::ofstream(folder_ / "cups-files.conf")
            << "FileDevice Yes\nServerRoot " << folder << "/root\nRequestRoot " << folder << "/spool\nCacheDir "
            << folder << "/cache\nStateDir " << folder << "/state\nAccessLog " << folder << "/access\nErrorLog "
            << folder << "/error\nPageLog " << folder << "/page\n";
        // With -f the service stays in the foreground, so the started process is the service
        // itself and ends with its holder.
        service_.emplace(std::vector<std::string>{"/usr/sbin/cupsd", "-f", "-c", folder + "/cupsd.conf", "-s",
                                                  folder + "/cups-files.conf"});
        setenv("CUPS_SERVER", socket.c_str(), 1);
        setenv("HOME", folder.c_str(), 1);  // the print settings of the user are in this folder
        const std::string add =
            "/usr/sbin/lpadmin -p Office -E -v file:/dev/null 2>/dev/null && /usr/sbin/lpadmin -d Office";
        // The socket appears some time after the start, and adding the printer can still fail
        // then, so both are tried again for about 20 seconds. If it never works, hasPrinter stays
        // false, which the tests check first.
        for (int i = 0; i < 200 && !hasPrinter_; ++i) {
            hasPrinter_ = fs::exists(socket) && std::system(add.c_str()) == 0;
            if (!hasPrinter_) usleep(100'000);
        }
    }
    ~PrintService() {
        // The service must be gone before its folder is removed, since it keeps files there.
        service_.reset();
        fs::remove_all(folder_);
    }
    PrintService(const PrintService&) = delete;
    PrintService& operator=(const PrintService&) = delete;

    bool hasPrinter() const { return hasPrinter_; }
    // Adds a printer that prints on both sides, with two paper sizes in points. The first size is the default. On paper
    // of the second size, the printer can also print up to the edges. Like most printers, it has more sizes, which no
    // test uses. With `hasRoll`, it can cut any size from a roll.
    bool addPrinter(const std::string& name, const std::string& first, const std::string& second,
                    bool hasRoll = false) const {
        // The eleven additional sizes run from 72 by 36 points for W1 to 432 by 396 points for
        // W11.
        std::string others;
        for (int i = 1; i < 12; ++i) {
            const std::string size = std::to_string(72 * (1 + i / 2)) + " " + std::to_string(36 * i);
            others += "*PageSize W" + std::to_string(i) + ": \"\"\n*PaperDimension W" + std::to_string(i) + ": \"" +
                      size + "\"\n";
        }
        // Whole and Second have the same dimensions, but only Whole has a printable area, which
        // covers the full sheet. The file is written anew for each printer, and lpadmin hands it
        // to the service before the next call replaces it.
        std::ofstream(folder_ / "driver.ppd")
            << "*PPD-Adobe: \"4.3\"\n*NickName: \"" << name
            << "\"\n*cupsFilter: \"application/pdf 0 -\"\n*OpenUI *PageSize: PickOne\n"
            << "*DefaultPageSize: First\n*PageSize First: \"\"\n*PageSize Whole: \"\"\n*PageSize Second: \"\"\n"
            << others << "*CloseUI: *PageSize\n*PaperDimension First: \"" << first << "\"\n*PaperDimension Whole: \""
            << second << "\"\n*ImageableArea Whole: \"0 0 " << second << "\"\n*PaperDimension Second: \"" << second
            << "\"\n"
            << "*OpenUI *Duplex: PickOne\n*DefaultDuplex: DuplexNoTumble\n*Duplex None: \"\"\n"
            << "*Duplex DuplexNoTumble: \"\"\n*CloseUI: *Duplex\n"
            << (hasRoll ? "*VariablePaperSize: True\n*CustomPageSize True: \"\"\n"
                          "*ParamCustomPageSize Width: 1 points 34 176\n*ParamCustomPageSize Height: 2 points 34 2835\n"
                        : "");
        const std::string add = "/usr/sbin/lpadmin -p " + name + " -E -v file:/dev/null -P " + folder_.string();
        return std::system((add + "/driver.ppd 2>/dev/null").c_str()) == 0;
    }
    // CUPS looks for the choices of a user in this file below HOME, which the constructor has set
    // to the folder. Each call replaces the earlier choices.
    void setForPerson(const std::string& options) const {
        fs::create_directories(folder_ / ".cups");
        std::ofstream(folder_ / ".cups" / "lpoptions") << options << "\n";
    }
    // Waits up to about ten seconds for the file to have content. If none comes, the result is an
    // empty string, so the comparison in the test fails and not the reading.
    std::string spooled(const char* file) const {
        std::string content;
        for (int i = 0; i < 100 && content.empty(); ++i) {  // the service writes the file a little later
            if (i > 0) usleep(100'000);
            std::ifstream spool(folder_ / "spool" / file, std::ios::binary);
            content.assign(std::istreambuf_iterator<char>(spool), {});
        }
        return content;
    }

private:
    const fs::path folder_;
    // The service is optional because it can only start when its settings files exist, and must
    // end before the other members do.
    std::optional<StartedProgram> service_;
    bool hasPrinter_ = false;
};

TEST(PrintService, receivesPagesAndPrintSettings) {
    const PrintService service;
    ASSERT_TRUE(service.hasPrinter());
    ASSERT_TRUE(findPrinter(u"Office"));
    EXPECT_EQ(findPrinter(u"")->name, u"Office") << "a file is written only where there is no printer";
    EXPECT_FALSE(findPrinter(u"Cellar"));

    constexpr int a4 = 9, landscape = 2, likeABook = 2, lowerTray = 2;
    // Prints one page and then either ends the document or gives it up. If it is given up,
    // endDocument is not called and the result is false.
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
    // The service numbers its jobs from 1. The first document was given up, so the second one must
    // have got this number.
    EXPECT_THAT(service.spooled("d00001-001"), testing::StartsWith("%PDF")) << "what was given up never came";
    // This file has the attributes of the job. Their names and values are readable text between
    // binary lengths, so it is enough to search for them.
    const std::string job = service.spooled("c00001");
    for (const char* wanted : {"Orders", "two-sided-long-edge", "iso_a4_210x297mm", "uncollated", "media-source"})
        EXPECT_THAT(job, testing::HasSubstr(wanted));
}

TEST(PrintService, keepsTheSettingsOfThePrinter) {
    const PrintService service;
    ASSERT_TRUE(service.hasPrinter());
    // The defaults are set at the printer and the program asks for nothing, so the job must
    // contain what the program has read from the printer.
    ASSERT_EQ(std::system(
                  "/usr/sbin/lpadmin -p Office -o media-default=iso_a5_148x210mm -o sides-default=two-sided-long-edge "
                  "-o print-color-mode-default=monochrome 2>/dev/null"),
              0);
    const auto printer = openPrinter({u"Office", {}, {}});
    // A5 paper is 148 mm wide. At 300 dots per inch, this is 148 * 3000 / 254 = 1748 dots, rounded
    // down.
    EXPECT_EQ(printer->device().traits().sheet.width, 148 * 300 * 10 / 254);
    EXPECT_TRUE(printer->startDocument(u"Orders") && printer->startPage() && printer->endPage() &&
                printer->endDocument());
    const std::string job = service.spooled("c00001");
    for (const char* kept : {"Orders", "iso_a5_148x210mm", "two-sided-long-edge", "monochrome"})
        EXPECT_THAT(job, testing::HasSubstr(kept));
}

// Returns the value of an attribute in a print job. The name of an attribute is followed by its value. Both the name
// and the value are preceded by their length.
std::string asked(const std::string& job, const std::string& attribute) {
    // The length before the name keeps similar names apart: a search for media looks for 0, 5 and
    // the five letters, and so does not stop at media-source.
    const std::size_t name = job.find(std::string({'\0', static_cast<char>(attribute.size())}) + attribute);
    if (name == job.npos) return "";
    const std::size_t length = name + 2 + attribute.size();
    // Only the lower byte of the length is read, which is enough for values of up to 255 bytes.
    // For iso_a4_210x297mm it is 16. An attribute that the job does not have gives an empty
    // string.
    return job.substr(length + 2, static_cast<unsigned char>(job[length + 1]));
}

TEST(PrintService, changesOnlyPrinterSettingsThatTheReportSpecifies) {
    const PrintService service;
    ASSERT_TRUE(service.hasPrinter());
    // The sizes are in points: 420 by 595 is A5, 595 by 842 is A4, and 176 by 82 is a label of
    // about 62 by 29 mm.
    ASSERT_TRUE(service.addPrinter("A5", "420 595", "595 842") && service.addPrinter("Labels", "176 283", "176 82"));
    ASSERT_TRUE(service.addPrinter("Mine", "420 595", "595 842") &&
                service.addPrinter("Roll", "176 283", "82 255", true));
    // The user has chosen A4 for this printer, although its own default is A5.
    service.setForPerson("Dest Mine media=iso_a4_210x297mm sides=one-sided");
    EXPECT_EQ(openPrinter({u"A5", {}, {}})->device().traits().sheet.width, 148 * 300 * 10 / 254);

    const std::string label = "print.paper.size=256 print.custompage.width=62 print.custompage.length=29";
    const std::string crosswise = "print.paper.size=256 print.custompage.width=297 print.custompage.length=210";
    const std::string a4 = "print.paper.size=9 print.paper.source=2 print.duplex=1 print.overrideprintjob=yes";
    const std::string cover = a4 + " print.copies=3 print.collate=no";
    // An empty paper or empty sides mean that the job must not mention them, so that the printer
    // decides. If a case has several reports, they are printed as one document: after the cover, a
    // report with the same paper keeps paper and tray, while a report without settings leaves the
    // job with neither. A label is matched with the printer's own size of 62.09 by 28.93 mm, but
    // the roll is cut to exactly 62 by 29 mm.
    const struct {
        std::string printer;
        std::vector<std::string> reports;
        std::string paper, sides;
        bool fromLowerTray = false;
    } cases[] = {
        {"A5", {""}, "", ""},
        {"A5", {a4}, "iso_a4_210x297mm", "one-sided", true},
        {"A5", {crosswise}, "iso_a4_210x297mm", ""},
        {"A5", {"print.paper.size=78"}, "iso_a5_148x210mm", ""},
        {"Mine", {""}, "iso_a4_210x297mm", "one-sided"},
        {"Mine", {"print.paper.size=11 print.duplex=3"}, "", ""},
        {"Labels", {""}, "", ""},
        {"Labels", {label}, "custom_62.09x28.93mm_62.09x28.93mm", ""},
        {"Labels", {"print.paper.size=4"}, "na_ledger_11x17in", ""},  // the report decides, not the printer
        {"Roll", {label}, "custom_62x29mm_62x29mm", ""},
        {"Roll", {crosswise}, "iso_a4_210x297mm", ""},  // the page is wider than the labels
        {"A5", {label}, "custom_29x62mm_29x62mm", ""},
        {"A5", {cover, a4}, "iso_a4_210x297mm", "one-sided", true},
        {"A5", {cover, ""}, "", ""},
    };
    for (int number = 1; const auto& [printer, reports, paper, sides, fromLowerTray] : cases) {
        const Text name = fromUtf8(printer);
        // Several reports share a document that is opened beforehand. A single report gets the
        // handle 0 and makes its own print job.
        const VX_HANDLE document = reports.size() > 1 ? vxOpenPrinter(name.c_str(), u"", u"Orders") : 0;
        for (const std::string& settings : reports) {
            const std::string definition = "release 10; orvex(units=1 print.printername=\"" + printer + "\" " +
                                           settings +
                                           ") detail(height=20) table(column=(type=long name=n dbname=\"n\")) data(1)";
            const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
            EXPECT_EQ(vxPrintObject(report, 0, document), 0) << toUtf8(vxGetMessageText(report));
            vxFree(report);
        }
        // Closing is tried in both situations: it returns 1 for an open document and 0 for the
        // handle 0.
        EXPECT_EQ(vxCloseDevice(document), int{document != 0});
        // Each case must create exactly one job, because the job number is counted along here. For
        // job 1, 100001 without its first digit gives c00001.
        const std::string job = service.spooled(("c" + std::to_string(100000 + number++).substr(1)).c_str());
        EXPECT_EQ(asked(job, "media"), paper) << printer << ": " << reports[0];
        EXPECT_EQ(asked(job, "sides"), sides) << printer << ": " << reports[0];
        EXPECT_EQ(job.find("media-source") != job.npos, fromLowerTray) << printer << ": " << reports[0];
        // The value is a number of four bytes, so the string needs its length to include the
        // zeros. It is 1 even for the cover, which asks for three copies.
        EXPECT_EQ(asked(job, "copies"), std::string("\0\0\0\1", 4));
    }
}

}  // namespace
