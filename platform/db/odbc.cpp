// All other databases, through their ODBC drivers.
//
// Numbers, dates and times are bound as texts with the type that the value has: no driver loses a digit of them.
#include "platform/db/driver.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <sql.h>
#include <sqlext.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <future>

// Speaks to any database that has an ODBC driver, by way of a connection that makes statements. A
// statement prepares its SQL at once, binds values as arrays of texts, executes, and puts rows
// into a RowBlock by way of one buffer for each wanted column. What the driver can do is asked
// once when connecting and decides whether columns are bound and whether rows travel in batches.
// Failures are read from the handle before it is freed or used again, and thrown as DatabaseError
// or OdbcError. Texts pass between the program and the driver as char16_t without conversion, so
// SQLWCHAR must have the same size.
static_assert(sizeof(SQLWCHAR) == sizeof(char16_t));

namespace {

// The functions of ODBC take pointers to texts without const, even where they just read. The cast
// serves those calls and the output buffers alike.
SQLWCHAR* wide(const char16_t* text) { return reinterpret_cast<SQLWCHAR*>(const_cast<char16_t*>(text)); }

// Failures

struct Diagnosis {
    // Stays foundHere if the driver has no record, or if its first record has the native code 0.
    int code = foundHere;
    std::string state;  // SQLSTATE of the first record
    std::u16string text;
};

// Walks through the records of a handle from 1 until the driver has no more, and joins their texts
// with line breaks. Code and state come from the first record. The next ODBC call with the same
// handle discards the records, so this has to come directly after the failure and before the
// handle is freed.
Diagnosis diagnose(SQLSMALLINT kind, SQLHANDLE handle) {
    Diagnosis diagnosis;
    char16_t state[6], text[2000];
    SQLINTEGER code;
    SQLSMALLINT length;
    for (SQLSMALLINT record = 1;
         SQL_SUCCEEDED(SQLGetDiagRecW(kind, handle, record, wide(state), &code, wide(text), std::size(text), &length));
         ++record) {
        // The driver reports the full length even if it had to cut the text, so the length is
        // limited to the 1999 characters that fit before the zero.
        std::u16string_view words(text, std::min<std::size_t>(static_cast<std::size_t>(length), std::size(text) - 1));
        // Removes one bracketed prefix after the other: "[Manager][Driver]Syntax error" becomes
        // "Syntax error". A bracket that is not closed ends the loop and stays.
        while (words.starts_with(u'[') && words.find(u']') != noPlace)  // who speaks: manager, driver, source
            words.remove_prefix(words.find(u']') + 1);
        if (record == 1) {
            if (code != 0) diagnosis.code = code;
            // A SQLSTATE has five characters; the sixth place of the array is for the zero.
            diagnosis.state = toUtf8(std::u16string_view(state, 5));
        } else {
            diagnosis.text += u'\n';
        }
        diagnosis.text += words;
    }
    if (diagnosis.text.empty()) diagnosis.text = u"The database driver gives no reason.";
    return diagnosis;
}

// Keeps the SQLSTATE beside the code and the text, because runCall() decides by it whether a
// second form of the call is worth a try.
struct OdbcError : DatabaseError {
    explicit OdbcError(const Diagnosis& diagnosis)
        : DatabaseError(diagnosis.code, diagnosis.text), state(diagnosis.state) {}
    std::string state;
};

[[noreturn]] void fail(SQLSMALLINT kind, SQLHANDLE handle) { throw OdbcError(diagnose(kind, handle)); }

// How result columns are described

constexpr struct {
    // A type that is not in this table leaves ResultColumn::type as it was. SQL_BIGINT counts as a
    // decimal because a double holds whole numbers exactly just up to 2^53, and a 64-bit value can
    // be larger; as a decimal it is fetched with all digits.
    SQLSMALLINT sqlType;
    DatabaseType type;
} describedTypes[] = {
    {SQL_CHAR, DatabaseType::text},           {SQL_VARCHAR, DatabaseType::text},
    {SQL_LONGVARCHAR, DatabaseType::text},    {SQL_WCHAR, DatabaseType::text},
    {SQL_WVARCHAR, DatabaseType::text},       {SQL_WLONGVARCHAR, DatabaseType::text},
    {SQL_GUID, DatabaseType::text},           {SQL_BIT, DatabaseType::wholeNumber},
    {SQL_TINYINT, DatabaseType::wholeNumber}, {SQL_SMALLINT, DatabaseType::wholeNumber},
    {SQL_INTEGER, DatabaseType::wholeNumber}, {SQL_BIGINT, DatabaseType::decimal},
    {SQL_DECIMAL, DatabaseType::decimal},     {SQL_NUMERIC, DatabaseType::decimal},
    {SQL_REAL, DatabaseType::real},           {SQL_FLOAT, DatabaseType::number},
    {SQL_DOUBLE, DatabaseType::number},       {SQL_TYPE_DATE, DatabaseType::date},
    {SQL_TYPE_TIME, DatabaseType::time},      {SQL_TYPE_TIMESTAMP, DatabaseType::datetime},
    {SQL_BINARY, DatabaseType::blob},         {SQL_VARBINARY, DatabaseType::blob},
    {SQL_LONGVARBINARY, DatabaseType::blob},
};

// Types by their own names in the databases: those that change with every update of a row.
constexpr std::u16string_view timestampTypeNames[] = {u"timestamp", u"rowversion", u"xid"};

bool isLongText(SQLSMALLINT sqlType) { return sqlType == SQL_LONGVARCHAR || sqlType == SQL_WLONGVARCHAR; }

// How values are given to statements

SQLSMALLINT sqlTypeFor(DatabaseType type, std::size_t bytes) {
    // Counted in bytes, so 4000 characters of UTF-16 still go as SQL_WVARCHAR and 4001 as
    // SQL_WLONGVARCHAR.
    constexpr std::size_t longestShortText = 8000;
    switch (type) {
        case DatabaseType::number:
        case DatabaseType::real:
        case DatabaseType::decimal:
            return SQL_DECIMAL;
        case DatabaseType::wholeNumber:
            return SQL_INTEGER;
        case DatabaseType::unsignedNumber:
            // An unsigned number of 32 bits can reach 4294967295, which is beyond SQL_INTEGER.
            return SQL_BIGINT;
        case DatabaseType::date:
            return SQL_TYPE_DATE;
        case DatabaseType::time:
            return SQL_TYPE_TIME;
        case DatabaseType::datetime:
            return SQL_TYPE_TIMESTAMP;
        default:
            return bytes > longestShortText ? SQL_WLONGVARCHAR : SQL_WVARCHAR;
    }
}

SQLSMALLINT placesFor(SQLSMALLINT sqlType) {
    // Digits behind the point that are declared for a value. Six for a second match the
    // microseconds of VX_DATETIME.
    constexpr SQLSMALLINT ofDecimal = 18, ofSecond = 6;
    if (sqlType == SQL_DECIMAL) return ofDecimal;
    return sqlType == SQL_TYPE_TIME || sqlType == SQL_TYPE_TIMESTAMP ? ofSecond : 0;
}

std::string plainText(const DatabaseValue& value, DatabaseType type) {
    // A value of a 32-bit column is shortened to float first, so that its text is 0.1 and not the
    // longer digits that 0.1f has as a double.
    if (const double* number = std::get_if<double>(&value))
        return type == DatabaseType::real ? numberText(static_cast<float>(*number)) : numberText(*number);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return decimalText(*decimal);
    const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
    // Null and texts end here with an empty result. The caller has to mark null separately, as the
    // PlaceValues constructor does with SQL_NULL_DATA.
    if (!moment) return {};
    const std::string text = dateTimeText(*moment, type);
    // The value is bound as a timestamp, so a day without a time is written with midnight.
    return type == DatabaseType::datetime && !hasTime(*moment) ? text + " 00:00:00" : text;
}

// UTF-16 where a text is wanted, plain characters elsewhere, whatever the value is.
std::string storedBytes(const DatabaseValue& value, DatabaseType type) {
    const Text* given = std::get_if<Text>(&value);
    if (!holdsText(type)) return given ? toUtf8(*given) : plainText(value, type);
    const Text text = given ? *given : fromUtf8(plainText(value, type));
    // The size is in bytes and leaves out the terminating zero. "abc" gives six bytes.
    return {reinterpret_cast<const char*>(text.c_str()), text.size() * sizeof(char16_t)};
}

// Values on their way into a statement: one array for each place, with the value of each row of a batch.
class PlaceValues {
public:
    // Lays the values of one place out as ODBC reads a column of parameters: each value starts a
    // fixed stride after the one before, and a second array has the lengths. "7" and "120" get a
    // stride of 3, start at bytes 0 and 3, and have the lengths 1 and 3. There must be at least
    // one row, and the type of the first row counts for the whole place.
    PlaceValues(std::span<const std::vector<DatabaseParameter>> rows, std::size_t place, bool isReading)
        : isWide_(holdsText(rows.front()[place].type)) {
        const DatabaseType type = rows.front()[place].type;
        std::vector<std::string> texts;
        for (const auto& row : rows) {
            const DatabaseValue& value = row[place].value;
            std::string stored = storedBytes(value, type);
            // The first alternative of DatabaseValue is null. It is told by the length, since an
            // empty text has no bytes either.
            lengths_.push_back(value.index() == 0 ? SQLLEN{SQL_NULL_DATA} : static_cast<SQLLEN>(stored.size()));
            stride_ = std::max(stride_, stored.size());
            texts.push_back(std::move(stored));
        }
        // A fraction is compared with a whole column as the number it is; but stored there it would be rounded, so then
        // the database is to take the digits for its column, or refuse.
        sqlType_ = sqlTypeFor(type, stride_);
        // Looks at the first row only. 2.5 in a query is bound as a double, 2 stays a decimal, and
        // in a statement that changes data both are decimals.
        if (type == DatabaseType::number && isReading && texts.front().find('.') != std::string::npos)
            sqlType_ = SQL_DOUBLE;
        data_.resize(stride_ * rows.size() + 1);  // an address for empty texts too
        for (std::size_t i = 0; i < texts.size(); ++i) std::copy(texts[i].begin(), texts[i].end(), &data_[i * stride_]);
    }

