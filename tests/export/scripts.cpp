// Saves texts in many writing systems (scripts). Files must contain them unchanged. If a format can't store them, the
// program gets a message.
#include "tests/platform/scripts.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

// Builds a report with one row for each text in scriptTexts and saves it in one format after
// another from the same handle. Text-based formats and PDF are read back, turned into UTF-16
// without character references or direction marks, and searched for the texts. For the spreadsheet
// and database formats, only the result and the message are checked. The message is fetched right
// after each save, before the next one starts.
constexpr int rowCount = static_cast<int>(std::size(scriptTexts));

VX_HANDLE reportOfScripts() {
    std::u16string definition =
        uR"(release 10; orvex(units=1) detail(height=30) table(column=(type=char(80) name=text dbname="text")) data()";
    // Only the first text has no comma before it. It is recognized by its address, so the loop
    // must go by reference. Nothing is escaped, so a text must not contain a double quote.
    for (const ScriptText& each : scriptTexts)
        definition.append(&each == scriptTexts ? u"\"" : u", \"").append(each.text).append(u"\"");
    definition +=
        uR"() column(band=detail id=1 x="10" y="0" width="600" height="28" font.face="Arial" )"
        uR"(font.height="-12" )"
        uR"(font.family="2"))";
    const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
    if (report) vxInstanceInit(report);
    return report;
}

std::u16string messageOf(VX_HANDLE report) {
    const char16_t* const message = vxGetMessageText(report);
    std::u16string copy(message);
    // The caller has to release the message, so it is copied first.
    vxStgFree(report, message);
    return copy;
}

// Replaces references such as &#1046; with the characters.
std::u16string withoutEntities(std::u16string_view page) {
    std::u16string text;
    for (std::size_t i = 0; i < page.size(); ++i) {
        // Without a closing semicolon, the characters are copied as they are.
        const std::size_t end = page.substr(i, 2) == u"&#" ? page.find(u';', i) : page.npos;
        if (end == page.npos) {
            text += page[i];
            continue;
        }
        const long code = std::strtol(toUtf8(page.substr(i + 2, end - i - 2)).c_str(), nullptr, 10);
        // Codes above 0xFFFF become a surrogate pair. 0xD7C0 is 0xD800 - (0x10000 >> 10), so
        // 0x1F600 gives 0xD83D and then 0xDE00.
        if (code > 0xFFFF) text += static_cast<char16_t>(0xD7C0 + (code >> 10));
        text += static_cast<char16_t>(code > 0xFFFF ? 0xDC00 + (code & 0x3FF) : code);
        i = end;
    }
    return text;
}

}  // namespace

TEST(SavedScripts, textsInManyWritingSystemsCanBeSaved) {
    const std::string folder = testing::TempDir() + "/orvex_scripts/";
    std::filesystem::create_directories(folder);
    const VX_HANDLE report = reportOfScripts();
    ASSERT_TRUE(report);
    const struct {
        int format;
        const char* command;  // converts the file to a text; null if it already is one
        Encoding encoding = Encoding::utf8;
    } cases[] = {
        {VX_SAVE_TEXT, nullptr},
        {VX_SAVE_CSV, nullptr},
        {VX_SAVE_DIF, nullptr},
        {VX_SAVE_SQL, nullptr},
        {VX_SAVE_SYLK, nullptr},
        {VX_SAVE_XML, nullptr, Encoding::utf16LittleEndian},
        {VX_SAVE_XSLFO, nullptr, Encoding::utf16LittleEndian},
        {VX_SAVE_HTML_TABLE, nullptr},
        {VX_SAVE_HTML_PAGE, nullptr},
        {VX_SAVE_PDF, "pdftotext "},
    };
    for (const auto& [format, command, encoding] : cases) {
        const std::string path = folder + std::to_string(format);
        EXPECT_GE(vxOpSaveAs(report, fromUtf8(path).c_str(), format, VX_ENCODING_UTF8), 1);
        EXPECT_EQ(messageOf(report), u"");
        std::ifstream file(path, std::ios::binary);
        std::string bytes(std::istreambuf_iterator<char>(file), {});
        // The hyphen makes pdftotext write to its standard output instead of a file.
        if (command) bytes = outputOf(command + path + " -");
        std::u16string text = withoutEntities(decodeText(bytes, encoding).text);
        // Such a mark inside a text would make the search below miss it.
        std::erase_if(text, [](char16_t unit) { return unit >= 0x202A && unit <= 0x202E; });  // direction marks
        for (const auto& [script, wanted] : scriptTexts)
            EXPECT_NE(text.find(wanted), text.npos) << script << " in format " << format;
    }
    // These formats store texts in a single code page, so some characters are lost, and the program gets a message.
    for (const int format :
         {VX_SAVE_DBASE2, VX_SAVE_DBASE3, VX_SAVE_EXCEL2, VX_SAVE_EXCEL5, VX_SAVE_WKS, VX_SAVE_WK1}) {
        const std::string path = folder + std::to_string(format);
        // Lost characters are not a failure: the result is still the full number of rows.
        EXPECT_EQ(vxOpSaveAs(report, fromUtf8(path).c_str(), format, VX_ENCODING_UTF8), rowCount);
        EXPECT_NE(messageOf(report), u"") << format;
    }
    // No message is expected here, so the one from the loop above must not linger.
    EXPECT_EQ(vxOpSaveAs(report, fromUtf8(folder + "again").c_str(), VX_SAVE_EXCEL8, VX_ENCODING_UTF8), rowCount);
    EXPECT_EQ(messageOf(report), u"");
    vxFree(report);
}
