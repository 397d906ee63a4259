/*
 * Checks text from measuring to layout: font choice and metrics, widths, line breaks, alignment,
 * mnemonics and carets. To check a layout, text is drawn on a Recording, which keeps the words and
 * the box of each piece, so no pixels have to be compared. The same sample texts show that widths
 * and line breaks do not depend on the resolution, and that a stored layout gives the same lines
 * as a fresh one. Some expected numbers depend on the installed fonts, and one test names the
 * files it needs.
 */
#include "platform/draw/paragraph.h"
#include "platform/draw/shaper.h"
#include "platform/draw/surface.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

namespace {

const char16_t* const faces[] = {u"Arial", u"Times New Roman", u"Courier New", u"Tahoma", u"Unknown"};

// Returns a hundred texts that are typical of reports.
std::vector<std::u16string> sampleTexts() {
    // The words bring kerning pairs, digits, ligatures, an accent, Greek, Cyrillic, quotation
    // marks and a currency sign. Each is combined with each, itself included, which gives 10 * 10
    // texts.
    const std::u16string words[] = {u"AVATAR",
                                    u"Total",
                                    u"1,234.56",
                                    u"Z\u00FCrich",
                                    u"Wave To",
                                    u"\u0416\u0443\u043A",
                                    u"\u0391\u03C5\u03C4\u03CC",
                                    u"fi fl office",
                                    u"\u201CYes\u201D",
                                    u"10 \u20AC"};
    std::vector<std::u16string> texts;
    for (const std::u16string& first : words)
        for (const std::u16string& second : words) texts.push_back(first + u' ' + second);
    return texts;
}

bool mixesScripts(std::u16string_view text) {
    // Characters below A, such as digits and spaces, and those from 0x500 on, such as the euro
    // sign, belong to no script here. So "Total 1,234.56" is not mixed, but "Total" with a
    // Cyrillic word is, because two flags add up to 2.
    bool latin = false, greek = false, cyrillic = false;
    for (const char16_t character : text)
        if (character >= u'A' && character < 0x500)
            (character < 0x370 ? latin : character < 0x400 ? greek : cyrillic) = true;
    return latin + greek + cyrillic > 1;
}

// Keeps only the low byte of each character. That is exact for ASCII, which the compared texts
// consist of. Elsewhere the result only goes into messages.
std::string narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

// Returns the lines into which a text is broken in a rectangle of this width.
std::vector<Text> linesOf(std::u16string_view text, const char16_t* face, int dotsPerInch, double inches) {
    // Both the width and the font follow the resolution, so the layout has the same size in
    // inches: 2 inches are 192 pixels at 96 dots per inch and 600 at 300.
    const int width = static_cast<int>(std::lround(inches * dotsPerInch));
    Recording recording({.size = {10000, 10000}});
    DeviceContext device(recording);
    device.setOpaque(false);
    device.setFont(prepareFont({.face = face, .height = heightOfPoints(10, dotsPerInch)}, dotsPerInch));
    drawText(device, text, Rect{0, 0, width, 10000}, textWordBreak);
    std::vector<Text> lines;
    for (const Recording::DrawnText& line : recording.texts()) lines.push_back(line.text);
    return lines;
}

}  // namespace

TEST(TextWidths, areEqualOnScreenInPreviewAndOnPaper) {
    constexpr int screen = 96, preview = 72, paper = 300;  // `preview` is the resolution at a zoom of 75 %
    for (const char16_t* face : faces)
        for (const std::u16string& text : sampleTexts()) {
            double inches[3];
            int i = 0;
            for (const int dotsPerInch : {screen, preview, paper}) {
                PixelSurface surface({1, 1});
                DeviceContext device(surface);
                device.setFont(prepareFont({.face = face, .height = heightOfPoints(10, dotsPerInch)}, dotsPerInch));
                const double width = device.state().font->widthOf(text);
                // Dividing by the resolution makes the three widths comparable. The tolerance is
                // so small that widths rounded to whole pixels would fail.
                inches[i++] = width / dotsPerInch;
            }
            EXPECT_NEAR(inches[0], inches[1], 1e-9) << narrow(face) << ": " << narrow(text);
            EXPECT_NEAR(inches[0], inches[2], 1e-9) << narrow(face) << ": " << narrow(text);
        }
}

