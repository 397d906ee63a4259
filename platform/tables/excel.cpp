// Workbooks of Excel 5 and Excel 8: one sheet in a stream of records, which lies in a compound file. Excel 8 has
// Unicode and keeps each different text once.
#include "platform/storages/storage.h"
#include "platform/tables/formats.h"

#include <algorithm>
#include <unordered_map>

namespace {

enum Record : std::uint16_t {
    end = 0x0A,
    font = 0x31,
    continued = 0x3C,
    workbookWindow = 0x3D,
    characterSet = 0x42,
    columnWidths = 0x7D,
    sheet = 0x85,
    cellFormat = 0xE0,
    sharedTexts = 0xFC,
    sharedText = 0xFD,
    dimensions = 0x200,
    number = 0x203,
    label = 0x204,
    sheetWindow = 0x23E,
    style = 0x293,
    numberFormat = 0x41E,
    begin = 0x809,
};

// Cell formats by their place in the file, behind those that every workbook has
enum Look : std::uint16_t { usual = 15, day, timeOfDay, dayAndTime, header };
constexpr std::uint16_t dayFormat = 14, timeFormat = 21,
                        ownFormat = 164;  // the first two are there without being written
constexpr std::uint16_t boldFont = 5;

constexpr std::size_t longestRecord = 8224, longestText = 32767, longestLabel = 255;

Look lookOf(DatabaseType type) {
    return type == DatabaseType::date       ? day
           : type == DatabaseType::time     ? timeOfDay
           : type == DatabaseType::datetime ? dayAndTime
                                            : usual;
}

void addRecord(Bytes& to, Record kind, const Bytes& record) {
    to << std::uint16_t{kind} << static_cast<std::uint16_t>(record.content.size()) << record.content;
}

// The texts of a workbook, each once. A record has little room, so they go on in others; a text that is cut begins
// again with the byte that tells how wide its characters are.
class SharedTexts {
public:
    std::uint32_t numberOf(const Text& text) {
        ++uses_;
        const auto [place, isNew] = numbers_.try_emplace(text, static_cast<std::uint32_t>(texts_.size()));
        if (isNew) texts_.push_back(text);
        return place->second;
    }

    void writeTo(Bytes& to) const {
        Bytes record;
        Record kind = sharedTexts;
        const auto flush = [&] {
            addRecord(to, kind, record);
            record.content.clear();
            kind = continued;
        };
        record << uses_ << static_cast<std::uint32_t>(texts_.size());
        constexpr std::uint8_t wide = 1;
        for (const Text& text : texts_) {
            std::u16string_view rest = text.view().substr(0, longestText);
            if (record.content.size() + 5 > longestRecord) flush();  // at least one character stands with its length
            record << static_cast<std::uint16_t>(rest.size()) << wide;
            while (!rest.empty()) {
                if (record.content.size() + 2 > longestRecord) {
                    flush();
                    record << wide;
                }
                const std::size_t fitting = std::min(rest.size(), (longestRecord - record.content.size()) / 2);
                for (const char16_t character : rest.substr(0, fitting))
                    record << static_cast<std::uint16_t>(character);
                rest.remove_prefix(fitting);
            }
        }
        flush();
    }

private:
    std::vector<Text> texts_;
    std::unordered_map<Text, std::uint32_t> numbers_;
    std::uint32_t uses_ = 0;
};

class WorkbookFile final : public TableFile {
public:
    WorkbookFile(const NewTable& table, bool isUnicode, std::unique_ptr<OutputFile> file)
        : columns_(table.columns), isUnicode_(isUnicode), file_(std::move(file)) {
        beginStream(cells_, 0x10);
        for (std::size_t column = 0; column < columns_.size(); ++column) writeWidth(column, table.hasHeaders);
        const auto rows = static_cast<std::uint32_t>(table.rowCount + int{table.hasHeaders});
        const auto columns = static_cast<std::uint16_t>(columns_.size());
        Bytes size;
        if (isUnicode_)
            size << std::uint32_t{0} << rows;
        else
            size << std::uint16_t{0} << static_cast<std::uint16_t>(rows);
        addRecord(cells_, dimensions, size << std::uint16_t{0} << columns << std::uint16_t{0});
        if (!table.hasHeaders) return;
        for (std::size_t column = 0; column < columns_.size(); ++column) addText(column, header, columns_[column].name);
        ++row_;
    }

    bool add(std::span<const DatabaseValue> row) override {
        for (std::size_t column = 0; column < row.size(); ++column) addCell(column, row[column]);
        ++row_;
        return true;
    }

    bool finish() override {
        Bytes window;
        window << std::uint16_t{0x6B6} << std::uint32_t{0} << std::uint32_t{64};
        if (isUnicode_) window << std::uint32_t{0} << std::uint32_t{0};
        addRecord(cells_, sheetWindow, window);
        addRecord(cells_, end, {});
        // The workbook names the place of its sheet, which stands behind it.
        Bytes stream = workbook(0);
        stream = workbook(static_cast<std::uint32_t>(stream.content.size()));
        stream << cells_.content;
        Storage whole(StorageFormat::compound);
        const auto content = std::as_bytes(std::span(stream.content));
        whole.createStream(isUnicode_ ? u"Workbook" : u"Book")->bytes.assign(content.begin(), content.end());
        return file_->write(storageBytes(whole)) && file_->finish();
    }

private:
    void beginStream(Bytes& to, std::uint16_t kind) const {
        Bytes content;
        content << std::uint16_t(isUnicode_ ? 0x600 : 0x500) << kind << std::uint16_t{0x0DBB} << std::uint16_t{1996};
        if (isUnicode_) content << std::uint32_t{0x41} << std::uint32_t{6};
        addRecord(to, begin, content);
    }

