#include "engine/items/codes.h"

#include "engine/compiler/code_table.h"
#include "engine/items/state.h"
#include "engine/model/column_object.h"
#include "platform/text/unicode.h"

namespace {

// Columns without values that are still edited through a table: it is empty.
bool hasEmptyTable(const VX_GOB_COLUMN& object) {
    return byStyle(
        object.edit, [](const EditField& style) { return style.codeTable; },
        [](const EditMask& style) { return style.codeTable; }, [](const InkEdit&) { return true; },
        [](const DropDownEdit&) { return true; }, [](const MarkEdit&) { return true; });
}

std::shared_ptr<const Codes> makeCodes(const VX_COLUMN_DESC& column) {
    const auto* object = as<VX_GOB_COLUMN>(column.shownBy);
    if (!column.values.given() && !(object && hasEmptyTable(*object))) return nullptr;
    std::vector<Codes::Entry> entries;
    for (const CodeEntry& code : readCodeTable(column.values)) entries.push_back({Text(code.shown), Text(code.stored)});
    return std::make_shared<Codes>(std::move(entries));
}

}  // namespace

bool isNullWord(std::u16string_view text) { return isWord(text, "null!"); }

Codes::Codes(std::vector<Entry> entries) : entries_(std::move(entries)) {
    for (std::size_t i = 0; i < entries_.size(); ++i) {
        byStored_.try_emplace(entries_[i].stored, i);
        byShown_.try_emplace(entries_[i].shown, i);
    }
    for (const Entry& entry : entries_)
        if (showing(entry.shown) == &entry && storing(entry.stored) == &entry) choices_.push_back(entry);
}

const Codes::Entry* Codes::storing(std::u16string_view value) const {
    const auto found = byStored_.find(value);
    return found == byStored_.end() ? nullptr : &entries_[found->second];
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
