/*
 * Turns single values into bytes and back, and decides which columns are written with the rows.
 * putValue() writes a value in the width of its column type. putHeld() and takeHeld() are a pair
 * that puts the kind of value first, so they need no column type. The fingerprint lets a reader
 * notice that columns were renamed or reordered. discardDeleted() stands apart, because it
 * rearranges a row buffer and touches no bytes.
 */
#include "engine/data/changes/form.h"

#include "engine/data/shown_rows.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <bit>

std::vector<bool> changes_form::columnsWithObjects(VX_INSTANCE& instance) {
    const VX_TABLE& table = *instance.table;
    std::vector<bool> columns(table.columnCount());
    forEachObject(instance, [&](const VX_GOB& object) {
        const BlobSource* source = blobSourceOf(&object);
        // Columns count from 1 and the result from 0, so an object for column 3 sets columns[2].
        // Objects whose column is not in the table, or is no large object, are passed over.
        if (source && table.hasColumn(source->column) && isLargeObject(table.column(source->column).type))
            columns[source->column - 1] = true;
    });
    return columns;
}

bool changes_form::travels(ColumnType type) {
    return type != ColumnType::timestamp && !isLargeObject(type) && type != ColumnType::unknown;
}

std::uint64_t changes_form::fingerprintOfNames(const VX_TABLE& table) {
    std::uint64_t sign = 14695981039346656037U;
    const auto add = [&](char16_t unit) { sign = (sign ^ unit) * 1099511628211U; };
    for (const VX_COLUMN_DESC& column : table.columns) {
        const auto name = lowerCase(column.name);
        for (const char16_t unit : std::u16string_view(name)) add(unit);
        // The line feed closes each name. Without it, the names ab, c and a, bc would give the
        // same number.
        add(u'\n');
    }
    return sign;
}

// The type matters only for numbers: 2.5 in a wholeNumber column goes out as 2. A null would make
// std::get throw.
void changes_form::putValue(BlobWriter& blob, const Value& value, ColumnType type) {
    if (const Text* text = std::get_if<Text>(&value)) return blob.put(*text);
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) return blob.put(*moment);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return blob.put(*decimal);
    const double number = std::get<double>(value);
    switch (type) {
        case ColumnType::real:
            return blob.put(std::bit_cast<std::uint32_t>(static_cast<float>(number)));
        case ColumnType::wholeNumber:
            return blob.put(static_cast<std::uint32_t>(static_cast<std::int32_t>(number)));
        case ColumnType::unsignedNumber:
            return blob.put(static_cast<std::uint32_t>(number));
        default:
            return blob.put(number);
    }
}

namespace {

// These positions are the bytes that are written, so their order must stay as it is.
enum class HeldAs : std::uint8_t { nothing, number, text, moment, decimal };

}  // namespace

void changes_form::putHeld(BlobWriter& blob, const Value& value) {
    const auto as = isNull(value)                                ? HeldAs::nothing
                    : std::holds_alternative<double>(value)      ? HeldAs::number
                    : std::holds_alternative<Text>(value)        ? HeldAs::text
                    : std::holds_alternative<VX_DATETIME>(value) ? HeldAs::moment
                                                                 : HeldAs::decimal;
    blob.put(static_cast<std::uint8_t>(as));
    // ColumnType::number leads to the default case of putValue(), so a number keeps its full
    // double precision here.
    if (!isNull(value)) putValue(blob, value, ColumnType::number);
}

Value changes_form::takeHeld(BlobReader& blob) {
    switch (static_cast<HeldAs>(blob.byte())) {
        case HeldAs::nothing:
            return {};
        case HeldAs::number:
            return blob.number();
        case HeldAs::text:
            return blob.text();
        case HeldAs::moment:
            return blob.datetime();
        case HeldAs::decimal:
            return blob.decimal();
        default:
            throw BytesMissing();
    }
}

void discardDeleted(RowSet& rows, const std::vector<bool>& areStored) {
    const auto all = rows.rows(RowBuffer::deleted);
    RowIds order(all.begin(), all.end());
    const auto stored = std::ranges::stable_partition(order, [&](RowId row) { return !areStored[row]; });
    // With rows 4, 7, 9 and only 7 stored, the order becomes 4, 9, 7 and `kept` is 2. This must be
    // computed before `order` is moved, because `stored` points into it.
    const int kept = static_cast<int>(order.size() - stored.size());
    if (stored.empty()) return;
    rows.arrange(RowBuffer::deleted, std::move(order));
    discardRows(rows, RowBuffer::deleted, {kept, rows.count(RowBuffer::deleted)});
}
