/*
 * Checks the conversion between UTF-16 and bytes, the choice of a code page by language, and the
 * reading of text files whose encoding must be detected. The code page and LC_ALL belong to the
 * whole process, so a test that changes them sets them back at its end. Later tests rely on
 * windows-1252, also for files that are not Unicode.
 */
#include "platform/text/encoding.h"

#include "platform/text/desktop_language.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

namespace {

TEST(CodePage, convertsTextsAndReportsMissingCharacters) {
    EXPECT_EQ(codePage(), "windows-1252");
    EXPECT_EQ(encodeText(u"7 € für").bytes, "7 \x80 f\xFCr");
    EXPECT_TRUE(encodeText(u"7 € für").complete);
    // The emoji is two UTF-16 units but gives only one question mark.
    EXPECT_EQ(encodeText(u"Жa\U0001F600").bytes, "?a?");
    EXPECT_FALSE(encodeText(u"Ж").complete);
    EXPECT_TRUE(encodeText(u"é").complete);
    EXPECT_EQ(decodeText("7 \x80 f\xFCr").text, u"7 € für");

    EXPECT_FALSE(setCodePage("no such page"));
    EXPECT_FALSE(setCodePage("UTF-16"));
    ASSERT_TRUE(setCodePage("windows-932"));
    // The Japanese character takes two bytes in this code page, the letter one.
    EXPECT_EQ(encodeText(u"字a").bytes.size(), 3u);
    EXPECT_EQ(decodeText(encodeText(u"字a").bytes).text, u"字a");
    // \x8E is the first of two bytes, and the second is missing.
    EXPECT_FALSE(decodeText("a\x8E").complete);
    ASSERT_TRUE(setCodePage("windows-1252"));

    EXPECT_EQ(encodeText(u"aé", Encoding::utf16BigEndian).bytes, std::string_view("\0a\0\xE9", 4));
    EXPECT_EQ(decodeText("\xFF", Encoding::utf8).complete, false);
}

TEST(CodePage, followsTheLanguage) {
    // Copied, because setenv() can invalidate the result of getenv(). If the variable was not set,
    // it is empty afterwards.
    const std::string before = ::getenv("LC_ALL") ? ::getenv("LC_ALL") : "";
    // The language decides, not the encoding in the name: ja_JP.eucJP still gives windows-932. For
    // Serbian, "@latin" changes the page from 1251 to 1250. An unknown name gives windows-1252.
    const struct {
        const char *locale, *codePage, *letters;
    } cases[] = {
        {"C.UTF-8", "windows-1252", "é"},     {"de_DE.UTF-8", "windows-1252", "ß"},
        {"ru_RU.UTF-8", "windows-1251", "Ж"}, {"pl_PL", "windows-1250", "ł"},
        {"sr_RS@latin", "windows-1250", "š"}, {"sr_RS", "windows-1251", "ђ"},
        {"tr_TR.UTF-8", "windows-1254", "ğ"}, {"ja_JP.eucJP", "windows-932", "字"},
        {"zh_TW.UTF-8", "windows-950", "漢"}, {"zh_CN.UTF-8", "windows-936", "汉"},
        {"ko", "windows-949", "한"},          {"th_TH", "windows-874", "ก"},
        {"nonsense!", "windows-1252", "é"},
    };
    for (const auto& [locale, page, letters] : cases) {
        setenv("LC_ALL", locale, 1);
        EXPECT_EQ(codePageOf(desktopLanguage("LC_CTYPE")), page) << locale;
        ASSERT_TRUE(setCodePage(page)) << page;
        // The letters are UTF-8 in this source file. Each must exist in the page that was just
        // set.
        EXPECT_TRUE(encodeText(decodeText(letters, Encoding::utf8).text).complete) << locale;
    }
    setenv("LC_ALL", before.c_str(), 1);
    ASSERT_TRUE(setCodePage("windows-932"));
    // The text needs 1 + 2 + 2 bytes. With a limit of 4, the last character is left out as a
    // whole, so 3 bytes remain.
    EXPECT_EQ(encodeWithin(4, u"a字字").size(), 3u);
    EXPECT_EQ(encodeWithin(5, u"a字字").size(), 5u);
    ASSERT_TRUE(setCodePage("windows-1252"));
}

class TextFiles : public testing::Test {
protected:
    // The process id keeps test programs that run at the same time apart.
    std::string path = std::filesystem::temp_directory_path() / ("orvex_text_" + std::to_string(::getpid()));
    ~TextFiles() override { std::filesystem::remove(path); }

