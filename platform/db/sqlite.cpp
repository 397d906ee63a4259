// The built-in database, SQLite. Each database is a file, except ":memory:".
//
// Dates and times are stored as texts (stored_values.h), so that they are compared and sorted correctly. A decimal is
// stored as a number, if an integer of 64 bits or a double can hold all of its digits. Otherwise the bytes of its text
// are stored, because SQLite would round a text in a column that is declared as a number.
#include "platform/db/driver.h"
#include "platform/db/fetching.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

namespace {

constexpr int millisecondsToWaitForOthers = 5000;
constexpr int digitsOfDouble = 15;  // how many digits of a number a double always keeps

DatabaseError errorOf(sqlite3* database) {
    return DatabaseError(sqlite3_extended_errcode(database), fromUtf8(sqlite3_errmsg(database)));
}

[[noreturn]] void fail(sqlite3* database) { throw errorOf(database); }

struct Finalizer {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using StatementHandle = std::unique_ptr<sqlite3_stmt, Finalizer>;

StatementHandle compile(sqlite3* database, std::string_view sql, bool mustBeAlone = true) {
    sqlite3_stmt* statement = nullptr;
    const char* rest = nullptr;
    if (sqlite3_prepare_v2(database, sql.data(), static_cast<int>(sql.size()), &statement, &rest) != SQLITE_OK)
        fail(database);
    StatementHandle owned(statement);
    const std::string_view more = sql.substr(rest - sql.data());
    if (mustBeAlone && !more.empty() && compile(database, more, false))
        throw DatabaseError(SQLITE_ERROR, u"Only one statement can be executed at a time.");
    return owned;
}

Text textOf(const StatementHandle& row, int column) {
    return fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(row.get(), column)));
}

void run(sqlite3* database, const char* sql) {
    if (sqlite3_exec(database, sql, nullptr, nullptr, nullptr) != SQLITE_OK) fail(database);
}

// Throws if another file has replaced the database file, such as a copy or a backup. This connection would still use
// the old file, which new connections do not read. If the file was only removed, this connection can still read it.
void checkPlace(sqlite3* database) {
    int hasMoved = 0;
    sqlite3_file_control(database, "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    if (hasMoved && access(sqlite3_db_filename(database, "main"), F_OK) == 0)
        throw DatabaseError(SQLITE_READONLY_DBMOVED, u"The database file was replaced by another one. Connect again.");
}

// The types of columns, by words in their declarations. If a declaration contains several of the words, the first one
// in this table decides.
struct DeclaredType {
    const char* word;
    DatabaseType type;
};
constexpr DeclaredType declaredTypes[] = {
    {"FLOATING", DatabaseType::number},   {"POINT", DatabaseType::unknown},  // POINT contains INT
    {"BIGINT", DatabaseType::decimal},    {"INT8", DatabaseType::decimal},
    {"BIG INT", DatabaseType::decimal},   {"INT", DatabaseType::wholeNumber},
    {"BOOL", DatabaseType::wholeNumber},  {"CHAR", DatabaseType::text},
    {"CLOB", DatabaseType::text},         {"TEXT", DatabaseType::text},
    {"BLOB", DatabaseType::blob},         {"REAL", DatabaseType::number},
    {"FLOA", DatabaseType::number},       {"DOUB", DatabaseType::number},
    {"DEC", DatabaseType::decimal},       {"NUMERIC(", DatabaseType::decimal},
    {"NUM", DatabaseType::number},        {"ROWVERSION", DatabaseType::timestamp},
    {"DATETIME", DatabaseType::datetime}, {"TIMESTAMP", DatabaseType::datetime},
    {"DATE", DatabaseType::date},         {"TIME", DatabaseType::time},
};

void readDeclaration(const char* declaration, ResultColumn& column) {
    if (!declaration) return;
    std::string text;
    for (const char* at = declaration; *at; ++at) text += *at >= 'a' && *at <= 'z' ? static_cast<char>(*at - 32) : *at;
    for (const DeclaredType& declared : declaredTypes) {
        if (text.find(declared.word) == std::string::npos) continue;
        column.type = declared.type;
        break;
    }
    int numbers[2] = {0, 0};  // the numbers after the type: a length, or digits and decimal places
    const std::size_t open = text.find('(');
    if (open != std::string::npos) std::sscanf(text.c_str() + open, "( %d , %d", &numbers[0], &numbers[1]);
    if (column.type == DatabaseType::decimal) {
        column.digits = numbers[0];
        column.scale = numbers[1];
        // A DECIMAL without a number of digits accepts any number, so it is described as a double. Types for long whole
        // numbers, such as BIGINT, stay decimals.
        if (open == std::string::npos && text.find("INT") == std::string::npos) column.type = DatabaseType::number;
    }
    if (column.type == DatabaseType::text) column.length = numbers[0];
}

DatabaseType typeOfValue(int storage) {
    switch (storage) {
        case SQLITE_INTEGER:
        case SQLITE_FLOAT:
            return DatabaseType::number;
        case SQLITE_BLOB:
            return DatabaseType::blob;
        case SQLITE_TEXT:
            return DatabaseType::text;
        default:
            return DatabaseType::unknown;
    }
}

// A decimal in the form in which it is stored; see the beginning of this file.
struct StoredDecimal {
    explicit StoredDecimal(const VX_DECIMAL& value) : text(shortDecimalText(value)) {
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), whole);
        isWhole = error == std::errc() && end == text.data() + text.size();
        const auto digits = std::count_if(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
        isNumber = readNumber(text, number) && (digits <= digitsOfDouble || numberText(number) == text);
    }

    std::string text;
    std::int64_t whole = 0;
    double number = 0;
    bool isWhole, isNumber;
};

