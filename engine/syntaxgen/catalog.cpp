#include "engine/syntaxgen/catalog.h"

#include "engine/data/retrieve_statement.h"
#include "engine/syntaxgen/edit_style.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

std::u16string key(std::u16string_view name) { return std::u16string(lowerCase(Text(name)).view()); }

}  // namespace

Catalog::Catalog(Database& database, bool forCriteria) : database_(database), forCriteria_(forCriteria) {
    try {
        exists_ = !database.primaryKey(u"orvex_columns").empty() && !database.primaryKey(u"orvex_edit_styles").empty();
    } catch (const DatabaseError&) {}  // nobody has to have one
}

const Catalog::Entries& Catalog::entriesOf(std::u16string_view table) {
    const auto [known, isNew] = tables_.try_emplace(key(table));
    try {
        if (isNew && exists_) read(table, known->second);
    } catch (const DatabaseError&) { exists_ = false; }  // it has other columns
    return known->second;
}

bool Catalog::isKey(const std::u16string& table, std::u16string_view column) {
    if (table.empty()) return false;
    const auto [known, isNew] = keys_.try_emplace(table);
    if (isNew) known->second = database_.primaryKey(quotedWith(table, u'"'));
    return std::ranges::any_of(known->second, [&](const Text& name) { return sameName(name, column); });
}

void Catalog::read(std::u16string_view table, Entries& entries) {
    SqlStatement statement;
    statement.text =
        u"select c.column_name, c.heading, c.label, c.format, c.initial, c.validation, c.message, s.attributes, "
        u"s.codes "
        u"from orvex_columns c left join orvex_edit_styles s on s.name = c.edit_style where c.table_name = ";
    statement.add(database_, databaseValue(ColumnType::text, Text(table)));
    DatabaseRequest request(database_);
    request.prepare(statement.text);
    constexpr std::size_t columns = 9;
    request.bindResults(std::vector<ResultBinding>(columns, {.type = DatabaseType::text}));
    statement.execute(request);
    for (RowBlock rows; request.fetch(rows);)
        for (int row = 0; row < rows.rowCount(); ++row) {
            const auto text = [&](int column) {
                return rows.isNull(column, row) ? Text() : Text(rows.text(column, row));
            };
            entries[key(text(0))] = {text(1), text(2), text(3), text(4), text(5), text(6), text(7), text(8)};
        }
}

void Catalog::apply(GeneratedColumn& column, std::u16string_view table, std::u16string_view name, bool isRenamed) {
    const Entries& entries = entriesOf(table);
    const auto found = entries.find(key(name));
    if (found == entries.end()) return;
    const Entry& entry = found->second;
    if (!isRenamed && !entry.heading.empty()) column.heading = entry.heading.view();
    if (!isRenamed && !entry.label.empty()) column.label = entry.label.view();
    if (!entry.format.empty()) column.format = entry.format;
    column.stored.initial = entry.initial;
    column.stored.values = entry.codes;
    column.validation = Text(ruleAbout(entry.validation, column.stored.type));
    column.validationMessage = Text(ruleAbout(entry.message, ColumnType::text));
    column.editStyle = forCriteria_ ? styleForCriteria(entry.codes) : editStyleIn(entry.attributes);
}
