#include "platform/xml/parser.h"

#include "platform/text/unicode.h"

#include <libxml/encoding.h>
#include <libxml/parser.h>

#include <fstream>
#include <sstream>

namespace {

// Converters read "~" and "\" of the Japanese standard as other characters. Everybody means the code page by its name.
[[maybe_unused]] const int japanese = xmlAddEncodingAlias("CP932", "SHIFT_JIS");

}  // namespace

XmlSource XmlSource::ofText(std::u16string_view text) {
    return {std::make_unique<std::istringstream>(toUtf8(text)), "UTF-8"};
}
XmlSource XmlSource::ofFile(const std::string& path) {
    return {std::make_unique<std::ifstream>(path, std::ios::binary)};
}

int XmlSource::options() const { return XML_PARSE_NONET | (encoding ? XML_PARSE_IGNORE_ENC : 0); }

int XmlSource::read(void* source, char* to, int size) {
    std::istream& bytes = *static_cast<XmlSource*>(source)->bytes;
    bytes.read(to, size);
    return static_cast<int>(bytes.gcount());
}

void XmlSource::noteMistake(void* source, xmlError* mistake) {
    // A template may use the prefix of a document that it becomes a part of.
    if (mistake->level == XML_ERR_WARNING || mistake->domain == XML_FROM_NAMESPACE) return;
    std::string& mistakes = static_cast<XmlSource*>(source)->mistakes;
    std::string_view message = mistake->message ? mistake->message : "";
    while (message.ends_with('\n')) message.remove_suffix(1);
    if (!mistakes.empty()) mistakes += "\r\n";
    mistakes += "Line " + std::to_string(mistake->line) + ", column " + std::to_string(mistake->int2) + ": ";
    mistakes += message;
}

namespace {

void makeNoNodes(xmlSAXHandler& calls) {
    calls.startElementNs = nullptr;
    calls.endElementNs = nullptr;
    calls.characters = calls.ignorableWhitespace = calls.cdataBlock = nullptr;
    calls.comment = nullptr;
    calls.processingInstruction = nullptr;
    calls.reference = nullptr;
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
    if (nodes == XmlNodes::none) makeNoNodes(*parser->sax);
    tree.reset(
        xmlCtxtReadIO(parser.get(), XmlSource::read, nullptr, &source, nullptr, source.encoding, source.options()));
    if (!source.mistakes.empty()) tree.reset();
    return tree;
}
