/*
 * Checks how documents are handed to other programs, recognised by their bytes, turned from
 * templates into normal documents and read whole. The private file tests first use one object in
 * this process, then start child processes that are killed or exit, and look at what is left in
 * the folder named by TMPDIR. Each child repeats its test from the start, so the steps before an
 * EXPECT_EXIT must bear being run again.
 */
#include "platform/files/private_file.h"

#include "platform/files/document_template.h"
#include "platform/files/document_type.h"
#include "platform/files/whole_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zip.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

std::span<const std::byte> bytesOf(std::string_view text) { return std::as_bytes(std::span(text)); }

TEST(PrivateFile, reportsWhatOtherProgramsHaveWritten) {
    std::string path;
    {
        const auto file = PrivateFile::create(u"../../Price: list; rm -rf $HOME", "txt", bytesOf("one"));
        ASSERT_TRUE(file);
        path = file->path();
        // The leading "../../" is gone, and punctuation has become a space beside the space
        // already there, so "Price: list" has two spaces.
        EXPECT_TRUE(path.ends_with("/Price  list  rm  rf  HOME.txt")) << path;
        const auto rights = std::filesystem::status(std::filesystem::path(path).parent_path()).permissions();
        EXPECT_EQ(rights, std::filesystem::perms::owner_all);
        EXPECT_FALSE(file->takeChanged());
        std::ofstream(path).flush();  // an empty file is ignored
        EXPECT_FALSE(file->takeChanged());
        std::ofstream(path) << "another";
        const auto changed = file->takeChanged();
        ASSERT_TRUE(changed);
        EXPECT_TRUE(std::ranges::equal(*changed, bytesOf("another")));
        EXPECT_FALSE(file->takeChanged());
        std::filesystem::remove(path);
        EXPECT_FALSE(file->takeChanged());
    }
    // The path was copied out of the block because the object is gone here. Its destructor removes
    // the folder even though the file was already missing.
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::path(path).parent_path()));
}

// A process that was killed can't remove its files. The next process removes them, except those into which another
// program has written, and those that were left to the user.
TEST(PrivateFile, isRemovedByTheNextProcessIfItsOwnWasKilled) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // runs the test program again for each process
    const std::string folder = testing::TempDir() + "orvex_left_behind";
    std::filesystem::create_directories(folder);
    setenv("TMPDIR", folder.c_str(), 1);
    const auto end = [&] {
        const auto left = PrivateFile::create(u"left", "txt", bytesOf("one"));
        const auto written = PrivateFile::create(u"written", "txt", bytesOf("one"));
        std::ofstream(written->path()) << "another";
        // The temporary object is destroyed at the end of this line, so the copy must outlast its
        // own destructor as well as the next process's cleanup.
        PrivateFile::create(u"only copy", "txt", bytesOf("one"))->leaveToUser();
        // SIGKILL can't be handled, so neither destructors nor exit handlers run, and all three
        // files are still there afterwards.
        std::raise(SIGKILL);
    };
    EXPECT_EXIT(end(), testing::KilledBySignal(SIGKILL), "");
    // std::exit ends the process inside the expression, before the temporary object would be
    // destroyed. So next.txt must vanish by cleanup at exit, and left.txt by what this process
    // does about the killed one.
    EXPECT_EXIT((PrivateFile::create(u"next", "txt", bytesOf("one")), std::exit(0)), testing::ExitedWithCode(0), "");
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.path().extension() == ".txt") names.push_back(entry.path().filename());
    EXPECT_THAT(names, testing::UnorderedElementsAre("only copy.txt", "written.txt"));
    unsetenv("TMPDIR");
    std::filesystem::remove_all(folder);
}

// When a program ends normally, it removes its private files, except those into which another program has written, and
// those that were left to the user.
TEST(PrivateFile, staysIfAnotherProgramHasChangedIt) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const std::string folder = testing::TempDir() + "orvex_program_ends";
    std::filesystem::create_directories(folder);
    setenv("TMPDIR", folder.c_str(), 1);
    const auto end = [] {
        static PrivateFile* open[3];  // the files of a report that was not closed
        // release() takes the objects from their owners, so no destructor runs and only work done
        // during std::exit can remove left.txt.
        open[0] = PrivateFile::create(u"left", "txt", bytesOf("one")).release();
        open[1] = PrivateFile::create(u"written", "txt", bytesOf("one")).release();
        std::ofstream(open[1]->path()) << "another";
        open[2] = PrivateFile::create(u"only copy", "txt", bytesOf("one")).release();
        open[2]->leaveToUser();
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.path().extension() == ".txt") names.push_back(entry.path().filename());
    EXPECT_THAT(names, testing::UnorderedElementsAre("only copy.txt", "written.txt"));
    unsetenv("TMPDIR");
    std::filesystem::remove_all(folder);
}