std::u16string bytesLiteral(std::string_view bytes) {
    std::u16string literal = u"X'";
    for (const char c : bytes) {
        const auto byte = static_cast<unsigned char>(c);
        literal += u"0123456789ABCDEF"[byte >> 4];
        literal += u"0123456789ABCDEF"[byte & 15];
    }
    return literal += u'\'';
}

class SqliteStatement : public DatabaseStatement {
public:
    SqliteStatement(sqlite3* database, std::string_view sql)
        : database_(database), statement_(compile(database, sql)) {}

    bool changesData() const override { return statement_ && !sqlite3_stmt_readonly(statement_.get()); }
    std::vector<ResultColumn> describe() override;
    void bindResults(std::vector<WantedColumn> columns) override { wanted_ = std::move(columns); }
    void execute(std::span<const DatabaseParameter> parameters) override;
    void fetch(RowBlock& rows) override;
    void close() override;
    std::int64_t rowsMatched() const override { return rowsMatched_; }

    void add(std::span<const DatabaseParameter> parameters) override {
        execute(parameters);
        matched_.push_back(rowsMatched_);
    }
    std::vector<std::int64_t> flush() override { return std::exchange(matched_, {}); }

    void setWaitCallback(std::function<bool()> mayGoOn) override;

    // For a statement that changes rows through a view. SQLite does not count the rows of the view that the statement
    // matches, because triggers change rows of other tables instead. So the given select counts them.
    void countMatches(std::string_view select, int placesBefore) {
        matches_ = std::make_unique<SqliteStatement>(database_, select);
        placesBeforeCondition_ = placesBefore;
    }

