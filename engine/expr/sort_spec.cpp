/*
 * Turns a sort text into SortKeys. ColumnList tries the strict list of columns first, and if the
 * text as a whole does not fit, vxParseSortSpec() reads it again from the beginning as
 * expressions. Both ways make their column keys with vxCompileColumnKey(), and
 * vxTableSetSortKeys() replaces the caller's keys only after one of them has succeeded.
 */
#include "engine/expr/sort_spec.h"

#include "engine/expr/compile.h"
#include "engine/expr/parser.h"
#include "engine/expr/tree.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <optional>

namespace {

constexpr struct {
    std::string_view word;
    SortOrder order;
} orderWords[] = {
    {"a", SortOrder::ascending},       {"asc", SortOrder::ascending},      {"ascending", SortOrder::ascending},
    {"i", SortOrder::ascending},       {"ai", SortOrder::ascending},       {"d", SortOrder::descending},
    {"desc", SortOrder::descending},   {"di", SortOrder::descending},      {"descending", SortOrder::descending},
    {"s", SortOrder::ascendingByCode}, {"as", SortOrder::ascendingByCode}, {"ds", SortOrder::descendingByCode},
};

SortOrder takeOrder(Scanner& scanner) {
    for (const auto& [word, order] : orderWords)
        if (scanner.acceptWord(word)) return order;
    return SortOrder::ascending;
}

// A list of columns by number or name, each with A or D for the order: "2D, name A". After a number, this letter
// follows without a space.
class ColumnList {
public:
    ColumnList(const VX_SYMBOL_TABLE& symbols, std::u16string_view text) : symbols_(symbols), text_(text) {}

    std::optional<std::vector<SortKey>> keys() {  // std::nullopt if the text is not a list of columns with their order
        std::vector<SortKey> keys;
        // The separators are skipped before the test, so commas and spaces at the end add no key.
        // An empty text gives an empty list, not std::nullopt.
        while (skip(u" ,"), !text_.empty()) {
            const int column = isDigit(text_[0]) ? number() : name();
            const std::optional<SortOrder> order = letter();
            Attr key = vxCompileColumnKey(symbols_, column);
            if (!order || !key) return {};
            keys.push_back({std::move(key), *order});
        }
        return keys;
    }

private:
    // Five digits are at most 99999, so number() cannot overflow an int. Leading zeros count as
    // digits too.
    static constexpr std::size_t longestNumber = 5;

    void skip(std::u16string_view characters) {
        // If all characters are skipped, find_first_not_of() returns npos, and std::min turns that
        // into the whole length.
        text_.remove_prefix(std::min(text_.find_first_not_of(characters), text_.size()));
    }
    std::u16string_view take(bool (*belongs)(char16_t)) {
        const auto end = std::ranges::find_if_not(text_, belongs);
        const std::u16string_view taken(text_.begin(), end);
        text_.remove_prefix(taken.size());
        return taken;
    }
    int number() {
        const std::u16string_view digits = take(isDigit);
        int column = 0;
        // 0 is never the number of a column, because they count from 1.
        if (digits.size() > longestNumber) return column;
        for (const char16_t digit : digits) column = column * 10 + (digit - u'0');
        return column;
    }
    int name() {
        const std::u16string_view word = take(isInName);
        skip(u" ");
        return findColumn(symbols_, word);
    }
    std::optional<SortOrder> letter() {
        // The space stands for the end of the text, so a column without a letter is rejected. Only
        // one letter is taken: in "name asc", the rest "sc" is read as another name that has no
        // letter, and so the text is left to vxParseSortSpec().
        const char16_t letter = text_.empty() ? u' ' : text_[0];
        if (letter != u'A' && letter != u'a' && letter != u'D' && letter != u'd') return {};
        text_.remove_prefix(1);
        return letter == u'A' || letter == u'a' ? SortOrder::ascending : SortOrder::descending;
    }

    const VX_SYMBOL_TABLE& symbols_;
    std::u16string_view text_;
};

}  // namespace

bool vxTableSetSortKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText, VX_SORT_KEYS& keys) {
    std::optional<std::vector<SortKey>> read = ColumnList(symbols, sortText).keys();
    if (!read) {
        read = vxParseSortSpec(symbols, sortText);
        // An empty text does not get here, because ColumnList accepts it. No keys therefore means
        // that the first one could not be read.
        if (read->empty()) return false;
    }
    keys = {sortText, std::move(*read)};
    return true;
}

std::u16string_view unreadKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText) {
    std::u16string_view unread;
    if (!ColumnList(symbols, sortText).keys()) vxParseSortSpec(symbols, sortText, &unread);
    return unread;
}

std::vector<SortKey> vxParseSortSpec(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText,
                                     std::u16string_view* unread) {
    std::vector<SortKey> keys;
    Scanner scanner(sortText);
    try {
        for (;;) {
            const std::size_t start = scanner.peek().start;
            // Set before the key is parsed, so that `unread` already begins with this key if the
            // parser throws.
            if (unread) *unread = sortText.substr(start);
            ExprTree tree = ExprParser(symbols, scanner).expression();
            if (!tree || tree->result == ResultType::picture) return keys;
            Attr key = vxCompileColumnKey(symbols, tree->column);  // all ways to write a column give the same key
            // An expression such as price[1] names the same column but has another row offset. The
            // trees then differ, and the expression keeps its own tree and text.
            if (!key || !vxExprEqual(key->tree, tree))
                key = valueOfTree(std::move(tree), sortText.substr(start, scanner.position() - start));
            keys.push_back({std::move(key), takeOrder(scanner)});
            // The result is ignored, so the comma between two keys can be missing.
            scanner.accept(u',');
        }
    } catch (Mistake) { return keys; }  // the keys before the mistake are used
}
