// Result sets for the rows of a report, and reports that are made from result sets.
#include "orvex/result_set.h"

#include "engine/api/calls/window_messages.h"
#include "engine/api/database/server_rows.h"
#include "engine/api/functions.h"
#include "engine/compiler/write.h"
#include "engine/data/database/result.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/target.h"
#include "engine/edit/edit.h"
#include "engine/model/column_types.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <atomic>
#include <iterator>

namespace {

struct TypeRow {
    int code;
    std::u16string_view name;  // the type as written in definitions
    ColumnType column;         // unknown if columns of reports never have this type
} constexpr types[] = {
    {VX_RESULT_SHORT, u"long", ColumnType::unknown},
    {VX_RESULT_LONG, u"long", ColumnType::wholeNumber},
    {VX_RESULT_REAL, u"real", ColumnType::real},
    {VX_RESULT_NUMBER, u"number", ColumnType::number},
    {VX_RESULT_DECIMAL, u"decimal", ColumnType::decimal},
    {VX_RESULT_TEXT, u"char", ColumnType::text},
    {VX_RESULT_BOOLEAN, u"number", ColumnType::unknown},
    {VX_RESULT_BYTE, u"long", ColumnType::unknown},
    {VX_RESULT_ULONG, u"ulong", ColumnType::unsignedNumber},
    {VX_RESULT_BLOB, u"blob", ColumnType::blob},
    {VX_RESULT_DATE, u"date", ColumnType::date},
    {VX_RESULT_TIME, u"time", ColumnType::time},
    {VX_RESULT_DATETIME, u"datetime", ColumnType::datetime},
};

// Rows of a report

struct CVX_ResultSetImpl final : IKR_ResultSet {
    CVX_ResultSetImpl(VX_INSTANCE& shown, RowBuffer ofBuffer);

