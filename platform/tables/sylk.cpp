// Worksheets in the text format SYLK (Symbolic Link). Each cell has a line with its position and value. A date or time
// is usually written as a number, with a line for its number format before it.
#include "platform/tables/formats.h"
#include "platform/text/unicode.h"

namespace {

// Number formats, by the index of their "P;P" line
enum Picture { general, date, time, datetime, exactTime, exactDatetime };
constexpr std::u16string_view pictures =
    u"P;PGeneral\r\nP;Pyyyy\\-mm\\-dd\r\nP;Phh:mm:ss\r\nP;Pyyyy\\-mm\\-dd\\ hh:mm:ss\r\n"
    u"P;Phh:mm:ss.000\r\nP;Pyyyy\\-mm\\-dd\\ hh:mm:ss.000\r\n";

// Returns the number format for a value. If a time has a fraction of a second, the format shows the fraction. A format
// without it would round the last moment of a day to the next day.
Picture pictureOf(DatabaseType type, bool hasFraction) {
    return type == DatabaseType::date       ? date
           : type == DatabaseType::time     ? hasFraction ? exactTime : time
           : type == DatabaseType::datetime ? hasFraction ? exactDatetime : datetime
                                            : general;
}

class SylkFile final : public TableFile {
public:
    SylkFile(const NewTable& table, std::unique_ptr<EncodedFile> file)
        : columns_(table.columns), file_(std::move(file)) {
        line_ = u"ID;PORVEX\r\n";
        line_ += pictures;
        file_->write(line_);
        if (!table.hasHeaders) return;
        ++row_;
        for (std::size_t column = 0; column < columns_.size(); ++column) writeCell(column, columns_[column].name);
    }

    bool add(std::span<const DatabaseValue> row) override {
        ++row_;
        bool works = true;
        for (std::size_t column = 0; column < row.size(); ++column)
            if (row[column].index() != 0) works = writeCell(column, row[column]);
        return works;
    }

    bool finish() override { return file_->write(u"E\r\n") && file_->finish(); }

private:
    void appendPlace(std::size_t column) {
        line_ += u";Y";
        appendNumber(line_, row_);
        line_ += u";X";
        appendNumber(line_, static_cast<std::int64_t>(column + 1));
    }

    bool writeCell(std::size_t column, const DatabaseValue& value) {
        const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
        const auto day = moment ? worksheetDate(*moment) : std::nullopt;
        line_.clear();
        if (day) {  // the format is written for each cell, because not every program supports formats of columns
            line_ = u"F;P";
            appendNumber(line_, pictureOf(columns_[column].type, moment->microsecond != 0));
            line_ += u";FG0G";
            appendPlace(column);
            line_ += u"\r\n";
        }
        line_ += u"C";
        appendPlace(column);
        line_ += u";K";
        if (day || numberIn(value, columns_[column].type)) {
            appendNeutral(line_, day ? DatabaseValue(*day) : value, columns_[column].type);
        } else {
            text_.clear();
            appendNeutral(text_, value, columns_[column].type);
            appendText(text_);
        }
        line_ += u"\r\n";
        return file_->write(line_);
    }

    // Writes a text in quotes. A value ends at the end of the line, so quotes inside it are ordinary characters. A line
    // feed is written as an escape character, a space and a colon. The codes of the space and the colon are 0x20 and
    // 0x3A, and their last digits, 0 and A, are the code of the line feed: 0x0A.
    void appendText(std::u16string_view text) {
        line_ += u'"';
        for (const char16_t character : withSingleLineEnds(text)) {
            if (character == u'\n')
                line_ += u"\x1B :";
            else
                line_.append(character == u';' ? 2 : 1, character);
        }
        line_ += u'"';
    }

    const std::vector<TableColumn> columns_;
    const std::unique_ptr<EncodedFile> file_;
    int row_ = 0;
    std::u16string line_, text_;
};

}  // namespace

std::unique_ptr<TableFile> createSylkTable(const NewTable& table) {
    std::unique_ptr<EncodedFile> file = EncodedFile::replace(table.path, Encoding::utf8);
    return file ? std::make_unique<SylkFile>(table, std::move(file)) : nullptr;
}