TEST(TextWidths, equalThoseOfTheTextShaper) {
    for (const char16_t* face : faces)
        for (const int weight : {400, 700}) {
            const FontHandle font = prepareFont({.face = face, .height = -40, .weight = weight});
            const auto& faceFont = static_cast<const FaceFont&>(*font);
            for (const std::u16string& text : sampleTexts()) {
                if (mixesScripts(text)) continue;  // the shaper applies no kerning between different scripts
                ASSERT_TRUE(faceFont.plainWidth(text)) << narrow(face) << ": " << narrow(text);
                const auto shaped = shapeText(faceFont.face, text, {});
                // The advances are in the unit of the shaper until ShapedScale turns them into
                // pixels. Over the whole text, both ways of measuring may differ by a tenth of a
                // pixel.
                const double width = std::accumulate(shaped->advances().begin(), shaped->advances().end(), 0.0);
                EXPECT_NEAR(font->widthOf(text), width * ShapedScale(faceFont).across, 0.1)
                    << narrow(face) << narrow(text);
            }
        }
}

// Another font is only used if the requested one is not installed.
TEST(Fonts, areTheRequestedOnesIfInstalled) {
    // Case does not matter in names. Arial gets a substitute of its own, while unknown and empty
    // names share a general one.
    const struct {
        const char16_t* name;
        const char* file;
    } cases[] = {
        {u"DejaVu Serif", "DejaVuSerif.ttf"},     {u"dejavu sans mono", "DejaVuSansMono.ttf"},
        {u"Arial", "LiberationSans-Regular.ttf"}, {u"nobody's", "DejaVuSansCondensed.ttf"},
        {u"", "DejaVuSansCondensed.ttf"},
    };
    for (const auto& [name, file] : cases) {
        const std::string path = findFace(name, false, false).origin().path;
        // Without a slash, rfind returns npos, and npos + 1 is 0, so the whole path is compared.
        EXPECT_EQ(path.substr(path.rfind('/') + 1), file) << narrow(name);
    }
}

TEST(Fonts, haveTheExpectedMetrics) {
    // Ten points at 96 dots per inch are 13.3 pixels. The line is 15 high, and without the
    // internal leading of 2 the characters are 13 high.
    const FontMetrics metrics = prepareFont({.face = u"arial", .height = heightOfPoints(10, 96)})->metrics();
    EXPECT_EQ(metrics.height, 15);
    EXPECT_EQ(metrics.ascent + metrics.descent, metrics.height);
    EXPECT_EQ(metrics.height - metrics.internalLeading, 13);
    EXPECT_EQ(metrics.averageWidth, 6);
    // A positive height is the height of the whole line, and not only of the characters.
    EXPECT_EQ(prepareFont({.face = u"Arial", .height = 15})->metrics().height, 15);
    EXPECT_EQ(prepareFont({.face = u"Arial", .height = -13, .width = 12})->metrics().averageWidth, 12);
    EXPECT_EQ(prepareFont({.face = u"nobody's", .height = -13})->widthOf(u"Text"),
              prepareFont({.face = u"TAHOMA", .height = -13})->widthOf(u"Text"));
    EXPECT_EQ(prepareFont({})->metrics().height - prepareFont({})->metrics().internalLeading, 12);  // nine points
    // Heights that fit in no integer, and one that is not a number, must still give a line height
    // above zero.
    for (const double height : {1e300, -1e300, std::nan("")})
        EXPECT_GT(prepareFont({.height = height})->metrics().height, 0);
}

