// How long users and programs wait for work on many rows, long documents, charts and pictures. In the same run, each
// case is compared with a simple way to do the same work. "ratio" is how many times as long our way takes.
#include "bench/duration.h"
#include "bench/memory.h"
#include "engine/data/data.h"
#include "engine/export/save_as.h"
#include "engine/model/life.h"
#include "engine/print/print_job.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/import.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/pictures/pictures.h"
#include "platform/print/print.h"
#include "platform/text/unicode.h"
#include "platform/windows/window.h"

#include <benchmark/benchmark.h>
#include <cairo.h>
#include <libxml/xmlreader.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <unordered_map>

namespace {

// The order of the columns gives the numbers that the benchmarks use: 1 is id, 2 is city, 3 is
// kind and 4 is price. Only the price has a control here. Each benchmark appends the objects and
// properties that it needs to this definition.
constexpr char16_t table[] =
    uR"(release 10; orvex(units=1) detail(height=20) table(column=(type=long name=id dbname="id") )"
    uR"(column=(type=char(20) name=city dbname="city") column=(type=char(20) name=kind dbname="kind") )"
    uR"(column=(type=number name=price dbname="price")) )"
    uR"(column(name=price band=detail id=4 x="0" y="0" width="90" height="18") )";

// Compiles the table with more objects, shows it as a child of a frame window and fills it with
// rows. The empty window is painted first. The rows come afterwards, and their first painting is
// left to the benchmark, which can measure it or keep it out of the time. The frame lives as long
// as this object, which therefore can't be copied.
class ShownReport {
public:
    explicit ShownReport(std::u16string_view more, int rows, int width = 900, int height = 700) {
        orvexStandAlone();
        const VX_HANDLE report = vxCompile((table + std::u16string(more)).c_str(), nullptr, nullptr, nullptr);
        frame_ = vxMakeWindow(u"", width, height, vxDefaultProcedure);
        constexpr std::uint32_t childWithBars = 0x50300000;
        window = vxCreateWindow(nullptr, nullptr, childWithBars, 0, 0, width, height, frame_, 1, nullptr, report);
        showWindow(topLevelOf(window));
        updateWindow(window);
        for (int i = 0; i < rows; ++i) {
            // Rows are stored directly in the row set, without a call through the window for each
            // value. That keeps the filling short, but the report must be told once at the end
            // that its rows have changed.
            RowSet& set = *instance().rows.set;
            const RowId row = set.append();
            set.store(row, 1, double(i));
            // A hundred rows in succession share a city, and after 997 cities the names start
            // again. Rows 0 to 99 are in City 0, and so are rows 99,700 to 99,799.
            set.store(row, 2, named(u"City ", i / 100 % 997));
            set.store(row, 3, named(u"Kind ", i % 7));
            // The prices look random but are the same in each run. Row 1 gets 856 and row 2 gets
            // 703. The product is computed in 64 bits because it exceeds an int in reports with a
            // million rows.
            set.store(row, 4, double(i * 7919LL % 1009));
        }
        tellRowsChanged(instance());
    }
    ~ShownReport() { vxDestroyWindow(frame_); }
    ShownReport(const ShownReport&) = delete;
    ShownReport& operator=(const ShownReport&) = delete;

    // The instance is looked up by its window at each call. It can be changed even through a
    // constant ShownReport, which the benchmarks use to store rows.
    VX_INSTANCE& instance() const { return *reportIn(window); }
    VX_HANDLE window = 0;

private:
    static Text named(std::u16string name, int number) {
        appendNumber(name, number);
        return Text(name);
    }
    VX_HANDLE frame_ = 0;
};

// Both times are in seconds. Ours becomes the time of the iteration, and the simple way appears
// only in the ratio: 0.3 against 0.1 seconds gives 3.
void compare(benchmark::State& state, double ours, double plain) {
    state.SetIterationTime(ours);
    state.counters["ratio"] = ours / plain;
}
// Manual time keeps the preparation and the simple way, which run in the same loop, out of the
// result. One iteration is enough, and often it must be one: setting the same price a second time
// would change nothing. The macro ends without a semicolon so that arguments can be added.
#define WAITING(...) BENCHMARK(__VA_ARGS__)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond)
#define WAITING_CAPTURE(...) \
    BENCHMARK_CAPTURE(__VA_ARGS__)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond)

