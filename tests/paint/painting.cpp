// How reports are drawn in a window, in a picture and in a PDF file.
#include "engine/print/delegates.h"
#include "engine/print/print_job.h"
#include "engine/rows/rows.h"
#include "platform/pictures/pictures.h"
#include "platform/print/pdf_printer.h"
#include "platform/print/test_printer.h"
#include "report.h"
#include "tests/sample_database.h"

#include <cmath>

namespace {

// The window is 200 by 100 pixels and the table has two rows, so that each band appears once or
// twice in a short list. The colour of the detail band is an expression over n, which gives 255
// for the second row.
TEST(Painting, drawsBandsFromTopToBottom) {
    const CompiledFromText report(R"orvex(release 10;
orvex(units=1 color=16777215)
header(height=20 color="15000804") summary(height=20 color="16777215") footer(height=10 color="16777215")
detail(height=20 color="16777215~tif(n = 2, 255, 16777215)")
table(column=(type=long name=n dbname="n") column=(type=char(9) name=word dbname="word"))
data(1, "one", 2, "two")
text(band=header text="Word" x="50" y="2" width="60" height="16" color="255" font.face="Arial" font.height="-10")
rectangle(band=detail x="2" y="2" width="20" height="10" pen.style="0" pen.width="1" pen.color="0" brush.hatch="6" brush.color="65280")
column(band=detail id=2 x="50" y="2" width="60" height="16" font.face="Arial" font.height="-10")
line(band=summary x1="0" y1="5" x2="100" y2="5" pen.style="0" pen.width="2" pen.color="0")
compute(band=summary expression="sum(n for all)" x="50" y="8" width="60" height="10" font.face="Arial" font.height="-8")
)orvex");
    // Each line holds a kind, left, top, right, bottom, and a text or a hexadecimal colour. The
    // header ends at 20 and the first row starts at 21, so its rectangle with y=2 begins at 23. An
    // outline is drawn as four fills around the inner one. The summary starts at 61, so its line
    // with y=5 and a pen of 2 becomes a fill from 65 to 67. The footer is at the bottom of the
    // window, not directly below the summary.
    EXPECT_EQ(report.painted({200, 100}), R"(fill 0 0 200 100 ffffff
fill 0 0 200 20 e4e4e4
text 50 2 82 17 Word
fill 0 21 200 41 ffffff
fill 3 24 21 32 ff00
fill 2 23 22 24 0
fill 2 32 22 33 0
fill 2 24 3 32 0
fill 21 24 22 32 0
text 50 23 73 38 one
fill 0 41 200 61 ff
fill 3 44 21 52 ff00
fill 2 43 22 44 0
fill 2 52 22 53 0
fill 2 44 3 52 0
fill 21 44 22 52 0
text 50 43 71 58 two
fill 0 61 200 81 ffffff
fill 0 65 100 67 0
text 50 69 56 79 3
fill 0 89 200 100 ffffff
)");
}

// The text of a disabled button is drawn twice. Both texts must break at the same words, whether the button is narrow
// or wide.
TEST(Painting, breaksBothTextsOfADisabledButtonAtTheSameWords) {
    for (int width = 60; width < 130; ++width) {
        const CompiledFromText report(R"(release 10; orvex(units=1) detail(height=90)
table(column=(type=long name=n dbname="n")) data(1)
button(band=detail text="Several words here" x="0" y="0" width=")" +
                                      std::to_string(width) + R"(" height="90" vtextalign="3" enabled=no))");
        std::istringstream drawn(report.painted({200, 100}));
        std::vector<std::string> lines;
        // The kind is read as one word and the rest by getline. Skipping the leading spaces and
        // digits drops the four numbers of the rectangle, since the two drawings must agree in
        // their words but not in their positions.
        for (std::string kind, line; drawn >> kind && std::getline(drawn, line);)
            if (kind == "text") lines.push_back(line.substr(line.find_first_not_of(" 0123456789")));
        ASSERT_EQ(lines.size() % 2, 0u) << width;
        EXPECT_TRUE(std::equal(lines.begin(), lines.begin() + lines.size() / 2, lines.begin() + lines.size() / 2))
            << width;
    }
}

// Sizes that are negative, zero or huge must not cause a crash. The row takes at least four pages, and the text at its
// end must be printed.
TEST(Painting, survivesNegativeAndHugeSizes) {
    const CompiledFromText report(R"orvex(release 10;
orvex(units=1 print.margin.left=0 print.margin.right=0 print.margin.top=0 print.margin.bottom=0 print.paper.size=9)
header(height=0) summary(height=0) footer(height=0) detail(height=4000)
table(column=(type=char(9) name=word dbname="word"))
data("one")
column(band=detail id=1 x="5" y="5" width="0" height="0")
column(band=detail id=1 x="-500" y="-500" width="50" height="20")
column(band=detail id=1 x="5" y="9000" width="50" height="20")
column(band=detail id=1 x="5" y="3900" width="50" height="20" name=last)
text(band=detail text="wide" x="5" y="5" width="30000" height="20" font.height="-1000")
rectangle(band=detail x="5" y="5" width="-10" height="-10" pen.style="0" pen.width="9999" pen.color="0")
)orvex");
    for (const int zoom : {1, 100, 1000}) {
        // The zoom is written directly into the instance, so the rows are laid out again before
        // they are painted. The result is not compared: the calls just have to return, even for an
        // empty window.
        report.instance().zoom = zoom;
        vxLayoutRows(report.instance());
        for (const Size window : {Size{0, 0}, Size{1, 1}, Size{300, 200}}) report.painted(window);
    }
    report.instance().zoom = 100;
    // This printer keeps its pages in documents, where they can be read after the job. If a unit
    // takes one pixel, 4000 units fill 3.6 pages of 1100 pixels, thus four.
    TestPrinter system({.size = {800, 1100}, .printer = true});
    const auto printer = system.open(u"", u"", {});
    ASSERT_EQ(vxPrintJob(report.instance(), {.printer = printer.get()}), Status::ok);
    const auto& pages = system.documents.at(0).pages;
    ASSERT_GE(pages.size(), 4u);
    // The upper limit shows that a field at 9000 or a pen of 9999 does not lead to page after
    // page.
    EXPECT_LT(pages.size(), 200u);
    const bool showsLast = std::ranges::any_of(pages, [](const auto& page) {
        return std::ranges::any_of(page->texts(), [](const auto& text) { return text.text == u"one"; });
    });
    EXPECT_TRUE(showsLast);
}

// The scaled copy of a photograph is kept for the next painting. It must look like a photograph that is scaled while it
// is drawn.
TEST(Painting, keepsScaledPhotographsUnchanged) {
    const std::string file = testing::TempDir() + "photograph.png";
    // The first colour value changes by 7 from pixel to pixel, so another way of scaling would
    // give other colours. The shade moves the third value, which starts at 0 or 100 in the top row
    // and makes the two photographs distinct.
    const auto photograph = [](int shade) {
        Bitmap picture(900, 600);
        for (int y = 0; y < picture.height; ++y)
            for (int x = 0; x < picture.width; ++x)
                picture.row(y)[x] = pixelOf(rgb(x * 7 % 256, (x + y) / 6 % 256, (y * 3 + shade) % 256));
        picture.opaque = true;
        return picture;
    };
    // The same file appears in two sizes, 200 by 100 and 50 by 90, so a copy that was scaled for
    // one must not be shown for the other.
    const CompiledFromText report(
        "release 10; orvex(units=1 color=16777215) header(height=200) detail(height=0) table(column=(type=long name=n "
        "dbname=\"n\")) bitmap(band=header filename=\"" +
        file + "\" x=\"0\" y=\"0\" width=\"200\" height=\"100\") bitmap(band=header filename=\"" + file +
        "\" x=\"210\" y=\"0\" width=\"50\" height=\"90\")");
    // One layout serves both photographs. The painting itself must notice that the file has
    // changed.
    vxLayoutBandsForClient(report.instance(), 300, 200);
    for (const int shade : {0, 100}) {
        const Bitmap picture = photograph(shade);
        ASSERT_TRUE(savePicture(picture, file));
        // The second photograph gets a time 100 hours ahead. Two files written shortly after each
        // other could otherwise have the same time, which would then not tell them apart.
        std::filesystem::last_write_time(file,
                                         std::filesystem::file_time_type::clock::now() + std::chrono::hours(shade));
        PixelSurface expected({300, 200});
        DeviceContext onto(expected);
        onto.draw(picture, Rect{0, 0, 200, 100});
        onto.draw(picture, Rect{210, 0, 260, 90});
        // The first painting must scale the new photograph, while the second can use the kept
        // copies.
        for (int painting = 0; painting < 2; ++painting) {
            PixelSurface shown({300, 200});
            DeviceContext device(shown);
            vxPaint(report.instance(), device);
            EXPECT_EQ(shown.bitmap().pixels, expected.bitmap().pixels) << shade << ' ' << painting;
        }
    }
}

// The report contains itself as a nested report. Both the report and the nested report show the word, but there is no
// third report within the nested one.
TEST(Painting, reportWithinItselfIsNestedOnlyOnce) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_nests";
    std::filesystem::create_directories(folder);
    const std::string self = R"orvex(release 10; orvex(units=1) header(height=0) summary(height=0) footer(height=0)
detail(height=100) table(column=(type=char(9) name=word dbname="word")) data("again")
column(band=detail id=1 x="0" y="0" width="50" height="18")
report(band=detail dataobject="self" x="0" y="20" width="200" height="70"))orvex";
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // the nested report is read.
    std::ofstream(folder / "self.orvex") << self;
    const CompiledFromText report(self);
    report.findIn(folder);
    const std::string list = report.painted({300, 200});
    // One pixel follows the header of height 0, so the first row starts at 1. The nested report is
    // at 1 + 20 = 21 and its word at 22. A third report would add 21 again and show the word at
    // 43.
    EXPECT_NE(list.find("text 0 1 "), list.npos);
    EXPECT_NE(list.find("text 0 22 "), list.npos) << list;
    EXPECT_EQ(list.find("text 0 43 "), list.npos);
    std::filesystem::remove_all(folder);
}

