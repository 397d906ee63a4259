// Databases that are used through their ODBC drivers.
#include "platform/db/driver.h"
#include "platform/db/odbc/connection_text.h"
#include "platform/db/odbc/dialects.h"
#include "platform/db/odbc/statement.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <charconv>
#include <map>

namespace {

// Replaces each mark, such as %t, with the text that `meaning` returns for it. Unknown marks stay.
template <class Meaning>
std::u16string filled(std::u16string_view text, Meaning meaning) {
    std::u16string result;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const bool isMark = text[at] == u'%' && at + 1 < text.size();
        const std::optional<std::u16string> value = isMark ? meaning(text[at + 1]) : std::nullopt;
        value ? void(result += *value) : result.push_back(text[at]);
        at += value.has_value();
    }
    return result;
}

std::u16string filled(std::u16string_view text, char16_t mark, std::u16string_view value) {
    return filled(text,
                  [&](char16_t found) { return found == mark ? std::optional(std::u16string(value)) : std::nullopt; });
}

SQLHENV environment() {
    static const SQLHENV only = [] {
        SQLHENV made = nullptr;
        SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &made);
        SQLSetEnvAttr(made, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
        return made;
    }();
    return only;
}

void connect(const OwnedHandle& connection, const SentText& text) {
    connection.check(
        SQLDriverConnectW(connection, nullptr, text.data(), text.size(), nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT));
}

class OdbcConnection : public DatabaseConnection {
public:
    explicit OdbcConnection(const ConnectParameters& parameters);
    ~OdbcConnection() override;

    std::unique_ptr<DatabaseStatement> prepare(std::u16string_view sql) override {
        return std::make_unique<OdbcStatement>(connection_, abilities_, sql, mayChangeData(sql));
    }

    void run(std::u16string_view sql) override;
    void beginWork() override;
    void endWork(WorkEnd end) override;
    void endFailedRead() override;
    bool hasLostWork() const override { return hasLostWork_; }
    std::optional<WorkCounts> endsOfWork() override;
    bool keptChanges(const std::vector<std::u16string>& table) override;
    bool failureSpoilsWork() const override { return isWorking_ && dialect_->failureSpoilsWork; }
    bool keepsRowsAfter(WorkEnd end) const override {
        return number(end == WorkEnd::commit ? SQL_CURSOR_COMMIT_BEHAVIOR : SQL_CURSOR_ROLLBACK_BEHAVIOR) ==
               SQL_CB_PRESERVE;
    }
    bool keepsRowsAtBegin() const override { return !dialect_->dropsRowsAtBegin; }
    bool hasSeveralResults() const override { return hasSeveralResults_; }
    bool readersBlockCommits() const override { return dialect_->readersBlockCommits; }

    bool sendsManyAtOnce() const override { return abilities_.takesArrays; }
    bool hasProcedures() const override { return text(SQL_PROCEDURES) == u"Y"; }
    void beginProcedure() override;
    void takeBackProcedure() override;
    std::unique_ptr<DatabaseStatement> executeProcedure(std::u16string_view call, int resultSet,
                                                        std::span<const DatabaseParameter> parameters) override;
    std::int64_t callProcedure(const std::vector<std::u16string>& name,
                               std::vector<ProcedureArgument>& arguments) override;

    std::u16string quotedPart(std::u16string_view name) const override;
    std::u16string textLiteral(std::u16string_view text) override;
    bool quotesNumbersForColumns() const override { return dialect_->quotesNumbersForColumns; }
    std::u16string likeOperand(std::u16string_view expression) const override {
        return filled(dialect_->likeOperand, u'e', expression);
    }
    std::u16string exactMatchOperand(std::u16string_view column, const std::vector<std::u16string>&) const override {
        return filled(dialect_->exactMatchOperand, u'e', column);
    }
    bool locksScannedRows() const override { return dialect_->locksScannedRows; }
    bool infersParameterTypes() const override { return dialect_->infersParameterTypes; }
    std::u16string decimalLiteral(const VX_DECIMAL& value) const override { return sqlText(decimalText(value)); }
    std::u16string dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const override;

