// Programs with several threads. Each thread has its own connection and reports, as in a web service that makes
// invoices.
#include "orvex/automation.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/person.h"
#include "tests/sample_database.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <thread>
#include <vector>

namespace {

// Reads a file. Leaves out the time at which a PDF was made.
std::string contentOf(const std::filesystem::path& path) {
    // A file that cannot be opened gives an empty text and no error. The callers rely on this and
    // treat empty content as a failure.
    std::ifstream file(path, std::ios::binary);
    std::string content(std::istreambuf_iterator<char>(file), {});
    const std::size_t date = content.find("/CreationDate(");
    // Removes everything from the key up to the closing bracket, which stays. Two PDFs that differ
    // only in this date become equal. Files without the key are returned unchanged.
    return date == content.npos ? content : content.erase(date, content.find(')', date) - date);
}

// Writes the files that each thread has to write. Returns their contents by name. The content is empty if a file could
// not be written.
std::map<std::string, std::string> filesOf(const std::string& folder, const std::string& database, int rounds) {
    // Each entry names a report in the folder examples, the ending of the file to write and its
    // format. "orders" appears twice, so the results are kept by name and ending together.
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
    // One connection serves all rounds. It belongs to the thread that calls this function and is
    // closed only after the last report has been freed.
    const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
    std::map<std::string, std::string> files;
    for (int round = 0; round < rounds; ++round)
        for (const auto& each : wanted) {
            // The path is relative, so the tests have to be started in the folder that contains
            // examples.
            const std::string source = "examples/" + std::string(each.report) + ".orvex";
            const std::string name = each.report + std::string(each.ending);
            const VX_HANDLE report = vxCompile(fromUtf8(contentOf(source)).c_str(), nullptr, nullptr, nullptr);
            vxSetTrans(report, transaction);
            // Saves only if the query has returned rows. Otherwise a file without data could pass
            // for a good one.
            const bool isWritten =
                vxRetrieve(report, nullptr, 0) > 0 &&
                vxOpSaveAs(report, fromUtf8(folder + name).c_str(), each.format, VX_ENCODING_UTF8) >= 0;
            const std::string content = isWritten ? contentOf(folder + name) : std::string();
            // Keeps the content of the first round. A later round replaces it only if it is empty,
            // so a single failure in any round remains visible in the result.
            if (round == 0 || content.empty()) files[name] = content;
            vxFree(report);
        }
    vxTransDisconnect(transaction);
    return files;
}

}  // namespace

namespace {

// Makes a photo in a colour of its own. It is so long that the engine stores it in a file and not in memory.
std::string photoOf(int person, int round) {
    // These numbers must agree with the header in the next line. The photo has 13 bytes of header
    // and 80 * 60 * 3 bytes of pixels, so 14413 in all.
    constexpr int width = 80, height = 60;
    std::string photo = "P6 80 60 255\n";
    for (int i = 0; i < width * height; ++i)
        photo += {static_cast<char>(40 * round), static_cast<char>(25 * person), static_cast<char>(i / width)};
    return photo;
}

// The query reads only the ids. The photo is column 2 of the report, and the tableblob finds it in
// the database by the id of its row. The functions below address the photo by this column number,
// so the order of the columns matters.
constexpr char16_t peopleWithPhotos[] =
    uR"(release 10; orvex(units=1) detail(height=70) table(column=(type=long key=yes name=id dbname="people.id"))"
    uR"( column=(type=blob update=yes name=photo dbname="people.photo"))"
    uR"( retrieve="select id from people order by id" update="people" updatewhere=0))"
    uR"( tableblob(band=detail id=2 x="0" y="0" width="80" height="60" table="people" keyclause="id = :id")"
    uR"( template="" clientname=""))";

// One connection to one database of people. Every operation retrieves a new report and frees it
// again, so a photo that is read was not left over in the report that stored it.
class People {
public:
    // Must equal the number of rows that the test puts into the table, which read() checks after
    // each query.
    static constexpr int count = 10;

    explicit People(const std::string& file)
        : transaction_(vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"")) {}
    ~People() { vxTransDisconnect(transaction_); }

