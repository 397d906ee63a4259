// XML documents that are walked through from the first element to the last. Only what stands around the place that was
// reached is held, so they may be larger than memory.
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
    static XmlReader ofFile(const std::string& path);  // in whatever encoding it is
    XmlReader(XmlReader&&) noexcept;
    ~XmlReader();

    // Looks through all of it, so that nobody takes half a document for a whole one.
    bool isWhole();
    Text mistakes() const;  // a line for each

    enum class Step : std::uint8_t { elementBegins, textComes, elementEnds, over, failed };
    Step next();
    bool toElement();  // to the next one that begins; false when there is none
    void restart();

    // Where the last step led, until the next one: an element with its attributes and those around it, or a text.
    XmlNode node() const;
    int depth() const;  // 0 for the root

private:
    explicit XmlReader(XmlSource source);

    std::unique_ptr<XmlSource> source_;
    _xmlTextReader* reader_ = nullptr;
    bool isEmpty_ = false;  // the element that began has no end of its own
};
