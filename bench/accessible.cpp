// Screen readers must get answers from a report of a million rows as fast as from one of a thousand.
#include "orvex/accessible.h"
#include "engine/data/data.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/report.h"
#include "orvex/windows.h"

#include <benchmark/benchmark.h>

namespace {

// Builds a report of two fields in the detail band, shows it in a window, appends the requested
// number of rows and arranges them once. The timed loop then creates the window's accessible
// object, asks it for the last child and for the child at a point, and releases what it got. Rows
// are added and arranged before the loop, so their cost, which grows with the count, stays out of
// the result.
void askReport(benchmark::State& state) {
    const VX_HANDLE report = vxCompile(
        uR"(release 10; orvex(units=1) header(height=20) detail(height=20)
table(column=(type=long name=n dbname="n") column=(type=long name=m dbname="m"))
column(band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
column(band=detail id=2 x="100" y="0" width="90" height="18" tabsequence=20))",
        nullptr, nullptr, nullptr);
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, 0x10000000, 0, 0, 400, 300, 0, 1, nullptr, report);
    VX_INSTANCE& instance = *reportIn(window);
    for (int row = 0; row < state.range(0); ++row) instance.rows.set->append();
    arrangeRows(instance);
    // Two fields in a row give two children for each row: 1,000 rows make 2,000 the number of the
    // last child.
    const int last = static_cast<int>(2 * state.range(0));
    for (auto _ : state) {
        VX_ACCESSIBLE all = {};
        VX_HANDLE child = 0, under = 0;
        KR_CreateOrvexAccessible(window, &all);
        if (all.table->get_accChild(all.object, last, &child) != 0 ||
            all.table->accHitTest(all.object, 20, 60, &under) != 0)
            state.SkipWithError("there is no such child");
        for (const VX_HANDLE each : {child, under, all.object}) all.table->Release(each);
    }
    vxDestroyWindow(window);
}
BENCHMARK(askReport)->Arg(1000)->Arg(1000000)->Unit(benchmark::kMicrosecond);

}  // namespace
