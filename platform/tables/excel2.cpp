// The first worksheet format of Excel: a stream of cells without a workbook around it. Dates are written as texts.
#include "platform/tables/formats.h"

#include <algorithm>

namespace {

// Writes a table as binary records through RecordFile, which puts the kind and size before each
// content. The constructor writes all that comes before the data, including the dimensions, so
// rowCount has to be right before the first row is added. After that, add() is called once for
// each row in order, and finish() last. row_ is the row that the next cells go to; the headers and
// each add() move it on. A failed write is remembered by RecordFile, so even one in the
// constructor shows in the result of add() or finish().
enum Record : std::uint16_t {
    begin = 9,
    end = 10,
    dimensions = 0,
    columnWidth = 0x24,
    characterSet = 0x42,
    number = 3,
    label = 4
};
constexpr std::uint8_t dataLook = 0, headerLook = 0x7A;  // headers are centred and have a border
constexpr std::size_t longestLabel = 255;

int sizeOf(const TableColumn& column) {
    switch (column.type) {
        case DatabaseType::text:
        case DatabaseType::timestamp:
            return column.length;
        case DatabaseType::datetime:
            return 20;
        case DatabaseType::date:
        case DatabaseType::time:
            return 12;
        default:
            return 8;
    }
}

class Excel2File final : public TableFile {
public:
    Excel2File(const NewTable& table, std::unique_ptr<OutputFile> file)
        : columns_(table.columns), file_(std::move(file)) {
        constexpr std::uint16_t version = 2, worksheet = 0x10;
        file_.add(begin, version, worksheet);
        constexpr int latin = 1252;  // other programs expect this code page if none is given
        if (const int codePage = codePageNumber(); codePage != latin)
            file_.add(characterSet, static_cast<std::uint16_t>(codePage));
        constexpr std::uint16_t first = 0;
        // The ends are exclusive: 10 rows with headers and 3 columns give 0, 11, 0, 3.
        // createTable() admits at most 65535 rows, headers included, so the count fits into 16
        // bits.
        file_.add(dimensions, first, static_cast<std::uint16_t>(table.rowCount + int{table.hasHeaders}), first,
                  static_cast<std::uint16_t>(columns_.size()));
        for (std::size_t column = 0; column < columns_.size(); ++column) {
            const int name = table.hasHeaders ? static_cast<int>(columns_[column].name.size()) : 0;
            // The width is stored in 1/256 of a character. The limit of 255 keeps it within 16
            // bits: 255 * 256 is 65280, but 256 * 256 would wrap to 0.
            const int width = std::min(std::max(sizeOf(columns_[column]), name), 255);
            const auto place = static_cast<std::uint8_t>(column);
            file_.add(columnWidth, place, place, static_cast<std::uint16_t>(width * 256));
        }
        if (!table.hasHeaders) return;
        for (std::size_t column = 0; column < columns_.size(); ++column)
            writeLabel(column, columns_[column].name, headerLook);
        ++row_;
    }

    bool add(std::span<const DatabaseValue> row) override {
        for (std::size_t column = 0; column < row.size(); ++column) {
            // Numbers are tried first, and what is left becomes a label. A value with index 0 gets
            // no record; later cells keep their place, because each record contains its column.
            if (const auto plain = numberIn(row[column], columns_[column].type)) {
                writeAt(number, column, dataLook, *plain);
            } else if (row[column].index() != 0) {
                text_.clear();
                regional_.append(text_, row[column], columns_[column].type);
                writeLabel(column, text_, dataLook);
            }
        }
        ++row_;
        return file_.works();
    }

    bool finish() override {
        file_.add(end);
        return file_.finish();
    }

private:
    template <class... Parts>
    void writeAt(Record kind, std::size_t column, std::uint8_t look, const Parts&... parts) {
        file_.add(kind, static_cast<std::uint16_t>(row_), static_cast<std::uint16_t>(column), std::uint16_t{0}, look,
                  parts...);
    }
    // The length is stored in a single byte, so the text must not exceed 255 bytes once it is
    // encoded.
    void writeLabel(std::size_t column, std::u16string_view text, std::uint8_t look) {
        const std::string bytes = encodeWithin(longestLabel, text);
        writeAt(label, column, look, static_cast<std::uint8_t>(bytes.size()), bytes);
    }

    const std::vector<TableColumn> columns_;
    RecordFile file_;
    const RegionalValues regional_;
    int row_ = 0;
    std::u16string text_;
};

}  // namespace

std::unique_ptr<TableFile> createExcel2Table(const NewTable& table) {
    std::unique_ptr<OutputFile> file = OutputFile::replace(table.path);
    // RecordFile uses its file without a check, so null has to be caught here.
    return file ? std::make_unique<Excel2File>(table, std::move(file)) : nullptr;
}
