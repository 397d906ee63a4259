// Documents that the user edits in other applications while the report is still being used.
#include "orvex/changes.h"
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/command.h"
#include "tests/person.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>

using testing::HasSubstr;

namespace {

constexpr int letter = 3;
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) detail(height=60)"
    uR"( table(column=(type=long key=yes update=yes name=id dbname="people.id"))"
    uR"( column=(type=char(20) update=yes name=name dbname="people.name"))"
    uR"( column=(type=blob name=letter dbname="people.letter"))"
    uR"( retrieve="select id, name from people order by id" update="people" updatewhere=1 updatekeyinplace=yes))"
    uR"( column(band=detail id=2 x="0" y="0" width="90" height="18"))"
    u" tableblob(band=detail id=3 x=\"0\" y=\"20\" width=\"40\" height=\"30\" table=\"people\" keyclause=\"id = :id\""
    uR"( template="" clientname="name"))";

// A desktop whose applications only record which file they were given. The test then writes into this file.
class Desktop {
public:
    Desktop() : folder_(testing::TempDir() + "orvex_outside/") {
        std::filesystem::remove_all(folder_);
        std::filesystem::create_directories(folder_);
        std::ofstream(folder_ + "xdg-open") << "#!/bin/sh\nprintf %s \"$1\" >'" << folder_ << "opened'\n";
        std::filesystem::permissions(folder_ + "xdg-open", std::filesystem::perms::owner_all);
        setenv("PATH", (folder_ + ":" + path_).c_str(), 1);
    }
    ~Desktop() {
        setenv("PATH", path_.c_str(), 1);
        std::filesystem::remove_all(folder_);
    }

    const std::string& folder() const { return folder_; }
    std::string opened() const {
        std::ifstream file(folder_ + "opened");
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    const std::string folder_, path_ = getenv("PATH");
};

std::string bytesOf(VX_HANDLE report, int row, int buffer = 0) {
    std::string bytes(100, '\0');
    const int size = vxGetItemBytes(report, row, letter, bytes.data(), 100, buffer);
    return size < 0 ? std::string("none") : bytes.substr(0, static_cast<std::size_t>(size));
}

// Saves a file as most applications do: they write a new one, which then replaces the old one.
void saveAs(const std::string& path, const std::string& text) {
    std::ofstream(path + ".new") << text;
    std::filesystem::rename(path + ".new", path);
}

// Returns the bytes of a PDF document, which opens in another application. A text would be edited in the report itself.
std::string pdf(const std::string& text) { return "%PDF-1.4 " + text; }

class Outside : public testing::Test {
protected:
    void SetUp() override {
        const std::string file = desktop.folder() + "people.db";
        outputOf("sqlite3 " + file +
                 " \"create table people (id integer primary key, name text, letter blob);"
                 "insert into people values (1,'Ann',cast('%PDF-1.4 a' as blob)),(2,'Bob',cast('%PDF-1.4 b' as blob)),"
                 "(3,'Cid',cast('%PDF-1.4 c' as blob)),(4,'Dot',null),(5,'Eve',cast('%PDF-1.4 e' as blob));\"");
        database = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"");
        report = open();
    }
    void TearDown() override {
        if (report) vxFree(report);
        vxTransDisconnect(database);
    }
    VX_HANDLE open(const char16_t* text = definition) const {
        const VX_HANDLE opened = vxCompile(text, nullptr, nullptr, nullptr);
        vxInstanceInit(opened);
        vxSetTrans(opened, database);
        vxRetrieve(opened, nullptr, 0);
        return opened;
    }
    std::string stored(int id) const {
        std::string bytes = outputOf("sqlite3 " + desktop.folder() +
                                     "people.db 'select letter from people where id = " + std::to_string(id) + "'");
        return bytes.substr(0, bytes.find_last_not_of('\n') + 1);
    }
    bool update(VX_HANDLE of) const {
        const bool isStored = vxOpUpdate(of, 1, 0) == 0;
        isStored ? vxTransCommit(database) : vxTransRollback(database);
        return isStored;
    }
    std::string error() const {
        char16_t text[512] = {};
        vxGetDBError(report, text, 511);
        return toUtf8(text);
    }

    const Desktop desktop;
    VX_HANDLE database = 0, report = 0;
};

