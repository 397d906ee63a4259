/*
 * Feeds a stream to libxml2 and returns a tree only if no mistake was noted. An XmlSource travels
 * to the callbacks as a context pointer: read() pulls bytes from it and counts them, and
 * noteMistake() adds errors to its text. parseXml() creates the parser, sets its own handlers and
 * then starts the reading.
 */
#include "platform/xml/parser.h"

#include "platform/text/unicode.h"

#include <libxml/SAX2.h>
#include <libxml/encoding.h>
#include <libxml/parser.h>

#include <algorithm>
#include <fstream>
#include <sstream>

namespace {

// Documents in "SHIFT_JIS" are in fact in code page 932. If they were read by the standard, "~" and "\" would become
// other characters.
[[maybe_unused]] const int japanese = xmlAddEncodingAlias("CP932", "SHIFT_JIS");

}  // namespace

XmlSource XmlSource::ofText(std::u16string_view text) {
    return {std::make_unique<std::istringstream>(toUtf8(text)), "UTF-8"};
}
XmlSource XmlSource::ofFile(const std::string& path) {
    return {std::make_unique<std::ifstream>(path, std::ios::binary)};
}

// toUtf8() has already converted a text, so its declaration may name an encoding that no longer
// fits. XML_PARSE_IGNORE_ENC makes libxml2 skip that name.
int XmlSource::options() const { return XML_PARSE_NONET | (encoding ? XML_PARSE_IGNORE_ENC : 0); }

int XmlSource::read(void* source, char* to, int size) {
    auto& from = *static_cast<XmlSource*>(source);
    // A short read at the end sets the stream's fail flag, but gcount() still tells how many bytes
    // came. For libxml2, 0 means the end.
    from.bytes->read(to, size);
    from.length += static_cast<std::size_t>(from.bytes->gcount());
    return static_cast<int>(from.bytes->gcount());
}

void XmlSource::noteMistake(void* source, xmlError* mistake) {
    // Ignore unknown prefixes. A template can have prefixes that are declared in the document into which it will be
    // inserted.
    if (mistake->level == XML_ERR_WARNING || mistake->domain == XML_FROM_NAMESPACE) return;
    std::string_view message = mistake->message ? mistake->message : "";
    while (message.ends_with('\n')) message.remove_suffix(1);
    // libxml2 puts the column of a parser error into int2.
    static_cast<XmlSource*>(source)->addMistake(mistake->line, mistake->int2, message);
}

void XmlSource::addMistake(int line, int column, std::string_view message) {
    if (!mistakes.empty()) mistakes += "\r\n";
    mistakes += "Line " + std::to_string(line) + ", column " + std::to_string(column) + ": ";
    mistakes += message;
}

namespace {

// Whether an entity may be inserted. If a small file uses entities again and again, its text could become endlessly
// long.
bool mayStandHere(xmlParserCtxt& parser, const xmlChar* name) {
    // The limit grows with the bytes read so far: after 500 bytes it is 10,000,000, after
    // 3,000,000 bytes it is 30,000,000.
    constexpr std::size_t usual = 10'000'000, timesAsLong = 10;
    auto& source = *static_cast<XmlSource*>(parser._private);
    const xmlEntity* const entity = xmlGetDocEntity(parser.myDoc, name);
    source.lengthOfEntities += entity ? static_cast<std::size_t>(entity->length) : 0;
    if (source.lengthOfEntities <= std::max(usual, timesAsLong * source.length)) return true;
    source.addMistake(xmlSAX2GetLineNumber(&parser), xmlSAX2GetColumnNumber(&parser),
                      "Entities make the document too long");
    // The noted mistake makes parseXml() drop the tree, so there is no point in reading on.
    xmlStopParser(&parser);
    return false;
}

void makeNoNodes(xmlSAXHandler& calls) {
    calls.startElementNs = nullptr;
    calls.endElementNs = nullptr;
    calls.characters = calls.ignorableWhitespace = calls.cdataBlock = nullptr;
    calls.comment = nullptr;
    calls.processingInstruction = nullptr;
    // References still count, so that a check without nodes applies the same limit as a full
    // parse.
    calls.reference = [](void* parser, const xmlChar* name) {
        mayStandHere(*static_cast<xmlParserCtxt*>(parser), name);
    };
}

}  // namespace

XmlTree parseXml(XmlSource& source, XmlNodes nodes) {
    XmlTree tree(nullptr, xmlFreeDoc);
    if (!*source.bytes) return tree;
    const std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
    parser->_private = &source;
    parser->sax->serror = [](void* context, xmlError* mistake) {
        XmlSource::noteMistake(static_cast<xmlParserCtxt*>(context)->_private, mistake);
    };
    source.length = source.lengthOfEntities = 0;
    parser->sax->reference = [](void* context, const xmlChar* name) {
        if (mayStandHere(*static_cast<xmlParserCtxt*>(context), name)) xmlSAX2Reference(context, name);
    };
    // This must follow the assignment above, because it replaces that handler with one that only
    // counts.
    if (nodes == XmlNodes::none) makeNoNodes(*parser->sax);
    tree.reset(
        xmlCtxtReadIO(parser.get(), XmlSource::read, nullptr, &source, nullptr, source.encoding, source.options()));
    // A noted mistake discards even a tree that libxml2 was able to build.
    if (!source.mistakes.empty()) tree.reset();
    return tree;
}
