// Fuzz test for functions that search an SQL text. If they return a view of a part, such as the name of a table, this
// view must not reach beyond the text. If they return the position for a new clause, this position is not in a comment
// or a string. If a text is written into a statement, the database returns the same text. Definitions can contain
// selects in a notation of their own: each of them becomes an SQL statement or is refused.
#include "platform/db/db.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"

#include "tests/platform/db/sql_cases.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>
#include <vector>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

namespace {

void require(bool holds) {
    if (!holds) std::abort();
}

Database& database() {
    static const std::shared_ptr<Database> only = Database::connect({.vendor = u"SQLite", .database = u":memory:"});
    return *only;
}

void checkSql(const std::u16string& sql) {
    const auto isWithin = [&](std::u16string_view part) {
        return part.empty() || (part.data() >= sql.data() && part.data() + part.size() <= sql.data() + sql.size());
    };
    for (int column = 1; column < 4; ++column) require(isWithin(selectListExpression(sql, column)));
    for (const auto& [name, alias] : selectedTables(sql)) require(isWithin(name) && !name.empty() && isWithin(alias));
    mayChangeData(sql);
    procedureCall(sql);
    require(hasPlaceholders(sql) == hasPlaceholders(onOneLine(sql)));

    const SqlRange order = placeForOrder(sql);
    require(order.begin <= order.end && order.end <= sql.size());
    const std::size_t place = placeForWhere(sql);
    require(place <= sql.size());
    const bool isClosed =
        findKeyword(sql + u"\n zzz", u"zzz", sql.size()) != noPlace && findKeyword(sql + u"\n zzz", u"zzz") != noPlace;
    if (isClosed) require(findKeyword(std::u16string(sql).insert(place, u" 0 zzz "), u"zzz") != noPlace);
}

void checkNames(const std::u16string& text) {
    const auto parts = nameParts(text);
    if (!parts) return;
    std::u16string quoted;
    for (const std::u16string& part : *parts) quoted += (quoted.empty() ? u"" : u".") + quotedWith(part, u'"');
    require(nameParts(quoted) == parts);
}

void checkLiteral(const std::u16string& text) {
    DatabaseRequest request(database());
    request.prepare(u"select " + database().literal({DatabaseType::text, Text(text)}));
    request.execute();
    RowBlock rows;
    require(request.fetch(rows) && rows.rowCount() == 1 && rows.columnCount() == 1 && rows.text(0, 0) == text);
}

void checkNotation(const std::u16string& text) {
    try {
        require(selectNotationToSql(text, database()).starts_with(u"SELECT "));
    } catch (const DatabaseError&) {
        // refused
    }
}

constexpr const char16_t* words[] = {
    u" select ",
    u" distinct ",
    u" all ",
    u" top 5 ",
    u" top (5) ",
    u" from t ",
    u" where a = 1 ",
    u" group by ",
    u" having ",
    u" order by ",
    u" limit 5 ",
    u" offset 5 ",
    u" for update ",
    u" union ",
    u" except ",
    u" join u on ",
    u" as b ",
    u" \"b c\" ",
    u" [b c] ",
    u" 'it''s' ",
    u" is null ",
    u" case when ",
    u" end ",
    u", ",
    u" (select ",
    u") ",
    u"; ",
    u"?",
    u"* ",
    u" /* from */ ",
    u" -- from\r\n ",
    u" distinct from ",
    u"exec p ",
    u"execute ",
    u"2 use proc ",
    u" into u ",
    u" insert into ",
    u" with u as (",
    u".",
    u" delete ",
    u" UNION ALL ",
    uR"( TABLE(NAME="t") )",
    uR"( COLUMN(NAME="a") )",
    uR"( LOGIC="and" )",
    u" NEST=(",
    uR"( WHERE(EXP1="a" OP="=" EXP2="1" LOGIC="or") )",
    uR"( HAVING(EXP1="a" OP="=" EXP2="1") )",
    uR"( GROUP(NAME="a") )",
    uR"( ORDER(NAME="a" ASC=no) )",
    uR"( COMPUTE(NAME="a + 1") )",
};

std::vector<std::u16string_view> knownTexts() {
    std::vector<std::u16string_view> texts(std::begin(words), std::end(words));
    texts.insert(texts.end(), std::begin(placesForWhere), std::end(placesForWhere));
    texts.insert(texts.end(), std::begin(unreadableNotations), std::end(unreadableNotations));
    for (const auto& known : notationCases) texts.emplace_back(known.notation);
    return texts;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::u16string text(data, data + size);
    checkSql(text);
    checkNames(text);
    checkLiteral(text);
    checkNotation(text);
    return 0;
}

// Sometimes inserts a test case or an SQL word somewhere into the text.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned int seed) {
    static const std::vector<std::u16string_view>& known = *new std::vector(knownTexts());
    std::minstd_rand random(seed);
    const std::u16string_view source = random() % 3 == 0 ? known[random() % known.size()] : std::u16string_view();
    if (source.empty() || size + source.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    const std::size_t at = random() % (size + 1);
    std::memmove(data + at + source.size(), data + at, size - at);
    for (std::size_t i = 0; i < source.size(); ++i) data[at + i] = static_cast<std::uint8_t>(source[i]);
    return size + source.size();
}
