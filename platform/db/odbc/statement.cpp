#include "platform/db/odbc/statement.h"

#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <locale.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <future>
#include <utility>

namespace {

// How result columns are described

constexpr struct {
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

// The names of types whose values change with every update of the row. In some databases, "timestamp" is a type for
// dates and times instead. Its ODBC type, SQL_TYPE_TIMESTAMP, shows the difference.
constexpr std::u16string_view timestampTypeNames[] = {u"timestamp", u"rowversion", u"xid"};

bool isMoment(DatabaseType type) { return type == DatabaseType::date || type == DatabaseType::datetime; }
bool isLongText(SQLSMALLINT sqlType) { return sqlType == SQL_LONGVARCHAR || sqlType == SQL_WLONGVARCHAR; }

// Some drivers write numbers in the language that the program has chosen with setlocale(). While this object exists,
// drivers that are called by this thread write numbers with a point.
class PlainNumbers {
public:
    PlainNumbers() : before_(::uselocale(plain())) {}
    ~PlainNumbers() { ::uselocale(before_); }
    PlainNumbers(const PlainNumbers&) = delete;
    PlainNumbers& operator=(const PlainNumbers&) = delete;

private:
    static locale_t plain() {
        static const locale_t locale = ::newlocale(LC_ALL_MASK, "C", nullptr);
        return locale;
    }
    const locale_t before_;
};

}  // namespace

OdbcStatement::OdbcStatement(SQLHDBC connection, Abilities abilities, std::u16string_view sql, bool changesData)
    : statement_(SQL_HANDLE_STMT, connection), abilities_(abilities), changesData_(changesData) {
    if (abilities.dialect->castsMoments && !changesData) sql_ = sql;
    // A driver may append something to the statement. The line break keeps it from becoming part of a comment at the
    // end.
    const SentText sent(std::u16string(sql) + u'\n');
    check(SQLPrepareW(statement_, sent.data(), sent.size()));
}

// Throws the error. If its SQLSTATE says that the database has rolled back all work, for example after a deadlock,
// first notes in `hasLostWork` that the work is lost.
void OdbcStatement::failWith(const Diagnosis& diagnosis) const {
    constexpr std::string_view rolledBack = "40001";
    const bool isLost = diagnosis.state == rolledBack || diagnosis.code == abilities_.dialect->rollbackCode;
    if (abilities_.hasLostWork && isLost) *abilities_.hasLostWork = true;
    throw OdbcError(diagnosis);
}

void OdbcStatement::checkExecuted(SQLRETURN result) const {
    if (result == SQL_NO_DATA) return;  // the statement has matched no row
    check(result);
    if (result != SQL_SUCCESS_WITH_INFO || !abilities_.warnsOfFailures || !changesData_) return;
    const Diagnosis warning = diagnose(SQL_HANDLE_STMT, statement_);
    SQLLEN count = 0;
    if (warning.code != foundHere && SQL_SUCCEEDED(SQLRowCount(statement_, &count)) && count == 0) failWith(warning);
}

std::vector<ResultColumn> OdbcStatement::describe() {
    // askForMomentsAsTexts() has changed the statement, so the driver would now describe dates and datetimes as texts.
    // Return the original types instead.
    if (areMomentsTexts_) return columns_;
    SQLSMALLINT count = 0;
    check(SQLNumResultCols(statement_, &count));
    if (count == 0) return columns_;  // a driver may forget the columns when the statement is closed
    std::vector<ResultColumn> columns(count);
    numbersAs_.assign(count, SQL_C_DEFAULT);
    spellings_.assign(count, Spelling::asStored);
    SQLUSMALLINT number = 0;
    for (ResultColumn& column : columns) describeColumn(++number, column);
    return columns_ = std::move(columns);
}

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
    const auto fact = [&](SQLUSMALLINT field, SQLLEN otherwise) {
        SQLLEN value = otherwise;
        SQLColAttributeW(statement_, number, field, nullptr, 0, nullptr, &value);
        return value;
    };