    bool returnsInserted(const std::vector<std::u16string>& table, std::span<const std::u16string> columns) override;
    std::u16string identityQuery(const std::vector<std::u16string>& table, std::u16string_view column) override {
        return questionOfColumn(dialect_->identity, table, column);
    }
    std::u16string movedIdentityQuery(const std::vector<std::u16string>& table, std::u16string_view column) override {
        return questionOfColumn(dialect_->movedIdentity, table, column);
    }
    std::vector<Text> primaryKey(const std::vector<std::u16string>& table) override;
    std::vector<DeclaredColumn> tableColumns(const std::vector<std::u16string>& table) override;
    std::optional<std::uint64_t> roomFor(const std::vector<std::u16string>& table, std::u16string_view column) override;
    bool isReferredTo(const std::vector<std::u16string>& table) override;
    bool hasTable(const std::vector<std::u16string>& table) override;

private:
    std::u16string text(SQLUSMALLINT fact) const {
        char16_t value[256] = u"";
        SQLSMALLINT bytes = 0;
        SQLGetInfoW(connection_, fact, value, sizeof value, &bytes);
        return value;
    }
    int rowsOfPart() const {
        SQLINTEGER rows = 1;
        if (dialect_->partOption != 0)
            SQLGetConnectAttrW(connection_, dialect_->partOption, &rows, sizeof rows, nullptr);
        return std::max(rows, 1);
    }
    int number(SQLUSMALLINT fact) const {
        SQLUSMALLINT value = 0;
        SQLGetInfoW(connection_, fact, &value, sizeof value, nullptr);
        return value;
    }
    SQLUINTEGER bits(SQLUSMALLINT fact) const {
        SQLUINTEGER value = 0;
        SQLGetInfoW(connection_, fact, &value, sizeof value, nullptr);
        return value;
    }
    void setAutocommit(bool isOn) {
        const auto value = static_cast<std::uintptr_t>(isOn ? SQL_AUTOCOMMIT_ON : SQL_AUTOCOMMIT_OFF);
        connection_.check(SQLSetConnectAttrW(connection_, SQL_ATTR_AUTOCOMMIT, reinterpret_cast<SQLPOINTER>(value), 0));
    }
    std::function<void()> canceller(const SentText& connection);
    bool isConnected() const;
    bool escapesBackslashes();
    // Sends the question, and returns the values of one column. Columns count from 0.
    std::vector<Text> names(std::u16string_view question, int column = 0);
    template <class Run>
    auto runCall(const std::u16string& call, Run run);
    bool mayAnswerNothing(const std::vector<std::u16string>& procedure);
    bool hasRolledBack();
    std::u16string questionOfColumn(Dialect::Question question, const std::vector<std::u16string>& table,
                                    std::u16string_view column);
    std::u16string questionFor(Dialect::Question question, const std::vector<std::u16string>& table,
                               std::span<const std::u16string> columns = {});
    void checkReferences();
    struct CatalogueName {
        SentText database, schema, name;
    };
    CatalogueName catalogueName(const std::vector<std::u16string>& table);

    OwnedHandle connection_;
    OdbcStatement::Abilities abilities_;
    bool isWorking_ = false, hasLostWork_ = false, hasSeveralResults_ = true;
    const Dialect* dialect_ = nullptr;
    std::u16string quote_;
    // What is known about the procedures that were called in the current transaction: whether they may return no row
    // although they have changed something, and whether they have to be called without {call …}.
    std::map<std::vector<std::u16string>, bool> mayAnswerNothing_;
    std::map<std::u16string, bool> areCalledPlainly_;
    // The result of endsOfWork() before the call of a procedure that returns rows.
    std::optional<WorkCounts> endsBeforeProcedure_;
};