    std::optional<std::vector<std::uint8_t>> readBytes(std::span<const DatabaseParameter> parameters) override;
    void executeWithBytes(std::span<const std::uint8_t> bytes, std::span<const DatabaseParameter> parameters) override;

private:
    void bind(std::span<const DatabaseParameter> parameters, int firstPlace);
    void bindValue(int place, const DatabaseParameter& parameter);
    void bindNumber(int place, double value);
    void bindDecimal(int place, const VX_DECIMAL& value);
    void bindText(int place, std::string_view text);
    void reset();
    void start();
    void lookFurther(const std::vector<ResultColumn>& columns);
    void next();
    void takeRow(RowBlock& rows);
    void takeText(RowBlock& rows, int number, const WantedColumn& wanted, sqlite3_value* value);
    void takeOther(RowBlock& rows, int number, const WantedColumn& wanted, sqlite3_value* value);
    void check(int result) {
        if (result != SQLITE_OK) fail(database_);
    }

    sqlite3* database_;
    StatementHandle statement_;
    std::vector<WantedColumn> wanted_;
    std::function<bool()> mayGoOn_;
    bool hasRow_ = false;
    std::int64_t rowsMatched_ = 0;
    std::unique_ptr<SqliteStatement> matches_;
    int placesBeforeCondition_ = 0;
    std::vector<std::int64_t> matched_;
    std::vector<DatabaseType> laterTypes_;  // the types of columns whose first value is null
};

std::vector<ResultColumn> SqliteStatement::describe() {
    sqlite3_stmt* statement = statement_.get();
    std::vector<ResultColumn> columns(sqlite3_column_count(statement));
    for (int i = 0; i < static_cast<int>(columns.size()); ++i) {
        ResultColumn& column = columns[i];
        const auto text = [](const char* value) { return value ? fromUtf8(value) : Text(); };
        column.name = text(sqlite3_column_name(statement, i));
        column.table = text(sqlite3_column_table_name(statement, i));
        column.sourceName = text(sqlite3_column_origin_name(statement, i));
        readDeclaration(sqlite3_column_decltype(statement, i), column);
        int notNull = 0, isIdentity = 0;
        if (column.table.given())
            sqlite3_table_column_metadata(
                database_, sqlite3_column_database_name(statement, i), sqlite3_column_table_name(statement, i),
                sqlite3_column_origin_name(statement, i), nullptr, nullptr, &notNull, nullptr, &isIdentity);
        column.isNullable = !notNull;
        column.isIdentity = isIdentity;
        if (column.type == DatabaseType::unknown && hasRow_) {
            column.type = typeOfValue(sqlite3_column_type(statement, i));
            column.isGuessed = true;
        }
    }
    const auto isUnknown = [](const ResultColumn& column) { return column.type == DatabaseType::unknown; };
    if (hasRow_ && std::ranges::any_of(columns, isUnknown)) {
        if (laterTypes_.empty()) lookFurther(columns);
        for (std::size_t i = 0; i < columns.size(); ++i)
            if (isUnknown(columns[i])) columns[i].type = laterTypes_[i];
    }
    for (ResultColumn& column : columns) {
        column.keepsDates = column.type == DatabaseType::text;
        if (column.keepsDates && column.length <= 0) column.length = unlimitedTextLength;
    }
    return columns;
}

// Looks at later rows for the types of columns whose first value is null. The rows of this statement are still to be
// fetched, so this is done with another statement. If the statement changes data, as an INSERT with RETURNING does, the
// types stay unknown, because executing it again would repeat the change.
void SqliteStatement::lookFurther(const std::vector<ResultColumn>& columns) {
    constexpr int maxRows = 10000;
    laterTypes_.assign(columns.size(), DatabaseType::unknown);
    if (changesData()) return;
    const std::unique_ptr<char, void (*)(void*)> sql(sqlite3_expanded_sql(statement_.get()), sqlite3_free);
    if (!sql) return;
    const StatementHandle rows = compile(database_, sql.get());
    auto left = std::ranges::count(columns, DatabaseType::unknown, &ResultColumn::type);
    for (int row = 0; row < maxRows && left > 0 && sqlite3_step(rows.get()) == SQLITE_ROW; ++row)
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (columns[i].type != DatabaseType::unknown || laterTypes_[i] != DatabaseType::unknown) continue;
            laterTypes_[i] = typeOfValue(sqlite3_column_type(rows.get(), static_cast<int>(i)));
            left -= laterTypes_[i] != DatabaseType::unknown;
        }
}