TEST_F(Outside, applicationsSaveADocumentInItsRowEvenIfTheRowHasMoved) {
    const struct {
        const char* what;
        void (*happens)(VX_HANDLE report);
        int row;  // its position afterwards
    } cases[] = {
        {"nothing", [](VX_HANDLE) {}, 2},
        {"read again", [](VX_HANDLE r) { vxRetrieve(r, nullptr, 0); }, 2},
        {"sorted", [](VX_HANDLE r) { vxOpSetSort(r, u"id D"), vxOpSort(r); }, 4},
        {"sorted and read again", [](VX_HANDLE r) { vxRetrieve(r, nullptr, 0); }, 4},
        {"filtered", [](VX_HANDLE r) { vxOpSetFilter(r, u"id < 4"), vxOpFilter(r); }, 2},
        {"a row less", [](VX_HANDLE r) { vxOpDeleteRow(r, 1); }, 1},
    };
    int number = 0;
    for (const auto& [what, happens, row] : cases) {
        int at = 1;
        for (double id = 0; vxGetItemDouble(report, at, 1, &id, 0, 0) == 0 && id != 2;) ++at;
        ASSERT_EQ(vxOleActivateItem(report, at, letter, 0), 0) << what;
        happens(report);
        const std::string text = pdf(std::to_string(++number));
        std::ofstream(desktop.opened()) << text;
        EXPECT_EQ(vxOpModifiedCount(report), 1) << what;
        EXPECT_EQ(bytesOf(report, row), text) << what;
        EXPECT_TRUE(update(report)) << what << error();
        EXPECT_EQ(stored(2), text) << what;
    }
}

TEST_F(Outside, changesToADocumentAreCopiedWithItsRow) {
    ASSERT_EQ(vxOleActivateItem(report, 2, letter, 0), 0);
    std::ofstream(desktop.opened()) << pdf("new");
    constexpr int copies = 2;
    ASSERT_EQ(vxRowsMove(report, 2, 2, 0, report, 6, 0, copies), 0);
    EXPECT_EQ(bytesOf(report, 6), pdf("new"));
}

TEST_F(Outside, changesToADocumentStayInItsFileIfItsRowWasDeleted) {
    ASSERT_EQ(vxOleActivateItem(report, 2, letter, 0), 0);
    vxOpDeleteRow(report, 2);
    const std::string file = desktop.opened();
    std::ofstream(file) << pdf("new");
    // An application has changed the document of the deleted row. The report leaves the new text in the application's
    // file, because the user may still restore the row.
    EXPECT_EQ(vxOpModifiedCount(report), 0);
    EXPECT_TRUE(update(report));
    EXPECT_EQ(vxOpModifiedCount(report), 0);
    EXPECT_THAT(error(), HasSubstr("'Bob' can no longer be saved in the report."));
    EXPECT_THAT(error(), HasSubstr(file));

    // When the report closes, a document that an application has locked keeps its file. The files of the others are
    // removed.
    ASSERT_EQ(vxOleActivateItem(report, 2, letter, 0), 0);
    const std::string other = desktop.opened(), lock = std::filesystem::path(other).parent_path() / ".~lock.Cid.pdf#";
    std::ofstream(lock) << "somebody";
    ASSERT_EQ(vxOleActivateItem(report, 1, letter, 0), 0);
    const std::string closed = desktop.opened();
    EXPECT_EQ(vxLeaveDocuments(report), 1);
    vxFree(std::exchange(report, 0));
    EXPECT_TRUE(std::filesystem::exists(file));
    EXPECT_TRUE(std::filesystem::exists(other));
    EXPECT_FALSE(std::filesystem::exists(closed));
    for (const std::string& left : {file, other})
        std::filesystem::remove_all(std::filesystem::path(left).parent_path());
}

// Two users change the same document. The update of the second user is refused, and this user's other changes are not
// saved either.
TEST_F(Outside, theSecondOfTwoUsersCannotOverwriteTheDocumentOfTheFirst) {
    const VX_HANDLE other = open();
    vxSetItemBytes(report, 1, letter, "first", 5);
    vxSetItemBytes(other, 1, letter, "second", 6);
    vxSetItemBytes(other, 4, letter, "new", 3);
    EXPECT_TRUE(update(report));
    EXPECT_FALSE(update(other));
    EXPECT_EQ(stored(1), "first");
    EXPECT_EQ(stored(4), "");
    vxOpReselectRow(other, 1);
    EXPECT_EQ(bytesOf(other, 1), "first");
    vxSetItemBytes(other, 1, letter, "second", 6);
    EXPECT_TRUE(update(other));
    // Here the program commits the changes itself, so it also has to mark the rows as saved.
    for (const char* text : {"third", "forth"}) {
        vxSetItemBytes(other, 1, letter, text, 5);
        EXPECT_EQ(vxOpUpdate(other, 1, 1), 0);
        vxTransCommit(database);
        vxClearOriginalValues(other);
        EXPECT_EQ(stored(1), text);
    }
    EXPECT_EQ(stored(4), "new");
    // After the document of a row was removed, the row can get another one.
    for (const char* text : {"", "fifth"}) {
        vxSetItemBytes(other, 1, letter, *text ? text : nullptr, static_cast<int>(std::strlen(text)));
        EXPECT_TRUE(update(other));
        EXPECT_EQ(stored(1), text);
    }
    vxFree(other);
}

