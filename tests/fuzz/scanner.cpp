// Fuzz test: the scanner reads any text to its end. No token is empty, and no two tokens overlap. A token can be put
// back, and a text can be escaped and read again.
#include "platform/text/scanner.h"

#include "tests/platform/text/scanner_cases.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

namespace {

void require(bool holds) {
    if (!holds) std::abort();
}

void checkToken(Scanner& scanner) {
    const std::size_t before = scanner.position();
    const Token token = scanner.next();
    require(token.previousEnd == before && token.start >= before && token.end > token.start);
    require(scanner.position() == token.end && token.end <= scanner.source().size());

    scanner.putBack(token);
    require(scanner.position() == before);
    Scanner again(scanner.source().substr(token.start));
    require(again.next().content == token.content && scanner.next().content == token.content);

    if (token.kind != TokenKind::string) return;
    std::u16string written = u"\"";
    appendEscaped(written, token.content);
    written += u'"';
    require(Scanner(written).next().content == token.content);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::u16string source(size / 2, u'\0');
    if (!source.empty()) std::memcpy(source.data(), data, source.size() * 2);
    Scanner scanner(source);
    while (!scanner.atEnd()) checkToken(scanner);
    require(scanner.place().line >= 1 && scanner.place().column >= 1);
    return 0;
}

// Sometimes inserts one of the scanner's test cases somewhere into the text.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned int seed) {
    std::minstd_rand random(seed);
    if (random() % 4 != 0) return LLVMFuzzerMutate(data, size, maxSize);
    const std::u16string_view source = scannerCases[random() % std::size(scannerCases)].source;
    const std::size_t inserted = source.size() * 2;
    if (size + inserted > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    const std::size_t at = random() % (size / 2 + 1) * 2;
    std::memmove(data + at + inserted, data + at, size - at);
    std::memcpy(data + at, source.data(), inserted);
    return size + inserted;
}
