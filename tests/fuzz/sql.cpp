// What is read from SQL lies within it, a clause lands where the database reads it, and a text written into a statement
// comes back as that text. A select notation becomes a select or is refused.
#include "platform/db/db.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"

#include "tests/platform/db/sql_cases.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>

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
    for (const std::u16string_view table : selectedTables(sql)) require(isWithin(table) && !table.empty());
    mayChangeData(sql);
    procedureCall(sql);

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

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::u16string text(data, data + size);
    checkSql(text);
    checkNames(text);
    checkLiteral(text);
    checkNotation(text);
    return 0;
}

// Now and then puts one of the known cases somewhere into the text: they are the seeds.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned int seed) {
    std::minstd_rand random(seed);
    const std::size_t known = random() % (4 * (std::size(notationCases) + std::size(placesForWhere)));
    std::u16string_view source;
    if (known < std::size(notationCases))
        source = notationCases[known].notation;
    else if (known - std::size(notationCases) < std::size(placesForWhere))
        source = placesForWhere[known - std::size(notationCases)];
    if (source.empty() || size + source.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    const std::size_t at = random() % (size + 1);
    std::memmove(data + at + source.size(), data + at, size - at);
    for (std::size_t i = 0; i < source.size(); ++i) data[at + i] = static_cast<std::uint8_t>(source[i]);
    return size + source.size();
}
