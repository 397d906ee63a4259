// What the engine says to people: the message catalogue and the one way to fill a message in.
//
// A message is a number, a name and a text. They stand in resources/messages.inc, sorted by number; a feature adds the
// messages that it uses. "%d", "%ld" and "%s" in them are filled from a list of typed values. Only catalogue texts are
// ever read for placeholders: a value that holds "%s" is printed as it is.
//
//     vxFormatMessage(MessageName::badSyntax, {MessageValue::whole(line), MessageValue::whole(column)})
//     vxFormatMessage(MessageName::badArgumentType, {argumentNumber})
#pragma once

#include "platform/text/text.h"

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

enum class MessageName : int {
#define MESSAGE(number, name, text) name = number,
#define LISTED(number, text)
#include "resources/messages.inc"
#undef MESSAGE
#undef LISTED
};
// Of a list that begins with a named text, by its place from 0.
constexpr MessageName operator+(MessageName first, int place) {
    return static_cast<MessageName>(static_cast<int>(first) + place);
}

struct MessageValue {
    enum class Kind : std::uint8_t { number, wholeNumber, text } kind;
    std::int64_t number = 0;
    std::u16string_view text;  // borrowed for the call

    template <std::integral Number>
    MessageValue(Number value) : kind(Kind::number), number(static_cast<std::int64_t>(value)) {}
    MessageValue(std::u16string_view value) : kind(Kind::text), text(value) {}
    MessageValue(const char16_t* value) : MessageValue(std::u16string_view(value)) {}
    MessageValue(const std::u16string& value) : MessageValue(std::u16string_view(value)) {}
    MessageValue(const Text& value) : MessageValue(value.view()) {}

    // "%d" prints the low 16 bits of a number, as hosts know it from old messages; of this one it prints all.
    static MessageValue whole(std::int64_t value) {
        MessageValue whole(value);
        whole.kind = Kind::wholeNumber;
        return whole;
    }
};

// The text as it stands in the catalogue; empty when the number has none.
std::u16string_view messageTemplate(MessageName name);

// The filled text. Message 1 is "no message" and gives an absent text; a number without a text says so itself.
// A placeholder without a value stays as it is.
Text vxFormatMessage(MessageName name, std::initializer_list<MessageValue> values = {});
