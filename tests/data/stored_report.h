// A report on the table `people` of a database. The fixture StoredRows, which is also in this file, creates the table
// with the rows of Ann, Bob and Cid. Tests handle the events of the report with functions, as a program would:
//
//     StoredReport report(database);
//     report.on(VX_EVENT_SQL_PREVIEW, [&](const intptr_t* arguments) { return 2; });  // 2 skips the statement
#pragma once

#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/database/update.h"
#include "engine/model/life.h"
#include "engine/model/table.h"
#include "engine/notify/notify.h"
#include "platform/text/unicode.h"
#include "tests/platform/db/databases.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

// Sets missing parameters to empty texts. A report connects by itself only if none of them is null.
inline ConnectParameters completed(const ConnectParameters& known) {
    // Only the vendor, the server and the database are taken over. The last two are built again
    // from their views, as a plain copy of a null text would stay null.
    const Text none(u"");
    return {known.vendor, none, none, Text(known.server.view()), Text(known.database.view()), none, none, {}};
}

// Holds the handle of its instance and no pointer, and looks the instance up for each use, because
// a handler can destroy the report in the middle of an event.
class StoredReport {
public:
    using Handler = std::function<int(const intptr_t* arguments)>;

    explicit StoredReport(std::shared_ptr<Database> database) : database_(std::move(database)) {
        // The instance is registered and gets its table first, since select() and addColumn()
        // reach both through `handle`. The rows are started last, when the columns are known.
        VX_INSTANCE& instance = registerInstance(std::make_unique<VX_INSTANCE>());
        handle = instance.handle;
        instance.isDataStore = true;
        instance.table = std::make_unique<VX_TABLE>();
        VX_TABLE& table = *instance.table;
        table.dataSource = VX_TABLE::DataSource::select;
        select({u"select id, name, born, weight from people order by id"});
        table.updateTable = u"people";
        addColumn(u"id", ColumnType::wholeNumber).isKey = true;
        // Key columns count from 1, so this is `id`, the column that is also marked with isKey.
        table.keyColumns = {1};
        addColumn(u"name", ColumnType::text);
        addColumn(u"born", ColumnType::date);
        addColumn(u"weight", ColumnType::number);
        // The engine hands this pointer back to notify() as `context`. The object must therefore
        // stay at its address, which is why copying is deleted.
        instance.hostContext = this;
        notifyState(instance) = {.masks = {~0u, ~0u}, .function = &StoredReport::notify};
        startRows(instance);
        state().transaction = database_;
    }
    ~StoredReport() { close(); }
    StoredReport(const StoredReport&) = delete;
    StoredReport& operator=(const StoredReport&) = delete;

    // Can be called early and more than once: when the instance is gone, the handle finds nothing
    // and the destructor has no more to do.
    void close() {
        if (VX_INSTANCE* left = findInstance(handle)) destroyInstance(*left);
    }

    // Must not be used after close(), because the result of the search is not checked. The same
    // holds for the methods below that build on it.
    VX_INSTANCE& instance() const { return *findInstance(handle); }
    VX_TABLE& table() const { return *instance().table; }
    RowSet& rows() const { return *instance().rows.set; }
    RetrieveState& state() const { return retrieveState(instance()); }
    RowId row(int number, RowBuffer buffer = RowBuffer::primary) const {  // `number` counts from 1
        // `number` must be at least 1 and at most the number of rows. 0 would become the largest
        // size_t.
        return rows().rows(buffer)[static_cast<std::size_t>(number - 1)];
    }

    // The parts of a select, texts and references to arguments: {u"select … = ", u":id"}
    void select(std::vector<Text> pieces) {
        // Replaces the earlier statement, so a test can call this again for a report that exists.
        table().sql.pieces.clear();
        for (const Text& piece : pieces) {
            const bool isReference = piece.view().starts_with(u':');
            // Stays -1 for plain text and for an unknown name. The table's arguments must be set
            // before this call: if they are named "from" and "id", the piece ":id" gets 1, while
            // without them it would get -1.
            int argument = -1;
            for (int i = 0; i < static_cast<int>(table().arguments.size()); ++i)
                if (isReference && piece.view().substr(1) == table().arguments[static_cast<std::size_t>(i)].name)
                    argument = i;
            table().sql.pieces.push_back({piece, argument, isReference});
        }
    }

