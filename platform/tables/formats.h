// What the formats of this room have in common.
#pragma once

#include "platform/files/encoded_file.h"
#include "platform/memory/bytes.h"
#include "platform/tables/table_file.h"
#include "platform/values/display_format.h"

#include <optional>
#include <string>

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

// With a line feed for each line break, as worksheets have them
std::u16string withSingleLineEnds(std::u16string_view text);

// Also of a decimal. A real is the number that it is written as, not the nearest one that 32 bits hold.
std::optional<double> numberIn(const DatabaseValue& value, DatabaseType type);

// Dates as worksheets count them: days from 1900 on, times as parts of a day. Nothing for a date before.
std::optional<double> worksheetDate(const VX_DATETIME& value);

// Worksheets are records, each behind its kind and its size.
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
