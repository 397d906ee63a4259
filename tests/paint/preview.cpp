// The preview must show what is printed: the same texts on the same pages, in the same vertical positions. This is
// tested with three zooms.
#include "engine/layout/paper.h"
#include "engine/print/print_job.h"
#include "orvex/places.h"
#include "orvex/properties.h"
#include "platform/print/pdf_printer.h"
#include "platform/print/test_printer.h"
#include "report.h"
#include "tests/sample_database.h"

namespace {

using Texts = std::vector<Recording::DrawnText>;

// Paints one sheet of the preview and returns its texts in the order of drawing. The page is
// chosen by scrolling: down to the page, and to the right by whole page widths if a page continues
// on several sheets. The instance must be in preview mode and laid out, because the size of the
// recording is taken from the layout.
Texts shownOn(VX_INSTANCE& instance, int page, int sheet) {
    LayoutTarget& target = targetOf(instance);
    target.scroll.page = page;
    target.scroll.pageLeft = sheet * vxGetHorizontalExtent(instance).pageWidth;
    Recording recording({.size = target.client});
    DeviceContext device(recording);
    vxPaint(instance, device);
    return recording.texts();
}

// Prints the report on a recording printer, then switches the same instance to the preview and
// compares the two sheet by sheet. The texts must be equal and in the same order, and their
// bottoms may differ by a few pixels.
void comparePages(const CompiledFromText& report, int zoom) {
    // usePrintSystem returns the former system only when it is given another one. The recording
    // printer cannot be that one yet, since it needs the traits that are read next.
    const std::shared_ptr<PrintSystem> files = usePrintSystem(std::make_shared<NoPrinters>());
    // This PDF printer is opened just for its traits and is gone after the statement. The traits
    // are a copy and remain valid.
    const DeviceTraits traits =
        openPdfPrinter(fromUtf8(testing::TempDir() + "none.pdf"), {.paper = 9})->device().traits();
    const auto system = std::make_shared<TestPrinter>(traits);
    usePrintSystem(system);
    VX_INSTANCE& instance = report.instance();
    // An earlier call for another zoom has left the instance in preview mode.
    instance.print.preview = false;
    const auto printer = system->open(u"", u"", {.paper = 9});
    ASSERT_EQ(vxPrintJob(instance, {.printer = printer.get()}), Status::ok);

    // The mode and the zoom are set first, because the page and then the bands are laid out from
    // them. The window must be large enough for a whole sheet, as each sheet is painted in one
    // scroll position.
    instance.print.preview = true;
    instance.previewZoom = zoom;
    vxSetupPreviewPage(instance);
    vxLayoutBandsForClient(instance, 3000, 3000);
    // The number of columns is used as a divisor below, so a report without newspaper columns
    // counts as having one.
    const int columns = std::max(1, instance.print.columns), across = vxGetHorizontalExtent(instance).count;
    // Converts pixels of the printer into pixels of the preview. At 600 pixels per inch and 150 %,
    // the scale is 0.24, so 1000 pixels become 240.
    const double scale = 96.0 / traits.dotsPerInchDown * zoom / 100;
    // The largest accepted difference between the bottom of a text in the preview and on paper. They differ because
    // only paper has a single line in the middle of its rectangle.
    const double middled = 2.5 + 3 * zoom / 100.0;
    int page = 0;
    for (const auto& printed : system->documents.at(0).pages) {
        // The sheets of one page are printed one after the other before the next page. With two
        // sheets across, the printed sheet 3 is sheet 1 of page 1, all counted from 0. With two
        // newspaper columns each column counts as a page, so the printed sheet 1 starts at page 2.
        const Texts paper = printed->texts(), preview = shownOn(instance, page / across * columns, page % across);
        ++page;
        // The common part is compared before the numbers of texts, so that a failure names the
        // first text that differs and not just two counts.
        for (std::size_t i = 0; i < std::min(paper.size(), preview.size()); ++i) {
            const Recording::DrawnText &one = paper[i], &other = preview[i];
            ASSERT_EQ(toUtf8(other.text), toUtf8(one.text)) << "page " << page << " at " << zoom << " %";
            // Boxes on paper count from the printable corner, those in the preview from the edge
            // of the sheet.
            const double foot = (one.box.bottom + traits.printableCorner.y) * scale;
            EXPECT_NEAR(other.box.bottom, foot, middled)
                << toUtf8(one.text) << ", page " << page << " at " << zoom << " %";
        }
        ASSERT_EQ(preview.size(), paper.size()) << "page " << page << " at " << zoom << " %";
    }
    // Five pages in two columns need (5 + 1) / 2 = 3 sheets, and that number is multiplied by the
    // sheets across.
    EXPECT_EQ(page, (geometryOf(instance).pageCount() + columns - 1) / columns * across);
    usePrintSystem(files);
}

class Preview : public testing::TestWithParam<std::string> {};

TEST_P(Preview, showsWhatIsPrinted) {
    const std::string database = testing::TempDir() + "preview_" + GetParam() + ".db";
    ASSERT_TRUE(makeSampleDatabase(database));
    CompiledFromText report(CompiledFromText::contentOf("examples/" + GetParam() + ".orvex"));
    report.retrieve(database, 17);
    for (const int zoom : {60, 100, 150}) comparePages(report, zoom);
    std::filesystem::remove(database);
}

// Returns the names of the examples. Leaves out those with charts or rich text, because these are laid out for the
// pixels of each device.
std::vector<std::string> examples() {
    const auto isOther = [](const std::string& name) {
        return name == "chart" || name == "sales" || name == "letter" || name == "statement_orders";
    };
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator("examples"))
        if (file.path().extension() == ".orvex" && !isOther(file.path().stem())) names.push_back(file.path().stem());
    // The order of a directory is unspecified. Sorting gives the tests the same order on each
    // computer.
    std::ranges::sort(names);
    return names;
}
// The names of the files become names of tests, so they may contain only letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(, Preview, testing::ValuesIn(examples()), [](const auto& info) { return info.param; });

