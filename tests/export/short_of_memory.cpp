// If memory runs out while a report is saved, the file must be complete or missing, and the program must go on. Each
// attempt runs in a process of its own.
#include "orvex/report.h"
#include "orvex/save.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#ifndef __SANITIZE_ADDRESS__  // the sanitizer itself needs more memory than these limits leave
namespace {

void leaveMemory(rlim_t bytes) {
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const rlimit limit = {pages * static_cast<rlim_t>(getpagesize()) + bytes, RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &limit);
}

TEST(ShortOfMemory, noFileIsIncomplete) {
    std::u16string definition =
        uR"(release 10; orvex(units=1) detail(height=20)
        table(column=(type=char(40) name=name dbname="name"))
        column(band=detail id=1 x="0" y="0" width="90" height="18") data()";
    for (int row = 0; row < 500; ++row) definition += u"\"somebody with a name\", ";
    const VX_HANDLE report = vxCompile((definition + u"\"the last one\")").c_str(), nullptr, nullptr, nullptr);
    ASSERT_EQ(vxInstanceInit(report), 1);
    const std::string path = testing::TempDir() + "orvex_short_of_memory";
    for (const int format : {VX_SAVE_XML, VX_SAVE_PDF}) {
        const auto save = [&] { return vxOpSaveAs(report, fromUtf8(path).c_str(), format, VX_ENCODING_UTF8); };
        ASSERT_EQ(save(), 1);
        const std::uintmax_t whole = std::filesystem::file_size(path);
        for (rlim_t left = 0; left < 1200; left += 100) {
            std::filesystem::remove(path);
            const pid_t process = fork();
            if (process == 0) {
                leaveMemory(left * 1024);
                _exit(save() == 1 ? 1 : 0);
            }
            int end = 0;
            waitpid(process, &end, 0);
            SCOPED_TRACE(std::to_string(format) + " with " + std::to_string(left) + " KB");
            ASSERT_TRUE(WIFEXITED(end));
            ASSERT_EQ(std::filesystem::exists(path), WEXITSTATUS(end) == 1);
            if (WEXITSTATUS(end) == 1) { EXPECT_EQ(std::filesystem::file_size(path), whole); }
        }
    }
    std::filesystem::remove(path);
    vxFree(report);
}

}  // namespace
#endif
