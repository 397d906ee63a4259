// Converting UTF-8 from a database, compared with converting it byte by byte.
#include "platform/text/unicode.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

const std::string asciiText = "A customer's name and street of usual length, 12345 Somewhere";
const std::string europeanText = "Größe und Maße für Käufer in Österreich, São Paulo und Malmö 42";

// Converts UTF-8 in the simplest way, which is byte by byte.
std::u16string decodePlainly(std::string_view utf8) {
    std::u16string text;
    // UTF-16 never needs more units than UTF-8 needs bytes, so the text doesn't have to grow while
    // characters are added.
    text.reserve(utf8.size());
    for (std::size_t i = 0; i < utf8.size();) {
        const unsigned char lead = utf8[i];
        const int following = lead < 0x80 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        // The mask removes the bits of the lead byte that tell the length. For "ö", which is C3
        // B6, one byte follows, so the mask is 1F and leaves 3. Shifting by six and adding 36
        // gives F6.
        char32_t character = following ? lead & (0x3F >> following) : lead;
        for (int k = 1; k <= following; ++k) character = character << 6 | (utf8[i + k] & 0x3F);
        i += following + 1;
        text += static_cast<char16_t>(character);
    }
    return text;
}

void utf8Plain(benchmark::State& state, const std::string& utf8) {
    // The converted string is put into a Text, so that the simple way also pays for making one.
    for (auto _ : state) benchmark::DoNotOptimize(Text(decodePlainly(utf8)));
}
void utf8Ours(benchmark::State& state, const std::string& utf8) {
    for (auto _ : state) benchmark::DoNotOptimize(fromUtf8(utf8));
}
BENCHMARK_CAPTURE(utf8Plain, ascii, asciiText);
BENCHMARK_CAPTURE(utf8Ours, ascii, asciiText);
BENCHMARK_CAPTURE(utf8Plain, european, europeanText);
BENCHMARK_CAPTURE(utf8Ours, european, europeanText);

}  // namespace
