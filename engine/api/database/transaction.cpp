// Exported functions for a report and its database: connections, retrieving and updating rows, errors.
#include "orvex/transaction.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/result.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/update.h"
#include "engine/data/target.h"
#include "engine/messages/messages.h"
#include "engine/props/modify.h"

namespace {

using enum Target::Rows;

Status setTransaction(VX_INSTANCE& instance, VX_HANDLE transaction) {
    std::shared_ptr<Database> database = findDatabase(transaction);
    if (!database) return Status::refused;
    connectionOf(instance).transaction = std::move(database);
    return Status::ok;
}

int resetTransaction(VX_INSTANCE& instance) {
    vxCancelDBRequest(instance);
    connectionOf(instance).transaction.reset();
    return 0;
}

Expected<int> cancel(VX_INSTANCE& instance) {
    return onRows(instance, own, Status::refused,
                  [](VX_INSTANCE& target) { return vxCancelDBRequest(target) ? Expected(1) : Status::nothingRuns; });
}

// Retrieve and update

Value valueOf(ColumnType type, const void* given) {
    if (!given) return {};
    if (type == ColumnType::text) return Text(static_cast<const char16_t*>(given));
    if (type == ColumnType::number) return *static_cast<const double*>(given);
    return *static_cast<const VX_DATETIME*>(given);
}

GivenArgument argumentOf(const VX_ARG_VALUE& given) {
    GivenArgument argument{static_cast<ColumnType>(given.type), {}, given.count >= 0};
    if (given.type == 0) return argument;
    if (!argument.isList) argument.values.push_back(valueOf(argument.type, given.value));
    for (int i = 0; i < given.count; ++i)
        argument.values.push_back(valueOf(argument.type, static_cast<const void* const*>(given.value)[i]));
    return argument;
}

Expected<int> retrieveRows(VX_INSTANCE& instance, int watched, const VX_ARG_VALUES* given) {
    GivenArguments arguments;
    for (int i = 0; given && i < given->count; ++i) arguments.push_back(argumentOf(given->arguments[i]));
    return onRows(instance, ofOwner, 0, [&](VX_INSTANCE& target) {
        return vxRetrieveRows(target, {.arguments = given ? &arguments : nullptr, .isWatched = watched != 0});
    });
}
Expected<int> retrieve(VX_INSTANCE& instance, const VX_ARG_VALUES* arguments, int watched) {
    return retrieveRows(instance, watched, arguments);
}

Expected<int> reselectRow(VX_INSTANCE& instance, int row) {
    return onRows(instance, ofOwner, 0,
                  [&](VX_INSTANCE& target) { return vxReselectRowImpl(target, rowFromHost(row)); });
}

const char16_t* getSelect(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, nullptr,
                  [&](VX_INSTANCE& target) { return copyForHost(instance, vxSelectNotationToSQL(target)); });
}
Expected<int> setSelect(VX_INSTANCE& instance, const char16_t* select) {
    return onRows(instance, ofOwner, Status::failed, [&](VX_INSTANCE& target) -> Expected<int> {
        VX_TABLE& table = *target.table;
        if (!select || table.dataSource != VX_TABLE::DataSource::select) return Status::failed;
        SqlText before = table.sql;
        if (!assignAttribute(target, u"orvex.table.select", Text(select))) return Status::failed;
        if (suitsUpdate(target)) return 1;
        table.sql = std::move(before);
        return Status::failed;
    });
}

Status update(VX_INSTANCE& instance, int leaveEdit, int keepMarks) {
    return onRows(instance, ofOwner, Status::ok, [&](VX_INSTANCE& target) {
        // While rows are still being retrieved from the database, vxUpdateData() saves nothing. It sends no event about
        // that, so the reason is stored as the message of the report.
        const bool lacksRows = areRowsComing(target) != RowsComing::no;
        const Status status = vxUpdateData(target, {.acceptsEdits = !leaveEdit, .keepsMarks = keepMarks != 0});
        instance.messageText = lacksRows ? vxFormatMessage(MessageName::rowsAreComing) : Text();
        return status;
    });
}
Status clearOriginalValues(VX_INSTANCE& instance) {
    return onRows(instance, ofOwner, Status::refused,
                  [](VX_INSTANCE& target) { return vxResetUpdateFlags(target), Status::ok; });
}

// In database events, the program calls the following functions to get the error, the SQL statement and the row that is
// being saved, or to replace the statement. After a failed retrieve, it can also get the error when the event is over.

int lastError(VX_INSTANCE& instance, char16_t* text, int size) {
    const auto& error = databaseNews(instance).error;
    giveText(error.text, text, size);
    return error.code;
}
int lastErrorLength(VX_INSTANCE& instance) { return static_cast<int>(databaseNews(instance).error.text.size()); }

