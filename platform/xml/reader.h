// Reads an XML document from the first element to the last. Only the part around the current position is in memory, so
// a document can be larger than that.
//
//     XmlReader orders = XmlReader::ofFile("orders.xml");
//     if (!orders.isWhole()) return orders.mistakes();
//     while (orders.toElement()) add(orders.node().attribute(u"number"));
#pragma once

#include "platform/xml/xml.h"

struct XmlSource;
struct _xmlTextReader;

class XmlReader {
public:
    static XmlReader ofText(std::u16string_view text);
    static XmlReader ofFile(const std::string& path);  // in any encoding
    XmlReader(XmlReader&&) noexcept;
    ~XmlReader();

    // Checks the whole document, so that nobody uses the first part of a damaged one. Then begins again.
    bool isWhole();
    Text mistakes() const;  // one on each line

    enum class Step : std::uint8_t { elementBegins, textComes, elementEnds, over, failed };
    Step next();
    bool toElement();  // goes to the start of the next element; false if there is none
    void restart();

    // The element or text at the current position. Valid until the next step. Its attributes and the elements around it
    // can be read, too.
    XmlNode node() const;
    int depth() const;  // 0 for the root

private:
    explicit XmlReader(XmlSource source);

    std::unique_ptr<XmlSource> source_;
    _xmlTextReader* reader_ = nullptr;
    bool isEmpty_ = false;  // the current element has no end tag, so next() reports its end without reading
};