// Cases that are rare in the examples: long texts in rows that grow with them, other fonts, units and paper sizes.
struct Paper {
    // The settings go between the brackets of orvex(), and more is added after the data as further
    // groups or objects.
    const char *name, *settings, *more = "";
    int unit = 1, rowHeight = 18;  // units per pixel, and the minimum height of a row in these units
    int zoom = 100;
    std::vector<const char16_t*> changes = {};  // texts for vxModify()
    // If this is above 0, the rows from 5 to 5 + hiddenRows get the height 0.
    int hiddenRows = 0;
};
// The unit must suit the setting: at 96 pixels per inch, a pixel is about 10 thousandths of an
// inch or 26 thousandths of a centimetre. The heights of 80, 200 and 500 then all give rows of
// about 20 pixels.
const Paper papers[] = {
    {"wrappedTexts", "units=1"},
    {"inUnitsOfTheDefault", "units=0", "", 4, 80},
    {"inThousandthsOfAnInch", "units=2", "", 10, 200},
    {"inThousandthsOfACentimetre", "units=3", "", 26, 500},
    {"withWideMargins", "units=1 print.margin.left=111 print.margin.top=77"},
    {"inNewspaperColumns", "units=1 print.columns=2"},
    {"inAGrid", "units=1 processing=1"},
    {"zoomed", "units=1", "", 1, 18, 80},
    {"groups", "units=1", R"(group(level=1 header.height=20 trailer.height=10 by=("n") newpage=no) )"},
    {"groupsOnPagesOfTheirOwn", "units=1",
     R"(group(level=1 header.height=20 trailer.height=10 by=("n") newpage=yes) )"},
    {"groupsOverRowsHigherThanAPage", "units=1",
     R"(group(level=1 header.height=20 trailer.height=10 by=("n") newpage=no) )"
     R"(column(band=detail id=2 x="340" y="2" width="30" height="16" height.autosize=yes font.height="-14") )"},
    {"hiddenRows",
     "units=1",
     R"(group(level=1 header.height=20 trailer.height=10 by=("n") newpage=no) )",
     1,
     18,
     100,
     {u"orvex.detail.height.autosize=no"},
     30},
    {"replacedColumns",
     "units=1 processing=1",
     R"(text(band=header name=b_t text="Title" x="120" y="0" width="90" height="16") )",
     1,
     18,
     100,
     {u"destroy second",
      uR"(create column(band=detail name=second id=2 x="120" y="2" width="70" height="16" height.autosize=yes))"}},
};

class PreviewOf : public testing::TestWithParam<Paper> {};