// Returns the start of a ZIP file with these parts, which is enough to recognise its type.
std::string packed(const std::vector<std::string>& parts) {
    std::string bytes;
    for (const std::string& part : parts) {
        // The length is given because the header contains zero bytes. The name's length goes into
        // the byte at offset 26, so names must stay below 256 characters: "notes.txt" gives 9 and
        // a record of 30 + 9 + 1 = 40 bytes.
        std::string head("PK\3\4\24\0\0\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0", 30);
        head[26] = static_cast<char>(part.size());
        bytes += head + part + "x";
    }
    return bytes;
}

TEST(DocumentType, isRecognizedByTheBytes) {
    const std::string types = "[Content_Types].xml", links = "_rels/.rels",
                      letter = packed({types, links, "word/_rels/document.xml.rels", "word/document.xml"}),
                      sheet = packed({types, links, "xl/_rels/workbook.xml.rels", "xl/workbook.xml"}),
                      others = packed({"notes.txt"});
    // The views point into the strings above, which must outlive this table. The entry that starts
    // with a zero byte needs its explicit length, or its view would be empty.
    const struct {
        std::string_view bytes;
        const char16_t* name;
        const char* ending;
    } cases[] = {
        {"%PDF-1.4", u"application/pdf", "pdf"},
        {"GIF89a", u"image/gif", "gif"},
        {"Dear Sir", u"text/plain", "txt"},
        {std::string_view("\0\1\2\3", 4), u"application/octet-stream", ""},
        {letter, u"application/vnd.openxmlformats-officedocument.wordprocessingml.document", "docx"},
        {sheet, u"application/vnd.openxmlformats-officedocument.spreadsheetml.sheet", "xlsx"},
        {others, u"application/zip", "zip"},
    };
    for (const auto& [bytes, name, ending] : cases) {
        const DocumentType type = documentTypeOf(bytesOf(bytes));
        EXPECT_EQ(type.name, name);
        EXPECT_EQ(type.ending, ending);
    }
}

// The file of a template becomes that of a normal document. Otherwise word processors would not open the file itself,
// but create a new document from it.
TEST(DocumentTemplate, becomesANormalDocument) {
    const std::string path = testing::TempDir() + "orvex_template.ott",
                      content = R"(<document-content of="opendocument.text-template"/>)";
    const std::pair<const char*, std::string> parts[] = {
        {"mimetype", "application/vnd.oasis.opendocument.text-template"}, {"content.xml", content}};
    zip_t* const package = zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    // Bound by reference because zip_source_buffer doesn't copy the text. libzip reads it only in
    // zip_close, so it must live in parts until then.
    for (const auto& [name, text] : parts) {
        const auto part =
            zip_file_add(package, name, zip_source_buffer(package, text.data(), text.size(), 0), ZIP_FL_OVERWRITE);
        zip_set_file_compression(package, static_cast<zip_uint64_t>(part), ZIP_CM_STORE, 0);
    }
    ASSERT_EQ(zip_close(package), 0);
    const std::vector<std::byte> file = readWholeFile(path).value();
    const std::vector<std::byte> document = documentFromTemplate(file);
    const std::string text(reinterpret_cast<const char*>(document.data()), document.size());
    // After the header of 30 bytes come the 8 characters of the name and 39 of the type. The next
    // PK follows directly at 77, so "-template" was cut out and the rest moved up by 9 bytes.
    EXPECT_EQ(text.find("mimetypeapplication/vnd.oasis.opendocument.textPK"), 30u);
    EXPECT_NE(text.find(content), text.npos);
    EXPECT_EQ(documentFromTemplate(document), document);
    for (const std::string_view other : {"", "PK", "Dear Ann"}) {
        const std::span bytes = bytesOf(other);
        EXPECT_EQ(documentFromTemplate({bytes.begin(), bytes.end()}).size(), other.size());
    }
    std::filesystem::remove(path);
}

TEST(WholeFile, mustBeANormalFile) {
    // An endless device, a folder and a missing file give no result. README.md is a relative path,
    // so the tests must run in the folder that has it. A file above the limit is refused, not cut.
    EXPECT_FALSE(readWholeFile("/dev/zero"));
    EXPECT_FALSE(readWholeFile("/"));
    EXPECT_FALSE(readWholeFile("nowhere"));
    EXPECT_TRUE(readWholeFile("README.md"));
    EXPECT_FALSE(readWholeFile("README.md", 10));
}

}  // namespace
