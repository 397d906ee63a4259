// The text of a document on its way to an encoding that lacks characters.
//
// In texts and values their numbers stand for them. In a CDATA section the number would be the text, so the section is
// left for it, and in names nothing can stand for them.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

class XmlMarkup {
public:
    explicit XmlMarkup(std::string encoding) : encoding_(std::move(encoding)) {}

    // As it may be encoded; pieces may end anywhere. Nothing when a name cannot be written.
    std::optional<std::string> prepared(std::string_view utf8);

private:
    enum class Place : std::uint8_t { text, tag, value, cdata, comment, instruction };

    void pass(char byte);
    bool lacks(const std::string& character);

    const std::string encoding_;
    std::map<std::string, bool> lacking_;  // of the characters that were asked for
    Place place_ = Place::text;
    char quote_ = 0;
    std::string begun_;      // of the tag, as far as it tells what it is
    std::string recent_;     // the last bytes, which may end a section
    std::string character_;  // that is not complete yet
};
