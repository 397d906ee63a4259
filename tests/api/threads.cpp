// Programs with threads: each has a connection and reports of its own, as a web service that makes invoices.
#include "orvex/automation.h"
#include "orvex/database.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/sample_database.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <thread>
#include <vector>

namespace {

// Without the moment in which a PDF was made
std::string contentOf(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    std::string content(std::istreambuf_iterator<char>(file), {});
    const std::size_t date = content.find("/CreationDate(");
    return date == content.npos ? content : content.erase(date, content.find(')', date) - date);
}

// The files that each thread has to write, by their names. An empty one could not be written.
std::map<std::string, std::string> filesOf(const std::string& folder, const std::string& database, int rounds) {
    static constexpr struct {
        const char* report;
        const char* ending;
        int format;
    } wanted[] = {
        {"orders", ".pdf", VX_SAVE_PDF},        {"orders", ".csv", VX_SAVE_CSV},
        {"labels", ".html", VX_SAVE_HTML_PAGE}, {"product_list", ".xls", VX_SAVE_EXCEL8},
        {"quarters", ".pdf", VX_SAVE_PDF},      {"sales", ".emf", VX_SAVE_ENHANCED_METAFILE},
    };
    std::filesystem::create_directories(folder);
    const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
    std::map<std::string, std::string> files;
    for (int round = 0; round < rounds; ++round)
        for (const auto& each : wanted) {
            const std::string source = "examples/" + std::string(each.report) + ".orvex";
            const std::string name = each.report + std::string(each.ending);
            const VX_HANDLE report = vxCompile(fromUtf8(contentOf(source)).c_str(), nullptr, nullptr, nullptr);
            vxSetTrans(report, transaction);
            const bool isWritten =
                vxRetrieve(report, nullptr, 0) > 0 &&
                vxOpSaveAs(report, fromUtf8(folder + name).c_str(), each.format, VX_ENCODING_UTF8) >= 0;
            const std::string content = isWritten ? contentOf(folder + name) : std::string();
            if (round == 0 || content.empty()) files[name] = content;
            vxFree(report);
        }
    vxTransDisconnect(transaction);
    return files;
}

}  // namespace

TEST(Threads, writeTheSameFilesAsOneAlone) {
    const std::string folder = testing::TempDir() + "orvex_threads/", database = folder + "sample.db";
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(makeSampleDatabase(database));
    const auto alone = filesOf(folder + "alone/", database, 1);
    for (const auto& [name, content] : alone) ASSERT_FALSE(content.empty()) << name;

    std::vector<std::map<std::string, std::string>> written(4);
    std::vector<std::jthread> threads;
    for (std::size_t i = 0; i < written.size(); ++i)
        threads.emplace_back([&, i] { written[i] = filesOf(folder + std::to_string(i) + "/", database, 8); });
    threads.clear();
    for (const auto& files : written)
        for (const auto& [name, content] : alone) EXPECT_TRUE(files.at(name) == content) << name;
}

// Scripts of several threads: each hears of its own mistakes.
TEST(Threads, followPathsOfTheirOwn) {
    const auto mistake = [](void* count, VX_HANDLE, VX_PATH_ERROR*) { ++*static_cast<int*>(count); };
    std::vector<int> mistakes(4);
    std::vector<std::jthread> threads;
    for (int& count : mistakes)
        threads.emplace_back([&] {
            for (int i = 0; i < 5000; ++i) {
                const VX_HANDLE report =
                    vxCompile(uR"(release 10; table(column=(type=long name=a dbname="a")))", nullptr, nullptr, nullptr);
                VX_OBJECT_STORAGE* const path = vxCreateObjectStorage(report, mistake, &count);
                VX_PATH_VALUE value{};
                vxGetProperty(path, u"nothing", 1, &value);
                vxDestroyObjectStorage(path);
                vxFree(report);
            }
        });
    threads.clear();
    EXPECT_EQ(mistakes, std::vector<int>(4, 5000));
}
