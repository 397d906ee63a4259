// How documents are laid out: lines, pages, headers and footers, tables, and the positions of the caret.
#include "platform/richtext/pages.h"
#include "platform/richtext/character_toggles.h"
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// Lays out small RTF texts, draws the pages into a recording or a pixel surface, and compares the
// texts, places or pixels with the expected ones. A test fills the map of field looks, passes the
// object to DocumentPages, and calls layOut before it draws or asks for counts and positions.
// During layout the fields are answered by name and page, so one text can show different values on
// different pages. The helpers build RTF from snippets and turn a drawn page back into strings.
struct Fields : DocumentFields {
    std::map<std::u16string, FieldLook> looks;
    FieldLook lookOf(std::u16string_view name, PageNumber page) override {
        if (name == u"page") return {.text = fromUtf8(std::to_string(page.page) + "/" + std::to_string(page.count))};
        // An unknown name adds a default look to the map. The tests expect such a field to show
        // nothing, as in "x", hidden, unknown, "y", which gives "xy".
        return looks[std::u16string(name)];
    }
};

// The space after \fs20 ends the control word. Without it, a text that begins with "1" would be
// read as \fs201.
Document rtf(const std::string& text) { return readDocument(fromUtf8("{\\rtf1\\fs20 " + text + "}")); }
// The stored result of the field is empty, so the words that appear on a page must come from
// lookOf.
std::string field(const std::string& name) { return "{\\field{\\*\\fldinst MERGEFIELD " + name + "}{\\fldrslt}}"; }

// Returns the lines of a page as they are drawn. The parts of each line are in order from left to right.
std::vector<std::string> linesOf(DocumentPages& pages, int page, int dotsPerInch = 96) {
    const DocumentPaper paper = pages.format().paper;
    // The surface is as large as the paper at this resolution: 6000 twips at 96 dots per inch are
    // 400 dots. Multiplying first avoids losing the fraction of an inch in the division.
    Recording recording(
        {.size = {paper.size.width * dotsPerInch / twipsPerInch, paper.size.height * dotsPerInch / twipsPerInch}});
    DeviceContext device(recording);
    pages.draw(device, page, {}, dotsPerInch);
    std::vector<std::string> lines;
    // This is far from the bottom of the first box, so the first text opens a line. Otherwise
    // lines.back() would be called on an empty vector.
    int foot = -1000;
    for (const auto& [box, text] : recording.texts()) {
        // Texts belong to one line while their bottoms differ by at most 3 dots, so different font
        // sizes may share a line. Only the text drawn just before is compared. In a table, going
        // back up to the next cell therefore begins a new entry, even beside a line that was
        // already seen.
        if (std::abs(box.bottom - foot) > 3) lines.emplace_back();
        foot = box.bottom;
        lines.back() += toUtf8(text);
    }
    return lines;
}

std::string wordsOfALetter() {
    std::string text;
    // The squares make every word different, so a lost or repeated word is noticed. Every seventh
    // word is followed by a bold "and", which mixes fonts within lines. Of the two spaces after
    // \b0, the first ends the control word and the second is text: "word0, and word1 word4".
    for (int i = 0; i < 400; ++i) text += "word" + std::to_string(i * i) + (i % 7 ? " " : ", \\b and\\b0  ");
    return text;
}

TEST(DocumentPages, linesBreakAtTheSameWordsOnScreenAndPaper) {
    Fields fields;
    DocumentPages pages(fields);
    pages.layOut({.body = rtf("\\qj " + wordsOfALetter())}, {});
    const std::vector<std::string> onScreen = linesOf(pages, 0);
    EXPECT_GT(onScreen.size(), 20u);
    // The layout is not repeated here. The same pages are drawn at half the screen resolution and
    // then at 600 dots per inch, and rounding of glyph widths must not move a word to another
    // line.
    EXPECT_EQ(linesOf(pages, 0, 48), onScreen);
    EXPECT_EQ(linesOf(pages, 0, 600), onScreen);
}

