// Compiling and writing definitions. The cost of an object must not grow with the number of objects. For a report of 50
// objects, compiling may take at most four times as long as libxml2 needs for the same attributes in XML. Reading a
// report that is stored in binary form must be faster than compiling its definition.
#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "engine/storage/image/image.h"
#include "platform/text/unicode.h"

#include <benchmark/benchmark.h>
#include <libxml/parser.h>

#include <string>

namespace {

// Returns the objects of a typical form or list: labels, columns and fields. Each has a position, a font and colours.
std::string objects(std::int64_t count, bool asXml) {
    std::string text;
    const auto attribute = [&](const std::string& name, const std::string& value) {
        text += " " + name + "=\"" + value + "\"";
    };
    for (std::int64_t i = 0; i < count; ++i) {
        const char* const kinds[] = {"text", "column", "compute"};
        const std::string number = std::to_string(i), kind = kinds[i % 3];
        text += asXml ? "<" + kind : kind + "(band=detail name=object_" + number;
        if (asXml) {
            attribute("band", "detail");
            attribute("name", "object_" + number);
        }
        if (kind == "text") attribute("text", "Label " + number);
        if (kind == "column") text += asXml ? " id=\"2\"" : " id=2";
        if (kind == "compute") attribute("expression", "price * " + number);
        attribute("x", std::to_string(i % 10 * 90));
        attribute("y", std::to_string(i / 10 * 24));
        attribute("width", "80");
        attribute("height", "20");
        attribute("alignment", "0");
        attribute("border", "0");
        attribute("color", "3352863");
        attribute("font.face", "Arial");
        attribute("font.height", "-10");
        attribute("font.weight", "400");
        attribute("font.family", "2");
        attribute("font.pitch", "2");
        attribute("font.charset", "0");
        attribute("background.mode", "1");
        attribute("background.color", "536870912");
        text += asXml ? "/>\n" : ")\n";
    }
    return text;
}

Text definition(std::int64_t count) {
    return fromUtf8(
        "release 10;\norvex(units=1 processing=0)\ndetail(height=24)\n"
        "table(column=(type=char(10) name=fruit dbname=\"fruit\")\n"
        " column=(type=number name=price dbname=\"price\"))\n" +
        objects(count, false));
}

void countObjects(benchmark::State& state) { state.SetItemsProcessed(state.iterations() * state.range(0)); }

void parseSameXml(benchmark::State& state) {
    const std::string text = "<orvex>" + objects(state.range(0), true) + "</orvex>";
    for (auto _ : state)
        xmlFreeDoc(xmlReadMemory(text.data(), static_cast<int>(text.size()), nullptr, nullptr, XML_PARSE_HUGE));
    countObjects(state);
}
void compile(benchmark::State& state) {
    const Text text = definition(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(compileText(text));
    countObjects(state);
}
void write(benchmark::State& state) {
    const CompiledReport report = compileText(definition(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(vxWriteSyntax(*report.instance));
    countObjects(state);
}

void writeImage(benchmark::State& state) {
    const CompiledReport report = compileText(definition(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(vxSerialWriteInstance(*report.instance));
    countObjects(state);
}
void readImage(benchmark::State& state) {
    const auto image = vxSerialWriteInstance(*compileText(definition(state.range(0))).instance);
    for (auto _ : state) benchmark::DoNotOptimize(vxLoaderReadImage(image));
    countObjects(state);
}

// Compiles a chain of fields. Each of them uses the next one, which is defined later.
void compileReversedChain(benchmark::State& state) {
    std::string text = toUtf8(definition(0));
    for (std::int64_t i = 0; i < state.range(0); ++i) {
        const bool isLast = i + 1 == state.range(0);
        text += "compute(band=detail name=f" + std::to_string(i) +
                " x=\"1\" y=\"1\" width=\"1\" height=\"1\" expression=\"" +
                (isLast ? "price" : "f" + std::to_string(i + 1)) + " + 1\")\n";
    }
    const Text chain = fromUtf8(text);
    for (auto _ : state) benchmark::DoNotOptimize(compileText(chain));
    countObjects(state);
}

BENCHMARK(parseSameXml)->Arg(50)->Arg(10'000);
BENCHMARK(compile)->Arg(50)->Arg(100)->Arg(1'000)->Arg(10'000);
BENCHMARK(write)->Arg(100)->Arg(1'000)->Arg(10'000);
BENCHMARK(writeImage)->Arg(100)->Arg(10'000);
BENCHMARK(readImage)->Arg(100)->Arg(10'000);
BENCHMARK(compileReversedChain)->Arg(100)->Arg(1'000)->Arg(10'000);

}  // namespace
