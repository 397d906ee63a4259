// A report must show the same words in the same order in its window, its preview, PDF files, web pages and other
// outputs. The test needs no expected results. Its definitions combine features as real reports do.
#include "orvex/accessible.h"
#include "orvex/control.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "tests/sample_database.h"
#include "tests/web_xhtml/published.h"

namespace {

// Renders each sample report through several outputs and compares the words with those painted in
// its window. A Shown compiles one definition, puts it in a ReportInWindow, retrieves its rows and
// has one method per output that returns the words as text. compare picks these methods from
// tables of member pointers and passes both texts through inOneLine, so spacing and line breaks
// don't count. The methods share one window and one output file, and some of them change the
// report, so the order of the tables and of the steps in the test matters.
std::string inOneLine(const std::string& text) {
    std::istringstream words(text);
    std::string line;
    for (std::string word; words >> word; line += word) line += line.empty() ? "" : " ";
    return line;
}

// Repeated words are kept, so two sorted lists are equal only if each word occurs equally often in
// both.
std::vector<std::string> sorted(const std::string& line) {
    std::istringstream words(line);
    std::vector<std::string> all(std::istream_iterator<std::string>(words), {});
    std::ranges::sort(all);
    return all;
}

// The frame, the window in it and the recording share this size, so the report is painted on an
// area as large as its window.
constexpr Size paper = {1000, 3000};

// Holds a report in a window of its own and reads its words by painting it into a recording. The
// members are initialized in the order of their declaration: window_ needs both report_ and
// frame_, so it must stay last.
class ReportInWindow {
public:
    explicit ReportInWindow(VX_HANDLE report)
        : report_(report),
          frame_(vxMakeWindow(u"Frame", paper.width, paper.height, vxDefaultProcedure)),
          window_(
              vxCreateWindow(nullptr, u"", 0x50000000, 0, 0, paper.width, paper.height, frame_, 1, nullptr, report_)) {
        // The path is relative, as are the others in this test, so it must run from the folder
        // that contains tests.
        const char16_t* const folders[] = {u"tests/outputs/within"};
        vxSetLibrary(window_, folders, 1);
        vxShowWindow(frame_, 1);
    }
    ~ReportInWindow() { vxDestroyWindow(frame_); }
    // A copy would destroy the same frame a second time.
    ReportInWindow(const ReportInWindow&) = delete;
    ReportInWindow& operator=(const ReportInWindow&) = delete;

    VX_HANDLE window() const { return window_; }
    std::string words() const {
        orvexWait(0);
        Recording recording({.size = paper});
        DeviceContext device(recording);
        vxPaint(*findInstance(report_), device);
        std::string words;
        // The space keeps neighbouring texts apart: "ab" and "cd" become "ab cd " and not "abcd".
        // inOneLine later drops the one at the end.
        for (const auto& text : recording.texts()) words += toUtf8(text.text) + ' ';
        return words;
    }

private:
    const VX_HANDLE report_, frame_, window_;
};

VX_HANDLE compiled(const std::string& definition) {
    return vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
}

class Shown {
public:
    Shown(const std::string& name, VX_HANDLE transaction)
        : definition_(CompiledFromText::contentOf("tests/outputs/" + name + ".orvex")),
          report_(compiled(definition_)),
          files_(name) {
        // The transaction must be set before the rows are retrieved. A report without rows fails
        // here, but the constructor goes on, because EXPECT does not return.
        vxSetTrans(window(), transaction);
        EXPECT_GT(vxRetrieve(window(), nullptr, 0), 0) << name;
        files_.steer(window());
    }

