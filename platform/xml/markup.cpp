#include "platform/xml/markup.h"

#include <libxml/encoding.h>

#include <memory>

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
        if (character_.size() < (first >= 0xF0 ? 4U : first >= 0xE0 ? 3U : 2U)) continue;
        const bool matters = place_ == Place::tag || place_ == Place::cdata;
        const bool isLacking = matters && lacks(character_);
        if (isLacking && place_ == Place::tag) return {};
        text += isLacking ? "]]>" + character_ + "<![CDATA[" : character_;
        character_.clear();
        recent_.clear();
    }
    return text;
}

void XmlMarkup::pass(char byte) {
    const auto endsWith = [&](std::string_view mark) {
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
            if (byte == '<') begun_.clear();  // a declaration within another
            if (begun_.size() < 9) begun_ += byte;
            recent_.clear();
            if (byte == '>') place_ = Place::text;
            if (byte == '"' || byte == '\'') place_ = Place::value, quote_ = byte;
            if (begun_ == "<?") place_ = Place::instruction;
            if (begun_ == "<!--") place_ = Place::comment;
            if (begun_ == "<![CDATA[") place_ = Place::cdata;
            return;
        case Place::value:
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
    const auto [known, isNew] = lacking_.try_emplace(character, false);
    if (!isNew) return known->second;
    using Buffer = std::unique_ptr<xmlBuffer, decltype(&xmlBufferFree)>;
    const Buffer from(xmlBufferCreate(), xmlBufferFree), to(xmlBufferCreate(), xmlBufferFree);
    xmlCharEncodingHandler* const handler = xmlFindCharEncodingHandler(encoding_.c_str());
    if (!handler) return false;
    xmlBufferAdd(from.get(), reinterpret_cast<const xmlChar*>(character.data()), static_cast<int>(character.size()));
    xmlCharEncOutFunc(handler, to.get(), from.get());
    xmlCharEncCloseFunc(handler);
    const std::string_view written(reinterpret_cast<const char*>(xmlBufferContent(to.get())),
                                   static_cast<std::size_t>(xmlBufferLength(to.get())));
    return known->second = written.find("&#") != written.npos;
}
