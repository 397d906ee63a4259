// dBASE II and III: records of fixed length, in which every value is a text. Texts that are longer than their column,
// or than 254 bytes, are cut off.
#include "platform/db/stored_values.h"
#include "platform/tables/dbase_languages.h"
#include "platform/tables/formats.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr int longestText = 254, longestName = 10;
constexpr int numberLength = 20;  // longer numbers are written with fewer digits
constexpr char endOfHeader = 0x0D, endOfFile = 0x1A;
// The headers store the length of a record in two bytes.
constexpr std::size_t longestRecord = 0xFFFF;

struct Field {
    std::string name;
    char type;  // C text, N number, D date
    int length, decimals;
};

// The 26 characters of a date with a time are 10 for the date, 1 between them and 15 for the time.
// Other lengths are kept from 1 to 254, so a column of length 0 still gets one byte.
int lengthOfTexts(const TableColumn& column) {
    switch (column.type) {
        case DatabaseType::date:
            return 10;
        case DatabaseType::time:
            return 15;
        case DatabaseType::datetime:
            return 26;
        default:
            return std::clamp(column.length, 1, longestText);
    }
}

// Leaves the name empty; fieldsFor() fills it in. Eleven characters are enough for -2147483648.
// Without date fields, as in version 2, a date falls through to a text of 10 characters.
Field fieldFor(const TableColumn& column, bool hasDates) {
    switch (column.type) {
        case DatabaseType::wholeNumber:
        case DatabaseType::unsignedNumber:
            return {{}, 'N', 11, 0};
        case DatabaseType::number:
        case DatabaseType::real:
            return {{}, 'N', numberLength, 8};
        case DatabaseType::decimal:
            return {{}, 'N', numberLength, column.scale};
        case DatabaseType::date:
            if (hasDates) return {{}, 'D', 8, 0};
            [[fallthrough]];
        default:
            return {{}, 'C', lengthOfTexts(column), 0};
    }
}

// Makes a field name that no other field has. It consists of capitals, digits and "_".
std::string nameFor(const Text& name, const std::vector<Field>& others) {
    std::string plain;
    const Text capitals = upperCase(name);
    for (const char16_t character : capitals.view()) {
        const bool isAllowed = isDigit(character) || (character >= u'A' && character <= u'Z');
        plain += isAllowed ? static_cast<char>(character) : '_';
    }
    plain.resize(std::min<std::size_t>(plain.size(), longestName));
    const auto isTaken = [&](const std::string& tried) {
        return std::ranges::any_of(others, [&](const Field& other) { return other.name == tried; });
    };
    std::string tried = plain;
    // The number replaces the end of the name, so the result never has more than 10 characters. If
    // CUSTOMERNA is taken, CUSTOMERN2 is tried, and CUSTOMER10 after CUSTOMERN9.
    for (int number = 2; isTaken(tried); ++number) {
        const std::string ending = std::to_string(number);
        tried = plain.substr(0, longestName - ending.size()) + ending;
    }
    return tried;
}

std::vector<Field> fieldsFor(const NewTable& table, bool hasDates) {
    std::vector<Field> fields;
    for (const TableColumn& column : table.columns) {
        Field field = fieldFor(column, hasDates);
        // Each name is compared with those of the fields before it, so a field must have its name
        // before it joins the list.
        field.name = nameFor(column.name, fields);
        fields.push_back(field);
    }
    return fields;
}

std::size_t recordLength(const std::vector<Field>& fields) {
    std::size_t length = 1;  // a byte that marks deleted records
    for (const Field& field : fields) length += static_cast<std::size_t>(field.length);
    return length;
}

// The name takes 11 bytes whatever its length, so the type follows at a fixed place.
void putName(ByteWriter& header, const Field& field) {
    const std::size_t end = header.bytes.size() + longestName + 1;
    header.put(field.name);
    header.fillTo(end);
    header.put(field.type);
}

ByteWriter headerOfVersion2(const NewTable& table, const std::vector<Field>& fields) {
    // This header has a fixed size: 8 bytes at the start, 32 fields of 16 bytes and the byte that
    // ends the list, 8 + 512 + 1 = 521. The records begin there even if the table has few columns.
    constexpr std::size_t length = 521;
    const VX_DATETIME today = currentDateTime();
    ByteWriter header;
    header.put(std::uint8_t{2}, static_cast<std::uint16_t>(table.rowCount));
    // The order is month, day, year here, but year, month, day in version 3. Months are counted
    // from 0 in VX_DATETIME, so 1 is added.
    header.put(static_cast<std::uint8_t>(today.month + 1), today.day, static_cast<std::uint8_t>(today.year % 100));
    header.put(static_cast<std::uint16_t>(recordLength(fields)));
    for (const Field& field : fields) {
        putName(header, field);
        header.put(static_cast<std::uint8_t>(field.length), std::uint16_t{0},
                   static_cast<std::uint8_t>(field.decimals));
    }
    header.put(endOfHeader);
    header.fillTo(length);
    return header;
}