    std::string inWindow() const { return report_.words(); }
    // Changes the window that the other methods use. A report whose processing is "2" stays in
    // preview, so its later outputs, and the window words they are compared with, are taken in
    // that state.
    std::string inPreview() const {
        change(window(), u"orvex.print.preview=yes");
        const std::string words = inWindow();
        if (describe(window(), u"orvex.processing") != "2") change(window(), u"orvex.print.preview=no");
        return words;
    }
    // With -raw, pdftotext keeps the order in which the texts were written to the file instead of
    // arranging them by position, and "-" sends them to standard output.
    std::string onPaper() const { return outputOf("pdftotext -raw '" + saved(VX_SAVE_PDF) + "' -"); }
    // The second report comes from the same definition but gets no transaction and retrieves
    // nothing; its rows can only come from the first window.
    std::string onSharedRows() const {
        const ReportInWindow other(compiled(definition_));
        EXPECT_EQ(vxShareData(window(), other.window()), 0);
        return other.words();
    }
    std::string whenStored() const {  // the stored report is opened without a database
        const Text file = fromUtf8(saved(VX_SAVE_REPORT));
        const VX_HANDLE report = vxLoadFile(file.c_str(), nullptr);
        EXPECT_GE(vxLoadData(file.c_str(), report), 0);
        const ReportInWindow other(report);
        return other.words();
    }
    std::string asXhtml() const {
        // The temporary stream is closed at the end of this statement, so the page is completely
        // written before another program reads it.
        std::ofstream(file()) << describe(window(), u"orvex.data.xhtml");
        return wordsOfPage(file());
    }
    std::string asXmlPage() const {
        files_.clear();
        // The call is needed for the files it leaves, which the next line reads; its result is not
        // used.
        describe(window(), u"orvex.data.xmlweb");
        const std::string page = transformed(files_.file(".xsl"), files_.file(".xml"));
        std::ofstream(file()) << page;
        return wordsOfPage(file());
    }
    std::string asTable() const { return wordsOfPage(saved(VX_SAVE_HTML_TABLE), "--html"); }
    std::string asPage() const { return wordsOfPage(saved(VX_SAVE_HTML_PAGE), "--html"); }
    std::string asFormattingObjects() const { return wordsOfPage(saved(VX_SAVE_XSLFO)); }
    std::string asText() const {
        // The space between values keeps them separate words, and without quotes no additional
        // characters stick to them. Success is exactly 1 here, while saved accepts any result from
        // 0 up.
        EXPECT_EQ(vxSaveAsAsciiEncoded(window(), fromUtf8(file()).c_str(), u" ", u"", u"\n", 0, VX_ENCODING_UTF8), 1);
        return CompiledFromText::contentOf(file());
    }
    std::string readOut() const {
        constexpr int invisible = 0x8000, checkBox = 44, radioButton = 45;
        VX_ACCESSIBLE all = {};
        KR_CreateOrvexAccessible(window(), &all);
        int count = 0;
        all.table->get_accChildCount(all.object, &count);
        std::string words;
        // Children are numbered from 1, because 0 means the object itself.
        for (int child = 1; child <= count; ++child) {
            // Both start at 0 for each child, so nothing is carried over from the previous one.
            int state = 0, role = 0;
            all.table->get_accState(all.object, child, &state);
            all.table->get_accRole(all.object, child, &role);
            if (state & invisible) continue;
            // The window shows the label of a check box or radio button, which is its name; its
            // value would be a different word.
            const bool isButton = role == checkBox || role == radioButton;
            const char16_t* text = nullptr;
            (isButton ? all.table->get_accName : all.table->get_accValue)(all.object, child, &text);
            if (text) words += toUtf8(text) + ' ';
            // The text is freed only after it has been copied into words.
            vxStgFree(window(), text);
        }
        all.table->Release(all.object);
        return words;
    }

    VX_HANDLE window() const { return report_.window(); }
    // Changes the report for good, although the method is const, so the outputs that need the
    // inner report must be compared earlier. Without a report named "within" it does nothing.
    void dropReportsWithin() const {
        if (describe(window(), u"within.type") == "report") change(window(), u"destroy within");
    }

private:
    // Every output is saved under this one name and replaces the one before, so each must be read
    // before the next is saved.
    std::string file() const { return files_.folder() / "shown"; }
    std::string saved(int format) const {
        EXPECT_GE(vxOpSaveAs(window(), fromUtf8(file()).c_str(), format, VX_ENCODING_UTF8), 0);
        return file();
    }
    static std::string wordsOfPage(const std::string& page, const std::string& kind = "") {
        // The option --html makes xsltproc accept pages that are not well-formed XML, and --nonet
        // keeps it from fetching anything from the network.
        return everythingFrom("xsltproc --nonet " + kind + " tests/outputs/words.xsl '" + page + "'");
    }