void SqliteStatement::setWaitCallback(std::function<bool()> mayGoOn) {
    // The function is called each time SQLite's virtual machine has done this number of steps, which usually takes less
    // than a millisecond.
    constexpr int stepsBetween = 20000;
    mayGoOn_ = std::move(mayGoOn);
    const auto ask = [](void* statement) { return static_cast<SqliteStatement*>(statement)->mayGoOn_() ? 0 : 1; };
    sqlite3_progress_handler(database_, mayGoOn_ ? stepsBetween : 0, ask, this);
}

void SqliteStatement::reset() {
    sqlite3_reset(statement_.get());
    hasRow_ = false;
    laterTypes_.clear();
}

void SqliteStatement::close() {
    reset();
    matched_.clear();
}

void SqliteStatement::execute(std::span<const DatabaseParameter> parameters) {
    reset();
    bind(parameters, 1);
    std::int64_t matched = 0;
    if (matches_) {
        matches_->execute(parameters.subspan(placesBeforeCondition_));
        matched = sqlite3_column_int64(matches_->statement_.get(), 0);
        matches_->close();
    }
    start();
    if (matches_) rowsMatched_ = matched;
}

void SqliteStatement::executeWithBytes(std::span<const std::uint8_t> bytes,
                                       std::span<const DatabaseParameter> parameters) {
    reset();
    // An empty value needs an address, too. Otherwise it would become null.
    check(sqlite3_bind_blob64(statement_.get(), 1, bytes.empty() ? "" : static_cast<const void*>(bytes.data()),
                              bytes.size(), SQLITE_STATIC));
    bind(parameters, 2);
    start();
    sqlite3_clear_bindings(statement_.get());
}

std::optional<std::vector<std::uint8_t>> SqliteStatement::readBytes(std::span<const DatabaseParameter> parameters) {
    execute(parameters);
    std::optional<std::vector<std::uint8_t>> read;
    if (hasRow_ && sqlite3_column_type(statement_.get(), 0) != SQLITE_NULL) {
        const auto* bytes = static_cast<const std::uint8_t*>(sqlite3_column_blob(statement_.get(), 0));
        read.emplace(bytes, bytes + sqlite3_column_bytes(statement_.get(), 0));
    }
    close();
    return read;
}

// Moves to the first row at once, so that execute() throws if the statement fails.
void SqliteStatement::start() {
    if (!statement_) return;
    if (sqlite3_get_autocommit(database_)) checkPlace(database_);
    next();
    rowsMatched_ = changesData() ? sqlite3_changes64(database_) : 0;
}

void SqliteStatement::next() {
    const int result = sqlite3_step(statement_.get());
    hasRow_ = result == SQLITE_ROW;
    if (hasRow_) return;
    // After the last row, or after an error was reported, reset the statement. Otherwise, if it failed because the
    // database was locked, later statements of this connection would keep their lock for reading.
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> over(statement_.get(), sqlite3_reset);
    if (result != SQLITE_DONE) throw errorOf(database_);
}

void SqliteStatement::fetch(RowBlock& rows) {
    while (hasRow_ && !rows.isFull()) {
        takeRow(rows);
        next();
    }
}

void SqliteStatement::takeRow(RowBlock& rows) {
    int number = 0;
    for (const WantedColumn& wanted : wanted_) {
        sqlite3_value* value = sqlite3_column_value(statement_.get(), wanted.source);
        if (holdsText(wanted.as.type))
            takeText(rows, number, wanted, value);
        else
            takeOther(rows, number, wanted, value);
        ++number;
    }
    rows.rowEnded();
}