    column.name = name;
    column.table = Text(text(SQL_DESC_BASE_TABLE_NAME));
    column.sourceName = Text(text(SQL_DESC_BASE_COLUMN_NAME));
    column.schema = Text(text(abilities_.dialect->schemasAreDatabases ? SQL_DESC_CATALOG_NAME : SQL_DESC_SCHEMA_NAME));
    column.isNullable = nullable != SQL_NO_NULLS;
    column.isIdentity = fact(SQL_DESC_AUTO_UNIQUE_VALUE, SQL_FALSE) == SQL_TRUE;
    for (const auto& row : describedTypes)
        if (row.sqlType == sqlType) column.type = row.type;

    const std::u16string typeName = text(SQL_DESC_TYPE_NAME);
    const bool isTimestamp = std::any_of(std::begin(timestampTypeNames), std::end(timestampTypeNames),
                                         [&](std::u16string_view known) { return sameName(known, typeName); });
    if (isTimestamp && sqlType != SQL_TYPE_TIMESTAMP) column.type = DatabaseType::timestamp;
    if (sqlType == SQL_BIT)
        numbersAs_[number - 1] = SQL_C_BIT;  // otherwise a driver may return the raw byte, not a number
    else if (column.type == DatabaseType::real || sameName(typeName, u"money"))
        numbersAs_[number - 1] = SQL_C_DOUBLE;  // as texts, they would have fewer digits or a currency symbol
    if (column.type == DatabaseType::decimal) {
        // A number without a source column is computed. Its digits then count as unlimited, whatever the driver says.
        column.digits = column.sourceName.empty() ? 0 : static_cast<int>(size);
        column.scale = sqlType == SQL_BIGINT ? 0 : scale;
    }
    if (column.type == DatabaseType::wholeNumber && sqlType == SQL_INTEGER &&
        fact(SQL_DESC_UNSIGNED, SQL_FALSE) == SQL_TRUE)
        column.type = DatabaseType::unsignedNumber;
    if (column.type != DatabaseType::text) return;
    // The spaces with which drivers fill the texts of a char(n) are removed. But in a char(1), a space may have been
    // stored on purpose. Drivers describe a long char(n) like any other long text, so look at the name of the type,
    // too.
    if (size != 1) spellings_[number - 1] = spellingOf(sameName(typeName, u"char") ? SQL_CHAR : sqlType);
    column.length =
        isLongText(sqlType) || size == 0 || size > unlimitedTextLength ? unlimitedTextLength : static_cast<int>(size);
    if (abilities_.dialect->comparesLongTexts) return;
    const SQLLEN searchable = fact(SQL_DESC_SEARCHABLE, SQL_PRED_SEARCHABLE);
    if (searchable == SQL_PRED_NONE || searchable == SQL_PRED_CHAR) column.type = DatabaseType::longText;
}

OdbcStatement::Spelling OdbcStatement::spellingOf(SQLLEN sqlType) const {
    if (sqlType == SQL_GUID && abilities_.dialect->capitalizesIds) return Spelling::capitalized;
    const bool hasFixedLength = sqlType == SQL_CHAR || sqlType == SQL_WCHAR;
    return hasFixedLength && abilities_.dialect->padsTexts ? Spelling::filled : Spelling::asStored;
}

void OdbcStatement::bindResults(std::vector<WantedColumn> columns) {
    SQLFreeStmt(statement_, SQL_UNBIND);
    areBuffersBound_ = false;
    wanted_ = std::move(columns);
    const bool wantsMoments = std::ranges::any_of(wanted_, isMoment, &WantedColumn::described);
    if (wantsMoments && !sql_.empty() && !isOpen_) askForMomentsAsTexts();
    buffers_ = std::vector<Buffer>(wanted_.size());
    constexpr std::size_t textBytes = 1024, otherBytes = 80;
    for (std::size_t i = 0; i < wanted_.size(); ++i) {
        buffers_[i].type = bufferTypeFor(wanted_[i]);
        buffers_[i].data.resize(holdsText(wanted_[i].as.type) ? textBytes : otherBytes);
        if (!spellings_.empty()) buffers_[i].spelling = spellings_[wanted_[i].source];
    }
}