OdbcConnection::OdbcConnection(const ConnectParameters& parameters) : connection_(SQL_HANDLE_DBC, environment()) {
    std::u16string text = connectionText(parameters);
    const auto connectAs = [&](const SentText& sent) {
        try {
            connect(connection_, sent);
        } catch (const DatabaseError& error) {
            throw DatabaseError(error.code(), withoutSecrets(std::u16string(error.text()), text));
        }
    };
    connectAs(SentText(text));
    dialect_ = &dialectOf(this->text(SQL_DBMS_NAME));
    // The driver of MariaDB returns texts as the server sends them, and a data source may have set another character
    // set than UTF-8.
    const bool isMariadbDriver = this->text(SQL_DRIVER_NAME).find(u"maodbc") != noPlace;
    const auto writesAsDriver = [&] {
        return names(u"SELECT concat(@@character_set_client, @@character_set_connection, @@character_set_results)") ==
               std::vector<Text>{u"utf8mb4utf8mb4utf8mb4"};
    };
    if (isMariadbDriver && !writesAsDriver()) {
        SQLDisconnect(connection_);
        connectAs(SentText(text += u";CHARSET=utf8mb4"));
        // Some servers ignore the character set that a driver requests.
        if (!writesAsDriver())
            run(u"SET character_set_client = utf8mb4, character_set_connection = utf8mb4, "
                u"character_set_results = utf8mb4");
    }
    quote_ = this->text(SQL_IDENTIFIER_QUOTE_CHAR);
    hasSeveralResults_ = number(SQL_MAX_CONCURRENT_ACTIVITIES) != 1;
    constexpr SQLUINTEGER anyOrder = SQL_GD_ANY_COLUMN | SQL_GD_ANY_ORDER | SQL_GD_BOUND;
    abilities_ = {
        .dialect = dialect_,
        .takesArrays = bits(SQL_PARAM_ARRAY_ROW_COUNTS) == SQL_PARC_BATCH,
        .rereadsColumns = !dialect_->misreadsLongTexts && (bits(SQL_GETDATA_EXTENSIONS) & anyOrder) == anyOrder,
        .texts = isMariadbDriver ? TextForm::utf8 : TextForm::utf16,
        .warnsOfFailures = isMariadbDriver,
        .rowsOfPart = rowsOfPart()};
    // Some databases roll back the whole transaction after certain failures, such as a deadlock. Statements then set
    // hasLostWork_. Databases with failureSpoilsWork don't need this, because savepoints protect their transactions
    // from failed statements.
    if (!dialect_->failureSpoilsWork) abilities_.hasLostWork = &hasLostWork_;
    abilities_.cancel = canceller(SentText(text));
    if (dialect_->checksReferencesWhenTold) checkReferences();
}

// Makes SQLite check foreign keys, which it does only on request. If some of them refer to columns without a key,
// SQLite would refuse to insert or delete rows in the tables that have these foreign keys. In this case, the check is
// turned off again.
void OdbcConnection::checkReferences() {
    run(u"PRAGMA foreign_keys = ON");
    try {
        for (const Text& table : names(u"SELECT DISTINCT t.name FROM sqlite_master t, pragma_foreign_key_list(t.name) "
                                       u"WHERE t.type = 'table'"))
            run(u"EXPLAIN DELETE FROM " + quotedPart(table));
    } catch (const DatabaseError&) { run(u"PRAGMA foreign_keys = OFF"); }
}

std::function<void()> OdbcConnection::canceller(const SentText& connection) {
    if (dialect_->process.empty()) return {};
    const std::vector<Text> process = names(dialect_->process);
    if (process.empty()) return {};
    const std::u16string sql = filled(dialect_->cancel, u'p', process.front().view());
    return [connection, sql] {
        try {
            const OwnedHandle other(SQL_HANDLE_DBC, environment());
            connect(other, connection);
            SQLExecDirectW(OwnedHandle(SQL_HANDLE_STMT, other), wide(sql.data()), static_cast<SQLINTEGER>(sql.size()));
            SQLDisconnect(other);
        } catch (const DatabaseError&) {}  // if the statement can't be cancelled, it runs to its end
    };
}

