// Opening a report and going to its last row must not cost more with more rows, as long as they are equal. Rows that
// are as high as their text are compared with measuring these texts alone.
#include "engine/data/data.h"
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
            instance.table->columns.push_back({.type = ColumnType::text});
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

void layOutAgainAfterAnEdit(benchmark::State& state) {
    Report report(10000);
    report.instance.detail.heightAutosize = true;
    for (const auto& object : report.instance.detail.objects) object->heightAutosize = true;
    RowSet& rows = *report.instance.rows.set;
    for (auto _ : state) {
        rows.edit(rows.rows()[5000], 1, Text(u"changed"));
        benchmark::DoNotOptimize(geometryOf(report.instance).totalHeight());
    }
}
BENCHMARK(layOutAgainAfterAnEdit)->Unit(benchmark::kMillisecond);

}  // namespace
