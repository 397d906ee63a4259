// Generating web pages of many rows, each with ten objects. A page of XML elements may take at most four times as long
// as one of HTML tags, and twice as many rows may take at most twice as long.
//
// If a field offers 20,000 entries, a page of 1,000 rows may take only a little longer than a simple loop that writes
// the list of entries once. The page may be at most twice as large as the list.
#include "engine/model/life.h"
#include "engine/web/html/generate.h"
#include "engine/web/xhtml/generate.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"

#include <benchmark/benchmark.h>

#include <filesystem>

namespace {

std::u16string definition(const std::filesystem::path& files) {
    std::u16string table, objects, steering;
    for (int column = 1; column <= 10; ++column) {
        std::u16string number;
        appendNumber(number, column);
        table += u" column=(type=char(20) name=c" + number + u" dbname=\"c" + number + u"\")";
        objects += u" column(name=c" + number + u" band=detail id=" + number + u" x=\"" + number +
                   uR"(0" y="2" width="90" height="18" tabsequence=)" + number + uR"(0 font.height="-9"))";
    }
    for (const char16_t* part : {u"cssgen", u"xmlgen", u"xsltgen", u"jsgen"})
        steering += std::u16string(part) + u"(publishpath=\"" + files.u16string() + u"\" resourcebase=\"/\")";
    return u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=22) summary(height=0) "
           u"footer(height=0)"
           u"table(" +
           table + u')' + objects + uR"_(htmlgen(browser="Mozilla/5.0 (X11; Linux)"))_" + steering;
}

template <class Make>
void makePage(benchmark::State& state, Make make) {
    const std::filesystem::path files = std::filesystem::temp_directory_path() / "bench_web_pages";
    std::filesystem::create_directories(files);
    const VX_HANDLE report = vxCompile(definition(files).c_str(), nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    VX_INSTANCE& instance = *findInstance(report);
    for (int row = 0; row < state.range(0); ++row) {
        const RowId id = instance.rows.set->append();
        for (int column = 1; column <= 10; ++column) instance.rows.set->store(id, column, Text(u"a text & more"));
    }
    for (auto _ : state)
        if (make(instance).empty()) state.SkipWithError("no page");
    state.SetItemsProcessed(state.iterations() * state.range(0));  // rows
    vxFree(report);
    std::filesystem::remove_all(files);
}

std::u16string tags(VX_INSTANCE& instance) { return vxGenerateHTMLTable(instance).body; }

#define PAGE(name, make) BENCHMARK_CAPTURE(makePage, name, make)->Arg(10000)->Arg(20000)->Unit(benchmark::kMillisecond)
PAGE(html, tags);
PAGE(xhtml, describeDataXHTML);
PAGE(xmlWeb, describeDataXMLWeb);

constexpr int entries = 20000;

// Returns the list that each field of a page without scripts would contain.
std::u16string optionsByHand() {
    std::u16string page;
    for (int entry = 0; entry < entries; ++entry) {
        appendNumber(page += u"<OPTION VALUE=\"", entry);
        appendNumber(page += u"\">Somewhere ", entry);
        page += u"\r\n";
    }
    return page;
}

void listByHand(benchmark::State& state) {
    std::size_t size = 0;
    for (auto _ : state) size = optionsByHand().size();
    state.counters["characters"] = static_cast<double>(size);
}
BENCHMARK(listByHand)->Unit(benchmark::kMillisecond);

void pageWithList(benchmark::State& state) {
    std::u16string values;
    for (int entry = 0; entry < entries; ++entry) {
        appendNumber(values += u"Somewhere ", entry);
        appendNumber(values += u'\t', entry);
        values += u'/';
    }
    const VX_HANDLE report = vxCompile(
        (u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=22) summary(height=0) "
         uR"(table(column=(type=long update=yes name=place dbname="place" values=")" +
         values +
         uR"(") update="x") column(name=place band=detail id=1 x="0" y="2" width="90" height="18" tabsequence=10)"
         uR"_( ddlb.limit=0) htmlgen(browser="Mozilla/5.0 (X11; Linux)"))_")
            .c_str(),
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    VX_INSTANCE& instance = *findInstance(report);
    for (int row = 0; row < state.range(0); ++row)
        instance.rows.set->store(instance.rows.set->append(), 1, static_cast<double>(row * 7));
    std::size_t size = 0;
    for (auto _ : state) size = tags(instance).size();
    state.counters["characters"] = static_cast<double>(size);
    vxFree(report);
}
BENCHMARK(pageWithList)->Arg(20)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