OdbcConnection::~OdbcConnection() {
    if (isWorking_) SQLEndTran(SQL_HANDLE_DBC, connection_, SQL_ROLLBACK);
    SQLDisconnect(connection_);
}

bool OdbcConnection::isConnected() const {
    SQLUINTEGER isDead = SQL_CD_FALSE;
    SQLGetConnectAttr(connection_, SQL_ATTR_CONNECTION_DEAD, &isDead, sizeof isDead, nullptr);
    return isDead != SQL_CD_TRUE;
}

void OdbcConnection::beginWork() {
    if (isWorking_ || number(SQL_TXN_CAPABLE) == SQL_TC_NONE) return;
    setAutocommit(false);
    isWorking_ = true;
    hasLostWork_ = false;
    mayAnswerNothing_.clear();  // the procedures may have been changed since
    areCalledPlainly_.clear();
    endsBeforeProcedure_.reset();
}

void OdbcConnection::endWork(WorkEnd end) {
    // A driver that has already noticed the loss of the connection can forget the open transaction, and then report a
    // successful commit.
    if (end == WorkEnd::commit && !isConnected())
        throw DatabaseError(
            foundHere, u"The connection to the database was lost, and so were all changes that were not committed.");
    if (!isWorking_) return;
    // Treat the work as lost until the commit has succeeded: some databases end it if a commit fails, others do not.
    hasLostWork_ = end == WorkEnd::commit;
    // If a failure has made the work useless, a commit rolls it back and reports success. So try to set a savepoint
    // first, which fails in this case.
    if (end == WorkEnd::commit && failureSpoilsWork()) run(u"SAVEPOINT orvex");
    const SQLRETURN result =
        SQLEndTran(SQL_HANDLE_DBC, connection_, end == WorkEnd::commit ? SQL_COMMIT : SQL_ROLLBACK);
    if (!SQL_SUCCEEDED(result) && end == WorkEnd::commit) {
        const Diagnosis diagnosis = diagnose(SQL_HANDLE_DBC, connection_);
        if (!isConnected())
            throw DatabaseError(diagnosis.code,
                                diagnosis.text +
                                    u"\nThe connection broke before the database answered, so the changes "
                                    u"may have been saved. Read the rows again to see.");
        throw OdbcError(diagnosis);
    }
    connection_.check(result);
    hasLostWork_ = isWorking_ = false;
    setAutocommit(true);
}

// Ends the transaction that the driver has begun to read rows. The driver does not end it if reading fails.
void OdbcConnection::endFailedRead() {
    if (isWorking_ || !dialect_->failedReadLeavesWork) return;
    try {
        run(u"ROLLBACK");
    } catch (const DatabaseError&) {}  // the connection is lost, which the next statement will report
}

std::optional<WorkCounts> OdbcConnection::endsOfWork() {
    if (dialect_->endsOfWork.empty()) return {};
    constexpr int value = 1;
    WorkCounts ends;
    // The server returns the counts in alphabetical order: Com_begin, Com_commit, Com_rollback, Handler_rollback.
    int* const counts[] = {&ends.begins, &ends.commits, &ends.rollbacks, &ends.undone};
    const std::vector<Text> answer = names(dialect_->endsOfWork, value);
    for (std::size_t i = 0; i < std::min(answer.size(), std::size(counts)); ++i)
        *counts[i] = std::atoi(toUtf8(answer[i]).c_str());
    return ends;
}

