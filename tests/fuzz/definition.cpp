// Any text gives a message or a report, and a report is written as a text that gives the same report. Seeds: examples/.
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "known_texts.h"

#include <vector>

namespace {

// A small definition to begin with, which has what the other statements name
constexpr const char* statements[] = {
    "release 10;\n",
    "table(column=(type=char(9) name=fruit dbname=\"f\") column=(type=number name=price dbname=\"p\") "
    "column=(type=blob name=plan dbname=\"b\") column=(compute=\"price * 2\" name=twice))\n",
    "group(level=2 header.height=3 by=(1 \"price\") sort=\"fruit A, price D\")\n",
    "compute(name=more band=detail x=\"1\" y=\"1\" width=\"9\" height=\"9\" expression=\"sum(price for group 1)\")\n",
    "compute(name=most band=trailer.2 x=\"1\" y=\"1\" width=\"9\" height=\"9\" expression=\"more + 1\")\n",
    "column(band=detail id=4 x=\"1\" y=\"1\" width=\"9\" height=\"9\" )\n",
    "column(band=header[2] id=1 name=n x=\"1\" y=\"1\" width=\"9\" height=\"9\" checkbox.text=\"/\" checkbox.on=\"\" "
    "checkbox.off=\"0\")\n",
    "text(band=foreground text=\"fruit\" x=\"1\" y=\"1\" width=\"9\" height=\"9\" html.linkargs=\"a='1'|b='price'\")\n",
    "inkpic(band=detail id=3 table=\"t\" keyclause=\"k\" backimage=\"\" x=\"1\" y=\"1\" width=\"9\" height=\"9\" )\n",
    "crosstab(band=foreground columns=\"fruit\" rows=\"price\" values=\"sum(price)\" sourcenames=\"a, b, c\")\n",
    "graph(band=background x=\"1\" y=\"1\" width=\"9\" height=\"9\" category=\"fruit\" values=\"price\")\n",
    "report(band=detail x=\"1\" y=\"1\" width=\"9\" height=\"9\" nest_arguments=((\"price\") (\"fruit\")))\n",
    "line(band=detail x1=\"1\" y1=\"1\" x2=\"9\" y2=\"9\")\n",
    "header[2](height=4 color=\"1\")\n",
    "data(\"a\", 1, null \"b\" -5)\n",
    "orvex(processing=7 units=2)\n",
    "orvex(processing=4 crosstab.dynamic=yes)\n",
    "export.xml(headgroups=\"1\")\n",
    "sparse(names=\"fruit~tprice\")\n",
    "htmlgen(browser=\"x\")\n",
};

// Each attribute with a value that it may take, or not
std::vector<std::string> attributes() {
    constexpr const char* values[] = {"yes ", "\"1\" ", "\"0~tprice * 2\" ", "-1 ", "abc ", "\"fruit\" ", "3 "};
    std::vector<std::string> texts = {
        "arguments=((\"a\", numberlist)) retrieve=\"select :a\" ",
        "insert.method=\"x\" insert.method.arguments=((\"a\", column=(\"fruit\", new, in)) (\"b\", unused)) ",
        "sort=\"most A, fruit\" filter=\"more > 1\" ",
        "updatewhere=1 update=\"t\" ",
        "newpage=yes ",
    };
    const auto add = [&](const Schema& schema) {
        for (const Entry& entry : schema.entries())
            if (!has(entry.refuse, By::compile))
                texts.push_back(entry.name + "=" + values[texts.size() % std::size(values)]);
    };
    for (int kind = 0; kind <= static_cast<int>(ObjectKind::inkPicture); ++kind)
        add(schemaOf(static_cast<ObjectKind>(kind)));
    add(schemaOf(orvexTable));
    add(schemaOf(tableColumnTable));
    return texts;
}

// Behind a line or a blank that a random number chooses, so that the text may still be read.
std::size_t placeBehind(char sign, std::string_view text, std::size_t from) {
    const std::size_t found = text.find(sign, from % (text.size() + 1));
    return found == text.npos ? text.size() : found + 1;
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    static const std::vector<std::string>& known = *new std::vector<std::string>(attributes());
    std::minstd_rand random(seed);
    const auto way = random() % 4;
    if (way == 0) return LLVMFuzzerMutate(data, size, maxSize);
    const std::string text = way == 1 ? statements[random() % std::size(statements)] : known[random() % known.size()];
    if (size + text.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    const std::size_t at = placeBehind(way == 1 ? '\n' : ' ', {reinterpret_cast<char*>(data), size}, random());
    std::memmove(data + at + text.size(), data + at, size - at);
    std::memcpy(data + at, text.data(), text.size());
    return size + text.size();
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