    // Hands over addresses and no copies. The driver reads data_ and lengths_ when the statement
    // is executed, so this object has to live until then.
    SQLRETURN bind(SQLHSTMT statement, SQLUSMALLINT place) {
        // The column size counts characters, while the stride counts bytes. It is at least 1,
        // because a place with nothing but empty or null values would otherwise be declared with
        // the size 0.
        const std::size_t characters = std::max<std::size_t>(isWide_ ? stride_ / 2 : stride_, 1);
        return SQLBindParameter(statement, place, SQL_PARAM_INPUT, isWide_ ? SQL_C_WCHAR : SQL_C_CHAR, sqlType_,
                                characters, placesFor(sqlType_), data_.data(), static_cast<SQLLEN>(stride_),
                                lengths_.data());
    }

private:
    bool isWide_;
    SQLSMALLINT sqlType_;
    std::size_t stride_ = 0;
    std::vector<char> data_;
    std::vector<SQLLEN> lengths_;
};

// One prepared statement. To read, bindResults() comes before execute(), and fetch() is called
// until the result is used up; close() makes it ready for another round. To change many rows,
// add() collects them and flush() sends what is left and returns the counts. A statement has to be
// destroyed before its connection, because SQLDisconnect frees the statement handles that belong
// to it.
class OdbcStatement : public DatabaseStatement {
public:
    struct Abilities {
        bool takesArrays = false;     // and tells what each row of them matched
        bool rereadsColumns = false;  // a value that was too long for its buffer can be asked for again
    };

    OdbcStatement(SQLHDBC connection, Abilities abilities, std::u16string_view sql, bool changesData);
    ~OdbcStatement() override { SQLFreeHandle(SQL_HANDLE_STMT, statement_); }
    OdbcStatement(const OdbcStatement&) = delete;
    OdbcStatement& operator=(const OdbcStatement&) = delete;

    bool changesData() const override { return changesData_; }
    std::vector<ResultColumn> describe() override;
    void bindResults(std::vector<WantedColumn> columns) override;
    void execute(std::span<const DatabaseParameter> parameters) override;
    void fetch(RowBlock& rows) override;
    void close() override;
    std::int64_t rowsMatched() const override { return rowsMatched_; }

    void add(std::span<const DatabaseParameter> parameters) override;
    std::vector<std::int64_t> flush() override;

    // Called about every 10 milliseconds while a statement runs through run(); false asks for
    // cancelling. With an empty function the statement runs in the thread of the caller.
    void waitWith(std::function<bool()> mayGoOn) override { mayGoOn_ = std::move(mayGoOn); }

    std::optional<std::vector<std::uint8_t>> readBytes(std::span<const DatabaseParameter> parameters) override;
    void executeWithBytes(std::span<const std::uint8_t> bytes, std::span<const DatabaseParameter> parameters) override;

    void moveToResult(int number);  // from 1
    std::int64_t callWithArguments(std::vector<ProcedureArgument>& arguments);

private:
    // Where the driver puts the values of a column.
    struct Buffer {
        SQLSMALLINT type = SQL_C_WCHAR;
        std::vector<char> data;
        // Written by the driver with each value: its size in bytes, SQL_NULL_DATA, or SQL_NO_TOTAL
        // if it doesn't know the size. The size is that of the whole value, even if less of it
        // fitted.
        SQLLEN length = 0;
    };

    void check(SQLRETURN result) const {
        // A success with information passes, which includes a text cut to its buffer; whoever
        // reads the value has to compare the lengths. SQL_NO_DATA does not pass, so callers for
        // whom it is a normal end test for it first.
        if (!SQL_SUCCEEDED(result)) fail(SQL_HANDLE_STMT, statement_);
    }
    void describeColumn(SQLUSMALLINT number, ResultColumn& column);
    void run(std::span<const std::vector<DatabaseParameter>> rows, SQLUSMALLINT firstPlace = 1);
    SQLRETURN executeAndWait();
    void sendBatch();
    void bindArgument(SQLUSMALLINT place, const ProcedureArgument& argument, Buffer& buffer);
    static void takeOutput(ProcedureArgument& argument, const Buffer& buffer);
    void bindBuffers();
    void takeValue(RowBlock& rows, int number);
    void takeText(RowBlock& rows, int number, Buffer& buffer);
    template <class Unit>
    void readRest(SQLUSMALLINT column, SQLSMALLINT type, std::vector<Unit>& units);

    SQLHSTMT statement_ = nullptr;
    Abilities abilities_;
    // Also decides in run() how a fraction is bound; see PlaceValues.
    bool changesData_;
    std::vector<WantedColumn> wanted_;
    std::function<bool()> mayGoOn_;
    // One for each element of wanted_, in the same order. While they are bound the driver holds
    // their addresses, so neither the vector nor the data in it may be resized.
    std::vector<Buffer> buffers_;
    // isOpen_ tells that there is a result with columns whose end has not been reached.
    bool areBuffersBound_ = false, isOpen_ = false;
    std::int64_t rowsMatched_ = 0;
    std::vector<std::vector<DatabaseParameter>> batch_;
    std::size_t batchSize_ = 0;  // bytes of its longest row, for each row
    // The rows matched by each added row, over all batches since the last flush().
    std::vector<std::int64_t> matched_;
};

OdbcStatement::OdbcStatement(SQLHDBC connection, Abilities abilities, std::u16string_view sql, bool changesData)
    : abilities_(abilities), changesData_(changesData) {
    // Without a statement handle the reason is found at the connection.
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_STMT, connection, &statement_))) fail(SQL_HANDLE_DBC, connection);
    if (SQL_SUCCEEDED(SQLPrepareW(statement_, wide(sql.data()), static_cast<SQLINTEGER>(sql.size())))) return;
    // The destructor does not run when a constructor throws, so the handle is freed here. The
    // reason has to be read before that.
    const Diagnosis diagnosis = diagnose(SQL_HANDLE_STMT, statement_);
    SQLFreeHandle(SQL_HANDLE_STMT, statement_);
    throw OdbcError(diagnosis);
}

