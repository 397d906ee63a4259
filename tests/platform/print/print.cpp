/*
 * Prints small documents and examines the result. The built-in printer writes PDF files into an
 * empty folder, where pdftotext, pdfinfo and qpdf read them, so that other programs judge the
 * pages. A document runs through startDocument, then startPage and endPage for each page, and
 * finally endDocument or abort. Two tests replace the print system, which applies beyond the
 * single printer, and so the fixture withdraws the replacement after each test.
 */
#include "platform/print/test_printer.h"
#include "platform/text/unicode.h"
#include "tests/command.h"

#include "tests/platform/scripts.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>

namespace {

namespace fs = std::filesystem;

// The working folder is changed to an empty one during a test. Relative file names therefore lead
// there, and the list of names shows just what the test has left behind.
class PrintedFiles : public testing::Test {
protected:
    void SetUp() override {
        // A run that broke off may have left files, which would change the numbering of names and
        // the listing.
        fs::remove_all(folder_);
        fs::create_directories(folder_);
        fs::current_path(folder_);
    }
    void TearDown() override {
        // The old working folder was stored when the fixture was constructed, before SetUp changed
        // it. The test folder is left first and removed afterwards.
        fs::current_path(before_);
        fs::remove_all(folder_);
        usePrintSystem(nullptr);
    }

    static std::string names() {
        std::vector<std::string> found;
        for (const auto& entry : fs::directory_iterator(".")) found.push_back(entry.path().filename());
        // A directory is listed in no particular order. Sorting makes the result comparable as one
        // string, in which a semicolon ends each name and no files give an empty string.
        std::ranges::sort(found);
        std::string all;
        for (const std::string& name : found) all += name + ';';
        return all;
    }

private:
    const fs::path before_ = fs::current_path(), folder_ = fs::path(testing::TempDir()) / "orvex-print";
};

// Stops at the first step that the printer refuses and does not abort the document. A test can
// thus check afterwards what a failed document has left.
bool print(Printer& printer, std::u16string_view name, std::vector<std::u16string> pages) {
    if (!printer.startDocument(name)) return false;
    for (const std::u16string& text : pages) {
        if (!printer.startPage()) return false;
        printer.device().setFont(prepareFont({.face = u"Arial", .height = -40}, 300));
        drawLine(printer.device(), {300, 300}, text);
        if (!printer.endPage()) return false;
    }
    return printer.endDocument();
}

}  // namespace

TEST_F(PrintedFiles, areNamedAfterTheirTitleWithoutReplacingOtherFiles) {
    const auto printer = openPrinter({});
    ASSERT_TRUE(printer);
    EXPECT_TRUE(print(*printer, u"Invoices", {u"First page", u"Second page"}));
    EXPECT_TRUE(print(*printer, u"Invoices", {u"Other page"}));
    EXPECT_TRUE(print(*printer, u"", {u"Page"}));
    EXPECT_TRUE(print(*printer, u"../\u00C4/\n", {u"Page"}));
    // An empty title becomes Orvex, and a second document with the same title gets the number 2.
    // In the last title, the leading dot, the slashes and the line break become underscores, so
    // the file is neither hidden nor in another folder. A space sorts before a dot, which puts
    // Invoices 2.pdf first.
    EXPECT_EQ(names(), "Invoices 2.pdf;Invoices.pdf;Orvex.pdf;_._\u00C4__.pdf;");
    EXPECT_NE(everythingFrom("pdftotext -f 2 -l 2 Invoices.pdf -").find("Second page"), std::string::npos);
    EXPECT_NE(everythingFrom("pdfinfo Invoices.pdf").find("Page size:       612 x 792 pts (letter)"),
              std::string::npos);
    // These 255 characters take 765 bytes in UTF-8, while common file systems allow 255 bytes for
    // a name. The name has to be shortened for this to succeed.
    EXPECT_TRUE(print(*printer, std::u16string(255, u'\u4E2D'), {u"Page"}));
}

