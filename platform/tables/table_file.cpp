#include "platform/tables/table_file.h"

#include "platform/tables/formats.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace {

constexpr int anyNumber = std::numeric_limits<int>::max();

// What a file can hold. Headers take a row.
struct FormatRow {
    TableFormat format;
    CreateTable* create;
    std::optional<Encoding> encoding = {};  // none: the one that was asked for
    int mostRows = anyNumber, mostColumns = anyNumber;
};
constexpr FormatRow formats[] = {
    {TableFormat::text, createTextTable},
    {TableFormat::csv, createCsvTable},
    {TableFormat::dif, createDifTable},
    {TableFormat::sylk, createSylkTable, Encoding::utf8},
    {TableFormat::sql, createSqlTable},
    {TableFormat::dbase2, createDbase2Table, Encoding::codePage, 65535, 32},
    {TableFormat::dbase3, createDbase3Table, Encoding::codePage, anyNumber, 255},
    {TableFormat::wks, createWksTable, Encoding::codePage, 8192, 256},
    {TableFormat::wk1, createWk1Table, Encoding::codePage, 8192, 256},
    {TableFormat::excel2, createExcel2Table, Encoding::codePage, 65535, 256},
    {TableFormat::excel5, createExcel5Table, Encoding::codePage, 65535, 256},
    {TableFormat::excel8, createExcel8Table, Encoding::utf16LittleEndian, 65536, 256},
    {TableFormat::xml, createXmlTable, Encoding::utf8},
};

const FormatRow& rowOf(TableFormat format) { return *std::ranges::find(formats, format, &FormatRow::format); }

}  // namespace

bool hasRoomFor(TableFormat format, const NewTable& table) {
    const FormatRow& row = rowOf(format);
    return table.rowCount <= row.mostRows - int{table.hasHeaders} &&
           table.columns.size() <= static_cast<std::size_t>(row.mostColumns);
}

std::unique_ptr<TableFile> createTable(TableFormat format, const NewTable& table) {
    return hasRoomFor(format, table) ? rowOf(format).create(table) : nullptr;
}

Encoding encodingIn(TableFormat format, const NewTable& table) {
    return rowOf(format).encoding.value_or(table.encoding);
}
