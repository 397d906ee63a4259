// Fuzz test: any RTF text gives a document that can be shown. The document stays the same when it is written and read
// again.
#include "known_texts.h"
#include "platform/richtext/pages.h"
#include "platform/richtext/rtf.h"

#include <algorithm>
#include <numeric>

namespace {

// Reads the input as RTF, checks the document that results, and shows it if its characters are
// common ones. The checks build on each other: first the runs must fit their paragraphs, then
// writing and reading must give an equal document, and finally the pages are laid out, drawn and
// searched for places. The mutator inserts the texts below, several of which leave groups open, so
// that groups can be nested or cut off in many ways.
constexpr const char* parts[] = {
    "{\\rtf1\\ansi\\ansicpg1252\\uc1\\deff0",
    "{\\fonttbl{\\f0\\fcharset0 Arial;}{\\f1\\fcharset128 Gothic;}}",
    "{\\colortbl;\\red1\\green2\\blue3;}",
    "{\\field{\\*\\fldinst MERGEFIELD \"a b\" \\\\* MERGEFORMAT}{\\fldrslt {\\b x}}}",
    "{\\field{\\*\\fldinst PAGE}{\\fldrslt 1}}",
    "{\\pict\\dibitmap0\\picw2\\pich1 28000000020000000100000001001800}",
    "{\\*\\shppict{\\pict\\pngblip\\picwgoal99\\pichgoal9\\picscalex50\\bin3 abc}}",
    "\\trowd\\cellx1000\\cellx2000 a\\cell b\\cell\\row ",
    "\\pard\\qj\\li99\\fi-99\\ri9\\sb9\\sa9\\sl-240\\slmult1\\tqr\\tx900\\tqdec\\tx1900 ",
    "\\plain\\f1\\fs20\\cf1\\b\\i\\ul\\strike ",
    "\\u-3913?\\'93\\'fa",
    "{\\header{\\*\\footnote\\chftn a}",
    "{\\shp{\\*\\shpinst\\shptop9\\shpright99{\\sp{\\sn pib}{\\sv ",
    "{\\shptxt b\\par}",
    "\\sect\\sbknone\\super ",
    "\\par ",
    "\\page ",
    "\\line ",
    "\\tab ",
    "\\v0 ",
    "{",
    "}",
};

// Derives the look of a field from the length of its name, so that a run can be repeated. A name
// of 10 characters has no text, has lines and keeps its line; it is 1000 wide on even pages and
// has the width 0 on odd ones.
struct Fields : DocumentFields {
    FieldLook lookOf(std::u16string_view name, PageNumber page) override {
        return {.text = name.size() % 5 ? u"one or\ntwo words" : u"",
                .width = page.page % 2 ? 0 : static_cast<int>(name.size()) * 100,
                .hasLines = name.size() % 2 == 0,
                .removesLine = name.size() % 3 == 0};
    }
};

// Returns whether all characters are common ones. For others, all fonts of the system would be searched, which takes
// too long here.
bool isQuicklyShown(const Document& document) {
    // Control characters below 0x20 pass too, but 0x7F to 0x9F do not. A document without
    // paragraphs also counts as quickly shown.
    const auto isUsual = [](char16_t unit) {
        return unit < 0x7F || (unit >= 0xA0 && unit <= 0xFF) || unit == objectCharacter;
    };
    return std::ranges::all_of(document.paragraphs(), [&](const ParagraphRef& paragraph) {
        return std::ranges::all_of(paragraph->text, isUsual);
    });
}

// Uses the document as body and as footer at once. Apart from the number of pages, no result is
// compared: layout, drawing and the search for places just have to come to an end.
void show(const Document& document) {
    Fields fields;
    DocumentPages pages(fields);
    pages.layOut({.body = document, .footer = document}, {.paper = {.size = {5000, 4000}}});
    require(pages.count() >= 1);
    PixelSurface surface({100, 100}, 30);
    DeviceContext device(surface);
    for (int page = 0; page < std::min(pages.count(), 3); ++page) pages.draw(device, page, {}, 30);
    for (const Point point : {Point{0, 0}, Point{2000, 2000}, Point{4000, 3500}}) {
        // The middle page exists for any count from 1 on: one page gives index 0, five pages give
        // index 2.
        const PointedPlace pointed = pages.placeAt(pages.count() / 2, point);
        pages.caretAt(pointed.part, pointed.place);
        pages.areasOf(pointed.part, {}, pointed.place, 0);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::u16string source = u"{\\rtf1 ";
    // Each byte becomes one character from 0 to 255, without any decoding. So no input is lost
    // because it is not valid UTF-8.
    for (std::size_t i = 0; i < size; ++i) source += data[i];
    const Document document = readDocument(source);
    for (const ParagraphRef& paragraph : document.paragraphs()) {
        const auto length = [](int sum, const Run& run) { return sum + run.length; };
        // Runs divide the text of a paragraph without a gap or a surplus. Code that walks along
        // the runs to find a position relies on this sum.
        require(std::accumulate(paragraph->runs.begin(), paragraph->runs.end(), 0, length) == paragraph->length());
    }
    // Compares the documents and not the RTF texts, since the writer may express the same content
    // in other words than the input.
    require(readDocument(fromUtf8(writeRtf(document))) == document);
    if (isQuicklyShown(document)) show(document);
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned int seed) {
    return mutateWithKnownTexts(data, size, maxSize, seed,
                                [](std::size_t number) { return fromUtf8(parts[number % std::size(parts)]); });
}