// Pixels reveal differences in font and colour that the recorded texts of linesOf() would not
// show.
std::vector<std::uint32_t> pixelsOf(const Document& text) {
    Fields fields;
    DocumentPages pages(fields);
    pages.layOut({.body = text}, {});
    PixelSurface surface({300, 200});
    DeviceContext device(surface);
    pages.draw(device, 0, {}, 96);
    return surface.bitmap().pixels;
}

TEST(DocumentPages, eachCharacterFormatIsDrawnAndStored) {
    const auto written = [](const CharacterStyle& style) {
        Paragraph paragraph = {.end = style};
        appendRun(paragraph, u"Letters", style);
        return Document({std::make_shared<Paragraph>(paragraph)});
    };
    const auto plain = pixelsOf(written({}));
    // The marking is a colour and not a bool, so the loop over the toggles does not cover it.
    EXPECT_TRUE(pixelsOf(written({.marked = rgb(255, 255, 0)})) != plain);
    for (const CharacterToggle& toggle : characterToggles) {
        CharacterStyle style;
        // The table holds pointers to the bool members of the style. A toggle added to the table
        // is therefore tested without a change here, and each one is tested alone.
        style.*toggle.style = true;
        const Document text = written(style);
        EXPECT_TRUE(pixelsOf(text) != plain)
            << toUtf8(toggle.name) << " is not drawn: fontFor() in platform/richtext/layout.cpp";
        EXPECT_EQ(readDocument(fromUtf8(writeRtf(text))), text)
            << toUtf8(toggle.name) << " is not stored: platform/richtext/rtf_writer.cpp and rtf_words.cpp";
    }
}

TEST(DocumentPages, linesConsistOfTextsAndFieldValues) {
    Fields fields;
    // An empty field with this flag removes its line, including the fixed words such as " gone",
    // unless another field on that line has text. Only the line goes and not the paragraph: after
    // "to ", empty and \line, the address still appears.
    fields.looks[u"empty"] = {.removesLine = true};
    // Without hasLines, a line break in the value becomes a space: "Ann Lee".
    fields.looks[u"name"] = {.text = u"Ann\nLee", .removesLine = true};
    // With hasLines, the value is split, and \r\n counts as one break.
    fields.looks[u"lines"] = {.text = u"12 Oak Street\r\nSpringfield", .hasLines = true};
    fields.looks[u"narrow"] = {.text = u"no room for all of this", .width = 700};
    fields.looks[u"box"] = {.text = u"one two three four five", .width = 1000, .hasLines = true};
    fields.looks[u"hebrew"] = {.text = u"שרה"};
    fields.looks[u"hidden"] = {.text = u"hidden", .visible = false};
    const struct {
        std::string text;
        std::vector<std::string> lines;
    } cases[] = {
        {"a\\par\\par b", {"a", "b"}},
        {field("empty") + " gone\\par b" + field("empty"), {}},
        {field("empty") + field("name") + "\\par b", {"Ann Lee", "b"}},
        {"to " + field("empty") + "\\line " + field("lines"), {"12 Oak Street", "Springfield"}},
        {"x" + field("hidden") + field("unknown") + "y", {"xy"}},
        {field("lines") + " " + field("empty") + "\\par b", {"12 Oak Street", "Springfield ", "b"}},
        {"{\\caps to " + field("name") + "} x", {"TO ANN LEE x"}},
        {"\\tx2000 a\\tab b", {"a\tb"}},
        {"p. " + field("page") + "\\page p. " + field("page"), {"p. 1/2"}},
        {"שלום \\b עולם\\b0  ab", {"ab עולםשלום "}},  // the bold word keeps its position among the other Hebrew words
        {"\\ltrpar " + field("hebrew") + " owes us 5.", {"שרה owes us 5."}},
        {field("hebrew") + " owes us 5.", {".owes us 5 שרה"}},
        {"We met שלום " + field("hebrew") + " today", {"We met שרה שלום today"}},
        {"\\rtlpar Ann שלום", {" שלוםAnn"}},
    };
    // Only the first page is compared, so the text behind \page is not expected. Empty paragraphs
    // draw no text and leave no entry. Parts come in drawing order from left to right, so Hebrew
    // runs appear reversed. Without \ltrpar or \rtlpar, the first letter decides the direction: a
    // Hebrew name before " owes us 5." puts the full stop at the far left.
    for (const auto& [text, lines] : cases) {
        DocumentPages pages(fields);
        pages.layOut({.body = rtf(text)}, {});
        EXPECT_EQ(linesOf(pages, 0), lines) << text;
    }
}