// Whether the table still has its changes after a rollback. The warning of the server is not enough, because it does
// not name the table: the changes may be in another one, such as a log that a trigger writes.
bool OdbcConnection::keptChanges(const std::vector<std::u16string>& table) {
    if (dialect_->unkeptWork.empty()) return false;
    constexpr int code = 1;
    constexpr std::u16string_view notRolledBack = u"1196";
    try {
        return std::ranges::any_of(names(u"SHOW WARNINGS", code),
                                   [&](const Text& each) { return each.view() == notRolledBack; }) &&
               !names(questionFor(dialect_->unkeptWork, table)).empty();
    } catch (const DatabaseError&) { return false; }
}

// Executes a command without preparing it. Drivers give names to prepared commands, and the name may still belong to an
// earlier command. Preparing could then fail.
void OdbcConnection::run(std::u16string_view sql) {
    const OwnedHandle statement(SQL_HANDLE_STMT, connection_);
    const SentText sent(sql);
    statement.check(SQLExecDirectW(statement, sent.data(), sent.size()));
}

// Procedures

std::u16string_view calledName(std::u16string_view call) {
    std::size_t end = 0;
    for (char16_t quote = 0; end < call.size() && (quote || (call[end] > u' ' && call[end] != u'(')); ++end)
        if (call[end] == u'"') quote ^= u'"';
    return call.substr(0, end);
}

// Returns a call as the drivers need it: "sales 2023, 'north'" becomes "sales(2023, 'north')".
std::u16string callWithParentheses(std::u16string_view call) {
    const std::size_t end = calledName(call).size();
    std::size_t arguments = end;
    while (arguments < call.size() && call[arguments] <= u' ') ++arguments;
    if (arguments < call.size() && call[arguments] == u'(') return std::u16string(call);
    return std::u16string(call.substr(0, end)) + u'(' + std::u16string(call.substr(arguments)) + u')';
}

// Calls a procedure or a function. Drivers translate {call …} for their database. But PostgreSQL's driver always makes
// it the call of a function, so a procedure needs the plain form "call …". The first call shows whether the name is a
// function or a procedure.
template <class Run>
auto OdbcConnection::runCall(const std::u16string& call, Run run) {
    const std::u16string name(calledName(call)), usual = u"{call " + call + u'}', plain = u"call " + call;
    const auto known = areCalledPlainly_.find(name);
    if (known != areCalledPlainly_.end()) return run(known->second ? plain : usual);
    const bool mayTryAgain = failureSpoilsWork();
    if (mayTryAgain) this->run(u"SAVEPOINT orvex_call");
    try {
        auto result = run(usual);
        areCalledPlainly_[name] = false;
        return result;
    } catch (const OdbcError& error) {
        constexpr std::string_view wrongKind = "42809";
        if (error.state != wrongKind) throw;
        if (mayTryAgain) this->run(u"ROLLBACK TO SAVEPOINT orvex_call");
        auto result = run(plain);
        areCalledPlainly_[name] = true;
        return result;
    }
}

std::unique_ptr<DatabaseStatement> OdbcConnection::executeProcedure(std::u16string_view call, int resultSet,
                                                                    std::span<const DatabaseParameter> parameters) {
    try {
        return runCall(callWithParentheses(call), [&](const std::u16string& sql) {
            auto statement = std::make_unique<OdbcStatement>(connection_, abilities_, sql, true);
            statement->execute(parameters);
            statement->moveToResult(resultSet);
            return std::unique_ptr<DatabaseStatement>(std::move(statement));
        });
    } catch (const DatabaseError&) {
        takeBackProcedure();
        throw;
    }
}

// Sets a savepoint for databases that need it: if a procedure fails, they roll back only the statement that failed, not
// the earlier statements of the procedure.
void OdbcConnection::beginProcedure() {
    endsBeforeProcedure_ = endsOfWork();
    if (dialect_->failedProcedureStays) run(u"SAVEPOINT orvex_rows");
}

void OdbcConnection::takeBackProcedure() {
    if (!dialect_->failedProcedureStays) return;
    try {
        run(u"ROLLBACK TO SAVEPOINT orvex_rows");
    } catch (const DatabaseError&) {
        // The connection is lost, or the savepoint does not exist. It was never set if the transaction was begun for
        // this procedure. It is gone if the procedure has ended the transaction.
        if (hasRolledBack()) hasLostWork_ = true;
    }
}

