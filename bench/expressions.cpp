// Compiling expressions, and filtering a million rows. Filtering by an expression is compared with a loop written by
// hand.
#include "engine/expr/eval_rows.h"
#include "engine/rows/rows.h"
#include "tests/expr/report.h"

#include <benchmark/benchmark.h>

#include <algorithm>

// The time per character must not grow with the length of the expression.
static void compileFilter(benchmark::State& state) {
    TestReport report;
    std::string text = "x = 0";
    // Each round adds 46 characters, so the text ends at the wanted length or a little above it.
    // With 50, one round turns the first 5 characters into 51.
    while (static_cast<std::int64_t>(text.size()) < state.range(0))
        text += " or (x * 1.1 + y > 1000 and upper(name) = 'A')";
    const std::u16string filter = utf16(text.c_str());
    for (auto _ : state)
        benchmark::DoNotOptimize(vxCompileExpr(symbolsOf(report.instance), filter, Root::boolean, Written::expression));
    // The rate counts the characters that are really compiled, not the argument. It stays level
    // over the three lengths if the time per character does.
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(filter.size()));
}
BENCHMARK(compileFilter)->Arg(50)->Arg(5'000)->Arg(500'000);

namespace {

constexpr int rowCount = 1'000'000;

struct Staff : TestReport {
    std::shared_ptr<RowSet> rows;

    Staff() {
        instance.table = std::make_unique<VX_TABLE>();
        addColumn(u"salary", ColumnType::number);
        addColumn(u"bonus", ColumnType::number);
        addColumn(u"name", ColumnType::text, 30);
        // The row set is constructed from the table, so the columns must have been added before.
        rows = std::make_shared<RowSet>(*instance.table);
        instance.rows.set = rows;
        for (int i = 0; i < rowCount; ++i) {
            const RowId row = rows->append();
            rows->store(row, 1, i % 1700 * 1.0);
            // Rows 0, 10, 20 and so on get no bonus, so the filters also meet null values.
            if (i % 10) rows->store(row, 2, i % 300 * 1.0);
            rows->store(row, 3, Text(std::u16string(1, static_cast<char16_t>(u'A' + i % 26)) + u"nderson, Maria"));
        }
    }
};

// The million rows are made by the first call and then shared. The benchmarks call this before
// their loops, so making the rows is not measured.
Staff& staff() {
    static Staff made;
    return made;
}

}  // namespace

static void filterByHand(benchmark::State& state) {
    const RowSet& rows = *staff().rows;
    for (auto _ : state) {
        int found = 0;
        for (const RowId row : rows.rows()) {
            const double salary = rows.number(row, 1), bonus = rows.number(row, 2);
            // Null must be tested before adding, because nullNumber is a double and would take
            // part in the sum. Row 910 would reach 1001 by its salary alone, but has no bonus and
            // is left out. Row 936 reaches 1029.6 + 36 and is kept.
            if (salary == nullNumber || bonus == nullNumber || !(salary * 1.1 + bonus > 1000)) continue;
            const Text name = rows.text(row, 3);
            found += !name.empty() && name.view()[0] == u'A';
        }
        benchmark::DoNotOptimize(found);
        state.counters["rows"] = found;
    }
}
BENCHMARK(filterByHand)->Unit(benchmark::kMillisecond);

static void filterByExpression(benchmark::State& state) {
    Staff& report = staff();
    const Attr filter = report.compile("salary * 1.1 + bonus > 1000 and name like 'A%'", Root::boolean).value;
    std::vector<Truth> results(rowCount);
    for (auto _ : state) {
        VX_EVAL_CONTEXT context(report.instance);
        evalRows(filter, context, 0, std::span(results));
        state.counters["rows"] = static_cast<double>(std::ranges::count(results, Truth::yes));
    }
}
BENCHMARK(filterByExpression)->Unit(benchmark::kMillisecond);

// Filtering by a long list must take hardly longer than by a short one.
static void filterByList(benchmark::State& state) {
    Staff& report = staff();
    std::string list = "-1";
    // With 10, the list is -1 and 1 to 9. Salaries run from 0 to 1699, so -1 matches no row, and
    // 5000 entries find every row whose salary is not 0.
    for (std::int64_t i = 1; i < state.range(0); ++i) list += ", " + std::to_string(i);
    const Attr filter = report.compile(("salary in (" + list + ")").c_str(), Root::boolean).value;
    std::vector<Truth> results(rowCount);
    for (auto _ : state) {
        VX_EVAL_CONTEXT context(report.instance);
        evalRows(filter, context, 0, std::span(results));
        state.counters["rows"] = static_cast<double>(std::ranges::count(results, Truth::yes));
    }
}
BENCHMARK(filterByList)->Arg(10)->Arg(5'000)->Unit(benchmark::kMillisecond);
