// Opening a report and going to its last row must not cost more with more rows, as long as they are equal. Rows that
// are as high as their text are compared with measuring these texts alone.
#include "engine/data/data.h"
#include "engine/expr/compile.h"
#include "engine/expr/symbols.h"
#include "engine/layout/autosize.h"
#include "engine/layout/looks.h"
#include "engine/layout/viewport.h"
#include "engine/model/life.h"
#include "engine/model/shapes.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

Attr number(int value, Units units = Units::none) {
    Attr attribute = Attr::make();
    attribute->root = Root::whole;
    attribute->units = units;
    attribute->literal = double(value);
    return attribute;
}

// Eight columns side by side, with texts that sometimes need two lines.
struct Report {
    explicit Report(int rowCount) {
        instance.units = DisplayUnits::pixels;
        instance.detail.height = 20;
        instance.table = std::make_unique<VX_TABLE>();
        for (int column = 1; column <= 8; ++column) {
            instance.table->columns.push_back({.name = column == 1 ? u"first" : u"", .type = ColumnType::text});
            auto object = std::make_unique<VX_GOB_COLUMN>();
            object->band = &instance.detail;
            object->column = column;
            object->x = number(100 * column, Units::across);
            object->y = number(2, Units::down);
            object->width = number(90, Units::across);
            object->height = number(16, Units::down);
            object->font.height = number(-9);
            instance.detail.objects.push_back(std::move(object));
        }
        startRows(instance);
        const Text texts[] = {u"Northwind", u"a text for two lines, no more", u"2024-02-29", u"1,250.00"};
        RowSet& rows = *instance.rows.set;
        for (int i = 0; i < rowCount; ++i) {
            const RowId row = rows.append();
            for (int column = 1; column <= 8; ++column) rows.store(row, column, texts[(i + column) % 4]);
        }
        vxLayoutBandsForClient(instance, 1000, 700);
    }

    VX_INSTANCE& instance = registerInstance(std::make_unique<VX_INSTANCE>());
    ~Report() { destroyInstance(instance); }
};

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

// With a million rows as with ten thousand: what an edit or a step of the scroll bar costs.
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

// The first time that a million rows in groups are laid out, against reading the column that they are grouped by.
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
