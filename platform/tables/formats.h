// Functions that begin a file, one for each table format, and helpers for writing these files.
#pragma once

#include "platform/files/encoded_file.h"
#include "platform/memory/bytes.h"
#include "platform/tables/table_file.h"
#include "platform/values/display_format.h"

#include <optional>
#include <string>

// These functions begin to write a file. They return null if it can't be written, or if the rows are too long for the
// format. createXmlTable() never returns null, because it writes the file at the end.
using CreateTable = std::unique_ptr<TableFile>(const NewTable& table);
CreateTable createTextTable, createCsvTable, createDifTable, createSylkTable, createSqlTable;
CreateTable createDbase2Table, createDbase3Table, createWksTable, createWk1Table;
CreateTable createExcel2Table, createExcel5Table, createExcel8Table, createXmlTable;

// Writes a value as a text that programs in all regions read in the same way, such as 1234.5 or 2003-01-31. Null
// becomes an empty text.
void appendNeutral(std::u16string& to, const DatabaseValue& value, DatabaseType type);
// Writes values in the formats of the region, such as 1234,5. Dates have all digits: 03/09/2007 instead of 3/9/07.
class RegionalValues {
public:
    RegionalValues();
    void append(std::u16string& to, const DatabaseValue& value, DatabaseType type) const;

private:
    DisplayFormat datetime_, date_, time_;
    char16_t decimal_;
};

// Replaces each line end by a single line feed, as worksheets need it.
std::u16string withSingleLineEnds(std::u16string_view text);

// Returns a value as a number, or std::nullopt if it is not a number. A real with 32 bits keeps its decimal digits: 0.1
// stays 0.1, although its exact value is slightly different.
std::optional<double> numberIn(const DatabaseValue& value, DatabaseType type);

// Converts a date or time to the number that worksheets use: the days since 30 December 1899, with the time as a
// fraction. Returns std::nullopt for dates before March 1900.
std::optional<double> worksheetDate(const VX_DATETIME& value);

// Adds a record to a worksheet. Its kind and size come before its content.
template <class... Parts>
void addRecord(ByteWriter& to, std::uint16_t kind, const Parts&... parts) {
    to.put(kind, std::uint16_t{0});
    const std::size_t begin = to.bytes.size();
    (to.put(parts), ...);
    putPlain(to.bytes, begin - sizeof(std::uint16_t), static_cast<std::uint16_t>(to.bytes.size() - begin));
}

class RecordFile {
public:
    explicit RecordFile(std::unique_ptr<OutputFile> file) : file_(std::move(file)) {}

    template <class... Parts>
    void add(std::uint16_t kind, const Parts&... parts) {
        record_.bytes.clear();
        addRecord(record_, kind, parts...);
        works_ = works_ && file_->write(record_.bytes);
    }
    bool works() const { return works_; }
    bool finish() { return works_ && file_->finish(); }

private:
    const std::unique_ptr<OutputFile> file_;
    ByteWriter record_;
    bool works_ = true;
};
