// Writes tables as files for other programs: texts, SQL statements, XML, dBASE files and worksheets.
//
//     auto file = createTable(TableFormat::csv,
//                             {.path = "fruit.csv", .columns = {{u"name"}, {u"stock", DatabaseType::number}}});
//     if (!file || !file->add(row) || !file->finish()) return failed;
//
// An older file is replaced when the new one is complete. Each format has a row in the table in table_file.cpp, and a
// class that is derived from TableFile.
#pragma once

#include "platform/db/row_block.h"
#include "platform/text/encoding.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

class Database;

enum class TableFormat : std::uint8_t {
    text,  // tabs between values; the decimal point and the order of day and month depend on the region
    csv,   // commas between values; numbers and dates the same in all regions
    dif,
    sylk,
    sql,  // an INSERT for each row
    dbase2,
    dbase3,
    wks,
    wk1,
    excel2,
    excel5,
    excel8,
    xml,
};

struct TableColumn {
    Text name;
    DatabaseType type = DatabaseType::text;
    int length = 0;            // of texts, in characters
    int scale = 0;             // digits after the point, for decimals
    bool takesNumbers = true;  // for SQL: the column accepts numbers without quotes; booleans of some databases don't
};

struct NewTable {
    std::string path;
    std::vector<TableColumn> columns{};
    int rowCount = 0;
    bool hasHeaders = false;             // whether a row with the names comes first; some formats contain names anyway
    Encoding encoding = Encoding::utf8;  // for text files
    Text name{};                         // name of the table, for SQL and XML
    const Database* database = nullptr;  // for SQL: the database that will read the statements; null for any
};

class TableFile {
public:
    virtual ~TableFile() = default;

    // Adds a row, with a value for each column. Returns false if the file can't be written. Some formats only notice
    // that in finish().
    virtual bool add(std::span<const DatabaseValue> row) = 0;
    virtual bool finish() = 0;
};

// Whether the format allows this number of rows and columns.
bool hasRoomFor(TableFormat format, const NewTable& table);
// Begins to write a file. Returns null if the table is too large for the format, or if the file can't be written. XML
// files are only written in finish(), so that is where they fail.
std::unique_ptr<TableFile> createTable(TableFormat format, const NewTable& table);

// The encoding of texts in the file. Many formats have only one, for example the code page. Characters that it lacks
// become "?".
Encoding encodingIn(TableFormat format, const NewTable& table);
