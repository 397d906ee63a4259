// Workbooks of Excel 5 and Excel 8: one sheet as a stream of records, in a compound file. Excel 8 has Unicode, and
// stores each text only once.
#include "platform/storages/storage.h"
#include "platform/tables/formats.h"
#include "platform/text/surrogates.h"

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

// Cell formats, by their index in the file. The formats before `usual` must be in every workbook, but no cell uses
// them.
enum Look : std::uint16_t {
    usual = 15,
    day,
    timeOfDay,
    dayAndTime,
    header,
    exactTime,
    exactDayAndTime,
    lines,     // text with several lines
    onePlace,  // numbers with one digit after the point; the next formats have two, three and so on
};
constexpr int maxPlaces = 10;
constexpr std::uint16_t dayFormat = 14, timeFormat = 21;  // built-in number formats

// Formats of dates and times that are not built in, so the workbook has to define them. If a time has a fraction of a
// second, its format shows the fraction. Otherwise 23:59:59.9 would be rounded to the next day.
constexpr std::string_view ownFormats[] = {"yyyy\\-mm\\-dd\\ hh:mm:ss", "hh:mm:ss.000",
                                           "yyyy\\-mm\\-dd\\ hh:mm:ss.000"};
constexpr std::uint16_t ownFormat = 164, exactTimeFormat = 165, exactMomentFormat = 166, placesFormat = 167;
constexpr std::uint16_t boldFont = 5;

constexpr std::size_t longestRecord = 8224, longestText = 32767, longestLabel = 255;

Look lookOf(const TableColumn& column, bool hasFraction) {
    const bool hasPlaces = column.type == DatabaseType::decimal && column.scale > 0 && column.scale <= maxPlaces;
    return column.type == DatabaseType::date       ? day
           : column.type == DatabaseType::time     ? hasFraction ? exactTime : timeOfDay
           : column.type == DatabaseType::datetime ? hasFraction ? exactDayAndTime : dayAndTime
           : hasPlaces                             ? static_cast<Look>(onePlace + column.scale - 1)
                                                   : usual;
}

// The beginning of a text, with at most `room` characters. A surrogate pair is not divided.
std::u16string_view beginning(std::u16string_view text, std::size_t room) {
    const bool cutsPair = room > 0 && isSurrogatePair(text, room - 1);
    return text.substr(0, room - std::size_t{cutsPair});
}

// The texts of a workbook, each of which is stored once. The size of a record is limited, so the texts can fill several
// records. If a text continues in the next record, the byte with the width of its characters is repeated there.
class SharedTexts {
public:
    std::uint32_t numberOf(const Text& text) {
        ++uses_;
        const auto [place, isNew] = numbers_.try_emplace(text, static_cast<std::uint32_t>(texts_.size()));
        if (isNew) texts_.push_back(text);
        return place->second;
    }

