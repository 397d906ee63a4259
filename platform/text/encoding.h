// Texts as bytes: the 8-bit code page of the engine, and text files in whatever encoding they come.
//
// There is one code page for everything that speaks of single bytes: functions of the expression language that count
// bytes, exported "ANSI" files, dBASE fields, text files without a sign of their encoding. It follows the language of
// the desktop until setCodePage names another.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

bool setCodePage(std::string_view name);  // false: no such code page, and the old one stays
std::string codePage();
int codePageNumber();  // 1252 for "windows-1252", 0 for one without a number

enum class Encoding : std::uint8_t { codePage, utf8, utf16LittleEndian, utf16BigEndian };

struct EncodedText {
    std::string bytes;
    bool complete = true;  // false: a character that the encoding lacks became "?"
};
struct DecodedText {
    std::u16string text;
    bool complete = true;  // false: bytes that mean nothing in the encoding became U+FFFD
};
EncodedText encodeText(std::u16string_view text, Encoding encoding = Encoding::codePage);  // without a byte-order mark
DecodedText decodeText(std::string_view bytes, Encoding encoding = Encoding::codePage);
std::string_view withoutCutCharacter(std::string_view utf8);  // where the bytes end within the last one
// In the code page, and not more bytes: the characters that have no room are left out.
std::string encodeWithin(std::size_t maxBytes, std::u16string_view text);
// By the number that documents name a code page with; an unknown one is the engine's.
std::u16string decodeCodePage(std::string_view bytes, int number);

// The same in any encoding by its name, for XML: a character that it lacks is written as &#228; there. Nothing when
// there is no such encoding.
std::optional<std::string> encodeXmlText(std::u16string_view text, const std::string& encoding);

// Reads a text file piece by piece, so that a file larger than memory does no harm. A byte-order mark decides the
// encoding and is left out; without one it is UTF-16 when every second byte is zero, UTF-8 when the bytes allow it,
// else the code page.
class TextFile {
public:
    explicit TextFile(const std::string& path);
    ~TextFile();

    bool isOpen() const;

    enum class Outcome : std::uint8_t { more, end, failed };
    Outcome read(std::u16string& text);  // appends the next piece; a failure leaves what was read before

private:
    struct State;
    std::unique_ptr<State> state_;
};
