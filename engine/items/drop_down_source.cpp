// Finds the choices of a cell: the texts of a code table, the rows of another report, or the ways to sort.
#include "engine/data/query/query_mode.h"
#include "engine/items/codes.h"
#include "engine/items/delegates.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/model/rich_text.h"

namespace {

class CodeSource final : public DropDownSource {
public:
    CodeSource(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const CodeTable& codes)
        : instance_(instance), column_(column), row_(row), codes_(codes) {}

    int count() const override { return static_cast<int>(codes_.choices().size()); }
    Entry entry(int number) const override {
        const auto& [shown, stored] = codes_.choices()[number];
        return {shown, isNullWord(stored) ? Text() : stored};
    }
    Text shownFor(const Text& stored) const override {
        if (const CodeTable::Entry* entry = codes_.storing(stored.given() ? stored.view() : nullWord))
            return entry->shown;
        // The code table can contain the same value in another form than `stored`, for example "01" instead of "1".
        const bool isValue = !instance_.queryMode && stored.given();
        return isValue && stored == vxItemEditText(instance_, row_, column_).view()
                   ? vxItemDisplayText(instance_, row_, column_).text
                   : stored;
    }
    Text storedFor(const Text& shown) const override {
        const CodeTable::Entry* entry = codes_.showing(shown);
        if (!entry) return shown;
        return isNullWord(entry->stored) ? Text() : entry->stored;
    }

private:
    VX_INSTANCE& instance_;
    const VX_GOB_COLUMN& column_;
    const int row_;
    const CodeTable& codes_;
};

class ReportSource final : public DropDownSource {
public:
    ReportSource(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) : instance_(instance), column_(column) {}

    int count() const override {
        const VX_INSTANCE* list = report();
        return list && list->rows.set ? list->rows.set->count() : 0;
    }
    Entry entry(int number) const override {
        return {dropDownText(*report(), column_, DropDownColumn::shown, {number}),
                dropDownText(*report(), column_, DropDownColumn::stored, {number})};
    }
    Text shownFor(const Text& stored) const override {
        // Look for null, too, because the list may have a row for it.
        const ListedRow row = listedRow(instance_, column_, DropDownColumn::stored, stored);
        return row.exists() ? dropDownText(*report(), column_, DropDownColumn::shown, row) : stored;
    }
    Text storedFor(const Text& shown) const override { return vxDropDownDataOfText(instance_, column_, shown); }

private:
    VX_INSTANCE* report() const { return listReport(instance_, column_); }

    VX_INSTANCE& instance_;
    const VX_GOB_COLUMN& column_;
};

// The choices for sorting in query mode: the ways to sort by a column.
class SortSource final : public DropDownSource {
public:
    int count() const override { return static_cast<int>(choices_.size()); }
    Entry entry(int number) const override {
        const Text& choice = choices_[number];
        return {choice, choice};
    }
    Text shownFor(const Text& stored) const override { return stored; }
    Text storedFor(const Text& shown) const override { return shown; }

private:
    const std::vector<Text> choices_ = sortChoices();
};

}  // namespace

std::unique_ptr<DropDownSource> choicesOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    using Source = std::unique_ptr<DropDownSource>;
    if (isSortRow(instance, row)) return std::make_unique<SortSource>();
    const auto fromCodes = [&]() -> Source {
        const CodeTable* codes = codeTableOf(instance, column.column);
        return codes ? std::make_unique<CodeSource>(instance, column, row, *codes) : nullptr;
    };
    // If a column with radio buttons or a mask uses a code table, the user of a rich text report can type the texts of
    // this table.
    const bool isInText = instance.richTextView != nullptr;
    return byStyle(
        editOf(instance, column, row), [](const MarkEdit&) { return Source(); },
        [&](const RadioButtons&) { return isInText ? fromCodes() : Source(); },
        [&](const DropDownList&) { return fromCodes(); },
        [&](const DropDownOrvex&) -> Source { return std::make_unique<ReportSource>(instance, column); },
        [](const TypedEdit&) { return Source(); },
        [&](const EditMask& style) { return isInText && style.codeTable ? fromCodes() : Source(); },
        [&](const EditField& style) { return style.codeTable ? fromCodes() : Source(); });
}
