/*
 * Connects the columns that a database describes for a statement with those of a report, mainly by
 * position. One direction makes a new table from the description, with types from a fixed list and
 * unique names. The other walks an existing table and the description side by side, which gives
 * the bindings that a retrieve sets before it fetches rows. Large objects need extra care, because
 * a select can leave them out. No state is kept between calls, but matching can change the table
 * it is given.
 */
#include "engine/data/database/result.h"

#include "engine/data/database/retrieve.h"
#include "engine/model/column_types.h"
#include "engine/rows/rows.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <unordered_set>

namespace {

// Several database types become text columns, so the column type does not show which one was
// described. Code that must recognize long text, such as matchColumns(), looks at the described
// type instead.
constexpr struct {
    DatabaseType described;
    ColumnType column;
} columnTypes[] = {
    {DatabaseType::text, ColumnType::text},
    {DatabaseType::longText, ColumnType::text},
    {DatabaseType::unknown, ColumnType::text},
    {DatabaseType::number, ColumnType::number},
    {DatabaseType::real, ColumnType::real},
    {DatabaseType::wholeNumber, ColumnType::wholeNumber},
    {DatabaseType::unsignedNumber, ColumnType::unsignedNumber},
    {DatabaseType::decimal, ColumnType::decimal},
    {DatabaseType::date, ColumnType::date},
    {DatabaseType::time, ColumnType::time},
    {DatabaseType::datetime, ColumnType::datetime},
    {DatabaseType::timestamp, ColumnType::timestamp},
    {DatabaseType::blob, ColumnType::blob},
};

// A name for the column, without that of its table.
std::u16string usableName(std::u16string_view described, int number) {
    // Without a dot, rfind() returns npos, and adding 1 wraps it to 0, so the whole name stays.
    // "count(t.id)" gives "id)", which then becomes "id_".
    const std::u16string_view own = described.substr(described.rfind(u'.') + 1);
    if (own.empty()) {
        std::u16string name = u"column_0000";
        // Writes the digits from the right over the zeros, so column 12 becomes "column_0012".
        for (std::size_t at = name.size(); number > 0; number /= 10)
            name[--at] = static_cast<char16_t>(u'0' + number % 10);
        return name;
    }
    return nameForDefinition(own);
}

}  // namespace

std::u16string nameForDefinition(std::u16string_view described) {
    std::u16string name(described);
    if (!isLetter(name.front())) name.front() = u'c';
    for (char16_t& c : name)
        if (!isLetter(c) && !isDigit(c) && c != u'_' && c != u'$') c = u'_';
    // Must come before the comparison, so that "COLUMN" also becomes "column_c".
    makeLowerCase(name);
    return name == u"column" ? u"column_c" : name;
}

std::vector<ResultColumn> describeStatement(Database& database, const std::u16string& statement) {
    DatabaseRequest request(database);
    if (procedureCall(statement)) {
        request.executeProcedure(statement);
        return request.describe();
    }
    request.prepare(statement);
    // Some databases know the type of a computed column only if there is a row. To find out, the statement is executed,
    // so it must not change data.
    return mayChangeData(statement) ? request.describe() : request.describeFully();
}

ColumnType columnTypeFor(DatabaseType described) {
    const auto* row =
        std::ranges::find(columnTypes, described, &std::remove_cvref_t<decltype(*columnTypes)>::described);
    return row->column;
}

std::u16string nameOfTable(std::u16string_view written, const std::vector<ResultColumn>& described) {
    for (const ResultColumn& column : described) {
        const std::u16string table(column.table), full = std::u16string(column.schema) + u'.' + table;
        // The result has a schema only if `written` matches the name with its schema. The first
        // column that matches decides.
        if (sameName(written, table)) return table;
        if (sameName(written, full)) return full;
    }
    return std::u16string(written);
}

ResultBinding bindingFor(const VX_COLUMN_DESC& column) {
    // A decimal column without decimal places is not rounded. The definition may have been made from a column for which
    // the database reports no number of decimal places. The values can then have some.
    const bool isRounded = column.type != ColumnType::decimal || column.decimalPlaces > 0;
    return {fetchedAs(column.type), column.decimalPlaces, column.isKey, isRounded};
}

