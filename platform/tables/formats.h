// What the formats of this room have in common.
#pragma once

#include "platform/files/encoded_file.h"
#include "platform/tables/table_file.h"
#include "platform/values/display_format.h"

#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

// Each opens the file; null when it cannot be written.
using CreateTable = std::unique_ptr<TableFile>(const NewTable& table);
CreateTable createTextTable, createCsvTable, createDifTable, createSylkTable, createSqlTable;
CreateTable createDbase2Table, createDbase3Table, createWksTable, createWk1Table;
CreateTable createExcel2Table, createExcel5Table, createExcel8Table, createXmlTable;

// Values as texts that can be read back. Null is empty.
void appendNeutral(std::u16string& to, const DatabaseValue& value, DatabaseType type);  // 1234.5, 2003-01-31
class RegionalValues {  // 1234,5 and 31/1/2003 where people write so
public:
    RegionalValues();
    void append(std::u16string& to, const DatabaseValue& value, DatabaseType type) const;

private:
    DisplayFormat datetime_, date_, time_;
    char16_t decimal_;
};

// Also of a decimal. A real is the number that it is written as, not the nearest one that 32 bits hold.
std::optional<double> numberIn(const DatabaseValue& value, DatabaseType type);

// Dates as worksheets count them: days from 1900 on, times as parts of a day. Nothing for a date before.
std::optional<double> worksheetDate(const VX_DATETIME& value);

// Little-endian records, as all binary formats here have them.
class Bytes {
public:
    template <class Number>
    requires std::is_arithmetic_v<Number> Bytes& operator<<(Number number) {
        char bytes[sizeof number];
        std::memcpy(bytes, &number, sizeof number);
        content.append(bytes, sizeof number);
        return *this;
    }
    Bytes& operator<<(std::string_view text) {
        content += text;
        return *this;
    }
    bool writeTo(OutputFile& file) const { return file.write(std::as_bytes(std::span(content))); }

    std::string content;
};