TEST_F(PrintedFiles, replaceTheOldFileOnlyIfTheyAreComplete) {
    std::ofstream("kept.pdf") << "before";
    const auto printer = openPrinter({.fileName = u"kept.pdf"});
    ASSERT_TRUE(printer);
    // The document is given up after a complete page, when there is already something that could
    // have replaced the old file.
    ASSERT_TRUE(printer->startDocument(u"Aborted") && printer->startPage() && printer->endPage());
    printer->abort();
    printer->mayGoOn = [] { return false; };
    EXPECT_FALSE(print(*printer, u"Cancelled", {u"Page", u"Page"}));
    EXPECT_FALSE(printer->endDocument());
    // The listing also proves that no half-written file remains beside the old one.
    EXPECT_EQ(names(), "kept.pdf;");
    EXPECT_EQ(everythingFrom("cat kept.pdf"), "before");
    printer->mayGoOn = nullptr;
    EXPECT_TRUE(print(*printer, u"Printed", {u"Page"}));
    EXPECT_EQ(names(), "kept.pdf;");
    EXPECT_NE(everythingFrom("pdftotext kept.pdf -").find("Page"), std::string::npos);
    // The document has already been ended, so there is none left to end.
    EXPECT_FALSE(printer->endDocument());

    EXPECT_FALSE(openPrinter({.fileName = u"no/such/folder/a.pdf"})->startDocument(u"Lost"));
    // Writing to this device fails as if the disk were full. It must still be a device afterwards,
    // and not have been replaced by a file or removed.
    EXPECT_FALSE(print(*openPrinter({.fileName = u"/dev/full"}), u"Full", {u"Page"}));
    EXPECT_TRUE(fs::is_character_file("/dev/full"));
}

TEST_F(PrintedFiles, containARepeatedPictureOnlyOnce) {
    Bitmap noise(200, 200);
    std::uint32_t number = 1;
    // Noise can hardly be compressed, so the file size tells how often the picture is stored. The
    // shift leaves the upper 24 bits of the number as the colour, below an opaque alpha.
    for (std::uint32_t& pixel : noise.pixels) pixel = 0xFF000000 | (number = number * 1103515245 + 12345) >> 8;
    const auto printer = openPrinter({.fileName = u"logo.pdf"});
    ASSERT_TRUE(printer->startDocument(u"Logo"));
    for (int page = 0; page < 10; ++page) {
        printer->startPage();
        printer->device().draw(noise, Rect{100, 100, 500, 500});
        printer->endPage();
    }
    ASSERT_TRUE(printer->endDocument());
    // The picture has 200 * 200 * 3 = 120000 bytes of colour. Ten copies would need about 1.2
    // million bytes, far above the upper limit.
    EXPECT_GT(fs::file_size("logo.pdf"), 100000u);
    EXPECT_LT(fs::file_size("logo.pdf"), 200000u);
}

// If text is copied from a page, it must be the text that was written, whatever glyphs were drawn for it.
TEST_F(PrintedFiles, textsCanBeCopied) {
    // Brackets and backslashes have a meaning of their own in the strings of a PDF file, so they
    // must be escaped there and still be copied as they were.
    std::vector<std::u16string> texts = {
        u"(Brackets) \\ and every sign: !\"#$%&'*+,-./0123456789:;<=>?@[]^_`{|}~",
        u"ABCDEFGHIJKLMNOPQRSTUVWXYZ abcdefghijklmnopqrstuvwxyz",
        u"\u00C5ngstr\u00F6m \u0391\u03B8\u03AE\u03BD\u03B1 \u041C\u043E\u0441\u043A\u0432\u0430 \u20AC 5",
        u"Nowhere: \uE123 \U0010FFFD, and goes on",  // no font has these characters, so their numbers are drawn
    };
    for (const ScriptText& each : scriptTexts) texts.emplace_back(each.text);
    const auto printer = openPrinter({.fileName = u"texts.pdf"});
    ASSERT_TRUE(print(*printer, u"Texts \u4E2D", texts));
    for (std::size_t page = 0; page < texts.size(); ++page) {
        const std::string number = std::to_string(page + 1);
        std::string copied = everythingFrom("pdftotext -f " + number + " -l " + number + " texts.pdf -");
        for (const char* mark : {"\u202B", "\u202C", "\n", "\f"})  // characters that pdftotext adds
            for (std::size_t at; (at = copied.find(mark)) != std::string::npos;) copied.erase(at, std::strlen(mark));
        // Each text has its own page, so the whole page can be compared once the added marks are
        // gone.
        EXPECT_EQ(copied, toUtf8(texts[page]));
    }
    EXPECT_NE(everythingFrom("pdfinfo texts.pdf").find("Texts \u4E2D"), std::string::npos);
    EXPECT_NE(everythingFrom("qpdf --check texts.pdf").find("No syntax or stream encoding errors"), std::string::npos);
}