// Changes the select so that it returns dates and datetimes as texts. The driver would drop "BC" after a date, and
// return a real day for "infinity". Some times are also ambiguous: when clocks are set back, one hour is repeated. If a
// time in this hour has no offset from UTC, the server takes it for a time in the repetition. So times in the first of
// these two hours are returned with their offset.
void OdbcStatement::askForMomentsAsTexts() {
    std::u16string asked = u"SELECT ", names;
    for (std::size_t i = 0; i < columns_.size(); ++i) {
        std::u16string name = u"c";
        appendNumber(name, static_cast<std::int64_t>(i));
        names += (i == 0 ? u"" : u", ") + name;
        if (columns_[i].type == DatabaseType::datetime)
            name = u"CASE WHEN " + name + u"::timestamp::timestamptz = " + name + u" THEN " + name +
                   u"::timestamp::text ELSE " + name + u"::text END";
        else if (columns_[i].type == DatabaseType::date)
            name += u"::text";
        asked += (i == 0 ? u"" : u", ") + name;
    }
    asked += u" FROM (" + std::u16string(oneStatement(sql_)) + u") AS asked(" + names + u')';
    const SentText sent(asked);
    check(SQLPrepareW(statement_, sent.data(), sent.size()));
    sql_.clear();
    areMomentsTexts_ = true;
}

SQLSMALLINT OdbcStatement::bufferTypeFor(const WantedColumn& column) const {
    const DatabaseType from = column.described, to = column.as.type;
    if (holdsText(to)) return abilities_.texts == TextForm::utf8 ? SQL_C_CHAR : SQL_C_WCHAR;
    if (isMoment(from))
        return abilities_.dialect->misreadsDateTimes || abilities_.dialect->keepsMomentsAsTexts ? SQL_C_CHAR
                                                                                                : SQL_C_TYPE_TIMESTAMP;
    if (!canFetchAs(DatabaseType::number, to) || !canFetchAs(from, DatabaseType::number)) return SQL_C_CHAR;

    if (numbersAs_[column.source] != SQL_C_DEFAULT) return numbersAs_[column.source];
    // Fetch decimals as texts, which have all digits.
    return from == DatabaseType::decimal || to == DatabaseType::decimal ? SQL_C_CHAR : SQL_C_DOUBLE;
}

void OdbcStatement::finish() {
    SQLRETURN result = SQL_SUCCESS;
    while (SQL_SUCCEEDED(result)) result = SQLMoreResults(statement_);
    if (result != SQL_NO_DATA) check(result);
}

// Whether the driver may have dropped rows at the end of the result. A driver that fetches rows in parts reports their
// number only when it has stopped fetching. If the last part was full, more rows may have followed it, so this function
// returns true.
//
// A driver that reads all rows at once, such as MariaDB's, can report the number from the beginning. The result can
// then be true although no row is missing. So only a change from false to true means that rows may be missing.
bool OdbcStatement::mayBeCut() const {
    SQLLEN count = 0;
    return isOpen_ && SQL_SUCCEEDED(SQLRowCount(statement_, &count)) && count > 0 && count % abilities_.rowsOfPart == 0;
}

void OdbcStatement::close() {
    SQLFreeStmt(statement_, SQL_CLOSE);
    isOpen_ = false;
    batch_.clear();
    matched_.clear();
}

// Calls the driver. If mayGoOn_ is set, the driver is called in another thread, and this thread calls mayGoOn_() until
// the server has answered. Meanwhile, this thread may only cancel the statement. The server may get the cancellation
// before the statement, so the cancellation is repeated. But this is done only every two seconds, because a
// cancellation that arrives late could hit the next statement.
template <class Call>
auto OdbcStatement::wait(Call call) {
    const auto callPlainly = [&call] {
        const PlainNumbers numbers;
        return call();
    };
    if (!mayGoOn_) return callPlainly();
    constexpr std::chrono::milliseconds between(10);
    constexpr int patience = 200;
    int untilCancel = 0;
    auto answer = std::async(std::launch::async, callPlainly);
    while (answer.wait_for(between) != std::future_status::ready)
        if (!mayGoOn_() && untilCancel-- == 0) {
            abilities_.cancel ? abilities_.cancel() : void(SQLCancel(statement_));
            untilCancel = patience;
        }
    return answer.get();
}