TEST(DocumentPages, headerAndFooterAreOnEachPage) {
    Fields fields;
    DocumentPages pages(fields);
    const DocumentFormat format = {.paper = {.size = {6000, 4000}, .margins = {500, 500, 500, 500}}};
    // \line stays within the paragraph, \pagebb starts a page before its paragraph, and \page
    // starts one behind "three". The long text thus begins on the third page, which has index 2.
    const DocumentTexts texts = {.body = rtf("one\\line two\\par\\pagebb three\\page " + wordsOfALetter()),
                                 .header = rtf("\\qr head"),
                                 .footer = rtf("page " + field("page"))};
    pages.layOut(texts, format);
    const std::string count = std::to_string(pages.count());
    EXPECT_GT(pages.count(), 10);
    EXPECT_EQ(linesOf(pages, 0), (std::vector<std::string>{"head", "one", "two", "page 1/" + count}));
    EXPECT_EQ(linesOf(pages, 1), (std::vector<std::string>{"head", "three", "page 2/" + count}));
    std::string words;
    for (int page = 2; page < pages.count(); ++page) {
        const std::vector<std::string> lines = linesOf(pages, page);
        EXPECT_EQ(lines.back(), "page " + std::to_string(page + 1) + "/" + count);
        // The first and last lines are the header and footer and are skipped. Writing i + 1 < size
        // avoids an unsigned underflow if a page has no lines.
        for (std::size_t i = 1; i + 1 < lines.size(); ++i) words += lines[i];
        const Rect body = pages.areaOf(DocumentPart::body, page);
        EXPECT_EQ(pages.placeAt(page, {600, body.top - 10}).part, DocumentPart::header);
        EXPECT_EQ(pages.placeAt(page, {600, body.bottom + 10}).part, DocumentPart::footer);
    }
    const Document all = rtf(wordsOfALetter());
    EXPECT_EQ(words, toUtf8(all.plainText(all.all())));  // no text is missing between two pages
    // A new layout replaces the former one in the same object, here without header and footer.
    pages.layOut(texts, {.paper = format.paper, .hasHeaderAndFooter = false});
    EXPECT_EQ(linesOf(pages, 0), (std::vector<std::string>{"one", "two"}));
}

// The space for text on each page depends on the header and footer of this page.
TEST(DocumentPages, headerMayBeginOnTheSecondPage) {
    struct Later : Fields {
        FieldLook lookOf(std::u16string_view, PageNumber page) override {
            // On the first page the value is empty and removes its line, so header and footer take
            // no space there. From the second page on, each takes one line.
            return {.text = page.page > 1 ? u"To Ann" : u"", .removesLine = true};
        }
    } fields;
    DocumentPages pages(fields);
    const DocumentPaper paper = {.size = {6000, 3000}, .margins = {500, 500, 500, 500}};  // space for 8 lines
    std::string lines = "1";
    for (int i = 2; i <= 20; ++i) lines += "\\par " + std::to_string(i);
    pages.layOut({.body = rtf(lines), .header = rtf(field("x")), .footer = rtf(field("x"))}, {.paper = paper});
    EXPECT_EQ(linesOf(pages, 0), (std::vector<std::string>{"1", "2", "3", "4", "5", "6", "7", "8"}));
    EXPECT_EQ(linesOf(pages, 1), (std::vector<std::string>{"To Ann", "9", "10", "11", "12", "13", "14", "To Ann"}));
    // Of 20 lines, 8 fit on the first page and 6 on each of the next two, where header and footer
    // use the other two lines.
    EXPECT_EQ(pages.count(), 3);
}

