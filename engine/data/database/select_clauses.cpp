// Adds conditions and a sort order to the select of a definition. The user enters them in query mode, for example.
#include "engine/data/database/select.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <initializer_list>

namespace {

// The words with which the parts of a select statement begin, if it is written in the notation of definitions.
constexpr std::u16string_view where = u"WHERE(", order = u"ORDER(", group = u"GROUP(", having = u"HAVING(",
                              arguments = u"ARG(", column = u"COLUMN(", compute = u"COMPUTE(", nest = u"NEST";

bool standsAt(std::u16string_view select, std::size_t at, std::u16string_view word) {
    return sameName(select.substr(at, word.size()), word);
}

std::size_t endOfQuoted(std::u16string_view select, std::size_t at) {  // the position after the closing quotation mark
    for (++at; at < select.size() && select[at] != u'"'; ++at)
        if (select[at] == u'~') ++at;
    return std::min(at + 1, select.size());
}

// The position after the next group in parentheses.
std::size_t endOfGroup(std::u16string_view select, std::size_t at) {
    int depth = 0;
    while (at < select.size()) {
        if (select[at] == u'"') {
            at = endOfQuoted(select, at);
            continue;
        }
        if (select[at] == u'(') ++depth;
        if (select[at++] == u')' && --depth <= 0) return at;
    }
    return at;
}

// The next clause that begins with one of the words, or the end of the text. Skips nested selects.
std::size_t findClause(std::u16string_view select, std::size_t from, std::initializer_list<std::u16string_view> words) {
    for (std::size_t at = from; at < select.size();) {
        if (select[at] == u'"') {
            at = endOfQuoted(select, at);
        } else if (standsAt(select, at, nest)) {
            at = endOfGroup(select, at);
        } else if (std::ranges::any_of(words, [&](std::u16string_view word) { return standsAt(select, at, word); })) {
            return at;
        } else {
            ++at;
        }
    }
    return select.size();
}

bool isAt(std::u16string_view select, std::size_t at, std::initializer_list<std::u16string_view> words) {
    return std::ranges::any_of(words, [&](std::u16string_view word) { return standsAt(select, at, word); });
}

// Searches backwards from a position for the n-th closing parenthesis, where 1 is the nearest one. Returns its
// position, or 0 if there are fewer.
std::size_t closingBefore(std::u16string_view select, std::size_t place, int n) {
    while (place > 0 && (select[--place] != u')' || --n > 0)) continue;
    return place;
}

// Puts parentheses around conditions that are joined by OR, before another one is added with AND. The parentheses
// become part of the expressions in these conditions.
void encloseAlternatives(std::u16string& select, std::size_t first) {
    bool hasAlternatives = false;
    for (std::size_t at = first; (at = findClause(select, at, {u"LOGIC"})) < select.size();) {
        const std::size_t value = std::min(select.find(u'"', at), select.size());
        at = endOfQuoted(select, value);
        hasAlternatives |= sameName(trimmed(select.substr(value, at - value), u'"'), u"or");
    }
    const std::size_t last = select.find_last_not_of(u' ');
    const std::size_t expression = select.find(u'"', findClause(select, first, {u"EXP1"}));
    if (!hasAlternatives || select[last] != u'"' || expression == noPlace) return;
    select.insert(last, 1, u')');
    select.insert(expression + 1, 1, u'(');
}

std::u16string joinConditions(std::u16string_view select, std::size_t firstWhere, std::u16string_view criteria) {
    const std::size_t place = findClause(select, firstWhere + 1, {order, group, having, arguments});
    const bool isBehindSelect = place == select.size() || isAt(select, place, {order, arguments});
    std::u16string joined(select.substr(0, closingBefore(select, place, isBehindSelect ? 2 : 1)));
    encloseAlternatives(joined, firstWhere);
    (joined += u" LOGIC = \"and\") ") += criteria;
    if (isBehindSelect) joined += u')';
    if (place < select.size()) (joined += u' ') += select.substr(place);
    return joined;
}

std::u16string insertConditions(std::u16string_view select, std::u16string_view criteria) {
    std::size_t lastColumn = 0;
    for (std::size_t at = 0; (at = findClause(select, at, {column, compute})) < select.size(); ++at) lastColumn = at;
    std::size_t place = findClause(select, lastColumn + 1, {order, group, having, arguments});
    if (!isAt(select, place, {group, having})) {
        const std::u16string_view end = withoutTrailing(select.substr(0, place));
        const auto closing = static_cast<int>(end.size() - withoutTrailing(end, u')').size());
        place = closingBefore(select, place, place == select.size() && closing > 2 ? closing - 1 : 1);
    }
    std::u16string joined(select.substr(0, place));
    ((joined += u' ') += criteria) += u' ';
    return joined += select.substr(place);
}

// SQL

std::u16string addSqlCriteria(std::u16string_view select, std::u16string_view criteria) {
    const std::size_t place = placeForWhere(select), condition = findKeyword(select, u"where");
    std::u16string joined(select.substr(0, place));
    if (condition == noPlace) {
        joined += u" where ";
    } else {
        constexpr std::size_t ofWord = 5;
        if (findKeyword(joined, u"or", condition) != noPlace) {
            joined.insert(condition + ofWord, u" (");
            joined += u')';
        }
        joined += u" and ";
    }
    joined += criteria;
    if (place < select.size()) (joined += u' ') += select.substr(place);
    return joined;
}

}  // namespace

std::u16string selectAddCriteria(std::u16string_view select, std::u16string_view criteria) {
    if (criteria.empty()) return std::u16string(select);
    if (!isSelectNotation(select)) return addSqlCriteria(select, criteria);
    const std::size_t firstWhere = findClause(select, 0, {where});
    return firstWhere < select.size() ? joinConditions(select, firstWhere, criteria)
                                      : insertConditions(select, criteria);
}

std::u16string selectAddSort(std::u16string_view select, std::u16string_view sort) {
    if (sort.empty()) return std::u16string(select);
    if (isSelectNotation(select)) {
        const std::size_t place = findClause(select, 0, {order});
        std::u16string sorted(select.substr(0, place));
        if (place == select.size()) sorted += u' ';
        return sorted += sort;
    }
    const auto [begin, end] = placeForOrder(select);
    std::u16string sorted(select.substr(0, begin));
    if (begin == end) (sorted = withoutTrailing(sorted)) += u" order by ";
    sorted += sort;
    if (end < select.size() && isLetter(select[end])) sorted += u' ';
    return sorted += select.substr(end);
}