void OdbcStatement::execute(std::span<const DatabaseParameter> parameters) {
    const std::vector<DatabaseParameter> row(parameters.begin(), parameters.end());
    run({&row, 1});
    SQLLEN count = 0;
    SQLRowCount(statement_, &count);
    rowsMatched_ = count;
}

void OdbcStatement::run(std::span<const std::vector<DatabaseParameter>> rows, SQLUSMALLINT firstPlace) {
    SQLSMALLINT places = 0;
    check(SQLNumParams(statement_, &places));
    if (static_cast<std::size_t>(places) != rows.front().size() + firstPlace - 1)
        throw DatabaseError(foundHere, u"The statement has another number of places than there are values.");
    SQLSetStmtAttr(statement_, SQL_ATTR_PARAMSET_SIZE, reinterpret_cast<SQLPOINTER>(rows.size()), 0);
    std::vector<PlaceValues> values;
    values.reserve(rows.front().size());
    for (std::size_t place = 0; place < rows.front().size(); ++place) {
        values.emplace_back(rows, place,
                            PlaceValues::Rules{!changesData_, abilities_.dialect->bindsNumbers, abilities_.texts});
        check(values.back().bind(statement_, static_cast<SQLUSMALLINT>(firstPlace + place)));
    }
    checkExecuted(wait([this] { return SQLExecute(statement_); }));
    SQLSMALLINT columns = 0;
    SQLNumResultCols(statement_, &columns);
    isOpen_ = columns > 0;
    SQLFreeStmt(statement_, SQL_RESET_PARAMS);
}

void OdbcStatement::add(std::span<const DatabaseParameter> parameters) {
    batch_.emplace_back(parameters.begin(), parameters.end());
    constexpr std::size_t maxRows = 200, maxBytes = 1 << 20;
    for (const DatabaseParameter& parameter : parameters)
        if (const Text* text = std::get_if<Text>(&parameter.value)) batchSize_ = std::max(batchSize_, text->size() * 2);
    const bool isFull = batch_.size() >= maxRows || batchSize_ * batch_.size() * parameters.size() > maxBytes;
    if (isFull || !abilities_.takesArrays) sendBatch();
}

void OdbcStatement::sendBatch() {
    if (batch_.empty()) return;
    const std::vector<std::vector<DatabaseParameter>> rows = std::exchange(batch_, {});
    batchSize_ = 0;
    run(rows);
    for (SQLRETURN result = SQL_SUCCESS; SQL_SUCCEEDED(result); result = SQLMoreResults(statement_)) {
        SQLLEN count = 0;
        check(SQLRowCount(statement_, &count));
        matched_.push_back(count);
    }
    SQLFreeStmt(statement_, SQL_CLOSE);
}

std::vector<std::int64_t> OdbcStatement::flush() {
    sendBatch();
    return std::exchange(matched_, {});
}

void OdbcStatement::moveToResult(int number) {
    mayHaveResults_ = true;
    for (; number > 1; --number) {
        const SQLRETURN result = SQLMoreResults(statement_);
        if (result == SQL_NO_DATA) throw DatabaseError(foundHere, u"The procedure has no result of this number.");
        check(result);
    }
}

// Collects how many rows a procedure has changed, and how many its last result set has. Call add() for each result of
// the procedure.
struct CallResults {
    void add(SQLHSTMT statement) {
        SQLSMALLINT columns = 0;
        SQLNumResultCols(statement, &columns);
        SQLLEN count = -1;
        SQLRowCount(statement, &count);
        if (columns > 0)
            answered = count;
        else if (count >= 0)
            changed = std::max<SQLLEN>(changed, 0) + count;
        types.clear();
        for (SQLSMALLINT column = 1; column <= columns; ++column) {
            SQLLEN& type = types.emplace_back();
            SQLColAttributeW(statement, column, SQL_DESC_CONCISE_TYPE, nullptr, 0, nullptr, &type);
        }
    }
    // How many rows the last result set has, and how many were changed; -1 if unknown.
    SQLLEN answered = -1, changed = -1;
    std::vector<SQLLEN> types;  // the column types of the last result
};

