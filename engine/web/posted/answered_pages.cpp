#include "engine/web/posted/answered_pages.h"

#include "platform/values/encryption.h"
#include "platform/values/number_text.h"

#include <deque>
#include <mutex>
#include <unordered_map>

namespace {

template <class Known>
class LastOnes {
public:
    explicit LastOnes(std::size_t most) : most_(most) {}

    std::optional<Known> of(const std::u16string& name) {
        const std::lock_guard guard(lock_);
        const auto found = all_.find(name);
        return found == all_.end() ? std::nullopt : std::optional(found->second.known);
    }
    void note(const std::u16string& name, Known known, std::size_t size = 1) {
        const std::lock_guard guard(lock_);
        const auto [noted, isNew] = all_.try_emplace(name);
        if (isNew) order_.push_back(name);
        size_ += size - noted->second.size;
        noted->second = {std::move(known), size};
        for (; size_ > most_ && order_.size() > 1; order_.pop_front())
            size_ -= all_.extract(order_.front()).mapped().size;
    }

private:
    struct Noted {
        Known known;
        std::size_t size = 0;
    };
    const std::size_t most_;
    std::size_t size_ = 0;
    std::mutex lock_;
    std::unordered_map<std::u16string, Noted> all_;
    std::deque<std::u16string> order_;
};
// For each of the last pages, the rows that were stored with a new key when the page was sent back. The oldest pages
// are forgotten when there are more than 100,000 rows in all. Each page counts as one more row, and so do every 100
// characters of its texts.
LastOnes<std::vector<StoredRow>> storedRows(100'000);
LastOnes<Answer> answers(10'000);

}  // namespace

std::u16string fingerprintOfValues(const std::vector<VX_HTML_CHANGE>& fromPage, int pageRow) {
    std::u16string values;
    for (const VX_HTML_CHANGE& change : fromPage) {
        if (change.pageRow != pageRow) continue;
        // Begin with VX_HTML_CHANGE::turn, which tells apart the new rows that the user has entered in the same
        // position. If this number came after the values, it could be taken for a part of their texts.
        if (change.turn > 0) (values += decimalText(change.turn)) += u'#';
        for (const VX_HTML_VALUE& value : change.values)
            ((values += decimalText(value.column)) += value.text.given() ? u"='" : u"-'") += value.text.view();
    }
    constexpr std::size_t enough = 16;
    // A hash with a key, because there may be passwords among the values.
    return signatureOf(contextKey(), values).substr(0, enough);
}

std::optional<std::vector<StoredRow>> rowsStoredFrom(const std::u16string& page) { return storedRows.of(page); }
void noteStoredRows(const std::u16string& page, std::vector<StoredRow> rows) {
    constexpr std::size_t usualLength = 100;  // characters that need about as much memory as a row
    std::size_t letters = 0;
    for (const StoredRow& row : rows)
        for (const auto& [column, value] : row.key)
            if (const Text* const text = std::get_if<Text>(&value)) letters += text->size();
    const std::size_t size = 1 + rows.size() + letters / usualLength;
    storedRows.note(page, std::move(rows), size);
}

std::optional<Answer> lastAnswerTo(const std::u16string& visitor) { return answers.of(visitor); }
void noteAnswer(const std::u16string& visitor, Answer answer) { answers.note(visitor, std::move(answer)); }