// Works on the prepared statement, before it is executed. A statement without a result gives an
// empty list. ODBC counts columns from 1, hence the number is raised first.
std::vector<ResultColumn> OdbcStatement::describe() {
    SQLSMALLINT count = 0;
    check(SQLNumResultCols(statement_, &count));
    std::vector<ResultColumn> columns(static_cast<std::size_t>(count));
    SQLUSMALLINT number = 0;
    for (ResultColumn& column : columns) describeColumn(++number, column);
    return columns;
}

// Puts together what SQLDescribeColW tells and the attributes that a driver may or may not know.
// Only the first is required to succeed; a missing attribute becomes an empty text or the given
// default.
void OdbcStatement::describeColumn(SQLUSMALLINT number, ResultColumn& column) {
    char16_t name[256];
    SQLSMALLINT length = 0, sqlType = 0, scale = 0, nullable = SQL_NULLABLE;
    SQLULEN size = 0;
    check(
        SQLDescribeColW(statement_, number, wide(name), std::size(name), &length, &sqlType, &size, &scale, &nullable));
    const auto text = [&](SQLUSMALLINT field) {
        char16_t value[256] = u"";
        SQLSMALLINT bytes = 0;
        SQLColAttributeW(statement_, number, field, value, sizeof value, &bytes, nullptr);
        return std::u16string(value);
    };
    // The driver leaves the value alone if it doesn't know the attribute, so the default remains.
    const auto fact = [&](SQLUSMALLINT field, SQLLEN otherwise) {
        SQLLEN value = otherwise;
        SQLColAttributeW(statement_, number, field, nullptr, 0, nullptr, &value);
        return value;
    };

    column.name = name;
    column.table = Text(text(SQL_DESC_BASE_TABLE_NAME));
    column.sourceName = Text(text(SQL_DESC_BASE_COLUMN_NAME));
    column.isNullable = nullable != SQL_NO_NULLS;
    column.isIdentity = fact(SQL_DESC_AUTO_UNIQUE_VALUE, SQL_FALSE) == SQL_TRUE;
    for (const auto& row : describedTypes)
        if (row.sqlType == sqlType) column.type = row.type;

    const std::u16string typeName = text(SQL_DESC_TYPE_NAME);
    const bool isTimestamp = std::any_of(std::begin(timestampTypeNames), std::end(timestampTypeNames),
                                         [&](std::u16string_view known) { return sameName(known, typeName); });
    // The name alone is not enough: in PostgreSQL and MySQL a "timestamp" is a date with a time.
    // Those are described as SQL_TYPE_TIMESTAMP and keep their type.
    if (isTimestamp && sqlType != SQL_TYPE_TIMESTAMP) column.type = DatabaseType::timestamp;
    if (column.type == DatabaseType::decimal) column.scale = sqlType == SQL_BIGINT ? 0 : scale;
    // Asked for SQL_INTEGER only, because smaller unsigned numbers fit into 32 bits with a sign.
    if (column.type == DatabaseType::wholeNumber && sqlType == SQL_INTEGER &&
        fact(SQL_DESC_UNSIGNED, SQL_FALSE) == SQL_TRUE)
        column.type = DatabaseType::unsignedNumber;
    if (column.type != DatabaseType::text) return;
    // A size of 0 means that the driver knows no limit. Because larger sizes are caught before the
    // cast, it can't overflow.
    column.length =
        isLongText(sqlType) || size == 0 || size > unlimitedTextLength ? unlimitedTextLength : static_cast<int>(size);
    const SQLLEN searchable = fact(SQL_DESC_SEARCHABLE, SQL_PRED_SEARCHABLE);
    // SQL_PRED_NONE forbids the column in a condition and SQL_PRED_CHAR allows it with LIKE alone.
    // Neither can be compared with =, so the column counts as a long text. A driver that doesn't
    // answer leaves it a normal text.
    if (searchable == SQL_PRED_NONE || searchable == SQL_PRED_CHAR) column.type = DatabaseType::longText;
}

void OdbcStatement::bindResults(std::vector<WantedColumn> columns) {
    // The driver still has the addresses of the old buffers, so they are released before buffers_
    // is replaced. The new ones are bound by the first fetch().
    SQLFreeStmt(statement_, SQL_UNBIND);
    areBuffersBound_ = false;
    wanted_ = std::move(columns);
    buffers_ = std::vector<Buffer>(wanted_.size());
    // 1024 bytes hold 511 characters and the zero; takeText() fetches what is longer. The other
    // size has to hold a double, a timestamp structure or the digits of a number.
    constexpr std::size_t textBytes = 1024, otherBytes = 80;
    for (std::size_t i = 0; i < wanted_.size(); ++i) {
        const DatabaseType from = wanted_[i].described, to = wanted_[i].as.type;
        const bool isMoment = from == DatabaseType::date || from == DatabaseType::datetime;
        // True if both sides can be treated as numbers. A whole number that is wanted as a number
        // comes as a double, but an SQL_BIGINT is described as a decimal and comes as text, so
        // that it keeps its digits.
        const bool isNumber = canFetchAs(DatabaseType::number, to) && canFetchAs(from, DatabaseType::number);
        if (holdsText(to))
            buffers_[i].type = SQL_C_WCHAR;
        else if (isMoment)
            buffers_[i].type = SQL_C_TYPE_TIMESTAMP;
        else
            buffers_[i].type = isNumber && from != DatabaseType::decimal && to != DatabaseType::decimal
                                   ? SQL_C_DOUBLE
                                   : SQL_C_CHAR;  // with all digits
        buffers_[i].data.resize(holdsText(to) ? textBytes : otherBytes);
    }
}

// Ends the result but keeps the prepared statement and the bound columns, so it can be executed
// again. Rows that were added and not yet sent are dropped, together with the counts.
void OdbcStatement::close() {
    SQLFreeStmt(statement_, SQL_CLOSE);
    isOpen_ = false;
    batch_.clear();
    matched_.clear();
}

void OdbcStatement::execute(std::span<const DatabaseParameter> parameters) {
    const std::vector<DatabaseParameter> row(parameters.begin(), parameters.end());
    run({&row, 1});
    SQLLEN count = 0;
    SQLRowCount(statement_, &count);
    // For a query this may be -1, as drivers need not know the number of rows before they are
    // read.
    rowsMatched_ = count;
}

// Binds the values place by place, executes once for all rows, and notes whether there is
// something to fetch. All rows need the same number of values, and there must be at least one row.
// firstPlace is higher than 1 if the caller has bound places before it.
void OdbcStatement::run(std::span<const std::vector<DatabaseParameter>> rows, SQLUSMALLINT firstPlace) {
    SQLSMALLINT places = 0;
    check(SQLNumParams(statement_, &places));
    // With firstPlace 2 and three values the statement must have four places: 4 = 3 + 2 - 1.
    if (static_cast<std::size_t>(places) != rows.front().size() + firstPlace - 1)
        throw DatabaseError(foundHere, u"The statement has another number of places than there are values.");
    // The attribute stays with the statement, so it is set each time; otherwise a single row after
    // a batch of 200 would be read as 200 rows.
    SQLSetStmtAttr(statement_, SQL_ATTR_PARAMSET_SIZE, reinterpret_cast<SQLPOINTER>(rows.size()), 0);
    // Has to outlive executeAndWait(), since the driver reads the values from here.
    std::vector<PlaceValues> values;
    values.reserve(rows.front().size());
    for (std::size_t place = 0; place < rows.front().size(); ++place) {
        values.emplace_back(rows, place, !changesData_);
        check(values.back().bind(statement_, static_cast<SQLUSMALLINT>(firstPlace + place)));
    }
    const SQLRETURN result = executeAndWait();
    if (result != SQL_NO_DATA) check(result);  // a change that matched no row
    SQLSMALLINT columns = 0;
    SQLNumResultCols(statement_, &columns);
    isOpen_ = columns > 0;
    // The driver forgets the addresses of the values, which are gone when this function returns.
    SQLFreeStmt(statement_, SQL_RESET_PARAMS);
}

