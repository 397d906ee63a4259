// What lists, logos, photographs and filters cost, compared with simpler work, such as printing the same pages without
// a logo. "ratio" is how many times as long the work takes as the simpler one. For metafiles, it is how many times as
// large the file is.
#include "bench/duration.h"
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/library.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/pictures/pictures.h"
#include "platform/text/unicode.h"
#include "platform/windows/window.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <limits>
#include <string>

namespace {

// The folder for the files of this program
class Folder {
public:
    Folder() { std::filesystem::create_directories(path_); }
    // Takes the reports, pictures, database and output files with it, so the benchmarks need not
    // remove them one by one.
    ~Folder() { std::filesystem::remove_all(path_); }
    // A copy would remove the folder in its destructor while the other object still hands out
    // paths in it.
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;

    std::filesystem::path file(const std::string& name) const { return path_ / name; }
    // Returns the path of a generated picture. It is drawn and saved on the first request, and
    // later requests find the file, so repeated iterations don't pay for it again.
    std::filesystem::path photograph(int width, int height, int number = 0) const {
        const auto path = file(std::to_string(width) + "-" + std::to_string(number) + ".png");
        if (std::filesystem::exists(path)) return path;
        Bitmap picture(width, height, pixelOf(white));
        picture.opaque = true;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                picture.row(y)[x] = pixelOf(Color((x * 255 / width) << 8 | (y * 255 / height) | number << 16));
        // A failed preparation ends the program, because a time measured without the picture would
        // mean nothing.
        if (!savePicture(picture, path)) std::abort();
        return path;
    }

private:
    const std::filesystem::path path_ = std::filesystem::temp_directory_path() / "orvex-bench-paper";
};
const Folder& folder() {
    // Made at the first call and destroyed at the end of the program, so the folder outlives the
    // reports made within the benchmarks.
    static const Folder only;
    return only;
}

// Puts a path into the quoted form that report definitions and modify statements use. Nothing is
// escaped, so the path must not contain a double quote.
std::u16string quoted(const std::filesystem::path& path) { return u"\"" + path.u16string() + u"\""; }

// Owns a compiled report and the database connection it uses. The constructor does all that must
// come before retrieving: compile, set the library folder, connect, and attach the connection. It
// aborts if the definition doesn't compile, so benchmarks can use the handle without checking it.
class Report {
public:
    explicit Report(const std::u16string& definition) {
        orvexStandAlone();
        handle = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
        if (!handle || !vxInstanceInit(handle)) std::abort();
        // Joining an empty name gives the path of the folder itself, with a separator at its end.
        const std::u16string path = folder().file("").u16string();
        const char16_t* const folders[] = {path.c_str()};
        vxSetLibrary(handle, folders, 1);
        // The lists here make their rows within the query, so the database file needs no tables.
        // It goes away with the folder.
        transaction_ =
            vxTransConnect(u"SQLite", u"", u"", u"", folder().file("x.db").u16string().c_str(), u"", u"", u"");
        vxSetTrans(handle, transaction_);
    }
    ~Report() {
        // The report goes first, because it was told to use this connection.
        vxFree(handle);
        vxTransDisconnect(transaction_);
    }
    // Returns only the time of printing. The file name is set before the clock starts, and the
    // same file is used for each print. A result other than null from vxModify is taken as a
    // failure.
    double print() const {
        const std::u16string file = u"orvex.print.filename=" + quoted(folder().file("printed.pdf"));
        if (vxModify(handle, file.c_str())) std::abort();
        return workFor([&] {
            if (vxPrintObject(handle, 0, 0) < 0) std::abort();
        });
    }
    VX_HANDLE handle = 0;

private:
    VX_HANDLE transaction_ = 0;
};

// Reports our time as the time of the iteration; the simpler work shows up only in the ratio. With
// 3 seconds against 2 the ratio is 1.5.
void compare(benchmark::State& state, double ours, double plain) {
    state.SetIterationTime(ours);
    state.counters["ratio"] = ours / plain;
}
// The loop bodies also compile reports and run the simpler work, so the time is set by hand. One
// iteration is enough for work this long, and the ratio then belongs to exactly that run.
#define COMPARED(...) BENCHMARK(__VA_ARGS__)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond)

// Returns the definition of a list whose query counts from 1 to `rows`: for 3 it yields 1, 2 and
// 3. `more` is put behind the column, for further objects such as a logo.
std::u16string listOf(int rows, const std::u16string& more = {}) {
    const std::string count = std::to_string(rows);
    return u"release 10; orvex(units=1 print.paper.size=9) header(height=80) detail(height=18)"
           u" table(column=(type=long name=id dbname=\"id\") retrieve=\"with recursive n(i) as (select 1 union all "
           u"select i + 1"
           u" from n where i < " +
           std::u16string(count.begin(), count.end()) +
           u") select i as id from n\") column(band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\")" + more;
}

// Prints a long list within a composite report, compared with printing the list alone.
void listWithinSheet(benchmark::State& state) {
    const int rows = static_cast<int>(state.range(0));
    // Saved under the name that the composite report asks for, in the folder that Report sets as
    // its library. The stream is a temporary, so the file is closed before the loop starts.
    std::ofstream(folder().file("list.orvex")) << toUtf8(listOf(rows));
    for (auto _ : state) {
        const Report alone(listOf(rows));
        const double plain = workFor([&] { vxRetrieve(alone.handle, nullptr, 0); }) + alone.print();
        // This report has no query of its own. It names the list as a nested report, so its
        // retrieval time covers what the nested list needs.
        const Report sheet(
            u"release 10; orvex(units=1 processing=5 print.paper.size=9) detail(height=40 height.autosize=yes)"
            u" table(column=(type=char(1) name=none dbname=\"none\") unbound=\"yes\")"
            u" report(band=detail dataobject=\"list\" x=\"0\" y=\"4\" width=\"300\" height=\"20\" "
            u"height.autosize=yes)");
        const double ours = workFor([&] { vxRetrieve(sheet.handle, nullptr, 0); }) + sheet.print();
        compare(state, ours, plain);
    }
}
COMPARED(listWithinSheet)->Arg(100'000)->Arg(200'000);

// Prints 1,700 pages with a logo, compared with the same pages without it. The logo has more pixels than its area on
// the paper.
void logoOnEachPage(benchmark::State& state) {
    const int width = static_cast<int>(state.range(0));
    // The picture is twice as wide as high, like its area of 150 by 75. At a width of 1200, eight
    // pixels fall on one unit of the paper.
    const std::u16string logo = u" bitmap(band=header filename=" + quoted(folder().photograph(width, width / 2)) +
                                u" x=\"100\" y=\"0\" width=\"150\" height=\"75\")";
    for (auto _ : state) {
        // 85,000 rows at 50 per page make the 1,700 pages. Both reports are retrieved before
        // printing, so the ratio compares printing alone.
        const Report plain(listOf(85'000)), ours(listOf(85'000, logo));
        for (const Report* report : {&plain, &ours}) vxRetrieve(report->handle, nullptr, 0);
        const double without = plain.print();
        compare(state, ours.print(), without);
    }
}
COMPARED(logoOnEachPage)->Arg(1200)->Arg(2400);

// Retrieves a million rows, and filters them by match(). This is compared with filtering them by `like`.
void filterByMatch(benchmark::State& state) {
    // Builds the same report with another filter and times the retrieval, which includes the
    // filtering. Compiling stays outside the clock.
    const auto timeOf = [](const std::u16string& filter) {
        const Report report(
            u"release 10; orvex(units=1) detail(height=18) table(column=(type=char(20) name=note dbname=\"note\")"
            u" retrieve=\"with recursive n(i) as (select 1 union all select i + 1 from n where i < 1000000)"
            u" select 'Note ' || (i * 7919 % 1000003) || iif(i % 3, '', ' a') as note from n\" filter=\"" +
            filter + u"\") column(band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\")");
        return workFor([&] {
            // The filters are meant to let rows through, so a result below 1 stops the program
            // instead of giving a time for nothing.
            if (vxRetrieve(report.handle, nullptr, 0) < 1) std::abort();
        });
    };
    for (auto _ : state) {
        const double plain = timeOf(u"note like '%0%'");
        // The pattern wants digits at the end of the text. Row 1 is "Note 7919" and fits; row 3 is
        // "Note 23757 a" and doesn't, like every third row.
        compare(state, timeOf(u"match(note, '[0-9]+$')"), plain);
    }
}
COMPARED(filterByMatch);

// Returns the time for a click in a window that shows seven photographs of this size.
double clickAmong(int width, int height) {
    std::u16string rows = u" data(";
    // Each of the twenty rows gets a picture file of its own, so no two rows can share a loaded
    // picture by its path.
    for (int i = 0; i < 20; ++i) rows += (i ? u"," : u"") + quoted(folder().photograph(width, height, i));
    const VX_HANDLE report = vxCompile(
        (u"release 10; orvex(units=1) detail(height=90) table(column=(type=char(200) name=photo dbname=\"photo\"))"
         u" column(band=detail id=1 x=\"0\" y=\"0\" width=\"112\" height=\"84\" bitmapname=yes tabsequence=10)" +
         rows + u")")
            .c_str(),
        nullptr, nullptr, nullptr);
    const VX_HANDLE frame = vxMakeWindow(u"", 400, 630, vxDefaultProcedure);
    constexpr unsigned childWithBars = 0x50300000;
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, childWithBars, 0, 0, 400, 630, frame, 1, nullptr, report);
    vxShowWindow(frame, 1);
    // The first update comes before the clock starts, so its work isn't counted in a click.
    updateWindow(window);
    // Keeps the shortest of six clicks, which leaves out those slowed by other work on the
    // machine. The starting value is larger than any real time.
    double least = std::numeric_limits<double>::max();
    for (int click = 0; click < 6; ++click)
        least = std::min(least, workFor([&] {
                             // Rows are 90 high, so the clicks at 20, 110 and so on up to 470 each
                             // fall into another row, within its photograph.
                             orvexMouse(window, 20, click % 7 * 90 + 20, "click", 0);
                             // The whole window is marked and updated inside the clock, so the
                             // time covers repainting and not only the handling of the click.
                             invalidate(window);
                             updateWindow(window);
                         }));
    vxDestroyWindow(frame);
    return least;
}
void clickAmongPhotographs(benchmark::State& state) {
    const int width = static_cast<int>(state.range(0));
    // Needed here because clickAmong compiles its report directly, without the Report class that
    // makes this call elsewhere.
    orvexStandAlone();
    for (auto _ : state) {
        const double plain = clickAmong(1600, 1200);
        // All sizes keep the shape of 4 to 3, as with 2400 by 1800. A ratio near 1 means that a
        // click doesn't get slower with larger files.
        compare(state, clickAmong(width, width * 3 / 4), plain);
    }
}
COMPARED(clickAmongPhotographs)->Arg(2400)->Arg(4000)->Arg(6000);

