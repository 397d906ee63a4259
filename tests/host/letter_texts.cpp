// The user edits the text of a rich text report. The command `orvex` saves it in the file with the definition, and
// keeps the rest of the definition as it is. A file in UTF-16 is saved in UTF-8.
#include "host/report.h"
#include "orvex/control.h"
#include "orvex/properties.h"
#include "tests/person.h"

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

// Gives an empty string if the file cannot be opened.
std::string contentOf(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Converts to UTF-16, as some editors save files. Each "?" becomes half of a surrogate pair.
std::string inUtf16(const std::string& text) {
    // FF FE marks little-endian UTF-16, in which an ASCII character is its own byte followed by a
    // zero. "?" becomes the bytes 3D D8, the unit D83D, which starts a pair that is never
    // finished.
    std::string bytes = "\xFF\xFE";
    for (const char character : text)
        bytes += character == '?' ? std::string("\x3D\xD8") : std::string{character, '\0'};
    return bytes;
}

TEST(LetterTexts, areSavedWithoutChangingTheRestOfTheDefinition) {
    // `rest` has a column whose database name looks like the detail band, so a plain search for
    // `detail(text=` could change the wrong place.
    const std::string
        start = "release 10;\norvex(processing=7 units=1)\n",
        rest = "table(column=(type=char(9) name=a dbname=\"detail(text='x')\"))\ndata(\"Ann\")\ncolumn(id=1)\n",
        written = "\\par\n}\"";
    // In the second case, the keyword, the spaces and the quotes differ from the first, and the
    // expected text keeps `Detail( ` and the space before the last bracket. The fourth case has no
    // detail band, so one is added on a line of its own before the table. In the last one, the
    // unfinished surrogate is saved as the three bytes ED A0 BD.
    const struct {
        std::string before, startsWith, endsWith;
    } cases[] = {
        {start + "detail(text=\"Dear\")\n" + rest, start + "detail(text=\"{\\rtf1", written + ")\n" + rest},
        {start + "Detail( TEXT = 'Dear ~'' )" + rest, start + "Detail( text=\"{\\rtf1", written + " )" + rest},
        {start + rest + "detail()", start + rest + "detail(text=\"{\\rtf1", written + " )"},
        {start + rest, start.substr(0, start.size() - 1) + "\ndetail(text=\"{\\rtf1", written + ")\n" + rest},
        {inUtf16(start + "detail()\n" + rest + "data(\"?\", \"Bob\")"), start + "detail(text=\"{\\rtf1",
         "data(\"\xED\xA0\xBD\", \"Bob\")"},
    };
    const std::string path = testing::TempDir() + "letter.orvex";
    for (const auto& [before, startsWith, endsWith] : cases) {
        SCOPED_TRACE(before);
        // The temporary stream is closed at the end of this statement, so the whole text is in the
        // file before a report opens it.
        std::ofstream(path) << before;
        withoutDisplay([&path] {
            // Each call opens the file anew, so the second one continues with what the first one
            // has saved.
            const auto write = [&path](const char16_t* text, bool isFirst) {
                ReportFile report(path);
                const VX_HANDLE frame = vxMakeWindow(u"", 600, 300, vxDefaultProcedure);
                const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 600, 300, frame,
                                                        1, nullptr, report.handle());
                report.setWindow(window);
                vxShowWindow(frame, 1);
                vxSetFocus(window);
                EXPECT_FALSE(report.hasChanges());
                // Goes to the end of the existing text, so that the second call puts "!" after the
                // words of the first.
                orvexPressKey("End");
                orvexType(text);
                EXPECT_TRUE(report.hasChanges());
                EXPECT_TRUE(report.save());
                EXPECT_FALSE(report.hasChanges());
                if (isFirst) return vxDestroyWindow(frame);
                std::string shown;
                orvexDrawnTexts(
                    window, 0, 0, 600, 300,
                    [](void* all, int, int, const char16_t* drawn) {
                        *static_cast<std::string*>(all) += toUtf8(drawn);
                    },
                    &shown);
                // Quotes, `~` and the backslash have a meaning in definitions or in RTF, so this
                // shows that they survive saving and opening.
                EXPECT_TRUE(shown.ends_with("\"you\" ~ \\ 'all'!")) << shown;
                return vxDestroyWindow(frame);
            };
            write(u"\"you\" ~ \\ 'all'", true);
            write(u"!", false);
        });
        const std::string after = contentOf(path);
        // Compares just the two ends, which leaves the details of the rich text between them open.
        EXPECT_TRUE(after.starts_with(startsWith)) << after;
        EXPECT_TRUE(after.ends_with(endsWith)) << after;
    }
}

