// WKS and WK1: files of records, each with a kind, a length and its content.
#include "platform/tables/formats.h"

#include <algorithm>

namespace {

// Writes a table as binary records: a start with the version, the used range, the column widths,
// then one record for each cell and an end. The constructor writes everything up to the headers,
// add() has to follow for the rows in their order, and finish() closes the file. row_ carries the
// current row from one call to the next. Both formats share the class and differ only in the
// version number they pass to create().
enum Record : std::uint16_t { begin = 0, end = 1, range = 6, columnWidth = 8, number = 14, label = 15 };

// Number formats of cells. They include the bit that protects the cell.
enum Look : std::uint8_t { usual = 0xFF, day = 0xF9, timeOfDay = 0xF7 };

constexpr std::size_t longestLabel = 240;
constexpr int widest = 60;

class LotusFile final : public TableFile {
public:
    LotusFile(const NewTable& table, std::uint16_t version, std::unique_ptr<OutputFile> file)
        : columns_(table.columns), file_(std::move(file)) {
        file_.add(begin, version);
        // At least one row, because the range contains the last row and not a count. With 0 rows,
        // the -1 would become 65535.
        const int rows = std::max(1, table.rowCount + int{table.hasHeaders});
        constexpr std::uint16_t first = 0;
        file_.add(range, first, first, static_cast<std::uint16_t>(columns_.size() - 1),
                  static_cast<std::uint16_t>(rows - 1));
        for (std::size_t column = 0; column < columns_.size(); ++column) {
            // One more than the longer of text and name, from 11 to 60: a length of 20 gives 21, 4
            // gives 11, and 80 gives 60.
            const int wanted = std::max(columns_[column].length, static_cast<int>(columns_[column].name.size()));
            file_.add(columnWidth, static_cast<std::uint16_t>(column),
                      static_cast<std::uint8_t>(std::clamp(wanted + 1, 11, widest)));
        }
        if (!table.hasHeaders) return;
        for (std::size_t column = 0; column < columns_.size(); ++column) writeLabel(column, columns_[column].name);
        ++row_;
    }

    bool add(std::span<const DatabaseValue> row) override {
        for (std::size_t column = 0; column < row.size(); ++column) writeCell(column, row[column]);
        ++row_;
        return file_.works();
    }

    bool finish() override {
        file_.add(end);
        return file_.finish();
    }

private:
    // Tries a plain number, then a date or time as a number, then a text. A date before March 1900
    // has no worksheet number, so it ends up as a label too.
    void writeCell(std::size_t column, const DatabaseValue& value) {
        const DatabaseType type = columns_[column].type;
        const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
        if (const auto plain = numberIn(value, type)) return writeAt(number, column, usual, *plain);
        // No number format of WKS and WK1 files shows both a date and a time, so a datetime is written as a text.
        const auto counted = moment && type != DatabaseType::datetime ? worksheetDate(*moment) : std::nullopt;
        if (counted) return writeAt(number, column, type == DatabaseType::date ? day : timeOfDay, *counted);
        text_.clear();
        appendNeutral(text_, value, type);
        if (value.index() != 0) writeLabel(column, text_);
    }

    template <class... Parts>
    void writeAt(Record kind, std::size_t column, Look look, const Parts&... parts) {
        // The column comes before the row here, and both count from 0.
        file_.add(kind, look, static_cast<std::uint16_t>(column), static_cast<std::uint16_t>(row_), parts...);
    }
    void writeLabel(std::size_t column, std::u16string_view text) {
        constexpr char toTheLeft = '\'';
        // The quote in front and the zero byte at the end come on top of the 240 bytes for the
        // text.
        writeAt(label, column, usual, toTheLeft, encodeWithin(longestLabel, text), '\0');
    }

    // A copy, so the caller's table may be gone when add() is called.
    const std::vector<TableColumn> columns_;
    RecordFile file_;
    int row_ = 0;
    std::u16string text_;
};

std::unique_ptr<TableFile> create(const NewTable& table, std::uint16_t version) {
    std::unique_ptr<OutputFile> file = OutputFile::replace(table.path);
    return file ? std::make_unique<LotusFile>(table, version, std::move(file)) : nullptr;
}

}  // namespace

std::unique_ptr<TableFile> createWksTable(const NewTable& table) { return create(table, 0x0404); }
std::unique_ptr<TableFile> createWk1Table(const NewTable& table) { return create(table, 0x0406); }
