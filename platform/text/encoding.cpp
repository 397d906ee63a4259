#include "platform/text/encoding.h"

#include "platform/text/desktop_language.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <mutex>
#include <optional>
#include <span>
#include <utility>

namespace {

struct Close {
    void operator()(UConverter* converter) const { ucnv_close(converter); }
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using Converter = std::unique_ptr<UConverter, Close>;

// Called by the converter for a character that the encoding lacks. Writes "?" and sets the flag `complete` to false.
void writeQuestionMark(const void* complete, UConverterFromUnicodeArgs* arguments, const UChar*, std::int32_t, UChar32,
                       UConverterCallbackReason reason, UErrorCode* error) {
    if (reason > UCNV_IRREGULAR) return;
    *static_cast<bool*>(const_cast<void*>(complete)) = false;
    *error = U_ZERO_ERROR;
    const UChar mark[] = {u'?'};
    const UChar* start = mark;
    ucnv_cbFromUWriteUChars(arguments, &start, mark + 1, 0, error);
}

// Called by the converter for bytes that are invalid in the encoding. Writes U+FFFD and sets `complete` to false.
void writeNoCharacter(const void* complete, UConverterToUnicodeArgs* arguments, const char*, std::int32_t,
                      UConverterCallbackReason reason, UErrorCode* error) {
    if (reason > UCNV_IRREGULAR) return;
    *static_cast<bool*>(const_cast<void*>(complete)) = false;
    *error = U_ZERO_ERROR;
    const UChar mark[] = {0xFFFD};
    ucnv_cbToUWriteUChars(arguments, mark, 1, 0, error);
}

Converter openConverter(const std::string& name, bool& complete) {
    UErrorCode error = U_ZERO_ERROR;
    Converter converter(ucnv_open(name.c_str(), &error));
    if (U_FAILURE(error)) return nullptr;
    ucnv_setFromUCallBack(converter.get(), writeQuestionMark, &complete, nullptr, nullptr, &error);
    ucnv_setToUCallBack(converter.get(), writeNoCharacter, &complete, nullptr, nullptr, &error);
    return converter;
}

std::string encoded(UConverter* converter, std::u16string_view text) {
    std::string bytes;
    const UChar *at = text.data(), *end = at + text.size();
    UErrorCode error = U_BUFFER_OVERFLOW_ERROR;
    while (error == U_BUFFER_OVERFLOW_ERROR) {
        char part[4096];
        char* to = part;
        error = U_ZERO_ERROR;
        ucnv_fromUnicode(converter, &to, std::end(part), &at, end, nullptr, true, &error);
        bytes.append(part, to);
    }
    return bytes;
}

// Decodes bytes and appends the text. If the last character is incomplete and more bytes will follow, the converter
// keeps its bytes for the next call.
void appendDecoded(std::u16string& to, UConverter* converter, std::string_view bytes, bool isLast) {
    const char *at = bytes.data(), *end = at + bytes.size();
    UErrorCode error = U_BUFFER_OVERFLOW_ERROR;
    while (error == U_BUFFER_OVERFLOW_ERROR) {
        UChar part[4096];
        UChar* written = part;
        error = U_ZERO_ERROR;
        ucnv_toUnicode(converter, &written, std::end(part), &at, end, nullptr, isLast, &error);
        to.append(part, written);
    }
}

struct CodePage {
    std::mutex mutex;
    std::string name = codePageOf(desktopLanguage("LC_CTYPE"));
};
CodePage& theCodePage() {
    static CodePage codePage;
    return codePage;
}

std::string nameOf(Encoding encoding) {
    switch (encoding) {
        case Encoding::codePage:
            return codePage();
        case Encoding::utf8:
            return "UTF-8";
        case Encoding::utf16LittleEndian:
            return "UTF-16LE";
        case Encoding::utf16BigEndian:
            return "UTF-16BE";
    }
    return {};
}

// A converter that stays open for the next text. Opening one takes longer than converting a short text, and an
// expression that works with bytes converts a text for every row.
struct KeptConverter {
    std::string name;
    bool complete = true;
    Converter converter;
};
KeptConverter& converterFor(Encoding encoding) {
    thread_local KeptConverter kept[4];
    KeptConverter& one = kept[static_cast<int>(encoding)];
    std::string name = nameOf(encoding);
    if (one.name != name) {
        one.converter = openConverter(name, one.complete);
        one.name = std::move(name);
    }
    one.complete = true;
    ucnv_reset(one.converter.get());
    return one;
}

template <class Units>
std::size_t lengthOfAscii(const Units& units) {
    return std::find_if(units.begin(), units.end(), [](auto unit) { return (unit & ~0x7F) != 0; }) - units.begin();
}

template <class Units>
bool isAllAscii(const Units& units) {
    return lengthOfAscii(units) == units.size();
}

// Whether the bytes are valid UTF-8. The last character may be incomplete.
bool isUtf8(std::string_view bytes) {
    bool complete = true;
    const Converter converter = openConverter("UTF-8", complete);
    std::u16string text;
    appendDecoded(text, converter.get(), withoutCutCharacter(bytes), true);
    return complete;
}

// Byte-order marks
struct Mark {
    std::string_view bytes;
    Encoding encoding;
};
constexpr Mark marks[] = {
    {"\xEF\xBB\xBF", Encoding::utf8},
    {"\xFF\xFE", Encoding::utf16LittleEndian},
    {"\xFE\xFF", Encoding::utf16BigEndian},
};

// Recognizes UTF-16 without a byte-order mark. In UTF-16, each ASCII character has a zero byte; 8-bit texts have none.
std::optional<Encoding> encodingByZeros(std::string_view bytes) {
    std::size_t zeros[2] = {0, 0};
    for (std::size_t i = 0; i < bytes.size(); ++i) zeros[i & 1] += bytes[i] == '\0';
    const std::size_t many = bytes.size() / 8;
    if (zeros[1] > many && zeros[0] == 0) return Encoding::utf16LittleEndian;
    if (zeros[0] > many && zeros[1] == 0) return Encoding::utf16BigEndian;
    return std::nullopt;
}

constexpr std::size_t pieceSize = 64 * 1024;

}  // namespace

std::string_view withoutCutCharacter(std::string_view utf8) {
    for (std::size_t back = 1; back <= std::min<std::size_t>(3, utf8.size()); ++back) {
        const auto byte = static_cast<std::uint8_t>(utf8[utf8.size() - back]);
        if (byte >= 0xC0) {
            const std::size_t length = byte >= 0xF0 ? 4 : byte >= 0xE0 ? 3 : 2;
            return utf8.substr(0, utf8.size() - (length > back ? back : 0));
        }
        if (byte < 0x80) break;
    }
    return utf8;
}

bool setCodePage(std::string_view name) {
    bool complete = true;
    const Converter converter = openConverter(std::string(name), complete);
    // The engine relies on ASCII characters being the same single bytes in every code page.
    if (name.empty() || !converter || encoded(converter.get(), u"Az~") != "Az~") return false;
    const std::lock_guard lock(theCodePage().mutex);
    theCodePage().name = name;
    return true;
}

std::string codePage() {
    const std::lock_guard lock(theCodePage().mutex);
    return theCodePage().name;
}

int codePageNumber() {
    const std::string name = codePage();
    int number = 0;
    std::from_chars(name.data() + name.rfind('-') + 1, name.data() + name.size(), number);
    return number;
}

EncodedText encodeText(std::u16string_view text, Encoding encoding) {
    const bool isByteWise = encoding == Encoding::codePage || encoding == Encoding::utf8;
    if (isByteWise && isAllAscii(text)) return {std::string(text.begin(), text.end())};
    if (encoding == Encoding::utf16LittleEndian && std::ranges::none_of(text, isSurrogate)) {
        const auto bytes = std::as_bytes(std::span(text));  // The units are little-endian in memory, too.
        return {std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size())};
    }
    KeptConverter& kept = converterFor(encoding);
    std::string bytes = encoded(kept.converter.get(), text);
    return {std::move(bytes), kept.complete};
}

