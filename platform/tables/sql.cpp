// An INSERT for each row. Without a database to ask, names and values are written as standard SQL has them.
#include "platform/db/db.h"
#include "platform/db/sql_text.h"
#include "platform/tables/formats.h"

namespace {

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
            appendLiteral(row[column], columns_[column].type);
        }
        statement_ += u");\r\n";
        return file_->write(statement_);
    }

    bool finish() override { return file_->finish(); }

private:
    std::u16string quotedName(const Text& name) const {
        if (database_) return database_->quotedName(name);
        return nameParts(name) ? std::u16string(name) : quotedWith(name, u'"');
    }

    void appendLiteral(const DatabaseValue& value, DatabaseType type) {
        if (database_) {
            statement_ += database_->literal({type, value});
        } else if (std::holds_alternative<std::monostate>(value)) {
            statement_ += u"NULL";
        } else if (const Text* text = std::get_if<Text>(&value)) {
            statement_ += quotedWith(*text, u'\'');
        } else {
            const std::u16string_view quote = std::holds_alternative<VX_DATETIME>(value) ? u"'" : u"";
            statement_ += quote;
            appendNeutral(statement_, value, type);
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