TEST(Painting, doesNotPrintWithoutAPrinter) {
    // The former print system is returned here and must be put back, or the tests that follow
    // would have no printer.
    const auto before = usePrintSystem(std::make_shared<NoPrinters>());
    const CompiledFromText report(R"(release 10; detail(height=20) table(column=(type=long name=n dbname="n")))");
    EXPECT_EQ(vxPrintJob(report.instance()), Status::failed);
    usePrintSystem(before);
}

// Rows that grow with their texts take long to lay out. The user sees the progress, and can cancel before the first
// page.
TEST(Painting, printingCanBeCancelledWhileRowsAreLaidOut) {
    const CompiledFromText report(R"orvex(release 10; detail(height=80 height.autosize=yes)
table(column=(type=char(9) name=word dbname="word"))
column(band=detail id=1 x="0" y="0" width="300" height="76" height.autosize=yes))orvex");
    VX_INSTANCE& instance = report.instance();
    for (int row = 0; row < 20000; ++row) instance.rows.set->store(instance.rows.set->append(), 1, Text(u"word"));
    struct Person : PrintWindowDelegate {
        void begin(VX_INSTANCE&, const Text& title, bool) override { seen.push_back(toUtf8(title)); }
        void showProgress(VX_INSTANCE&, const Text& text) override { seen.push_back(toUtf8(text)); }
        bool dispatchMessages(VX_INSTANCE& printed) override {
            // The list holds the title and three progress texts when its size is 4. The
            // cancellation comes from within the running job, while it handles messages.
            if (seen.size() == 4) cancelPrint(printed);
            return true;
        }
        std::vector<std::string> seen;
    } person;
    printState(instance).window = &person;
    const auto system = std::make_shared<TestPrinter>(DeviceTraits{.size = {800, 1100}, .printer = true});
    const auto before = usePrintSystem(system);
    instance.print.fileName = u"words.prn";
    EXPECT_EQ(vxPrintJob(instance, {.showsProgress = true}), Status::failed);
    // This comes before the assertions because a failed ASSERT_EQ leaves the test at once.
    usePrintSystem(before);
    ASSERT_EQ(person.seen.size(), 4u);
    EXPECT_EQ(person.seen.front(), "Print: Test on words.prn");
    EXPECT_TRUE(person.seen.back().starts_with("Preparing page 1 of ")) << person.seen.back();
    EXPECT_TRUE(system->documents.at(0).pages.empty());
}