const char16_t* pendingStatement(VX_INSTANCE& instance) {
    const Text& statement = databaseNews(instance).statement;
    return statement.given() ? statement.c_str() : nullptr;
}
Status setPendingStatement(VX_INSTANCE& instance, const char16_t* text) {
    Text& statement = databaseNews(instance).statement;
    if (!statement.given() || !text || isNestedChild(instance)) return Status::refused;
    statement = text;
    return Status::ok;
}

Expected<int> updateBuffer(VX_INSTANCE& instance) {
    const DatabaseNews& news = databaseNews(instance);
    return news.updateRow && !isNestedChild(instance) ? Expected(static_cast<int>(news.updateBuffer)) : Status::refused;
}
Expected<int> updateRow(VX_INSTANCE& instance) {
    const DatabaseNews& news = databaseNews(instance);
    return news.updateRow && !isNestedChild(instance) ? Expected(news.updateRow) : Status::refused;
}

// Parameters of a connection

bool hasParameters(const VX_INSTANCE& instance) {
    const VX_TABLE::DataSource source = instance.table->dataSource;
    return source == VX_TABLE::DataSource::select || source == VX_TABLE::DataSource::procedure;
}

template <Text ConnectParameters::*parameter>
Status getParameter(VX_INSTANCE& instance, char16_t* text, int size) {
    if (!hasParameters(instance)) return Status::refused;
    giveText(connectionOf(instance).parameters.*parameter, text, size);
    return Status::ok;
}
template <Text ConnectParameters::*parameter>
Expected<int> parameterLength(VX_INSTANCE& instance) {
    if (!hasParameters(instance)) return Status::refused;
    return static_cast<int>((connectionOf(instance).parameters.*parameter).size());
}
template <Text ConnectParameters::*parameter>
Status setParameter(VX_INSTANCE& instance, const char16_t* text) {
    if (!hasParameters(instance)) return Status::refused;
    connectionOf(instance).parameters.*parameter = text;
    return Status::ok;
}

}  // namespace

ORVEX_FUNCTION(int, vxSetTrans, 0, setTransaction, (VX_HANDLE transaction), (transaction))
ORVEX_FUNCTION(int, vxResetTrans, -5, resetTransaction, (), ())
ORVEX_FUNCTION(int, vxRetrieve, -5, retrieve, (const VX_ARG_VALUES* arguments, int watched), (arguments, watched))
ORVEX_FUNCTION(int, vxOpRetrieve, 0, retrieveRows, (int watched, const VX_ARG_VALUES* arguments), (watched, arguments))
ORVEX_FUNCTION(int, vxOpReselectRow, 0, reselectRow, (int row), (row))
ORVEX_FUNCTION(const char16_t*, vxOpGetSQLSelect, nullptr, getSelect, (), ())
ORVEX_FUNCTION(int, vxOpSetSQLSelect, 0, setSelect, (const char16_t* select), (select))
ORVEX_FUNCTION(int, vxOpUpdate, 0, update, (int leaveEdit, int keepMarks), (leaveEdit, keepMarks))
ORVEX_FUNCTION(int, vxClearOriginalValues, -5, clearOriginalValues, (), ())
ORVEX_FUNCTION(int, vxDBCancel, -5, cancel, (), ())
ORVEX_FUNCTION(int, vxGetDBError, 0, lastError, (char16_t* text, int size), (text, size))
ORVEX_FUNCTION(int, vxGetDBErrorLength, 0, lastErrorLength, (), ())
ORVEX_FUNCTION(const char16_t*, vxSQLGetSyntax, nullptr, pendingStatement, (), ())
ORVEX_FUNCTION(int, vxSQLSetSyntax, 0, setPendingStatement, (const char16_t* text), (text))
ORVEX_FUNCTION(int, vxUpdateSQLGetQ, 0, updateBuffer, (), ())
ORVEX_FUNCTION(int, vxUpdateSQLGetRow, 0, updateRow, (), ())

#define PARAMETER_FUNCTIONS(name, parameter)                                                                       \
    ORVEX_FUNCTION(int, vxGetDB##name, 0, getParameter<&ConnectParameters::parameter>, (char16_t* text, int size), \
                   (text, size))                                                                                   \
    ORVEX_FUNCTION(int, vxGetDB##name##Length, 0, parameterLength<&ConnectParameters::parameter>, (), ())          \
    ORVEX_FUNCTION(int, vxSetDB##name, 0, setParameter<&ConnectParameters::parameter>, (const char16_t* text), (text))

PARAMETER_FUNCTIONS(vendor, vendor)
PARAMETER_FUNCTIONS(logid, loginId)
PARAMETER_FUNCTIONS(logpass, loginPassword)
PARAMETER_FUNCTIONS(server, server)
PARAMETER_FUNCTIONS(database, database)
PARAMETER_FUNCTIONS(userid, userId)
PARAMETER_FUNCTIONS(databasepass, databasePassword)
PARAMETER_FUNCTIONS(parm, driverParameters)
