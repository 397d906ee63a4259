// How documents come to the parser of the library, and what it says of their mistakes.
#pragma once

#include "platform/text/text.h"

#include <libxml/tree.h>

#include <istream>
#include <memory>
#include <string>
#include <string_view>

struct XmlSource {
    static XmlSource ofText(std::u16string_view text);
    static XmlSource ofFile(const std::string& path);

    std::unique_ptr<std::istream> bytes;
    const char* encoding = nullptr;  // that of a text is ours, whatever its declaration says

    int options() const;
    static int read(void* source, char* to, int size);  // as the library calls it
};

struct ParsedXml {
    std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> document{nullptr, xmlFreeDoc};  // none when there are mistakes
    Text mistakes;                                                                 // a line for each
};
enum class XmlNodes : std::uint8_t { kept, none };  // without them the document is only looked through
ParsedXml parseXml(XmlSource& source, XmlNodes nodes = XmlNodes::kept);