    // Use the returned reference before adding another column, which may move the columns in
    // memory.
    VX_COLUMN_DESC& addColumn(const char16_t* name, ColumnType type) {
        VX_COLUMN_DESC& column = table().columns.emplace_back();
        column.name = name;
        column.databaseName = name;
        column.type = type;
        column.isUpdatable = true;
        return column;
    }

    // Tests count rows and columns from 1, but the engine counts rows from 0: set(2, 3, value)
    // changes column 3 of the engine's row 1.
    void set(int row, int column, const Value& value) { vxRowSetItemValue(instance(), row - 1, column, value); }
    void remove(int row) { vxRowDelete(instance(), row - 1); }
    void insert(std::initializer_list<Value> values) {
        const RowId row = rows().append();
        // Marks the row as new before its values are edited. Values fill the columns from 1 on.
        // There may be fewer values than columns, but not more.
        rows().setMarks(row, {.isNew = true});
        int column = 0;
        for (const Value& value : values) rows().edit(row, ++column, value);
    }

    // A later handler for the same event replaces the earlier one. The handler must not be an
    // empty function, as calling that throws.
    void on(VX_EVENT event, Handler handler) { handlers_[event] = std::move(handler); }

    // The values of all rows, as in "1 Ann 2|2 Bob 3"
    std::string shown(RowBuffer buffer = RowBuffer::primary) const {
        std::string text;
        for (const RowId row : rows().rows(buffer)) {
            text += text.empty() ? "" : "|";
            // Each value is converted with databaseValue for the type of its column before it is
            // shown. The `::` is needed because this method hides the free function of the same
            // name.
            for (int column = 1; column <= rows().columnCount(); ++column)
                text += (column == 1 ? "" : " ") +
                        ::shown(databaseValue(rows().type(column), rows().value(row, column)).value);
        }
        return text;
    }

    InstanceHandle handle = 0;
    std::vector<std::string> events;  // code and arguments, as in "769 3"

private:
    // Static, because the engine calls it as a plain function and gives the object in `context`.
    static void notify(VX_HANDLE report, unsigned, uintptr_t event, VX_HANDLE, void* context) {
        auto& self = *static_cast<StoredReport*>(context);
        const auto code = static_cast<VX_EVENT>(event >> 16);
        const NotifyState& state = notifyState(*findInstance(report));
        // Recorded before the search for a handler, so `events` also has the events that no test
        // handles.
        self.events.push_back(describe(code, state.slots.data()));
        const auto handler = self.handlers_.find(code);
        if (handler == self.handlers_.end()) return;
        // Calls a copy, because the handler may replace itself with on() or destroy this object,
        // which would otherwise destroy the function while it runs.
        const int answer = Handler(handler->second)(state.slots.data());
        // The handler may have closed the report, so it is looked up again before the answer is
        // stored. Without a handler, the answer stays as the engine has set it.
        if (VX_INSTANCE* alive = findInstance(report)) notifyState(*alive).answer = answer;
    }

    static std::string describe(VX_EVENT event, const intptr_t* arguments) {
        // Has one character for each argument of the event, where 't' means a pointer to UTF-16
        // text and others are shown as numbers. It stays empty for an unknown event, whose line is
        // then only its code.
        const char* kinds = "";
#define KINDS_OF(name, code, mask, bit, argumentKinds) \
    if (event == code) kinds = argumentKinds;
        // Expands to one comparison for each event in the list.
        VX_EVENT_LIST(KINDS_OF)
#undef KINDS_OF
        std::string line = std::to_string(event);
        for (; *kinds; ++kinds, ++arguments)
            line += *kinds == 't' ? " '" + toUtf8(reinterpret_cast<const char16_t*>(*arguments)) + "'"
                                  : " " + std::to_string(*arguments);
        return line;
    }

