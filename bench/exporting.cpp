// Saving must cost no more for a row among many than among few.
#include "bench/report.h"
#include "engine/export/save_as.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace {

void save(benchmark::State& state, int format) {
    Report report(static_cast<int>(state.range(0)));
    for (const auto& object : report.instance.detail.objects) {
        object->name = report.instance.table->column(as<VX_GOB_COLUMN>(object.get())->column).name =
            Text(u"c" + std::u16string(1, char16_t(u'0' + as<VX_GOB_COLUMN>(object.get())->column)));
        report.instance.objectNames[object->name] = object.get();
    }
    constexpr int utf8 = 4;
    for (auto _ : state)
        if (!vxSaveAsInstance(report.instance, {u"bench.out", format, utf8})) state.SkipWithError("not saved");
    std::remove("bench.out");
    state.SetItemsProcessed(state.iterations() * state.range(0));  // rows
}
#define SAVED(name, format) \
    BENCHMARK_CAPTURE(save, name, format)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond)
SAVED(csv, 3);
SAVED(dbase3, 9);
BENCHMARK_CAPTURE(save, excel8, 20)->Arg(10000)->Arg(60000)->Unit(benchmark::kMillisecond);
SAVED(htmlTable, 14);
SAVED(xml, 17);

}  // namespace