// A document is open in another application while another user changes the same document. The report retrieves the row
// again, alone or with all others. If the application saves the document now, the update of the report must be refused.
TEST_F(Outside, openDocumentsDoNotOverwriteWhatAnotherUserHasSaved) {
    void (*const waysToRead[])(VX_HANDLE report) = {
        [](VX_HANDLE report) { vxRetrieve(report, nullptr, 0); },
        [](VX_HANDLE report) { vxOpReselectRow(report, 1); },
        [](VX_HANDLE report) { vxOpReselectRow(report, 1), vxRetrieve(report, nullptr, 0); },
    };
    for (const auto read : waysToRead) {
        ASSERT_EQ(vxOleActivateItem(report, 1, letter, 0), 0);
        for (const char* text : {"mine", "also mine"}) {
            std::ofstream(desktop.opened()) << pdf(text);
            EXPECT_TRUE(update(report));
        }
        const VX_HANDLE other = open();
        vxSetItemBytes(other, 1, letter, pdf("other").c_str(), 14);
        ASSERT_TRUE(update(other));
        vxFree(other);
        read(report);
        std::ofstream(desktop.opened()) << pdf("mine again");
        EXPECT_FALSE(update(report));
        EXPECT_EQ(stored(1), pdf("other"));
        vxOpReselectRow(report, 1);
    }
}

// The program saves a document, and the user changes it once more before the commit. The document can be saved again,
// because no other user has changed it.
TEST_F(Outside, documentsThatWereChangedBeforeTheCommitCanBeSavedAgain) {
    ASSERT_EQ(vxOleActivateItem(report, 1, letter, 0), 0);
    std::ofstream(desktop.opened()) << pdf("one");
    EXPECT_EQ(vxOpUpdate(report, 1, 1), 0);
    std::ofstream(desktop.opened()) << pdf("two, too");
    EXPECT_EQ(vxOpModifiedCount(report), 1);
    vxTransCommit(database);
    vxClearOriginalValues(report);
    std::ofstream(desktop.opened()) << pdf("three");
    EXPECT_TRUE(update(report)) << error();
    EXPECT_EQ(stored(1), pdf("three"));
}

// The rows belong to a report that does not show their documents. The documents are opened in another report, which
// shares the rows.
TEST_F(Outside, documentsAreSavedByTheReportThatOwnsTheRows) {
    const std::u16string text = definition;
    const VX_HANDLE owner = vxCompile(text.substr(0, text.find(u" tableblob")).c_str(), nullptr, nullptr, nullptr);
    vxInstanceInit(owner);
    vxSetTrans(owner, database);
    ASSERT_EQ(vxShareData(owner, report), 0);
    vxRetrieve(owner, nullptr, 0);
    ASSERT_EQ(vxOleActivateItem(report, 2, letter, 0), 0);
    saveAs(desktop.opened(), pdf("new"));
    EXPECT_TRUE(update(owner));
    EXPECT_EQ(stored(2), pdf("new"));
    vxFree(std::exchange(report, 0));
    vxFree(owner);
}

// The template is a file in one of the folders that the program has set with vxSetLibrary().
TEST_F(Outside, applicationsOpenTheTemplateIfARowHasNoDocument) {
    std::ofstream(desktop.folder() + "begin.pdf") << pdf("Dear");
    std::u16string text = definition;
    text.replace(text.find(u"template=\"\""), 11, u"template=\"begin.pdf\"");
    vxFree(std::exchange(report, open(text.c_str())));
    const std::u16string folder = fromUtf8(desktop.folder()).c_str();
    const char16_t* const folders[] = {folder.c_str()};
    vxSetLibrary(report, folders, 1);
    ASSERT_EQ(vxOleActivateItem(report, 4, letter, 0), 0);
    EXPECT_EQ(outputOf("cat '" + desktop.opened() + "'"), pdf("Dear"));
    EXPECT_EQ(vxOpModifiedCount(report), 0);  // the user has not saved the document yet
    saveAs(desktop.opened(), pdf("Dear Dot"));
    EXPECT_TRUE(update(report));
    EXPECT_EQ(stored(4), pdf("Dear Dot"));
}