    void writeWidth(std::size_t column, bool hasHeaders) {
        constexpr int narrowest = 10, widest = 60;
        const int name = hasHeaders ? static_cast<int>(columns_[column].name.size()) : 0;
        const int least = columns_[column].type == DatabaseType::datetime ? 2 * narrowest : narrowest;
        const int width = std::clamp(std::max(columns_[column].length, name) + 1, least, widest);
        const auto place = static_cast<std::uint16_t>(column);
        addRecord(cells_, columnWidths,
                  Bytes() << place << place << static_cast<std::uint16_t>(width * 256) << std::uint16_t{usual}
                          << std::uint32_t{0});
    }

    void addCell(std::size_t column, const DatabaseValue& value) {
        const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
        const auto counted = moment ? worksheetDate(*moment) : numberIn(value, columns_[column].type);
        if (counted) {
            addRecord(cells_, number, cell(column, lookOf(columns_[column].type)) << *counted);
        } else if (const Text* text = std::get_if<Text>(&value)) {
            addText(column, usual, *text);
        } else if (moment) {
            std::u16string written;
            appendNeutral(written, value, columns_[column].type);
            addText(column, usual, Text(written));
        }
    }

    Bytes cell(std::size_t column, Look look) const {
        return Bytes() << static_cast<std::uint16_t>(row_) << static_cast<std::uint16_t>(column) << std::uint16_t{look};
    }
    void addText(std::size_t column, Look look, const Text& text) {
        if (isUnicode_) return addRecord(cells_, sharedText, cell(column, look) << texts_.numberOf(text));
        const std::string bytes = encodeText(text).bytes.substr(0, longestLabel);
        addRecord(cells_, label, cell(column, look) << static_cast<std::uint16_t>(bytes.size()) << bytes);
    }

    // A short text of ASCII characters behind its length
    template <class Length>
    void appendWord(Bytes& to, std::string_view word) const {
        to << static_cast<Length>(word.size());
        if (isUnicode_) to << std::uint8_t{0};  // each character is one byte
        to << word;
    }

    Bytes workbook(std::uint32_t placeOfSheet) const {
        Bytes stream;
        beginStream(stream, 5);
        constexpr std::uint16_t unicode = 1200, latin = 1252;
        addRecord(stream, characterSet, Bytes() << (isUnicode_ ? unicode : latin));
        Bytes window;
        for (const std::uint16_t number : {360, 270, 14940, 9150, 0x38, 0, 0, 1, 600}) window << number;
        addRecord(stream, workbookWindow, window);
        addFonts(stream);
        Bytes format;
        format << ownFormat;
        constexpr std::string_view dateAndTime = "yyyy\\-mm\\-dd\\ hh:mm:ss";
        isUnicode_ ? appendWord<std::uint16_t>(format, dateAndTime) : appendWord<std::uint8_t>(format, dateAndTime);
        addRecord(stream, numberFormat, format);
        addLooks(stream);
        Bytes named;
        named << placeOfSheet << std::uint16_t{0};
        appendWord<std::uint8_t>(named, "Sheet1");
        addRecord(stream, sheet, named);
        if (isUnicode_) texts_.writeTo(stream);
        addRecord(stream, end, {});
        return stream;
    }

    void addFonts(Bytes& stream) const {
        constexpr std::uint16_t tenPoints = 200, automaticColor = 0x7FFF, normal = 400, bold = 700;
        constexpr int fonts = 5;  // number 4 does not exist, so the last one is number 5
        for (int i = 0; i < fonts; ++i) {
            Bytes content;
            content << tenPoints << std::uint16_t{0} << automaticColor << (i == fonts - 1 ? bold : normal)
                    << std::uint16_t{0} << std::uint32_t{0};
            appendWord<std::uint8_t>(content, "Arial");
            addRecord(stream, font, content);
        }
    }

    void addLooks(Bytes& stream) const {
        const auto add = [&](std::uint16_t fontNumber, std::uint16_t format, bool isStyle) {
            Bytes content;
            content << fontNumber << format << std::uint16_t(isStyle ? 0xFFF5 : 1);
            const std::uint8_t changed = isStyle ? 0xF4 : 0x0C;  // font and number format are the cell's own
            if (isUnicode_)
                content << std::uint8_t{0x20} << std::uint16_t{0} << changed << std::uint32_t{0} << std::uint32_t{0}
                        << std::uint16_t{0x20C0};
            else
                content << std::uint8_t{0x20} << changed << std::uint16_t{0x20C0} << std::uint32_t{0}
                        << std::uint16_t{0};
            addRecord(stream, cellFormat, content);
        };
        for (int i = 0; i < usual; ++i) add(0, 0, true);
        for (const std::uint16_t format : {std::uint16_t{0}, dayFormat, timeFormat, ownFormat}) add(0, format, false);
        add(boldFont, 0, false);
        addRecord(stream, style, Bytes() << std::uint16_t{0x8000} << std::uint8_t{0} << std::uint8_t{0xFF});
    }

    const std::vector<TableColumn> columns_;
    const bool isUnicode_;
    const std::unique_ptr<OutputFile> file_;
    Bytes cells_;
    SharedTexts texts_;
    int row_ = 0;
};

std::unique_ptr<TableFile> create(const NewTable& table, bool isUnicode) {
    std::unique_ptr<OutputFile> file = OutputFile::replace(table.path);
    return file ? std::make_unique<WorkbookFile>(table, isUnicode, std::move(file)) : nullptr;
}

}  // namespace

std::unique_ptr<TableFile> createExcel5Table(const NewTable& table) { return create(table, false); }
std::unique_ptr<TableFile> createExcel8Table(const NewTable& table) { return create(table, true); }