    // Stores a new photo in each row. Returns true if the database has accepted all of them.
    bool storePhotos(int first, int round) {
        // The rows have to be retrieved first, because the photos are stored by updating rows that
        // exist.
        const VX_HANDLE report = read();
        for (int row = 1; row <= count; ++row) {
            // The number of the person is unique across threads: the thread with first = 10 uses
            // the persons 11 to 20. A photo from another thread is therefore recognised by its
            // colour.
            const std::string photo = photoOf(first + row, round);
            vxSetItemBytes(report, row, 2, photo.data(), static_cast<int>(photo.size()));
        }
        // Both functions return 0 on success. The commit is skipped if the update has failed.
        const bool isStored = vxOpUpdate(report, 1, 0) == 0 && vxTransCommit(transaction_) == 0;
        vxFree(report);
        return isStored;
    }
    // Returns the number of rows whose photo differs in size or in any byte from the one that
    // storePhotos made for the same arguments. 0 means that all are right.
    int wrongPhotos(int first, int round) {
        const VX_HANDLE report = read();
        int wrong = 0;
        for (int row = 1; row <= count; ++row) {
            const std::string wanted = photoOf(first + row, round);
            std::string photo(wanted.size(), '\0');
            const int size = vxGetItemBytes(report, row, 2, photo.data(), static_cast<int>(photo.size()), 0);
            wrong += size != static_cast<int>(wanted.size()) || photo != wanted;
        }
        vxFree(report);
        return wrong;
    }
    // Returns the PDF without its creation date, so that prints from different runs can be
    // compared.
    std::string print(const std::string& file) {
        const VX_HANDLE report = read();
        vxOpSaveAs(report, fromUtf8(file).c_str(), VX_SAVE_PDF, VX_ENCODING_UTF8);
        vxFree(report);
        return contentOf(file);
    }

private:
    // The caller has to free the report. The transaction must be set before the query, which runs
    // on it.
    VX_HANDLE read() {
        const VX_HANDLE report = vxCompile(peopleWithPhotos, nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        vxSetTrans(report, transaction_);
        EXPECT_EQ(vxRetrieve(report, nullptr, 0), count);
        return report;
    }

    VX_HANDLE transaction_;
};

}  // namespace

// The photos of all threads are stored in the same temporary file. No thread may get those of another.
TEST(Threads, readTheirOwnPhotos) {
    const std::string folder = testing::TempDir() + "orvex_photos/";
    std::filesystem::create_directories(folder);
    const auto databaseOf = [&](int thread) { return folder + std::to_string(thread) + ".db"; };
    constexpr int threadCount = 4, rounds = 6;
    std::vector<std::vector<std::string>> alone(threadCount), together(threadCount);
    // The work of one thread: in each round it stores new photos, reads them five times and prints
    // them. The repeated reading gives the other threads time to interfere. The prints are
    // collected in the order of the rounds.
    const auto serve = [&](int thread, std::vector<std::string>& printed) {
        People people(databaseOf(thread));
        const int first = thread * People::count;
        for (int round = 0; round < rounds; ++round) {
            EXPECT_TRUE(people.storePhotos(first, round));
            for (int again = 0; again < 5; ++again) EXPECT_EQ(people.wrongPhotos(first, round), 0);
            printed.push_back(people.print(folder + std::to_string(thread) + ".pdf"));
        }
    };
    // First does the work of all threads one after the other, which gives the prints to compare
    // with. This needs the program sqlite3. An old database is removed first, because creating the
    // table would fail if it existed.
    for (int thread = 0; thread < threadCount; ++thread) {
        std::filesystem::remove(databaseOf(thread));
        const std::string make =
            "sqlite3 " + databaseOf(thread) +
            " \"create table people (id integer primary key, photo blob); with recursive n(i) as "
            "(select 1 union all select i + 1 from n where i < 10) insert into people select i, null "
            "from n;\"";
        ASSERT_EQ(std::system(make.c_str()), 0);
        serve(thread, alone[thread]);
    }
    // Only the photos differ between two rounds. If these prints were equal, the photos would be
    // missing from them and the comparison at the end would prove nothing.
    ASSERT_NE(alone[0][0], alone[0][1]) << "the photos are on paper";

    std::vector<std::jthread> threads;
    for (int thread = 0; thread < threadCount; ++thread)
        threads.emplace_back([&, thread] { serve(thread, together[thread]); });
    // Destroying a jthread waits for its end. The results may be read only after this line.
    threads.clear();
    EXPECT_TRUE(together == alone);
}