TEST_F(Outside, documentsOfAReadOnlyReportAreReadOnly) {
    using std::filesystem::perms;
    const auto rightsOfOpened = [&](int row) {
        EXPECT_EQ(vxOleActivateItem(report, row, letter, 0), 0);
        return std::filesystem::status(desktop.opened()).permissions();
    };
    EXPECT_EQ(rightsOfOpened(1), perms::owner_read | perms::owner_write);
    vxStgFree(report, vxModify(report, u"orvex.readonly=yes"));
    EXPECT_EQ(rightsOfOpened(2), perms::owner_read);
}

// The program starts applications in another process session than its own. Otherwise, they would end with the program
// if the user stops it in its terminal.
TEST_F(Outside, applicationsRunInASessionOfTheirOwn) {
    std::ofstream(desktop.folder() + "xdg-open")
        << "#!/bin/sh\nread -r _ _ _ _ _ session _ </proc/$$/stat\nprintf %s $session >'" << desktop.folder()
        << "opened'\n";
    ASSERT_EQ(vxOleActivateItem(report, 1, letter, 0), 0);
    EXPECT_GT(std::atoi(desktop.opened().c_str()), 0);
    EXPECT_NE(std::atoi(desktop.opened().c_str()), getsid(0));
}

TEST_F(Outside, documentsThatAreProgramsAreNotOpened) {
    for (const std::string bytes : {"MZ\x90", "[Desktop Entry]\nType=Application\nExec=true\n",
                                    "\x7f"
                                    "ELF\2\1\1"}) {
        vxSetItemBytes(report, 1, letter, bytes.data(), static_cast<int>(bytes.size()));
        EXPECT_EQ(vxOleActivateItem(report, 1, letter, 0), -5);
        EXPECT_EQ(desktop.opened(), "");
        EXPECT_EQ(error(), "'Ann' was not opened, because it is a program or starts one.");
    }
    std::ofstream(desktop.folder() + "xdg-open") << "#!/bin/sh\nexit 3\n";  // no application knows this type
    EXPECT_EQ(vxOleActivateItem(report, 2, letter, 0), -5);
    EXPECT_EQ(error(), "'Bob' cannot be opened: no program is installed for it.");
}

// Some desktops take long to open a document. The user can go on working in the report. If there is no application for
// the document after all, a message says so.
TEST_F(Outside, theUserCanGoOnWhileAnApplicationStarts) {
    withoutDisplay([&] {
        const VX_HANDLE frame = vxMakeWindow(u"Letters", 300, 200, vxDefaultProcedure);
        report = vxCreateWindow(nullptr, nullptr, 0x50000000, 0, 0, 300, 200, frame, 1, nullptr, report);
        vxShowWindow(frame, 1);
        const std::string answer = desktop.folder() + "answer";
        std::ofstream(desktop.folder() + "xdg-open")
            << "#!/bin/sh\nprintf %s \"$1\" >'" << desktop.folder() << "opened'\nwhile [ ! -s '" << answer
            << "' ]; do sleep 0.01; done\nexit $(cat '" << answer << "')\n";
        std::string told;
        const auto goOn = [&] {
            orvexWait(200);
            orvexShownBoxes([](void* all, const char16_t*,
                               const char16_t* text) { *static_cast<std::string*>(all) += toUtf8(text); },
                            &told);
            usleep(10000);
        };
        const auto opensByClick = [&] {
            const std::string before = desktop.opened();
            orvexMouse(report, 20, 30, "double", 0);
            for (int i = 0; i < 1000 && (desktop.opened() == before || desktop.opened().empty()); ++i) goOn();
            return desktop.opened() != before;
        };
        ASSERT_TRUE(opensByClick());
        EXPECT_EQ(told, "");
        saveAs(answer, "3");
        for (int i = 0; i < 1000 && told.empty(); ++i) goOn();
        constexpr const char* noProgram = "'Ann' cannot be opened: no program is installed for it.";
        EXPECT_EQ(told, noProgram);
        EXPECT_FALSE(std::filesystem::exists(desktop.opened()));

        // The system reports again that no application could be started, but this time the file has changed. So an
        // application must have opened it, and the report takes over the new document.
        std::filesystem::remove(answer);
        ASSERT_TRUE(opensByClick());
        std::ofstream(desktop.opened()) << pdf("new");
        saveAs(answer, "3");
        for (int i = 0; i < 30; ++i) goOn();
        EXPECT_EQ(told, noProgram);
        EXPECT_EQ(vxOpModifiedCount(report), 1);
        EXPECT_EQ(bytesOf(report, 1), pdf("new"));
        vxDestroyWindow(frame);
    });
}

