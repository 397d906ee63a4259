// Painting and printing a report, compared with only drawing its texts.
#include "bench/cairo_printer.h"
#include "bench/memory.h"
#include "bench/report.h"
#include "engine/paint/paint.h"
#include "engine/print/print_job.h"
#include "platform/print/print.h"

#include <benchmark/benchmark.h>

#include <filesystem>

namespace {

// Times painting a report into a 1000 by 700 surface and printing it to a PDF file. drawTexts is
// the baseline for both: it draws the same grid straight from the row set, at scale 1 for the
// window and at the printer's resolution for pages. printReport runs one body with either of the
// two opening functions of OutputFile and adds a memory figure to the time.
constexpr int rowsInWindow = 40, rowsOnPage = 50;

// Draws the texts of some rows directly with the platform layer.
void drawTexts(Report& report, DeviceContext& device, int firstRow, int rowCount, double scale) {
    const RowSet& rows = *report.instance.rows.set;
    // Positions are given for 96 dots per inch and cut to whole dots. With 600 dots per inch the
    // scale is 6.25, so 17 becomes 106.
    const auto at = [&](int position) { return static_cast<int>(position * scale); };
    device.setTextColor(black);
    device.setOpaque(false);
    for (int i = 0; i < rowCount; ++i)
        for (int column = 1; column <= 8; ++column) {
            // at(96) is the resolution itself, 600 at scale 6.25. The font is prepared again for
            // each text, so this cost belongs to the baseline.
            device.setFont(prepareFont({.face = u"Arial", .height = heightOfPoints(9, at(96))}, at(96)));
            const RowId row = rows.rows()[static_cast<std::size_t>(firstRow + i)];
            drawText(device, rows.text(row, column),
                     {at(100 * column), at(17 * i), at(100 * column + 90), at(17 * i + 16)},
                     textNoMnemonics | textSingleLine);
        }
}

void drawTextsOfWindow(benchmark::State& state) {
    Report report(rowsInWindow, 17);
    PixelSurface surface({1000, 700});
    DeviceContext device(surface);
    for (auto _ : state) {
        device.fill({0, 0, 1000, 700}, white);
        drawTexts(report, device, 0, rowsInWindow, 1);
    }
}
BENCHMARK(drawTextsOfWindow)->Unit(benchmark::kMicrosecond);

void paintWindow(benchmark::State& state) {
    Report report(rowsInWindow, 17);
    PixelSurface surface({1000, 700});
    DeviceContext device(surface);
    for (auto _ : state) vxPaint(report.instance, device);
}
BENCHMARK(paintWindow)->Unit(benchmark::kMicrosecond);

// A PDF file that is removed after the measurement

class OutputFile {
public:
    ~OutputFile() { std::filesystem::remove(path_); }
    std::unique_ptr<Printer> open() const {
        const std::u16string name = path_.u16string();
        return openPrinter({.fileName = Text(name)});
    }
    std::unique_ptr<Printer> openWithCairo() const {
        // The printer from open() lives only until the end of this statement. It lends its traits,
        // so that both kinds of printer work with the same device measurements.
        return std::make_unique<CairoPrinter>(open()->device().traits(), path_.string());
    }

private:
    const std::filesystem::path path_ = std::filesystem::temp_directory_path() / "orvex_bench.pdf";
};

void printTexts(benchmark::State& state) {
    const int pages = static_cast<int>(state.range(0));
    Report report(rowsOnPage * pages, 17);
    // Declared outside the loop, so the file is removed after the last printer is gone. The
    // iterations write to the same path.
    const OutputFile file;
    for (auto _ : state) {
        const auto printer = file.open();
        printer->startDocument(u"texts");
        for (int page = 0; page < pages; ++page) {
            printer->startPage();
            drawTexts(report, printer->device(), page * rowsOnPage, rowsOnPage,
                      printer->device().traits().dotsPerInchDown / 96.0);
            printer->endPage();
        }
        printer->endDocument();
    }
}
BENCHMARK(printTexts)->Arg(100)->Unit(benchmark::kMillisecond);

// Prints the same report with cairo's PDF pages or with our own.
void printReport(benchmark::State& state, std::unique_ptr<Printer> (OutputFile::*open)() const) {
    const int pages = static_cast<int>(state.range(0));
    Report report(rowsOnPage * pages, 17);
    const OutputFile file;
    // The report exists before the measurement starts, so its rows are not part of the peak.
    const double peak = peakOf([&] {
        for (auto _ : state) {
            const auto printer = (file.*open)();
            if (vxPrintJob(report.instance, {.printer = printer.get()}) != Status::ok)
                state.SkipWithError("not printed");
        }
        return true;
    });
    // The peak is in units of 1e6 bytes: 2 MB for 100 pages gives 20,000 bytes per page.
    state.counters["bytes_per_page"] = peak * 1e6 / pages;
}
// Two lengths tell fixed memory from memory that grows. A fixed amount per job gives a hundredth
// of the bytes per page at 10,000 pages, while growing memory keeps the figure level.
BENCHMARK_CAPTURE(printReport, withCairo, &OutputFile::openWithCairo)
    ->Arg(100)
    ->Arg(10000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(printReport, asOurs, &OutputFile::open)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