TEST_P(PreviewOf, previewShowsLongTextsAsTheyArePrinted) {
    // The names are bound in the order of the fields of Paper. The zoom is called reportZoom here
    // to keep it apart from the zoom of the preview.
    const auto& [name, settings, more, unit, rowHeight, reportZoom, changes, hiddenRows] = GetParam();
    std::ostringstream text;
    text << "release 10; orvex(" << settings << " print.paper.size=9) header(height=" << 20 * unit
         << ") summary(height=0) footer(height=" << 20 * unit << ") detail(height=" << rowHeight
         << R"( height.autosize=yes) table(column=(type=long name=n dbname="n") column=(type=char(900) name=word )"
            R"(dbname="word")) data()";
    // Seven rows in succession share a value of n, so 60 rows give nine groups, the last with four
    // rows.
    for (int row = 0; row < 60; ++row) {
        text << (row ? ", " : "") << row / 7 << ", \"";
        // Row 0 has one word, row 6 has 31 and row 7 has 5, so low and high rows are mixed. A word
        // is one character, which can be a space, and up to eight equal letters. Row 4 begins with
        // a space and "llll". The texts are the same in each run.
        for (int i = 0; i <= row * 5 % 31; ++i)
            text << (i ? " " : "") << "wind of change over ill words"[(i * 7 + row) % 20]
                 << std::string(std::size_t(i * 3 + row) % 9, "miwal"[(i + row) % 5]);
        text << "\"";
    }
    text << ") " << more;
    // The three columns show the same text, but each font breaks it differently, so the highest of
    // them decides the height of the row.
    const char* const faces[] = {"Arial", "Times New Roman", "Courier New"};
    const char* const names[] = {"first", "second", "third"};
    for (int i = 0; i < 3; ++i)
        text << "column(band=detail name=" << names[i] << " id=2 x=\"" << (10 + 110 * i) * unit << "\" y=\"" << 2 * unit
             << "\" width=\"" << (97 - i) * unit << "\" height=\"" << 16 * unit << "\" height.autosize=yes font.face=\""
             << faces[i] << "\" font.height=\"-" << 8 + i << "\") ";
    text << "compute(band=footer expression=\"page()\" x=\"0\" y=\"0\" width=\"" << 50 * unit << "\" height=\""
         << 16 * unit << "\")";
    const CompiledFromText report(text.str());
    report.instance().zoom = reportZoom;
    for (const char16_t* const change : changes) EXPECT_EQ(vxModify(report.instance().handle, change), nullptr);
    // This follows the changes, since the case with hidden rows first turns off the automatic
    // height of the detail band.
    if (hiddenRows > 0) vxSetDetailHeight(report.instance().handle, 5, 5 + hiddenRows, 0);
    for (const int zoom : {60, 100, 150}) comparePages(report, zoom);
}
INSTANTIATE_TEST_SUITE_P(, PreviewOf, testing::ValuesIn(papers), [](const auto& info) { return info.param.name; });

// A text that is too long for its label is not printed over the next label.
TEST(PreviewOfLabels, printedTextsEndWithTheirLabel) {
    const CompiledFromText report(R"(release 10; orvex(units=1 processing=2 print.paper.size=9 print.margin.left=0
        label.width=200 label.height=90 label.columns=3 label.rows=5) header(height=0) detail(height=90)
        table(column=(type=long name=n dbname="n")) data(1, 2, 3)
        text(band=detail text="a long text that goes over the edge of the label" x="100" y="60" width="300" height="18"))");
    const std::shared_ptr<PrintSystem> files = usePrintSystem(std::make_shared<NoPrinters>());
    const DeviceTraits traits =
        openPdfPrinter(fromUtf8(testing::TempDir() + "none.pdf"), {.paper = 9})->device().traits();
    const auto system = std::make_shared<TestPrinter>(traits);
    usePrintSystem(system);
    const auto printer = system->open(u"", u"", {.paper = 9});
    ASSERT_EQ(vxPrintJob(report.instance(), {.printer = printer.get()}), Status::ok);
    const Texts texts = system->documents.at(0).pages.at(0)->texts();
    ASSERT_EQ(texts.size(), 3u);
    // The text starts at 100 in a label of 200, so 100 of its 300 pixels remain. One more is
    // allowed for rounding: at 600 pixels per inch the limit is 631.
    for (const Recording::DrawnText& text : texts) EXPECT_LE(text.box.width(), traits.dotsPerInchAcross * 101 / 96);
    usePrintSystem(files);
}

