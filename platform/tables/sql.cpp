// Writes an INSERT for each row. If a database is given, names and values are written as this database needs them.
#include "platform/db/db.h"
#include "platform/db/sql_text.h"
#include "platform/tables/formats.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// As names, these words have to be in quotes, at least in some databases.
constexpr std::u16string_view reservedWords[] = {
    u"all",    u"and",    u"any",     u"as",         u"asc",    u"between", u"by",       u"case",
    u"check",  u"column", u"create",  u"default",    u"delete", u"desc",    u"distinct", u"drop",
    u"else",   u"exists", u"foreign", u"from",       u"grant",  u"group",   u"having",   u"in",
    u"insert", u"into",   u"is",      u"join",       u"like",   u"not",     u"null",     u"on",
    u"or",     u"order",  u"primary", u"references", u"select", u"set",     u"table",    u"then",
    u"to",     u"union",  u"unique",  u"update",     u"values", u"when",    u"where",    u"with"};

std::u16string standardName(const Text& name) {
    const auto parts = nameParts(name);
    if (!parts) return quotedWith(name, u'"');
    const auto isReserved = [](const std::u16string& part) {
        return std::ranges::any_of(reservedWords, [&](std::u16string_view word) { return sameName(part, word); });
    };
    if (std::ranges::none_of(*parts, isReserved)) return std::u16string(name);  // including quotes that it already has
    // If the name already has quotes, put all parts into quotes, because some may need them.
    const bool hasQuotes = name.view().find_first_of(u"\"`") != std::u16string_view::npos;
    std::u16string quoted;
    for (const std::u16string& part : *parts) {
        if (!quoted.empty()) quoted += u'.';
        quoted += hasQuotes || isReserved(part) ? quotedWith(part, u'"') : part;
    }
    return quoted;
}

class SqlFile final : public TableFile {
public:
    SqlFile(const NewTable& table, std::unique_ptr<EncodedFile> file)
        : columns_(table.columns), database_(table.database), file_(std::move(file)) {
        insert_ = u"INSERT INTO " + quotedName(table.name) + u" (";
        for (const TableColumn& column : columns_) {
            if (&column != &columns_.front()) insert_ += u", ";
            insert_ += quotedName(column.name);
        }
        insert_ += u") VALUES (";
    }

    bool add(std::span<const DatabaseValue> row) override {
        statement_ = insert_;
        for (std::size_t column = 0; column < row.size(); ++column) {
            if (column > 0) statement_ += u", ";
            appendLiteral(row[column], columns_[column]);
        }
        statement_ += u");\r\n";
        return file_->write(statement_);
    }

    bool finish() override { return file_->finish(); }

private:
    std::u16string quotedName(const Text& name) const {
        return database_ ? database_->quotedName(name) : standardName(name);
    }

    // Writes a value. Dates and times are written as texts, which databases accept for columns with dates or times.
    // ODBC drivers have a notation of their own for them, but the programs that run these files don't know it.
    void appendLiteral(const DatabaseValue& value, const TableColumn& column) {
        if (database_ && !std::holds_alternative<VX_DATETIME>(value)) {
            const DatabaseParameter parameter = {column.type, value};
            statement_ += column.takesNumbers ? database_->literal(parameter) : database_->literalForColumn(parameter);
        } else if (std::holds_alternative<std::monostate>(value)) {
            statement_ += u"NULL";
        } else if (const Text* text = std::get_if<Text>(&value)) {
            statement_ += quotedWith(*text, u'\'');
        } else {
            const std::u16string_view quote = std::holds_alternative<VX_DATETIME>(value) ? u"'" : u"";
            statement_ += quote;
            appendNeutral(statement_, value, column.type);
            statement_ += quote;
        }
    }

    const std::vector<TableColumn> columns_;
    const Database* const database_;
    const std::unique_ptr<EncodedFile> file_;
    std::u16string insert_, statement_;
};

}  // namespace

std::unique_ptr<TableFile> createSqlTable(const NewTable& table) {
    std::unique_ptr<EncodedFile> file = EncodedFile::replace(table.path, table.encoding);
    return file ? std::make_unique<SqlFile>(table, std::move(file)) : nullptr;
}
