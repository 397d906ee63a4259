// Saving many rows must not take longer for each row than saving few.
#include "bench/memory.h"
#include "bench/report.h"
#include "engine/export/save_as.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace {

void nameColumns(Report& report) {
    for (const auto& object : report.instance.detail.objects) {
        object->name = report.instance.table->column(as<VX_GOB_COLUMN>(object.get())->column).name =
            Text(u"c" + std::u16string(1, char16_t(u'0' + as<VX_GOB_COLUMN>(object.get())->column)));
        report.instance.objectNames[object->name] = object.get();
    }
}

bool saveAs(Report& report, int format) {
    constexpr int utf8 = 4;
    const bool isSaved = static_cast<bool>(vxSaveAsInstance(report.instance, {u"bench.out", format, utf8}));
    std::remove("bench.out");
    return isSaved;
}

void save(benchmark::State& state, int format) {
    Report report(static_cast<int>(state.range(0)));
    nameColumns(report);
    for (auto _ : state)
        if (!saveAs(report, format)) state.SkipWithError("not saved");
    state.SetItemsProcessed(state.iterations() * state.range(0));  // rows
}
#define SAVED(name, format) \
    BENCHMARK_CAPTURE(save, name, format)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond)
SAVED(csv, 3);
SAVED(dbase3, 9);
BENCHMARK_CAPTURE(save, excel8, 20)->Arg(10000)->Arg(60000)->Unit(benchmark::kMillisecond);
SAVED(htmlTable, 14);
SAVED(xml, 17);
SAVED(formattingObjects, 18);

// Returns the memory that saving needs in addition to the rows. It must be the same for a hundred times as many rows.
double memoryOf(int rowCount, int format) {
    Report report(rowCount);
    nameColumns(report);
    return peakOf([&] { return saveAs(report, format); });
}
void memory(benchmark::State& state, int format) {
    for (auto _ : state) {
        memoryOf(1000, format);  // loads fonts and other things that stay in memory
        const double few = memoryOf(10'000, format), many = memoryOf(1'000'000, format);
        state.counters["MB"] = many;
        state.counters["ratio"] = many / few;
    }
}
BENCHMARK_CAPTURE(memory, htmlTable, 14)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(memory, formattingObjects, 18)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(memory, xml, 17)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
