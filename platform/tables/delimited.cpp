// Writes rows as text, with a tab or a comma between the values.
#include "platform/tables/formats.h"

namespace {

// A quotation mark matters here only at the start, where it would open a quoted value. A text such
// as 5" pipe is written unchanged, while the CSV rule quotes it.
bool isQuotedInText(std::u16string_view text) {
    return text.starts_with(u'"') || text.find_first_of(u"\t\r\n") != text.npos;
}
bool isQuotedInCsv(std::u16string_view text) { return text.find_first_of(u",\"\r\n") != text.npos; }

struct Delimited {
    char16_t separator;
    bool (*isQuoted)(std::u16string_view text);
};
constexpr Delimited tabs{u'\t', isQuotedInText}, commas{u',', isQuotedInCsv};

class DelimitedFile final : public TableFile {
public:
    DelimitedFile(const Delimited& form, const NewTable& table, std::unique_ptr<EncodedFile> file)
        : form_(form), columns_(table.columns), file_(std::move(file)) {
        // The line with the names is written here, so it comes before all rows.
        if (table.hasHeaders) writeLine([&](std::size_t column) { appendText(columns_[column].name); });
    }

    bool add(std::span<const DatabaseValue> row) override {
        // The loop in writeLine() runs over the columns of the table, so `row` must have at least
        // one value for each.
        return writeLine([&](std::size_t column) {
            const DatabaseValue& value = row[column];
            if (const Text* text = std::get_if<Text>(&value))
                appendText(*text);
            else if (form_.separator == u'\t')
                regional_.append(line_, value, columns_[column].type);
            else
                appendNeutral(line_, value, columns_[column].type);
        });
    }

    bool finish() override { return file_->finish(); }

private:
    template <class Append>
    bool writeLine(Append append) {
        line_.clear();
        for (std::size_t column = 0; column < columns_.size(); ++column) {
            if (column > 0) line_ += form_.separator;
            append(column);
        }
        // Programs skip empty lines in CSV files, so a row must never be written as an empty line.
        if (line_.empty() && form_.separator == u',') line_ = u"\"\"";
        line_ += u"\r\n";
        return file_->write(line_);
    }

    void appendText(std::u16string_view text) {
        if (!form_.isQuoted(text)) {
            line_ += text;
            return;
        }
        line_ += u'"';
        // Quotation marks inside the text are doubled: say "hi" becomes "say ""hi""" in a CSV
        // file.
        for (const char16_t character : text) line_.append(character == u'"' ? 2 : 1, character);
        line_ += u'"';
    }

    // Only a reference, so the form must live longer than this object. `tabs` and `commas` exist
    // as long as the program.
    const Delimited& form_;
    const std::vector<TableColumn> columns_;
    const std::unique_ptr<EncodedFile> file_;
    const RegionalValues regional_;
    std::u16string line_;
};

// Returns null if the file can't be opened for writing.
std::unique_ptr<TableFile> create(const Delimited& form, const NewTable& table) {
    std::unique_ptr<EncodedFile> file = EncodedFile::replace(table.path, table.encoding);
    return file ? std::make_unique<DelimitedFile>(form, table, std::move(file)) : nullptr;
}

}  // namespace

std::unique_ptr<TableFile> createTextTable(const NewTable& table) { return create(tabs, table); }
std::unique_ptr<TableFile> createCsvTable(const NewTable& table) { return create(commas, table); }