std::string encodeWithin(std::size_t maxBytes, std::u16string_view text) {
    std::string bytes = encodeText(text).bytes;
    if (bytes.size() <= maxBytes) return bytes;
    bytes.resize(maxBytes);
    if (!decodeText(bytes).complete) bytes.pop_back();  // the first byte of a character that has two
    return bytes;
}

std::optional<std::string> encodeXmlText(std::u16string_view text, const std::string& encoding) {
    bool complete = true;
    const Converter converter = openConverter(encoding, complete);
    if (encoding.empty() || !converter) return {};
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setFromUCallBack(converter.get(), UCNV_FROM_U_CALLBACK_ESCAPE, UCNV_ESCAPE_XML_DEC, nullptr, nullptr, &error);
    return encoded(converter.get(), text);
}

DecodedText decodeText(std::string_view bytes, Encoding encoding) {
    const bool isByteWise = encoding == Encoding::codePage || encoding == Encoding::utf8;
    if (isByteWise && isAllAscii(bytes)) return {std::u16string(bytes.begin(), bytes.end())};
    KeptConverter& kept = converterFor(encoding);
    std::u16string text;
    appendDecoded(text, kept.converter.get(), bytes, true);
    return {std::move(text), kept.complete};
}

std::u16string decodeCodePage(std::string_view bytes, int number) {
    if (isAllAscii(bytes)) return {bytes.begin(), bytes.end()};
    thread_local KeptConverter kept;
    thread_local int keptNumber = -1;
    if (std::exchange(keptNumber, number) != number) {
        constexpr int firstOfWindows = 874, lastOfWindows = 1258;
        const bool isOfWindows = number >= firstOfWindows && number <= lastOfWindows;
        kept.converter = openConverter((isOfWindows ? "windows-" : "ibm-") + std::to_string(number), kept.complete);
    }
    if (!kept.converter) return decodeText(bytes).text;
    ucnv_reset(kept.converter.get());
    std::u16string text;
    appendDecoded(text, kept.converter.get(), bytes, true);
    return text;
}

