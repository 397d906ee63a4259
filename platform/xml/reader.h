// Reads an XML document from the first element to the last. Only the part of a file around the current position is in
// memory, so the file can be of any size.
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

    // Returns whether the whole document is free of errors, and then goes back to its start. Call this first, so that
    // the beginning of a damaged document is not used.
    bool isWhole();
    Text mistakes() const;  // each error begins on a new line

    enum class Step : std::uint8_t { elementBegins, textComes, elementEnds, over, failed };
    Step next();
    bool toElement();  // goes to the start of the next element; false if there is none, or after an error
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
