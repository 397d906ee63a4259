// Copying a shared text, compared with copying a standard string.
#include "platform/text/text.h"

#include <benchmark/benchmark.h>

#include <string>

template <class T>
static void copy(benchmark::State& state) {
    const T text(u"A customer's name of usual length");
    for (auto _ : state) {
        T copied = text;
        benchmark::DoNotOptimize(copied);
    }
}
BENCHMARK(copy<std::u16string>);
BENCHMARK(copy<Text>);