std::int64_t OdbcStatement::callWithArguments(std::vector<ProcedureArgument>& arguments) {
    const PlainNumbers numbers;
    std::vector<Buffer> buffers(arguments.size());
    for (std::size_t i = 0; i < arguments.size(); ++i)
        bindArgument(static_cast<SQLUSMALLINT>(i + 1), arguments[i], buffers[i]);
    checkExecuted(SQLExecute(statement_));
    CallResults results;
    SQLRETURN result = SQL_SUCCESS;
    for (; SQL_SUCCEEDED(result); result = SQLMoreResults(statement_)) results.add(statement_);
    if (result != SQL_NO_DATA) check(result);
    const bool hasOutputs = std::ranges::any_of(arguments, &ProcedureArgument::isOutput);
    std::size_t output = 0;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        if (!arguments[i].isOutput) continue;
        if (output < results.types.size()) buffers[i].spelling = spellingOf(results.types[output]);
        takeOutput(arguments[i], buffers[i]);
        ++output;
    }
    // If there are output arguments, the number of changed rows is not used, because MariaDB also counts a row for each
    // SELECT … INTO, which can set such an argument.
    const SQLLEN matched = results.changed < 0 ? results.answered : hasOutputs ? -1 : results.changed;
    return matched < 0 ? 1 : matched;
}

// Some drivers leave the buffer of an output argument as it is if the output is null. To notice this, write this mark
// after the value that is sent. If the driver returns a value of the same length, it writes a zero over the mark. If
// the length is different, the driver has certainly returned a value.
constexpr char nothingCame = 1;

void OdbcStatement::bindArgument(SQLUSMALLINT place, const ProcedureArgument& argument, Buffer& buffer) {
    // The size of the buffer in bytes. It is larger if the value that is sent needs more.
    constexpr std::size_t longestText = 65536, longestOther = 80;
    const bool isText = holdsText(argument.type);
    const bool isWide = isText && abilities_.texts == TextForm::utf16;
    const std::string given = storedBytes(argument.value, argument.type, abilities_.texts);
    buffer.type = isWide ? SQL_C_WCHAR : SQL_C_CHAR;
    buffer.length = argument.value.index() == 0 ? SQLLEN{SQL_NULL_DATA} : static_cast<SQLLEN>(given.size());
    buffer.data.assign(given.begin(), given.end());
    buffer.data.resize(std::max(given.size() + 2, argument.isOutput && isText ? longestText : longestOther));
    buffer.data[given.size()] = nothingCame;
    buffer.sent = given.size();
    const SQLSMALLINT direction = !argument.isOutput ? SQL_PARAM_INPUT
                                  : argument.isInput ? SQL_PARAM_INPUT_OUTPUT
                                                     : SQL_PARAM_OUTPUT;
    const SQLSMALLINT sqlType = sqlTypeFor(argument.type, given.size(), hasFraction(given));
    check(SQLBindParameter(statement_, place, direction, buffer.type, sqlType, buffer.data.size() / 2,
                           placesFor(sqlType), buffer.data.data(), static_cast<SQLLEN>(buffer.data.size()),
                           &buffer.length));
}

void OdbcStatement::takeOutput(ProcedureArgument& argument, const Buffer& buffer) {
    argument.value = {};
    if (buffer.length == SQL_NULL_DATA) return;
    const auto length = static_cast<std::size_t>(buffer.length);
    // Some drivers do not report a null value, but leave the buffer as it is.
    if (length == buffer.sent && buffer.data[length] == nothingCame) return;
    if (length + sizeof(char16_t) > buffer.data.size())
        throw DatabaseError(foundHere, u"An output of the procedure is too long.");
    if (buffer.type == SQL_C_WCHAR) {
        const std::u16string_view units(reinterpret_cast<const char16_t*>(buffer.data.data()),
                                        length / sizeof(char16_t));
        const bool isFilled = buffer.spelling == Spelling::filled && units.size() > 1;
        const Text text(isFilled ? withoutTrailing(units, u' ') : units);
        argument.value = buffer.spelling == Spelling::capitalized ? lowerCase(text) : text;
        return;
    }
    RowBlock returned;  // only used to convert the text
    returned.start({argument.type}, 1);
    putTextAsWanted(returned, 0, {0, {argument.type}, argument.type, argument.name}, {buffer.data.data(), length});
    argument.value = returned.value(0, 0);
}

