#include "platform/tables/table_file.h"

#include "platform/tables/formats.h"

#include <limits>
#include <optional>

namespace {

constexpr int anyNumber = std::numeric_limits<int>::max();

// The function that begins a file in a format, and the limits of such files. A row with headers counts, too.
struct FormatRow {
    CreateTable* create = nullptr;
    std::optional<Encoding> encoding = {};  // std::nullopt if the caller can choose it
    int maxRows = anyNumber, maxColumns = anyNumber;
};

// If a format has no row here, the compiler reports an error with its name.
#pragma GCC diagnostic error "-Wswitch"
constexpr FormatRow rowOf(TableFormat format) {
    switch (format) {
        case TableFormat::text:
            return {createTextTable};
        case TableFormat::csv:
            return {createCsvTable};
        case TableFormat::dif:
            return {createDifTable};
        case TableFormat::sylk:
            return {createSylkTable, Encoding::utf8};
        case TableFormat::sql:
            return {createSqlTable};
        case TableFormat::dbase2:
            return {createDbase2Table, Encoding::codePage, 65535, 32};
        case TableFormat::dbase3:
            return {createDbase3Table, Encoding::codePage, anyNumber, 255};
        case TableFormat::wks:
            return {createWksTable, Encoding::codePage, 8192, 256};
        case TableFormat::wk1:
            return {createWk1Table, Encoding::codePage, 8192, 256};
        case TableFormat::excel2:
            return {createExcel2Table, Encoding::codePage, 65535, 256};
        case TableFormat::excel5:
            return {createExcel5Table, Encoding::codePage, 65535, 256};
        case TableFormat::excel8:
            return {createExcel8Table, Encoding::utf16LittleEndian, 65536, 256};
        case TableFormat::xml:
            return {createXmlTable, Encoding::utf8};
    }
    return {};
}

}  // namespace

bool hasRoomFor(TableFormat format, const NewTable& table) {
    const FormatRow row = rowOf(format);
    return table.rowCount <= row.maxRows - int{table.hasHeaders} &&
           table.columns.size() <= static_cast<std::size_t>(row.maxColumns);
}

std::unique_ptr<TableFile> createTable(TableFormat format, const NewTable& table) {
    return hasRoomFor(format, table) ? rowOf(format).create(table) : nullptr;
}

Encoding encodingIn(TableFormat format, const NewTable& table) {
    return rowOf(format).encoding.value_or(table.encoding);
}