void SqliteStatement::takeText(RowBlock& rows, int number, const WantedColumn& wanted, sqlite3_value* value) {
    // The value is returned as a text. If it is a number in a column without a type, a condition with this text would
    // not find the row later, because the number is not equal to the text. So keep the number, too.
    const int storage = sqlite3_value_type(value);
    if (wanted.as.isRounded && (storage == SQLITE_INTEGER || storage == SQLITE_FLOAT))
        rows.unrounded.push_back({number, rows.rowCount(), sqlite3_value_double(value)});
    const char* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
    if (text) return putText(rows, number, {text, static_cast<std::size_t>(sqlite3_value_bytes(value))});
    if (sqlite3_value_type(value) != SQLITE_NULL) fail(database_);  // SQLite had no memory to convert the value
    rows.column(number).setNull(rows.rowCount());
}

void SqliteStatement::takeOther(RowBlock& rows, int number, const WantedColumn& wanted, sqlite3_value* value) {
    switch (sqlite3_value_type(value)) {
        case SQLITE_NULL:
            return rows.column(number).setNull(rows.rowCount());
        case SQLITE_FLOAT:
            return putNumber(rows, number, wanted, sqlite3_value_double(value));
        case SQLITE_INTEGER: {
            const std::int64_t whole = sqlite3_value_int64(value);
            // A double holds all whole numbers up to this one.
            constexpr std::int64_t largestExact = std::int64_t{1} << 53;
            if (wanted.as.type == DatabaseType::decimal || whole > largestExact || whole < -largestExact) break;
            return putWholeNumber(rows, number, wanted, whole);
        }
    }
    const bool isText = sqlite3_value_type(value) == SQLITE_TEXT;
    const char* start = reinterpret_cast<const char*>(sqlite3_value_text(value));
    if (!start) fail(database_);
    const std::string_view text(start, static_cast<std::size_t>(sqlite3_value_bytes(value)));
    isText ? putStoredText(rows, number, wanted, text) : putTextAsWanted(rows, number, wanted, text);
}

void SqliteStatement::bind(std::span<const DatabaseParameter> parameters, int firstPlace) {
    const int places = sqlite3_bind_parameter_count(statement_.get());
    if (firstPlace - 1 + static_cast<int>(parameters.size()) != places)
        throw DatabaseError(SQLITE_RANGE, u"The statement has another number of places than there are values.");
    for (const DatabaseParameter& parameter : parameters) bindValue(firstPlace++, parameter);
}

void SqliteStatement::bindValue(int place, const DatabaseParameter& parameter) {
    const DatabaseValue& value = parameter.value;
    if (const double* number = std::get_if<double>(&value)) {
        // Bind the 32-bit number 0.1 as the double 0.1, not as 0.10000000149, because the database has the double 0.1.
        double exact = *number;
        if (parameter.type == DatabaseType::real) readNumber(numberText(static_cast<float>(exact)), exact);
        bindNumber(place, exact);
    } else if (const Text* text = std::get_if<Text>(&value)) {
        bindText(place, toUtf8(*text));
    } else if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) {
        bindText(place, dateTimeText(*moment, parameter.type));
    } else if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) {
        bindDecimal(place, *decimal);
    } else {
        check(sqlite3_bind_null(statement_.get(), place));
    }
}

void SqliteStatement::bindText(int place, std::string_view text) {
    check(sqlite3_bind_text64(statement_.get(), place, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8));
}

void SqliteStatement::bindNumber(int place, double value) {
    // Bind whole numbers as integers, so that a column of texts gets "5" and not "5.0".
    const bool isWhole = value == std::trunc(value) && std::abs(value) < 9e15;
    check(isWhole ? sqlite3_bind_int64(statement_.get(), place, static_cast<std::int64_t>(value))
                  : sqlite3_bind_double(statement_.get(), place, value));
}