TEST(TextInRectangle, isPositionedByItsFormat) {
    // The characters are slightly less than 6 pixels wide, and lines are 12 pixels high.
    const FontHandle font = prepareFont({.face = u"Courier New", .height = -9.998});
    // The rectangle is 60 pixels wide and high. Twelve pixels of text start at 70 - 12 = 58 on the
    // right and at 10 + 48 / 2 = 34 in the center. Ten characters need just under 60 pixels and
    // fit; with exactly 6 pixels each, a rounding error could break the line. Tab stops are 8
    // characters apart, or 2 with textShortTabs, so b starts at 10 + 48 = 58 or at 10 + 12 = 22.
    const struct {
        unsigned format;
        const char16_t* text;
        const char* boxes;  // left,top,right,bottom of each line
    } cases[] = {
        {textLeft, u"ab", "10,20,22,32"},
        {textRight, u"ab", "58,20,70,32"},
        {textCenter, u"ab", "34,20,46,32"},
        {textSingleLine | textMiddle, u"ab", "10,44,22,56"},
        {textSingleLine | textBottom | textRight, u"ab", "58,68,70,80"},
        {textMiddle, u"ab", "10,20,22,32"},  // only single lines can be in the middle
        {textLeft, u"ab\r\nc\rd\n", "10,20,22,32 10,32,16,44 10,44,16,56"},
        {textLeft, u"a\n\nb", "10,20,16,32 10,44,16,56"},
        {textSingleLine, u"a\nb", "10,20,28,32"},  // line breaks become spaces
        {textSingleLine, u"a\r\n&b\r", "10,20,34,32"},
        {textWordBreak, u"abcde fghij", "10,20,40,32 10,32,40,44"},
        {textWordBreak, u"abcd fghij", "10,20,70,32"},                               // fits exactly
        {textWordBreak, u"abcd fghij  ", "10,20,70,32"},                             // spaces at the end need no width
        {textWordBreak | textNoClip, u"abcdefghijkl m", "10,20,82,32 10,32,16,44"},  // a single word is never broken
        {textWordBreak | textJustified, u"ab cd efgh", "10,20,70,32"},
        {textWordBreak | textJustified, u"ab cd efghi", "10,20,70,32 10,32,40,44"},
        {textLeft, u"&ab&&c", "10,20,34,32"},
        {textNoMnemonics, u"&ab&&c", "10,20,46,32"},
        {textExpandTabs, u"a\tb", "10,20,16,32 58,20,64,32"},
        {textExpandTabs | textShortTabs, u"a\tb", "10,20,16,32 22,20,28,32"},
        {textLeft, u"abcdefghijklmnop", "10,20,70,32"},  // the text is cut off
        {textLeft, u"", ""},
    };
    for (const auto& [format, text, boxes] : cases) {
        Recording recording({.size = {200, 200}});
        DeviceContext device(recording);
        device.setFont(font);
        device.setOpaque(false);
        const int height = drawText(device, text, Rect{10, 20, 70, 80}, format);
        std::string drawn;
        // Empty lines are not recorded. They show only as a gap between the boxes of the others.
        for (const auto& [box, words] : recording.texts())
            drawn += (drawn.empty() ? "" : " ") + std::to_string(box.left) + ',' + std::to_string(box.top) + ',' +
                     std::to_string(box.right) + ',' + std::to_string(box.bottom);
        EXPECT_EQ(drawn, boxes) << narrow(text) << " with " << format;

        // Measuring writes the height into the rectangle, so it needs a variable. The returned
        // height must be the same as for drawing.
        Rect measured = {10, 20, 70, 80};
        EXPECT_EQ(drawText(device, text, measured, format | textMeasureOnly), height);
        EXPECT_EQ(measured.height(), height);
    }
}

TEST(Mnemonics, lastMarkedCharacterIsTheKey) {
    // A doubled & stands for the character itself and marks nothing, so "&a && b" still has the
    // key a. A single & at the end disappears and gives no key.
    const struct {
        const char16_t* marked;
        const char* text;
        char16_t key;
    } cases[] = {
        {u"&File", "File", u'F'},    {u"A&&B", "A&B", 0}, {u"A&b &c", "Ab c", u'c'},
        {u"&a && b", "a & b", u'a'}, {u"ab&", "ab", 0},   {u"", "", 0},
    };
    for (const auto& [marked, text, key] : cases) {
        const MnemonicText read = readMnemonics(marked);
        EXPECT_EQ(narrow(read.text), text);
        EXPECT_EQ(read.key(), key) << text;
    }
}

TEST(TextInRectangle, breaksAtTheSameWordsOnScreenAndPaper) {
    // The samples have spaces to break at. Chinese has none, and Arabic runs from right to left,
    // so both are added.
    std::u16string text;
    for (const std::u16string& sample : sampleTexts()) text += sample + u' ';
    text +=
        u"\u4E2D\u6587\u6CA1\u6709\u7A7A\u683C \u0645\u0631\u062D\u0628\u0627 "
        u"\u0628\u0627\u0644\u0639\u0627\u0644\u0645";
    for (const char16_t* face : faces) {
        const std::vector<Text> onScreen = linesOf(text, face, 96, 2);
        // With few lines, equal breaks would prove little. Only the words of the lines are
        // compared, since their boxes differ between the resolutions.
        EXPECT_GT(onScreen.size(), 20u);
        EXPECT_EQ(onScreen, linesOf(text, face, 72, 2));
        EXPECT_EQ(onScreen, linesOf(text, face, 300, 2));
    }
}