ByteWriter headerOfVersion3(const NewTable& table, const std::vector<Field>& fields) {
    const VX_DATETIME today = currentDateTime();
    constexpr std::size_t fixedSize = 32, codePageAt = 29, fieldSize = 32;
    ByteWriter header;
    header.put(std::uint8_t{3});
    header.put(static_cast<std::uint8_t>(today.year), static_cast<std::uint8_t>(today.month + 1), today.day);
    header.put(static_cast<std::uint32_t>(table.rowCount));
    // The length of the whole header, which is where the records begin. With three fields it is 32
    // + 3 * 32 + 1 = 129.
    header.put(static_cast<std::uint16_t>(fixedSize + fieldSize * fields.size() + 1));
    header.put(static_cast<std::uint16_t>(recordLength(fields)));
    header.fillTo(codePageAt);
    header.put(dbaseLanguageOf(codePageNumber()));
    header.fillTo(fixedSize);
    for (const Field& field : fields) {
        const std::size_t end = header.bytes.size() + fieldSize;
        putName(header, field);
        header.put(std::uint32_t{0}, static_cast<std::uint8_t>(field.length),
                   static_cast<std::uint8_t>(field.decimals));
        header.fillTo(end);
    }
    header.put(endOfHeader);
    return header;
}

// Writes a decimal with as many digits after the point as fit. Returns an empty text if even the digits before the
// point don't fit.
std::string decimalWithin(const VX_DECIMAL& value, int length) {
    // Starts with all digits and drops one at a time; a scale for which rescaled() returns nothing
    // is skipped. In 5 characters, 123.456 needs 7 with three places and 6 with two, so one place
    // is used.
    for (int scale = scaleOf(value); scale >= 0; --scale)
        if (const auto shorter = rescaled(value, scale))
            if (std::string text = decimalText(*shorter); text.size() <= static_cast<std::size_t>(length)) return text;
    return {};
}

// Writes a number with as many digits as fit.
std::string numberWithin(double value, int length) {
    std::string text = numberText(value);
    // The general format can change to an exponent, so large numbers fit too. With one digit a
    // number takes at most 7 characters, as in -1e-300, which is less than the 11 or 20 of a
    // number field.
    for (int digits = 17; text.size() > static_cast<std::size_t>(length) && digits > 0; --digits) {
        char shorter[64];
        const auto end = std::to_chars(shorter, shorter + sizeof shorter, value, std::chars_format::general, digits);
        text.assign(shorter, end.ptr);
    }
    return text;
}

// The header is written first and not changed later, so its row count comes from the NewTable and
// add() must be called that many times. finish() comes last and adds the byte that ends the file.
class DbaseFile final : public TableFile {
public:
    DbaseFile(const NewTable& table, std::vector<Field> fields, const ByteWriter& header,
              std::unique_ptr<OutputFile> file)
        : columns_(table.columns), fields_(std::move(fields)), file_(std::move(file)) {
        file_->write(header.bytes);
    }

    bool add(std::span<const DatabaseValue> row) override {
        // A space in the first byte means that the record is not deleted. The assignment also
        // clears the previous record.
        record_ = ' ';
        for (std::size_t column = 0; column < row.size(); ++column)
            append(fields_[column], row[column], columns_[column].type);
        return file_->write(std::as_bytes(std::span(record_)));
    }

    bool finish() override {
        record_ = endOfFile;
        return file_->write(std::as_bytes(std::span(record_))) && file_->finish();
    }

private:
    // Adds exactly `field.length` bytes to the record. Nothing separates the values, so one byte
    // more or less would shift all values after it.
    void append(const Field& field, const DatabaseValue& value, DatabaseType type) {
        std::string text;
        // A value in which numberIn() finds no number takes the other branch, even in a number
        // field.
        if (const auto number = numberIn(value, type); field.type == 'N' && number) {
            const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value);
            // A decimal is first shortened from its exact digits. The double is used for it only
            // if not even the digits before the point fit.
            text = decimal ? decimalWithin(*decimal, field.length) : numberText(*number);
            if (text.empty() || text.size() > static_cast<std::size_t>(field.length))
                text = numberWithin(*number, field.length);
            // Numbers are aligned to the right: 42 gets 9 spaces before it in a field of 11. The
            // text must not be longer than the field here, or the subtraction would wrap around.
            text.insert(0, static_cast<std::size_t>(field.length) - text.size(), ' ');
        } else {
            text_.clear();
            appendNeutral(text_, value, type);
            // The hyphens must go before the text is cut to the 8 bytes of the field: 2024-05-17
            // becomes 20240517.
            if (field.type == 'D') std::erase(text_, u'-');
            text = encodeWithin(static_cast<std::size_t>(field.length), text_);
        }
        text.resize(field.length, ' ');
        record_ += text;
    }

    // Both lists have the same order, so one index finds a column and its field.
    const std::vector<TableColumn> columns_;
    const std::vector<Field> fields_;
    const std::unique_ptr<OutputFile> file_;
    std::string record_;
    std::u16string text_;
};

std::unique_ptr<TableFile> create(const NewTable& table, bool isVersion2) {
    std::vector<Field> fields = fieldsFor(table, !isVersion2);
    // This is checked before the file is opened, so a table that is too wide leaves an old file as
    // it is. 258 texts of 254 bytes make 65533 bytes and fit; 259 don't.
    if (recordLength(fields) > longestRecord) return nullptr;
    const ByteWriter header = isVersion2 ? headerOfVersion2(table, fields) : headerOfVersion3(table, fields);
    std::unique_ptr<OutputFile> file = OutputFile::replace(table.path);
    return file ? std::make_unique<DbaseFile>(table, std::move(fields), header, std::move(file)) : nullptr;
}

}  // namespace

std::unique_ptr<TableFile> createDbase2Table(const NewTable& table) { return create(table, true); }
std::unique_ptr<TableFile> createDbase3Table(const NewTable& table) { return create(table, false); }
