/*
 * Walks through a document step by step with the pull parser of libxml2, on top of an XmlSource
 * that supplies bytes and collects mistakes. isWhole() sends the stream through parseXml() and
 * then rewinds it. next() starts the reader if there is none yet, and toElement() repeats next()
 * until an element begins.
 */
#include "platform/xml/reader.h"

#include "platform/text/unicode.h"
#include "platform/xml/parser.h"

#include <libxml/xmlreader.h>

#include <utility>

// The source lives on the heap because libxml2 keeps its address, which must not change when the
// XmlReader is moved.
XmlReader::XmlReader(XmlSource source) : source_(std::make_unique<XmlSource>(std::move(source))) {}
XmlReader::XmlReader(XmlReader&& other) noexcept
    : source_(std::move(other.source_)), reader_(std::exchange(other.reader_, nullptr)), isEmpty_(other.isEmpty_) {}
XmlReader::~XmlReader() { xmlFreeTextReader(reader_); }

XmlReader XmlReader::ofText(std::u16string_view text) { return XmlReader(XmlSource::ofText(text)); }
XmlReader XmlReader::ofFile(const std::string& path) { return XmlReader(XmlSource::ofFile(path)); }

bool XmlReader::isWhole() {
    const bool isWhole = parseXml(*source_, XmlNodes::none) != nullptr;
    restart();
    return isWhole;
}
Text XmlReader::mistakes() const { return fromUtf8(source_->mistakes); }

void XmlReader::restart() {
    xmlFreeTextReader(reader_);
    // After a read to the end, the stream's error flags would make seekg() fail, so clear them
    // first.
    source_->bytes->clear();
    source_->bytes->seekg(0);
    isEmpty_ = false;
    reader_ = xmlReaderForIO(XmlSource::read, nullptr, source_.get(), nullptr, source_->encoding, source_->options());
    xmlTextReaderSetStructuredErrorHandler(reader_, XmlSource::noteMistake, source_.get());
}

XmlReader::Step XmlReader::next() {
    if (!reader_) restart();
    // libxml2 reports no end for an empty element, so this call returns the end that belongs to
    // it.
    if (std::exchange(isEmpty_, false)) return Step::elementEnds;
    for (;;) {
        if (const int read = xmlTextReaderRead(reader_); read != 1) return read == 0 ? Step::over : Step::failed;
        // Comments, instructions and the document type match no case, so the loop reads on.
        switch (xmlTextReaderNodeType(reader_)) {
            case XML_READER_TYPE_ELEMENT:
                isEmpty_ = xmlTextReaderIsEmptyElement(reader_) == 1;
                return Step::elementBegins;
            case XML_READER_TYPE_END_ELEMENT:
                return Step::elementEnds;
            case XML_READER_TYPE_TEXT:
            case XML_READER_TYPE_CDATA:
            case XML_READER_TYPE_WHITESPACE:
            case XML_READER_TYPE_SIGNIFICANT_WHITESPACE:
            case XML_READER_TYPE_ENTITY_REFERENCE:
                return Step::textComes;
        }
    }
}

bool XmlReader::toElement() {
    for (Step step = next(); step != Step::over && step != Step::failed; step = next())
        if (step == Step::elementBegins) return true;
    return false;
}

XmlNode XmlReader::node() const { return XmlNode(xmlTextReaderCurrentNode(reader_)); }
int XmlReader::depth() const { return xmlTextReaderDepth(reader_); }
