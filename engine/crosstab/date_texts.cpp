#include "engine/crosstab/date_texts.h"

#include "engine/crosstab/crosstab.h"
#include "engine/expr/default_formats.h"
#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"
#include "engine/rows/rows.h"
#include "platform/db/stored_values.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace {

struct ColumnValues {
    ColumnType type = ColumnType::text;
    std::vector<Value> values;  // row by row
    bool areWrittenSo = false;  // all texts are written as the database writes dates itself: 2025-01-31 08:30:00
};

// Converts the texts of a column to dates. Returns std::nullopt if a text is not a date, or if some have a date and
// others only a time. Empty texts become null.
std::optional<ColumnValues> datesIn(const RowSet& rows, int column) {
    ColumnValues dates;
    bool haveDays = false, haveTimes = false, lackDays = false, areWrittenSo = true;
    for (const RowId row : rows.rows()) {
        Value& value = dates.values.emplace_back();
        if (rows.isNull(row, column)) continue;
        const std::string text = toUtf8(rows.text(row, column));
        areWrittenSo &= !text.empty();
        if (text.empty()) continue;
        VX_DATETIME moment;
        if (!readDateTime(text, DatabaseType::datetime, moment)) return {};
        areWrittenSo = areWrittenSo && dateTimeText(moment, DatabaseType::datetime) == text;
        (hasDate(moment) ? haveDays : lackDays) = true;
        haveTimes |= hasTime(moment);
        value = moment;
    }
    if (haveDays && lackDays) return {};
    // If all texts in the column are empty or null, haveDays, haveTimes and lackDays are false. Then the type is
    // datetime.
    const bool areDays = haveDays && !haveTimes;
    dates.type = lackDays ? ColumnType::time : areDays ? ColumnType::date : ColumnType::datetime;
    dates.areWrittenSo = areWrittenSo && (haveDays || lackDays);
    return dates;
}

ColumnValues textsOf(const RowSet& rows, int column) {
    ColumnValues texts;
    for (const RowId row : rows.rows()) {
        Value& value = texts.values.emplace_back();
        if (!rows.isNull(row, column))
            value = fromUtf8(dateTimeText(rows.datetime(row, column), fetchedAs(rows.type(column))));
    }
    return texts;
}

void store(VX_INSTANCE& source, int column, const ColumnValues& other) {
    RowSet& rows = *source.rows.set;
    source.table->column(column).type = other.type;
    auto value = other.values.begin();
    for (const RowId row : rows.rows()) rows.store(row, column, *value++);
    vxBuildColumnNameTable(source);
}

// Returns the hidden column with the converted values of a column: texts for dates, or dates for texts. Returns 0 if
// that is not possible, for example because a text is not a date.
int otherColumn(VX_INSTANCE& source, int column) {
    if (!source.crosstab || !source.crosstab->isSource) return 0;  // only the source of a crosstab gets further columns
    VX_TABLE& table = *source.table;
    RowSet& rows = *source.rows.set;
    OtherColumn& known = source.crosstab->otherColumns[column];
    if (std::exchange(known.rowCount, rows.count()) == rows.count()) return known.number;
    std::optional<ColumnValues> other;
    if (holdsTexts(rows.type(column))) other = datesIn(rows, column);
    if (holdsDatesOrTimes(rows.type(column))) other = textsOf(rows, column);
    if (!other) return known.number = 0;
    if (known.number > 0) {
        rows.replaceColumn(known.number, other->type);
    } else {
        VX_COLUMN_DESC description = table.column(column);
        description.isDestroyed = true;
        table.columns.push_back(std::move(description));
        rows.addColumn(other->type);
        known.number = table.columnCount();
    }
    store(source, known.number, *other);
    return known.number;
}

// Returns those columns in an expression whose values can be converted from texts to dates, or from dates to texts.
std::vector<int> columnsIn(VX_INSTANCE& source, const Text& text) {
    constexpr std::size_t most = 8;  // each of them doubles the number of ways to compile the expression
    std::vector<int> columns;
    for (Scanner scanner(text.view()); !scanner.atEnd();) {
        const std::u16string_view word = scanner.next().content;
        const int column = findColumn(symbolsOf(source), word.substr(0, word.find(u'.')));
        const bool isNew = column > 0 && std::ranges::find(columns, column) == columns.end();
        if (isNew && columns.size() < most && otherColumn(source, column) > 0) columns.push_back(column);
    }
    return columns;
}

CompiledExpr read(VX_INSTANCE& source, const Text& text, std::span<const int> others = {}) {
    VX_SYMBOL_TABLE& symbols = symbolsOf(source);
    for (const int column : others) {
        const int other = otherColumn(source, column);
        symbols.columnNumbers[symbols.column(column).name] = other;
        symbols.column(other).type = source.table->column(other).type;
    }
    CompiledExpr item = vxCompileExpr(symbols, text, Root::any, Written::expression);
    if (!others.empty()) vxBuildColumnNameTable(source);
    return item;
}