    std::u16string readBack(std::string_view bytes) {
        // The temporary stream is closed at the end of this statement, so the content is complete
        // before TextFile opens it.
        std::ofstream(path, std::ios::binary) << bytes;
        TextFile file(path);
        std::u16string text;
        TextFile::Outcome outcome;
        // Each call appends the next part to the text.
        while ((outcome = file.read(text)) == TextFile::Outcome::more) {}
        EXPECT_EQ(outcome, TextFile::Outcome::end);
        return text;
    }
};

TEST_F(TextFiles, areReadInTheirEncoding) {
    using namespace std::string_view_literals;
    // Without a byte order mark, bytes that are not UTF-8 are read in the code page, such as a
    // single \xFC. After a valid UTF-8 character, an incomplete one at the end does not change
    // that choice. UTF-16 is also recognized by its zero bytes.
    const struct {
        std::string_view bytes;
        std::u16string_view text;
    } cases[] = {
        {"", u""},
        {"plain\r\n", u"plain\r\n"},
        {"\xEF\xBB\xBFgr\xC3\xBC\xC3\x9F", u"grüß"},
        {"gr\xC3\xBC\xC3\x9F", u"grüß"},
        {"gr\xFC\xDF", u"grüß"},
        {"Caf\xE9", u"Café"},
        {"gr\xC3\xBC\xC3", u"grü\uFFFD"},  // UTF-8 without the last byte
        {"\xFF\xFEg\0\xFC\0"sv, u"gü"},
        {"\xFE\xFF\0g\0\xFC"sv, u"gü"},
        {"l\0i\0n\0e\0\r\0\n\0"sv, u"line\r\n"},
        {"\0l\0i\0n\0e"sv, u"line"},
    };
    for (const auto& [bytes, text] : cases) EXPECT_EQ(readBack(bytes), text) << testing::PrintToString(bytes);
}

// The file is read in parts. A part can end within a character, and the first part may not show the encoding yet.
TEST_F(TextFiles, canBeLongerThanOnePart) {
    std::string utf8(70'000, 'a');
    std::u16string text(70'000, u'a');
    for (int i = 0; i < 50'000; ++i) utf8 += "€", text += u'€';
    EXPECT_EQ(readBack(utf8), text);
    EXPECT_EQ(readBack(encodeText(text, Encoding::codePage).bytes), text);
    // Byte 65536 is \xC4, which could begin a UTF-8 character. Only the "l" after it shows that
    // the file is in the code page.
    EXPECT_EQ(readBack(std::string(65'535, 'a') + "\xC4lter"), std::u16string(65'535, u'a') + u"Älter");
    EXPECT_EQ(readBack("\xFF\xFE" + encodeText(text, Encoding::utf16LittleEndian).bytes), text);
}

TEST_F(TextFiles, reportThatTheyCannotBeRead) {
    std::u16string text = u"kept";
    EXPECT_FALSE(TextFile("/no/such/file").isOpen());
    EXPECT_EQ(TextFile("/no/such/file").read(text), TextFile::Outcome::failed);
    // On Linux, a directory can be opened for reading, but reading from it fails.
    EXPECT_EQ(TextFile("/").read(text), TextFile::Outcome::failed);
    EXPECT_EQ(text, u"kept");
}

}  // namespace
