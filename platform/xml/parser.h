// How documents come to the parser of the library, and what it says of their mistakes.
#pragma once

#include <libxml/tree.h>

#include <cstdint>
#include <istream>
#include <memory>
#include <string>
#include <string_view>

struct XmlSource {
    static XmlSource ofText(std::u16string_view text);
    static XmlSource ofFile(const std::string& path);

    std::unique_ptr<std::istream> bytes;
    const char* encoding = nullptr;  // that of a text is ours, whatever its declaration says

    std::string mistakes;                          // a line for each that the parser found
    std::size_t length = 0, lengthOfEntities = 0;  // of what was read, and of what they stand for

    // As the library wants them
    int options() const;
    static int read(void* source, char* to, int size);
    static void noteMistake(void* source, xmlError* mistake);
    void addMistake(int line, int column, std::string_view message);
};

using XmlTree = std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)>;
enum class XmlNodes : std::uint8_t { kept, none };  // without them the document is only looked through
XmlTree parseXml(XmlSource& source, XmlNodes nodes = XmlNodes::kept);  // null when there are mistakes
