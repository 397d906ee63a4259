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

// Whether a column begins with an empty code table if its definition contains no codes. This depends on its edit style.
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

bool hasTable(const VX_COLUMN_DESC& column) {
    const auto* object = as<VX_GOB_COLUMN>(column.shownBy);
    return column.values.given() || (object && hasEmptyTable(*object));
}

std::shared_ptr<CodeTable> makeCodes(const VX_COLUMN_DESC& column) {
    if (!hasTable(column)) return nullptr;
    auto codes = std::make_shared<CodeTable>();
    for (const CodeEntry& code : readCodeTable(column.values))
        codes->add({Text(code.shown), Text(code.stored)}, meaningOf(column, code.stored));
    return codes;
}

// Whether another entry can follow this text. A slash ends an entry, but two slashes are a slash within it. So an odd
// number of them has to be at the end, unless the text is empty.
bool isClosed(std::u16string_view table) {
    const std::size_t last = table.find_last_not_of(u'/');
    return table.empty() || (table.size() - (last == table.npos ? 0 : last + 1)) % 2 != 0;
}

Text joined(std::u16string_view table, std::u16string_view code) {
    return Text::written(table.size() + code.size(), [&](char16_t* to) {
        return std::ranges::copy(code, std::ranges::copy(table, to).out).out - to;
    });
}

}  // namespace

bool isNullWord(std::u16string_view text) { return isWord(text, "null!"); }

void CodeTable::add(Entry entry, const Text& meaning) {
    const std::size_t place = entries_.size();
    // The maps point to the characters of this entry. These stay where they are when the vector grows.
    const Entry& added = entries_.emplace_back(std::move(entry));
    const bool isNewValue = byStored_.try_emplace(added.stored, place).second;
    const bool isNewText = byShown_.try_emplace(added.shown, place).second;
    if (meaning.given()) byMeaning_.try_emplace(meaning, place);
    if (isNewValue && isNewText) choices_.push_back(added);
}

const CodeTable::Entry* CodeTable::storing(std::u16string_view value) const {
    const auto found = byStored_.find(value);
    return found == byStored_.end() ? nullptr : &entries_[found->second];
}

const CodeTable::Entry* CodeTable::meaning(const Text& value) const {
    const auto found = byMeaning_.find(value);
    return found == byMeaning_.end() ? nullptr : &entries_[found->second];
}

const CodeTable::Entry* CodeTable::showing(std::u16string_view text) const {
    const auto found = byShown_.find(text);
    return found == byShown_.end() ? nullptr : &entries_[found->second];
}

const CodeTable* codeTableOf(VX_INSTANCE& instance, int column) {
    if (!instance.table || !instance.table->hasColumn(column)) return nullptr;
    const VX_COLUMN_DESC& described = instance.table->column(column);
    if (!described.values.given() && !described.shownBy) return nullptr;
    KeptCodes& kept = itemsState(instance).codes[column];
    const bool isKnown = kept.isMade && kept.source.sharesWith(described.values);
    // The caller of an earlier call may still use the codes, so they stay until the column needs other codes.
    if (!isKnown || (!kept.isDropped && hasTable(described) != (kept.codes != nullptr)))
        kept = {.isMade = true, .source = described.values, .codes = makeCodes(described)};
    return kept.codes.get();
}

const CodeTable::Entry* codeFor(const CodeTable& codes, const Value& value, ColumnType type) {
    if (isNull(value)) return codes.storing(nullWord);
    const Text plain = vxValueToPlainText(value, type);
    const CodeTable::Entry* entry = codes.meaning(plain);
    if (!entry) entry = codes.storing(plain);
    return entry || plain.view() != u" " ? entry : codes.storing(u"");  // databases return an empty char(1) as a space
}

// Stores the entries, too, and not only their text in the definition. This text cannot express that an entry after the
// first one begins with a slash.
void setCodeEntry(VX_INSTANCE& instance, int column, int place, const CodeTable::Entry& entry) {
    const CodeTable* const before = codeTableOf(instance, column);
    VX_COLUMN_DESC& described = instance.table->column(column);
    KeptCodes& kept = itemsState(instance).codes[column];
    const int count = before ? static_cast<int>(before->entries().size()) : 0;
    std::u16string written;
    if (before && place > count && isClosed(described.values)) {
        appendCode(written, entry.shown, entry.stored);
        described.values = joined(described.values, written);
        kept.codes->add(entry, meaningOf(described, entry.stored));
    } else {
        std::vector<CodeTable::Entry> entries = before ? before->entries() : std::vector<CodeTable::Entry>();
        if (place > count)
            entries.push_back(entry);
        else
            entries[place - 1] = entry;
        kept.codes = std::make_shared<CodeTable>();
        for (const CodeTable::Entry& each : entries) {
            appendCode(written, each.shown, each.stored);
            kept.codes->add(each, meaningOf(described, each.stored));
        }
        described.values = Text(written);
    }
    kept.isMade = true;
    kept.isDropped = false;
    kept.source = described.values;
}

bool dropCodes(VX_INSTANCE& instance, int column) {
    if (!codeTableOf(instance, column)) return false;
    VX_COLUMN_DESC& described = instance.table->column(column);
    described.values = {};
    itemsState(instance).codes[column] = {.isMade = true, .isDropped = true};
    return true;
}
