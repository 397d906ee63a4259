// Any expression that compiles gives a value or null, for a row alone and for rows together.
#include "engine/data/rows.h"
#include "engine/expr/eval_rows.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"

#include <cstddef>
#include <cstdint>

namespace {

struct Fruits : TestReport {
    Fruits() {
        const auto rows = std::make_shared<RowSet>(*instance.table);
        for (const double x : {5.0, 1e300, -0.5}) {
            const RowId row = rows->append();
            rows->store(row, 1, x);
            rows->store(row, 3, Text(u"Ann "));
            rows->store(row, 4, *makeDate(2007, 1, 31));
            rows->store(row, 5, *makeTime(23, 59, 59));
        }
        instance.rows = {rows, std::make_shared<RowView>()};
        addField(u"again", "again + x");
        addField(u"twice", "x * 2");
    }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static Fruits& report = *new Fruits;
    if (size > 4096) return 0;
    const Text text = fromUtf8({reinterpret_cast<const char*>(data), size});
    const CompiledExpr compiled = vxCompileExpr(symbolsOf(report.instance), text, Root::any, Written::expression);
    if (!compiled.value || !compiled.value->tree) return 0;
    for (const int row : {-1, 0, 2, 3}) {
        VX_EVAL_CONTEXT context(report.instance, row);
        vxEvalAsDisplayText(compiled.value->tree.get(), context);
        vxEvalValue(compiled.value, context);
    }
    VX_EVAL_CONTEXT context(report.instance);
    std::vector<Text> together(3);
    vxEvalRows(compiled.value, context, 0, std::span(together));
    return 0;
}
