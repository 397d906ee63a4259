// Reading and changing attributes and items through the public functions. `ratio` is how many times as long this takes
// with many attributes or objects as with few, or through the public function as through the internal one.
#include "orvex/properties.h"
#include "bench/duration.h"
#include "engine/api/rows/items.h"
#include "engine/model/life.h"
#include "orvex/items.h"
#include "orvex/report.h"
#include "orvex/rows.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

// Measures what one call costs and whether that cost grows with the size of the text or the
// report. open() builds a report with a chosen number of text objects and rows, and each benchmark
// runs two variants in every iteration and adds up their times separately. The counters come from
// these sums; the time that the library prints covers both variants together. The benchmarks free
// the reports they open.
constexpr int rowCount = 10'000;

// Widens character by character, which is right only for ASCII.
std::u16string text(const std::string& ascii) { return {ascii.begin(), ascii.end()}; }

// Returns a report that the caller must free. Its objects are t0, t1 and so on, with even numbers
// in the detail and odd ones in the header. The price in each row is the row's number.
VX_HANDLE open(int objects, int rows) {
    std::string definition =
        "release 10; header(height=20) detail(height=30)"
        R"(table(column=(type=long name=stock dbname="stock") column=(type=number name=price dbname="price")))";
    for (int i = 0; i < objects; ++i)
        definition += "text(name=t" + std::to_string(i) + " band=" + (i % 2 ? "header" : "detail") +
                      R"( text="a" x="1" y="1" width="9" height="9"))";
    const VX_HANDLE report = vxCompile(text(definition).c_str(), nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    for (int row = 1; row <= rows; ++row) {
        const double price = row;
        vxOpInsertRow(report, 0, 1);
        vxSetItemDouble(report, row, 2, &price);
    }
    return report;
}

template <class Work>
double nanoseconds(Work work) {
    return 1e9 * secondsFor(work);
}

// Changes attributes with a text of 100 statements and with one of 10,000.
void modify(benchmark::State& state) {
    const VX_HANDLE report = open(100, rowCount);
    const auto statements = [](int count) {
        std::string all;
        // The names repeat after t99, as the report has 100 objects. Every third statement sets a
        // color: number 0 gives t0.color="0", and number 101 gives t1.x="101".
        for (int i = 0; i < count; ++i)
            all += "t" + std::to_string(i % 100) + (i % 3 ? ".x=\"" : ".color=\"") + std::to_string(i) + "\" ";
        return text(all);
    };
    const std::u16string few = statements(100), many = statements(10'000);
    double inFew = 0, inMany = 0;
    for (auto _ : state) {
        inFew += nanoseconds([&] {
            // A hundred runs of 100 statements equal one run of 10,000, so a ratio of 1 means that
            // a statement costs the same in a long text.
            for (int i = 0; i < 100; ++i) vxModify(report, few.c_str());
        });
        inMany += nanoseconds([&] { vxModify(report, many.c_str()); });
    }
    state.counters["ratio"] = inMany / inFew;
    state.counters["ns"] = inMany / 10'000 / static_cast<double>(state.iterations());
    vxFree(report);
}
BENCHMARK(modify)->Iterations(20);

// Reads attributes in a report of 10 objects and in one of 10,000.
void describe(benchmark::State& state) {
    const VX_HANDLE few = open(10, 0), many = open(10'000, 0);
    constexpr int count = 10'000;
    const auto ask = [](VX_HANDLE report) {
        // Both objects exist even in the report of 10. The returned text has to be freed, so
        // freeing is part of the time.
        for (int i = 0; i < count; ++i) vxStgFree(report, vxDescribe(report, u"t7.color t8.text"));
    };
    double amongFew = 0, amongMany = 0;
    for (auto _ : state) {
        amongFew += nanoseconds([&] { ask(few); });
        amongMany += nanoseconds([&] { ask(many); });
    }
    state.counters["ratio"] = amongMany / amongFew;
    state.counters["ns"] = amongMany / count / static_cast<double>(state.iterations());
    vxFree(few);
    vxFree(many);
}
BENCHMARK(describe)->Iterations(20);

// Reads all prices through the public function and through the internal one.
void getItem(benchmark::State& state) {
    const VX_HANDLE report = open(1, rowCount);
    // Looked up once, outside the clock, so the direct loop doesn't pay for finding the report by
    // its handle.
    VX_INSTANCE& instance = *findInstance(report);
    double byCall = 0, direct = 0, sum = 0;
    for (auto _ : state) {
        byCall += nanoseconds([&] {
            double price = 0;
            for (int row = 1; row <= rowCount; ++row)
                if (vxGetItemDouble(report, row, 2, &price, 0, 0) == 0) sum += price;
        });
        direct += nanoseconds([&] {
            double price = 0;
            for (int row = 1; row <= rowCount; ++row)
                if (vxItemGetDouble(instance, row, 2, &price, 0, 0) == Status::ok) sum += price;
        });
    }
    // Uses the sum, so that the compiler can't drop the reading loops.
    benchmark::DoNotOptimize(sum);
    state.counters["ratio"] = byCall / direct;
    state.counters["ns"] = byCall / rowCount / static_cast<double>(state.iterations());
    vxFree(report);
}
BENCHMARK(getItem)->Iterations(100);

}  // namespace
