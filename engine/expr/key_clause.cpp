#include "engine/expr/key_clause.h"

#include "engine/expr/symbols.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

bool beginsName(char16_t character) { return character > 127 || isLetter(character); }
bool isOfName(char16_t character) { return character > 127 || isInName(character); }

bool beginsReference(std::u16string_view text) {
    return text.size() >= 2 && text[0] == u':' && (text[1] == u'#' || beginsName(text[1]));
}

int columnNamed(VX_INSTANCE& instance, std::u16string_view name) {
    int column = 0;
    if (name.empty() || !isDigit(name.front())) {
        column = findColumn(symbolsOf(instance), name);
    } else {
        for (const char16_t digit : name) {
            if (!isDigit(digit) || column > instance.table->columnCount()) return 0;
            column = 10 * column + (digit - u'0');
        }
    }
    return instance.table->hasColumn(column) ? column : 0;
}

std::size_t lengthOfSql(std::u16string_view text) {
    if (text.front() == u'\'') return std::min(text.find(u'\'', 1), text.size() - 1) + 1;
    return text.starts_with(u"::") ? 2 : 1;  // "::" is a cast, not a reference
}

}  // namespace

std::vector<KeyClausePart> partsOfKeyClause(VX_INSTANCE& instance, std::u16string_view clause) {
    std::vector<KeyClausePart> parts;
    while (!clause.empty()) {
        if (beginsReference(clause)) {
            clause.remove_prefix(clause[1] == u'#' ? 2 : 1);
            const std::u16string_view name =
                clause.substr(0, std::ranges::find_if_not(clause, isOfName) - clause.begin());
            parts.push_back({name, true, columnNamed(instance, name)});
            clause.remove_prefix(name.size());
            continue;
        }
        std::size_t length = 0;
        while (length < clause.size() && !beginsReference(clause.substr(length)))
            length += lengthOfSql(clause.substr(length));
        parts.push_back({clause.substr(0, length)});
        clause.remove_prefix(length);
    }
    return parts;
}