// After fork(), the new process can still read its photos, even if the old process frees them. The old process has as
// many open files as before.
TEST(Threads, photosStayReadableInAForkedProcess) {
    // Makes a report with a single row and puts the photo into it. It needs no database. The
    // caller frees the report.
    const auto start = [](int number) {
        const VX_HANDLE report = vxCompile(peopleWithPhotos, nullptr, nullptr, nullptr);
        const std::string photo = photoOf(number, 1);
        vxInstanceInit(report);
        vxSetItemBytes(report, vxOpInsertRow(report, 0, 0), 2, photo.data(), static_cast<int>(photo.size()));
        return report;
    };
    const auto hasItsPhoto = [](VX_HANDLE report, int number) {
        const std::string wanted = photoOf(number, 1);
        std::string photo(wanted.size(), '\0');
        return vxGetItemBytes(report, 1, 2, photo.data(), static_cast<int>(photo.size()), 0) > 0 && photo == wanted;
    };
    // Counts the entries that Linux keeps for the open files of this process. The directory being
    // read is itself one of them, but this applies to both counts.
    const auto openFiles = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); };

    // This photo is stored before the files are counted, so whatever the engine opens for its
    // first photo is already included.
    std::vector<VX_HANDLE> reports = {start(0)};
    const auto before = openFiles();
    for (int number = 1; number <= 10; ++number) {
        reports.push_back(start(number));
        // The new process waits at this pipe until the old one has freed the photo. Only the
        // arrival of the byte matters, not its value.
        int pipes[2] = {};
        char isDropped = 0;
        ASSERT_EQ(pipe(pipes), 0);
        const pid_t copy = fork();
        if (copy == 0) {
            // The order counts: wait for the byte, then read the inherited photo, then store and
            // read a new one. The last step shows that the new process can also write photos of
            // its own.
            const bool isRight =
                read(pipes[0], &isDropped, 1) == 1 && hasItsPhoto(reports.back(), number) && hasItsPhoto(start(50), 50);
            // Frees the first report in the new process only. The old process still checks its
            // photo at the end of the test.
            vxFree(reports.front());
            // Ends at once, without the exit handlers and without going on with the test, which
            // the old process is running too.
            _exit(isRight ? 0 : 1);
        }
        // Frees the photo and stores another before the byte is written, so the new process reads
        // only after the change.
        vxFree(reports.back());
        reports.back() = start(number);
        EXPECT_EQ(write(pipes[1], &isDropped, 1), 1);
        int result = -1;
        waitpid(copy, &result, 0);
        EXPECT_EQ(result, 0) << number;
        // Both ends have to be closed in each round, or the count of open files below would grow
        // by two each time.
        for (const int end : pipes) close(end);
    }
    EXPECT_EQ(openFiles(), before);
    for (int number = 0; number <= 10; ++number) {
        EXPECT_TRUE(hasItsPhoto(reports[number], number)) << number;
        vxFree(reports[number]);
    }
}

TEST(Threads, writeTheSameFilesAsASingleThread) {
    const std::string folder = testing::TempDir() + "orvex_threads/", database = folder + "sample.db";
    std::filesystem::create_directories(folder);
    ASSERT_TRUE(makeSampleDatabase(database));
    const auto alone = filesOf(folder + "alone/", database, 1);
    // An empty content means that the file could not be written. Without this check, two failures
    // would count as equal files.
    for (const auto& [name, content] : alone) ASSERT_FALSE(content.empty()) << name;

    std::vector<std::map<std::string, std::string>> written(4);
    std::vector<std::jthread> threads;
    // All threads read the same database, but each has a folder of its own, so they do not
    // overwrite each other's files.
    for (std::size_t i = 0; i < written.size(); ++i)
        threads.emplace_back([&, i] { written[i] = filesOf(folder + std::to_string(i) + "/", database, 8); });
    threads.clear();
    for (const auto& files : written)
        for (const auto& [name, content] : alone) EXPECT_TRUE(files.at(name) == content) << name;
}

