// Reading and writing documents as RTF.
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

// A field shows as its name in angle brackets, so the expected text can tell it from ordinary
// letters: a field "name" before ", hello" gives "<name>, hello".
std::string plain(const Document& document) {
    return toUtf8(
        document.plainText(document.all(), [](const Text& name) { return Text(u"<" + std::u16string(name) + u">"); }));
}

// Puts a fragment into a group after \ansi. The fragment has to begin with a space, a backslash or
// a brace, because letters directly after \ansi would be read as part of that control word.
Document rtf(std::string_view text) { return readDocument(fromUtf8("{\\rtf1\\ansi" + std::string(text) + "}")); }

// \par ends a paragraph and does not open another one at the end of the text: "next\par" gives no
// line break after "next", while " a\par\par" leaves one empty paragraph, so "a\r\n". Unknown
// groups marked with \* vanish with their content, but an unknown word without a group is skipped
// alone, so "f" stays.
TEST(Rtf, isReadAsTextWithFields) {
    const struct {
        const char *rtf, *text;
    } cases[] = {
        {" plain", "plain"},
        {"\\b bold\\b0  not\\par next\\par", "bold not\r\nnext"},
        {" a\\par\\par", "a\r\n"},
        {" \\{braces\\} and \\\\", "{braces} and \\"},
        {" caf\\'e9 \\u8364?5 \\u8364\\'80 \\uc0\\u8364 x", "café €5 € €x"},
        {"{\\fonttbl{\\f0\\fcharset204 Arial;}}\\f0 \\'cc\\'e8\\'f0", "Мир"},
        {"{\\fonttbl{\\f0\\fcharset128 Gothic;}}\\f0 \\'93\\'fa\\'96\\'7b", "日本"},
        {" a{\\*\\unknown all {\\b of} this}b{\\info c}d{\\unknown e}\\unknown7 f", "abdef"},
        {" a{\\v hidden}b", "ab"},
        {"{\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt name}}, hello", "<name>, hello"},
        {"{\\field{\\*\\fldinst { MERGEFIELD  \"last \\\\\"name\\\\\"\" \\\\* MERGEFORMAT }}{\\fldrslt {\\b x}}}",
         R"(<last "name">)"},
        {"{\\field{\\*\\fldinst DATE}{\\fldrslt today}}", "today"},
        {"\\trowd\\cellx1000\\cellx3000 one\\cell two\\cell\\row under", "one\ttwo\r\nunder"},
        {" a\\page b", "a\r\nb"},
        {" cut {\\b in {\\field{\\*\\fldinst MERGEFIELD na", "cut in "},
        {" a}b", "a"},
        {" \\'", ""},
        {"{\\pict\\bin99999999 x", ""},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(plain(rtf(text)), expected) << text;
    // Text that does not begin as RTF is taken as plain text: braces and backslashes stay, and a
    // line feed starts a new paragraph.
    EXPECT_EQ(plain(readDocument(u"no\nRTF {\\b at all}")), "no\r\nRTF {\\b at all}");
}

// The widths of the cells can be written before or after the cells, and some programs leave out some of the widths.
TEST(Rtf, widthsOfCellsAreReadAndWritten) {
    // \cellx gives the right edge of a cell; its left edge is the right edge of the cell before,
    // or \trleft for the first. So \trleft-100\cellx1000\cellx3000 gives -100 to 1000 and 1000 to
    // 3000. A cell without a width gets 1440 units, cut at the widest paper: after 31000 the next
    // edge would be 32440 and becomes 31680. Cells that have a width but no text appear as empty
    // paragraphs, and merged cells become one, here from 0 to 700.
    const struct {
        std::string rtf, cells;  // the number of the cell, its edges and its text, for each paragraph
    } cases[] = {
        {"\\trowd\\trgaph100\\trleft-100\\cellx1000\\cellx3000\\pard\\intbl a\\par b\\cell\\pard\\intbl\\qr "
         "12\\cell\\row\\pard z",
         "0 -100-1000 a|0 -100-1000 b|1 1000-3000 12|z"},
        {"\\pard\\intbl a\\par b\\cell c\\cell{\\trowd\\cellx500\\cellx900\\row}\\pard z",
         "0 0-500 a|0 0-500 b|1 500-900 c|z"},
        {"\\trowd\\cellx500\\cellx700\\cellx900 a\\cell\\row z", "0 0-500 a|1 500-700 |2 700-900 |z"},
        {"\\trowd\\clbrdrt\\brdrs\\brdrw10\\clpadl55\\cellx500 a\\cell\\row z", "0 0-500 a|z"},
        {"\\trowd a\\cell b\\row z", "0 0-1440 a|1 1440-2880 b|z"},
        {"\\trowd\\clmgf\\cellx500\\clmrg\\cellx700\\cellx900 a\\cell\\cell c\\cell\\row z", "0 0-700 a|1 700-900 c|z"},
        {"\\trowd\\cellx500\\cellx700 a\\cell b", "0 0-500 a|1 500-700 b"},
        {"\\trowd\\cellx31000 a\\cell b", "0 0-31000 a|1 31000-31680 b"},  // the widest paper is 31680 units wide
    };
    for (const auto& [text, cells] : cases) {
        const Document table = rtf(text);
        std::string read;
        for (const ParagraphRef& each : table.paragraphs()) {
            if (!read.empty()) read += '|';
            const auto& [row, number] = each->cell;
            // Paragraphs outside of tables have no row, so just their text is added. Two
            // paragraphs in one cell repeat its number and edges.
            if (row)
                read += std::to_string(number) + ' ' + std::to_string(row->cells[std::size_t(number)].left) + '-' +
                        std::to_string(row->cells[std::size_t(number)].right) + ' ';
            read += toUtf8(each->text);
        }
        EXPECT_EQ(read, cells) << text;
        // The written RTF may differ from the fragment, for example by stating widths that were
        // filled in, but it must be read as an equal document.
        EXPECT_EQ(readDocument(fromUtf8(writeRtf(table))), table) << text;
    }
}

// Some word processors write a style without a font if the style is based on another one. The font is then that of the
// other style.
TEST(Rtf, fontCanComeFromTheStyle) {
    // \fs counts half points, so \fs22 is 11 points. Style 16 has no font and takes Helvetica 11
    // from style 0, and style 18 goes through 16 to reach it but has its own 15 points. Style 19
    // is based on itself: following the chain must end there and leave the default, Times 12. Text
    // without \s also gets that default, not the font of style 0.
    const std::string styles =
        "{\\fonttbl{\\f0 Times;}{\\f1 Helvetica;}}{\\stylesheet{\\f1\\fs22 Normal;}{\\s16\\sbasedon0\\sa140 Text Body;}"
        "{\\*\\cs17\\fs80 Number;}{\\s18\\sbasedon16\\b\\fs30 Head;}{\\s19\\sbasedon19 Circle;}}";
    const struct {
        const char* text;
        const char* letters;
    } cases[] = {
        {"\\pard\\plain\\s16 x", "Helvetica 11"},
        {"\\pard\\plain\\s18 x", "Helvetica 15"},
        {"\\pard\\plain\\s18\\f0\\fs16 x", "Times 8"},
        {"\\pard\\plain\\s16{\\listtext\\pard\\plain 1.}x", "Helvetica 11"},
        {"\\pard\\plain\\s19 x", "Times 12"},
        {"\\pard\\plain x", "Times 12"},
    };
    for (const auto& [text, letters] : cases) {
        const Document read = rtf(styles + text);
        // The number in front of a list item has the same format as the text after it, so both are a single run.
        ASSERT_EQ(read.paragraph(0).runs.size(), 1u) << text;
        const CharacterStyle& style = read.paragraph(0).runs[0].style;
        EXPECT_EQ(toUtf8(style.face) + ' ' + std::to_string(int(style.points)), letters) << text;
        // Face and size come from the style, but bold does not: style 18 contains \b, and its text
        // is still expected without it.
        EXPECT_FALSE(style.bold);
    }
}

// Files from word processors can contain deleted text, headers, footnotes, frames and so on. `leftOut` is the first
// thing that can't be shown as in the file.
TEST(Rtf, partsWrittenByWordProcessorsAreReadOrReported) {
    // The start of a frame 2000 units wide and 1000 high. It leaves two groups open, so each case
    // that uses it must close both after its own properties and text.
    const std::string shape = "{\\shp{\\*\\shpinst\\shpleft567\\shptop0\\shpright2567\\shpbottom1000",
                      picture = "{\\pict\\pngblip 00}";
    const struct {
        std::string rtf;
        const char *text, *header = "", *footer = "", *leftOut = "";
    } cases[] = {
        {" We offer {\\deleted\\revauthdel1 OLD\\par }{\\revised new} prices", "We offer new prices"},
        {" a{\\header\\pard top\\par}{\\footer\\b foot\\par}b{\\header other}", "ab", "top", "foot"},
        {"{\\headerf no longer\\par}text", "text"},
        {"{\\header all\\par}{\\headerf no longer\\par}text", "text", "all"},
        {"\\titlepg{\\headerf\\par}{\\header page 2\\par}{\\footerf first\\par}{\\footer more\\par}text", "text", "",
         "first", "another header on the first page"},
        {"\\titlepg{\\headerf all\\par}{\\header all\\par}text", "text", "all"},
        {"{\\headerf\\par}{\\header all\\par}a\\sect\\sectd\\titlepg b", "a\r\nb", "all"},
        {"{\\listtext\\pard\\plain \\tab}Your invoice\\par{\\listtext  1.\\tab}Tax", "Your invoice\r\n1.\tTax"},
        {"{\\footerl left}text", "text", "", "", "another footer on left pages"},
        {" so{\\super\\chftn{\\*\\footnote\\chftn\\pard\\plain\\tab tax}} it{\\chftn{\\footnote\\chftn{} b\\par c}} "
         "is\\par end",
         "so1 it2 is\r\nend\r\n1\ttax\r\n2 b\r\nc"},
        {" Dear" + shape + "{\\sp{\\sn posrelv}{\\sv 1}}{\\shptxt Ann\\par Quay 4\\par}}{\\shprslt old}} friend\\par x",
         "Ann\r\nQuay 4\r\nDear friend\r\nx"},
        {" Dear" + shape + "\\shptop99{\\shptxt Ann}}} friend\\par x", "Dear friend\r\nAnn\r\nx", "", "",
         "text beside pictures and frames"},
        {shape + "{\\sp{\\sn fillColor}{\\sv 16763523}}{\\shptxt Ann}}}", "Ann", "", "", "coloured frames"},
        {" Dear" + shape + "\\shpwr1{\\shptxt Ann}}} friend", "Ann\r\nDear friend"},
        {shape + "{\\shptxt Ann}}}\\sb900\\par friend", "Ann\r\n\r\nfriend"},
        {shape + "{\\shptxt Ann}}}\\par" + shape + "\\shpright9000{\\shptxt Bob}}}\\par", "Ann\r\n\r\nBob\r\n", "", "",
         "text beside pictures and frames"},
        {"{\\header top\\par}a\\sect\\sectd{\\header power\\par}b", "a\r\nb", "top", "",
         "another header in a later section"},
        {" a\\sect\\sectd\\lndscpsxn b", "a\r\nb", "", "", "landscape pages"},
        {"{\\stylesheet{\\s9\\tldot\\tx99 Index;}}\\tqr\\tldot\\tx900 a\\tab 1", "a\t1", "", "", "dotted tabs"},
        {" Dear" + shape + "{\\sp{\\sn shapeType}{\\sv 20}}}} friend", "Dear friend", "", "", "drawings"},
        {"{\\pict\\wmetafile8\\picwgoal900\\pichgoal900 0100}", "", "", "", "WMF pictures"},
        {" a\\sect\\sectd\\sbknone\\cols2 b\\par c", "a\r\nb\r\nc", "", "", "columns"},
        {"{\\field{\\*\\fldinst IF {\\field{\\*\\fldinst MERGEFIELD s}{\\fldrslt m}} = \"m\" \"Mr\"}{\\fldrslt Mr}} X",
         "Mr X", "", "", "the field IF"},
    };
    // A case names just what differs from empty, so a header, footer or report that nobody expects
    // fails the test as well.
    for (const auto& [text, body, header, footer, leftOut] : cases) {
        const ReadTexts read = readTexts(fromUtf8("{\\rtf1\\ansi" + text + "}"));
        EXPECT_EQ(plain(read.body), body) << text;
        EXPECT_EQ(plain(read.header), header) << text;
        EXPECT_EQ(plain(read.footer), footer) << text;
        EXPECT_EQ(read.leftOut.empty() ? "" : toUtf8(read.leftOut[0]), leftOut) << text;
    }
    // The frame becomes a paragraph of its own in front of "Dear", and its two picture properties
    // add no further paragraph. The picture takes its size from the edges of the frame, 2567 - 567
    // by 1000 - 0, and the paragraph is indented by the left edge.
    const Document pictures =
        rtf(" Dear" + shape + "{\\sp{\\sn pib}{\\sv " + picture + "}}{\\sp{\\sn fillBlip}{\\sv " + picture + "}}}}");
    ASSERT_EQ(pictures.paragraphs().size(), 2u);
    EXPECT_EQ(pictures.paragraph(0).runs[0].picture->size, (Size{2000, 1000}));
    EXPECT_EQ(pictures.paragraph(0).style.left, 567);
    const Document address = rtf(shape + "{\\shptxt\\qr Ann}}}");
    // RTF assumes paper 12240 units wide with side margins of 1800 if a file gives none. That
    // leaves 8640 for text, and the frame ends at 2567, so the right indent is 6073.
    EXPECT_EQ(address.paragraph(0).style.right, 12240 - 2 * 1800 - 2567);
    // "b" follows \sbknone and stays on the page. "c" begins a section without its own \sbknone
    // and starts a page, so the earlier one must not carry over. "d" has \sbknone again, but the
    // \page before it still counts.
    const Document sections = rtf(" a\\sect\\sectd\\sbknone b\\sect c\\page\\sect\\sbknone d");
    for (const auto& [paragraph, startsPage] : {std::pair(1, false), {2, true}, {3, true}})
        EXPECT_EQ(sections.paragraph(paragraph).style.startsPage, startsPage) << paragraph;
}

// Returns a document with many formats, fields and a picture.
Document fullDocument() {
    // 18.5 points can be written exactly, as \fs37.
    const CharacterStyle usual, loud = {u"Times New Roman", 18.5, rgb(200, 10, 0), true, true, true, true};
    Paragraph first = {.end = loud};
    first.style = {
        .alignment = Alignment::center, .left = 100, .right = 200, .firstLine = -50, .before = 10, .after = 20};
    first.style.tabs = {{1000, TabStop::Kind::left},
                        {2000, TabStop::Kind::right},
                        {3000, TabStop::Kind::center},
                        {4000, TabStop::Kind::decimal}};
    appendRun(first, u"Dear ", usual);
    appendField(first, u"first name", loud);
    appendCount(first, PageCount::page, usual);
    appendCount(first, PageCount::pages, loud);
    appendRun(first, u"loud", {.capitals = true, .marked = rgb(255, 255, 0)});
    appendRun(first, u"2", {.script = Script::above});
    appendRun(first, u"i", {.script = Script::below});
    // Braces and backslashes are syntax in RTF and need escapes. The emoji takes two UTF-16 units,
    // and both must come back in order.
    appendRun(first, u",\twelcome\nto {our} \\ \u20AC \U0001F600 house", loud);
    Paragraph second = {.style = {.alignment = Alignment::justified, .lineSpacing = 1.5, .startsPage = true}};
    // The size stands beside the bytes, so no picture that can be decoded is needed.
    appendPicture(second, {"\x89PNG not really", {1440, 720}}, usual);
    second.style.borders = {{15, 0, 15, 30}, rgb(1, 2, 3)};
    Paragraph third = {.style = {.order = ReadingOrder::rightToLeft, .lineHeight = -300}, .end = loud},
              last = {.style = {.alignment = Alignment::right}};
    std::vector<ParagraphRef> all;
    for (const Paragraph& each : {first, second, third, last}) all.push_back(std::make_shared<Paragraph>(each));
    return Document(std::move(all));
}

TEST(Rtf, staysTheSameWhenWrittenAndRead) {
    const Document document = fullDocument(), again = readDocument(fromUtf8(writeRtf(document)));
    EXPECT_EQ(again.paragraphs().size(), 4u);
    // Paragraphs are compared one by one, so that a failure names the paragraph instead of the
    // whole document.
    for (std::size_t i = 0; i < again.paragraphs().size(); ++i)
        EXPECT_EQ(Document({again.paragraphs()[i]}), Document({document.paragraphs()[i]})) << i;
    EXPECT_EQ(Document(), readDocument(fromUtf8(writeRtf(Document()))));
    // The file gives pixels but no intended size. Each pixel then counts as 15 units, that is 1440
    // units an inch at 96 pixels an inch, so 2 by 1 pixels become 30 by 15.
    const Document oldPicture = rtf("{\\pict\\dibitmap0\\picw2\\pich1 28000000020000000100000001001800}");
    EXPECT_EQ(readDocument(fromUtf8(writeRtf(oldPicture))), oldPicture);
    EXPECT_EQ(oldPicture.paragraph(0).runs[0].picture->size, (Size{30, 15}));
}

// Word processors would end the paragraph at superscript characters that are not in a group of their own.
TEST(Rtf, superscriptHasItsOwnGroup) {
    // The end of the paragraph is superscript too, so \par itself has to stand inside a group.
    const Document text = rtf("\\fs20 120 m{\\super 2} of land{\\super\\par}");
    const std::string written = writeRtf(text);
    // \plain resets the format at the start of the group, which is why font and size are repeated
    // before \super. After the closing brace the former format holds again without being written.
    EXPECT_NE(written.find("120 m{\\plain\\f0\\fs20\\super 2} of land{\\plain\\f0\\fs20\\super \\par}"), written.npos)
        << written;
    EXPECT_EQ(readDocument(fromUtf8(written)), text);
}

TEST(Rtf, isReadEvenIfCutOffOrNestedDeeply) {
    const std::string whole = writeRtf(fullDocument());
    // The cuts fall inside control words, escapes, picture data and even the first few letters,
    // where the text is not yet recognisable as RTF. A document has at least one paragraph in all
    // these cases.
    for (std::size_t length = 0; length < whole.size(); ++length) {
        const Document cut = readDocument(fromUtf8(whole.substr(0, length)));
        EXPECT_GE(cut.paragraphs().size(), 1u);
    }
    std::string deep = "{\\rtf1 ";
    // A reader that called itself for every group would run out of stack here. The groups stay
    // open in the first check; in the second they are all closed, and the text after them still
    // belongs to the document.
    for (int i = 0; i < 1'000'000; ++i) deep += "{\\i";
    EXPECT_EQ(plain(readDocument(fromUtf8(deep + " in"))), "in");
    EXPECT_EQ(plain(readDocument(fromUtf8(deep + std::string(1'000'000, '}') + "out}"))), "out");
}

TEST(Rtf, filesAreReadInTheirEncoding) {
    const std::string path = testing::TempDir() + "letter.rtf";
    // The temporary stream is closed at the end of the statement, so the file is complete before
    // it is loaded. The literal is split because "a" is a hexadecimal digit and would become part
    // of the escape \xE8, which is "č" in code page 1250.
    std::ofstream(path) << "{\\rtf1\\ansi\\ansicpg1250 \xE8"
                           "aj}";  // old programs write a character as a single byte
    EXPECT_EQ(plain(loadDocument(path)->body), "čaj");
    // \_ is a hyphen and \~ a space at which lines do not break.
    std::ofstream(path) << "{\\rtf1 555\\_1234\\~a}";
    EXPECT_EQ(plain(loadDocument(path)->body), "555\u20111234\u00A0a");
    // The byte order mark must not become part of the text. The line feed at the end leaves an
    // empty last paragraph.
    std::ofstream(path) << "\xEF\xBB\xBF"
                           "čaj\n";
    EXPECT_EQ(plain(loadDocument(path)->body), "čaj\r\n");
    std::ofstream(path) << "PK\x03\x04 word processors save by themselves";
    EXPECT_FALSE(loadDocument(path));
    EXPECT_FALSE(loadDocument(path + ".none"));
}

}  // namespace
