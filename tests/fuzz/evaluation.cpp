// Fuzz test: any expression that compiles has a value or is null. The result for a single row must be the same as for
// several rows at once.
#include "engine/expr/eval_rows.h"
#include "engine/rows/rows.h"
#include "platform/values/date_time.h"
#include "tests/expr/report.h"
#include "tests/fuzz/expression_maker.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace {

// A report with three rows that differ only in column 1: an ordinary number, a huge one and a
// negative fraction. The number of rows must agree with rowCount in evaluateTogether.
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
        // The expression contains the name of its own field, so evaluation also has to cope with a
        // field that refers to itself.
        addField(u"again", "again + x");
        addField(u"total", "x * 2");
        addField(u"full_name", "upper(name)");
        const VX_DATETIME today = *makeDate(2007, 6, 15);
        // With a fixed clock, today() and now() give the same result in both ways of evaluation.
        setClock(&today);
    }
};

// NaN is not equal to itself, so without the second condition two matching NaN results would count
// as different.
bool isSame(double one, double other) { return one == other || (std::isnan(one) && std::isnan(other)); }
bool isSame(const VX_DATETIME& one, const VX_DATETIME& other) { return std::memcmp(&one, &other, sizeof one) == 0; }
template <class Result>
bool isSame(const Result& one, const Result& other) {
    return one == other;
}

// Searches the whole tree, since a random number anywhere below the root can change the result.
bool isRandom(const VX_EXPR_NODE& node) {
    return node.kind == ExprKind::rand ||
           std::ranges::any_of(node.operands, [](const auto& operand) { return isRandom(*operand); });
}

// Evaluates rows 0 to 2 in one call, then each of them with a context of its own, and aborts at
// the first difference. `alone` must be the function for a single row that belongs to the type
// Result.
template <class Result>
void evaluateTogether(TestReport& report, const Attr& value, Result (*alone)(const Attr&, VX_EVAL_CONTEXT&)) {
    static constexpr int rowCount = 3;
    VX_EVAL_CONTEXT context(report.instance);
    Result together[rowCount];
    evalRows(value, context, 0, std::span<Result>(together));
    for (int row = 0; row < rowCount; ++row) {
        VX_EVAL_CONTEXT ofRow(report.instance, row);
        if (!isSame(alone(value, ofRow), together[row])) std::abort();
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The report is built once and used for all inputs. It is never destroyed.
    static Fruits& report = *new Fruits;
    if (size > 4096) return 0;
    const Text text = fromUtf8({reinterpret_cast<const char*>(data), size});
    const CompiledExpr compiled = vxCompileExpr(symbolsOf(report.instance), text, Root::any, Written::expression);
    if (!compiled.value || !compiled.value->tree) return 0;
    // Rows -1 and 3 lie just outside the three stored rows. Here evaluation only has to return,
    // the results are not compared.
    for (const int row : {-1, 0, 2, 3}) {
        VX_EVAL_CONTEXT context(report.instance, row);
        vxEvalAsDisplayText(compiled.value->tree.get(), context);
        evalValue(compiled.value, context);
    }
    // Two evaluations of a random number may differ, so a comparison would report a false error.
    if (isRandom(*compiled.value->tree)) return 0;
    switch (vxExprResultType(compiled.value->tree.get())) {
        case ResultType::number:
            evaluateTogether<double>(report, compiled.value, vxEvalNumber);
            break;
        case ResultType::boolean:
            evaluateTogether<Truth>(report, compiled.value, vxEvalBoolean);
            break;
        // Dates and times have the same result type, so one function serves both.
        case ResultType::date:
        case ResultType::time:
            evaluateTogether<VX_DATETIME>(report, compiled.value, vxEvalDateTime);
            break;
        default:
            evaluateTogether<Text>(report, compiled.value, vxEvalString);
    }
    return 0;
}

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
    // The whole input is the expression, so no bytes at the beginning have to be kept.
    return mutateWithExpressions(data, size, maxSize, seed, 0);
}