// A window belongs to the thread that handles its messages. At the same time, other threads can work with reports that
// have no window.
TEST(Threads, workWithReportsWhileAnotherThreadHasAWindow) {
    constexpr char16_t rows[] =
        uR"(release 10; orvex(units=1) detail(height=20) table(column=(type=long name=a dbname="a"))
        data(1, 2, 3) column(band=detail id=1 name=a x="0" y="0" width="50" height="18"))";
    const auto ignore = [](VX_HANDLE, unsigned, std::uintptr_t, std::intptr_t) { return std::intptr_t{0}; };
    std::vector<int> worked(3);
    std::vector<std::jthread> threads;
    // The reference stands for an element of the vector, so the thread can still use it after this
    // pass of the loop. Each thread counts in its own element.
    for (int& count : worked)
        threads.emplace_back([&] {
            for (int i = 0; i < 300; ++i) {
                const VX_HANDLE report = vxCompile(rows, nullptr, nullptr, nullptr);
                vxInstanceInit(report);
                // The new row gets the value 4 beside 1, 2 and 3. Sorted downwards they are 4, 3,
                // 2, 1, and the filter leaves 4, 3, 2. So row 2 exists when it is made the current
                // one below, and the round counts.
                vxOpInsertRow(report, 1, 0);
                vxSetItemString(report, 1, 1, u"4");
                vxOpSetSort(report, u"a D");
                vxOpSort(report);
                vxOpSetFilter(report, u"a > 1");
                vxOpFilter(report);
                // vxModify returns a text that has to be freed, even if nobody reads it.
                vxStgFree(report, vxModify(report, u"orvex.zoom=150 a.width=70"));
                count += vxSetCurrentRowCol(report, 2, 1) == 0;
                vxOpDeleteRow(report, 1);
                vxFree(report);
            }
        });
    // Meanwhile the main thread opens and destroys windows, each with a report that is given the
    // focus and a current row.
    for (int i = 0; i < 100; ++i) {
        const VX_HANDLE frame = vxMakeWindow(u"", 200, 100, ignore);
        const VX_HANDLE shown = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 200, 100, frame, 1,
                                               nullptr, vxCompile(rows, nullptr, nullptr, nullptr));
        vxSetFocus(shown);
        vxSetCurrentRowCol(shown, 3, 1);
        vxDestroyWindow(frame);
    }
    threads.clear();
    EXPECT_EQ(worked, std::vector<int>(3, 300));
}

// Mistakes in other threads must not open message boxes for the user of the window.
TEST(Threads, openNoMessageBoxesIfAnotherThreadHasTheWindows) {
    // Making a window, even for a moment, gives the windows to this thread. It has to happen
    // before the other threads start.
    vxDestroyWindow(vxMakeWindow(u"", 100, 100, vxDefaultProcedure));
    const auto compileWrong = [] { vxCompile(u"release 10; table(", nullptr, nullptr, nullptr); };
    // The result is ignored: only boxes after this point matter for the count at the end.
    countBoxes();
    std::vector<std::jthread> threads;
    for (int i = 0; i < 2; ++i)
        threads.emplace_back([&] {
            for (int times = 0; times < 300; ++times) compileWrong();
        });
    threads.clear();
    // The same mistake in the thread with the windows does open a box. This is the one expected
    // box, so the 600 mistakes of the other threads have opened none.
    compileWrong();
    EXPECT_EQ(countBoxes(), 1);
}

// All windows belong to one thread. If a thread only shows a message box, the windows belong to this thread until the
// box is closed. Then they must be free again, so that the main thread can show the next box.
TEST(Threads, giveTheWindowsBackAfterAMessageBox) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // starts a new process, which has had no window yet
    const auto askBehindThread = [] {
        orvexStandAlone();
        // Waits for the thread at once, so its box is closed and the thread has ended before the
        // main thread asks its question.
        std::jthread([] { vxCompile(u"release 10; table(", nullptr, nullptr, nullptr); }).join();
        const int boxesOfThread = countBoxes();
        // The answer is set in advance, because vxAskPerson returns only when the box has been
        // answered.
        orvexAnswerBox(VX_ANSWER_NO);
        const int answer = vxAskPerson(0, u"", u"Delete everything?", VX_BOX_YES_NO);
        // The test sees only the exit code of this process, so both conditions have to be put into
        // it.
        std::exit(boxesOfThread == 1 && answer == VX_ANSWER_NO ? 0 : 1);
    };
    EXPECT_EXIT(askBehindThread(), testing::ExitedWithCode(0), "");
}

// Scripts run in several threads. Each script is notified only of its own mistakes.
TEST(Threads, scriptsGetOnlyTheirOwnMistakes) {
    // The first argument is the pointer given to vxCreateObjectStorage, here the counter of the
    // thread. No lock is needed as long as each script reports only to its own counter.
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
                // The report has no property of this name, so each round makes exactly one
                // mistake.
                vxGetProperty(path, u"nothing", 1, &value);
                vxDestroyObjectStorage(path);
                vxFree(report);
            }
        });
    threads.clear();
    // Fewer than 5000 would mean lost notifications, and more would mean notifications of mistakes
    // from another thread.
    EXPECT_EQ(mistakes, std::vector<int>(4, 5000));
}