// Drivers return when the server has answered. Cancelling is the one thing that another thread may do meanwhile. The
// server may hear it before the statement, so it is told again; but not soon, or it would hit the next statement.
SQLRETURN OdbcStatement::executeAndWait() {
    if (!mayGoOn_) return SQLExecute(statement_);
    constexpr std::chrono::milliseconds between(10);
    constexpr int patience = 200;
    // Zero lets the first refusal cancel at once. After that, 200 further refusals are counted
    // down before the next cancel, which is about two seconds at 10 milliseconds each.
    int untilCancel = 0;
    // A future from std::async waits in its destructor. If mayGoOn_ throws, this function is
    // therefore not left before SQLExecute has returned, and the handle is not in use by two
    // threads afterwards.
    auto answer = std::async(std::launch::async, [this] { return SQLExecute(statement_); });
    while (answer.wait_for(between) != std::future_status::ready)
        if (!mayGoOn_() && untilCancel-- == 0) {
            SQLCancel(statement_);
            untilCancel = patience;
        }
    // A cancelled statement normally returns an error here, which run() turns into an exception.
    return answer.get();
}

// Keeps a copy of the values and sends when the batch is full. If the driver can't report a count
// for each row of an array, every row is sent on its own, and the counts are collected in the same
// way.
void OdbcStatement::add(std::span<const DatabaseParameter> parameters) {
    batch_.emplace_back(parameters.begin(), parameters.end());
    constexpr std::size_t mostRows = 200, mostBytes = 1 << 20;
    for (const DatabaseParameter& parameter : parameters)
        if (const Text* text = std::get_if<Text>(&parameter.value)) batchSize_ = std::max(batchSize_, text->size() * 2);
    // PlaceValues gives each row the room of the longest value, so the memory is estimated as
    // longest text times rows times places. With a longest text of 4000 characters (8000 bytes)
    // and three places, 43 rows make 1032000 bytes and the 44th passes the limit of 1048576.
    const bool isFull = batch_.size() >= mostRows || batchSize_ * batch_.size() * parameters.size() > mostBytes;
    if (isFull || !abilities_.takesArrays) sendBatch();
}

void OdbcStatement::sendBatch() {
    if (batch_.empty()) return;
    // The batch is taken out before it runs, so after a failure its rows are not sent a second
    // time by the next flush().
    const std::vector<std::vector<DatabaseParameter>> rows = std::exchange(batch_, {});
    batchSize_ = 0;
    run(rows);
    // The driver gives the count of each row of the array as a result of its own. The first is
    // there after the execution, and SQLMoreResults moves to the next, so the counts arrive in the
    // order in which the rows were added.
    for (SQLRETURN result = SQL_SUCCESS; SQL_SUCCEEDED(result); result = SQLMoreResults(statement_)) {
        SQLLEN count = 0;
        check(SQLRowCount(statement_, &count));
        matched_.push_back(count);
    }
    SQLFreeStmt(statement_, SQL_CLOSE);
}

// Returns counts for the batches that add() has already sent as well, and starts a new list.
std::vector<std::int64_t> OdbcStatement::flush() {
    sendBatch();
    return std::exchange(matched_, {});
}

void OdbcStatement::moveToResult(int number) {
    // The first result is current after the execution. Number 3 therefore needs two moves, and
    // number 1 none.
    for (; number > 1; --number) {
        const SQLRETURN result = SQLMoreResults(statement_);
        if (result == SQL_NO_DATA) throw DatabaseError(foundHere, u"The procedure has no result of this number.");
        check(result);
    }
}

// Goes past run(), because the buffers must also receive values. They stay bound when this
// returns, so the statement must not be executed again without new bindings; callProcedure() uses
// a new one for each call.
std::int64_t OdbcStatement::callWithArguments(std::vector<ProcedureArgument>& arguments) {
    // Gets its full size at once, because the driver keeps the address of each buffer and of its
    // length.
    std::vector<Buffer> buffers(arguments.size());
    for (std::size_t i = 0; i < arguments.size(); ++i)
        bindArgument(static_cast<SQLUSMALLINT>(i + 1), arguments[i], buffers[i]);
    const SQLRETURN result = SQLExecute(statement_);
    if (result != SQL_NO_DATA) check(result);
    SQLLEN count = -1;
    // Asked before SQLMoreResults, which would replace the count by that of the next result.
    SQLRowCount(statement_, &count);
    while (SQL_SUCCEEDED(SQLMoreResults(statement_))) continue;  // outputs are complete behind the last result
    for (std::size_t i = 0; i < arguments.size(); ++i)
        if (arguments[i].isOutput) takeOutput(arguments[i], buffers[i]);
    // A driver that knows no count leaves or gives a negative one, and this counts as one row. A
    // count of 0 is returned as it is.
    return count < 0 ? 1 : count;
}

void OdbcStatement::bindArgument(SQLUSMALLINT place, const ProcedureArgument& argument, Buffer& buffer) {
    constexpr std::size_t longestText = 65536, longestOther = 80;  // bytes that may come back
    const bool isText = holdsText(argument.type);
    const std::string given = storedBytes(argument.value, argument.type);
    buffer.type = isText ? SQL_C_WCHAR : SQL_C_CHAR;
    // The same variable tells the driver the length of the input and receives that of the output.
    buffer.length = argument.value.index() == 0 ? SQLLEN{SQL_NULL_DATA} : static_cast<SQLLEN>(given.size());
    buffer.data.assign(given.begin(), given.end());
    // Room for the input with a zero behind it, and for what may come back. An output text gets at
    // least 65536 bytes, which is 32767 characters and the zero. The size is final before the
    // address is given to the driver.
    buffer.data.resize(std::max(given.size() + 2, argument.isOutput && isText ? longestText : longestOther));
    const SQLSMALLINT direction = !argument.isOutput ? SQL_PARAM_INPUT
                                  : argument.isInput ? SQL_PARAM_INPUT_OUTPUT
                                                     : SQL_PARAM_OUTPUT;
    const SQLSMALLINT sqlType = sqlTypeFor(argument.type, given.size());
    check(SQLBindParameter(statement_, place, direction, buffer.type, sqlType, buffer.data.size() / 2,
                           placesFor(sqlType), buffer.data.data(), static_cast<SQLLEN>(buffer.data.size()),
                           &buffer.length));
}

void OdbcStatement::takeOutput(ProcedureArgument& argument, const Buffer& buffer) {
    argument.value = {};
    if (buffer.length == SQL_NULL_DATA) return;
    const auto length = static_cast<std::size_t>(buffer.length);
    // The length is that of the whole value, so one that was cut is noticed here. SQL_NO_TOTAL is
    // negative and becomes a huge number by the cast, so it is refused too.
    if (length + sizeof(char16_t) > buffer.data.size())
        throw DatabaseError(foundHere, u"An output of the procedure is too long.");
    if (buffer.type == SQL_C_WCHAR) {
        const auto* units = reinterpret_cast<const char16_t*>(buffer.data.data());
        argument.value = Text(std::u16string_view(units, length / sizeof(char16_t)));
        return;
    }
    RowBlock returned;  // reads the text as any other
    returned.start({argument.type}, 1);
    putTextAsWanted(returned, 0, {0, {argument.type}, argument.type, argument.name}, {buffer.data.data(), length});
    argument.value = returned.value(0, 0);
}

