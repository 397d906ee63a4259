// Fuzz test: the lines of the input are texts for vxModify() and vxDescribe(), by turns. Whatever they do to a live
// report, its definition can be written and compiled.
#include "orvex/properties.h"
#include "known_texts.h"
#include "orvex/report.h"
#include "platform/text/encoding.h"
#include "tests/compiler/statements.h"

#include <cstdio>

namespace {

// Runs a list of commands against a live report and checks that the report can still write its own
// definition. The mutator puts a change at the front of the input, followed by a request for the
// same attribute; the test then hands the lines to vxModify() and vxDescribe() by turns, starting
// with vxModify(). A change adds two line breaks, so the lines after it keep their turn. At the
// end, the syntax is read from the report and compiled; if this fails, the syntax and the error
// are printed before the abort.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) header(height=20) detail(height=30) summary(height=4)"
    uR"(table(column=(type=char(10) name=fruit dbname="fruit") column=(type=long name=stock dbname="stock"))"
    uR"( column=(type=decimal(2) name=price dbname="price") sort="stock A"))"
    uR"(data("Apple", 30, 1.25, "Plum", null, 2))"
    uR"(group(level=1 header.height=5 trailer.height=5 by=("fruit")))"
    uR"(text(name=a band=header text="a" x="1" y="1" width="9" height="9"))"
    uR"(column(name=b band=detail id=1 x="5" y="2" width="30" height="4"))"
    uR"_(compute(name=c band=summary expression="sum(stock for all)" x="0" y="0" width="1" height="1"))_";

// Returns a random change, which creates an object or sets an attribute, and the request that reads the new value.
std::string someChange(std::minstd_rand& random) {
    static const std::vector<Statement> kinds = statements();
    // The end must be above zero, because the number is a remainder of it. An empty list of
    // samples is therefore sorted out before one is chosen.
    const auto below = [&](std::size_t end) { return random() / 7 % end; };
    const Statement& kind = kinds[below(kinds.size())];
    const auto& entries = schemaOf(kind.table).entries();
    const AttributeEntry& entry = entries[below(entries.size())];
    const std::vector<std::string> samples = samplesOf(entry);
    if (samples.empty()) return "";
    const std::string value = entry.name + "=" + samples[below(samples.size())];
    const bool isObject = kind.owner == firstObject;
    // Objects are called a to f. The definition has a, b and c, so a change can meet an existing
    // object or a missing one. Other statements belong to the report itself, where the name is
    // taken from the statement up to its parenthesis.
    const std::string name = isObject                           ? std::string(1, "abcdef"[below(6)])
                             : &kind.table == &orvexTable       ? "orvex"
                             : &kind.table == &tableColumnTable ? "price"
                                                                : "orvex." + kind.begin.substr(0, kind.begin.find('('));
    const std::string question = "\n" + name + "." + entry.name + "\n";
    if (below(20) == 0) return "destroy " + name + question;
    if (isObject && below(2) == 0)
        return "create " + kind.begin + companionsOf(kind.table, entry.name) + "name=" + name + " " + value + ")" +
               question;
    return name + "." + value + question;
}

}  // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    std::minstd_rand random(seed);
    const std::string change = random() / 7 % 4 ? someChange(random) : "";
    if (change.empty() || size + change.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    // The old input must move before the change is copied, or the change would overwrite its
    // beginning. Both ranges can overlap, which memcpy() does not allow.
    std::memmove(data + change.size(), data, size);
    std::memcpy(data, change.data(), change.size());
    return size + change.size();
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    const std::string all(reinterpret_cast<const char*>(data), size);
    std::size_t begin = 0;
    // With "a\nb", the lines begin at 0 and 2, and the loop ends at 4. An empty input still gives
    // one empty line.
    for (bool modifies = true; begin <= all.size(); modifies = !modifies) {
        const std::size_t end = std::min(all.find('\n', begin), all.size());
        const std::u16string text(fromUtf8(std::string_view(all).substr(begin, end - begin)));
        vxStgFree(report, modifies ? vxModify(report, text.c_str()) : vxDescribe(report, text.c_str()));
        begin = end + 1;
    }
    const char16_t* syntax = vxDescribe(report, u"orvex.syntax");
    char16_t error[256];
    const VX_HANDLE again = vxCompile(syntax, error, nullptr, nullptr);
    if (!again) {
        std::fprintf(stderr, "%s\n%s\n", toUtf8(syntax).c_str(), toUtf8(error).c_str());
        std::abort();
    }
    vxFree(again);
    // The syntax is needed for the compiler and for the message, so it is released after both, but
    // before its report.
    vxStgFree(report, syntax);
    vxFree(report);
    return 0;
}
