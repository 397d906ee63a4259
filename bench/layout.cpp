// If all rows are equally high, opening a report and going to its last row must take the same time with a thousand rows
// and with a million. If rows are as high as their texts, laying them out is compared with only measuring these texts.
#include "bench/report.h"
#include "engine/expr/compile.h"
#include "engine/expr/symbols.h"
#include "engine/layout/dependencies.h"
#include "engine/layout/looks.h"
#include "engine/layout/viewport.h"

#include <benchmark/benchmark.h>

namespace {

void openAndJumpToLastRow(benchmark::State& state) {
    Report report(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        vxLayoutRows(report.instance);
        benchmark::DoNotOptimize(vxComputeVisibleRows(report.instance));
        LayoutTarget& target = targetOf(report.instance);
        target.scroll.y = geometryOf(report.instance).totalHeight() - 700;
        const RowsShown shown = vxComputeVisibleRows(report.instance);
        for (int row = shown.first; row <= shown.last; ++row) benchmark::DoNotOptimize(vxRowRect(report.instance, row));
    }
}
BENCHMARK(openAndJumpToLastRow)->Arg(1000)->Arg(1000000);

void measureTexts(benchmark::State& state) {
    Report report(10000);
    PixelSurface surface({1, 1});
    DeviceContext device(surface);
    const RowSet& rows = *report.instance.rows.set;
    for (auto _ : state) {
        device.setFont(fontOf(report.instance, as<VX_GOB_COLUMN>(report.instance.detail.objects[0].get())->font));
        for (const RowId row : rows.rows())
            for (int column = 1; column <= 8; ++column) {
                Rect area = {0, 0, 90, 0};
                benchmark::DoNotOptimize(
                    drawText(device, rows.text(row, column), area, textWordBreak | textNoMnemonics | textMeasureOnly));
            }
    }
}
BENCHMARK(measureTexts)->Unit(benchmark::kMillisecond);

void layOutRowsAsHighAsTheirTexts(benchmark::State& state) {
    Report report(10000);
    report.instance.detail.heightAutosize = true;
    for (const auto& object : report.instance.detail.objects) object->heightAutosize = true;
    for (auto _ : state) {
        vxLayoutRows(report.instance);
        benchmark::DoNotOptimize(geometryOf(report.instance).totalHeight());
    }
}
BENCHMARK(layOutRowsAsHighAsTheirTexts)->Unit(benchmark::kMillisecond);

// Makes the heights of the rows depend on their texts, or puts the rows into groups. In both cases, an edit or a step
// of the scroll bar must take no longer with a million rows than with ten thousand.
void letRowsDiffer(Report& report, bool inGroups) {
    if (!inGroups) {
        report.instance.detail.heightAutosize = true;
        for (const auto& object : report.instance.detail.objects) object->heightAutosize = true;
        return;
    }
    auto group = std::make_unique<VX_GROUP>();
    group->header.height = 30;
    report.instance.groups.push_back(std::move(group));
    vxBuildColumnNameTable(report.instance);
    report.instance.groups[0]->keys = {
        vxCompileExpr(symbolsOf(report.instance), u"first", Root::any, Written::expression).value};
}

// Lays out the rows that the window or the preview needs. The rows are as high as their texts.
void showRowsAsHighAsTheirTexts(benchmark::State& state) {
    Report report(static_cast<int>(state.range(0)));
    letRowsDiffer(report, false);
    if (state.range(1)) letRowsDiffer(report, true);
    report.instance.print.preview = state.range(2) != 0;
    for (auto _ : state) {
        vxLayoutRows(report.instance);
        benchmark::DoNotOptimize(vxComputeVisibleRows(report.instance));
        benchmark::DoNotOptimize(geometryOf(report.instance).likelyHeight());
    }
}
BENCHMARK(showRowsAsHighAsTheirTexts)
    ->ArgNames({"rows", "groups", "preview"})
    ->ArgsProduct({{1000, 1000000}, {0, 1}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

// Reads the column by which a million rows are grouped. layOutMillionRowsInGroups() is compared with this.
void readMillionKeys(benchmark::State& state) {
    Report report(1000000);
    const RowSet& rows = *report.instance.rows.set;
    std::vector<Text> keys(rows.rows().size());
    for (auto _ : state) {
        rows.read(1, rows.rows(), keys);
        int groups = 1;
        for (std::size_t i = 1; i < keys.size(); ++i) groups += keys[i] == keys[i - 1] ? 0 : 1;
        benchmark::DoNotOptimize(groups);
    }
}
BENCHMARK(readMillionKeys)->Unit(benchmark::kMillisecond);

void layOutMillionRowsInGroups(benchmark::State& state) {
    Report report(1000000);
    letRowsDiffer(report, true);
    for (auto _ : state) {
        vxRecalcAllAggregates(report.instance);
        vxLayoutRows(report.instance);
        benchmark::DoNotOptimize(geometryOf(report.instance).totalHeight());
    }
}
BENCHMARK(layOutMillionRowsInGroups)->Unit(benchmark::kMillisecond);

void layOutAgainAfterAnEdit(benchmark::State& state) {
    const int rowCount = static_cast<int>(state.range(0));
    Report report(rowCount);
    letRowsDiffer(report, state.range(1) != 0);
    RowSet& rows = *report.instance.rows.set;
    benchmark::DoNotOptimize(geometryOf(report.instance).totalHeight());
    for (int i = 0; auto _ : state) {
        rows.edit(rows.rows()[rowCount / 2], 2, Text(++i % 2 ? u"changed" : u"changed to a text for some more lines"));
        benchmark::DoNotOptimize(geometryOf(report.instance).totalHeight());
    }
}
BENCHMARK(layOutAgainAfterAnEdit)
    ->ArgNames({"rows", "groups"})
    ->ArgsProduct({{10000, 1000000}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);

// Inserts a row near the beginning of a million rows, and shows the window. For comparison, the second run also forms
// all groups and lays out all rows again.
void showOneRowMore(benchmark::State& state) {
    Report report(1000000);
    letRowsDiffer(report, true);
    report.instance.detail.heightAutosize = false;
    RowSet& rows = *report.instance.rows.set;
    for (auto _ : state) {
        rows.insert(RowBuffer::primary, 3);
        if (state.range(0)) {
            vxRecalcAllAggregates(report.instance);
            benchmark::DoNotOptimize(geometryOf(report.instance).totalHeight());
        }
        benchmark::DoNotOptimize(vxComputeVisibleRows(report.instance));
    }
}
BENCHMARK(showOneRowMore)->ArgName("all")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// Changes a value, and finds out what has to be repainted in the window.
void findWhatAnEditMakesOld(benchmark::State& state) {
    const int rowCount = static_cast<int>(state.range(0));
    Report report(rowCount);
    letRowsDiffer(report, true);
    RowSet& rows = *report.instance.rows.set;
    geometryOf(report.instance).painted();
    for (auto _ : state) {
        rows.edit(rows.rows()[5], 2, Text(u"changed"));
        if (vxRepaintDependents(report.instance, 2, 5).area.empty()) state.SkipWithError("nothing was found");
    }
}
BENCHMARK(findWhatAnEditMakesOld)->Arg(10000)->Arg(1000000)->Unit(benchmark::kMicrosecond);

void scroll(benchmark::State& state) {
    Report report(static_cast<int>(state.range(0)));
    letRowsDiffer(report, state.range(1) != 0);
    RowGeometry& rows = geometryOf(report.instance);
    const int end = rows.totalHeight();
    for (std::int64_t i = 0; auto _ : state) {
        rows.target.scroll.y = static_cast<int>(++i * 7919 * 1000 % end);
        const RowsShown shown = vxComputeVisibleRows(report.instance);
        for (int row = shown.first; row <= shown.last; ++row) benchmark::DoNotOptimize(vxRowRect(report.instance, row));
    }
}
BENCHMARK(scroll)->ArgNames({"rows", "groups"})->ArgsProduct({{10000, 1000000}, {0, 1}})->Unit(benchmark::kMicrosecond);

}  // namespace
