// Fuzz test: compiles any text as an expression, an attribute, a list or sort keys. If it is compiled again, the result
// must be the same.
#include "engine/expr/aggregates.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/tree.h"
#include "tests/expr/report.h"
#include "tests/fuzz/expression_maker.h"

#include <cstdlib>

namespace {

void must(bool holds) {
    if (!holds) std::abort();
}

// All inputs share this report, and it is not reset between them. The last field uses a name that
// is not added here.
TestReport& report() {
    static TestReport& made = []() -> TestReport& {
        static TestReport report;
        report.addField(u"total", "x * y");
        report.addField(u"full_name", "upper(name)");
        report.addField(u"later", "not_yet_there");
        return report;
    }();
    return made;
}

// Checks the items of a list before the value itself, each as an expression, however the whole was
// written. A value without a tree ends after its items.
void useTree(const Attr& value, Written written) {
    vxExprRegisterAggregates(report().instance, value);
    for (const Attr& item : value->items) useTree(item, Written::expression);
    const ExprTree& tree = value->tree;
    if (!tree) return;
    must(tree->depth <= 1001);
    // Setting a row offset and then 0 must give the same tree. Trees with a bracket in their dump
    // are exempt: an offset of their own, as in y[-1], would be lost on the way.
    must(vxExprEqual(tree, vxExprSetRowOffset(vxExprSetRowOffset(tree, 77), 0)) ||
         dump(*tree).find('[') != std::string::npos);
    // The stored source and root must be enough to build an equal tree again, and equal trees must
    // have equal hashes.
    const CompiledExpr again = vxCompileExpr(symbolsOf(report().instance), value->source, value->root, written);
    must(again.value && vxExprEqual(again.value->tree, tree) && hashOf(*again.value->tree) == hashOf(*tree));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static constexpr Root roots[] = {Root::any,  Root::boolean,  Root::number,  Root::whole,   Root::text, Root::format,
                                     Root::time, Root::datetime, Root::picture, Root::pointer, Root::list};
    if (size == 0) return 0;
    VX_SYMBOL_TABLE& symbols = symbolsOf(report().instance);
    const Text text = fromUtf8({reinterpret_cast<const char*>(data) + 1, size - 1});
    // The low six bits choose the root, 0x80 how the text is written, and 0x40 adds the test of
    // sort keys. So 0xC5 compiles a format (entry 5) as a value, then tries the text as sort keys.
    const Root root = roots[(data[0] & 0x3F) % std::size(roots)];
    const Written written = data[0] & 0x80 ? Written::value : Written::expression;
    const CompiledExpr compiled = vxCompileExpr(symbols, text, root, written);
    // A value must not come together with an error message.
    must(!compiled.value || compiled.error.empty());
    if (compiled.value) useTree(compiled.value, written);
    if (data[0] & 0x40) {
        VX_SORT_KEYS keys;
        // Refused sort keys are fine, but each key of an accepted list must have a tree.
        if (vxTableSetSortKeys(symbols, text, keys))
            for (const SortKey& key : keys.keys) must(key.key->tree != nullptr);
    }
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    // Keep the first byte, which chooses how the text is compiled.
    return mutateWithExpressions(data, size, maxSize, seed, 1);
}