// Fetching

void OdbcStatement::bindBuffers() {
    if (std::exchange(areBuffersBound_, true) || !abilities_.rereadsColumns) return;
    for (std::size_t i = 0; i < wanted_.size(); ++i)
        check(SQLBindCol(statement_, static_cast<SQLUSMALLINT>(wanted_[i].source + 1), buffers_[i].type,
                         buffers_[i].data.data(), static_cast<SQLLEN>(buffers_[i].data.size()), &buffers_[i].length));
}

void OdbcStatement::fetch(RowBlock& rows) {
    if (!isOpen_) return;
    wait([&] { fetchSome(rows); });
}

// Fetches rows into the block. If the user is waiting, rows that arrive slowly are returned before the block is full.
void OdbcStatement::fetchSome(RowBlock& rows) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds longest(200);
    const Clock::time_point end = Clock::now() + longest;
    bindBuffers();
    while (!rows.isFull() && (!mayGoOn_ || rows.rowCount() == 0 || Clock::now() < end)) {
        const SQLRETURN result = SQLFetch(statement_);
        if (result == SQL_NO_DATA) {
            if (mayHaveResults_) finish();
            SQLFreeStmt(statement_, SQL_CLOSE);
            isOpen_ = false;
            return;
        }
        check(result);
        for (int number = 0; number < rows.columnCount(); ++number) takeValue(rows, number);
        rows.rowEnded();
    }
}

