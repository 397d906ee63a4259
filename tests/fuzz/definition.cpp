// Fuzz test: any text gives an error message or a report. The report is written as a text that gives the same report.
// The definitions in examples/ are good inputs to begin with.
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/compile.h"
#include "engine/compiler/write.h"
#include "known_texts.h"
#include "tests/compiler/statements.h"
#include "tests/fuzz/expression_maker.h"

#include <vector>

namespace {

// Complete statements of a definition, such as groups, crosstabs and data. The other statements get random attributes.
constexpr const char* ownShapes[] = {
    R"(table(column=(type=char(9) name=fruit dbname="f") column=(type=number name=price dbname="p") )"
    R"(column=(type=blob name=plan dbname="b") column=(compute="price * 2" name=twice)))",
    R"(table(column=(type=char(9) name=fruit dbname="f") arguments=(("a", numberlist)) retrieve="select :a" )"
    R"(insert.method="x" insert.method.arguments=(("a", column=("fruit", new, in)) ("b", unused)) )"
    R"(updatewhere=1 update="t" sort="more A, fruit" filter="more > 1"))",
    R"(table(column=(type=number name=x dbname="x") column=(type=decimal(2) name=y dbname="y") )"
    R"(column=(type=char(9) name=name dbname="n" initial="null" values="Red~tr/Green~tg~~n/" validation="x > )"
    "1~t'no'\") "
    R"(column=(type=date name=hired dbname="h") column=(type=time name=start dbname="s") )"
    R"(column=(type=datetime name=stamp dbname="s") arguments=(("limit", number) ("since", date) ("region", )"
    "string)))",
    R"(group(level=1 by=("fruit") newpage=yes resetpagecount=yes))",
    R"(group(level=2 header.height=3 by=(1 "price") sort="fruit A, price D"))",
    R"_(compute(name=more band=detail x="1" y="1" width="9" height="9" expression="sum(price for group 1)"))_",
    R"(compute(name=most band=trailer.2 x="1" y="1" width="9" height="9" expression="more + 1"))",
    R"(text(name=last band=header[2] text="fruit~tmost" x="1" y="1" width="9" height="9"))",
    R"_(crosstab(band=foreground columns="fruit" rows="price" values="sum(price)" sourcenames="a, b, c"))_",
    R"(header[2](height=4 color="1"))",
    R"(data("a", 1, null "b" -5))",
    "orvex(processing=4 crosstab.dynamic=yes)",
    R"(sparse(names="fruit~tprice"))",
    R"(export.xml(headgroups="1" metadatatype=2 savemetadata=0 template=(name="a" xml="<a ~"b~"/>" )"
    R"(comment="c")))",
    R"(import.xml(usetemplate="a" trace=yes tracefile="t"))",
    R"(export.pdf(method=1 xslfop.print="1~t2" distill.custompostscript="1"))",
    R"(export.xhtml(template=(name="a" xhtml="<p/>") usetemplate="a"))",
};

// Returns a random statement with some of its attributes, or a whole definition that begins with such a statement.
std::string someStatement(std::minstd_rand& random, bool isWhole) {
    static const std::vector<Statement>& known = *new std::vector<Statement>(statements());
    const auto below = [&](std::size_t count) { return random() % count; };
    if (!isWhole && below(4) == 0) return ownShapes[below(std::size(ownShapes))] + std::string("\n");
    if (!isWhole && below(3) == 0) {  // the expression uses the columns of the third table in ownShapes
        const std::string expression = ExpressionMaker(static_cast<unsigned>(random())).any(1 + below(2));
        return "compute(name=" + std::string(below(2) ? "total" : "full_name") +
               " band=detail x=\"1\" y=\"1\" width=\"9\" height=\"9\" expression=\"" + expression + "\")\n";
    }
    const Statement& statement = known[below(known.size())];
    const auto entries = schemaOf(statement.table).entries();
    std::string text = statement.begin;
    for (std::size_t count = below(6); count > 0; --count) {
        const AttributeEntry& entry = entries[below(entries.size())];
        const std::vector<std::string> samples = samplesOf(entry);
        if (has(entry.refuse, By::compile) || samples.empty()) continue;
        if (below(2) == 0) text += companionsOf(statement.table, entry.name);
        text += " " + entry.name + "=" + samples[below(samples.size())];
    }
    return (isWhole ? statement.before : "") + text + statement.end + "\n";
}

// Returns the position after a random line. A statement that is inserted there does not divide a line.
std::size_t placeBehindLine(std::string_view text, std::size_t from) {
    const std::size_t found = text.find('\n', from % (text.size() + 1));
    return found == text.npos ? text.size() : found + 1;
}

// Returns whether several objects have the same name. Expressions use the first of them. Writing the definition changes
// the order of the objects, so afterwards an expression can use another object of this name.
bool hasDoubledNames(VX_INSTANCE& instance) {
    std::size_t named = 0;
    const auto count = [&](const VX_GOB& object) { named += !object.name.empty(); };
    forEachObject(instance, count);
    if (instance.richText)
        for (const auto& field : instance.richText->computes) count(*field);
    return named != instance.objectNames.size();
}

// Returns whether the report has objects in bands as well as fields of a rich text report. This is possible because one
// statement of the definition determines the kind of the report, and a later one can change it. What belongs to the old
// kind is then kept, but not written.
bool hasOtherStyle(VX_INSTANCE& instance) {
    const bool hasFields =
        instance.richText && (!instance.richText->columns.empty() || !instance.richText->computes.empty());
    bool hasObjects = false;
    forEachObject(instance, [&](const VX_GOB&) { hasObjects = true; });
    return hasFields && hasObjects;
}

// Returns whether a crosstab is in the wrong band. It belongs in the foreground, and is always written as if it were
// there.
bool hasMisplacedCrosstab(VX_INSTANCE& instance) {
    bool found = false;
    forEachObject(instance, [&](const VX_GOB& object) {
        found |= object.kind == ObjectKind::crosstab && object.band != instance.foreground.get();
    });
    return found;
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    std::minstd_rand random(seed);
    const auto way = random() % 8;
    if (way < 3) return LLVMFuzzerMutate(data, size, maxSize);
    const bool isWhole = way == 3;
    const std::string text = someStatement(random, isWhole);
    if (isWhole) size = 0;
    if (size + text.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    const std::size_t at = placeBehindLine({reinterpret_cast<char*>(data), size}, random());
    std::memmove(data + at + text.size(), data + at, size - at);
    std::memcpy(data + at, text.data(), text.size());
    return size + text.size();
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const Text text = fromUtf8({reinterpret_cast<const char*>(data), size});
    const CompiledReport first = compileText(text);
    require(first.instance || first.error.given());
    if (!first.instance) return 0;
    const std::u16string written = vxWriteSyntax(*first.instance);
    const CompiledReport second = compileText(written);
    require(second.instance != nullptr);
    const bool isMixedUp =
        hasDoubledNames(*first.instance) || hasMisplacedCrosstab(*first.instance) || hasOtherStyle(*first.instance);
    require(isMixedUp || vxWriteSyntax(*second.instance) == written);
    return 0;
}
