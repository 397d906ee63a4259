// The time and memory that many rows need. Ten times as many rows may take ten times as long, but not a hundred times.
// Work on servers is compared with direct calls of ODBC.
#include "bench/duration.h"
#include "bench/memory.h"
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/database/update.h"
#include "engine/model/life.h"
#include "engine/model/table.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/import.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/db/row_block.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"
#include "platform/windows/window.h"

#include <benchmark/benchmark.h>
#include <sql.h>
#include <sqlext.h>
#include <sqlite3.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <string>

namespace {

// Ends after a complete element, so ShownReport can append further bands, columns and computed
// fields as plain text.
constexpr const char16_t* definition =
    uR"(release 10; detail(height=20) table(column=(type=long name=id dbname="id") )"
    uR"(column=(type=char(30) name=name dbname="name")) )"
    uR"(column(band=detail id=1 x="0" y="0" width="90" height="18") )"
    uR"(column(band=detail id=2 x="100" y="0" width="190" height="18"))";

// A report in a window, which is notified of each new row.
class ShownReport {
public:
    explicit ShownReport(std::u16string_view more = {}) {  // added to the definition
        orvexStandAlone();
        report_ = vxCompile((definition + std::u16string(more)).c_str(), nullptr, nullptr, nullptr);
        // The constructor does not show the frame. Measurements that paint call showWindow() on it
        // themselves, whereas importRows() and insertRows() work without that.
        frame_ = vxMakeWindow(u"", 400, 300, vxDefaultProcedure);
        constexpr std::uint32_t childWithBars = 0x50300000;
        window = vxCreateWindow(nullptr, nullptr, childWithBars, 0, 0, 400, 300, frame_, 1, nullptr, report_);
    }
    // The report's window is a child of the frame and goes with it. Copying is forbidden because
    // two objects would destroy the same frame.
    ~ShownReport() { vxDestroyWindow(frame_); }
    ShownReport(const ShownReport&) = delete;
    ShownReport& operator=(const ShownReport&) = delete;

