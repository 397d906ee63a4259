// Compiling expressions, and filtering a million rows with one against a loop written by hand.
#include "tests/expr/report.h"

#include <benchmark/benchmark.h>

// The time per character must not grow with the length.
static void compileFilter(benchmark::State& state) {
    TestReport report;
    std::string text = "x = 0";
    while (static_cast<std::int64_t>(text.size()) < state.range(0))
        text += " or (x * 1.1 + y > 1000 and upper(name) = 'A')";
    const std::u16string filter = utf16(text.c_str());
    for (auto _ : state)
        benchmark::DoNotOptimize(vxCompileExpr(symbolsOf(report.instance), filter, Root::boolean, Written::expression));
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(filter.size()));
}
BENCHMARK(compileFilter)->Arg(50)->Arg(5'000)->Arg(500'000);