    // report_ is compiled from this text and must be declared after it. onSharedRows compiles the
    // text again.
    const std::string definition_;
    const ReportInWindow report_;
    const Published files_;
};

struct Output {
    const char* name;
    std::string (Shown::*show)() const;
    // If false, the words may be in another order than in the window, because the page shows them at fixed positions.
    bool isOrdered = true;
};
constexpr Output drawn[] = {
    {"preview", &Shown::inPreview},
    {"PDF", &Shown::onPaper},
    {"shared rows", &Shown::onSharedRows},
    {"stored report", &Shown::whenStored},
};
constexpr Output pages[] = {
    {"XHTML", &Shown::asXhtml},
    {"XML page", &Shown::asXmlPage, false},
};
constexpr Output withoutReportsWithin[] = {
    {"HTML table", &Shown::asTable},
    {"HTML page", &Shown::asPage},
    {"formatting objects", &Shown::asFormattingObjects},
    {"formatted text", &Shown::asText},
    {"screen reader", &Shown::readOut},
};

// In these outputs, a report may show other words than in its window. Each line has the report and the output.
constexpr std::pair<std::string_view, std::string_view> differences[] = {
    {"crosstab", "shared rows"},  // a crosstab has columns only for the rows that it has retrieved itself
    {"form", "formatted text"},   // a formatted text has the value instead of a check box
};

void compare(const Shown& report, const std::string& name, std::span<const Output> outputs) {
    // The window is read again on each call, because inPreview and dropReportsWithin may have
    // changed the report since the last one.
    const std::string expected = inOneLine(report.inWindow());
    // Without this check, a report that shows nothing anywhere would pass.
    EXPECT_NE(expected, "") << name;
    for (const auto& [output, show, isOrdered] : outputs) {
        const std::pair<std::string_view, std::string_view> both(name, output);
        if (std::ranges::count(differences, both) > 0) continue;
        const std::string words = inOneLine((report.*show)());
        if (!isOrdered && sorted(words) == sorted(expected)) continue;
        if (words == expected) continue;
        // Neither text is shorter than this position, so substr below cannot throw. With a
        // difference at 50 the part starts at 20; with one at 10 it starts at 0.
        const auto parted = std::ranges::mismatch(words, expected).in1 - words.begin();
        const auto part = [&](const std::string& text) {  // the text around the first difference
            return text.substr(static_cast<std::size_t>(std::max<std::ptrdiff_t>(parted - 30, 0)), 100);
        };
        ADD_FAILURE() << name << ", " << output << "\n  " << part(words) << "\nin the window\n  " << part(expected);
    }
}

// Each level includes the ones before it: drawings, then the pages too, then also the outputs
// without inner reports.
enum class ShownBy : std::uint8_t { drawings, pagesToo, all };
constexpr std::pair<const char*, ShownBy> reports[] = {
    {"chart", ShownBy::drawings},
    {"conditions", ShownBy::all},
    {"crosstab", ShownBy::all},
    {"first_row_hidden", ShownBy::all},
    {"form", ShownBy::all},
    {"formats", ShownBy::all},
    {"form_of_formats", ShownBy::all},
    {"grid", ShownBy::all},
    {"groups_with_reports", ShownBy::all},
    {"labels", ShownBy::all},
    {"letter", ShownBy::drawings},
    {"lists_in_groups", ShownBy::all},
    {"reports_in_reports", ShownBy::all},
    {"crosstab_in_rows", ShownBy::all},
    {"two_in_a_row_in_groups", ShownBy::all},
    {"reports_below_each_other", ShownBy::pagesToo},
    {"rows_side_by_side", ShownBy::all},
    {"shifted", ShownBy::all},
};

TEST(SameWords, areInTheWindowAndInOtherOutputs) {
    orvexStandAlone();
    const std::string database = testing::TempDir() + "same_words.db";
    ASSERT_TRUE(makeSampleDatabase(database));
    const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
    for (const auto& [name, shownBy] : reports) {
        // Lives for one round of the loop, so each report and its window are gone before the
        // transaction is disconnected.
        const Shown report(name, transaction);
        compare(report, name, drawn);
        if (shownBy == ShownBy::drawings) continue;
        compare(report, name, pages);
        if (shownBy == ShownBy::pagesToo) continue;
        report.dropReportsWithin();
        compare(report, name, withoutReportsWithin);
    }
    vxTransDisconnect(transaction);
    std::filesystem::remove(database);
}

}  // namespace