void SqliteStatement::bindDecimal(int place, const VX_DECIMAL& value) {
    const StoredDecimal stored(value);
    if (stored.isWhole)
        check(sqlite3_bind_int64(statement_.get(), place, stored.whole));
    else if (stored.isNumber)
        check(sqlite3_bind_double(statement_.get(), place, stored.number));
    else
        check(sqlite3_bind_blob64(statement_.get(), place, stored.text.data(), stored.text.size(), SQLITE_TRANSIENT));
}

class SqliteConnection : public DatabaseConnection {
public:
    explicit SqliteConnection(const std::string& file);
    ~SqliteConnection() override { sqlite3_close_v2(database_); }
    SqliteConnection(const SqliteConnection&) = delete;
    SqliteConnection& operator=(const SqliteConnection&) = delete;

    std::unique_ptr<DatabaseStatement> prepare(std::u16string_view sql) override;

    void run(std::u16string_view sql) override { ::run(database_, toUtf8(sql).c_str()); }
    // Takes the lock for writing at once. If a connection begins its transaction by reading, and another connection
    // changes something in the meantime, SQLite no longer lets the first one write, however long it waits. Foreign keys
    // are checked by the commit, because rows that refer to each other are changed one by one.
    void beginWork() override {
        if (!sqlite3_get_autocommit(database_)) return;
        checkPlace(database_);
        run(u"BEGIN IMMEDIATE");
        run(u"PRAGMA defer_foreign_keys = ON");
    }
    std::optional<DatabaseError> pendingForeignKeyError() const override;
    // Whether SQLite has rolled back the current work by itself, for example because the disk is full.
    bool hasLostWork() const override { return sqlite3_get_autocommit(database_); }
    void endWork(WorkEnd end) override {
        if (end == WorkEnd::commit) checkPlace(database_);
        if (!sqlite3_get_autocommit(database_)) run(end == WorkEnd::commit ? u"COMMIT" : u"ROLLBACK");
    }
    bool failureSpoilsWork() const override { return false; }
    bool keepsRowsAfter(WorkEnd end) const override { return end == WorkEnd::commit; }
    bool hasSeveralResults() const override { return true; }
    bool readersBlockCommits() const override;

    bool hasProcedures() const override { return false; }
    std::unique_ptr<DatabaseStatement> executeProcedure(std::u16string_view, int,
                                                        std::span<const DatabaseParameter>) override {
        noProcedures();
    }
    std::int64_t callProcedure(const std::vector<std::u16string>&, std::vector<ProcedureArgument>&) override {
        noProcedures();
    }

    std::u16string quotedPart(std::u16string_view name) const override;
    std::u16string textLiteral(std::u16string_view text) override;
    std::u16string exactMatchOperand(std::u16string_view column,
                                     const std::vector<std::u16string>& table) const override;
    bool takesNulCharacters() const override { return true; }
    std::u16string decimalLiteral(const VX_DECIMAL& value) const override;
    std::u16string dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const override {
        return u"'" + sqlText(dateTimeText(value, type)) + u"'";
    }

    bool returnsInserted(const std::vector<std::u16string>&, std::span<const std::u16string>) override { return true; }
    std::u16string identityQuery(const std::vector<std::u16string>&, std::u16string_view) override { return {}; }
    std::vector<Text> primaryKey(const std::vector<std::u16string>& table) override;
    std::vector<DeclaredColumn> tableColumns(const std::vector<std::u16string>& table) override;
    bool isReferredTo(const std::vector<std::u16string>& table) override;
    bool hasTable(const std::vector<std::u16string>& name) override;

private:
    bool canCheckReferences() const;
    StatementHandle askCatalogue(const char* sql, const std::vector<std::u16string>& table) const;
    [[noreturn]] static void noProcedures() { throw DatabaseError(SQLITE_ERROR, u"SQLite has no stored procedures."); }

    sqlite3* database_ = nullptr;
};