struct TextFile::State {
    std::unique_ptr<std::FILE, Close> file;
    std::string piece;
    std::string held;  // bytes that were read, but not converted yet
    bool isStart = true;
    bool complete = true;
    Converter converter;  // null until the encoding is known; only ASCII characters are converted until then

    void decideAtStart(std::string_view& bytes) {
        for (const Mark& mark : marks) {
            if (!bytes.starts_with(mark.bytes)) continue;
            bytes.remove_prefix(mark.bytes.size());
            converter = openConverter(nameOf(mark.encoding), complete);
            return;
        }
        if (const auto encoding = encodingByZeros(bytes)) converter = openConverter(nameOf(*encoding), complete);
    }

    void append(std::u16string& text, std::string_view bytes, bool isLast) {
        if (isStart) decideAtStart(bytes);
        isStart = false;
        if (!converter) {
            const std::size_t ascii = lengthOfAscii(bytes);
            appendFromUtf8(text, bytes.substr(0, ascii));
            bytes.remove_prefix(ascii);
            if (bytes.empty()) return;
            // These bytes may be the beginning of a UTF-8 character. The next piece will show it.
            if (bytes.size() < 4 && !isLast) {
                held = bytes;
                return;
            }
            // In the code page, a text can end with its only character beyond ASCII, such as "Café". The same byte
            // would begin a character in UTF-8, but no other byte follows.
            const bool isCut = isLast && withoutCutCharacter(bytes).empty();
            const Encoding encoding = !isCut && isUtf8(bytes) ? Encoding::utf8 : Encoding::codePage;
            converter = openConverter(nameOf(encoding), complete);
        }
        appendDecoded(text, converter.get(), bytes, isLast);
    }
};

TextFile::TextFile(const std::string& path) : state_(std::make_unique<State>()) {
    state_->file.reset(std::fopen(path.c_str(), "rbe"));
}

TextFile::~TextFile() = default;

bool TextFile::isOpen() const { return state_->file != nullptr; }

TextFile::Outcome TextFile::read(std::u16string& text) {
    if (!isOpen()) return Outcome::failed;
    std::string& piece = state_->piece;
    piece = std::exchange(state_->held, {});
    const std::size_t held = piece.size();
    piece.resize(held + pieceSize);
    const std::size_t size = std::fread(piece.data() + held, 1, pieceSize, state_->file.get());
    const bool isLast = size < pieceSize;
    if (isLast && std::ferror(state_->file.get())) return Outcome::failed;
    state_->append(text, std::string_view(piece).substr(0, held + size), isLast);
    return isLast ? Outcome::end : Outcome::more;
}
