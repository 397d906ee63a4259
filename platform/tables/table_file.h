// Tables as files that other programs read: texts, SQL statements, dBASE, worksheets.
//
//     auto file = createTable(TableFormat::csv, {.path = "fruit.csv", .columns = {{u"name"}, {u"stock", number}}});
//     if (!file || !file->add(row) || !file->finish()) return failed;
//
// A file takes the place of an older one once it is complete. Every format is a row of the table in table_file.cpp; a
// new one is a class that derives from TableFile.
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
    text,  // TAB between values; numbers and dates as people write them here
    csv,   // numbers and dates the same everywhere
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
    int length = 0;            // of a text, in characters
    int scale = 0;             // of a decimal
    bool takesNumbers = true;  // SQL: as they are, and not in quotes like a truth value
};

struct NewTable {
    std::string path;
    std::vector<TableColumn> columns{};
    int rowCount = 0;
    bool hasHeaders = false;             // a row with the names; some formats always hold them
    Encoding encoding = Encoding::utf8;  // of text files
    Text name{};                         // SQL: of the table that the rows go to
    const Database* database = nullptr;  // SQL: that understands the statements; null: any
};

class TableFile {
public:
    virtual ~TableFile() = default;

    // The values of one row, one for each column. False when no more can be written.
    virtual bool add(std::span<const DatabaseValue> row) = 0;
    virtual bool finish() = 0;
};

bool hasRoomFor(TableFormat format, const NewTable& table);  // so many rows and columns
// Null when it has none, or the file cannot be written.
std::unique_ptr<TableFile> createTable(TableFormat format, const NewTable& table);

// What the file has texts in: some formats know nothing but the code page, and characters that it lacks become "?".
Encoding encodingIn(TableFormat format, const NewTable& table);
