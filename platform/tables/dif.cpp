// Files in the Data Interchange Format (DIF). Each value takes two lines. The first has the type of the value and, if
// it is a number, the number itself. The second has the text, or "V" after a number.
#include "platform/tables/formats.h"
#include "platform/text/unicode.h"

namespace {

class DifFile final : public TableFile {
public:
    DifFile(const NewTable& table, std::unique_ptr<EncodedFile> file)
        : columns_(table.columns), file_(std::move(file)) {
        const auto item = [&](std::u16string_view name, std::size_t number) {
            lines_ += name;
            lines_ += u"\r\n0,";
            appendNumber(lines_, static_cast<std::int64_t>(number));
            lines_ += u"\r\n\"\"\r\n";
        };
        item(u"TABLE", 1);
        item(u"VECTORS", columns_.size());
        item(u"TUPLES", static_cast<std::size_t>(table.rowCount) + std::size_t{table.hasHeaders});
        item(u"DATA", 0);
        if (!table.hasHeaders) return;
        beginRow();
        for (const TableColumn& column : columns_) appendText(column.name);
    }

    bool add(std::span<const DatabaseValue> row) override {
        beginRow();
        for (std::size_t column = 0; column < row.size(); ++column) {
            const bool isNumber = numberIn(row[column], columns_[column].type).has_value();
            text_.clear();
            appendNeutral(text_, row[column], columns_[column].type);
            if (isNumber)
                lines_ += u"0," + text_ + u"\r\nV\r\n";
            else
                appendText(text_);
        }
        const bool works = file_->write(lines_);
        lines_.clear();
        return works;
    }

    bool finish() override { return file_->write(lines_ + u"-1,0\r\nEOD\r\n") && file_->finish(); }

private:
    void beginRow() { lines_ += u"-1,0\r\nBOT\r\n"; }

    void appendText(std::u16string_view text) {
        lines_ += u"1,0\r\n\"";
        for (const char16_t character : text) {
            const bool endsLine = character == u'\r' || character == u'\n';  // a text must be on one line
            lines_.append(character == u'"' ? 2 : 1, endsLine ? u' ' : character);
        }
        lines_ += u"\"\r\n";
    }

    const std::vector<TableColumn> columns_;
    const std::unique_ptr<EncodedFile> file_;
    std::u16string lines_, text_;
};

}  // namespace

std::unique_ptr<TableFile> createDifTable(const NewTable& table) {
    std::unique_ptr<EncodedFile> file = EncodedFile::replace(table.path, table.encoding);
    return file ? std::make_unique<DifFile>(table, std::move(file)) : nullptr;
}