// Whether a second line fits into a field can depend on the resolution. The preview must use the resolution of paper.
TEST(PreviewOfTexts, previewHasAsManyLinesAsPaper) {
    std::string text =
        "release 10; orvex(units=1 print.paper.size=9) header(height=0) summary(height=0) footer(height=0) "
        R"(detail(height=40) table(column=(type=char(99) name=word dbname="word")) data("some words") )";
    int x = 0;
    // The 28 fields combine four font sizes with heights near the limit at which a second line
    // begins to fit. Each field is 44 wide and starts 45 after the last one.
    for (const int points : {8, 9, 10, 12})
        for (const int height : {16, 18, 19, 20, 22, 25, 26}) {
            text += "column(band=detail id=1 x=\"" + std::to_string(x) + "\" y=\"2\" width=\"44\" height=\"" +
                    std::to_string(height) + "\" font.face=\"Arial\" font.height=\"-" + std::to_string(points) + "\") ";
            x += 45;
        }
    const CompiledFromText report(text);
    for (const int zoom : {60, 100, 150}) comparePages(report, zoom);
}

// The columns of a nested grid continue on further pages, even if the report that contains the grid is itself nested.
TEST(PreviewOfNested, previewShowsANestedGridAsItIsPrinted) {
    const std::filesystem::path folder = testing::TempDir() + "nested_grid";
    std::filesystem::create_directories(folder);
    const std::string bands =
        "header(height=20) detail(height=20 height.autosize=yes) summary(height=0) "
        R"(footer(height=0) table(column=(type=char(9) name=n dbname="n")) )";
    const std::string column = "column(band=detail id=1 width=\"280\" height=\"18\" y=\"0\" x=\"";
    // The four columns reach to 900 + 280 = 1180, far beyond the width of 500 that the surrounding
    // report gives the grid.
    std::ofstream(folder / "grid.orvex") << "release 10; orvex(units=1 processing=1) " << bands << R"(data("a", "b") )"
                                         << column << "0\") " << column << "300\") " << column << "600\") " << column
                                         << "900\")";
    const auto around = [&](const std::string& child) {
        return "release 10; orvex(units=1 print.paper.size=9) " + bands + R"(data("one", "two") )" + column +
               "0\") report(band=detail dataobject=\"" + child +
               "\" x=\"30\" y=\"20\" width=\"500\" height=\"40\" height.autosize=yes)";
    };
    std::ofstream(folder / "between.orvex") << around("grid");
    // The first report contains the grid directly. The second contains the file between.orvex,
    // which in turn contains the grid.
    for (const char* const child : {"grid", "between"}) {
        const CompiledFromText report(around(child));
        report.findIn(folder);
        for (const int zoom : {60, 100, 150}) comparePages(report, zoom);
        EXPECT_EQ(vxGetHorizontalExtent(report.instance()).count, 2) << child;
    }
    std::filesystem::remove_all(folder);
}

// A field that grows with its text is only as high as the text. The field beside it is higher, but both texts must be
// aligned.
TEST(Printed, textsOfARowAreAligned) {
    const auto column = [](const std::string& x, const std::string& more) {
        return "column(band=detail id=1 x=\"" + x + "\" y=\"1\" width=\"90\" height=\"20\" " + more + ") ";
    };
    const CompiledFromText report(
        "release 10; orvex(units=1 print.paper.size=9) header(height=0) detail(height=24 height.autosize=yes) "
        R"(table(column=(type=char(9) name=a dbname="a")) data("one", "two") )" +
        column("0", "") + column("100", "height.autosize=yes"));
    const std::shared_ptr<PrintSystem> files = usePrintSystem(std::make_shared<NoPrinters>());
    const auto system = std::make_shared<TestPrinter>();
    usePrintSystem(system);
    const auto printer = system->open(u"", u"", {.paper = 9});
    ASSERT_EQ(vxPrintJob(report.instance(), {.printer = printer.get()}), Status::ok);
    const Texts texts = system->documents.at(0).pages.at(0)->texts();
    ASSERT_EQ(texts.size(), 4U);
    // The texts are recorded row by row, so 0 and 1 belong to the first row, and 2 and 3 to the
    // second.
    for (const std::size_t row : {0, 2}) EXPECT_EQ(texts[row].box.top, texts[row + 1].box.top);
    usePrintSystem(files);
}

}  // namespace
