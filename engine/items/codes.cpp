#include "engine/items/codes.h"

#include "engine/compiler/code_table.h"
#include "engine/expr/value_text.h"
#include "engine/items/state.h"
#include "engine/items/typed_text.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Columns without values that are still edited through a table: it is empty.
bool hasEmptyTable(const VX_GOB_COLUMN& object) {
    return byStyle(
        object.edit, [](const EditField& style) { return style.codeTable; },
        [](const EditMask& style) { return style.codeTable; }, [](const InkEdit&) { return true; },
        [](const DropDownEdit&) { return true; }, [](const MarkEdit&) { return true; });
}

Text meaningOf(const VX_COLUMN_DESC& column, std::u16string_view stored) {
    const auto value = holdsTexts(column.type) ? std::nullopt : readTypedText(stored, column);
    return value && !isNull(*value) ? vxValueToPlainText(*value, column.type) : Text();
}

std::shared_ptr<Codes> makeCodes(const VX_COLUMN_DESC& column) {
    const auto* object = as<VX_GOB_COLUMN>(column.shownBy);
    if (!column.values.given() && !(object && hasEmptyTable(*object))) return nullptr;
    auto codes = std::make_shared<Codes>();
    for (const CodeEntry& code : readCodeTable(column.values))
        codes->add({Text(code.shown), Text(code.stored)}, meaningOf(column, code.stored));
    return codes;
}

// A stroke ends an entry, and two are one within it.
bool endsOpen(std::u16string_view table) {
    const std::size_t last = table.find_last_not_of(u'/');
    return !table.empty() && (table.size() - 1 - (last == table.npos ? -1 : last)) % 2 == 0;
}

Text joined(std::u16string_view table, std::u16string_view code) {
    const bool isOpen = endsOpen(table);
    return Text::written(table.size() + isOpen + code.size(), [&](char16_t* to) {
        char16_t* end = std::ranges::copy(table, to).out;
        if (isOpen) *end++ = u'/';
        return std::ranges::copy(code, end).out - to;
    });
}

}  // namespace

bool isNullWord(std::u16string_view text) { return isWord(text, "null!"); }

void Codes::add(Entry entry, const Text& meaning) {
    const std::size_t place = entries_.size();
    const Entry& added = entries_.emplace_back(std::move(entry));  // its texts stay where they are
    const bool isNewValue = byStored_.try_emplace(added.stored, place).second;
    const bool isNewText = byShown_.try_emplace(added.shown, place).second;
    if (meaning.given()) byMeaning_.try_emplace(meaning, place);
    if (isNewValue && isNewText) choices_.push_back(added);
}

const Codes::Entry* Codes::storing(std::u16string_view value) const {
    const auto found = byStored_.find(value);
    return found == byStored_.end() ? nullptr : &entries_[found->second];
}

const Codes::Entry* Codes::meaning(const Text& value) const {
    const auto found = byMeaning_.find(value);
    return found == byMeaning_.end() ? nullptr : &entries_[found->second];
}

const Codes::Entry* Codes::showing(std::u16string_view text) const {
    const auto found = byShown_.find(text);
    return found == byShown_.end() ? nullptr : &entries_[found->second];
}

const Codes* codesOf(VX_INSTANCE& instance, int column) {
    if (!instance.table || !instance.table->hasColumn(column)) return nullptr;
    const VX_COLUMN_DESC& described = instance.table->column(column);
    if (!described.values.given() && !described.shownBy) return nullptr;
    KeptCodes& kept = itemsState(instance).codes[column];
    if (!kept.isMade || !kept.source.sharesWith(described.values) || !described.values.given()) {
        kept = {true, described.values, makeCodes(described)};
    }
    return kept.codes.get();
}

const Codes::Entry* codeFor(const Codes& codes, const Value& value, ColumnType type) {
    if (isNull(value)) return codes.storing(nullWord);
    const Text plain = vxValueToPlainText(value, type);
    const Codes::Entry* entry = codes.meaning(plain);
    return entry ? entry : codes.storing(plain);
}

void setCode(VX_INSTANCE& instance, int column, int place, const Codes::Entry& entry) {
    const Codes* const codes = codesOf(instance, column);
    Text& values = instance.table->column(column).values;
    // What lies beside a stroke or the end of the text may read another way there.
    const bool isPlain =
        !values.view().ends_with(u'\t') && !entry.stored.empty() && !entry.shown.view().starts_with(u'/');
    if (!codes || !isPlain || place <= static_cast<int>(codes->entries().size())) {
        values = Text(withCode(values, place, {std::u16string(entry.shown), std::u16string(entry.stored)}));
        return;
    }
    std::u16string code;
    appendCode(code, entry.shown, entry.stored);
    values = joined(values, code);
    KeptCodes& kept = itemsState(instance).codes[column];
    kept.codes->add(entry, meaningOf(instance.table->column(column), entry.stored));
    kept.source = values;
}
