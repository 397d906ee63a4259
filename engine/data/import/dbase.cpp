// Files of dBASE II and III. Each value is a text in a record of fixed length. Some files say in which code page their
// texts are encoded. Otherwise the texts are in UTF-8, or in the code page of the engine.
#include "engine/data/import/import.h"
#include "platform/settings/regional.h"
#include "platform/tables/dbase_languages.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <string>
#include <string_view>

namespace {

constexpr char endOfFields = 0x0D, endOfFile = 0x1A, deleted = '*';

class CVX_ImportDataDBF final : public CVX_ImportData {
public:
    explicit CVX_ImportDataDBF(const ImportPlace& place) : place_(place) {}

    Status Open() override {
        if (place_.source != ImportSource::file) return Status::badRange;
        file_.open(toUtf8(place_.name), std::ios::binary);
        if (!file_) return Status::noFile;
        char version = 0;
        if (!file_.get(version)) return Status::fileDamaged;
        constexpr char isVersion2 = 2, isVersion3 = 3, hasMemos = static_cast<char>(0x83);
        if (version != isVersion2 && version != isVersion3 && version != hasMemos) return Status::noDbaseFile;
        const bool isSound = version == isVersion2 ? readHeader2() : readHeader3();
        return isSound && fieldsFit() ? Status::ok : Status::fileDamaged;
    }

    Status NextRow(ImportedRow& row) override {
        do {
            file_.read(record_.data(), static_cast<std::streamsize>(record_.size()));
            const std::streamsize read = file_.gcount();
            if (!file_.bad() && (read == 0 || record_[0] == endOfFile)) return Status::noMoreRows;
            if (read < static_cast<std::streamsize>(record_.size())) return Status::fileDamaged;
        } while (record_[0] == deleted);
        row.clear();
        std::size_t at = 1;  // after the mark for deleted records
        for (const Field& field : fields_) {
            row.push_back({valueOf(field, std::string_view(record_).substr(at, field.length))});
            at += field.length;
        }
        return Status::ok;
    }

    NumberForm numbers() const override { return NumberForm::neutral; }

private:
    struct Field {
        char type;
        std::size_t length;
    };

    template <std::size_t size>
    bool read(std::array<char, size>& bytes) {
        return static_cast<bool>(file_.read(bytes.data(), size));
    }
    template <std::size_t size>
    static std::size_t numberAt(const std::array<char, size>& bytes, std::size_t at) {
        return static_cast<unsigned char>(bytes[at]) + 256U * static_cast<unsigned char>(bytes[at + 1]);
    }
    static Field fieldIn(char type, char length) { return {type, static_cast<unsigned char>(length)}; }

    // This version of the header always has space for 32 fields.
    bool readHeader2() {
        std::array<char, 7> header;
        if (!read(header)) return false;
        record_.resize(numberAt(header, 5));
        bool isOver = false;
        for (int i = 0; i < 32; ++i) {
            std::array<char, 16> field;
            if (!read(field)) return false;
            isOver |= field[0] == endOfFields;
            if (!isOver) fields_.push_back(fieldIn(field[11], field[12]));
        }
        return static_cast<bool>(file_.ignore());
    }

    bool readHeader3() {
        std::array<char, 31> header;
        if (!read(header)) return false;
        codePage_ = codePageOfDbase(header[28]);
        record_.resize(numberAt(header, 9));
        constexpr std::size_t maxFields = 2048;
        for (char first = 0; file_.get(first) && fields_.size() <= maxFields;) {
            if (first == endOfFields) {  // some programs store data of their own after this character
                const std::size_t length = numberAt(header, 7), known = 32 + 32 * fields_.size() + 1;
                if (length > known) file_.ignore(static_cast<std::streamsize>(length - known));
                return true;
            }
            std::array<char, 31> field;
            if (!read(field)) return false;
            fields_.push_back(fieldIn(field[10], field[15]));
        }
        return false;
    }

    bool fieldsFit() const {
        std::size_t length = 1;
        for (const Field& field : fields_) length += field.length;
        return length <= record_.size();
    }

    Text valueOf(const Field& field, std::string_view bytes) const {
        if (field.type == 'D') return dateIn(bytes);
        if (field.type != 'C' && field.type != 'N' && field.type != 'L') return Text(u"");
        const std::u16string text = decoded(bytes.substr(0, bytes.find('\0')));
        return Text(field.type == 'C' ? withoutTrailing(text) : trimmed(text));
    }

    // If the file does not name a code page, tries UTF-8 first. A text that is not valid in UTF-8 is in the code page
    // of the engine.
    std::u16string decoded(std::string_view bytes) const {
        if (codePage_ == 0) {
            // The field may end in the middle of a character.
            const std::string_view whole = withoutCutCharacter(bytes);
            const bool hasOthers = std::ranges::any_of(whole, [](char byte) { return (byte & 0x80) != 0; });
            DecodedText text = decodeText(hasOthers ? whole : bytes, Encoding::utf8);
            if (text.complete) return std::move(text.text);
        }
        return decodeCodePage(bytes, codePage_);
    }

    // Converts YYYYMMDD to a date in the order of the region, in which it will be parsed.
    static Text dateIn(std::string_view bytes) {
        if (bytes.size() < 8 || bytes.substr(0, 4) == "    ") return Text(u"");
        const auto part = [&](std::size_t at) {
            const std::string_view digits = bytes.substr(at, 2);
            return std::string(digits == "  " ? "01" : digits);
        };
        const std::string year(bytes.substr(0, 4)), month = part(4), day = part(6);
        switch (regionalSettings().dateOrder) {
            case DateOrder::dayMonthYear:
                return fromUtf8(day + '/' + month + '/' + year);
            case DateOrder::yearMonthDay:
                return fromUtf8(year + '/' + month + '/' + day);
            default:
                return fromUtf8(month + '/' + day + '/' + year);
        }
    }

    const ImportPlace place_;
    std::ifstream file_;
    std::vector<Field> fields_;
    std::string record_;
    int codePage_ = 0;
};

}  // namespace

std::unique_ptr<CVX_ImportData> newDbaseImporter(const ImportPlace& place) {
    return std::make_unique<CVX_ImportDataDBF>(place);
}
