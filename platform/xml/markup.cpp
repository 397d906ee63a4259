/*
 * Follows a document byte by byte to know whether it is in text, a tag, a quoted value or a
 * section with its own end mark, and uses this to decide how to write a character that the
 * encoding lacks. prepared() sends ASCII bytes through pass(), which updates this state, and
 * collects the bytes of other characters until lacks() can check them. The state lasts between
 * calls, so one object must get the pieces of one document in order.
 */
#include "platform/xml/markup.h"

#include <libxml/encoding.h>

#include <memory>

namespace {

const xmlChar* bytesOf(const std::string& text) { return reinterpret_cast<const xmlChar*>(text.c_str()); }

std::string numberOf(const std::string& character) {
    int size = static_cast<int>(character.size());
    return "&#" + std::to_string(xmlGetUTF8Char(bytesOf(character), &size)) + ';';
}

// Whether an encoding lacks a character. Also true if it would be read back as a similar one.
bool lacksIn(const char* encoding, const std::string& character) {
    using Buffer = std::unique_ptr<xmlBuffer, decltype(&xmlBufferFree)>;
    const Buffer from(xmlBufferCreate(), xmlBufferFree), written(xmlBufferCreate(), xmlBufferFree),
        read(xmlBufferCreate(), xmlBufferFree);
    xmlCharEncodingHandler* const handler = xmlFindCharEncodingHandler(encoding);
    // An encoding that libxml2 does not know counts as lacking nothing, so the character stays as
    // it is.
    if (!handler) return false;
    xmlBufferAdd(from.get(), bytesOf(character), static_cast<int>(character.size()));
    xmlCharEncOutFunc(handler, written.get(), from.get());
    xmlCharEncInFunc(handler, read.get(), written.get());
    xmlCharEncCloseFunc(handler);
    // A character that can't be written comes back changed or not at all, so this comparison finds
    // it, too.
    return xmlStrcmp(xmlBufferContent(read.get()), bytesOf(character)) != 0;
}

}  // namespace

std::optional<std::string> XmlMarkup::prepared(std::string_view utf8) {
    if (encoding_.starts_with("UTF-")) return std::string(utf8);
    std::string text;
    for (const char byte : utf8) {
        const auto bits = static_cast<unsigned char>(byte);
        if (bits < 0x80) {
            pass(byte);
            text += byte;
            continue;
        }
        character_ += byte;
        const auto first = static_cast<unsigned char>(character_.front());
        // The first byte tells the length: E2 82 AC, the euro sign, begins with E2 and is complete
        // after three bytes.
        if (character_.size() < (first >= 0xF0 ? 4U : first >= 0xE0 ? 3U : 2U)) continue;
        const bool isLacking = lacks(character_);
        if (isLacking && place_ == Place::tag) return {};
        if (isLacking) character_ = numberOf(character_);
        // In a CDATA section, the euro sign becomes "]]>&#8364;<![CDATA[". These added marks do
        // not go through pass(), so the state remains cdata, which is right for the bytes that
        // follow.
        text += isLacking && place_ == Place::cdata ? "]]>" + character_ + "<![CDATA[" : character_;
        character_.clear();
        // An end mark must not be found across this character, as in "]]", a letter with an
        // accent, and ">".
        recent_.clear();
    }
    return text;
}

void XmlMarkup::pass(char byte) {
    const auto endsWith = [&](std::string_view mark) {
        // Keeps the last two bytes and the new one, enough for the longest end mark.
        recent_ = recent_.substr(recent_.size() < 2 ? 0 : recent_.size() - 2) + byte;
        if (recent_.ends_with(mark)) place_ = Place::text;
    };
    switch (place_) {
        case Place::text:
            if (byte != '<') return;
            place_ = Place::tag;
            begun_ = byte;
            return;
        case Place::tag:
            if (byte == '<') begun_.clear();  // a declaration inside another one
            // Nine characters are enough to recognise "<![CDATA[", the longest beginning that is
            // compared below.
            if (begun_.size() < 9) begun_ += byte;
            recent_.clear();
            if (byte == '>') place_ = Place::text;
            if (byte == '"' || byte == '\'') place_ = Place::value, quote_ = byte;
            if (begun_ == "<?") place_ = Place::instruction;
            if (begun_ == "<!--") place_ = Place::comment;
            if (begun_ == "<![CDATA[") place_ = Place::cdata;
            return;
        case Place::value:
            // Until the same quotation mark returns, a ">" or the other quotation mark belongs to
            // the value and does not end the tag.
            if (byte == quote_) place_ = Place::tag;
            return;
        case Place::cdata:
            return endsWith("]]>");
        case Place::comment:
            return endsWith("-->");
        case Place::instruction:
            return endsWith("?>");
    }
}

bool XmlMarkup::lacks(const std::string& character) {
    // Converting is slow compared to a lookup, so each different character is converted only the
    // first time. The false inserted here is replaced below by the result.
    const auto [known, isNew] = lacking_.try_emplace(character, false);
    if (!isNew) return known->second;
    // Some programs read Shift-JIS by its standard, and others as code page 932. So characters that are not ASCII are
    // only written directly if they are the same in both.
    const bool isJapanese = encoding_ == "SHIFT_JIS";
    return known->second = lacksIn(encoding_.c_str(), character) || (isJapanese && lacksIn("SJIS", character));
}