std::optional<MatchedColumns> matchColumns(VX_TABLE& table, const std::vector<ResultColumn>& described) {
    MatchedColumns matched;
    auto result = described.begin();
    // `result` moves on only when a column uses it up. For the columns a, a computed one, a
    // picture and b, the result "a, b" gives two bindings and the numbers 1 and 4.
    for (int number = 1; number <= table.columnCount(); ++number) {
        VX_COLUMN_DESC& column = table.column(number);
        if (column.compute || column.isDestroyed) continue;
        if (isLargeObject(column.type)) {  // the select may contain it, but its values are read separately
            const bool isSelected = result != described.end() &&
                                    (result->type == DatabaseType::blob || sameName(result->name, column.databaseName));
            if (isSelected) {
                // The empty binding keeps the bindings in step with the result columns. The
                // column's number is not added to `columns`, because no value is fetched for it
                // here.
                matched.bindings.emplace_back();
                ++result;
            }
            continue;
        }
        // Returns std::nullopt, not an empty match. Result columns that are left over after the
        // loop are no failure, and they get no binding.
        if (result == described.end() || !canFetchAs(*result, fetchedAs(column.type))) return {};
        if (result->type == DatabaseType::longText) column.isInWhereClause = false;
        matched.bindings.push_back(bindingFor(column));
        matched.columns.push_back(number);
        ++result;
    }
    return matched;
}

std::vector<int> placesInSelect(const VX_TABLE& table, std::u16string_view sql) {
    const auto isRetrieved = [](const VX_COLUMN_DESC& column) { return !column.compute && !column.isDestroyed; };
    const auto count = static_cast<int>(std::ranges::count_if(table.columns, isRetrieved));
    // True if the select list has at least one expression for each retrieved column.
    const bool hasEnough = !selectListExpression(sql, count).empty();
    int last = 0;
    const auto isLeftOut = [&](const VX_COLUMN_DESC& column) {
        if (!isLargeObject(column.type)) return false;
        // Looks at the next free position. `last` is captured by reference, so the answer depends
        // on the columns placed so far, and the columns must be checked in order.
        const std::u16string_view expression = selectListExpression(sql, last + 1);
        const auto selected = nameParts(expression);
        const auto isSelected = [&](const VX_COLUMN_DESC& each) {
            const auto name = nameParts(each.databaseName);
            // Compares only the last parts, so "t.photo" matches "photo". An expression that is
            // not a plain name matches no column.
            return selected && name && sameName(selected->back(), name->back());
        };
        // The expression is empty if the column comes from "*".
        if (expression.empty() || isSelected(column)) return false;
        // Even a select with enough columns can leave this one out, because the report may ignore some of the others.
        // Then the select has another column of the report in this position.
        return !hasEnough || std::ranges::any_of(table.columns, [&](const VX_COLUMN_DESC& each) {
            return !isLargeObject(each.type) && isSelected(each);
        });
    };
    std::vector<int> places(table.columns.size() + 1);
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        // For the columns a, photo and b, "select a, b from t" has no third expression. Position 2
        // is b, so photo is left out and keeps 0, and b gets 2. With "*", they get 1, 2 and 3.
        if (isRetrieved(column) && !isLeftOut(column)) places[number] = ++last;
    }
    return places;
}

void vxExecProcedureNumbered(DatabaseRequest& request, const SqlStatement& call) {
    // Text that procedureCall() does not recognize gets "1 " in front, which asks for the first
    // result set.
    const std::u16string_view firstResult = procedureCall(call.text) ? u"" : u"1 ";
    request.executeProcedure(std::u16string(firstResult) + call.text, call.values);
}

std::unique_ptr<VX_TABLE> vxBuildTableFromResult(const VX_TABLE& current, const std::vector<ResultColumn>& described,
                                                 const std::vector<Text>& names) {
    auto table = std::make_unique<VX_TABLE>();
    table->dataSource = current.dataSource;
    table->sql = current.sql;
    table->arguments = current.arguments;
    std::unordered_set<std::u16string> usedNames;
    int clashes = 0;
    for (const ResultColumn& result : described) {
        VX_COLUMN_DESC& column = table->columns.emplace_back();
        const int number = table->columnCount();
        std::u16string name = usableName(result.name, number);
        // If the counts differ, none of the given names is used. Given names are taken unchanged,
        // apart from the suffix for duplicates.
        if (names.size() == described.size()) name = names[number - 1].view();
        const std::u16string base = name;
        // insert() both tests and reserves the name. Each try starts from `base`, so suffixes do
        // not pile up. The counter is shared by all names: id, id, name, name become id, id_1,
        // name, name_2.
        while (!usedNames.insert(name).second) {
            name = base + u'_';
            appendNumber(name, ++clashes);
        }
        column.name = Text(name);
        column.databaseName = result.name;
        column.type = columnTypeFor(result.type);
        column.length = result.length;
        column.decimalPlaces = result.scale;
    }
    return table;
}
