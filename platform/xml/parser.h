// Reads documents with libxml2, and collects the errors that it finds.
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
    const char* encoding = nullptr;  // encoding of a text, whatever its declaration says; null for files

    std::string mistakes;  // what the parser has found; each error begins on a new line
    // The size of the document so far, and that of the entities that it uses. mayStandHere() compares the two, because
    // entities can make the text of a small document endlessly long.
    std::size_t length = 0, lengthOfEntities = 0;

    // Options and functions for libxml2
    int options() const;
    static int read(void* source, char* to, int size);
    static void noteMistake(void* source, xmlError* mistake);
    void addMistake(int line, int column, std::string_view message);
};

using XmlTree = std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)>;
enum class XmlNodes : std::uint8_t { kept, none };                     // with `none`, the document is only checked
XmlTree parseXml(XmlSource& source, XmlNodes nodes = XmlNodes::kept);  // null if there are errors
