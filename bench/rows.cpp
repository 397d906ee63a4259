// A million rows of eight columns: memory, sorting, grouping and changing values. Each is compared with plain C++ that
// does the same with a vector of structs. `ratio` is our time or memory divided by that of plain C++.
#include "bench/duration.h"
#include "bench/memory.h"
#include "engine/data/data.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/model/life.h"
#include "engine/model/table.h"
#include "platform/db/row_block.h"
#include "platform/values/collation.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <string>

namespace {

// Generates the same rows twice, as structs and as a row set, and times or weighs equal work on
// both. soldRow computes a row from its number alone, so the two copies agree without being stored
// anywhere else. compare() runs both variants in each iteration, after an untimed preparation.
// Sorting, grouping and totals share one large report from data(), so they depend on the order in
// which its rows were left; setItems and memory make their own.
constexpr int rowCount = 1'000'000;

// The fields stand in the same order as the entries of `columns`, and fill() relies on that order
// too.
struct Sold {
    std::int32_t id;
    std::u16string name, city;
    double price;
    std::int32_t quantity;
    std::u16string note;
    double weight;
    std::u16string code;
};

std::u16string numbered(std::u16string_view before, int number) {
    std::u16string text(before);
    for (const char digit : std::to_string(number)) text += static_cast<char16_t>(digit);
    return text;
}

Sold soldRow(int i) {
    // The product wraps at 32 bits by the rules for unsigned numbers, and the remainder brings it
    // below rowCount. Row 1 gets 435761 and row 2 gets 904226.
    const auto mixed = static_cast<int>(static_cast<unsigned>(i) * 2654435761u % rowCount);  // not in id order
    // In id order the cities form 1,000 runs of 1,000 rows, which the grouping needs. Every fifth
    // note is empty, starting with row 0.
    return {.id = i,
            .name = numbered(u"Customer number ", mixed),
            .city = numbered(u"City ", i / 1000),
            .price = mixed * 1.25,
            .quantity = i % 100,
            .note = i % 5 ? numbered(u"a note of a few words more ", i % 13) : u"",
            .weight = mixed / 7.0,
            .code = numbered(u"C", i)};
}

std::vector<Sold> structs() {
    std::vector<Sold> rows;
    // Reserving the exact number avoids spare capacity, which would otherwise count as memory of
    // the structs.
    rows.reserve(rowCount);
    for (int i = 0; i < rowCount; ++i) rows.push_back(soldRow(i));
    return rows;
}

constexpr struct {
    const char16_t* name;
    ColumnType type;
    DatabaseType fetched;
} columns[] = {
    {u"id", ColumnType::wholeNumber, DatabaseType::wholeNumber},
    {u"name", ColumnType::text, DatabaseType::text},
    {u"city", ColumnType::text, DatabaseType::text},
    {u"price", ColumnType::number, DatabaseType::number},
    {u"quantity", ColumnType::wholeNumber, DatabaseType::wholeNumber},
    {u"note", ColumnType::text, DatabaseType::text},
    {u"weight", ColumnType::number, DatabaseType::number},
    {u"code", ColumnType::text, DatabaseType::text},
};

// Appends `count` generated rows in blocks of 1,000. The inner loop always completes its block, so
// the count must be a multiple of 1,000.
void fill(RowSet& rows, int count = rowCount) {
    std::vector<DatabaseType> types;
    std::vector<int> numbers;
    for (const auto& column : columns) {
        types.push_back(column.fetched);
        // The size after adding is the number of the column, so these run from 1 to 8. The columns
        // of the block count from 0.
        numbers.push_back(static_cast<int>(types.size()));
    }
    RowBlock block;
    // The inner loop advances i, since it numbers the rows across all blocks.
    for (int i = 0; i < count;) {
        block.start(types, 1000);
        const auto setText = [&](int column, int row, std::u16string_view text) {
            // The text is written into the block's own memory first, and the cell then gets what
            // end() returns for the same length.
            std::ranges::copy(text, block.textMemory().begin(text.size()));
            block.column(column).set(row, block.textMemory().end(text.size()));
        };
        for (int row = 0; row < 1000; ++row, ++i) {
            const Sold sold = soldRow(i);
            block.column(0).set(row, sold.id);
            setText(1, row, sold.name);
            setText(2, row, sold.city);
            block.column(3).set(row, sold.price);
            block.column(4).set(row, sold.quantity);
            // An empty note is stored as null, so this column has both texts and nulls.
            if (sold.note.empty())
                block.column(5).setNull(row);
            else
                setText(5, row, sold.note);
            block.column(6).set(row, sold.weight);
            setText(7, row, sold.code);
            // Called once the eight columns of the row are set.
            block.rowEnded();
        }
        rows.append(block, numbers);
    }
}

// Returns a registered report with the eight columns and no rows yet. It stays until
// destroyInstance is called.
VX_INSTANCE& newReport() {
    VX_INSTANCE& instance = registerInstance(std::make_unique<VX_INSTANCE>());
    instance.table = std::make_unique<VX_TABLE>();
    for (const auto& [name, type, fetched] : columns) {
        VX_COLUMN_DESC column;
        column.name = name;
        column.type = type;
        instance.table->columns.push_back(std::move(column));
    }
    startRows(instance);
    return instance;
}

Attr compile(VX_INSTANCE& instance, const char16_t* text) {
    const Attr value = vxCompileExpr(symbolsOf(instance), text, Root::any, Written::expression).value;
    // Registers the aggregates inside the expression with the report, so callers get an attribute
    // that is ready to evaluate.
    vxExprRegisterAggregates(instance, value);
    return value;
}

// Rows count from 0 here: groupWithSums passes rowCount - 1 for the last one.
double numberAt(VX_INSTANCE& instance, const Attr& value, int row) {
    VX_EVAL_CONTEXT context(instance, row);
    return vxEvalNumber(value, context);
}

// Each iteration measures both ways, so that they run under the same conditions.
template <class Plain, class Ours, class Prepare = void (*)()>
void compare(
    benchmark::State& state, Plain plain, Ours ours, Prepare prepare = [] {}) {
    double plainTime = 0, ourTime = 0;
    for (auto _ : state) {
        // Runs outside both measurements. Sorting needs it in each iteration, because the previous
        // one left the rows sorted.
        prepare();
        plainTime += secondsFor(plain);
        const double time = secondsFor(ours);
        ourTime += time;
        // Only our time becomes the time of the iteration. The ratio is taken from the sums, so
        // one odd iteration weighs less than in an average of ratios.
        state.SetIterationTime(time);
    }
    state.counters["ratio"] = ourTime / plainTime;
}

void memory(benchmark::State& state) {
    for (auto _ : state) {
        const double before = residentMegabytes();
        auto plain = std::make_unique<std::vector<Sold>>(structs());
        const double ofStructs = residentMegabytes() - before;
        // The structs are released before the second starting point is taken, so the two amounts
        // don't overlap.
        plain.reset();
        const double between = residentMegabytes();
        VX_INSTANCE& instance = newReport();
        fill(*instance.rows.set);
        // Measured while the report still exists; it is destroyed only afterwards.
        const double ours = residentMegabytes() - between;
        destroyInstance(instance);
        state.counters["MB"] = ours;
        state.counters["ratio"] = ours / ofStructs;
    }
}
BENCHMARK(memory)->Iterations(1)->Unit(benchmark::kMillisecond);

// The rows for sorting, grouping and totals
struct Data {
    std::vector<Sold> plain = structs();
    VX_INSTANCE& instance = newReport();
    // Runs after the members above are set, so the report already has its columns when the rows
    // are filled in.
    Data() { fill(*instance.rows.set); }
};
Data& data() {
    // Built at the first use and then kept, since making a million rows twice takes long. What one
    // benchmark changes here, the next one finds.
    static Data only;
    return only;
}

// Restores the original order of the rows, and sets the next sort order without sorting.
void unsorted(std::u16string_view nextSort) {
    // Ids ascend in the order of creation, so sorting by them brings back that order. Without
    // this, later iterations would sort rows that are already in order.
    sortBy(data().instance, u"id A");
    vxResortRows(data().instance);
    sortBy(data().instance, nextSort);
}

void sortByNumber(benchmark::State& state) {
    Data& rows = data();
    compare(
        state,
        [&] {
            // Sorts only the prices and not whole rows, which makes this a demanding baseline.
            std::vector<double> sorted;
            for (const Sold& row : rows.plain) sorted.push_back(row.price);
            std::ranges::stable_sort(sorted);
            benchmark::DoNotOptimize(sorted.data());
        },
        [&] { vxResortRows(rows.instance); }, [] { unsorted(u"price A"); });
}

void sortByText(benchmark::State& state) {
    Data& rows = data();
    compare(
        state,
        [&] {
            std::vector<std::string> sorted;
            sorted.reserve(rows.plain.size());
            // Building the keys is part of the time. Each key is appended to a new empty string,
            // and the strings are then compared as they are.
            for (const Sold& row : rows.plain) appendSortKey(sorted.emplace_back(), row.name);
            std::ranges::stable_sort(sorted);
            benchmark::DoNotOptimize(sorted.data());
        },
        [&] { vxResortRows(rows.instance); }, [] { unsorted(u"name A"); });
}

void group(VX_INSTANCE& instance) {
    instance.groups.push_back(std::make_unique<VX_GROUP>());
    // Comes before compiling the key, which refers to a column by its name.
    vxBuildColumnNameTable(instance);
    instance.groups[0]->keys = {compile(instance, u"city")};
}

void groupWithSums(benchmark::State& state) {
    Data& rows = data();
    unsorted(u"");
    // The library may call this function several times to find the number of iterations, and the
    // report is shared, so the group is added only once.
    if (rows.instance.groups.empty()) group(rows.instance);
    const Attr sum = compile(rows.instance, u"sum(price for group 1)");
    compare(
        state,
        [&] {
            std::vector<std::pair<std::size_t, double>> groups;
            for (std::size_t row = 0; row < rows.plain.size(); ++row) {
                // A group starts where the city differs from the row before. This works because
                // equal cities stand together: rows 5,000 to 5,999 are all "City 5".
                if (row == 0 || rows.plain[row].city != rows.plain[row - 1].city) groups.emplace_back(row, 0);
                groups.back().second += rows.plain[row].price;
            }
            benchmark::DoNotOptimize(groups.data());
        },
        [&] {
            vxRecalcAllAggregates(rows.instance);
            // Reads the sum at the last row, which belongs to the last group, so the result is
            // used within the time.
            benchmark::DoNotOptimize(numberAt(rows.instance, sum, rowCount - 1));
        });
}

// Sets an item in each row of a report with groups and totals, and then reads a sum and a total. This is compared with
// a report without groups.
void setItems(benchmark::State& state) {
    constexpr int count = 100'000;
    // These reports are separate from the shared one, because their items are overwritten and
    // their rows are replaced.
    VX_INSTANCE &simple = newReport(), &grouped = newReport();
    group(grouped);
    const Attr sum = compile(grouped, u"sum(price for group 1)"), total = compile(grouped, u"sum(price)");
    const auto change = [](VX_INSTANCE& instance) {
        // Column 5 is the quantity. Columns count from 1, while the rows count from 0.
        for (int row = 0; row < count; ++row) vxRowSetItemValue(instance, row, 5, 1.0);
    };
    compare(
        state, [&] { change(simple); },
        [&] {
            change(grouped);
            // Reading both values is inside the clock, so work that the changes put off until a
            // value is needed is counted as well.
            benchmark::DoNotOptimize(numberAt(grouped, total, 0) + numberAt(grouped, sum, 0));
        },
        [&] {
            // Each iteration starts with freshly filled rows in both reports, so no variant works
            // on values left by the one before.
            for (VX_INSTANCE* instance : {&simple, &grouped}) {
                vxResetRows(*instance);
                fill(*instance->rows.set, count);
            }
        });
    destroyInstance(simple);
    destroyInstance(grouped);
}

// Changes a cell of a report with twenty totals, and computes all totals. This is compared with adding up a column
// once.
void changeAmongTotals(benchmark::State& state) {
    Data& rows = data();
    std::vector<Attr> totals;
    // Nine functions for two columns give 18 totals; the median and the greatest name make twenty.
    for (const char16_t* function : {u"sum", u"avg", u"count", u"max", u"min", u"stdev", u"varp", u"first", u"last"})
        for (const char16_t* column : {u"price", u"id"})
            totals.push_back(compile(rows.instance, (std::u16string(function) + u"(" + column + u")").c_str()));
    totals.push_back(compile(rows.instance, u"median(price)"));
    totals.push_back(compile(rows.instance, u"max(name)"));
    const auto showAll = [&] {
        for (const Attr& total : totals) {
            VX_EVAL_CONTEXT context(rows.instance, 0);
            benchmark::DoNotOptimize(evalValue(total, context));
        }
    };
    // Computes all totals once before the measurement, so that an iteration pays for the effect of
    // one change and not for the first computation.
    showAll();
    double price = 0;
    compare(
        state,
        [&] {
            double sum = 0;
            for (const Sold& row : rows.plain) sum += row.price;
            benchmark::DoNotOptimize(sum);
        },
        [&] {
            // Column 4 is the price, in a row in the middle. The value grows with each iteration,
            // so it is never the one set just before.
            vxRowSetItemValue(rows.instance, rowCount / 2, 4, ++price);
            showAll();
        });
}

// Benchmarks run in the order of registration. This one comes before the sorts, which reorder the
// shared rows, and before groupWithSums, which adds a group to the shared report.
BENCHMARK(changeAmongTotals)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(sortByNumber)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(sortByText)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(groupWithSums)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(setItems)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