    void writeTo(ByteWriter& to) const {
        ByteWriter record;
        Record kind = sharedTexts;
        const auto flush = [&] {
            addRecord(to, kind, record.bytes);
            record.bytes.clear();
            kind = continued;
        };
        record.put(uses_, static_cast<std::uint32_t>(texts_.size()));
        constexpr std::uint8_t wide = 1;
        for (const Text& text : texts_) {
            constexpr std::size_t character = 4;  // bytes of the longest character
            std::u16string_view rest = beginning(text, longestText);
            // The first character must be in the same record as the length.
            if (record.bytes.size() + 3 + character > longestRecord) flush();
            record.put(static_cast<std::uint16_t>(rest.size()), wide);
            while (!rest.empty()) {
                if (record.bytes.size() + character > longestRecord) {
                    flush();
                    record.put(wide);
                }
                const std::u16string_view fitting = beginning(rest, (longestRecord - record.bytes.size()) / 2);
                record.put(fitting);
                rest.remove_prefix(fitting.size());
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
        constexpr std::uint16_t first = 0, unused = 0;
        if (isUnicode_)
            addRecord(cells_, dimensions, std::uint32_t{first}, rows, first, columns, unused);
        else
            addRecord(cells_, dimensions, first, static_cast<std::uint16_t>(rows), first, columns, unused);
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
        ByteWriter window;
        window.put(std::uint16_t{0x6B6}, std::uint32_t{0}, std::uint32_t{64});
        if (isUnicode_) window.put(std::uint64_t{0});
        addRecord(cells_, sheetWindow, window.bytes);
        addRecord(cells_, end);
        // The records of the sheet follow those of the workbook, which contain the position of the sheet. So make the
        // records of the workbook twice: the first time only to get their size, which is this position.
        ByteWriter stream = workbook(static_cast<std::uint32_t>(workbook(0).bytes.size()));
        stream.put(cells_.bytes);
        Storage whole(StorageFormat::compound);
        whole.createStream(isUnicode_ ? u"Workbook" : u"Book")->bytes = std::move(stream.bytes);
        return file_->write(storageBytes(whole)) && file_->finish();
    }

private:
    void beginStream(ByteWriter& to, std::uint16_t kind) const {
        ByteWriter content;
        content.put(std::uint16_t(isUnicode_ ? 0x600 : 0x500), kind, std::uint16_t{0x0DBB}, std::uint16_t{1996});
        if (isUnicode_) content.put(std::uint32_t{0x41}, std::uint32_t{6});
        addRecord(to, begin, content.bytes);
    }

    void writeWidth(std::size_t column, bool hasHeaders) {
        constexpr int narrowest = 10, widest = 60;
        const int name = hasHeaders ? static_cast<int>(columns_[column].name.size()) : 0;
        const int least = columns_[column].type == DatabaseType::datetime ? 2 * narrowest : narrowest;
        const int width = std::clamp(std::max(columns_[column].length, name) + 1, least, widest);
        const auto place = static_cast<std::uint16_t>(column);
        addRecord(cells_, columnWidths, place, place, static_cast<std::uint16_t>(width * 256), usual, std::uint32_t{0});
    }

    void addCell(std::size_t column, const DatabaseValue& value) {
        const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value);
        const auto counted = moment ? worksheetDate(*moment) : numberIn(value, columns_[column].type);
        if (counted) {
            addAt(number, column, lookOf(columns_[column], moment && moment->microsecond != 0), *counted);
        } else if (const Text* text = std::get_if<Text>(&value)) {
            addLines(column, *text);
        } else if (moment) {
            std::u16string written;
            appendNeutral(written, value, columns_[column].type);
            addText(column, usual, Text(written));
        }
    }

    template <class... Parts>
    void addAt(Record kind, std::size_t column, Look look, const Parts&... parts) {
        addRecord(cells_, kind, static_cast<std::uint16_t>(row_), static_cast<std::uint16_t>(column), look, parts...);
    }
    // Writes a text that may have several lines. In a cell, lines end with a single line feed, and are only shown below
    // each other with the cell format `lines`.
    void addLines(std::size_t column, const Text& text) {
        if (text.view().find_first_of(u"\r\n") == text.view().npos) return addText(column, usual, text);
        addText(column, lines, Text(withSingleLineEnds(text)));
    }
    void addText(std::size_t column, Look look, const Text& text) {
        if (isUnicode_) return addAt(sharedText, column, look, texts_.numberOf(text));
        const std::string bytes = encodeWithin(longestLabel, text);
        addAt(label, column, look, static_cast<std::uint16_t>(bytes.size()), bytes);
    }

    // Writes the length of a short ASCII text, and then the text itself.
    template <class Length>
    void putWord(ByteWriter& to, std::string_view word) const {
        to.put(static_cast<Length>(word.size()));
        if (isUnicode_) to.put(std::uint8_t{0});  // a flag: each character is stored in one byte
        to.put(word);
    }

    ByteWriter workbook(std::uint32_t placeOfSheet) const {
        ByteWriter stream;
        beginStream(stream, 5);
        constexpr int unicode = 1200;
        addRecord(stream, characterSet, static_cast<std::uint16_t>(isUnicode_ ? unicode : codePageNumber()));
        ByteWriter window;
        for (const std::uint16_t number : {360, 270, 14940, 9150, 0x38, 0, 0, 1, 600}) window.put(number);
        addRecord(stream, workbookWindow, window.bytes);
        addFonts(stream);
        for (std::uint16_t place = 0; place < std::size(ownFormats); ++place) {
            ByteWriter format;
            format.put(static_cast<std::uint16_t>(ownFormat + place));
            isUnicode_ ? putWord<std::uint16_t>(format, ownFormats[place])
                       : putWord<std::uint8_t>(format, ownFormats[place]);
            addRecord(stream, numberFormat, format.bytes);
        }
        std::string zeros = "0.";
        for (int places = 1; places <= maxPlaces; ++places) {
            ByteWriter format;
            format.put(static_cast<std::uint16_t>(placesFormat + places - 1));
            zeros += '0';
            isUnicode_ ? putWord<std::uint16_t>(format, zeros) : putWord<std::uint8_t>(format, zeros);
            addRecord(stream, numberFormat, format.bytes);
        }
        addLooks(stream);
        ByteWriter named;
        named.put(placeOfSheet, std::uint16_t{0});
        putWord<std::uint8_t>(named, "Sheet1");
        addRecord(stream, sheet, named.bytes);
        if (isUnicode_) texts_.writeTo(stream);
        addRecord(stream, end);
        return stream;
    }

    void addFonts(ByteWriter& stream) const {
        constexpr std::uint16_t tenPoints = 200, automaticColor = 0x7FFF, normal = 400, bold = 700;
        constexpr int fonts = 5;  // Excel has no font with number 4, so the last one is number 5
        for (int i = 0; i < fonts; ++i) {
            ByteWriter content;
            content.put(tenPoints, std::uint16_t{0}, automaticColor, i == fonts - 1 ? bold : normal, std::uint16_t{0},
                        std::uint32_t{0});
            putWord<std::uint8_t>(content, "Arial");
            addRecord(stream, font, content.bytes);
        }
    }

    void addLooks(ByteWriter& stream) const {
        const auto add = [&](std::uint16_t fontNumber, std::uint16_t format, bool isStyle, bool wraps = false) {
            const std::uint16_t kind = isStyle ? 0xFFF5 : 1;
            const std::uint8_t alignment = wraps ? 0x28 : 0x20;
            // In the format of a cell, the bits of 0x1C mean that the cell has its own number format, font and
            // alignment. In a style, the bits that are not set have this meaning, so 0xF4 means that the style has only
            // a font.
            const std::uint8_t changed = isStyle ? 0xF4 : 0x1C;
            constexpr std::uint16_t colors = 0x20C0, none = 0;
            if (isUnicode_)
                addRecord(stream, cellFormat, fontNumber, format, kind, alignment, none, changed, std::uint64_t{0},
                          colors);
            else
                addRecord(stream, cellFormat, fontNumber, format, kind, alignment, changed, colors, std::uint32_t{0},
                          none);
        };
        for (int i = 0; i < usual; ++i) add(0, 0, true);
        for (const std::uint16_t format : {std::uint16_t{0}, dayFormat, timeFormat, ownFormat}) add(0, format, false);
        add(boldFont, 0, false);
        for (const std::uint16_t format : {exactTimeFormat, exactMomentFormat}) add(0, format, false);
        add(0, 0, false, true);
        for (int places = 1; places <= maxPlaces; ++places)
            add(0, static_cast<std::uint16_t>(placesFormat + places - 1), false);
        addRecord(stream, style, std::uint16_t{0x8000}, std::uint8_t{0}, std::uint8_t{0xFF});
    }

    const std::vector<TableColumn> columns_;
    const bool isUnicode_;
    const std::unique_ptr<OutputFile> file_;
    ByteWriter cells_;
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