// The letter comes from a file of a word processor, with a header and a footer. After one of these texts has been
// changed, the saved definition must contain the whole letter.
TEST(LetterTexts, keepTheHeaderAndFooterOfAWordProcessorFile) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_letterhead";
    std::filesystem::create_directories(folder);
    const std::string rest = "table(column=(type=char(9) name=a dbname=\"a\"))\ndata(\"Ann\")\ncolumn(id=1)\n";
    const std::string letter = "{\\rtf1{\\header Lind & Okafor\\par}{\\footer Page 1\\par}Dear client,\\par}";
    // The definitions name this file without its folder, so it has to be found beside
    // `letter.orvex`.
    std::ofstream(folder / "letter.rtf") << letter;
    // After saving, the definition holds the letter itself, so `after` no longer has
    // `richtext.initialfile`. The other attributes stay in place. An empty `header` means that the
    // header must be gone.
    const struct {
        std::string before, after;
        const char16_t* change;
        const char *header, *footer;
    } cases[] = {
        {"orvex(processing=7 richtext.initialfile=\"letter.rtf\" units=1)\n", "orvex(processing=7 units=1)",
         u"orvex.detail.text='Dear friend'", "Lind & Okafor", "Page 1"},
        {"orvex(processing=7 richtext.initialfile=\"letter.rtf\")\n", "orvex(processing=7)", u"orvex.header.text=''",
         "", "Page 1"},
        {"orvex(processing=7)\ndetail(text=\"" + letter + "\")\n", "orvex(processing=7)", u"orvex.header.text=''", "",
         "Page 1"},
    };
    for (const auto& [before, after, change, header, footer] : cases) {
        SCOPED_TRACE(before);
        const std::string path = (folder / "letter.orvex").string();
        std::ofstream(path) << "release 10;\n" << before << rest;
        const auto has = [](const ReportFile& report, const char16_t* attribute, std::string_view text) {
            // A missing answer counts as empty. An empty `text` needs its own comparison, because
            // `find` would find it in every string.
            const char16_t* const answer = vxDescribe(report.handle(), attribute);
            const std::string said = answer ? toUtf8(answer) : "";
            return text.empty() ? said.empty() : said.find(text) != said.npos;
        };
        {
            // This report is gone before the next one opens the file, so the checks below depend
            // on what was saved.
            ReportFile report(path);
            vxModify(report.handle(), change);
            EXPECT_TRUE(report.save());
        }
        const ReportFile report(path);
        EXPECT_TRUE(has(report, u"orvex.header.text", header));
        EXPECT_TRUE(has(report, u"orvex.detail.text", "Dear"));
        EXPECT_TRUE(has(report, u"orvex.footer.text", footer));
        EXPECT_TRUE(contentOf(path).starts_with("release 10;\n" + after)) << contentOf(path);
    }
    std::filesystem::remove_all(folder);
}

// Two users change the same report. Before the second one overwrites the text of the first one, a question appears.
TEST(LetterTexts, areNotOverwrittenWithoutAQuestion) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_shared";
    std::filesystem::create_directories(folder);
    const std::string path = (folder / "letter.orvex").string(), diary = (folder / "diary.txt").string();
    std::ofstream(path)
        << "release 10; orvex(processing=7) detail(text=\"Dear\") table(column=(type=char(9) name=a dbname=\"a\"))";
    std::ofstream(diary) << "mine";
    // Saving uses a temporary file with this name. It must not write to the diary through the link.
    std::filesystem::create_symlink(diary, path + ".saving");
    withoutDisplay([&] {
        // Both read the file before either one saves, so the copy in `bob` is out of date as soon
        // as `ann` has saved.
        ReportFile ann(path), bob(path);
        vxModify(ann.handle(), u"orvex.detail.text='Ann'");
        vxModify(bob.handle(), u"orvex.detail.text='Bob'");
        EXPECT_TRUE(ann.save());
        // The answer must be prepared before saving, because the question appears during `save`.
        orvexAnswerBox(VX_ANSWER_NO);
        EXPECT_FALSE(bob.save());
        EXPECT_NE(contentOf(path).find("\"Ann\""), std::string::npos);
        orvexAnswerBox(VX_ANSWER_YES);
        EXPECT_TRUE(bob.save());
        // The version of `bob` is now the one in the file, so saving it again asks nothing.
        vxModify(bob.handle(), u"orvex.detail.text='Bob again'");
        EXPECT_TRUE(bob.save());
        std::string boxes;
        orvexShownBoxes([](void* all, const char16_t*,
                           const char16_t* text) { *static_cast<std::string*>(all) += toUtf8(text) + "|"; },
                        &boxes);
        // There are two questions in all, one answered with No and one with Yes.
        const std::string question = "letter.orvex has changed since you opened it. Replace it with your version?|";
        EXPECT_EQ(boxes, question + question);
    });
    EXPECT_NE(contentOf(path).find("\"Bob again\""), std::string::npos);
    EXPECT_EQ(contentOf(diary), "mine");
    std::filesystem::remove_all(folder);
}

}  // namespace