TEST_F(PrintedFiles, canHaveThousandsOfPages) {
    constexpr int pages = 4100;  // more than fit into two levels of the tree of pages
    std::vector<std::u16string> texts;
    for (int page = 1; page <= pages; ++page)
        texts.push_back(u"Number " + std::u16string(fromUtf8(std::to_string(page))));
    ASSERT_TRUE(print(*openPrinter({.fileName = u"long.pdf"}), u"Long", texts));
    EXPECT_NE(everythingFrom("pdfinfo long.pdf").find("Pages:           4100\n"), std::string::npos);
    // These are the first and the last page, and the pages on both sides of 64 and of 64 * 64 =
    // 4096.
    for (const char* page : {"1", "64", "65", "4096", "4097", "4100"})
        EXPECT_EQ(everythingFrom("pdftotext -f " + std::string(page) + " -l " + page + " long.pdf -"),
                  "Number " + std::string(page) + "\n\n\f");
    EXPECT_NE(everythingFrom("qpdf --check long.pdf").find("No syntax or stream encoding errors"), std::string::npos);
}

TEST_F(PrintedFiles, haveTheSizeOfTheirPaper) {
    // There are 300 dots and 72 points to an inch, so 2550 dots are 612 points. Half the scale
    // doubles the dots on the same paper. Custom sizes are in tenths of a millimetre: 508 is two
    // inches, which gives 600 dots or 144 points. An unknown paper keeps the width of letter
    // paper, and a huge length is cut to 14400 points.
    const struct {
        PrinterSettings settings;
        Size dots;
        const char* points;
    } cases[] = {
        {{}, {2550, 3300}, "612 x 792"},
        {{.paper = 9}, {2480, 3508}, "595.2 x 841.92"},
        {{.orientation = 2, .paper = 5}, {4200, 2550}, "1008 x 612"},
        {{.paper = 9, .scale = 50}, {4960, 7016}, "595.2 x 841.92"},
        {{.paper = 256, .paperLength = 508, .paperWidth = 1016}, {1200, 600}, "288 x 144"},
        {{.paper = 9999, .paperLength = 2000000000}, {2550, 60000}, "612 x 14400"},
    };
    const auto printer = openPrinter({.fileName = u"size.pdf"});
    for (const auto& [settings, dots, points] : cases) {
        // One printer serves all cases, so a change of settings must reach its device at once,
        // without opening it again.
        printer->changeSettings(settings);
        EXPECT_EQ(printer->device().traits().size, dots) << points;
        EXPECT_TRUE(print(*printer, u"Size", {u"Page"}));
        const std::string info = everythingFrom("pdfinfo size.pdf");
        EXPECT_NE(info.find(std::string("Page size:       ") + points + " pts"), std::string::npos) << info;
    }
}

TEST_F(PrintedFiles, areWrittenByADefaultPrinterNamedPdf) {
    EXPECT_TRUE(canPrint());
    EXPECT_EQ(findPrinter(u"")->name, u"PDF");
    EXPECT_FALSE(findPrinter(u"pdf"));
    EXPECT_EQ(openPrinter({.printer = u"Unknown"}), nullptr);

    PrinterSettings settings = printerSettings(u"PDF");
    // Only the values that are given are taken over. The orientation is not among them and keeps
    // its value.
    settings.takeFrom({.paper = 9, .collate = false});
    EXPECT_EQ(settings.paper, 9);
    EXPECT_EQ(settings.orientation, 1);
    EXPECT_EQ(settings.collate, false);

    usePrintSystem(std::make_shared<NoPrinters>());
    EXPECT_FALSE(canPrint());
    EXPECT_EQ(openPrinter({}), nullptr);
}

TEST_F(PrintedFiles, areNotWrittenByTheTestPrinter) {
    // The test keeps its own share of the printer, so it can look at the recorded documents after
    // they were printed.
    const auto test = std::make_shared<TestPrinter>();
    usePrintSystem(test);
    const auto printer = openPrinter({.fileName = u"none.prn", .settings = {.orientation = 2}});
    EXPECT_EQ(printer->device().traits().size, (Size{1050, 800}));
    EXPECT_TRUE(print(*printer, u"List", {u"One", u"Two"}));
    ASSERT_TRUE(printer->startDocument(u"Aborted"));
    printer->abort();
    // An aborted document is recorded too, and is marked as such.
    ASSERT_EQ(test->documents.size(), 2u);
    EXPECT_TRUE(test->documents[1].aborted);
    const TestPrinter::Document& document = test->documents[0];
    EXPECT_EQ(document.port, u"none.prn");
    ASSERT_EQ(document.pages.size(), 2u);
    const std::vector<Recording::DrawnText> texts = document.pages[1]->texts();
    ASSERT_EQ(texts.size(), 1u);
    EXPECT_EQ(texts[0].text, u"Two");
    EXPECT_EQ(texts[0].box.left, 300);
    EXPECT_EQ(texts[0].box.top, 300);
    test->refusesDocuments = true;
    EXPECT_FALSE(printer->startDocument(u"Refused"));
    // The file name was passed on as the port, so nothing was written into the folder.
    EXPECT_EQ(names(), "");
}