// Fetching

void OdbcStatement::bindBuffers() {
    // Runs once after each bindResults(). Columns are bound only if SQLGetData may read a bound
    // column again, which a long text needs; otherwise nothing is bound and takeValue() asks for
    // each value.
    if (std::exchange(areBuffersBound_, true) || !abilities_.rereadsColumns) return;
    for (std::size_t i = 0; i < wanted_.size(); ++i)
        check(SQLBindCol(statement_, static_cast<SQLUSMALLINT>(wanted_[i].source + 1), buffers_[i].type,
                         buffers_[i].data.data(), static_cast<SQLLEN>(buffers_[i].data.size()), &buffers_[i].length));
}

// Fills the block from its current row on. If it gets full, the cursor stays open and the next
// call goes on behind the last row. At the end of the data the cursor is closed, and further calls
// add nothing.
void OdbcStatement::fetch(RowBlock& rows) {
    if (!isOpen_) return;
    bindBuffers();
    while (!rows.isFull()) {
        const SQLRETURN result = SQLFetch(statement_);
        if (result == SQL_NO_DATA) {
            SQLFreeStmt(statement_, SQL_CLOSE);
            isOpen_ = false;
            return;
        }
        check(result);
        // The block must not have more columns than were given to bindResults().
        for (int number = 0; number < rows.columnCount(); ++number) takeValue(rows, number);
        rows.rowEnded();
    }
}

// Takes one value from its buffer, after asking for it if the column is not bound, and gives it to
// the function that converts it for the wanted type. The value belongs to the row rows.rowCount(),
// which is not finished yet.
void OdbcStatement::takeValue(RowBlock& rows, int number) {
    const WantedColumn& column = wanted_[static_cast<std::size_t>(number)];
    Buffer& buffer = buffers_[static_cast<std::size_t>(number)];
    if (!abilities_.rereadsColumns)
        check(SQLGetData(statement_, static_cast<SQLUSMALLINT>(column.source + 1), buffer.type, buffer.data.data(),
                         static_cast<SQLLEN>(buffer.data.size()), &buffer.length));
    if (buffer.length == SQL_NULL_DATA) return rows.column(number).setNull(rows.rowCount());
    switch (buffer.type) {
        case SQL_C_DOUBLE: {
            double value;
            // The buffer is an array of characters, so the bytes are copied into a real double and
            // not read through a cast pointer.
            std::memcpy(&value, buffer.data.data(), sizeof value);
            return putNumber(rows, number, column, value);
        }
        case SQL_C_TYPE_TIMESTAMP: {
            SQL_TIMESTAMP_STRUCT value;
            std::memcpy(&value, buffer.data.data(), sizeof value);
            // ODBC counts nanoseconds, full years and months from 1, while VX_DATETIME has
            // microseconds, years from 1900 and months from 0. March 2024 with a fraction of
            // 123456789 becomes year 124, month 2 and microsecond 123456.
            return putMoment(rows, number, column,
                             {.microsecond = static_cast<std::uint32_t>(value.fraction / 1000),
                              .year = static_cast<std::int16_t>(value.year - 1900),
                              .month = static_cast<std::uint8_t>(value.month - 1),
                              .day = static_cast<std::uint8_t>(value.day),
                              .hour = static_cast<std::uint8_t>(value.hour),
                              .minute = static_cast<std::uint8_t>(value.minute),
                              .second = static_cast<std::uint8_t>(value.second)});
        }
        case SQL_C_CHAR:
            return putTextAsWanted(
                rows, number, column,
                {buffer.data.data(), std::min(buffer.data.size() - 1, static_cast<std::size_t>(buffer.length))});
        default:
            return takeText(rows, number, buffer);
    }
}

// Stores a text that fits directly from the buffer; a longer one is first collected by readRest().
// The characters are copied into the memory of the block, because the next row overwrites the
// buffer.
void OdbcStatement::takeText(RowBlock& rows, int number, Buffer& buffer) {
    const auto* units = reinterpret_cast<const char16_t*>(buffer.data.data());
    // 511 characters with the 1024 bytes from bindResults(). A text of exactly 511 is complete,
    // and one of 512 has lost its last character to the zero.
    const std::size_t room = buffer.data.size() / sizeof(char16_t) - 1;
    const auto put = [&](const char16_t* from, std::size_t length) {
        std::copy_n(from, length, rows.textMemory().begin(length));
        rows.column(number).set(rows.rowCount(), rows.textMemory().end(length));
    };
    const std::size_t length = static_cast<std::size_t>(buffer.length) / sizeof(char16_t);
    if (buffer.length != SQL_NO_TOTAL && length <= room) return put(units, length);
    // The buffer holds its beginning. A bound column starts anew, another one goes on.
    std::vector<char16_t> whole;
    if (!abilities_.rereadsColumns) whole.assign(units, units + room);
    readRest(static_cast<SQLUSMALLINT>(wanted_[static_cast<std::size_t>(number)].source + 1), SQL_C_WCHAR, whole);
    put(whole.data(), whole.size());
}

// Appends the rest of a value to units, piece by piece, until the driver has no more. If 100000
// characters remain, the first piece of 65536 brings 65535 and a zero. The next piece is then
// 100000 - 65535 + 1 = 34466, just enough for the rest and its zero.
template <class Unit>
void OdbcStatement::readRest(SQLUSMALLINT column, SQLSMALLINT type, std::vector<Unit>& units) {
    constexpr std::size_t terminator = sizeof(Unit) == 1 ? 0 : 1;  // texts end with a zero
    std::size_t piece = 64 * 1024;
    for (;;) {
        const std::size_t had = units.size();
        units.resize(had + piece);
        SQLLEN length = 0;
        const SQLRETURN result = SQLGetData(statement_, column, type, units.data() + had,
                                            static_cast<SQLLEN>(piece * sizeof(Unit)), &length);
        // SQL_NO_DATA comes if an earlier call has already given the whole value. What was
        // appended for this piece is taken away again.
        if (result == SQL_NO_DATA || length == SQL_NULL_DATA) return units.resize(had);
        check(result);
        const std::size_t came = static_cast<std::size_t>(length) / sizeof(Unit);
        if (length != SQL_NO_TOTAL && came <= piece - terminator) return units.resize(had + came);
        // The zero at the end of a full piece is cut off, so that the next piece follows the last
        // character directly.
        units.resize(had + piece - terminator);
        // The length counts what was left before this call, so the next piece can be made to fit.
        // Without a total the size is doubled, which keeps the number of calls low.
        piece = length == SQL_NO_TOTAL ? piece * 2 : came - (piece - terminator) + terminator;
    }
}

// Reads the first column of the first row. No row and null both give nothing, but a value without
// bytes gives an empty vector.
std::optional<std::vector<std::uint8_t>> OdbcStatement::readBytes(std::span<const DatabaseParameter> parameters) {
    execute(parameters);
    std::optional<std::vector<std::uint8_t>> read;
    const SQLRETURN result = SQLFetch(statement_);
    if (result != SQL_NO_DATA) {
        check(result);
        SQLLEN length = 0;
        std::uint8_t nothing = 0;  // asks only whether there is a value
        // With room for no bytes the call takes nothing from the value, so readRest() still gets
        // it from its start. For an empty value that second call finds no data and leaves the
        // vector empty.
        check(SQLGetData(statement_, 1, SQL_C_BINARY, &nothing, 0, &length));
        if (length != SQL_NULL_DATA) readRest(1, SQL_C_BINARY, read.emplace());
    }
    // Rows behind the first are given up, and the statement can be executed again.
    close();
    return read;
}