    std::shared_ptr<Database> database_;
    std::map<VX_EVENT, Handler> handlers_;
};

// The table `people`, on each of the databases
class StoredRows : public DatabaseTest {
protected:
    void SetUp() override {
        DatabaseTest::SetUp();
        // There is nothing to fill if the base class has made no connection.
        if (!database) return;
        create(u"people", u"id integer primary key, name varchar(50), born date, weight double precision");
        run(u"insert into people values (1, 'Ann', '1990-05-17', 60.5), (2, 'Bob', null, 80), (3, 'Cid', null, null)");
        // Without the commit, other connections such as the one in stored() would not see the
        // rows, and a rollback in a test would remove them.
        database->commit();
    }
    // Makes the database change the texts of this column to capitals whenever a row is saved.
    void shout(const std::u16string& table, const std::u16string& column) {
        // For the column `note` this is "note = upper(new.note)". SQLite takes it as the
        // assignment of an UPDATE, and the others take it after "new.".
        const std::u16string changed = column + u" = upper(new." + column + u")";
        if (isSqlite()) {
            // A SQLite trigger cannot assign to `new`, so it updates the saved row afterwards,
            // found by its `id`. The condition keeps that update from starting the trigger again,
            // and leaves out nulls and texts already in capitals.
            for (const std::u16string event : {u"insert", u"update"})
                run(u"create trigger " + table + event + u" after " + event + u" on " + table + u" when new." + column +
                    u" <> upper(new." + column + u") begin update " + table + u" set " + changed +
                    u" where id = new.id; end");
        } else if (isPostgres()) {
            // The function has the same name for each table, so a second call for another column
            // also changes what the first trigger does.
            run(u"create or replace function shout() returns trigger language plpgsql as $$ begin new." + changed +
                u"; return new; end $$");
            run(u"create trigger shout before insert or update on " + table +
                u" for each row execute function shout()");
        } else {
            for (const std::u16string event : {u"insert", u"update"})
                run(u"create trigger " + table + event + u" before " + event + u" on " + table +
                    u" for each row set new." + changed);
        }
    }
    // Makes the database change a row whenever it is updated. SQLite does so only if one of `columns` is updated.
    void onUpdate(const std::u16string& table, const std::u16string& columns, const std::u16string& change) {
        // `change` is one assignment that starts with the column, because "new." is put only in
        // front of it for PostgreSQL and MariaDB.
        if (isSqlite()) {
            run(u"create trigger on_" + table + u" after update of " + columns + u" on " + table + u" begin update " +
                table + u" set " + change + u" where id = new.id; end");
        } else if (isPostgres()) {
            // Here the name contains the table, so several tables can have such a function at the
            // same time.
            run(u"create or replace function on_" + table + u"() returns trigger language plpgsql as $$ begin new." +
                change + u"; return new; end $$");
            run(u"create trigger changes before update on " + table + u" for each row execute function on_" + table +
                u"()");
        } else {
            run(u"create trigger on_" + table + u" before update on " + table + u" for each row set new." + change);
        }
    }
    // Returns what the database holds, read through another connection.
    std::string stored(const std::u16string& sql = u"select id, name, born, weight from people order by id") {
        // A connection of its own sees only what has been committed, so a missing commit shows up
        // in the result.
        const auto beside = Database::connect(parameters);
        DatabaseRequest request(*beside);
        request.prepare(sql);
        request.execute();
        std::string text;
        // The result arrives in blocks until fetch() returns false. A block takes the column first
        // and counts both from 0, unlike the rows of a report, which take the row id first and
        // count columns from 1.
        for (RowBlock rows; request.fetch(rows);) {
            for (int row = 0; row < rows.rowCount(); ++row) {
                text += text.empty() ? "" : "|";
                for (int column = 0; column < rows.columnCount(); ++column)
                    text += (column ? " " : "") + ::shown(rows.value(column, row));
            }
        }
        return text;
    }
};
