// Commands for databases. `connect` connects a report to a database, and `commit` and `rollback` end its transaction.
// `sql` uses another connection to the same database, to show what is really stored there.
#include "host/text.h"
#include "orvex/calls.h"
#include "orvex/database.h"
#include "tests/runner/session.h"

#include <sql.h>
#include <sqlext.h>
#include <sqlite3.h>

#include <memory>

namespace {

// A source that begins with `fileMark` is a SQLite file, any other goes to ODBC.
constexpr std::string_view fileMark = "sqlite:", serverOfTests = "DSN=orvex_test";

// The connections are kept by the name of the current report, so the command `connect` must come
// first under that name.
Session::Connection& connectionOf(Session& session) {
    const auto found = session.connections.find(session.currentName);
    if (found == session.connections.end()) throw CaseFailure("connect first");
    return found->second;
}

std::string transactionError(VX_HANDLE transaction) {
    char16_t text[1000];
    const int code = vxTransError(transaction, text, std::size(text));
    return std::to_string(code) + " " + utf8Of(text);
}

VX_HANDLE open(const std::string& source) {
    const bool isFile = source.starts_with(fileMark);
    const std::u16string place = utf16Of(isFile ? source.substr(fileMark.size()) : source);
    const char16_t* none = u"";
    // SQLite and ODBC take the place in different arguments. For "sqlite:a.db" the place is
    // "a.db", while an ODBC source is passed whole.
    return vxTransConnect(isFile ? u"SQLite" : u"ODBC", none, none, isFile ? none : place.c_str(),
                          isFile ? place.c_str() : none, none, none, none);
}

Answer connect(Session& session, const Command& command) {
    std::string source = session.plain(command.rest);
    Session::Connection connection;
    if (source.starts_with('@')) {
        const auto named = session.connections.find(source.substr(1));
        if (named == session.connections.end()) throw CaseFailure("'" + source.substr(1) + "' has no transaction");
        // Both names now hold the same transaction, so `commit` or `rollback` under one also ends
        // the work of the other.
        connection = named->second;
    } else {
        // The mark is kept in front of the converted path, because `sql` later tells files and
        // servers apart by it.
        if (source.starts_with(fileMark)) source = std::string(fileMark) + session.path(source.substr(fileMark.size()));
        // The settings become part of the stored source, so the separate connection that `sql`
        // opens also works in the schema of the session.
        if (source.starts_with(serverOfTests))
            source += ";ConnSettings={create schema if not exists " + session.schema + "; set search_path to " +
                      session.schema + "}";
        connection = {open(source), source};
        if (!connection.transaction) throw CaseFailure("no connection: " + transactionError(0));
    }
    // A failed attempt has thrown before this, so an earlier connection under the name stays.
    session.connections[session.currentName] = connection;

    // Without a report, the connection is only for commands such as `sql` and `generate`.
    if (!session.reports.contains(session.currentName)) return noAnswer();
    const VX_CALL_VALUE transaction{.kind = VX_CALL_HANDLE, .handle = connection.transaction};
    if (vxCallByName(
            "vxSetTrans", session.current(), &transaction, 1, [](void*, const VX_CALL_VALUE*) {}, nullptr) != 1)
        throw CaseFailure("the report takes no transaction yet");
    return noAnswer();
}

Answer endWork(Session& session, int (*end)(VX_HANDLE)) {
    const VX_HANDLE transaction = connectionOf(session).transaction;
    if (end(transaction) != 0) throw CaseFailure("the database refuses: " + transactionError(transaction));
    return noAnswer();
}
Answer commit(Session& session, const Command&) { return endWork(session, vxTransCommit); }
Answer rollback(Session& session, const Command&) { return endWork(session, vxTransRollback); }

// Values are separated by tabs, and a null is shown as the word null, unlike an empty text, which
// adds nothing.
void addValue(std::string& line, bool isFirst, const char* value) {
    if (!isFirst) line += '\t';
    line += value ? value : "null";
}

Answer askFile(const std::string& file, const std::string& sql) {
    sqlite3* database = nullptr;
    sqlite3_open(file.c_str(), &database);
    // Closes the database also when the failure below is thrown. The message is read before that,
    // as it belongs to the database.
    const std::unique_ptr<sqlite3, int (*)(sqlite3*)> closed(database, sqlite3_close);
    Answer rows;
    // SQLite calls this once for each row. `to` is `rows`, and a result other than 0 would stop
    // the query.
    const auto addRow = [](void* to, int count, char** values, char**) {
        std::string& line = static_cast<Answer*>(to)->emplace_back();
        for (int i = 0; i < count; ++i) addValue(line, i == 0, values[i]);
        return 0;
    };
    if (sqlite3_exec(database, sql.c_str(), addRow, &rows, nullptr) != SQLITE_OK)
        throw CaseFailure(sqlite3_errmsg(database));
    return rows;
}

// Owns an ODBC handle. In askServer(), the statement is destroyed first, then the connection, then
// the environment, which is the order that ODBC needs. A copy would free the same handle twice.
struct Handle {
    Handle(SQLSMALLINT ofKind, SQLHANDLE parent) : kind(ofKind) { SQLAllocHandle(kind, parent, &handle); }
    ~Handle() {
        // A connection must be closed before its handle can be freed.
        if (kind == SQL_HANDLE_DBC) SQLDisconnect(handle);
        SQLFreeHandle(kind, handle);
    }
    void check(SQLRETURN result) const {
        // SQL_NO_DATA is no failure: an update or delete that finds no rows returns it.
        if (SQL_SUCCEEDED(result) || result == SQL_NO_DATA) return;
        SQLCHAR text[1000] = "", state[6] = "";
        SQLGetDiagRec(kind, handle, 1, state, nullptr, text, sizeof text, nullptr);
        throw CaseFailure(std::to_string(result) + " " + reinterpret_cast<const char*>(state) + " " +
                          reinterpret_cast<const char*>(text));
    }
    SQLSMALLINT kind;
    SQLHANDLE handle = nullptr;
};

SQLWCHAR* wide(std::u16string& text) { return reinterpret_cast<SQLWCHAR*>(text.data()); }

Answer askServer(const std::string& source, const std::string& sql) {
    const Handle environment(SQL_HANDLE_ENV, nullptr);
    // ODBC needs the version before a connection can be allocated.
    SQLSetEnvAttr(environment.handle, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    const Handle connection(SQL_HANDLE_DBC, environment.handle);
    // A source such as orvex_test, without "=", is taken as the name of a data source and becomes
    // DSN=orvex_test.
    std::u16string text = utf16Of(source.find('=') == source.npos ? "DSN=" + source : source);
    connection.check(SQLDriverConnectW(connection.handle, nullptr, wide(text), SQL_NTS, nullptr, 0, nullptr, 0));
    const Handle statement(SQL_HANDLE_STMT, connection.handle);
    text = utf16Of(sql);
    statement.check(SQLExecDirectW(statement.handle, wide(text), SQL_NTS));
    SQLSMALLINT count = 0;
    SQLNumResultCols(statement.handle, &count);
    Answer rows;
    // A statement without a result, such as an insert, has no columns, and fetching would fail.
    while (count > 0 && SQL_SUCCEEDED(SQLFetch(statement.handle))) {
        std::string& line = rows.emplace_back();
        for (SQLUSMALLINT column = 1; column <= count; ++column) {
            std::u16string value(10000, u'\0');
            SQLLEN length = 0;
            // The size is in bytes, two for each UTF-16 unit. The value ends with a zero unit, so
            // c_str() drops the rest of the 10000.
            statement.check(SQLGetData(statement.handle, column, SQL_C_WCHAR, value.data(),
                                       static_cast<SQLLEN>(value.size() * 2), &length));
            const std::string shown = utf8Of(value.c_str());
            addValue(line, column == 1, length == SQL_NULL_DATA ? nullptr : shown.c_str());
        }
    }
    return rows;
}

Answer sql(Session& session, const Command& command) {
    const std::string& source = connectionOf(session).source;
    const std::string text = session.textOf(command);
    return source.starts_with(fileMark) ? askFile(source.substr(fileMark.size()), text) : askServer(source, text);
}

const CommandRow rows[] = {{"connect", connect}, {"commit", commit}, {"rollback", rollback}, {"sql", sql}};

}  // namespace