bool showsTexts(const Text& format) {
    const auto prepared = vxPrepareDisplayFormat(format, ColumnType::text);
    std::u16string one, other;
    if (prepared) prepared->formatText(u"1", one);
    if (prepared) prepared->formatText(u"2", other);
    return one != other;
}

// Whether an expression means the dates in a column, but a function gets them as texts. There are two cases.
// string(ordered, 'mmm') accepts any text, and then returns "mmm" for each of them. And functions such as date() cannot
// read a text that also has a time.
bool isMisread(VX_INSTANCE& source, const VX_EXPR_NODE& node) {
    const VX_EXPR_NODE* const text = node.operand(0);
    if (!text || text->kind != ExprKind::textColumn || source.table->column(text->column).isDestroyed) return false;
    const VX_EXPR_NODE* const format = node.operand(1);
    const bool isHidden = node.kind == ExprKind::textToText && format && format->kind == ExprKind::textLiteral &&
                          !showsTexts(format->text);
    const bool isPart = node.kind == ExprKind::textToDate || node.kind == ExprKind::textToTime;
    const int dates = isHidden || isPart ? otherColumn(source, text->column) : 0;
    return dates > 0 && (isHidden || source.table->column(dates).type == ColumnType::datetime);
}

bool isAsMeant(VX_INSTANCE& source, const Attr& item) {
    bool isMeant = bool(item);
    if (item)
        forEachNode(item->tree.get(), [&](const VX_EXPR_NODE& node) { isMeant = isMeant && !isMisread(source, node); });
    return isMeant;
}

std::vector<int> textsReadAsDates(VX_INSTANCE& source, const Attr& item) {
    std::vector<int> columns;
    if (!source.crosstab) return columns;
    for (const VX_EXPR_NODE* node : vxExprCollectColumnRefs(item))
        for (const auto& [column, other] : source.crosstab->otherColumns)
            if (node->column == other.number && holdsTexts(source.table->column(column).type))
                columns.push_back(column);
    return columns;
}

}  // namespace

CompiledExpr readItem(VX_INSTANCE& source, const Text& text) {
    CompiledExpr asItStands = read(source, text);
    if (isAsMeant(source, asItStands.value)) return asItStands;
    const std::vector<int> columns = columnsIn(source, text);
    for (int count = 1; count <= std::ssize(columns); ++count)
        for (unsigned way = 1; way < 1u << columns.size(); ++way) {
            if (std::popcount(way) != count) continue;
            std::vector<int> others;
            for (std::size_t i = 0; i < columns.size(); ++i)
                if (way >> i & 1) others.push_back(columns[i]);
            if (CompiledExpr item = read(source, text, others); isAsMeant(source, item.value)) return item;
        }
    return asItStands;
}

void readDatesAlike(VX_INSTANCE& source, std::vector<Attr>& columns, std::vector<Attr>& rows,
                    std::vector<Attr>& values) {
    std::vector<int> dates;
    bool canBeTexts = true;
    for (const std::vector<Attr>* items : {&columns, &rows, &values})
        for (const Attr& item : *items) {
            const std::vector<int> found = textsReadAsDates(source, item);
            canBeTexts = canBeTexts && (found.empty() || read(source, item->source).value);
            dates.insert(dates.end(), found.begin(), found.end());
        }
    if (dates.empty()) return;
    const VX_EXPR_NODE& heading = *columns[0]->tree;
    if (!canBeTexts && columns.size() == 1 && heading.kind == ExprKind::textColumn &&
        otherColumn(source, heading.column) > 0 && datesIn(*source.rows.set, heading.column)->areWrittenSo)
        dates.push_back(heading.column);
    for (std::vector<Attr>* items : {&columns, &rows, &values})
        for (Attr& item : *items)
            if (const Attr alike = read(source, item->source, dates).value; isAsMeant(source, alike)) item = alike;
}

Attr withDatesConverted(VX_INSTANCE& source, const Attr& item) {
    const int column = item->tree->column;
    const bool isAsItCame = formOf(item->tree->kind) == ExprForm::column && !source.table->column(column).isDestroyed;
    return isAsItCame && otherColumn(source, column) > 0 ? read(source, item->source, {&column, 1}).value : item;
}

void takeWrittenDates(VX_INSTANCE& source, int column) {
    const std::optional<ColumnValues> dates = datesIn(*source.rows.set, column);
    if (!dates || !dates->areWrittenSo) return;
    source.crosstab->otherColumns.erase(column);
    source.rows.set->replaceColumn(column, dates->type);
    store(source, column, *dates);
}