// The layout of a long text is stored, and used when the text is drawn again. Here, the long text consists of three
// equal parts. Each part alone is too short for a stored layout. If the parts are drawn one below the other, they must
// look the same as the whole text.
TEST(TextInRectangle, looksTheSameWithAStoredLayout) {
    std::u16string half;
    // Where the length so far is a multiple of 7, a tab and an & take the place of the space. The
    // formats below treat these characters in different ways.
    for (const std::u16string& sample : sampleTexts()) half += sample + (half.size() % 7 ? u" " : u"\t&");
    half = half.substr(0, half.find_last_of(u' ')) + u" & " + half;
    const std::u16string whole = half + u'\n' + half + u'\n' + half;
    // If one of these fails, the test no longer compares a stored layout with fresh ones, because
    // both texts lie on the same side of the limit.
    ASSERT_GT(whole.size(), 4000u);
    ASSERT_LT(half.size(), 4000u);
    const auto drawn = [](std::u16string_view text, const FontDescription& font, int width, unsigned format, int top) {
        Recording recording({.size = {10000, 100'000}});
        DeviceContext device(recording);
        device.setOpaque(false);
        device.setFont(prepareFont(font));
        Rect area = {5, top, 5 + width, 100'000};
        // Drawing gets a copy of the rectangle, and measuring then gets the original, which it may
        // change.
        const int height = drawText(device, text, Rect(area), format);
        EXPECT_EQ(height, drawText(device, text, area, format | textMeasureOnly));
        std::vector<std::pair<Text, Rect>> lines;
        for (const Recording::DrawnText& line : recording.texts()) lines.emplace_back(line.text, line.box);
        return std::pair(lines, height);
    };
    // The second round repeats all combinations, so layouts from the first one can be found again.
    // The second and third font differ from the first only in height or weight, so a layout that
    // was stored for another font would be noticed.
    for (int round = 0; round < 2; ++round)
        for (const FontDescription& font :
             {FontDescription{.face = u"Arial", .height = -13}, FontDescription{.face = u"Arial", .height = -14},
              FontDescription{.face = u"Arial", .height = -13, .weight = 700}})
            for (const int width : {200, 300})
                for (const unsigned format : {textWordBreak | textNoMnemonics, textWordBreak | textRight,
                                              textWordBreak | textJustified | textExpandTabs, textCenter | textLeft}) {
                    auto [expected, height] = drawn(half, font, width, format, 0);
                    // Parts 1 and 2 are drawn at `height` and 2 * `height`, where the whole text
                    // has its second and third part.
                    for (int part = 1; part < 3; ++part)
                        for (const auto& line : drawn(half, font, width, format, part * height).first)
                            expected.push_back(line);
                    const auto found = drawn(whole, font, width, format, 0);
                    EXPECT_EQ(found.second, 3 * height);
                    EXPECT_TRUE(found.first == expected) << font.height << ' ' << width << ' ' << format;
                }
}

// "|" marks the end of a line.
TEST(TextInRectangle, breaksLinesByTheRulesOfItsWritingSystem) {
    // A Chinese comma may not begin a line. The second line has room for four characters, but the
    // fourth goes to the last line together with the comma after it. A zero-width space allows a
    // break and stays at the end of its line. Each emoji consists of two char16_t, which must stay
    // together.
    const struct {
        std::u16string_view text;
        const char* lines;
        // If the width of the characters depends on the installed fonts, lines are as wide as this text. Otherwise,
        // they are 0.58 inches wide.
        std::u16string_view room = {};
    } cases[] = {
        {u"สวัสดีชาวโลก", "สวัสดี|ชาวโลก"},
        {u"Donau\u00ADdampf\u00ADschiff", "Donau\u00AD|-|dampf\u00AD|-|schiff"},
        {u"Soft\u00ADer", "Soft\u00ADer"},
        {u"http://a\u200Bb.org/cd", "http://a\u200B|b.org/cd"},
        {u"E-Mail/Web-Seite", "E-Mail/Web-Seite"},
        {u"中文字中文字中文，中文", "中文字中|文字中|文，中文", u"中文字中"},
        {u"👍👍👍👍👍👍", "👍👍👍👍|👍👍"},
    };
    const FontHandle font = prepareFont({.face = u"Arial", .height = heightOfPoints(10, 96)}, 96);
    for (const auto& [text, lines, room] : cases) {
        // The two extra pixels keep rounding from pushing the last character out. `font` has the
        // size that linesOf uses at 96 dots per inch, so its widths apply there. There, 0.58
        // inches are 56 pixels.
        const double inches = room.empty() ? 0.58 : (font->widthOf(room) + 2) / 96;
        std::string found;
        // A break at a soft hyphen draws the visible hyphen as a text of its own, so it stands
        // between two bars here although it belongs to the line before it. A soft hyphen without a
        // break adds nothing.
        for (const Text& line : linesOf(text, u"Arial", 96, inches)) found += (found.empty() ? "" : "|") + toUtf8(line);
        EXPECT_EQ(found, lines);
    }
}

// `carets` has the position of the caret before each character and at the end, in pixels from the left.
TEST(Paragraphs, placeTheCaretInTextOfBothDirections) {
    // Hebrew and Latin characters are 6 pixels wide.
    const FontHandle font = prepareFont({.face = u"Courier New", .height = -10});
    // A caret stands where the character before it ends, and the first one where the first
    // character begins. In the sixth case, the Hebrew part fills 18 to 30 and runs to the left.
    // The caret before its first letter is at 18, where the space ends, the next one at 24, and
    // the last one at 18 again.
    const struct {
        const char16_t* text;
        bool rightToLeft;
        const char* carets;
    } cases[] = {
        {u"abc", false, "0 6 12 18"},
        {u"שלום", false, "24 18 12 6 0"},
        {u"שלום", true, "24 18 12 6 0"},
        {u"-12", true, "0 6 12 18"},
        {u"+97 3", true, "0 6 12 18 24 30"},
        {u"ab של", false, "0 6 12 18 24 18"},
        {u"של ab", true, "30 24 18 12 6 12"},
        {u"של -12", true, "36 30 24 18 6 12 18"},  // the minus sign is to the left of the number
    };
    for (const auto& [text, rightToLeft, carets] : cases) {
        const TextParagraph paragraph(*font, text, rightToLeft);
        const PlacesOnLine places = paragraph.placesOn(0, paragraph.text().size());
        std::string found;
        // A text of n characters has n + 1 carets, so the loop includes the end.
        for (std::size_t i = 0; i <= paragraph.text().size(); ++i)
            found += (i ? " " : "") + std::to_string(std::lround(places.caretAt(i)));
        EXPECT_EQ(found, carets) << toUtf8(text);
    }
}

TEST(TextInRectangle, acceptsInvalidAndHugeTexts) {
    PixelSurface surface({100, 100});
    DeviceContext device(surface);
    // These are surrogates without a partner, a zero, a control character and a noncharacter. The
    // list keeps the zero, at which a plain literal would end.
    const std::u16string lone = {0xD800, u'a', 0xDC00, 0, 1, 0xFFFF};
    drawText(device, lone, Rect{0, 0, 100, 100}, textWordBreak);

    const std::u16string word(1 << 20, u'x');
    EXPECT_GT(device.state().font->widthOf(word), 1 << 20);
    drawText(device, word, Rect{0, 0, 100, 100}, textWordBreak);
    std::u16string text;
    while (text.size() < 1 << 20) text += u"a megabyte of words ";
    // The result is the height of the whole text and not of the 100 visible pixels, so a large
    // number shows that the layout did not stop at the edge of the rectangle.
    EXPECT_GT(drawText(device, text, Rect{0, 0, 100, 100}, textWordBreak), 1 << 16);
    std::u16string arabic;
    while (arabic.size() < 1 << 18) arabic += u"\u0645\u0631\u062D\u0628\u0627 ";
    EXPECT_GT(drawText(device, arabic, Rect{0, 0, 100, 100}, textWordBreak), 1 << 10);
}