// Whether the procedure has rolled back all current work, and not only its own changes.
bool OdbcConnection::hasRolledBack() {
    if (!endsBeforeProcedure_) return false;
    try {
        const WorkCounts ends = workEndedBetween(*endsBeforeProcedure_, endsOfWork().value());
        return ends.rollbacks > 0 && ends.begins == 0 && ends.commits == 0;
    } catch (const DatabaseError&) { return false; }  // the connection is lost, which the commit will report
}

bool OdbcConnection::mayAnswerNothing(const std::vector<std::u16string>& procedure) {
    const auto known = mayAnswerNothing_.find(procedure);
    if (known != mayAnswerNothing_.end()) return known->second;
    return mayAnswerNothing_[procedure] =
               !dialect_->emptyAnswers.empty() && !names(questionFor(dialect_->emptyAnswers, procedure)).empty();
}

std::int64_t OdbcConnection::callProcedure(const std::vector<std::u16string>& name,
                                           std::vector<ProcedureArgument>& arguments) {
    const bool isCounted = mayAnswerNothing(name);
    const auto changedRows = [&] { return isCounted ? names(dialect_->changedRows) : std::vector<Text>(); };
    const std::vector<Text> before = changedRows();
    std::u16string call = quotedName(name) + u'(';
    for (std::size_t i = 0; i < arguments.size(); ++i) call += i == 0 ? u"?" : u", ?";
    const std::int64_t matched = runCall(call + u')', [&](const std::u16string& sql) {
        return OdbcStatement(connection_, abilities_, sql, true).callWithArguments(arguments);
    });
    return matched == 0 && changedRows() != before ? 1 : matched;
}

// Names and values in statements

std::u16string OdbcConnection::quotedPart(std::u16string_view name) const {
    if (!quote_.empty() && quote_ != u" ") return quotedWith(name, quote_.front());
    if (nameParts(name)) return std::u16string(name);
    throw DatabaseError(foundHere, u"This database can't name \"" + std::u16string(name) + u"\".");
}

std::u16string OdbcConnection::textLiteral(std::u16string_view text) {
    std::u16string literal = quotedWith(text, u'\'');
    if (text.find(u'\\') == noPlace || !escapesBackslashes()) return literal;
    for (std::size_t at = 0; (at = literal.find(u'\\', at)) != noPlace; at += 2) literal.insert(at, 1, u'\\');
    return literal;
}

// Whether a backslash in a quoted text must be doubled. Asks the database each time, because a session can change this.
// If a backslash is not doubled although it has to be, one before the closing quote would continue the text.
bool OdbcConnection::escapesBackslashes() {
    try {
        const std::vector<Text> answer = names(u"SELECT '\\\\'");
        return answer.size() == 1 && answer.front().size() == 1;
    } catch (const DatabaseError&) {
        // A database that refuses this select follows the standard, in which a backslash is an ordinary character.
        return false;
    }
}

std::u16string OdbcConnection::dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const {
    const bool hasDate = value.year != ORVEX_NO_DATE && type != DatabaseType::time;
    const bool hasTime = value.hour != ORVEX_NO_TIME && type != DatabaseType::date;
    const std::u16string_view kind = !hasTime ? u"{d '" : !hasDate ? u"{t '" : u"{ts '";
    return std::u16string(kind) + sqlText(dateTimeText(value, type)) + u"'}";
}

std::u16string OdbcConnection::questionFor(Dialect::Question question, const std::vector<std::u16string>& table,
                                           std::span<const std::u16string> columns) {
    return filled(question, [&](char16_t mark) -> std::optional<std::u16string> {
        if (mark == u't') return textLiteral(quotedName(table));
        if (mark == u'n') return textLiteral(table.back());
        if (mark == u's') return table.size() > 1 ? textLiteral(table.end()[-2]) : u"NULL";
        if (mark != u'c') return {};
        std::u16string texts;
        for (const std::u16string& column : columns) texts += (texts.empty() ? u"" : u", ") + textLiteral(column);
        return texts;
    });
}

