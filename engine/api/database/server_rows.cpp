// Sends rows to the application server. The server has no type for a date or a time alone, so such values are sent as
// texts. The contents of blob columns are not sent.
#include "engine/api/database/server_rows.h"

#include "engine/data/database/retrieve.h"
#include "engine/data/target.h"
#include "engine/rows/rows.h"
#include "platform/server/application_server.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <span>

namespace {

constexpr int digitsOfDecimal = 16;

struct ServerType {
    int code, size;
    bool isText = false;
};

ServerType vxColumnTypeToServerType(ColumnType type, int textSize) {
    constexpr int shortTexts = 256;
    switch (type) {
        case ColumnType::number:
            return {10, sizeof(double)};
        case ColumnType::datetime:
            return {12, 8};
        case ColumnType::decimal:
            return {17, sizeof(ApplicationServer::Numeric)};
        case ColumnType::real:
            return {9, sizeof(float)};
        case ColumnType::wholeNumber:
        case ColumnType::unsignedNumber:
            return {8, sizeof(std::int32_t)};
        default:
            return {textSize < shortTexts ? 0 : 2, textSize, true};
    }
}

struct ServerDateTime {
    std::int32_t days = 0;   // days since 1 January 1900
    std::int32_t ticks = 0;  // since midnight, 300 per second
};

ServerDateTime vxServerDateTime(const VX_DATETIME& value) {
    ServerDateTime moment;
    if (hasDate(value)) moment.days = daysBetween(*makeDate(1900, 1, 1), value);
    if (hasTime(value)) {
        const int seconds = (value.hour * 60 + value.minute) * 60 + value.second;
        const std::int64_t milliseconds = std::int64_t{seconds} * 1000 + value.microsecond / 1000;
        moment.ticks = static_cast<std::int32_t>((milliseconds * 3 + 5) / 10);
    }
    return moment;
}

std::string textFor(const Value& value, ColumnType type) {
    if (const auto* text = std::get_if<Text>(&value)) return encodeText(*text).bytes;
    const auto* moment = std::get_if<VX_DATETIME>(&value);
    if (!moment) return {};
    return toUtf8(plainText(*moment, type == ColumnType::date ? DateTimeMode::date : DateTimeMode::time));
}

// A column with a buffer for its value in the row that is being sent. The server reads the value from there.
class ServerColumn {
public:
    ServerColumn(const VX_COLUMN_DESC& column, int textSize)
        : column_(column),
          type_(vxColumnTypeToServerType(column.type, textSize)),
          data_(static_cast<std::size_t>(type_.size)),
          cell_{data_.data(), type_.size} {}
    ServerColumn(const ServerColumn&) = delete;
    ServerColumn& operator=(const ServerColumn&) = delete;

    bool introduce(ApplicationServer& server, int number) {
        ApplicationServer::Column described = {column_.name.c_str(), type_.code, type_.size};
        if (type_.isText) --described.length;
        if (column_.type == ColumnType::decimal) {
            described.precision = digitsOfDecimal;
            described.scale = column_.decimalPlaces;
        }
        return server.describe(number, described) && server.bind(number, type_.code, cell_);
    }

    // Stores the value for the next row in the buffer. Returns false if the value is a decimal number that the server
    // cannot convert.
    bool take(const Value& value, const ApplicationServer& server) {
        std::ranges::fill(data_, '\0');
        cell_.length = type_.size;
        cell_.indicator = 0;
        if (type_.isText) {
            const std::string text = textFor(value, column_.type);
            cell_.length = static_cast<std::int32_t>(text.copy(data_.data(), data_.size() - 1));
            if (text.empty()) cell_.indicator = -1;
        } else if (isNull(value)) {
            cell_.indicator = -1;
        } else if (const auto* exact = std::get_if<VX_DECIMAL>(&value)) {
            const auto number =
                server.vxServerDecimal(toUtf8(plainText(*exact)), digitsOfDecimal, column_.decimalPlaces);
            if (!number) return false;
            put(*number);
        } else if (const auto* moment = std::get_if<VX_DATETIME>(&value)) {
            put(vxServerDateTime(*moment));
        } else {
            putNumber(std::get<double>(value));
        }
        return true;
    }

private:
    void putNumber(double number) {
        if (column_.type == ColumnType::real)
            put(static_cast<float>(number));
        else if (column_.type == ColumnType::wholeNumber)
            put(static_cast<std::int32_t>(number));
        else if (column_.type == ColumnType::unsignedNumber)
            put(static_cast<std::uint32_t>(number));
        else
            put(number);
    }
    template <class Data>
    void put(const Data& data) {
        std::memcpy(data_.data(), &data, sizeof data);
    }

    const VX_COLUMN_DESC& column_;
    const ServerType type_;
    std::vector<char> data_;
    ApplicationServer::Cell cell_;
};

// The size of the buffer for a column whose values are sent as texts, with the zero at the end. Programs may have
// stored texts that are longer than the column allows.
int textSizeOf(const VX_COLUMN_DESC& column, int number, const RowSet& rows, std::span<const RowId> sent) {
    std::size_t size = column.type == ColumnType::text ? column.length + 1 : std::max(1, column.length);
    if (vxColumnTypeToServerType(column.type, 0).isText)
        for (const RowId row : sent) size = std::max(size, textFor(rows.value(row, number), column.type).size() + 1);
    return static_cast<int>(size);
}

Expected<int> sendTo(ApplicationServer& server, const VX_TABLE& table, const RowSet& rows,
                     std::span<const RowId> sent) {
    if (!server.begin(table.columnCount())) return Status::serverRefuses;
    std::deque<ServerColumn> columns;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        columns.emplace_back(column, textSizeOf(column, number, rows, sent));
        if (!columns.back().introduce(server, number)) return Status::serverRefuses;
    }
    int count = 0;
    for (const RowId row : sent) {
        int number = 0;
        for (ServerColumn& column : columns) {
            if (column.take(rows.value(row, ++number), server)) continue;
            server.end(0);
            return Status::nobodySends;
        }
        if (!server.sendRow()) {
            server.end(count);
            return Status::serverRefuses;
        }
        ++count;
    }
    return server.end(count) ? Expected(0) : Status::serverRefuses;
}

}  // namespace

Expected<int> sendServerRows(VX_INSTANCE& instance, int buffer) {
    ApplicationServer server;
    if (server.state() == ApplicationServer::State::absent) return Status::nobodySends;
    if (server.state() == ApplicationServer::State::incomplete) return Status::serverIncomplete;
    if (!retrieveRest(instance)) return Status::failed;
    return onData(instance, Target::Rows::ofOwner, Status::badArgument, [&](VX_INSTANCE& owner) -> Expected<int> {
        bringRowsUpToDate(owner);
        const RowSet& rows = *owner.rows.set;
        if (isBuffer(buffer)) return sendTo(server, *owner.table, rows, rows.rows(static_cast<RowBuffer>(buffer)));
        const Expected<int> nothing = sendTo(server, *owner.table, rows, {});
        return nothing ? Status::badArgument : nothing;
    });
}
