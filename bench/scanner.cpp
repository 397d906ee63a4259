// Scanning a definition, compared with the least that any scanner must do, which is reading each character once.
#include "platform/text/scanner.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <string>

namespace {

std::u16string definition() {
    std::u16string text;
    for (int i = 0; i < 1000; ++i) {
        text +=
            uR"(text(band=detail alignment="0" text="Customer ~"A~"" x="9" y="4" height=64 width=347 )"
            u"font.face=\"Tahoma\" font.height=\"-8\" background.color=\"536870912\")\r\n";
    }
    return text;
}

void lookAtEachUnit(benchmark::State& state) {
    const std::u16string text = definition();
    for (auto _ : state) benchmark::DoNotOptimize(std::count(text.begin(), text.end(), u'"'));
    // A unit of UTF-16 has two bytes, so the size is doubled. Both benchmarks count in this way,
    // so their rates can be compared directly.
    state.SetBytesProcessed(state.iterations() * text.size() * 2);
}
void scanEachToken(benchmark::State& state) {
    const std::u16string text = definition();
    for (auto _ : state) {
        // A scanner that has reached the end has no more tokens to give, so each iteration makes a
        // new one at the start of the text.
        for (Scanner scanner(text); !scanner.atEnd();) benchmark::DoNotOptimize(scanner.next());
    }
    state.SetBytesProcessed(state.iterations() * text.size() * 2);
}
BENCHMARK(lookAtEachUnit);
BENCHMARK(scanEachToken);

}  // namespace