bool OdbcConnection::returnsInserted(const std::vector<std::u16string>& table,
                                     std::span<const std::u16string> columns) {
    std::vector<std::u16string> plain;
    for (const std::u16string& column : columns)
        if (const auto parts = nameParts(column)) plain.push_back(parts->back());
    if (!dialect_->returnedColumns || dialect_->returnedColumns->empty()) return dialect_->returnedColumns.has_value();
    std::u16string all;
    appendNumber(all, static_cast<std::int64_t>(columns.size()));
    const std::vector<Text> answer = names(questionFor(*dialect_->returnedColumns, table, plain));
    return answer.size() == 1 && answer.front() == all;
}

std::u16string OdbcConnection::questionOfColumn(Dialect::Question question, const std::vector<std::u16string>& table,
                                                std::u16string_view column) {
    const std::u16string name(column);
    return questionFor(question, table, {&name, 1});
}

// The catalogue

std::u16string fieldOf(const OwnedHandle& row, SQLUSMALLINT column) {
    char16_t text[256] = u"";
    SQLLEN length = 0;
    SQLGetData(row, column, SQL_C_WCHAR, text, sizeof text, &length);
    return text;
}

// Divides the name of a table into the parts that the catalogue needs. In "shop.orders", "shop" is a database for some
// servers, and a schema for others. "orders" alone is in the database of the connection, or in a schema that the driver
// chooses.
OdbcConnection::CatalogueName OdbcConnection::catalogueName(const std::vector<std::u16string>& table) {
    const std::u16string before = table.size() > 1 ? table.end()[-2] : std::u16string();
    if (!dialect_->schemasAreDatabases) return {SentText({}), SentText(before), SentText(table.back())};
    const std::vector<Text> current = before.empty() ? names(u"SELECT database()") : std::vector<Text>();
    return {SentText(current.empty() ? before : std::u16string(current.front())), SentText({}), SentText(table.back())};
}

std::vector<Text> OdbcConnection::primaryKey(const std::vector<std::u16string>& table) {
    const auto [database, schema, name] = catalogueName(table);
    const OwnedHandle statement(SQL_HANDLE_STMT, connection_);
    SQLRETURN result = SQLPrimaryKeysW(statement, database.data(), database.size(), schema.data(), schema.size(),
                                       name.data(), name.size());
    std::vector<Text> columns;
    constexpr SQLUSMALLINT columnName = 4;
    while (SQL_SUCCEEDED(result) && SQL_SUCCEEDED(result = SQLFetch(statement)))
        // The columns are not always in the order of the key: some drivers return them in the order of the table.
        columns.emplace_back(fieldOf(statement, columnName));
    if (result != SQL_NO_DATA) statement.check(result);
    return columns;
}

// Whether a row of the catalogue belongs to a table with this name. Drivers take the name for a pattern, in which "_"
// is any character, so they may return rows of other tables, too.
bool isRowOf(const OwnedHandle& row, const SentText& database, std::u16string_view table) {
    constexpr SQLUSMALLINT databaseName = 1, tableName = 3;
    return (database.units().empty() || sameName(fieldOf(row, databaseName), database.units())) &&
           sameName(fieldOf(row, tableName), table);
}

bool OdbcConnection::hasTable(const std::vector<std::u16string>& table) {
    const auto [database, schema, name] = catalogueName(table);
    const OwnedHandle statement(SQL_HANDLE_STMT, connection_);
    SQLRETURN result =
        SQLTablesW(statement, database.data(), database.size(), nullptr, 0, name.data(), name.size(), nullptr, 0);
    bool isThere = false;
    while (SQL_SUCCEEDED(result) && SQL_SUCCEEDED(result = SQLFetch(statement)))
        isThere |= isRowOf(statement, database, table.back());
    if (result != SQL_NO_DATA) statement.check(result);
    return isThere;
}

