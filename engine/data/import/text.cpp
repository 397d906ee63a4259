// Reads lines of values that are separated by a TAB or a comma. A value in quotes can contain separators, line ends and
// doubled quotes. But spreadsheets also write texts that only begin with a quote, which is then part of the text.
#include "engine/data/import/import.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <string>

namespace {

class CVX_ImportDataTXT final : public CVX_ImportData {
public:
    explicit CVX_ImportDataTXT(const ImportPlace& place)
        : place_(place), separator_(place.format == ImportFormat::csv ? u',' : u'\t') {}

    Status Open() override {
        if (place_.source == ImportSource::file) {
            file_ = std::make_unique<TextFile>(toUtf8(place_.name));
            return file_->isOpen() ? Status::ok : Status::noSource;
        }
        const Text text = place_.source == ImportSource::clipboard ? clipboardText() : place_.name;
        if (!text.given()) return Status::noSource;
        text_ = text.view();
        if (text_.starts_with(u'\uFEFF')) at_ = 1;
        return Status::ok;
    }

    Status NextRow(ImportedRow& row) override {
        for (;;) {
            const std::size_t start = at_;
            row.clear();
            const bool isRow = readLine(row);
            if (at_ < text_.size()) return Status::ok;
            if (readMore(start)) continue;
            if (isDamaged_) return Status::fileDamaged;  // it is not certain that the line is complete
            return isRow ? Status::ok : Status::noMoreRows;
        }
    }

    // Users copy and save texts as they see them, such as 1.500 for fifteen hundred if a point separates thousands.
    // Files with commas can have either form of numbers: most programs write a decimal point in every region, but
    // spreadsheets use the format of the region.
    NumberForm numbers() const override {
        const bool isForPeople = place_.source == ImportSource::clipboard || place_.format == ImportFormat::text;
        return isForPeople ? NumberForm::typed : NumberForm::exchanged;
    }

private:
    // Reads more of the file, because the line may continue there. Returns false if the end of the file was already
    // known. Otherwise the line must be parsed again, even if nothing more came, because readQuoted() needs to know the
    // end. Each time, the text gets twice as long, so that a long line does not take forever.
    bool readMore(std::size_t start) {
        if (!file_) return false;
        text_.erase(0, start);
        at_ = 0;
        const std::size_t before = text_.size();
        while (file_ && text_.size() <= 2 * before) {
            const TextFile::Outcome outcome = file_->read(text_);
            isDamaged_ = outcome == TextFile::Outcome::failed;
            if (outcome != TextFile::Outcome::more) file_.reset();
        }
        return true;
    }

    bool isAtLineEnd() const { return at_ == text_.size() || text_[at_] == u'\r' || text_[at_] == u'\n'; }

    bool readLine(ImportedRow& row) {
        if (at_ == text_.size()) return false;
        while (!isAtLineEnd()) {
            row.push_back({text_[at_] == u'"' ? readQuoted() : readPlain()});
            if (!isAtLineEnd()) ++at_;  // skips the separator
        }
        if (at_ < text_.size() && text_[at_++] == u'\r' && at_ < text_.size() && text_[at_] == u'\n') ++at_;
        return true;
    }

    Text readPlain() {
        const char16_t ends[] = {separator_, u'\r', u'\n'};
        const std::size_t start = at_;
        at_ = std::min(text_.size(), text_.find_first_of({ends, std::size(ends)}, start));
        return Text(std::u16string_view(text_).substr(start, at_ - start));
    }

    Text readQuoted() {
        std::u16string value;
        for (std::size_t at = at_ + 1; at < text_.size(); ++at) {
            const bool isClosed = text_[at] == u'"' && (++at == text_.size() || text_[at] != u'"');
            if (isClosed && at < text_.size() && text_[at] != separator_ && text_[at] != u'\r' && text_[at] != u'\n')
                return readPlain();
            if (isClosed) {
                at_ = at;
                return Text(value);
            }
            value += text_[at];
        }
        if (!file_ && !isDamaged_) return readPlain();
        at_ = text_.size();  // the closing quote may be in the part that is still to be read, or that cannot be read
        return {};
    }

    const ImportPlace place_;
    const char16_t separator_;
    std::unique_ptr<TextFile> file_;  // null if there is nothing more to read from a file
    std::u16string text_;
    std::size_t at_ = 0;
    bool isDamaged_ = false;
};

}  // namespace

std::unique_ptr<CVX_ImportData> newTextImporter(const ImportPlace& place) {
    return std::make_unique<CVX_ImportDataTXT>(place);
}
