#include "engine/documents/text_document.h"

#include "platform/files/document_type.h"
#include "platform/richtext/rtf.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <span>

namespace {

constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";

bool isNamedRich(std::u16string_view type) { return type == u"text/rtf" || type == u"application/rtf"; }

// Words in Rich Text Format for things that could be lost, because they are not always written as they were read. A
// style sheet usually means that the text comes from a word processor. Then its page settings and more would be lost,
// too.
constexpr std::string_view lostWords[] = {"\\stylesheet", "\\trowd", "\\footnote", "HYPERLINK"};

TextDocument richText(std::string_view bytes) {
    ReadTexts read = readRtf(bytes);
    const bool isWhole = read.leftOut.empty() && read.header.empty() && read.footer.empty() &&
                         std::ranges::none_of(lostWords, [&](auto word) { return bytes.find(word) != bytes.npos; });
    return {.text = std::move(read.body), .isWhole = isWhole};
}

TextDocument plainText(std::string_view bytes) {
    TextDocument document{.isRich = false, .hasMark = bytes.starts_with(byteOrderMark)};
    if (document.hasMark) bytes.remove_prefix(byteOrderMark.size());
    DecodedText decoded = decodeText(bytes, Encoding::utf8);
    document.isWhole = decoded.complete && decoded.text.find(u'\0') == decoded.text.npos;
    if (!decoded.complete) decoded = decodeText(bytes);
    document.endsLinesWithReturn = decoded.text.find(u"\r\n") != decoded.text.npos;
    document.text = Document(decoded.text);
    return document;
}

// Whether this text can be edited as a note. The first words of a note can look like those of an e-mail, a patch or a
// picture, so its type does not matter. But web pages and similar documents are not notes, although they consist of
// text: nobody wants to edit their source here.
bool readsAsNote(std::u16string_view type, std::string_view bytes) {
    const bool isOther = type.ends_with(u"xml") || type == u"text/html" || type == u"application/pdf";
    constexpr std::string_view inTexts = "\t\n\v\f\r";
    return !isOther && std::ranges::all_of(bytes, [&](unsigned char byte) {
        return byte >= ' ' || inTexts.find(static_cast<char>(byte)) != inTexts.npos;
    });
}

}  // namespace

bool isRichText(const LargeBytes& content) {
    constexpr std::size_t beginning = 64;
    const std::vector<std::byte> bytes = content.read(beginning);
    return isRtf(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

std::optional<TextDocument> textDocumentIn(const LargeBytes& content, bool isNote) {
    constexpr std::size_t longest = 4 << 20;  // longer texts are opened in other applications
    constexpr std::size_t telling = 65536;    // this is enough to recognize the type
    if (content.size() == 0 || content.size() > longest) return {};
    const bool isRich = isRichText(content);
    const Text type = isRich ? Text() : documentTypeOf(content.read(telling)).name;
    if (!isRich && !isNote && type != u"text/plain") return {};
    const std::vector<std::byte> bytes = content.read();
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (!isRich && type != u"text/plain" && !readsAsNote(type, text)) return {};
    return isRich ? richText(text) : plainText(text);
}

std::optional<TextDocument> emptyTextDocument(std::u16string_view type) {
    const bool isRich = isNamedRich(type);
    if (!isRich && type != u"text/plain") return {};
    return TextDocument{.isRich = isRich};
}

std::vector<std::byte> bytesOf(const TextDocument& document) {
    std::string bytes;
    if (document.isRich) {
        bytes = writeRtf(document.text);
    } else {
        std::u16string text = document.text.plainText(document.text.all());
        if (!document.endsLinesWithReturn) std::erase(text, u'\r');
        bytes = (document.hasMark ? std::string(byteOrderMark) : std::string()) + toUtf8(text);
    }
    const auto written = std::as_bytes(std::span(bytes));
    return {written.begin(), written.end()};
}

DocumentPaper paperFor(Size twips) {
    constexpr int endless = 20 * 31680;  // long enough for usual texts, which are shown on one page
    return {.size = {std::max(1, twips.width - 2 * textMargin), endless}, .margins = {}};
}