TEST(DocumentPages, longFieldContinuesOnTheNextPage) {
    Fields fields;
    std::u16string many;
    std::vector<std::string> wanted = {"before", "see 0"};
    for (int i = 0; i < 60; ++i) {
        many += (i ? u"\n" : u"") + std::u16string(fromUtf8(std::to_string(i)));
        if (i > 0) wanted.push_back(std::to_string(i));
    }
    wanted.emplace_back("behind");
    fields.looks[u"box"] = {.text = Text(many), .width = 1000, .hasLines = true};
    DocumentPages pages(fields);
    const DocumentPaper paper = {.size = {6000, 4000}, .margins = {500, 500, 500, 500}};
    pages.layOut({.body = rtf("before\\par see " + field("box") + "\\par behind")}, {.paper = paper});
    EXPECT_GT(pages.count(), 3);
    std::vector<std::string> lines;
    for (int page = 0; page < pages.count(); ++page) {
        const std::vector<std::string> seen = linesOf(pages, page);
        // The wanted list has 62 lines. This limit fails if the field runs on below the end of a
        // page instead of being divided.
        EXPECT_LT(seen.size(), 20u);
        lines.insert(lines.end(), seen.begin(), seen.end());
    }
    EXPECT_EQ(lines, wanted);
}

// Returns a table row with three cells, as RTF.
std::string rowOf(const std::vector<std::string>& cells) {
    // \cellx gives the right edge of a cell in twips, so the cells are 2000, 1000 and 1000 wide.
    // The callers must pass three cells to match.
    std::string row = "\\trowd\\cellx2000\\cellx3000\\cellx4000";
    for (std::size_t i = 0; i < cells.size(); ++i)
        row += (i ? "\\pard\\intbl\\qr " : "\\pard\\intbl ") + cells[i] + "\\cell";
    // \pard ends the table formatting, so that text appended by the caller is an ordinary
    // paragraph.
    return row + "\\row\\pard ";
}

TEST(DocumentPages, cellsAreSideBySide) {
    Fields fields;
    fields.looks[u"empty"] = {.removesLine = true};
    fields.looks[u"long"] = {.text = u"Boundary wall between the gardens"};
    fields.looks[u"paid"] = {.text = u"250.00", .removesLine = true};
    // A row disappears when an empty removing field leaves nothing to keep it, even with
    // "Discount" and "%" beside it. The field with 250.00 keeps the row. In a cell with several
    // paragraphs, only the line "c/o " goes and "Quay 4" moves up.
    const struct {
        std::string text;
        // For each text, its distance from the left margin in half inches, its line, and its words.
        std::vector<std::string> places;
    } cases[] = {
        {rowOf({field("long"), field("paid"), "0.00"}) + "end",
         {"0 0 Boundary wall", "0 1 between the gardens", "3 0 250.00", "5 0 0.00", "0 2 end"}},
        {rowOf({"Ann\\par Quay 4", "a", ""}) + "end", {"0 0 Ann", "0 1 Quay 4", "4 0 a", "0 2 end"}},
        {rowOf({"Ann\\par c/o " + field("empty") + "\\par Quay 4", "a\\par b", ""}) + "end",
         {"0 0 Ann", "0 1 Quay 4", "4 0 a", "4 1 b", "0 2 end"}},
        {rowOf({"Discount", field("empty"), "%"}) + "end", {"0 0 end"}},
        {rowOf({"Discount", field("empty"), field("paid")}) + "end", {"0 0 Discount", "4 0 250.00", "0 1 end"}},
    };
    for (const bool isHeader : {false, true})
        for (const auto& [text, wanted] : cases) {
            DocumentPages pages(fields);
            // Without margins, box positions count from the edges of the paper, which the
            // divisions by 48 and 15 below rely on.
            const DocumentPaper paper = {.margins = {0, 0, 0, 0}};
            pages.layOut(isHeader ? DocumentTexts{.header = rtf(text)} : DocumentTexts{.body = rtf(text)},
                         {.paper = paper});
            Recording recording({.size = {800, 1100}});
            DeviceContext device(recording);
            pages.draw(device, 0, {}, 96);
            std::vector<std::string> places;
            for (const auto& [box, shown] : recording.texts()) {
                std::string words = toUtf8(shown);
                while (words.ends_with(' ')) words.pop_back();
                // At 96 dots per inch, 48 dots are half an inch. The second cell ends at 3000
                // twips, or 200 dots: the wide "250.00" starts in half inch 3, the narrow "a" in
                // 4.
                places.push_back(std::to_string(box.left / 48) + ' ' + std::to_string(box.top / 15) + ' ' + words);
            }
            EXPECT_EQ(places, wanted) << text;
        }
}

