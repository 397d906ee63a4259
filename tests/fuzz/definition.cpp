// Any text gives a message or a report, and a report is written as a text that gives the same report. Seeds: examples/.
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "known_texts.h"

#include <vector>

namespace {

// Attributes of all statements, each with a value that it may take
std::vector<Text> knownTexts() {
    constexpr const char16_t* values[] = {u"yes ", u"\"1\" ", u"\"0\tprice * 2\" ", u"-1 ", u"abc ", u"\"fruit\" "};
    constexpr const char16_t* statements[] = {
        u"table(column=(type=char(9) name=fruit dbname=\"f\") column=(type=number name=price dbname=\"p\") "
        u"column=(type=blob name=plan dbname=\"b\") column=(compute=\"price * 2\" name=twice))",
        u"group(level=2 header.height=3 by=(1 \"price\") sort=\"fruit A\")",
        u"compute(name=more band=detail x=\"1\" y=\"1\" width=\"9\" height=\"9\" expression=\"sum(price for group "
        u"1)\")",
        u"compute(name=most band=trailer.1 x=\"1\" y=\"1\" width=\"9\" height=\"9\" expression=\"more + 1\")",
        u"column(band=detail id=1 x=\"1\" y=\"1\" width=\"9\" height=\"9\" )",
        u"inkpic(band=detail id=3 table=\"t\" keyclause=\"k\" backimage=\"\" x=\"1\" y=\"1\" width=\"9\" height=\"9\" "
        u")",
        u"crosstab(band=foreground columns=\"fruit\" rows=\"price\" values=\"sum(price)\")",
        u"graph(band=background x=\"1\" y=\"1\" width=\"9\" height=\"9\" category=\"fruit\" values=\"price\")",
        u"data(\"a\", 1, null 2003-01-31 10:20:30 -5)",
        u"orvex(processing=7 units=2)",
        u"export.xml(headgroups=\"1\")",
        u"arguments=((\"a\", numberlist)) retrieve=\"select :a\" ",
        u"insert.method=\"x\" insert.method.arguments=((\"a\", column=(\"fruit\", new, in))) ",
    };
    std::vector<Text> texts(std::begin(statements), std::end(statements));
    const auto add = [&](const Schema& schema) {
        for (const Entry& entry : schema.entries())
            texts.emplace_back(std::u16string(fromUtf8(entry.name + "=")) + values[texts.size() % std::size(values)]);
    };
    for (int kind = 0; kind <= static_cast<int>(ObjectKind::inkPicture); ++kind)
        add(schemaOf(static_cast<ObjectKind>(kind)));
    add(schemaOf(orvexTable));
    add(schemaOf(tableColumnTable));
    return texts;
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    static const std::vector<Text>& texts = *new std::vector<Text>(knownTexts());
    return mutateWithKnownTexts(data, size, maxSize, seed, [](unsigned any) { return texts[any % texts.size()]; });
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const Text text = fromUtf8({reinterpret_cast<const char*>(data), size});
    const CompiledReport first = vxCompileText(text);
    require(first.instance || first.error.given());
    if (!first.instance) return 0;
    const std::u16string written = vxWriteSyntax(*first.instance);
    const CompiledReport second = vxCompileText(written);
    require(second.instance != nullptr);
    require(vxWriteSyntax(*second.instance) == written);
    return 0;
}
