// Imports files as other applications write them.
#include "engine/data/import/import.h"
#include "engine/notify/host_codes.h"
#include "orvex/import.h"
#include "orvex/report.h"
#include "platform/settings/settings.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace {

using namespace std::string_literals;

// The stream is a temporary that closes at the end of its statement, so the file is complete
// before its path is returned. Binary mode keeps bytes such as \r\n as they are.
std::string fileWith(const std::string& name, const std::string& bytes) {
    const std::string path = testing::TempDir() + name;
    std::ofstream(path, std::ios::binary) << bytes;
    return path;
}

// Returns the rows, as in "Apple|1; Plum|; ", and the code with which reading ended.
std::string read(CVX_ImportData& source) {
    std::string text;
    Status result = source.Open();
    ImportedRow row;
    // If Open() fails, the loop is skipped and its code is returned without any rows. Otherwise
    // the code is the one with which NextRow() ended the loop.
    while (result == Status::ok && (result = source.NextRow(row)) == Status::ok) {
        for (const ImportedValue& value : row) text += toUtf8(value.text) + '|';
        text += "; ";
    }
    return text + std::to_string(codeOf(result));
}
std::string readFile(ImportFormat format, const std::string& path) {
    return read(*newImporter({ImportSource::file, format, fromUtf8(path)}));
}

// Describes one field, padded with zeros. The name takes bytes 0 to 10 and the type byte 11. The
// length follows at byte 16 if `size` is 32, but directly at byte 12 if it is 16.
std::string field(const std::string& name, char type, char length, std::size_t size) {
    std::string bytes = name;
    bytes.resize(11);
    bytes += type;
    if (size == 32) bytes.resize(16);
    bytes += length;
    bytes.resize(size);
    return bytes;
}
std::string fieldsOf(std::size_t size) {
    return field("NAME", 'C', 6, size) + field("PRICE", 'N', 5, size) + field("SINCE", 'D', 8, size) +
           field("NOTES", 'M', 2, size) + '\x0D';
}
// The deletion mark and the lengths given in fieldsOf(): 1 + 6 + 5 + 8 + 2 = 22.
constexpr char recordLength = 22;

TEST(Import, readsDbaseFiles) {
    // Each row must have exactly `recordLength` bytes. The row marked with * is skipped, zeros and
    // spaces after a text are cut, a space before it stays, and a blank month counts as January.
    // The suffix s keeps the text from ending at the first \0.
    const std::string records =
        " Apfel\xE4  1.520070131.."
        "*Gone    9.920070131.."
        " Plum\0\0     2007  31.."
        "  Fig               "
        ".."s;
    std::string header3("\x83\x01\x01\x01\x04\0\0\0", 8);
    // Rows begin where the header says: 32 bytes, four fields of 32, the end mark and 7 bytes of
    // "garbage" make 168. A reader that went on right after the end mark would take "garbage" for
    // a row.
    header3 += std::string({char(32 + 4 * 32 + 1 + 7), 0, recordLength, 0}) + std::string(20, '\0');
    const std::string file3 = header3 + fieldsOf(32) + "garbage" + records;
    std::string file2("\x02\x04\0\x01\x01\x01", 6);
    file2 += std::string({recordLength, 0}) + fieldsOf(16);
    // This older layout does not store the length of its header. Rows begin at byte 521, after
    // room for 32 fields: 8 + 32 * 16 + 1.
    file2.resize(521);
    file2 += records;

    const std::string rows = "Apfelä|1.5|01/31/2007||; Plum||01/31/2007||; ";
    EXPECT_EQ(readFile(ImportFormat::dbase, fileWith("3.dbf", file3 + '\x1A')), rows + " Fig||||; -1");
    EXPECT_EQ(readFile(ImportFormat::dbase, fileWith("2.dbf", file2)), rows + " Fig||||; -1");
    std::string russian = file3 + '\x1A';  // marked with another code page
    russian[29] = '\xC9';
    EXPECT_TRUE(readFile(ImportFormat::dbase, fileWith("russian.dbf", russian)).starts_with("Apfelд|1.5|"));
    // These marks stand for DOS code pages, in which ä is \x84 instead of \xE4.
    for (const auto& [mark, letter] :
         {std::pair('\x01', '\x84'), {'\x02', '\x84'}, {'\x64', '\x84'}, {'\x66', '\x84'}}) {
        std::string ofDos = file3;
        ofDos[29] = mark;
        ofDos[ofDos.find('\xE4')] = letter;
        EXPECT_TRUE(readFile(ImportFormat::dbase, fileWith("dos.dbf", ofDos)).starts_with("Apfelä|1.5|")) << +mark;
    }
    russian[29] = '\x65';
    EXPECT_TRUE(readFile(ImportFormat::dbase, fileWith("russian.dbf", russian)).starts_with("Apfelф|1.5|"));
    std::string utf8 = file3;
    // Both texts have 6 bytes, so the row keeps its length. No mark is set, so the reader has to
    // recognize UTF-8 by the bytes themselves.
    utf8.replace(utf8.find("Apfel\xE4"), 6, "\xC3\x84pfel");
    EXPECT_TRUE(readFile(ImportFormat::dbase, fileWith("utf8.dbf", utf8)).starts_with("Äpfel|1.5|"));
    utf8.replace(utf8.find("pfel"), 4, "pfe\xC3");  // the field ends within a character
    EXPECT_TRUE(readFile(ImportFormat::dbase, fileWith("utf8.dbf", utf8)).starts_with("Äpfe|1.5|"));
    // The last row lacks one byte. The complete rows before it are still returned, then the
    // failure.
    EXPECT_EQ(readFile(ImportFormat::dbase, fileWith("cut.dbf", file3.substr(0, file3.size() - 1))), rows + "-7");
    // The file ends within the third field description, which begins at byte 32 + 2 * 32 = 96.
    EXPECT_EQ(readFile(ImportFormat::dbase, fileWith("cut.dbf", file3.substr(0, 100))), "-7");
    EXPECT_EQ(readFile(ImportFormat::dbase, fileWith("none.dbf", "GIF89a")), "-10");
    useSettings(u"[intl]\niDate=1");
    EXPECT_TRUE(readFile(ImportFormat::dbase, fileWith("2.dbf", file2)).starts_with("Apfelä|1.5|31/01/2007|"));
    useSettingsFiles();
}