// The bytes are always place 1 and the parameters follow from place 2. The driver reads the bytes
// and their length during run(), so both have to live until it returns; its reset of the
// parameters then releases them.
void OdbcStatement::executeWithBytes(std::span<const std::uint8_t> bytes,
                                     std::span<const DatabaseParameter> parameters) {
    auto length = static_cast<SQLLEN>(bytes.size());
    std::uint8_t nothing = 0;  // no bytes need an address too
    auto* data = bytes.empty() ? &nothing : const_cast<std::uint8_t*>(bytes.data());
    check(SQLBindParameter(statement_, 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_LONGVARBINARY,
                           std::max<SQLULEN>(bytes.size(), 1), 0, data, length, &length));
    const std::vector<DatabaseParameter> row(parameters.begin(), parameters.end());
    run({&row, 1}, 2);
    SQLLEN count = 0;
    check(SQLRowCount(statement_, &count));
    rowsMatched_ = count;
}

// The connection

// What each database wants for the value that it gave the row inserted last. %t stands for the table, %c for the
// column.
constexpr struct {
    std::u16string_view database, query;
} identityQueries[] = {
    {u"PostgreSQL", u"SELECT currval(pg_get_serial_sequence(%t, %c))"},
    {u"SQLite", u"SELECT last_insert_rowid()"},
    {u"MySQL", u"SELECT last_insert_id()"},
    {u"MariaDB", u"SELECT last_insert_id()"},
    {u"Microsoft SQL Server", u"SELECT @@IDENTITY"},
};

// Without these the drivers of PostgreSQL and SQLite read the whole result before they give the first row, booleans
// come as texts, and savepoints that the driver sets by itself get in the way of ours. Other drivers pass over them.
constexpr std::u16string_view hints[] = {u"UseDeclareFetch=1", u"Fetch=1000", u"BoolsAsChar=0", u"Protocol=7.4-0",
                                         u"StepAPI=1"};

// A value with a character that has a meaning in connection texts is put in braces, with each
// closing brace doubled: a;b}c becomes {a;b}}c}. The opening quote that quotedWith() adds is cut
// off and replaced by the opening brace.
std::u16string connectionValue(std::u16string_view value) {
    if (value.find_first_of(u"[]{}(),;?*=!@ ") == noPlace) return std::u16string(value);
    return u'{' + quotedWith(value, u'}').substr(1);
}

std::u16string connectionText(const ConnectParameters& parameters) {
    // A server with an equals sign is taken as a connection text of its own; anything else is the
    // name of a data source.
    const bool isText = parameters.server.view().find(u'=') != noPlace;
    std::u16string text = isText ? std::u16string(parameters.server) : u"DSN=" + connectionValue(parameters.server);
    const auto add = [&](std::u16string_view name, std::u16string_view value) {
        if (!value.empty()) ((text += u';') += name) += u'=' + connectionValue(value);
    };
    // A login of its own goes before the user and password of the database. Empty values are left
    // out, so that those of the data source can count.
    add(u"UID", parameters.loginId.empty() ? parameters.userId : parameters.loginId);
    add(u"PWD", parameters.loginPassword.empty() ? parameters.databasePassword : parameters.loginPassword);
    add(u"DATABASE", parameters.database);
    // The values are added as they were written, without new braces. The parameter Literals is not
    // passed on to the driver.
    for (const DriverParameter& parameter : driverParameters(parameters.driverParameters))
        if (!sameName(parameter.name, u"Literals")) text += u';' + parameter.name + u'=' + parameter.value;
    // Reads the finished text again, because a hint may have been given in the server text as well
    // as in the parameters. A given value wins over ours.
    const std::vector<DriverParameter> given = driverParameters(text);
    for (const std::u16string_view hint : hints) {
        const std::u16string_view name = hint.substr(0, hint.find(u'='));
        const bool isGiven = std::any_of(given.begin(), given.end(), [&](const DriverParameter& parameter) {
            return sameName(parameter.name, name);
        });
        if (!isGiven) (text += u';') += hint;
    }
    return text;
}

// The reverse of connectionValue(): {a}}b} becomes a}b. A value without both outer braces is
// returned as it is.
std::u16string withoutBraces(std::u16string_view value) {
    if (!value.starts_with(u'{') || !value.ends_with(u'}')) return std::u16string(value);
    std::u16string plain;
    for (std::size_t at = 1; at + 1 < value.size(); ++at) {
        plain += value[at];
        if (value[at] == u'}') ++at;  // stands there twice
    }
    return plain;
}

// A driver may repeat what it was given, as it is or as it was written for it.
std::u16string withoutSecrets(std::u16string text, const std::u16string& connection) {
    for (const DriverParameter& parameter : driverParameters(connection)) {
        if (!sameName(parameter.name, u"PWD") && !sameName(parameter.name, u"PASSWORD")) continue;
        // The form with doubled braces is replaced first. For a value such as a} the plain form is
        // also found inside a}}, and replacing it first would leave a brace behind the stars. The
        // search goes on behind the three stars; otherwise a password of one star would be found
        // in them again without end.
        const std::u16string plain = withoutBraces(parameter.value), written = quotedWith(plain, u'}');
        for (const std::u16string& secret : {written.substr(1, written.size() - 2), plain})
            for (std::size_t at = 0; !secret.empty() && (at = text.find(secret, at)) != noPlace; at += 3)
                text.replace(at, secret.size(), u"***");
    }
    return text;
}

SQLHENV environment() {
    // Made at the first connection, shared by all and not freed. The version has to be set before
    // a connection is allocated. If there is no environment, the handle stays null and the
    // allocation in the constructor of OdbcConnection fails.
    static const SQLHENV only = [] {
        SQLHENV made = nullptr;
        SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &made);
        SQLSetEnvAttr(made, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
        return made;
    }();
    return only;
}

// Owns the connection handle and keeps track of whether work has begun. Outside of work autocommit
// is on, so each statement stands for itself; beginWork() turns it off and endWork() turns it on
// again. The database is known by the name that the driver reports, and the few special cases
// compare with that name.
class OdbcConnection : public DatabaseConnection {
public:
    explicit OdbcConnection(const ConnectParameters& parameters);
    ~OdbcConnection() override;
    OdbcConnection(const OdbcConnection&) = delete;
    OdbcConnection& operator=(const OdbcConnection&) = delete;

    std::unique_ptr<DatabaseStatement> prepare(std::u16string_view sql) override {
        return std::make_unique<OdbcStatement>(connection_, abilities_, sql, mayChangeData(sql));
    }

    void run(std::u16string_view sql) override;
    void beginWork() override;
    void endWork(WorkEnd end) override;
    void endFailedRead() override;
    bool hasLostWork() const override { return hasLostWork_; }
    // After an error PostgreSQL refuses further commands in the transaction until it is rolled
    // back, at least to a savepoint.
    bool failureSpoilsWork() const override { return isWorking_ && database_ == u"PostgreSQL"; }
    bool keepsRowsAfter(WorkEnd end) const override {
        return number(end == WorkEnd::commit ? SQL_CURSOR_COMMIT_BEHAVIOR : SQL_CURSOR_ROLLBACK_BEHAVIOR) ==
               SQL_CB_PRESERVE;
    }
    bool hasSeveralResults() const override { return hasSeveralResults_; }
    bool readingLocksOut() const override { return database_ == u"SQLite"; }

    bool hasProcedures() const override { return text(SQL_PROCEDURES) == u"Y"; }
    std::unique_ptr<DatabaseStatement> executeProcedure(std::u16string_view call, int resultSet,
                                                        std::span<const DatabaseParameter> parameters) override;
    std::int64_t callProcedure(const std::vector<std::u16string>& name,
                               std::vector<ProcedureArgument>& arguments) override;