    VX_HANDLE window = 0;

private:
    VX_HANDLE report_ = 0, frame_ = 0;
};

void importRows(int count) {
    const std::string path = std::filesystem::temp_directory_path() / "orvex-bench.txt";
    {
        // The block closes the file before the import. Otherwise the last lines could still be in
        // the buffer of the stream, and the number of imported rows would be wrong.
        std::ofstream file(path);
        for (int i = 0; i < count; ++i) file << i << "\tCustomer number " << i << '\n';
    }
    const ShownReport report;
    // The request holds just a pointer to the characters, so this text must live until the import
    // has returned.
    const Text name = fromUtf8(path);
    const VX_IMPORT_REQUEST request = {name.c_str(), VX_IMPORT_FROM_FILE | VX_IMPORT_TEXT};
    if (vxOpImportFile(report.window, &request) != count) std::abort();
    std::filesystem::remove(path);
}

void insertRows(int count) {
    const ShownReport report;
    // With 0 as the row, each new row is expected at the end, so the calls must return 1, 2, 3 and
    // so on. Any other number ends the program, because the time would then be that of different
    // work.
    for (int i = 1; i <= count; ++i)
        if (vxOpInsertRow(report.window, 0, 0) != i) std::abort();
}

// Measures how much longer ten times as many rows take. The ratio is 10 if each row costs the same.
template <void (*work)(int)>
void tenTimesAsMany(benchmark::State& state) {
    for (auto _ : state) {
        const double few = workFor([] { work(100'000); }), many = workFor([] { work(1'000'000); });
        // The larger run alone is reported as the time. The smaller one is there for the ratio:
        // 0.2 and 2.1 seconds would give 10.5.
        state.SetIterationTime(many);
        state.counters["ratio"] = many / few;
    }
}
BENCHMARK(tenTimesAsMany<importRows>)->Name("importRows")->Iterations(1)->UseManualTime();
BENCHMARK(tenTimesAsMany<insertRows>)->Name("insertRows")->Iterations(1)->UseManualTime();

// Runs a statement without reading results. It does not commit, so callers must do this before
// another connection can see the changes.
void execute(Database& database, std::u16string_view sql) {
    DatabaseRequest request(database);
    request.prepare(sql);
    request.execute();
}

// Shows the first page of a report that retrieves rows as needed, from a table of a thousand rows and from one of a
// million. One run uses the write-ahead log (WAL) of SQLite, with which readers do not lock the file of the database.

void firstPageAsNeeded(benchmark::State& state) {
    const std::string path = std::filesystem::temp_directory_path() / "orvex-bench.db";
    // A file left by an interrupted run would already contain the tables, and creating them would
    // fail.
    std::filesystem::remove(path);
    if (state.range(0)) {
        sqlite3* file = nullptr;
        sqlite3_open(path.c_str(), &file);
        // SQLite stores this journal mode in the file itself. It can therefore be set through a
        // connection of its own, and still holds for the one that is opened below.
        if (sqlite3_exec(file, "pragma journal_mode = wal", nullptr, nullptr, nullptr) != SQLITE_OK) std::abort();
        sqlite3_close(file);
    }
    const auto database = Database::connect({.vendor = u"SQLite", .database = fromUtf8(path)});
    // The order matters, because the small table is filled from the large one. Its rows are thus
    // the same as the first thousand of the other.
    for (const char16_t* sql : {u"create table few (id integer primary key, name varchar(30))",
                                u"create table many (id integer primary key, name varchar(30))",
                                u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 1000000) "
                                u"insert into many select i, 'Customer number ' || i from n",
                                u"insert into few select * from many where id <= 1000"})
        execute(*database, sql);
    // Ends the transaction that wrote the tables, so the measured queries do not run inside it.
    database->commit();

    // Each call makes a new report, so no rows of an earlier run are left in it. Creating and
    // showing the window stays outside the measured time.
    const auto show = [&](const char16_t* table) {
        const ShownReport shown;
        showWindow(topLevelOf(shown.window));
        VX_INSTANCE& report = *reportIn(shown.window);
        report.table->dataSource = VX_TABLE::DataSource::select;
        report.table->sql.pieces = {{Text(u"select id, name from " + std::u16string(table))}};
        report.table->retrieveAsNeeded = true;
        retrieveState(report).transaction = database;
        return secondsFor([&] {
            // Both tables have at least a thousand rows, so more than 100 at once would mean that
            // rows are not retrieved as needed. A retrieval without a count also ends the program.
            if (const auto count = vxRetrieveRows(report); !count || *count > 100) std::abort();
            updateWindow(shown.window);
        });
    };
    double few = 1, many = 1;  // the shortest times, because other programs on the machine should not count
    for (auto _ : state) {
        // Both tables are measured in every round, so a slow phase of the machine affects both of
        // them.
        few = std::min(few, show(u"few"));
        const double time = show(u"many");
        many = std::min(many, time);
        state.SetIterationTime(time);
    }
    // Near 1 if the size of the table makes no difference. The ratio uses the shortest times,
    // while the reported time is that of each round with the large table.
    state.counters["ratio"] = many / few;
    std::filesystem::remove(path);
}
BENCHMARK(firstPageAsNeeded)
    ->ArgName("wal")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(20)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Shows a thousand rows, and then a million, and measures how long the window takes to paint them for the first time.
// Each row is as high as its text. A text in the header shows the number of pages.

void firstPaint(benchmark::State& state) {
    const auto show = [&](int count) {
        // The added column shows the name a second time, but 90 wide instead of 190 and with a
        // height that follows the text. The number of pages in the header depends on the heights
        // of all rows, not just of those in the window.
        const ShownReport shown(
            uR"( column(band=detail id=2 x="300" y="0" width="90" height="18" height.autosize=yes) )"
            u"header(height=20) "
            uR"_(compute(band=header expression="page() + ' of ' + pagecount()" x="0" y="0" width="90" )_"
            uR"(height="18"))");
        VX_INSTANCE& report = *reportIn(shown.window);
        // A result that is not null reports a failure here, so the program ends instead of
        // measuring another layout.
        if (vxModify(shown.window, u"orvex.detail.height.autosize=yes")) std::abort();
        if (state.range(0) && vxModify(shown.window, u"orvex.print.preview=yes")) std::abort();
        showWindow(topLevelOf(shown.window));
        // Paints the window while it is still empty. The measured update below then contains the
        // work for the rows, but not the first appearance of the window.
        updateWindow(shown.window);
        RowSet& rows = *report.rows.set;
        for (int row = 0; row < count; ++row) rows.store(rows.append(), 2, Text(u"a customer who needs some lines"));
        // The rows were stored directly in the row set, past the functions that work on the
        // window. The report has to be told before the update, or the window would have no reason
        // to paint.
        tellRowsChanged(report);
        return workFor([&] { updateWindow(shown.window); });
    };
    double few = 0, many = 0;
    for (auto _ : state) {
        few += show(1000);
        const double time = show(1'000'000);
        many += time;
        state.SetIterationTime(time);
    }
    // Both sums come from the same number of rounds, so this equals the ratio of the averages. It
    // compares a million rows with a thousand: 1000 would mean that the time grows in step with
    // the rows.
    state.counters["ratio"] = many / few;
}
BENCHMARK(firstPaint)
    ->ArgName("preview")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(10)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Changes one value in a window with totals, and paints the new totals. This is compared with adding up the column
// once.

using Totals = std::vector<std::u16string>;

void leaveChangedCell(benchmark::State& state, const Totals& expressions) {
    std::u16string totals = u" footer(height=100)";
    // All totals lie on the same spot of the footer. They need no room of their own, and each of
    // them still belongs to the visible part of the window.
    for (const std::u16string& total : expressions)
        totals += u" compute(band=footer expression=\"" + total + u"\" x=\"0\" y=\"0\" width=\"90\" height=\"18\")";
    const ShownReport shown(totals);
    showWindow(topLevelOf(shown.window));
    VX_INSTANCE& report = *reportIn(shown.window);
    RowSet& rows = *report.rows.set;
    std::vector<double> values(1'000'000);
    for (std::size_t i = 0; i < values.size(); ++i) {
        const RowId row = rows.append();
        // 1000003 is a prime above the number of rows, so all values differ, and they are not
        // sorted: row 1 gets 7919, row 2 gets 15838, and row 127 gets 1005713 - 1000003 = 5710.
        rows.store(row, 1, double(i * 7919 % 1000003));
        rows.store(row, 2, Text(u"a customer"));
    }
    tellRowsChanged(report);
    // The first paint forms all totals from the whole column. It happens before the loop, so the
    // rounds measure what one change costs afterwards.
    updateWindow(shown.window);
    double pass = 0, ours = 0, next = 0;
    for (auto _ : state) {
        // The yardstick: copying the column out of the row set and adding it up once.
        pass += secondsFor([&] {
            rows.read(1, rows.rows(), values);
            benchmark::DoNotOptimize(std::reduce(values.begin(), values.end()));
        });
        const double time = secondsFor([&] {
            // The rounds write 1, 2, 3 and so on into the same cell. Writing an equal value again
            // might leave the totals nothing to do.
            vxRowSetItemValue(report, 3, 1, ++next);
            updateWindow(shown.window);
        });
        ours += time;
        state.SetIterationTime(time);
    }
    // Below 1 if a change, including the painting, costs less than one pass over the column.
    state.counters["ratio"] = ours / pass;
}

Totals twentyTotals() {
    Totals totals = {u"median(id for all)", u"max(name for all)"};
    // Nine functions with two arguments make 18 totals, and the two above complete the twenty.
    // Each function gets a plain column and a computed value, as in "sum(id)" and "sum(id * 2)".
    for (const char16_t* function : {u"sum", u"avg", u"count", u"max", u"min", u"stdev", u"varp", u"first", u"last"})
        for (const char16_t* argument : {u"id", u"id * 2"})
            totals.push_back(std::u16string(function) + u"(" + argument + u" for all)");
    return totals;
}
BENCHMARK_CAPTURE(leaveChangedCell, amongTwenty, twentyTotals())
    ->Iterations(20)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
// At first all million values are distinct. The first edit replaces 23757 by 1, which another row
// already has, so the count falls to 999999.
BENCHMARK_CAPTURE(leaveChangedCell, ofDistinctValues, Totals{u"count(id for all distinct)"})
    ->Iterations(20)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
// After each edit, the new value is the one that occurs twice: first 1, then 2. The mode therefore
// moves in every round.
BENCHMARK_CAPTURE(leaveChangedCell, ofTheMostFrequentValue, Totals{u"mode(id for all)"})
    ->Iterations(20)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// The following measurements work on a server, and are compared with direct calls of ODBC. ORVEX_TEST_POSTGRES and
// ORVEX_TEST_MARIADB contain the connection strings of the servers.

constexpr int changedRows = 50'000;

// Opens a connection of its own, passes a statement to the work, commits and releases everything.
// Callers measure the whole call, so connecting and committing are part of the time by hand.
template <class Work>
void workByHand(const std::string& server, Work work) {
    SQLHENV environment = nullptr;
    SQLHDBC connection = nullptr;
    SQLHSTMT statement = nullptr;
    SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment);
    // ODBC requires the version to be set before a connection handle is allocated from the
    // environment.
    SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    SQLAllocHandle(SQL_HANDLE_DBC, environment, &connection);
    // SQLDriverConnect() takes characters that are not const, hence the copy.
    std::string text = server;
    SQLDriverConnect(connection, nullptr, reinterpret_cast<SQLCHAR*>(text.data()), SQL_NTS, nullptr, 0, nullptr,
                     SQL_DRIVER_NOPROMPT);
    // Without this, each statement would be committed separately. Now all the work is one
    // transaction, which ends with SQLEndTran() below.
    SQLSetConnectAttr(connection, SQL_ATTR_AUTOCOMMIT, reinterpret_cast<SQLPOINTER>(SQL_AUTOCOMMIT_OFF), 0);
    SQLAllocHandle(SQL_HANDLE_STMT, connection, &statement);
    work(statement);
    SQLEndTran(SQL_HANDLE_DBC, connection, SQL_COMMIT);
    // The order is fixed: a connection must be disconnected before its handle is freed, and the
    // environment comes last.
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    SQLDisconnect(connection);
    SQLFreeHandle(SQL_HANDLE_DBC, connection);
    SQLFreeHandle(SQL_HANDLE_ENV, environment);
}

// Updates the rows with a statement that is prepared once, and executed for each row.
void updateByHand(SQLHSTMT statement, int value) {
    std::string sql = "UPDATE bench_rows SET amount = ? WHERE id = ?";
    SQLPrepare(statement, reinterpret_cast<SQLCHAR*>(sql.data()), SQL_NTS);
    // The parameters are bound by address, and ODBC reads them at each execution. Changing `id` in
    // the loop is therefore enough to reach the next row, and both variables must live until the
    // last execution.
    SQLINTEGER amount = value, id = 0;
    SQLBindParameter(statement, 1, SQL_PARAM_INPUT, SQL_C_SLONG, SQL_INTEGER, 0, 0, &amount, 0, nullptr);
    SQLBindParameter(statement, 2, SQL_PARAM_INPUT, SQL_C_SLONG, SQL_INTEGER, 0, 0, &id, 0, nullptr);
    for (id = 1; id <= changedRows; ++id)
        if (!SQL_SUCCEEDED(SQLExecute(statement))) std::abort();
}

void updateRows(benchmark::State& state, const char* variable, const char16_t* numbers) {
    const char* server = std::getenv(variable);
    if (!server) return state.SkipWithError("it names no server");
    const auto database = Database::connect({.vendor = u"ODBC", .server = fromUtf8(server)});
    execute(*database, u"drop table if exists bench_rows");
    // `numbers` is what follows FROM, and yields g from 1 to 50000. The servers need different
    // texts: PostgreSQL has generate_series(), and MariaDB has sequence tables.
    execute(*database, u"create table bench_rows as select g as id, 0 as amount from " + std::u16string(numbers));
    execute(*database, u"alter table bench_rows add primary key (id)");
    // workByHand() uses another connection, which would not see the table before this commit.
    database->commit();

    VX_INSTANCE& report = registerInstance(std::make_unique<VX_INSTANCE>());
    // The report works without a window here, so no painting is mixed into the time.
    report.isDataStore = true;
    report.table = std::make_unique<VX_TABLE>();
    report.table->dataSource = VX_TABLE::DataSource::select;
    report.table->sql.pieces = {{u"select id, amount from bench_rows order by id"}};
    report.table->updateTable = u"bench_rows";
    report.table->keyColumns = {1};
    for (const char16_t* name : {u"id", u"amount"})
        report.table->columns.push_back(
            {.name = name, .databaseName = name, .type = ColumnType::wholeNumber, .isUpdatable = true});
    report.table->columns.front().isKey = true;
    startRows(report);
    retrieveState(report).transaction = database;
    if (vxRetrieveRows(report) != changedRows) state.SkipWithError("rows are missing");
    int value = 0;
    double byHand = 0, ours = 0;
    for (auto _ : state) {
        byHand +=
            secondsFor([&] { workByHand(server, [&](SQLHSTMT statement) { updateByHand(statement, ++value); }); });
        // Each side writes a value that the table does not contain yet: 1 by hand and 2 by the
        // report, then 3 and 4. The cells are set before the clock starts, so just the update of
        // the database is measured.
        ++value;
        for (int row = 0; row < changedRows; ++row) vxRowSetItemValue(report, row, 2, double(value));
        const double time = secondsFor([&] {
            // The commit also releases the locks on the rows. Without it, the update by hand in
            // the next round would wait for this connection.
            if (vxUpdateData(report, {.commits = true}) != Status::ok) state.SkipWithError("the update fails");
        });
        ours += time;
        state.SetIterationTime(time);
    }
    state.counters["ratio"] = ours / byHand;
    destroyInstance(report);
    execute(*database, u"drop table bench_rows");
    database->commit();
}
BENCHMARK_CAPTURE(updateRows, postgres, "ORVEX_TEST_POSTGRES", u"generate_series(1, 50000) g")
    ->Iterations(3)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(updateRows, mariadb, "ORVEX_TEST_MARIADB", u"(select seq as g from seq_1_to_50000) s")
    ->Iterations(3)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Fetches rows of four numbers and four texts with direct calls of ODBC.

void fetchByHand(SQLHSTMT statement, std::string sql) {
    SQLPrepare(statement, reinterpret_cast<SQLCHAR*>(sql.data()), SQL_NTS);
    SQLExecute(statement);
    // Each value overwrites the one before, so the rows are converted but not kept.
    char text[200];
    double number = 0;
    SQLLEN length = 0;
    while (SQL_SUCCEEDED(SQLFetch(statement))) {
        for (const SQLUSMALLINT column : {2, 3, 6, 8})
            SQLGetData(statement, column, SQL_C_CHAR, text, sizeof text, &length);
        for (const SQLUSMALLINT column : {1, 4, 5, 7})
            SQLGetData(statement, column, SQL_C_DOUBLE, &number, sizeof number, &length);
    }
}

void fetchFromServer(benchmark::State& state, const char* variable, const std::string& numbers) {
    const char* server = std::getenv(variable);
    if (!server) return state.SkipWithError("it names no server");
    // The sixth column has no "else", so it is null in every fifth row, for example where i is 5.
    const std::string sql =
        "select i, concat('Customer number ', i), concat('City ', i % 977), i * 1.25e0, i % 100, "
        "case when i % 5 > 0 then 'a note of a few words more' end, i / 7.0e0, concat('C', i) from " +
        numbers;
    const auto database = Database::connect({.vendor = u"ODBC", .server = fromUtf8(server)});
    double byHand = 0, ours = 0;
    for (auto _ : state) {
        byHand += secondsFor([&] { workByHand(server, [&](SQLHSTMT statement) { fetchByHand(statement, sql); }); });
        const double time = secondsFor([&] {
            using enum DatabaseType;
            DatabaseRequest request(*database);
            request.prepare(fromUtf8(sql));
            // The types follow the order of the columns in the query. Numbers are columns 1, 4, 5
            // and 7, as in fetchByHand(), so a change of the query must be made in both places.
            request.bindResults({{number}, {text}, {text}, {number}, {number}, {text}, {number}, {text}});
            request.execute();
            // The rows arrive in blocks, and the same block is filled again by each fetch. One
            // text of each block is used, so that the compiler keeps the work.
            for (RowBlock rows; request.fetch(rows);) benchmark::DoNotOptimize(rows.text(1, 0));
        });
        ours += time;
        state.SetIterationTime(time);
    }
    state.counters["ratio"] = ours / byHand;
}
BENCHMARK_CAPTURE(fetchFromServer, postgres, "ORVEX_TEST_POSTGRES", "generate_series(1, 1000000) s(i)")
    ->Iterations(3)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fetchFromServer, mariadb, "ORVEX_TEST_MARIADB", "(select seq as i from seq_1_to_1000000) s")
    ->Iterations(3)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// Returns the memory of a million rows in megabytes. One column contains only a hundred different texts.

double memoryOf(bool onDisk) {
    using enum ColumnType;
    const double before = residentMegabytes();
    RowSet rows({wholeNumber, text, text, number, wholeNumber, number, text});
    rows.keepOnDisk(onDisk);
    // Columns of the row set are counted from 1, but those of the block from 0. Column 5, a whole
    // number, is therefore column 4 of the block below.
    const std::vector<int> columns = {1, 2, 3, 4, 5, 6, 7};
    std::vector<DatabaseType> types;
    for (const int column : columns) types.push_back(fetchedAs(rows.type(column)));
    RowBlock block;
    // The outer loop does not advance `i`; the inner one does, once for each finished row. With
    // 1000 rows to a block, append() is called a thousand times.
    for (int i = 0; i < 1'000'000;) {
        for (block.start(types, 1000); !block.isFull(); block.rowEnded(), ++i) {
            const int row = block.rowCount();
            // The characters are first written into the text memory of the block, and end() then
            // yields what the column stores. Both calls must get the same size.
            const auto setText = [&](int column, const std::string& value) {
                std::ranges::copy(value, block.textMemory().begin(value.size()));
                block.column(column).set(row, block.textMemory().end(value.size()));
            };
            for (const int column : {0, 4}) block.column(column).set(row, std::int32_t{i});
            for (const int column : {3, 5}) block.column(column).set(row, i * 1.25);
            setText(1, "Customer number " + std::to_string(i));
            setText(2, "City " + std::to_string(i % 100));
            setText(6, "C" + std::to_string(i));
        }
        rows.append(block, columns);
    }
    // Read while `rows` still exists, because its memory would otherwise be missing from the
    // difference.
    return residentMegabytes() - before;
}

void memoryOnDisk(benchmark::State& state) {
    for (auto _ : state) {
        const double onDisk = memoryOf(true);
        state.counters["MB"] = onDisk;
        state.counters["ratio"] = onDisk / memoryOf(false);
    }
}
BENCHMARK(memoryOnDisk)->Iterations(1)->Unit(benchmark::kMillisecond);

// Compares the peak memory of vxGetFullState() with the size of its result. The state is in memory twice: as the
// result, and as the streams of the storage.
void memoryOfState(benchmark::State& state) {
    const ShownReport shown;
    RowSet& rows = *reportIn(shown.window)->rows.set;
    for (int i = 0; i < 1'000'000; ++i) rows.store(rows.append(), 2, Text(u"a customer of some characters"));
    for (auto _ : state) {
        void* bytes = nullptr;
        int size = 0, count = 0;
        // The size is assigned inside the measured function, and is needed below for the ratio. A
        // size of 0 or less counts as a failure.
        const double peak = peakOf([&] { return (size = vxGetFullState(shown.window, &bytes, &count)) > 0; });
        state.counters["MB"] = peak;
        // The peak is in megabytes and the size in bytes. With 60000000 bytes, a peak of 120 would
        // give 2, which is the state held twice.
        state.counters["ratio"] = peak * 1e6 / size;
        vxStgFree(shown.window, bytes);
    }
}
BENCHMARK(memoryOfState)->Iterations(1)->Unit(benchmark::kMillisecond);

// Compares the memory of an idle window that has a report in each row with the memory of the same rows without reports.
// With `seen`, the user has already been on the last page.
void reportInEachRow(benchmark::State& state) {
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    // The stream is a temporary object, so the file is closed at the end of this statement and
    // complete before a report loads it. Its query needs no table: the argument 7 gives the row 7,
    // "Customer number 7".
    std::ofstream(folder / "bench_lines.orvex")
        << "release 10; orvex(units=1) header(height=0) detail(height=18) summary(height=0) footer(height=0) "
           R"(table(column=(type=long name=line dbname="line") column=(type=char(30) name=name dbname="name") )"
           R"(retrieve="select :order, 'Customer number ' || :order" arguments=(("order", number))) )"
           R"(column(band=detail id=2 x="0" y="0" width="180" height="18"))";
    const auto database = Database::connect({.vendor = u"SQLite", .database = u":memory:"});
    const auto show = [&](std::u16string_view reports) {
        const double before = residentMegabytes();
        const ShownReport shown(reports);
        VX_INSTANCE& report = *reportIn(shown.window);
        const std::u16string path = folder.u16string();
        const char16_t* const folders[] = {path.c_str()};
        // The nested report is named just "bench_lines", so the folder of its file must be known
        // before the rows are shown.
        vxSetLibrary(shown.window, folders, 1);
        retrieveState(report).transaction = database;
        if (vxModify(shown.window, u"orvex.detail.height.autosize=yes")) std::abort();
        RowSet& rows = *report.rows.set;
        // Only the id is stored. It is also the argument that each row passes to its nested
        // report.
        for (int row = 1; row <= 300'000; ++row) rows.store(rows.append(), 1, double(row));
        tellRowsChanged(report);
        showWindow(topLevelOf(shown.window));
        updateWindow(shown.window);
        if (state.range(0)) scrollDown(report, ScrollTo::last);
        const bool never = false;
        // The flag stays false, so it is not what ends this call. Pending messages are handled
        // before the memory is read, because the window should be idle by then.
        runMessagesUntil(never);
        return residentMegabytes() - before;
    };
    for (auto _ : state) {
        // The same rows without nested reports are the basis, so the ratio shows what the reports
        // add. If it is 3, they need twice as much as everything else.
        const double plain = show(u"");
        const double ours = show(
            uR"(report(band=detail dataobject="bench_lines" nest_arguments=(("id")) x="200" y="0" )"
            uR"(width="190" height="18" height.autosize=yes))");
        state.counters["MB"] = ours;
        state.counters["ratio"] = ours / plain;
    }
    // The file must stay until all rounds are over, because nested reports are loaded from it.
    std::filesystem::remove(folder / "bench_lines.orvex");
}
BENCHMARK(reportInEachRow)->ArgName("seen")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