// A program sets prices in a report whose groups are sorted by their totals. This is compared with setting prices in an
// array and sorting the cities at the end.
void pricesOfSortedGroups(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    const bool draws = state.range(1) != 0;
    const ShownReport report(
        uR"(group(level=1 header.height=20 trailer.height=0 by=("city") sort="sum(price for group 1) D"))", 100'000);
    // Painting now keeps the first layout of the 100,000 rows out of the measured time.
    updateWindow(report.window);
    // The factor differs from the one in ShownReport, so nearly all rows get a price that they
    // didn't have before. A price that stays the same could cost less.
    const auto priceOf = [](int row) { return double((row + 1) * 104729LL % 1009); };
    for (auto _ : state) {
        std::vector<double> prices(100'000);
        const double plain = workFor([&] {
            for (int row = 0; row < count; ++row) prices[row] = priceOf(row);
            std::unordered_map<int, double> sums;
            // The division is the one by which ShownReport names its cities, so these sums belong
            // to the same groups as those in the report.
            for (std::size_t row = 0; row < prices.size(); ++row) sums[int(row / 100 % 997)] += prices[row];
            std::vector<std::pair<double, int>> order;
            // Sums are negated so that an ascending sort puts the highest first, as the D in the
            // report's sort does. Sums of 500 and 700 become -500 and -700, and -700 comes first.
            for (const auto& [city, sum] : sums) order.emplace_back(-sum, city);
            std::ranges::sort(order);
            benchmark::DoNotOptimize(order);
        });
        compare(state, workFor([&] {
                    // Redraw is turned on again before the window is updated, so that the painting
                    // of the newly sorted groups is part of the time in both cases.
                    if (!draws) setRedraw(report.window, false);
                    for (int row = 1; row <= count; ++row) {
                        const double price = priceOf(row);
                        // Rows are counted from one here. A negative result is a failure, and the
                        // run is aborted because a call that did nothing would look fast.
                        if (vxSetItemDouble(report.window, row, 4, &price) < 0) std::abort();
                    }
                    if (!draws) setRedraw(report.window, true);
                    updateWindow(report.window);
                }),
                plain);
    }
}
WAITING(pricesOfSortedGroups)->ArgNames({"rows", "redraw"})->Args({100, 1})->Args({500, 0})->Args({100'000, 0});

// A program fills a report row by row, while no window shows it. The groups of the report are sorted by their totals.
// This is compared with appending rows to an array.
void fillSortedGroups(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    for (auto _ : state) {
        const VX_HANDLE report =
            vxCompile((table + std::u16string(uR"(group(level=1 header.height=20 trailer.height=0 by=("city") )"
                                              uR"(sort="sum(price for group 1) D"))"))
                          .c_str(),
                      nullptr, nullptr, nullptr);
        // There is no window that could make an instance for this report, so it is made here,
        // before the first row is inserted.
        vxInstanceInit(report);
        struct Row {
            double id, price;
            std::u16string city;
        };
        const double plain = workFor([&] {
            std::vector<Row> rows;
            for (int i = 0; i < count; ++i) rows.push_back({double(i), double(i % 1009), u"City"});
            benchmark::DoNotOptimize(rows);
        });
        compare(state, workFor([&] {
                    for (int i = 0; i < count; ++i) {
                        // Row 0 asks for a new row at the end. The check below relies on this: the
                        // first call must return 1, the second 2, and so on.
                        const int row = vxOpInsertRow(report, 0, 0);
                        const double id = i, price = i % 1009;
                        // The letter changes after 50 rows and returns to A after 1300. From then
                        // on, new rows belong to cities that already exist, so their groups aren't
                        // next to each other in the order of insertion.
                        const std::u16string city = u"City " + std::u16string(1, char16_t(u'A' + i / 50 % 26));
                        if (row != i + 1 || vxSetItemDouble(report, row, 1, &id) < 0 ||
                            vxSetItemString(report, row, 2, city.c_str()) < 0 ||
                            vxSetItemDouble(report, row, 4, &price) < 0)
                            std::abort();
                    }
                }),
                plain);
        // The report was made in this iteration and no window owns it, so it is freed here,
        // outside the measured time.
        vxFree(report);
    }
}
WAITING(fillSortedGroups)->Arg(2000)->Arg(50'000)->Arg(100'000);

// Shows a chart of many points, and shows it again after one of them has changed. This is compared with a line that
// cairo draws through the highest and the lowest point of each column of pixels.
void crowdedChart(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0)), type = static_cast<int>(state.range(1));
    // The quotation mark after graphtype stays open until the number has been added. The text that
    // follows in the next statement closes it.
    std::u16string chart = u"header(height=400) graph(name=chart band=header graphtype=\"";
    appendNumber(chart, type);
    const ShownReport report(
        chart + u"\" category=\"id\" values=\"price\" x=\"0\" y=\"0\" width=\"880\" height=\"390\")", count);
    for (auto _ : state) {
        cairo_surface_t* const surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 880, 390);
        const double plain = workFor([&] {
            cairo_t* const context = cairo_create(surface);
            // In cairo, y grows downwards, so the lowest point has the greatest y. Therefore low
            // starts at 0 and rises, while high starts at 390 and falls. With at least 50,000
            // points for 880 columns, each column gets some points.
            struct Reach {
                double low = 0, high = 390;
            };
            std::vector<Reach> columns(880);
            for (int i = 0; i < count; ++i) {
                Reach& column = columns[std::size_t(880LL * i / count)];
                const double y = 390.0 * double(i * 7919LL % 1009) / 1009;
                column = {std::max(column.low, y), std::min(column.high, y)};
            }
            for (std::size_t x = 0; x < columns.size(); ++x) {
                // The first call has no current point, and cairo then treats it as a move. All
                // later calls join the columns into one line, which is stroked once.
                cairo_line_to(context, double(x), columns[x].low);
                cairo_line_to(context, double(x), columns[x].high);
            }
            cairo_stroke(context);
            cairo_destroy(context);
        });
        cairo_surface_destroy(surface);
        // The order of the three updates matters. The first one paints the rows that ShownReport
        // has just added, the second paints again with nothing changed, and the third follows a
        // changed price. The counters are in milliseconds, hence the factor 1000. The ratio is
        // that of the third.
        state.counters["first"] = 1000 * workFor([&] { updateWindow(report.window); });
        invalidate(report.window);  // as when the user scrolls back to the chart
        state.counters["again"] = 1000 * workFor([&] { updateWindow(report.window); });
        const double price = 5;
        // The third row had the price 703, so 5 is a real change.
        if (vxSetItemDouble(report.window, 3, 4, &price) < 0) std::abort();
        compare(state, workFor([&] { updateWindow(report.window); }), plain);
    }
}
WAITING(crowdedChart)
    ->ArgNames({"points", "type"})
    ->Args({50'000, 12})
    ->Args({100'000, 12})
    ->Args({100'000, 1})
    ->Args({100'000, 7})
    ->Args({100'000, 14});

// Shows a chart again after one price has changed. The chart has the sums of all prices by city and kind. This is
// compared with adding up the prices in a hash table.
void countedChart(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    // The second part needs its own delimiter because it contains a parenthesis followed by a
    // quotation mark, after "for graph", which would end a plain raw string too early.
    const ShownReport report(
        uR"(header(height=300) graph(name=chart band=header graphtype="7" category="city" series="kind" )"
        uR"_(values="sum(price for graph)" x="0" y="0" width="880" height="290"))_",
        count);
    updateWindow(report.window);
    const RowSet& rows = *report.instance().rows.set;
    for (auto _ : state) {
        const double plain = workFor([&] {
            std::unordered_map<std::u16string, double> sums;
            // City and kind together form the key, as each pair has its own sum in the chart. With
            // 997 cities and 7 kinds there are 6979 sums, and the price that changes below belongs
            // to just one of them.
            for (const RowId row : rows.rows())
                sums[std::u16string(rows.text(row, 2)) + std::u16string(rows.text(row, 3))] += rows.number(row, 4);
            benchmark::DoNotOptimize(sums);
        });
        const double price = 5;
        if (vxSetItemDouble(report.window, 3, 4, &price) < 0) std::abort();
        compare(state, workFor([&] { updateWindow(report.window); }), plain);
    }
}
WAITING(countedChart)->Arg(500'000)->Arg(1'000'000);

// Shows the last rows of a report whose rows are as high as their texts. This is compared with showing rows in the
// middle, where the heights are estimated.
void endOfRows(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    for (auto _ : state) {
        // The report is made anew in each iteration, so that no heights found while scrolling to
        // the end before can help. It starts without rows, because the loop below stores its own
        // texts. These are too wide for a column of 40 and need several lines.
        const ShownReport report(
            uR"(column(name=city band=detail id=2 x="100" y="0" width="40" height="18" height.autosize=yes))", 0);
        if (vxModify(report.window, u"orvex.detail.height.autosize=yes")) std::abort();
        RowSet& rows = *report.instance().rows.set;
        for (int row = 0; row < count; ++row) rows.store(rows.append(), 2, Text(u"a customer who needs some lines"));
        tellRowsChanged(report.instance());
        updateWindow(report.window);
        // Scrolling and painting are measured together, so it doesn't matter in which of the two
        // the heights are found.
        const auto show = [&](ScrollTo where, int position) {
            return workFor([&] {
                scrollDown(report.instance(), where, position);
                updateWindow(report.window);
            });
        };
        // The middle must be shown first. After a jump to the end, heights might already be known
        // that are meant to be estimated here.
        const double plain = show(ScrollTo::position, 2000);
        compare(state, show(ScrollTo::last, 0), plain);
    }
}
WAITING(endOfRows)->Arg(100'000)->Arg(200'000);

// Names a file in the temporary directory and removes it at the end of its own life. It doesn't
// create the file. An object declared before a report outlives it, so the file is there as long as
// the report may read it.
struct TemporaryPath {
    explicit TemporaryPath(const char* name) : path(std::filesystem::temp_directory_path() / name) {}
    ~TemporaryPath() { std::filesystem::remove(path); }
    const std::string path;
};

// Repaints a window with photographs. This is compared with copying pictures of the size in which the photographs are
// shown.
void photographs(benchmark::State& state) {
    const int side = static_cast<int>(state.range(0));
    Bitmap picture(side, side, pixelOf(white));
    picture.opaque = true;
    // The paths are held by pointers because a growing vector would copy the objects themselves
    // and destroy the old ones, and that would remove files that are still needed.
    std::vector<std::unique_ptr<TemporaryPath>> files;
    std::u16string objects;
    for (int i = 0; i < 5; ++i) {
        const std::string name = "orvex-bench" + std::to_string(i) + ".png";
        files.push_back(std::make_unique<TemporaryPath>(name.c_str()));
        if (!savePicture(picture, files.back()->path)) std::abort();
        objects +=
            u" bitmap(band=detail filename=\"" + std::u16string(fromUtf8(files.back()->path).view()) + u"\" x=\"";
        // The pictures are 140 wide and start at 0, 150, 300, 450 and 600, so all five fit into
        // the window side by side.
        appendNumber(objects, i * 150);
        objects += u"\" y=\"0\" width=\"140\" height=\"140\")";
    }
    const ShownReport report(objects, 1);
    // The table has a detail height of 20, which would cut off pictures that are 140 high.
    if (vxModify(report.window, u"orvex.detail.height=150")) std::abort();
    updateWindow(report.window);
    for (auto _ : state) {
        const double plain = workFor([&] {
            PixelSurface surface({900, 700});
            DeviceContext device(surface);
            for (int i = 0; i < 5; ++i) device.draw(scaled(picture, {1, 1}), Rect{i * 150, 0, i * 150 + 140, 140});
        });
        // The window has been painted already, so without this there would be nothing to repaint.
        invalidate(report.window);
        compare(state, workFor([&] { updateWindow(report.window); }), plain);
    }
}
WAITING(photographs)->Arg(1000)->Arg(2000);

// Prints a text over many pages, or columns over many pages side by side, or a chain of fields in which each one uses
// the previous one. This is compared with printing one word for each line or field without a report.
enum Printed { longText, manyColumns, chainedFields };
void printed(benchmark::State& state, Printed what) {
    const int count = static_cast<int>(state.range(0)), rows = what == longText ? 1 : 200;
    std::u16string objects;
    const auto add = [&](std::u16string_view text) { objects += text; };
    if (what == longText) add(uR"(column(band=detail id=2 x="100" y="0" width="400" height="18" height.autosize=yes))");
    // The long text has its single column from above and needs no fields, so the loop doesn't run
    // for it.
    for (int i = 0; what != longText && i < count; ++i) {
        add(uR"( compute(band=detail y="0" width="60" height="18" name=f)");
        appendNumber(objects, i);
        add(u" x=\"");
        // Many columns go on to the right: 200 of them are 12,400 wide and need several pages.
        // Chained fields return to the left after ten, as their cost is in the expressions and not
        // in the width.
        appendNumber(objects, what == manyColumns ? i * 62 : i % 10 * 62);
        add(u"\" expression=\"");
        // The first field shows the id, and each later one adds 1 to the field before it. f3 is
        // "f2 + 1", which gives id + 3, so the last of 200 fields depends on all the others.
        if (what == chainedFields && i > 0) appendNumber(objects += u"f", i - 1);
        add(what == chainedFields && i > 0 ? u" + 1\")" : u"id\")");
    }
    const ShownReport report(objects, rows);
    if (what == longText) {
        if (vxModify(report.window, u"orvex.detail.height.autosize=yes")) std::abort();
        std::u16string text;
        for (int line = 0; line < count; ++line) text += u"a line of a long text\n";
        if (vxSetItemString(report.window, 1, 2, text.c_str()) < 0) std::abort();
    }
    const TemporaryPath file("orvex-bench.pdf");
    const Text name = fromUtf8(file.path);
    for (auto _ : state) {
        // The printer is opened and closed inside the measured function, so finishing the file is
        // part of the time. The simple way does the same and writes to the same path afterwards.
        const double ours = workFor([&] {
            const auto printer = openPrinter({.fileName = name});
            if (vxPrintJob(report.instance(), {.printer = printer.get()}) != Status::ok) std::abort();
        });
        compare(state, ours, workFor([&] {
                    const auto printer = openPrinter({.fileName = name});
                    printer->startDocument(u"plain");
                    constexpr int onPage = 500;
                    for (int word = 0; word < rows * count; ++word) {
                        if (word % onPage == 0) printer->startPage();
                        // Ten words stand in a line and fifty lines on a page. Word 499 is at 1800
                        // across and 2450 down, and word 500 starts the next page at the top left.
                        drawLine(printer->device(), {word % 10 * 200, word / 10 % 50 * 50}, u"word");
                        if (word % onPage == onPage - 1) printer->endPage();
                    }
                    printer->endPage();
                    printer->endDocument();
                }));
    }
}
#define PRINTED(what) \
    BENCHMARK_CAPTURE(printed, what, what)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond)
PRINTED(longText)->Arg(16'000)->Arg(32'000);
PRINTED(manyColumns)->Arg(200)->Arg(400);
PRINTED(chainedFields)->Arg(200)->Arg(400);

// Generates a web page with very many columns. This is compared with writing its cells one by one.
void widePage(benchmark::State& state) {
    const int columns = static_cast<int>(state.range(0));
    std::u16string texts;
    for (int i = 0; i < columns; ++i) {
        texts += u" text(band=detail text=\"a\" y=\"0\" width=\"62\" height=\"18\" x=\"";
        appendNumber(texts, i * 62);
        texts += u"\")";
    }
    // Ten rows are enough because the width is what grows here. The simple way writes the same ten
    // rows of cells.
    const ShownReport report(texts, 10);
    for (auto _ : state) {
        const double plain = workFor([&] {
            std::u16string page;
            for (int row = 0; row < 10; ++row)
                for (int i = 0; i < columns; ++i) page += uR"(<td style="text-align: left">a</td>)";
            benchmark::DoNotOptimize(page);
        });
        compare(state, workFor([&] { benchmark::DoNotOptimize(vxDescribe(report.window, u"orvex.data.html")); }),
                plain);
    }
}
WAITING(widePage)->Arg(200)->Arg(400)->Arg(800);

std::string contentOf(const std::string& path) {
    // The file is opened as binary so that line ends stay as they are. A file that can't be opened
    // gives an empty string.
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Imports an XML document of many rows, in the order of the columns or by the names in a template. This is compared
// with only parsing the document.
void importDocument(benchmark::State& state) {
    const TemporaryPath file("orvex-bench.xml");
    const int count = static_cast<int>(state.range(0));
    {
        // The stream lives in a block of its own. Leaving the block writes out what is still
        // buffered and closes the file, which must happen before anything reads it.
        std::ofstream text(file.path);
        text << "<rows>";
        for (int i = 0; i < count; ++i)
            text << "<row><id>" << i << "</id><city>City</city><kind>Kind</kind><price>1.5</price></row>\n";
        text << "</rows>";
    }
    // Without a template, values go to the columns by position, so the elements in the file have
    // the order of the table: id, city, kind, price. The template names the column for each
    // element instead.
    const ShownReport report(state.range(1)
                                 ? uR"(export.xml(template=(name="t" xml="<rows><row><id>id</id><city>city</city>)"
                                   u"<kind>kind</kind><price>price</price></row></rows>\")) "
                                   uR"(import.xml(usetemplate="t"))"
                                 : u"",
                             0);
    for (auto _ : state) {
        const double plain = workFor([&] {
            xmlTextReader* const reader = xmlReaderForFile(file.path.c_str(), nullptr, 0);
            while (xmlTextReaderRead(reader) == 1) benchmark::DoNotOptimize(xmlTextReaderConstValue(reader));
            xmlFreeTextReader(reader);
        });
        // The request holds a pointer to the characters of this text, so the text must live until
        // the import has returned.
        const Text name = fromUtf8(file.path);
        const VX_IMPORT_REQUEST request = {name.c_str(), VX_IMPORT_FROM_FILE | VX_IMPORT_XML};
        double ours = 0;
        // peakOf returns the memory and not the time, so the inner function stores the time in a
        // variable outside. Both numbers come from the same import.
        state.counters["MB"] = peakOf([&] {
            ours = workFor([&] {
                if (vxOpImportFile(report.window, &request) != count) std::abort();
            });
            return true;
        });
        compare(state, ours, plain);
    }
}
WAITING(importDocument)->ArgNames({"rows", "template"})->ArgsProduct({{100'000, 200'000}, {0, 1}});

// Saves many rows as formatting objects. This is compared with writing the same text line by line.
void formattingObjects(benchmark::State& state) {
    const TemporaryPath file("orvex-bench.fo"), copy("orvex-bench-copy.fo");
    const ShownReport report(uR"(column(name=city band=detail id=2 x="100" y="0" width="90" height="18"))",
                             static_cast<int>(state.range(0)));
    for (auto _ : state) {
        constexpr int format = 18, utf8 = 4;
        const double ours = workFor([&] {
            if (!vxSaveAsInstance(report.instance(), {fromUtf8(file.path), format, utf8})) std::abort();
        });
        // The saved file is read back outside both measurements, so that the simple way writes
        // exactly the same bytes.
        const std::string text = contentOf(file.path);
        compare(state, ours, workFor([&] {
                    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> to(std::fopen(copy.path.c_str(), "wb"),
                                                                             std::fclose);
                    for (std::size_t from = 0; from < text.size();) {
                        // When no line end is left, find returns the greatest size, and adding 1
                        // makes it 0. An end of 0 thus means the rest of the text. For "ab\ncd",
                        // the first piece has three bytes and the second, found with end 0, has
                        // two.
                        const std::size_t end = std::min(text.size(), text.find('\n', from) + 1);
                        std::fwrite(text.data() + from, 1, (end ? end : text.size()) - from, to.get());
                        from = end ? end : text.size();
                    }
                }));
    }
}
WAITING(formattingObjects)->Arg(10'000)->Arg(20'000);

// Loads a stored report with its rows. This is compared with reading its file once.
void storedReport(benchmark::State& state) {
    const TemporaryPath file("orvex-bench.vxr");
    const Text name = fromUtf8(file.path);
    {
        const ShownReport report(u"", static_cast<int>(state.range(0)));
        // The definition is saved first, and the rows are then added under the same name. The
        // report is destroyed at the end of this block, before loading is measured.
        if (vxSaveFile(name.c_str(), table, report.window) < 0 || vxSaveData(name.c_str(), report.window) < 0)
            std::abort();
    }
    for (auto _ : state) {
        const double plain = workFor([&] {
            std::ifstream from(file.path, std::ios::binary);
            std::string bytes(std::filesystem::file_size(file.path), '\0');
            from.read(bytes.data(), std::ssize(bytes));
            benchmark::DoNotOptimize(bytes);
        });
        // The handle is declared outside the measured function because the rows are counted and
        // the report is freed after the time has been taken.
        VX_HANDLE report = 0;
        state.counters["MB"] = double(std::filesystem::file_size(file.path)) / 1e6;
        compare(state, workFor([&] {
                    report = vxLoadFile(name.c_str(), nullptr);
                    vxInstanceInit(report);
                    if (vxLoadData(name.c_str(), report) < 0) std::abort();
                }),
                plain);
        if (findInstance(report)->rows.set->count() != state.range(0)) state.SkipWithError("rows are missing");
        vxFree(report);
    }
}
WAITING(storedReport)->Arg(500'000)->Arg(1'000'000);

// A program deletes every second row. This is compared with copying the other rows.
void everySecondRow(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    for (auto _ : state) {
        // Deleting uses up the rows, so each iteration needs a new report.
        const ShownReport report(u"", count);
        const auto all = report.instance().rows.set->rows();
        const double plain = workFor([&] {
            std::vector<RowId> left;
            // Starting at index 1 keeps the second, fourth and sixth row, which are the rows that
            // remain in the report after the deletions below.
            for (std::size_t i = 1; i < all.size(); i += 2) left.push_back(all[i]);
            benchmark::DoNotOptimize(left);
        });
        setRedraw(report.window, false);
        compare(state, workFor([&] {
                    // Each deletion moves the later rows up by one, so counting by one removes
                    // every second row. After row 1 is gone, the old row 3 is row 2 and goes next.
                    for (int row = 1; row <= count / 2; ++row)
                        if (vxOpDeleteRow(report.window, row) < 0) std::abort();
                }),
                plain);
    }
}
WAITING(everySecondRow)->Arg(500'000)->Arg(1'000'000);

// Filters rows by one column after sorting them by another. Only the filter is measured. Rows on disk are compared with
// rows in memory.
void rowsOnDisk(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    // Each call builds its own report, so the two measurements share no rows, and it doesn't
    // matter which of them runs first. The storage mode is set before sorting, so that the sort
    // already works in that mode.
    const auto filter = [&](bool onDisk) {
        const ShownReport report(u"", count);
        vxSetStorageMode(report.instance(), onDisk);
        // Prices repeat after 1009 rows, so sorting by them brings together rows that were stored
        // far apart. The filter then meets the ids in a scattered order.
        if (vxOpSetSort(report.window, u"price A") != 1 || vxOpSort(report.window) < 0) std::abort();
        return workFor([&] {
            // Setting a sort succeeds with 1, but setting a filter succeeds with 0. The filter
            // drops just the eight rows with ids 0 to 7, so nearly all rows are kept.
            if (vxOpSetFilter(report.window, u"id > 7") != 0 || vxOpFilter(report.window) < 0) std::abort();
        });
    };
    for (auto _ : state) compare(state, filter(true), filter(false));
}
WAITING(rowsOnDisk)->Arg(500'000)->Arg(1'000'000);

// Changes one price in a report with a total of all rows. Some totals, such as the mode, are usually computed by
// sorting the values, so the time is compared with that for sorting a copy of the prices.
void changedTotal(benchmark::State& state, const char16_t* total) {
    const int count = static_cast<int>(state.range(0));
    const ShownReport report(u"compute(name=total band=detail expression=\"" + std::u16string(total) +
                                 u"\" x=\"100\" y=\"0\" width=\"90\" height=\"18\")",
                             0);
    RowSet& rows = *report.instance().rows.set;
    // The divisor is a prime above the greatest count, so no two rows start with the same price.
    // That is the hardest case for counting distinct values. Dividing by 8 gives fractions that a
    // double holds exactly.
    for (int i = 0; i < count; ++i) rows.store(rows.append(), 4, double(i * 7919LL % 1'000'003) / 8);
    tellRowsChanged(report.instance());
    updateWindow(report.window);
    for (auto _ : state) {
        std::vector<double> prices(static_cast<std::size_t>(count));
        // Prices are copied before the clock starts, so the simple way is charged for sorting
        // alone.
        rows.read(4, rows.rows(), prices);
        const double plain = workFor([&] { std::ranges::sort(prices); });
        const double price = 5;
        if (vxSetItemDouble(report.window, 3, 4, &price) < 0) std::abort();
        compare(state, workFor([&] { updateWindow(report.window); }), plain);
    }
}
#define TOTAL(name, expression) WAITING_CAPTURE(changedTotal, name, expression)->Arg(500'000)->Arg(1'000'000)
// A change in the third row alters the running total of that row and of all rows after it, while
// the other three expressions give one value for all rows.
TOTAL(running, u"cumulativesum(price for all)");
TOTAL(mode, u"mode(price for all)");
TOTAL(large, u"large(price, price, 3 for all)");
TOTAL(distinct, u"count(price for all distinct)");

}  // namespace