TEST(DocumentPages, pagesBreakBetweenRowsIfPossible) {
    Fields fields;
    DocumentPages pages(fields);
    const DocumentPaper paper = {.size = {6000, 3000}, .margins = {500, 500, 500, 500}};  // space for 8 lines
    const std::string five = "1\\par 2\\par 3\\par 4\\par 5";
    const auto show = [&](const std::string& text) {
        pages.layOut({.body = rtf(text)}, {.paper = paper});
        std::vector<std::vector<std::string>> all;
        for (int page = 0; page < pages.count(); ++page) all.push_back(linesOf(pages, page));
        return all;
    };
    using Lines = std::vector<std::vector<std::string>>;
    // Four lines and a row of five exceed the 8 lines of a page, so the whole row moves to the
    // second page.
    EXPECT_EQ(show("a\\par b\\par c\\par d\\par " + rowOf({five, "x", "y"}) + "end"),
              (Lines{{"a", "b", "c", "d"}, {"1", "2", "3", "4", "5", "xy", "end"}}));
    // This row has 10 lines and fits on no page, so it is divided: six lines follow "a" and "b",
    // four go to the next page. Each part is drawn cell by cell, and "x1" joins the second cell
    // with the first line of the third, at the same height.
    EXPECT_EQ(show("a\\par b\\par " + rowOf({five + "\\par " + five, "x", five + "\\par " + five}) + "end"),
              (Lines{{"a", "b", "1", "2", "3", "4", "5", "1", "x1", "2", "3", "4", "5", "1"},
                     {"2", "3", "4", "5", "2", "3", "4", "5", "end"}}));
}

TEST(DocumentPages, tallHeaderLeavesSpaceForTheText) {
    Fields fields;
    DocumentPages pages(fields);
    const DocumentPaper paper = {.size = {6000, 5000}, .margins = {500, 500, 500, 500}};  // space for 17 lines
    const auto show = [&](int lines) {
        std::string header = "0";
        for (int i = 1; i < lines; ++i) header += "\\par " + std::to_string(i);
        pages.layOut({.body = rtf("body"), .header = rtf(header)}, {.paper = paper});
        return linesOf(pages, 0);
    };
    // Seven header lines fit and are all drawn, with the body as the eighth.
    EXPECT_EQ(show(7).size(), 8u);
    // Sixteen header lines would leave room for hardly any text. The header is then drawn only in
    // part, and the body still appears on the first page.
    const std::vector<std::string> lines = show(16);
    EXPECT_EQ(lines.back(), "body");
    EXPECT_LT(lines.size(), 10u);
}