SqliteConnection::SqliteConnection(const std::string& file) {
    // One thread at a time uses a connection, so SQLite need not lock it for each value.
    const int result = sqlite3_open_v2(file.c_str(), &database_,
                                       SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
    try {
        if (result != SQLITE_OK) fail(database_);
        sqlite3_extended_result_codes(database_, 1);
        sqlite3_busy_timeout(database_, millisecondsToWaitForOthers);
        run(u"PRAGMA schema_version");  // reads the file, which shows whether it is a database
        run(u"PRAGMA foreign_keys = ON");
        if (!canCheckReferences()) run(u"PRAGMA foreign_keys = OFF");
    } catch (const DatabaseError& error) {
        sqlite3_close_v2(database_);
        throw DatabaseError(error.code(), sqlText(file) + u": " + std::u16string(error.text()));
    }
}

std::unique_ptr<DatabaseStatement> SqliteConnection::prepare(std::u16string_view sql) {
    auto statement = std::make_unique<SqliteStatement>(database_, toUtf8(sql));
    const ChangedRows rows = changedRows(sql);
    const auto name = rows.condition.empty() ? std::nullopt : nameParts(rows.table);
    if (!name) return statement;
    const StatementHandle view = askCatalogue(
        "SELECT 1 FROM pragma_table_list(?1) WHERE type = 'view' AND ifnull(schema = ?2 COLLATE NOCASE, 1)", *name);
    if (sqlite3_step(view.get()) == SQLITE_ROW)
        statement->countMatches("SELECT count(*) FROM " + toUtf8(rows.table) + " WHERE " + toUtf8(rows.condition),
                                rows.placesBefore);
    return statement;
}

// Whether foreign keys can be checked. If some refer to a table that does not exist, or to columns without a key,
// SQLite would refuse to insert or delete rows in the tables that have these foreign keys.
bool SqliteConnection::canCheckReferences() const {
    const StatementHandle tables =
        compile(database_,
                "SELECT DISTINCT t.name FROM sqlite_schema t, pragma_foreign_key_list(t.name) WHERE t.type = 'table'");
    try {
        while (sqlite3_step(tables.get()) == SQLITE_ROW)
            compile(database_, "DELETE FROM " + toUtf8(quotedWith(textOf(tables, 0), u'"')));
        return true;
    } catch (const DatabaseError&) { return false; }
}

bool SqliteConnection::readersBlockCommits() const {
    const StatementHandle statement = compile(database_, "PRAGMA journal_mode");
    return sqlite3_step(statement.get()) != SQLITE_ROW ||
           std::string_view(reinterpret_cast<const char*>(sqlite3_column_text(statement.get(), 0))) != "wal";
}

std::u16string SqliteConnection::quotedPart(std::u16string_view name) const {
    const std::string plain = toUtf8(name);
    const auto parts = nameParts(name);
    const bool isPlain = parts && parts->size() == 1 && parts->front() == name &&
                         name.find_first_of(u"#@$") == noPlace &&  // SQLite does not allow all of these without quotes
                         !sqlite3_keyword_check(plain.data(), static_cast<int>(plain.size()));
    return isPlain ? std::u16string(name) : quotedWith(name, u'"');
}

std::u16string SqliteConnection::textLiteral(std::u16string_view text) {
    if (text.find(u'\0') == std::u16string_view::npos) return quotedWith(text, u'\'');
    return u"CAST(" + bytesLiteral(toUtf8(text)) + u" AS TEXT)";  // a zero character would end the statement
}

std::u16string SqliteConnection::decimalLiteral(const VX_DECIMAL& value) const {
    const StoredDecimal stored(value);
    return stored.isWhole || stored.isNumber ? sqlText(stored.text) : bytesLiteral(stored.text);
}

std::optional<DatabaseError> SqliteConnection::pendingForeignKeyError() const {
    int isOpen = 0, unused = 0;
    sqlite3_db_status(database_, SQLITE_DBSTATUS_DEFERRED_FKS, &isOpen, &unused, 0);
    if (!isOpen) return {};
    return DatabaseError(SQLITE_CONSTRAINT_FOREIGNKEY, u"FOREIGN KEY constraint failed");
}

// Prepares a query on the catalogue. ?1 is the table, and ?2 its schema, or null for any schema.
StatementHandle SqliteConnection::askCatalogue(const char* sql, const std::vector<std::u16string>& table) const {
    StatementHandle statement = compile(database_, sql);
    const auto bind = [&](int place, const std::string& name) {
        sqlite3_bind_text(statement.get(), place, name.data(), static_cast<int>(name.size()), SQLITE_TRANSIENT);
    };
    bind(1, toUtf8(table.back()));
    if (table.size() > 1) bind(2, toUtf8(table[table.size() - 2]));
    return statement;
}

std::vector<Text> SqliteConnection::primaryKey(const std::vector<std::u16string>& table) {
    const StatementHandle key =
        askCatalogue("SELECT name FROM pragma_table_info(?1, ?2) WHERE pk > 0 ORDER BY pk", table);
    std::vector<Text> columns;
    while (sqlite3_step(key.get()) == SQLITE_ROW) columns.push_back(textOf(key, 0));
    return columns;
}

std::u16string SqliteConnection::exactMatchOperand(std::u16string_view column,
                                                   const std::vector<std::u16string>& table) const {
    const std::u16string text(column);
    const auto name = nameParts(column);
    if (!name || table.empty()) return text;
    const std::string schema = table.size() > 1 ? toUtf8(table.end()[-2]) : std::string();
    const char* collation = nullptr;  // how the column compares texts
    const int found = sqlite3_table_column_metadata(database_, schema.empty() ? nullptr : schema.c_str(),
                                                    toUtf8(table.back()).c_str(), toUtf8(name->back()).c_str(), nullptr,
                                                    &collation, nullptr, nullptr, nullptr);
    const bool isExact = found != SQLITE_OK || !collation || std::string_view(collation) == "BINARY";
    return isExact ? text : text + u" COLLATE BINARY";
}

std::vector<DeclaredColumn> SqliteConnection::tableColumns(const std::vector<std::u16string>& table) {
    const StatementHandle found = askCatalogue(
        "SELECT c.name, c.hidden IN (2, 3) FROM pragma_table_list(?1) t, pragma_table_xinfo(t.name, t.schema) c "
        "WHERE t.type = 'table' AND ifnull(t.schema = ?2 COLLATE NOCASE, 1)",
        table);
    std::vector<DeclaredColumn> columns;
    while (sqlite3_step(found.get()) == SQLITE_ROW)
        columns.push_back({textOf(found, 0), sqlite3_column_int(found.get(), 1) != 0});
    return columns;
}

bool SqliteConnection::isReferredTo(const std::vector<std::u16string>& table) {
    const StatementHandle found = askCatalogue(
        "SELECT 1 FROM pragma_table_list t, pragma_foreign_key_list(t.name, t.schema) k "
        "WHERE k.\"table\" = ?1 COLLATE NOCASE AND ifnull(t.schema = ?2 COLLATE NOCASE, 1)",
        table);
    return sqlite3_step(found.get()) != SQLITE_DONE;
}

bool SqliteConnection::hasTable(const std::vector<std::u16string>& name) {
    const StatementHandle found = askCatalogue("SELECT 1 FROM pragma_table_info(?1, ?2)", name);
    return sqlite3_step(found.get()) == SQLITE_ROW;
}

}  // namespace

std::unique_ptr<DatabaseConnection> connectSqlite(const ConnectParameters& parameters) {
    if (parameters.database.empty()) throw DatabaseError(SQLITE_CANTOPEN, u"No database file is named.");
    return std::make_unique<SqliteConnection>(toUtf8(parameters.database));
}