std::vector<DeclaredColumn> OdbcConnection::tableColumns(const std::vector<std::u16string>& table) {
    const auto [database, schema, name] = catalogueName(table);
    {
        const OwnedHandle tables(SQL_HANDLE_STMT, connection_);
        const SentText kind(u"TABLE");
        tables.check(SQLTablesW(tables, database.data(), database.size(), schema.data(), schema.size(), name.data(),
                                name.size(), kind.data(), kind.size()));
        bool isTable = false;
        while (!isTable && SQL_SUCCEEDED(SQLFetch(tables))) isTable = isRowOf(tables, database, table.back());
        if (!isTable) return {};
    }
    const OwnedHandle statement(SQL_HANDLE_STMT, connection_);
    statement.check(SQLColumnsW(statement, database.data(), database.size(), schema.data(), schema.size(), name.data(),
                                name.size(), nullptr, 0));
    std::vector<DeclaredColumn> columns;
    constexpr SQLUSMALLINT columnName = 4;
    while (SQL_SUCCEEDED(SQLFetch(statement)))
        if (isRowOf(statement, database, table.back())) columns.push_back({Text(fieldOf(statement, columnName))});
    SQLFreeStmt(statement, SQL_CLOSE);
    const auto ask = [&](Dialect::Question question, bool DeclaredColumn::*fact, bool value) {
        if (question.empty()) return;
        for (const Text& name : names(questionFor(question, table)))
            for (DeclaredColumn& column : columns)
                if (column.name == name) column.*fact = value;
    };
    ask(dialect_->computedColumns, &DeclaredColumn::isComputed, true);
    ask(dialect_->incomparableColumns, &DeclaredColumn::isComparable, false);
    ask(dialect_->columnsWithoutNumbers, &DeclaredColumn::takesNumbers, false);
    ask(dialect_->unfilledColumns, &DeclaredColumn::mayBeFilled, false);
    return columns;
}

std::vector<Text> OdbcConnection::names(std::u16string_view question, int column) {
    OdbcStatement statement(connection_, abilities_, question, false);
    statement.bindResults({{column, {DatabaseType::text}}});
    statement.execute({});
    std::vector<Text> names;
    RowBlock rows;
    do {
        rows.start({DatabaseType::text}, 100);
        statement.fetch(rows);
        for (int i = 0; i < rows.rowCount(); ++i) names.push_back(rows.isNull(0, i) ? Text() : Text(rows.text(0, i)));
    } while (rows.rowCount() > 0);
    return names;
}

std::optional<std::uint64_t> OdbcConnection::roomFor(const std::vector<std::u16string>& table,
                                                     std::u16string_view column) {
    const std::u16string question = questionOfColumn(dialect_->room, table, column);
    const std::vector<Text> answer = question.empty() ? std::vector<Text>() : names(question);
    std::uint64_t room = 0;
    const std::string digits = answer.empty() ? std::string() : toUtf8(answer.front());
    if (std::from_chars(digits.data(), digits.data() + digits.size(), room).ec != std::errc()) return {};
    return room;
}

bool OdbcConnection::isReferredTo(const std::vector<std::u16string>& table) {
    const auto [database, schema, name] = catalogueName(table);
    const OwnedHandle statement(SQL_HANDLE_STMT, connection_);
    const SQLRETURN result = SQLForeignKeysW(statement, database.data(), database.size(), schema.data(), schema.size(),
                                             name.data(), name.size(), nullptr, 0, nullptr, 0, nullptr, 0);
    return !SQL_SUCCEEDED(result) || SQLFetch(statement) != SQL_NO_DATA;
}

}  // namespace

std::unique_ptr<DatabaseConnection> connectOdbc(const ConnectParameters& parameters) {
    return std::make_unique<OdbcConnection>(parameters);
}