    std::u16string quotedPart(std::u16string_view name) const override;
    std::u16string textLiteral(std::u16string_view text) override;
    // In quotes it takes the type of its column. As a number it would be a longer one, and equal none of 32 bits.
    std::u16string realLiteral(float value) const override { return u'\'' + sqlText(numberText(value)) + u'\''; }
    std::u16string decimalLiteral(const VX_DECIMAL& value) const override { return sqlText(decimalText(value)); }
    std::u16string dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const override;

    std::u16string identityQuery(const std::vector<std::u16string>& table, std::u16string_view column) const override;
    std::vector<Text> primaryKey(const std::vector<std::u16string>& table) override;

private:
    // A fact that the driver doesn't know gives an empty text, and 0 in number() and bits().
    std::u16string text(SQLUSMALLINT fact) const {
        char16_t value[256] = u"";
        SQLSMALLINT bytes = 0;
        SQLGetInfoW(connection_, fact, value, sizeof value, &bytes);
        return value;
    }
    // For facts of 16 bits; bits() is for those of 32. The driver writes as much as the fact has
    // and pays no heed to the given size, so the two must not be exchanged.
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
        if (!SQL_SUCCEEDED(
                SQLSetConnectAttrW(connection_, SQL_ATTR_AUTOCOMMIT, reinterpret_cast<SQLPOINTER>(value), 0)))
            fail(SQL_HANDLE_DBC, connection_);
    }
    bool isConnected() const;
    bool escapesBackslashes();
    std::u16string quotedName(const std::vector<std::u16string>& parts) const;

    SQLHDBC connection_ = nullptr;
    OdbcStatement::Abilities abilities_;
    bool isWorking_ = false, hasLostWork_ = false, hasSeveralResults_ = true;
    std::u16string database_, quote_;
};

OdbcConnection::OdbcConnection(const ConnectParameters& parameters) {
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_DBC, environment(), &connection_)))
        throw DatabaseError(foundHere, u"There is no ODBC.");
    const std::u16string text = connectionText(parameters);
    const SQLRETURN result =
        SQLDriverConnectW(connection_, nullptr, wide(text.data()), static_cast<SQLSMALLINT>(text.size()), nullptr, 0,
                          nullptr, SQL_DRIVER_NOPROMPT);
    // As the destructor won't run, the handle is freed here, after its message has been read. The
    // message may contain the connection text and goes through withoutSecrets() before anybody
    // sees it.
    if (!SQL_SUCCEEDED(result)) {
        const Diagnosis diagnosis = diagnose(SQL_HANDLE_DBC, connection_);
        SQLFreeHandle(SQL_HANDLE_DBC, connection_);
        throw DatabaseError(diagnosis.code, withoutSecrets(diagnosis.text, text));
    }
    // The local variable text hides the method, hence this->.
    database_ = this->text(SQL_DBMS_NAME);
    quote_ = this->text(SQL_IDENTIFIER_QUOTE_CHAR);
    // 1 means one active statement at a time. 0 stands for no limit or an unknown one and counts
    // as several.
    hasSeveralResults_ = number(SQL_MAX_CONCURRENT_ACTIVITIES) != 1;
    // All three are needed: reading a column that is not behind the last bound one, reading in any
    // order, and reading a column that is bound.
    constexpr SQLUINTEGER anyOrder = SQL_GD_ANY_COLUMN | SQL_GD_ANY_ORDER | SQL_GD_BOUND;
    abilities_ = {.takesArrays = bits(SQL_PARAM_ARRAY_ROW_COUNTS) == SQL_PARC_BATCH,
                  .rereadsColumns = (bits(SQL_GETDATA_EXTENSIONS) & anyOrder) == anyOrder};
}

OdbcConnection::~OdbcConnection() {
    // Work that was not ended is rolled back first, because SQLDisconnect fails while a
    // transaction is open.
    if (isWorking_) SQLEndTran(SQL_HANDLE_DBC, connection_, SQL_ROLLBACK);
    SQLDisconnect(connection_);
    SQLFreeHandle(SQL_HANDLE_DBC, connection_);
}

bool OdbcConnection::isConnected() const {
    // Stays so if the driver doesn't know the attribute, and the connection then counts as alive.
    SQLUINTEGER isDead = SQL_CD_FALSE;
    SQLGetConnectAttr(connection_, SQL_ATTR_CONNECTION_DEAD, &isDead, sizeof isDead, nullptr);
    return isDead != SQL_CD_TRUE;
}

void OdbcConnection::beginWork() {
    // Work doesn't nest: a second call changes nothing. Without transactions isWorking_ stays
    // false, and endWork() then has nothing to end.
    if (isWorking_ || number(SQL_TXN_CAPABLE) == SQL_TC_NONE) return;
    setAutocommit(false);
    isWorking_ = true;
}

void OdbcConnection::endWork(WorkEnd end) {
    // A driver that noticed the loss before has forgotten its work, and would end it with success.
    if (end == WorkEnd::commit && !isConnected())
        throw DatabaseError(foundHere, u"The connection to the database is lost, and with it what was not committed.");
    if (!isWorking_) return;
    // Whether a commit that failed has ended the work differs from one database to the next.
    hasLostWork_ = end == WorkEnd::commit;
    // Work that a failure has spoilt is rolled back by its commit, and that is a success. A savepoint is refused.
    if (end == WorkEnd::commit && failureSpoilsWork()) run(u"SAVEPOINT orvex");
    if (!SQL_SUCCEEDED(SQLEndTran(SQL_HANDLE_DBC, connection_, end == WorkEnd::commit ? SQL_COMMIT : SQL_ROLLBACK)))
        fail(SQL_HANDLE_DBC, connection_);
    // Reached only if the transaction has ended. After a failure isWorking_ stays true, so that a
    // rollback is still possible, at the latest in the destructor.
    hasLostWork_ = isWorking_ = false;
    setAutocommit(true);
}

// The driver reads through a cursor, in a transaction that it does not end when the first row fails.
void OdbcConnection::endFailedRead() {
    if (isWorking_ || database_ != u"PostgreSQL") return;
    try {
        run(u"ROLLBACK");
    } catch (const DatabaseError&) {}  // the connection is gone, which the next statement tells
}

// Not prepared: a driver may still hold the plan of an earlier command by the same name.
void OdbcConnection::run(std::u16string_view sql) {
    SQLHSTMT statement = nullptr;
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_STMT, connection_, &statement))) fail(SQL_HANDLE_DBC, connection_);
    const SQLRETURN result = SQLExecDirectW(statement, wide(sql.data()), static_cast<SQLINTEGER>(sql.size()));
    // Read before the handle is freed, since the records go with it.
    const Diagnosis diagnosis = SQL_SUCCEEDED(result) ? Diagnosis() : diagnose(SQL_HANDLE_STMT, statement);
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    if (!SQL_SUCCEEDED(result)) throw OdbcError(diagnosis);
}

// Procedures

// "sales 2023, 'north'" as the drivers want it: "sales(2023, 'north')".
std::u16string callWithParentheses(std::u16string_view call) {
    // The name ends at the first space or parenthesis outside of double quotes, so "my sales" 1
    // has its name up to the second quote. In sales 2023 the name ends at 5 and the arguments
    // start at 6. A name alone gets empty parentheses, and a call that already has an opening one
    // is returned unchanged.
    std::size_t end = 0;  // of the name
    for (char16_t quote = 0; end < call.size() && (quote || (call[end] > u' ' && call[end] != u'(')); ++end)
        if (call[end] == u'"') quote ^= u'"';
    std::size_t arguments = end;
    while (arguments < call.size() && call[arguments] <= u' ') ++arguments;
    if (arguments < call.size() && call[arguments] == u'(') return std::u16string(call);
    return std::u16string(call.substr(0, end)) + u'(' + std::u16string(call.substr(arguments)) + u')';
}