// Returns the size of a metafile with twenty pictures, in bytes. `width` and `height` are the size of the picture
// files. The report shows each of these pictures with the same small size.
double metafileOf(int width, int height) {
    std::u16string definition =
        u"release 10; orvex(units=1) detail(height=1700) table(column=(type=long name=id dbname=\"id\")) data(1)";
    for (int i = 0; i < 20; ++i) {
        definition += u" bitmap(band=detail x=\"0\" width=\"112\" height=\"84\" filename=" +
                      quoted(folder().photograph(width, height, i)) + u" y=\"";
        // The pictures stand below one another, 85 apart. The last starts at 1615 and ends at
        // 1699, just within the detail height of 1700.
        appendNumber(definition, i * 85);
        definition += u"\")";
    }
    const Report report(definition);
    const auto file = folder().file("saved.emf");
    if (vxOpSaveAs(report.handle, file.u16string().c_str(), VX_SAVE_METAFILE, VX_ENCODING_UTF8) < 0) std::abort();
    // Each call saves to the same file, so the size is read before another call can replace it.
    return static_cast<double>(std::filesystem::file_size(file));
}
void metafileOfPhotographs(benchmark::State& state) {
    // Makes the large picture files in advance, so that the time below covers building the report
    // and saving it, not drawing the photographs.
    for (int i = 0; i < 20; ++i) folder().photograph(6000, 4000, i);
    for (auto _ : state) {
        double size = 0;
        state.SetIterationTime(workFor([&] { size = metafileOf(6000, 4000); }));
        state.counters["MB"] = size / 1e6;
        // 112 by 84 is the size at which the report shows the pictures. The ratio therefore tells
        // how much the additional pixels of the files add to the metafile.
        state.counters["ratio"] = size / metafileOf(112, 84);
    }
}
COMPARED(metafileOfPhotographs);

}  // namespace
