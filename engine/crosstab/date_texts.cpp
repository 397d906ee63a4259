#include "engine/crosstab/date_texts.h"

#include "engine/expr/symbols.h"
#include "engine/rows/rows.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <optional>

namespace {

// Nothing when a text is another value, or, unless any way will do, written in another way. A day has no time in any.
std::optional<std::vector<Value>> readAs(ColumnType type, const RowSet& rows, int column, bool inAnyWay) {
    std::vector<Value> values;
    bool isAnyGiven = false;
    for (const RowId row : rows.rows()) {
        Value& value = values.emplace_back();
        if (rows.isNull(row, column)) continue;
        const std::string text = toUtf8(rows.text(row, column));
        if (inAnyWay && text.empty()) continue;
        VX_DATETIME moment;
        if (!readDateTime(text, fetchedAs(type), moment)) return {};
        const bool isExact = !inAnyWay || type == ColumnType::date;
        if (isExact && dateTimeText(moment, fetchedAs(type)) != text) return {};
        if (type != ColumnType::time && !hasDate(moment)) return {};  // a time alone is a datetime, too
        value = moment;
        isAnyGiven = true;
    }
    return isAnyGiven || inAnyWay ? std::optional(std::move(values)) : std::nullopt;
}

void replaceValues(VX_INSTANCE& source, int column, ColumnType type, const std::vector<Value>& values) {
    RowSet& rows = *source.rows.set;
    rows.replaceColumn(column, type);
    source.table->column(column).type = type;
    auto value = values.begin();
    for (const RowId row : rows.rows()) rows.store(row, column, *value++);
}

bool writeDates(VX_INSTANCE& source, int column) {
    const RowSet& rows = *source.rows.set;
    const ColumnType type = rows.type(column);
    if (!holdsDatesOrTimes(type)) return false;
    std::vector<Value> values;
    for (const RowId row : rows.rows()) {
        Value& value = values.emplace_back();
        if (!rows.isNull(row, column)) value = fromUtf8(dateTimeText(rows.datetime(row, column), fetchedAs(type)));
    }
    replaceValues(source, column, ColumnType::text, values);
    return true;
}

}  // namespace

bool readDates(VX_INSTANCE& source, int column, DateTexts texts) {
    const RowSet& rows = *source.rows.set;
    if (rows.type(column) != ColumnType::text) return false;
    for (const ColumnType type : {ColumnType::date, ColumnType::datetime, ColumnType::time})
        if (const auto values = readAs(type, rows, column, texts != DateTexts::guessed)) {
            if (texts == DateTexts::asked && type != ColumnType::datetime) return false;
            replaceValues(source, column, type, *values);
            return true;
        }
    return false;
}

OtherDates::OtherDates(VX_INSTANCE& source, As as) : source_(source) {
    for (int column = 1; column <= source.table->columnCount(); ++column) {
        const ColumnType before = source.rows.set->type(column);
        if (as == As::dates ? readDates(source, column) : writeDates(source, column))
            changed_.emplace_back(column, before);
    }
    if (any()) vxBuildColumnNameTable(source);
}

OtherDates::~OtherDates() {
    for (const auto& [column, before] : changed_)
        holdsTexts(before) ? writeDates(source_, column) : readDates(source_, column);
    if (any()) vxBuildColumnNameTable(source_);
}