// Drivers write {call …} as their database wants it. One that takes it for a function gets the plain form for what is a
// procedure.
template <class Run>
auto runCall(DatabaseConnection& connection, const std::u16string& call, Run run) {
    // The failed first form would spoil the work in progress, and the second would then be
    // refused. The savepoint makes it possible to undo just the first.
    const bool mayTryAgain = connection.failureSpoilsWork();
    if (mayTryAgain) connection.run(u"SAVEPOINT orvex_call");
    try {
        return run(u"{call " + call + u"}");
    } catch (const OdbcError& error) {
        constexpr std::string_view wrongKind = "42809";
        // Other errors come from the procedure or its arguments, and the other form would not
        // help.
        if (error.state != wrongKind) throw;
        if (mayTryAgain) connection.run(u"ROLLBACK TO SAVEPOINT orvex_call");
        // Runs the function that was passed a second time, so it must not have left anything
        // behind when it failed. Both callers make a new statement in it, and outputs are taken
        // only after a success.
        return run(u"call " + call);
    }
}

std::unique_ptr<DatabaseStatement> OdbcConnection::executeProcedure(std::u16string_view call, int resultSet,
                                                                    std::span<const DatabaseParameter> parameters) {
    // The statement counts as one that changes data, because it can't be seen from the call what
    // the procedure does.
    return runCall(*this, callWithParentheses(call), [&](const std::u16string& sql) {
        auto statement = std::make_unique<OdbcStatement>(connection_, abilities_, sql, true);
        statement->execute(parameters);
        statement->moveToResult(resultSet);
        return std::unique_ptr<DatabaseStatement>(std::move(statement));
    });
}

std::int64_t OdbcConnection::callProcedure(const std::vector<std::u16string>& name,
                                           std::vector<ProcedureArgument>& arguments) {
    std::u16string call = quotedName(name) + u'(';
    // One place for each argument: two give (?, ?), and none gives empty parentheses.
    for (std::size_t i = 0; i < arguments.size(); ++i) call += i == 0 ? u"?" : u", ?";
    return runCall(*this, call + u')', [&](const std::u16string& sql) {
        return OdbcStatement(connection_, abilities_, sql, true).callWithArguments(arguments);
    });
}

// How this database writes things

std::u16string OdbcConnection::quotedPart(std::u16string_view name) const {
    // A driver reports a space if its database has no quotes for names. Then a name can stand only
    // as it is, and one that nameParts() doesn't accept is refused.
    if (!quote_.empty() && quote_ != u" ") return quotedWith(name, quote_.front());
    if (nameParts(name)) return std::u16string(name);
    throw DatabaseError(foundHere, u"This database can't name \"" + std::u16string(name) + u"\".");
}

std::u16string OdbcConnection::quotedName(const std::vector<std::u16string>& parts) const {
    std::u16string name;
    for (const std::u16string& part : parts) name += (name.empty() ? u"" : u".") + quotedPart(part);
    return name;
}

std::u16string OdbcConnection::textLiteral(std::u16string_view text) {
    if (text.find(u'\0') != noPlace)
        throw DatabaseError(foundHere, u"A text with a zero character can't stand in a statement.");
    // The quotes are doubled before the backslashes. The two steps don't touch each other's
    // characters.
    std::u16string literal = quotedWith(text, u'\'');
    // The database is asked only if the text has a backslash, which saves a query for most
    // literals.
    if (text.find(u'\\') == noPlace || !escapesBackslashes()) return literal;
    // Steps over the pair that it has just made; with a step of one it would find the second
    // backslash again and never end.
    for (std::size_t at = 0; (at = literal.find(u'\\', at)) != noPlace; at += 2) literal.insert(at, 1, u'\\');
    return literal;
}

// Asked each time: a session can change it, and then a text could end its quotes.
bool OdbcConnection::escapesBackslashes() {
    try {
        // The SQL is a text of two backslashes. A database that escapes with them returns one
        // character, another returns two. Two are used because a single one could take the closing
        // quote with it.
        OdbcStatement question(connection_, abilities_, u"SELECT '\\\\'", false);
        question.bindResults({{0, {DatabaseType::text}}});
        question.execute({});
        RowBlock rows;
        rows.start({DatabaseType::text}, 1);
        question.fetch(rows);
        return rows.rowCount() == 1 && rows.text(0, 0).size() == 1;
    } catch (const DatabaseError&) {
        return false;  // no select without a table, as in databases that follow the standard here
    }
}

std::u16string OdbcConnection::dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const {
    // Both the value and the wanted type decide: a datetime without a time is written as a date,
    // and one without a day as a time. The forms in braces belong to ODBC, and the driver
    // translates them for its database.
    const bool hasDate = value.year != ORVEX_NO_DATE && type != DatabaseType::time;
    const bool hasTime = value.hour != ORVEX_NO_TIME && type != DatabaseType::date;
    const std::u16string_view kind = !hasTime ? u"{d '" : !hasDate ? u"{t '" : u"{ts '";
    return std::u16string(kind) + sqlText(dateTimeText(value, type)) + u"'}";
}

std::u16string OdbcConnection::identityQuery(const std::vector<std::u16string>& table,
                                             std::u16string_view column) const {
    for (const auto& row : identityQueries) {
        // The name has to match exactly. For a database that is not in the table the query is
        // empty.
        if (row.database != database_) continue;
        std::u16string query(row.query);
        const auto putIn = [&](std::u16string_view mark, const std::u16string& name) {
            const std::size_t place = query.find(mark);
            if (place != noPlace) query.replace(place, mark.size(), quotedWith(name, u'\''));
        };
        // The column goes first, because a table name might contain %c and stands before the mark
        // of the column. The other way round there is no danger: a %t in the column name stands
        // behind the real mark, and the first one is replaced.
        putIn(u"%c", std::u16string(column));
        // The name is quoted twice, as a name and then as a text, because PostgreSQL reads this
        // argument like a name in a statement. The column argument is taken literally and gets the
        // quotes of a text alone.
        putIn(u"%t", quotedName(table));
        return query;
    }
    return {};
}

std::vector<Text> OdbcConnection::primaryKey(const std::vector<std::u16string>& table) {
    SQLHSTMT statement = nullptr;
    if (!SQL_SUCCEEDED(SQLAllocHandle(SQL_HANDLE_STMT, connection_, &statement))) fail(SQL_HANDLE_DBC, connection_);
    const std::u16string& name = table.back();
    // The part before the table name, if there is one. Parts further in front are not used, and
    // without an owner the driver is given none to search by.
    const std::u16string owner = table.size() > 1 ? table[table.size() - 2] : std::u16string();
    SQLRETURN result = SQLPrimaryKeysW(statement, nullptr, 0, owner.empty() ? nullptr : wide(owner.data()),
                                       static_cast<SQLSMALLINT>(owner.size()), wide(name.data()),
                                       static_cast<SQLSMALLINT>(name.size()));
    std::vector<Text> columns;
    // The result of the last call decides what follows: SQL_NO_DATA is the normal end, also for a
    // table without a key, and anything else is a failure.
    while (SQL_SUCCEEDED(result) && SQL_SUCCEEDED(result = SQLFetch(statement))) {
        constexpr SQLUSMALLINT columnName = 4;
        char16_t column[256] = u"";
        SQLLEN length = 0;
        SQLGetData(statement, columnName, SQL_C_WCHAR, column, sizeof column, &length);
        columns.emplace_back(column);  // in the order of the key
    }
    const Diagnosis diagnosis = result == SQL_NO_DATA ? Diagnosis() : diagnose(SQL_HANDLE_STMT, statement);
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    if (result != SQL_NO_DATA) throw OdbcError(diagnosis);
    return columns;
}

}  // namespace

// Connects at once and throws a DatabaseError if that fails, so a returned connection has been
// opened.
std::unique_ptr<DatabaseConnection> connectOdbc(const ConnectParameters& parameters) {
    return std::make_unique<OdbcConnection>(parameters);
}
