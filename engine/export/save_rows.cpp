#include "engine/export/save_rows.h"

#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/model/column_types.h"
#include "engine/rows/database_value.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <filesystem>

namespace {

bool isWritten(const VX_COLUMN_DESC& column) {
    return !column.isDestroyed && column.type != ColumnType::timestamp && !isLargeObject(column.type);
}

// As the database calls it, without the table in front.
Text nameOf(const VX_COLUMN_DESC& column, int number) {
    const Text& name = column.databaseName.empty() ? column.name : column.databaseName;
    if (name.empty()) return Text(u"col_" + decimalText(number));
    return Text(name.view().substr(name.view().rfind(u'.') + 1));
}

NewTable describe(VX_INSTANCE& instance, const SaveTask& task, std::vector<int>& numbers) {
    const VX_TABLE& table = *instance.table;
    NewTable described{.path = task.path,
                       .rowCount = instance.rows.set->count(),
                       .hasHeaders = task.hasHeaders,
                       .encoding = task.encoding,
                       .name = table.updateTable};
    if (described.name.empty()) described.name = fromUtf8(std::filesystem::path(task.path).stem().string());
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        if (!isWritten(column)) continue;
        numbers.push_back(number);
        described.columns.push_back(
            {nameOf(column, number), fetchedAs(column.type), column.length, column.decimalPlaces});
    }
    return described;
}

}  // namespace

Expected<int> saveRows(VX_INSTANCE& instance, const SaveTask& task, TableFormat format) {
    bringRowsUpToDate(instance);
    std::vector<int> numbers;
    NewTable described = describe(instance, task, numbers);
    if (numbers.empty()) return Status::failed;
    const std::shared_ptr<Database> database = retrieveState(instance).transaction;
    described.database = database.get();

    const std::unique_ptr<TableFile> file = createTable(format, described);
    if (!file) return Status::failed;
    const RowSet& rows = *instance.rows.set;
    std::vector<DatabaseValue> values(numbers.size());
    for (const RowId row : rows.rows()) {
        for (std::size_t i = 0; i < numbers.size(); ++i) values[i] = databaseValue(rows.value(row, numbers[i]));
        if (!file->add(values)) return Status::failed;
    }
    return file->finish() ? Expected(rows.count()) : Status::failed;
}
