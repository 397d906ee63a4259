#include "engine/export/save_rows.h"

#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/rows/database_value.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <filesystem>
#include <unordered_map>

namespace {

bool isWritten(const VX_COLUMN_DESC& column) {
    return !column.isDestroyed && column.type != ColumnType::timestamp && !isLargeObject(column.type);
}

// Returns the name that the column has in the database, without the table. For a column that is not from the database,
// returns the name that the report gives it. Quotes are normally kept only for SQL, where the name may need them.
Text nameOf(const VX_COLUMN_DESC& column, int number, TableFormat format) {
    const Text& name = column.databaseName.empty() ? column.name : column.databaseName;
    if (name.empty()) return Text(u"col_" + decimalText(number));
    const auto parts = nameParts(name);
    if (!parts) return Text(name.view().substr(name.view().rfind(u'.') + 1));
    const char16_t end = name.view().back();
    const bool hasQuotes = end == u'"' || end == u'`' || end == u']';
    return Text(hasQuotes && format == TableFormat::sql ? quotedWith(parts->back(), u'"') : parts->back());
}

// Renames columns if several have the same name, as in joined tables. They get the names that they have in the report.
void tellApart(std::vector<TableColumn>& columns, const std::vector<Text>& ownNames) {
    for (bool changes = true; changes;) {  // repeat, because a name from the report may equal that of another column
        std::unordered_map<Text, int> uses;
        for (const TableColumn& column : columns) ++uses[lowerCase(column.name)];
        changes = false;
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (uses[lowerCase(columns[i].name)] == 1 || ownNames[i].empty() || columns[i].name == ownNames[i])
                continue;
            columns[i].name = ownNames[i];
            changes = true;
        }
    }
}

NewTable describe(VX_INSTANCE& instance, const SaveTask& task, TableFormat format, std::vector<int>& numbers) {
    const VX_TABLE& table = *instance.table;
    NewTable described{.path = task.path,
                       .rowCount = instance.rows.set->count(),
                       .hasHeaders = task.hasHeaders,
                       .encoding = task.encoding,
                       .name = table.updateTable};
    if (described.name.empty()) described.name = fromUtf8(std::filesystem::path(task.path).stem().string());
    std::vector<Text> ownNames;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        if (!isWritten(column)) continue;
        numbers.push_back(number);
        described.columns.push_back(
            {nameOf(column, number, format), fetchedAs(column.type), column.length, column.decimalPlaces});
        ownNames.push_back(column.name);
    }
    tellApart(described.columns, ownNames);
    return described;
}

// Finds out which columns take numbers. Reports have numbers for boolean columns, and not every database converts them.
void findTruthValues(Database& database, NewTable& described) {
    try {
        for (const DeclaredColumn& declared : database.tableColumns(described.name))
            for (TableColumn& column : described.columns) {
                const auto parts = nameParts(column.name);
                if (parts && sameName(parts->back(), declared.name)) column.takesNumbers = declared.takesNumbers;
            }
    } catch (const DatabaseError& error) {
        // The table could not be described, so `takesNumbers` stays true, and boolean columns get numbers without
        // quotes, too. Most databases accept that.
        logFailure("describing the table of a file", error);
    }
}

// Whether all characters of the texts can be written. Only a code page may lack some of them.
class KeptLetters {
public:
    explicit KeptLetters(Encoding encoding) : isCodePage_(encoding == Encoding::codePage) {}

    void add(std::u16string_view text) {
        if (isCodePage_ && areAll_) areAll_ = encodeText(text).complete;
    }
    void add(std::span<const DatabaseValue> row) {
        for (const DatabaseValue& value : row)
            if (const Text* text = std::get_if<Text>(&value)) add(*text);
    }
    bool areAll() const { return areAll_; }

private:
    const bool isCodePage_;
    bool areAll_ = true;
};

}  // namespace

Expected<int> saveRows(VX_INSTANCE& instance, const SaveTask& task, TableFormat format) {
    bringRowsUpToDate(instance);
    std::vector<int> numbers;
    NewTable described = describe(instance, task, format, numbers);
    if (numbers.empty()) return Status::failed;
    const std::shared_ptr<Database> database = connectionOf(instance).transaction;
    described.database = database.get();
    if (database && format == TableFormat::sql) findTruthValues(*database, described);

    const std::unique_ptr<TableFile> file = createTable(format, described);
    if (!file) {
        if (!hasRoomFor(format, described)) instance.messageText = vxFormatMessage(MessageName::tooLargeForFormat);
        return Status::failed;
    }
    const RowSet& rows = *instance.rows.set;
    KeptLetters letters(encodingIn(format, described));
    for (const TableColumn& column : described.columns) letters.add(column.name);
    std::vector<DatabaseValue> values(numbers.size());
    for (const RowId row : rows.rows()) {
        for (std::size_t i = 0; i < numbers.size(); ++i) values[i] = databaseValue(rows.value(row, numbers[i]));
        letters.add(values);
        if (!file->add(values)) return Status::failed;
    }
    if (!file->finish()) return Status::failed;
    if (!letters.areAll()) instance.messageText = vxFormatMessage(MessageName::lettersLost);
    return rows.count();
}