// A word in a PDF file, with its position. The words must be the same as those that the print job has drawn, in the
// same positions.
struct Word {
    std::string text;
    double left, top;  // in points
};

// Runs pdftotext for one page, counted from 1, and reads the file that it writes beside the PDF.
// If the program fails, the list is empty, and the caller then reports the texts of that page as
// absent.
std::vector<Word> wordsOnPage(const std::string& pdf, int page) {
    const std::string number = std::to_string(page), list = pdf + ".txt";
    if (std::system(("pdftotext -bbox -f " + number + " -l " + number + " " + pdf + " " + list).c_str()) != 0)
        return {};
    std::istringstream lines(CompiledFromText::contentOf(list));
    std::vector<Word> words;
    for (std::string line; std::getline(lines, line);) {
        Word word;
        char text[200];
        double right, bottom;
        // Lines that do not describe a word give fewer than 5 values and are skipped. The limit of
        // 199 leaves room for the terminating zero in text.
        if (std::sscanf(line.c_str(), R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf">%199[^<])", &word.left,
                        &word.top, &right, &bottom, text) != 5)
            continue;
        word.text = text;
        words.push_back(word);
    }
    return words;
}

class SampleReport : public testing::TestWithParam<const char*> {};

// The report is printed twice, into a PDF file and on a recording printer with the same traits.
// The recording tells where each text must be found in the PDF.
TEST_P(SampleReport, textsAreAtTheirPositionsInThePdf) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("orvex_paint_" + std::string(GetParam()));
    std::filesystem::create_directories(folder);
    const std::string database = folder / "sample.db", pdf = folder / "printed.pdf";
    ASSERT_TRUE(makeSampleDatabase(database));
    const CompiledFromText report(CompiledFromText::contentOf("examples/" + std::string(GetParam()) + ".orvex"));
    const_cast<CompiledFromText&>(report).retrieve(database, 17);

    const auto printer = openPdfPrinter(fromUtf8(pdf), {.paper = 9});
    const DeviceTraits traits = printer->device().traits();
    // The PDF is read while its printer is still open, so the job must have completed the file
    // when it returns.
    ASSERT_EQ(vxPrintJob(report.instance(), {.printer = printer.get()}), Status::ok);
    TestPrinter system(traits);
    const auto recorded = system.open(u"", u"", {.paper = 9});
    ASSERT_EQ(vxPrintJob(report.instance(), {.printer = recorded.get()}), Status::ok);

    int page = 0, compared = 0;
    for (const auto& drawn : system.documents.at(0).pages) {
        const std::vector<Word> words = wordsOnPage(pdf, ++page);
        // Recorded pixels count from the printable corner, but the PDF counts from the edge of the
        // paper in points of 1/72 inch. At 600 pixels per inch, a left of 500 and a corner of 100
        // give 600 * 72 / 600 = 72 points.
        const auto points = [&](int pixels, int corner) { return (pixels + corner) * 72.0 / traits.dotsPerInchAcross; };
        for (const auto& [box, text] : drawn->texts()) {
            // The PDF lists single words, so the position of a text is that of its first word. If
            // there is no space, substr takes the whole line. An empty text, or one that starts
            // with a space, is left out.
            const std::string line = toUtf8(text), first = line.substr(0, line.find(' '));
            if (first.empty()) continue;
            const double left = points(box.left, traits.printableCorner.x),
                         top = points(box.top, traits.printableCorner.y);
            const bool isThere = std::ranges::any_of(words, [&](const Word& word) {
                return word.text == first && std::abs(word.left - left) < 1.5 && std::abs(word.top - top) < 4;
            });
            ++compared;
            EXPECT_TRUE(isThere) << "page " << page << ": " << line << " at " << left << ' ' << top;
        }
    }
    // A report that prints no texts would otherwise pass, as nothing would be compared.
    EXPECT_GT(compared, 30);
    std::filesystem::remove_all(folder);
}
INSTANTIATE_TEST_SUITE_P(, SampleReport,
                         testing::Values("orders", "customer", "invoice", "labels", "statements", "quarters", "sales"),
                         [](const auto& info) { return std::string(info.param); });

}  // namespace
