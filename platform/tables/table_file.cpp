#include "platform/tables/table_file.h"

#include "platform/tables/formats.h"

#include <limits>

namespace {

constexpr int anyNumber = std::numeric_limits<int>::max();

// What a file can hold. Headers take a row.
struct FormatRow {
    TableFormat format;
    CreateTable* create;
    int mostRows = anyNumber, mostColumns = anyNumber;
};
constexpr FormatRow formats[] = {
    {TableFormat::text, createTextTable},
    {TableFormat::csv, createCsvTable},
    {TableFormat::dif, createDifTable},
    {TableFormat::sylk, createSylkTable},
    {TableFormat::sql, createSqlTable},
    {TableFormat::dbase2, createDbase2Table, 65535, 32},
    {TableFormat::dbase3, createDbase3Table, anyNumber, 255},
    {TableFormat::wks, createWksTable, 8192, 256},
    {TableFormat::wk1, createWk1Table, 8192, 256},
    {TableFormat::excel2, createExcel2Table, 65535, 256},
    {TableFormat::excel5, createExcel5Table, 65535, 256},
    {TableFormat::excel8, createExcel8Table, 65536, 256},
    {TableFormat::xml, createXmlTable},
};

}  // namespace

std::unique_ptr<TableFile> createTable(TableFormat format, const NewTable& table) {
    for (const FormatRow& row : formats) {
        if (row.format != format) continue;
        const bool fits = table.rowCount <= row.mostRows - int{table.hasHeaders} &&
                          table.columns.size() <= static_cast<std::size_t>(row.mostColumns);
        return fits ? row.create(table) : nullptr;
    }
    return nullptr;
}