void OdbcStatement::takeValue(RowBlock& rows, int number) {
    const WantedColumn& column = wanted_[number];
    Buffer& buffer = buffers_[number];
    if (!abilities_.rereadsColumns)
        check(SQLGetData(statement_, static_cast<SQLUSMALLINT>(column.source + 1), buffer.type, buffer.data.data(),
                         static_cast<SQLLEN>(buffer.data.size()), &buffer.length));
    if (buffer.length == SQL_NULL_DATA) return rows.column(number).setNull(rows.rowCount());
    switch (buffer.type) {
        case SQL_C_DOUBLE: {
            double value;
            std::memcpy(&value, buffer.data.data(), sizeof value);
            return column.described == DatabaseType::real ? putReal(rows, number, column, value)
                                                          : putNumber(rows, number, column, value);
        }
        case SQL_C_BIT:
            return putNumber(rows, number, column, buffer.data.front() != 0);
        case SQL_C_TYPE_TIMESTAMP: {
            SQL_TIMESTAMP_STRUCT value;
            std::memcpy(&value, buffer.data.data(), sizeof value);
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
            return takeCharacters(rows, number, buffer);
        default:
            return takeText(rows, number, buffer);
    }
}

void OdbcStatement::takeText(RowBlock& rows, int number, Buffer& buffer) {
    const auto* units = reinterpret_cast<const char16_t*>(buffer.data.data());
    const std::size_t room = buffer.data.size() / sizeof(char16_t) - 1;
    const auto put = [&](const char16_t* from, std::size_t length) {
        while (buffer.spelling == Spelling::filled && length > 0 && from[length - 1] == u' ') --length;
        char16_t* const to = rows.textMemory().begin(length);
        std::copy_n(from, length, to);
        if (buffer.spelling == Spelling::capitalized)
            std::transform(to, to + length, to, [](char16_t unit) { return lowerCase(unit); });
        rows.column(number).set(rows.rowCount(), rows.textMemory().end(length));
    };
    const std::size_t length = static_cast<std::size_t>(buffer.length) / sizeof(char16_t);
    if (buffer.length != SQL_NO_TOTAL && length <= room) return put(units, length);
    // The buffer has only the beginning of the text. If the driver can read a column again (rereadsColumns), readRest()
    // gets the whole text. Otherwise it only gets the rest, so keep the beginning.
    std::vector<char16_t> whole;
    if (!abilities_.rereadsColumns) whole.assign(units, units + room);
    readRest(static_cast<SQLUSMALLINT>(wanted_[number].source + 1), SQL_C_WCHAR, whole);
    put(whole.data(), whole.size());
}

// Puts a value that the driver returns as characters into the row. Not only texts can be longer than their buffer: a
// number can have hundreds of digits, and a date may be stored as any text.
void OdbcStatement::takeCharacters(RowBlock& rows, int number, const Buffer& buffer) {
    const WantedColumn& column = wanted_[number];
    std::string_view text;
    std::vector<char> whole;
    if (const auto length = static_cast<std::size_t>(buffer.length); length < buffer.data.size()) {
        text = {buffer.data.data(), length};
    } else {
        if (!abilities_.rereadsColumns) whole.assign(buffer.data.begin(), std::prev(buffer.data.end()));
        readRest(static_cast<SQLUSMALLINT>(column.source + 1), SQL_C_CHAR, whole);
        text = {whole.data(), whole.size()};
    }
    if (buffer.spelling == Spelling::filled) text = text.substr(0, text.find_last_not_of(' ') + 1);
    if (abilities_.dialect->keepsMomentsAsTexts && canFetchAs(DatabaseType::datetime, column.as.type))
        return putStoredText(rows, number, column, text);
    const bool isMomentOrTime = isMoment(column.described) || column.described == DatabaseType::time;
    isMomentOrTime ? putMomentText(rows, number, column, text) : putTextAsWanted(rows, number, column, text);
}

template <class Unit>
void OdbcStatement::readRest(SQLUSMALLINT column, SQLSMALLINT type, std::vector<Unit>& units) {
    const std::size_t terminator = type == SQL_C_BINARY ? 0 : 1;  // texts end with a zero
    std::size_t piece = 64 * 1024;
    for (;;) {
        const std::size_t had = units.size();
        units.resize(had + piece);
        SQLLEN length = 0;
        const SQLRETURN result = SQLGetData(statement_, column, type, units.data() + had,
                                            static_cast<SQLLEN>(piece * sizeof(Unit)), &length);
        if (result == SQL_NO_DATA || length == SQL_NULL_DATA) return units.resize(had);
        check(result);
        const std::size_t came = static_cast<std::size_t>(length) / sizeof(Unit);
        if (length != SQL_NO_TOTAL && came <= piece - terminator) return units.resize(had + came);
        units.resize(had + piece - terminator);
        piece = length == SQL_NO_TOTAL ? piece * 2 : came - (piece - terminator) + terminator;
    }
}

std::optional<std::vector<std::uint8_t>> OdbcStatement::readBytes(std::span<const DatabaseParameter> parameters) {
    execute(parameters);
    std::optional<std::vector<std::uint8_t>> read;
    const SQLRETURN result = SQLFetch(statement_);
    if (result != SQL_NO_DATA) {
        check(result);
        SQLLEN length = 0;
        std::uint8_t nothing = 0;  // not used; the call only shows whether the value is null
        check(SQLGetData(statement_, 1, SQL_C_BINARY, &nothing, 0, &length));
        if (length != SQL_NULL_DATA) readRest(1, SQL_C_BINARY, read.emplace());
    }
    close();
    return read;
}

void OdbcStatement::executeWithBytes(std::span<const std::uint8_t> bytes,
                                     std::span<const DatabaseParameter> parameters) {
    auto length = static_cast<SQLLEN>(bytes.size());
    std::uint8_t nothing = 0;  // an empty value needs an address, too
    auto* data = bytes.empty() ? &nothing : const_cast<std::uint8_t*>(bytes.data());
    check(SQLBindParameter(statement_, 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_LONGVARBINARY,
                           std::max<SQLULEN>(bytes.size(), 1), 0, data, length, &length));
    const std::vector<DatabaseParameter> row(parameters.begin(), parameters.end());
    run({&row, 1}, 2);
    SQLLEN count = 0;
    check(SQLRowCount(statement_, &count));
    rowsMatched_ = count;
}