// If the user clicks at a position where the caret can be, the caret must appear there.
TEST(DocumentPages, caretIsWhereTheUserClicks) {
    Fields fields;
    fields.looks[u"name"] = {.text = u"Ann Lee", .canBeTyped = true};
    fields.looks[u"box"] = {.text = u"one two three four five", .width = 1000, .hasLines = true};
    fields.looks[u"tall"] = {
        .text = u"a\nb\nc\nd\ne\nf\ng\nh\ni\nj\nk\nl\nm\nn\no\np\nq\nr\ns\nt", .width = 900, .hasLines = true};
    // The alignments, the hanging indent with one and a half line spacing, and the right tab with
    // space below each move the caret in a different way.
    const std::string styles[] = {
        "", "\\qc", "\\qr", "\\qj", "\\li700\\fi-700\\sl360\\slmult1", "\\tqr\\tx3000\\sa300"};
    std::string text;
    for (const std::string& style : styles)
        text += "\\pard" + style + " one\\tab two " + field("name") + ", {\\fs40 three} four " + field("box") +
                " five\\line six\\tab seven " + field("tall") + "\\par\\par שלום {\\b עולם} טוב\\par " +
                rowOf({"one " + field("name") + " two three\\par four", "five", field("name")});
    DocumentPages pages(fields);
    const DocumentTexts texts = {.body = rtf(text)};
    pages.layOut(texts, {.paper = {.size = {6000, 5000}}});
    // Goes from a place to its caret, clicks there, and returns to a caret. Positions are compared
    // and not places, because two places, such as those on both sides of a field's edge, may share
    // one caret.
    const auto expectSame = [&](const ShownPlace& place) {
        const auto [page, area] = pages.caretAt(DocumentPart::body, place);
        // The middle of the height keeps the click within this line, away from the border to its
        // neighbours.
        const Point middle = {area.left, (area.top + area.bottom) / 2};
        const auto [pageAgain, again] =
            pages.caretAt(DocumentPart::body, pages.nearestPlace(DocumentPart::body, page, middle).place);
        EXPECT_EQ(pageAgain, page);
        EXPECT_NEAR(again.left, area.left, 2)
            << place.place.paragraph << ' ' << place.place.character << ' ' << place.inField;
        EXPECT_EQ(again.top, area.top) << place.place.paragraph << ' ' << place.place.character << ' ' << place.inField;
    };
    for (int i = 0; i <= texts.body.lastParagraph(); ++i) {
        int start = 0;
        for (const auto& run : texts.body.paragraph(i).runs) {
            const bool isField = run.field.given();
            // A field is walked through by the length of its shown value, while start advances by
            // run.length, its length in the paragraph.
            const int length = isField ? static_cast<int>(fields.looks[run.field.c_str()].text.size()) : run.length;
            // At the edge of a field, the caret is in the field.
            for (int place = isField ? 0 : 1; place <= length; ++place) {
                // In "Ann Lee" the places 0 to 7 are tried, with the paragraph position fixed at
                // the start of the field. In a text run of 5 characters only 1 to 4 are tried,
                // because its edges may belong to a neighbouring field.
                if (isField)
                    expectSame({{i, start}, true, place});
                else if (place < length)
                    expectSame({{i, start + place}});
            }
            start += run.length;
        }
    }
}

TEST(DocumentPages, withoutWordWrapOnlyParagraphsEndLines) {
    Fields fields;
    DocumentPages pages(fields);
    pages.layOut({.body = rtf(wordsOfALetter() + "\\par end")}, {.breaksLines = false});
    // The recording also keeps text beyond the edge of the paper, so the 400 words count as one
    // line and "end" as the other.
    EXPECT_EQ(linesOf(pages, 0).size(), 2u);
    EXPECT_GT(pages.widestLine(), 20000);
}

}  // namespace
