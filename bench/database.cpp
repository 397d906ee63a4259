// Fetching a million rows into typed values, against a loop that only reads them with SQLite's own functions.
#include "platform/db/db.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <filesystem>

namespace {

constexpr const char16_t* select = u"select id, name, city, price, quantity, note, weight, code from sold";

// Four numbers and four texts a row, of everyday lengths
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

void readBare(benchmark::State& state) {
    sqlite3* database;
    sqlite3_open_v2(sold().file.c_str(), &database, SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX, nullptr);
    sqlite3_stmt* statement;
    sqlite3_prepare16_v2(database, select, -1, &statement, nullptr);
    for (auto _ : state) {
        while (sqlite3_step(statement) == SQLITE_ROW) {
            for (const int text : {1, 2, 5, 7}) benchmark::DoNotOptimize(sqlite3_column_text(statement, text));
            for (const int number : {3, 6}) benchmark::DoNotOptimize(sqlite3_column_double(statement, number));
            for (const int number : {0, 4}) benchmark::DoNotOptimize(sqlite3_column_int(statement, number));
        }
        sqlite3_reset(statement);
    }
    sqlite3_finalize(statement);
    sqlite3_close(database);
}
BENCHMARK(readBare)->Unit(benchmark::kMillisecond);

void fetchRows(benchmark::State& state) {
    for (auto _ : state) {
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
    }
}
BENCHMARK(fetchRows)->Unit(benchmark::kMillisecond);

}  // namespace
