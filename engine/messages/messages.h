// The messages that the engine shows to the user, and the function that fills them in.
//
// Each message has a number, a text, and normally a name. They are in resources/messages.inc, sorted by number. New
// features add their messages there. The function replaces the placeholders "%d", "%ld" and "%s" of a text with the
// numbers and texts that you pass. A value that itself contains "%s" is printed as it is.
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
// Returns a message of a list by its position, counted from 0. Only the first message of a list has a name.
constexpr MessageName operator+(MessageName first, int place) {
    return static_cast<MessageName>(static_cast<int>(first) + place);
}

struct MessageValue {
    enum class Kind : std::uint8_t { number, wholeNumber, text } kind;
    std::int64_t number = 0;
    std::u16string_view text;  // must exist until the call returns

    template <std::integral Number>
    MessageValue(Number value) : kind(Kind::number), number(static_cast<std::int64_t>(value)) {}
    MessageValue(std::u16string_view value) : kind(Kind::text), text(value) {}
    MessageValue(const char16_t* value) : MessageValue(std::u16string_view(value)) {}
    MessageValue(const std::u16string& value) : MessageValue(std::u16string_view(value)) {}
    MessageValue(const Text& value) : MessageValue(value.view()) {}

    // Makes "%d" print the whole value. For other numbers "%d" prints only the low 16 bits, because programs expect
    // that in the older messages.
    static MessageValue whole(std::int64_t value) {
        MessageValue whole(value);
        whole.kind = Kind::wholeNumber;
        return whole;
    }
};

// Returns the text with its placeholders, or an empty text if there is no message with this number.
std::u16string_view messageTemplate(MessageName name);

// Returns the text of a message with its values. A placeholder without a value stays as it is. Message 1 means "no
// message": for it the result is a null text. If a number has no message, the text says so.
Text vxFormatMessage(MessageName name, std::initializer_list<MessageValue> values = {});
