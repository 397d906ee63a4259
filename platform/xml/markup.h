// Prepares the text of a document for an encoding that lacks some of its characters.
//
// Most of these characters are replaced by their numbers, such as "&#8364;". In a CDATA section, such a number would
// not be converted back. So the section ends before the number, and a new one begins after it. In names, these
// characters can't be written at all.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

class XmlMarkup {
public:
    explicit XmlMarkup(std::string encoding) : encoding_(std::move(encoding)) {}

    // Returns the text in a form that can be encoded. The document can be passed in pieces that end anywhere. Returns
    // std::nullopt if the encoding lacks a character of a name, such as that of an element.
    std::optional<std::string> prepared(std::string_view utf8);

private:
    enum class Place : std::uint8_t { text, tag, value, cdata, comment, instruction };

    void pass(char byte);
    bool lacks(const std::string& character);

    const std::string encoding_;
    std::map<std::string, bool> lacking_;  // for each character that was checked: whether the encoding lacks it
    Place place_ = Place::text;
    char quote_ = 0;
    std::string begun_;      // the first characters of the tag, which show what kind it is
    std::string recent_;     // the last bytes, to find the end of a CDATA section, comment or instruction
    std::string character_;  // first bytes of a character that is not complete yet
};
