// Fetching a million rows into typed values, and retrieving them into a report. Both are compared with a loop that only
// reads the rows with SQLite's own functions.
#include "bench/duration.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/model/table.h"
#include "platform/db/db.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <algorithm>
#include <filesystem>
#include <limits>
#include <memory>

namespace {

constexpr const char16_t* select = u"select id, name, city, price, quantity, note, weight, code from sold";

// A table of a million rows, each with four numbers and four texts of usual lengths.
class Sold {
public:
    Sold() : file(std::filesystem::temp_directory_path() / "orvex-bench.db") {
        std::filesystem::remove(file);
        database = Database::connect({.vendor = u"SQLite", .database = Text(file.u16string())});
        const auto run = [&](const char16_t* sql) {
            DatabaseRequest request(*database);
            request.prepare(sql);
            request.execute();
        };
        run(u"create table sold (id integer primary key, name text, city text, price real, quantity integer, note "
            u"text, "
            u"weight real, code text)");
        run(u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 1000000) "
            u"insert into sold select i, 'Customer number ' || i, 'City ' || i % 977, i * 1.25, i % 100, "
            u"case when i % 5 = 0 then null else 'a note of a few words more ' || i % 13 end, i / 7.0, 'C' || i from "
            u"n");
        database->commit();
    }
    ~Sold() {
        database.reset();
        std::filesystem::remove(file);
    }
    std::filesystem::path file;
    std::shared_ptr<Database> database;
};

Sold& sold() {
    static Sold only;
    return only;
}

// Reads the rows in the simplest way. This is measured again in every iteration, so that both ways run under the same
// conditions.
class BareLoop {
public:
    BareLoop() {
        sqlite3_open_v2(sold().file.c_str(), &database_, SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX, nullptr);
        sqlite3_prepare16_v2(database_, select, -1, &statement_, nullptr);
    }
    ~BareLoop() {
        sqlite3_finalize(statement_);
        sqlite3_close(database_);
    }
    void run() {
        while (sqlite3_step(statement_) == SQLITE_ROW) {
            for (const int text : {1, 2, 5, 7}) benchmark::DoNotOptimize(sqlite3_column_text(statement_, text));
            for (const int number : {3, 6}) benchmark::DoNotOptimize(sqlite3_column_double(statement_, number));
            for (const int number : {0, 4}) benchmark::DoNotOptimize(sqlite3_column_int(statement_, number));
        }
        sqlite3_reset(statement_);
    }

private:
    sqlite3* database_ = nullptr;
    sqlite3_stmt* statement_ = nullptr;
};

// Compares the shortest times, because a busy machine makes single runs slower, but never faster.
template <class Work, class Prepare = void (*)()>
void compareWithBareLoop(
    benchmark::State& state, Work work, Prepare prepare = [] {}) {
    BareLoop bare;
    double bareTime = std::numeric_limits<double>::max(), ourTime = bareTime;
    for (auto _ : state) {
        prepare();
        bareTime = std::min(bareTime, workFor([&] { bare.run(); }));
        const double time = workFor(work);
        ourTime = std::min(ourTime, time);
        state.SetIterationTime(time);
    }
    state.counters["ratio"] = ourTime / bareTime;
}

void fetchRows(benchmark::State& state) {
    compareWithBareLoop(state, [] {
        DatabaseRequest request(*sold().database);
        request.prepare(select);
        request.bindResults({{DatabaseType::wholeNumber},
                             {DatabaseType::text},
                             {DatabaseType::text},
                             {DatabaseType::number},
                             {DatabaseType::wholeNumber},
                             {DatabaseType::text},
                             {DatabaseType::number},
                             {DatabaseType::text}});
        request.execute();
        for (RowBlock rows; request.fetch(rows);) benchmark::DoNotOptimize(rows.text(1, 0));
    });
}
BENCHMARK(fetchRows)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

struct Report {
    VX_INSTANCE& instance = registerInstance(std::make_unique<VX_INSTANCE>());

    Report() {
        instance.isDataStore = true;
        instance.table = std::make_unique<VX_TABLE>();
        instance.table->dataSource = VX_TABLE::DataSource::select;
        instance.table->sql.pieces = {{select}};
        using enum ColumnType;
        for (const ColumnType type : {wholeNumber, text, text, number, wholeNumber, text, number, text})
            instance.table->columns.emplace_back().type = type;
        startRows(instance);
        retrieveState(instance).transaction = sold().database;
    }
    ~Report() { destroyInstance(instance); }
};

// Retrieves the rows again and again, as when a report is refreshed. The first time is not measured, because the system
// then also has to provide the memory.
void retrieveRows(benchmark::State& state) {
    Report report;
    vxRetrieveRows(report.instance);
    compareWithBareLoop(state, [&] { vxRetrieveRows(report.instance); });
    if (report.instance.rows.set->count() != 1'000'000) state.SkipWithError("rows are missing");
}
BENCHMARK(retrieveRows)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

void retrieveTheFirstTime(benchmark::State& state) {
    std::unique_ptr<Report> report;
    compareWithBareLoop(
        state, [&] { vxRetrieveRows(report->instance); }, [&] { report = std::make_unique<Report>(); });
}
BENCHMARK(retrieveTheFirstTime)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