    std::atomic<int> references = 1;
    const InstanceHandle report;
    const RowBuffer buffer;
    Text text;  // the last text that was returned, which has to exist until the next call
};

// Runs the work on the report. Returns `gone` if the report no longer exists, or if it is nested and its parent has no
// rows.
template <class Work>
std::int32_t ask(IKR_ResultSet* set, std::int32_t gone, Work work) {
    auto& self = *static_cast<CVX_ResultSetImpl*>(set);
    return answerHost<int>("a result set", self.report, gone, [&](VX_INSTANCE& addressed) {
        return onData(addressed, Target::Rows::own, gone,
                      [&](VX_INSTANCE& instance) -> std::int32_t { return work(self, instance); });
    });
}

template <class Work>
std::int32_t askItem(IKR_ResultSet* set, std::int32_t row, std::int32_t column, Work work) {
    return ask(set, VX_RESULT_BAD_ARGUMENT, [&](CVX_ResultSetImpl& self, VX_INSTANCE& instance) {
        if (self.buffer == RowBuffer::primary) bringPlacesUpToDate(instance);
        const RowSet& rows = *instance.rows.set;
        const auto ids = rows.rows(self.buffer);
        if (!instance.table->hasColumn(column) || row < 1 || row > static_cast<int>(ids.size()))
            return int(VX_RESULT_BAD_ARGUMENT);
        return work(self, instance.table->column(column).type, rows.value(ids[row - 1], column));
    });
}

constexpr VX_GUID anyObject = {{0, 0, 0, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0x46}}, resultSet = VX_RESULT_SET_ID;

std::int32_t query(IKR_ResultSet* set, const VX_GUID* id, void** object) {
    if (!id || !object) return VX_RESULT_BAD_ARGUMENT;
    const bool isKnown =
        std::ranges::equal(id->bytes, anyObject.bytes) || std::ranges::equal(id->bytes, resultSet.bytes);
    *object = isKnown ? set : nullptr;
    if (isKnown) set->table->AddRef(set);
    return isKnown ? 0 : VX_RESULT_NO_INTERFACE;
}
std::int32_t addReference(IKR_ResultSet* set) { return ++static_cast<CVX_ResultSetImpl*>(set)->references; }
std::int32_t release(IKR_ResultSet* set) {
    auto* const self = static_cast<CVX_ResultSetImpl*>(set);
    const int left = --self->references;
    if (left == 0) delete self;
    return left;
}

std::int32_t rowCount(IKR_ResultSet* set, std::int32_t* count) {
    return ask(set, VX_RESULT_FAILED, [&](CVX_ResultSetImpl& self, VX_INSTANCE& instance) {
        *count = instance.rows.set->count(self.buffer);
        return 0;
    });
}
std::int32_t columnCount(IKR_ResultSet* set, std::int32_t* count) {
    return ask(set, VX_RESULT_FAILED, [&](CVX_ResultSetImpl&, VX_INSTANCE& instance) {
        *count = instance.table->columnCount();
        return 0;
    });
}

int sizeOf(const VX_COLUMN_DESC& column) {
    switch (column.type) {
        case ColumnType::text:
            return column.length;
        case ColumnType::decimal:
            return column.decimalPlaces;
        case ColumnType::number:
            return 8;
        case ColumnType::datetime:
        case ColumnType::date:
        case ColumnType::time:
            return 12;
        case ColumnType::blob:
        case ColumnType::timestamp:
            return 0;
        default:
            return 4;
    }
}

std::int32_t describeColumn(IKR_ResultSet* set, std::int32_t number, const char16_t** name, std::int32_t* type,
                            std::int32_t* size) {
    return ask(set, VX_RESULT_BAD_ARGUMENT, [&](CVX_ResultSetImpl& self, VX_INSTANCE& instance) {
        if (!instance.table->hasColumn(number)) return int(VX_RESULT_BAD_ARGUMENT);
        const VX_COLUMN_DESC& column = instance.table->column(number);
        const auto* row = std::ranges::find(types, column.type, &TypeRow::column);
        self.text = column.name;
        *name = column.name.given() ? self.text.c_str() : nullptr;
        *type = row == std::end(types) ? 0 : row->code;
        *size = sizeOf(column);
        return 0;
    });
}

std::int32_t itemText(IKR_ResultSet* set, std::int32_t row, std::int32_t column, const char16_t** text) {
    return askItem(set, row, column, [&](CVX_ResultSetImpl& self, ColumnType type, const Value& value) {
        if (!holdsTexts(type)) return int(VX_RESULT_BAD_ARGUMENT);
        self.text = isNull(value) ? Text() : std::get<Text>(value);
        *text = self.text.given() ? self.text.c_str() : nullptr;
        return 0;
    });
}

template <ColumnType wanted>
std::int32_t itemMoment(IKR_ResultSet* set, std::int32_t row, std::int32_t column, VX_DATETIME* moment) {
    return askItem(set, row, column, [&](CVX_ResultSetImpl&, ColumnType type, const Value& value) {
        if (type == wanted) *moment = isNull(value) ? nullDateTime : std::get<VX_DATETIME>(value);
        return 0;
    });
}

// Reads a number and passes it to `give`. Columns of texts, dates and times have no number, but that is not an error:
// the result is 0, and `give` is not called.
template <class Give>
std::int32_t askNumber(IKR_ResultSet* set, std::int32_t row, std::int32_t column, std::int32_t* isNull, Give give) {
    *isNull = 0;
    return askItem(set, row, column, [&](CVX_ResultSetImpl&, ColumnType type, const Value& value) {
        if (holdsTexts(type) || holdsDatesOrTimes(type)) return 0;
        *isNull = ::isNull(value);
        const VX_DECIMAL* exact = std::get_if<VX_DECIMAL>(&value);
        const double* plain = std::get_if<double>(&value);
        give(exact, plain ? *plain : 0);
        return 0;
    });
}

std::int32_t itemNumber(IKR_ResultSet* set, std::int32_t row, std::int32_t column, double* number,
                        std::int32_t* isNull) {
    return askNumber(set, row, column, isNull,
                     [&](const VX_DECIMAL* exact, double plain) { *number = exact ? toDouble(*exact) : plain; });
}

std::int32_t itemDecimal(IKR_ResultSet* set, std::int32_t row, std::int32_t column, VX_DECIMAL* decimal,
                         std::int32_t* isNull) {
    return askNumber(set, row, column, isNull, [&](const VX_DECIMAL* exact, double plain) {
        const auto made = exact ? std::optional(*exact) : makeDecimal(plain, keepScale);
        *isNull |= !made;
        *decimal = made.value_or(VX_DECIMAL{});
    });
}

bool isMissing(std::int32_t) { return false; }
bool isMissing(const void* place) { return !place; }

// Wraps a function for VX_RESULT_SET_TABLE, the table by which programs use a result set. The wrapper returns an error
// if one of the pointers that it gets is null.
template <auto function>
constexpr auto withPlaces = []<class... Arguments>(std::int32_t (*)(IKR_ResultSet*, Arguments...)) {
    return +[](IKR_ResultSet* set, Arguments... arguments) -> std::int32_t {
        return !set || (isMissing(arguments) || ...) ? VX_RESULT_BAD_ARGUMENT : function(set, arguments...);
    };
}(function);

constexpr VX_RESULT_SET_TABLE functions = {
    .QueryInterface = query,
    .AddRef = addReference,
    .Release = release,
    .GetRowCount = withPlaces<rowCount>,
    .GetColumnCount = withPlaces<columnCount>,
    .GetColumnMetaData = withPlaces<describeColumn>,
    .GetItemString = withPlaces<itemText>,
    .GetItemDateTime = withPlaces<itemMoment<ColumnType::datetime>>,
    .GetItemDate = withPlaces<itemMoment<ColumnType::date>>,
    .GetItemTime = withPlaces<itemMoment<ColumnType::time>>,
    .GetItemNumber = withPlaces<itemNumber>,
    .GetItemDecimal = withPlaces<itemDecimal>,
    .ReservedCall = [](IKR_ResultSet*, void*) -> std::int32_t { return VX_RESULT_NOT_IMPLEMENTED; },
    .ReservedQuestion = [](IKR_ResultSet*, std::int32_t* answer) -> std::int32_t {
        if (!answer) return VX_RESULT_BAD_ARGUMENT;
        *answer = 1;
        return 0;
    },
};

CVX_ResultSetImpl::CVX_ResultSetImpl(VX_INSTANCE& shown, RowBuffer ofBuffer)
    : IKR_ResultSet{&functions}, report(shown.handle), buffer(ofBuffer) {}

Status createSet(VX_INSTANCE& instance, int buffer, IKR_ResultSet** set) {
    if (!set || !isBuffer(buffer)) return Status::badArgument;
    if (!retrieveRest(instance)) return Status::failed;
    *set = new CVX_ResultSetImpl(ownerOfRows(instance), static_cast<RowBuffer>(buffer));
    return Status::ok;
}

// The function that the program has set for sending rows. If there is none, sendServerRows() sends them.
struct {
    VX_SEND_RESULT_SET send = nullptr;
    void* context = nullptr;
} server;

Expected<int> sendRows(VX_INSTANCE& instance, int buffer) {
    if (!server.send) return sendServerRows(instance, buffer);
    IKR_ResultSet* set = nullptr;
    if (const Status created = createSet(instance, buffer, &set); created != Status::ok) return created;
    const int answer = server.send(server.context, set);
    set->table->Release(set);
    return answer;
}

// Reports that are made from result sets

struct SetFailed : std::exception {
    explicit SetFailed(Status why = Status::badArgument) : status(why) {}
    const Status status;
};
void must(std::int32_t result) {
    if (result < 0) throw SetFailed();
}

struct SourceColumn {
    std::int32_t type = 0, size = 0;
    Text name;
};

std::vector<SourceColumn> columnsOf(IKR_ResultSet& set) {
    std::int32_t count = 0;
    must(set.table->GetColumnCount(&set, &count));
    std::vector<SourceColumn> columns;
    for (int number = 1; number <= count; ++number) {
        SourceColumn& column = columns.emplace_back();
        const char16_t* name = nullptr;
        must(set.table->GetColumnMetaData(&set, number, &name, &column.type, &column.size));
        column.name = Text(name ? name : u"");
    }
    return columns;
}

std::u16string vxResultSetSyntax(const std::vector<SourceColumn>& columns) {
    std::u16string text = u"release 10;\norvex()\nheader()\nsummary()\nfooter()\ndetail()\ntable(\n";
    int number = 0;
    for (const SourceColumn& column : columns) {
        const auto* type = std::ranges::find(types, column.type, &TypeRow::code);
        if (type == std::end(types)) throw SetFailed(Status::wrongType);
        text += u"column=(type=";
        text += type->name;
        if (type->column == ColumnType::text || type->column == ColumnType::decimal) {
            text += u'(';
            appendNumber(text, column.size);
            text += u')';
        }
        std::u16string name = u"col";
        appendNumber(name, ++number);
        const std::u16string_view given = column.name.view().substr(column.name.view().find(u'.') + 1);
        text += u" updatewhereclause=yes name=" + (given.empty() ? name : nameForDefinition(given));
        text += u" dbname=" + quotedText(column.name) + u")\n";
    }
    return text + u")\nhtmltable()\n";
}

Value itemOf(IKR_ResultSet& set, int row, int column, std::int32_t type) {
    const auto moment = [&](auto get) {
        VX_DATETIME value = nullDateTime;
        must(get(&set, row, column, &value));
        return (hasDate(value) || hasTime(value)) && isValid(value) ? Value(value) : Value();
    };
    std::int32_t isNull = 0;
    switch (type) {
        case VX_RESULT_TEXT: {
            const char16_t* text = nullptr;
            must(set.table->GetItemString(&set, row, column, &text));
            return text ? Value(Text(text)) : Value();
        }
        case VX_RESULT_DECIMAL: {
            VX_DECIMAL decimal = {};
            must(set.table->GetItemDecimal(&set, row, column, &decimal, &isNull));
            return isNull ? Value() : Value(decimal);
        }
        case VX_RESULT_DATE:
            return moment(set.table->GetItemDate);
        case VX_RESULT_TIME:
            return moment(set.table->GetItemTime);
        case VX_RESULT_DATETIME:
            return moment(set.table->GetItemDateTime);
        case VX_RESULT_BLOB:
            return {};
        default: {
            double number = 0;
            must(set.table->GetItemNumber(&set, row, column, &number, &isNull));
            return isNull ? Value() : Value(number);
        }
    }
}

using Items = std::vector<std::vector<Value>>;

Items vxResultSetRows(IKR_ResultSet& set, const std::vector<SourceColumn>& columns) {
    std::int32_t count = 0;
    must(set.table->GetRowCount(&set, &count));
    Items rows;
    for (int row = 1; row <= count; ++row) {
        std::vector<Value>& items = rows.emplace_back();
        for (int column = 1; column <= static_cast<int>(columns.size()); ++column)
            items.push_back(itemOf(set, row, column, columns[column - 1].type));
    }
    return rows;
}

void takeRows(VX_INSTANCE& instance, const Items& items) {
    RowSet& rows = *instance.rows.set;
    for (const std::vector<Value>& row : items) {
        const RowId made = vxMakeInitialRow(instance, rows.count());
        for (int column = 1; column <= static_cast<int>(row.size()); ++column) rows.edit(made, column, row[column - 1]);
    }
    tellRowsChanged(instance);
}

void showInPlaceOf(VX_INSTANCE* before, VX_INSTANCE& instance) {
    const WindowHandle window = before ? windowOf(*before) : 0;
    if (window) {
        joinWindowMessages();
        showPropertiesInWindow(instance);
        takeWindow(*before, instance);
    } else {
        if (before) destroyInstance(*before);
        vxInstanceInit(instance.handle);
    }
    checkPinned();
}

Status createFrom(VX_HANDLE replaced, IKR_ResultSet& set, VX_HANDLE& newReport) {
    const std::vector<SourceColumn> columns = columnsOf(set);
    const std::u16string syntax = vxResultSetSyntax(columns);
    // The rows are read now, because they may belong to the report that is replaced.
    const Items rows = vxResultSetRows(set, columns);
    char16_t error[256];
    VX_INSTANCE* const made = findInstance(vxCompile(syntax.c_str(), error, nullptr, nullptr));
    if (!made) return Status::badArgument;
    const Operation operation(*made, Operation::StartedBy::host);
    showInPlaceOf(findInstance(replaced), *made);
    newReport = made->handle;
    takeRows(*made, rows);
    return Status::ok;
}

}  // namespace

ORVEX_FUNCTION(int, vxCreateResultSet, -5, createSet, (int buffer, IKR_ResultSet** set), (buffer, set))
ORVEX_FUNCTION(int, vxSendServerResultSet, -5, sendRows, (int buffer), (buffer))

void vxSetResultServer(VX_SEND_RESULT_SET send, void* context) { server = {send, context}; }

int vxCreateFromResultSet(VX_HANDLE window, VX_HANDLE report, IKR_ResultSet* set, VX_HANDLE* newReport) {
    if (newReport) *newReport = 0;
    if (!set || !newReport || (window && !instanceBehind(window))) return codeOf(Status::badArgument);
    const VX_INSTANCE* const replaced = instanceBehind(window ? window : report);
    try {
        return codeOf(createFrom(replaced ? replaced->handle : 0, *set, *newReport));
    } catch (const SetFailed& failure) { return codeOf(failure.status); } catch (const std::exception& reason) {
        logFailure("vxCreateFromResultSet", reason);
        return codeOf(Status::failed);
    }
}
