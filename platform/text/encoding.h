// Converts texts to bytes and back: in the 8-bit code page of the engine, and in the encodings of text files.
//
// The engine has one code page. It applies to functions of the expression language that count bytes, to exported "ANSI"
// and dBASE files, and to text files that don't show their encoding. The code page is that of the desktop's language,
// unless setCodePage() changes it.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// Changes the code page of the engine. Returns false if the new code page is unknown or cannot be used. The old one is
// then kept.
bool setCodePage(std::string_view name);
std::string codePage();
int codePageNumber();  // 1252 for "windows-1252"; 0 for a name such as "GBK"

enum class Encoding : std::uint8_t { codePage, utf8, utf16LittleEndian, utf16BigEndian };

struct EncodedText {
    std::string bytes;
    bool complete = true;  // false if characters are missing in the encoding and became "?"
};
struct DecodedText {
    std::u16string text;
    bool complete = true;  // false if bytes are invalid in the encoding and became U+FFFD
};
// Convert a text to bytes, and back. encodeText() writes no byte-order mark.
EncodedText encodeText(std::u16string_view text, Encoding encoding = Encoding::codePage);
DecodedText decodeText(std::string_view bytes, Encoding encoding = Encoding::codePage);
std::string_view withoutCutCharacter(std::string_view utf8);  // drops the last character if its bytes are incomplete
// Encodes a text in the code page, with at most `maxBytes` bytes. Characters at the end that do not fit are dropped.
std::string encodeWithin(std::size_t maxBytes, std::u16string_view text);
// Decodes bytes in a code page that is given by its number, such as 1252. Some documents name their code page in this
// way. If the number is unknown, the code page of the engine is used.
std::u16string decodeCodePage(std::string_view bytes, int number);

// Encodes XML in an encoding that is given by its name. Characters that are missing in the encoding become references
// such as &#228;. Returns std::nullopt if there is no such encoding.
std::optional<std::string> encodeXmlText(std::u16string_view text, const std::string& encoding);

// Reads a text file in pieces, so that the file can be larger than memory. A byte-order mark decides the encoding, and
// is left out of the text. Without one, many zero bytes at the beginning of the file show that it is UTF-16. Otherwise
// the first piece with characters beyond ASCII decides: if its bytes are valid UTF-8, the file is UTF-8. If not, it is
// in the code page of the engine.
class TextFile {
public:
    explicit TextFile(const std::string& path);
    ~TextFile();

    bool isOpen() const;

    enum class Outcome : std::uint8_t { more, end, failed };
    Outcome read(std::u16string& text);  // Appends the next piece. If reading fails, `text` stays as it is.

private:
    struct State;
    std::unique_ptr<State> state_;
};