// Does random steps with the documents, and knows what each row should hold afterwards.
//
// For a long run: ORVEX_STORIES=500 ORVEX_SEED=7
class Story {
public:
    Story(VX_HANDLE report, const Desktop& desktop, unsigned seed) : report_(report), desktop_(desktop), random_(seed) {
        for (int row = 1; row <= vxOpRowCount(report_); ++row)
            now_[idOf(row)] = stored_[idOf(row)] = bytesOf(report_, row);
    }

    void step() {
        const int count = vxOpRowCount(report_), row = count ? any(count) + 1 : 0, id = row ? idOf(row) : 0;
        const std::string text = pdf(std::to_string(++number_));
        switch (row ? any(8) : 5 + any(2)) {
            case 0:
                told += " set " + std::to_string(id);
                vxSetItemBytes(report_, row, letter, text.data(), static_cast<int>(text.size()));
                now_[id] = text;
                break;
            case 1:
                if (now_[id] == "none" || vxOleActivateItem(report_, row, letter, 0) != 0) return;
                told += " open " + std::to_string(id);
                open_[id] = desktop_.opened();
                break;
            case 2:
            case 3:
                if (open_.empty()) return;
                write(std::next(open_.begin(), any(static_cast<int>(open_.size())))->first, text);
                break;
            case 4:
                if (count < 2 || open_.contains(id)) return;
                told += " delete " + std::to_string(id);
                vxOpDeleteRow(report_, row);
                now_.erase(id);
                break;
            case 5:
                told += " filter";
                vxOpSetFilter(report_, any(2) ? u"" : u"id <> 3");
                vxOpFilter(report_);
                break;
            case 6:
                told += " retrieve";
                // Makes the report read the documents that applications have saved so far, so that the retrieve
                // discards them. Otherwise, the report would read them after the retrieve, and keep them as new
                // changes.
                vxOpModifiedCount(report_);
                vxRetrieve(report_, nullptr, 0);
                now_ = stored_;
                break;
            default:
                told += " sort";
                vxOpSetSort(report_, any(2) ? u"id A" : u"name D");
                vxOpSort(report_);
        }
    }
    // Returns the documents of all rows, also of those that the filter hides.
    std::map<int, std::string> held() const {
        std::map<int, std::string> held;
        vxOpModifiedCount(report_);
        for (const int buffer : {0, 2})
            for (int row = 1; row <= (buffer ? vxOpFilteredCount(report_) : vxOpRowCount(report_)); ++row)
                held[idOf(row, buffer)] = bytesOf(report_, row, buffer);
        return held;
    }
    void isStored() {
        told += " update";
        stored_ = now_;
    }
    const std::map<int, std::string>& expected() const { return now_; }

    std::string told;

private:
    void write(int id, const std::string& text) {
        told += " write " + std::to_string(id);
        if (any(2))
            saveAs(open_[id], text);
        else
            std::ofstream(open_[id]) << text;
        now_[id] = text;
    }
    int any(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }
    int idOf(int row, int buffer = 0) const {
        double id = 0;
        vxGetItemDouble(report_, row, 1, &id, buffer, 0);
        return static_cast<int>(id);
    }

    const VX_HANDLE report_;
    const Desktop& desktop_;
    std::mt19937 random_;
    std::map<int, std::string> now_, stored_, open_;
    int number_ = 0;
};

int numberFrom(const char* variable, int otherwise) {
    const char* given = std::getenv(variable);
    return given ? std::atoi(given) : otherwise;
}

TEST_F(Outside, applicationsSaveEachDocumentInItsRowDuringRandomSteps) {
    const int stories = numberFrom("ORVEX_STORIES", 10), seed = numberFrom("ORVEX_SEED", 1);
    for (int number = seed; number < seed + stories; ++number) {
        vxFree(report);
        report = open();
        Story story(report, desktop, static_cast<unsigned>(number));
        for (int i = 0; i < 15; ++i) {
            story.step();
            ASSERT_EQ(story.held(), story.expected()) << number << story.told;
            if (i % 5 != 4) continue;
            ASSERT_TRUE(update(report)) << number << story.told << error();
            story.isStored();
        }
        for (const auto& [id, text] : story.expected()) ASSERT_EQ(stored(id), text == "none" ? "" : text) << story.told;
    }
}

}  // namespace