// The file is read in blocks. A row may begin in one block and end in another.
TEST(Import, readsRowsAcrossBlocks) {
    std::u16string text;
    std::ostringstream expected;
    // A row takes 9 bytes and its value, 292,500 bytes in all. As the lengths vary, blocks end at
    // different places within the rows. The line break in quotes belongs to the value.
    for (int i = 0; i < 5000; ++i) {
        const std::string value(static_cast<std::size_t>(i % 100), 'a');
        text += fromUtf8("\"" + value + "\r\n\",ä\r\n").view();
        expected << value << "\r\n|ä|; ";
    }
    const std::string path = fileWith("long.csv", encodeText(text, Encoding::utf8).bytes);
    EXPECT_EQ(readFile(ImportFormat::csv, path), expected.str() + "-1");
}

// Files are read in blocks of 65,536 bytes. The last value begins with a quote that is not closed.
TEST(Import, keepsAnUnclosedQuoteWhereverTheFileEnds) {
    const std::string last = "Ann,\"Bob";
    for (const std::size_t size : {65535, 65536, 65537, 131072}) {
        // The subtracted 1 is the line break, so the file has exactly `size` bytes: 65,527 + 1 + 8
        // = 65,536, for example. The sizes lie just below, at and just above the end of a block,
        // and at the end of the second.
        const std::string first(size - last.size() - 1, 'x');
        EXPECT_TRUE(readFile(ImportFormat::csv, fileWith("ends.csv", first + "\n" + last)) ==
                    first + "|; Ann|\"Bob|; " + std::to_string(codeOf(Status::noMoreRows)))
            << size;
    }
}

TEST(Import, failsIfAFileCannotBeRead) {
    // The path is that of a directory, which has no bytes to read.
    for (const ImportFormat format : {ImportFormat::text, ImportFormat::csv, ImportFormat::dbase})
        EXPECT_EQ(readFile(format, testing::TempDir()), "-7");
}

TEST(Import, writesATraceFileForXml) {
    const std::string path = testing::TempDir() + "trace.txt";
    const VX_HANDLE report = vxCompile(
        Text(uR"(release 10; table(column=(type=long name=id dbname="id") column=(type=char(9) name=name )"
             uR"(dbname="name")) export.xml(template=(name="a" xml="<l><r )"
             uR"(code='id'><n>name</n><m>name</m><o>other</o></r></l>")) import.xml(usetemplate="a" trace=yes )"
             u"tracefile=\"" +
             std::u16string(fromUtf8(path)) + u"\")")
            .c_str(),
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    const VX_IMPORT_REQUEST request = {u"<l><r code='7'><n>Ann</n></r></l>", VX_IMPORT_XML | VX_IMPORT_FROM_STRING};
    EXPECT_EQ(vxOpImportFile(report, &request), 1);
    vxFree(report);
    std::stringstream trace;
    trace << std::ifstream(path).rdbuf();
    // The trace follows the template, not the data: m and o are listed although the imported text
    // lacks them. Column 2 already belongs to n when m asks for it.
    EXPECT_EQ(trace.str(),
              "Import of \r\nTemplate: a\r\n/l/r/@code: column 1, id\r\n/l/r/n: column 2, name\r\n"
              "/l/r/m: column 2, name, has another element\r\n/l/r/o: there is no column called other\r\n");
}

}  // namespace
