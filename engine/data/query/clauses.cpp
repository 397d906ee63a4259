// Writes the clauses that query mode adds to a select: the conditions, made from the criteria, and with query sort the
// order of the rows. The user chooses this order in the first row of query mode, the sort row.
#include "engine/data/database/result.h"
#include "engine/data/database/select.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/expr/attr_value.h"
#include "engine/model/evaluation_row.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// The columns of a report as its select names them.
class SelectedColumns {
public:
    SelectedColumns(VX_INSTANCE& instance, std::u16string_view select, const Database& database)
        : instance_(instance),
          database_(database),
          sql_(isSelectNotation(select) ? selectNotationToSql(select, database) : std::u16string(select)),
          places_(placesInSelect(*instance.table, sql_)) {}

    // Whether the column is visible in the first row. What the user has typed into the cells of other columns is
    // ignored.
    bool isShown(int column) const {
        const VX_GOB* shown = instance_.table->column(column).shownBy;
        const EvaluationRow scope(instance_, 0);
        return shown && (!shown->visible || numberOf(instance_, shown->visible) != 0);
    }

    std::u16string expressionOf(int column) const {
        const std::u16string_view expression = selectListExpression(sql_, placeOf(column));
        if (!expression.empty()) return std::u16string(expression);
        return nameInSelect(instance_.table->column(column).databaseName);
    }

    std::u16string comparedIn(const Criterion& criterion, int column) const {
        const std::u16string expression = expressionOf(column);
        return criterion.meetsEnd() && mayBeFilled(expression) ? database_.likeOperand(expression) : expression;
    }

    // Position in the select list, from 1. If the column is a picture, the select may leave it out; see
    // placesInSelect().
    int placeOf(int column) const { return places_[column]; }

private:
    // Whether the database may have filled the text with spaces. Then likeOperand() leaves them out of the comparison.
    // Other texts are compared without likeOperand(), because it could make the comparison case-sensitive.
    bool mayBeFilled(std::u16string_view expression) const {
        const auto name = nameParts(expression);
        if (!name || database_.likeOperand(expression) == expression) return true;
        for (const auto& [table, alias] : selectedTables(sql_)) {
            const auto owner = nameParts(alias.empty() ? table : alias);
            if (!owner || (name->size() > 1 && !sameName(owner->back(), name->end()[-2]))) continue;
            for (const DeclaredColumn& column : database_.tableColumns(table))
                if (sameName(column.name, name->back())) return column.mayBeFilled;
        }
        return true;
    }

    // Returns the column as the select names it. In the report, its name can begin with that of the table, but the
    // select may use an alias for the table.
    std::u16string nameInSelect(const Text& databaseName) const {
        const auto parts = nameParts(databaseName);
        if (parts && parts->size() > 1) {
            for (const auto& [table, alias] : selectedTables(sql_)) {
                const auto names = alias.empty() ? std::nullopt : nameParts(table);
                if (names && sameName(names->back(), parts->end()[-2]))
                    return std::u16string(alias) + u'.' + quotedColumn(database_, databaseName);
            }
        }
        return database_.quotedName(databaseName);
    }

    VX_INSTANCE& instance_;
    const Database& database_;
    const std::u16string sql_;
    const std::vector<int> places_;
};

// A comparison, and how many parentheses are before and after it. Each comparison has its own pair of parentheses.
// Another pair surrounds the comparisons from the same row of criteria, and another one all comparisons.
struct Condition {
    std::u16string_view joint;  // joins this condition to the one before
    std::u16string expression;
    std::u16string_view operation;
    std::u16string value;
    int opened = 1, closed = 1;
};

void appendEscapedSql(std::u16string& to, std::u16string_view sql) { appendEscaped(to, sql, u"\"~"); }

std::u16string inNotation(const std::vector<Condition>& conditions) {
    std::u16string text;
    for (const Condition& condition : conditions) {
        if (!condition.joint.empty()) ((text += u" LOGIC = \"") += condition.joint) += u"\") ";
        (text += u"WHERE(EXP1 = \"").append(condition.opened, u'(');
        appendEscapedSql(text, condition.expression);
        ((text += u"\" OP = \"") += condition.operation) += u"\" EXP2 = \"";
        (text += condition.value).append(condition.closed, u')') += u'"';
    }
    return text += u')';
}

std::u16string inSql(const std::vector<Condition>& conditions) {
    std::u16string text;
    for (const Condition& condition : conditions) {
        if (!condition.joint.empty()) ((text += u' ') += condition.joint) += u' ';
        text.append(condition.opened, u'(') += condition.expression;
        (((text += u' ') += condition.operation) += u' ') += condition.value;
        text.append(condition.closed, u')');
    }
    return text;
}

class ConditionWriter {
public:
    ConditionWriter(VX_INSTANCE& instance, const SelectedColumns& columns, std::vector<DatabaseParameter>& values)
        : instance_(instance), columns_(columns), values_(values) {}

    void beginRow() { isFirstInRow_ = true; }

    void add(const Criterion& criterion, int column) {
        const bool isFirst = conditions.empty();
        Condition condition = {.joint = isFirst ? u"" : jointOf(criterion),
                               .expression = columns_.comparedIn(criterion, column),
                               .operation = criterion.operation,
                               .value = {}};
        if (std::exchange(isFirstInRow_, false)) {
            ++condition.opened;
            if (!isFirst) ++conditions.back().closed;
        }
        if (isFirst) ++condition.opened;
        writeValue(criterion, condition);
        conditions.push_back(std::move(condition));
    }

    void end() {
        constexpr int rowAndWhole = 2;
        if (!conditions.empty()) conditions.back().closed += rowAndWhole;
    }

    std::vector<Condition> conditions;

private:
    std::u16string_view jointOf(const Criterion& criterion) const {
        if (criterion.joint == Criterion::Joint::usual) return isFirstInRow_ ? u"or" : u"and";
        return criterion.joint == Criterion::Joint::byOr ? u"or" : u"and";
    }

    void writeValue(const Criterion& criterion, Condition& condition) {
        if (criterion.reference.given()) {
            const auto value = valueAround(criterion.reference);
            if (value && std::holds_alternative<std::monostate>(value->value)) {
                condition.operation = criterion.operation == u"<>" ? u"is not" : u"is";
                condition.value = u"NULL";
            } else {
                condition.value = place(value.value_or(DatabaseParameter()));
            }
            return;
        }
        if (criterion.isList()) condition.value = u'(';
        for (const DatabaseParameter& value : criterion.values) {
            if (&value != &criterion.values.front()) condition.value += u',';
            condition.value += place(value);
        }
        if (criterion.isList()) condition.value += u')';
    }

    std::u16string place(const DatabaseParameter& value) {
        values_.push_back(value);
        return valueMark(instance_.table->arguments.size() + values_.size() - 1);
    }

    // The value of a column in the row around a nested report. std::nullopt if there is no such column.
    std::optional<DatabaseParameter> valueAround(const Text& name) const {
        if (!isNestedChild(instance_)) return {};
        const VX_INSTANCE& parent = *instance_.nest->parent;
        for (int column = 1; column <= parent.table->columnCount(); ++column) {
            const VX_COLUMN_DESC& described = parent.table->column(column);
            if (described.isDestroyed || !sameName(described.name, name)) continue;
            return databaseValue(described.type, parent.rows.set->value(instance_.nest->parentRow, column));
        }
        return {};
    }

    VX_INSTANCE& instance_;
    const SelectedColumns& columns_;
    std::vector<DatabaseParameter>& values_;
    bool isFirstInRow_ = true;
};

// Returns the columns in the order of their numbers. In a grid, they are sorted by their horizontal positions.
std::vector<int> columnsInOrder(VX_INSTANCE& instance) {
    std::vector<int> columns;
    for (int column = 1; column <= instance.table->columnCount(); ++column) columns.push_back(column);
    const auto placeOf = [&](int column) {
        const VX_GOB* shown = instance.table->column(column).shownBy;
        return shown ? numberOf(instance, shown->x) : 0;
    };
    if (instance.isTabular()) std::ranges::stable_sort(columns, {}, placeOf);
    return columns;
}

// Returns a name without quotes, because the notation of definitions quotes names itself.
std::u16string nameInNotation(const std::u16string& expression) {
    const auto parts = nameParts(expression);
    if (!parts) return expression;
    std::u16string name;
    for (const std::u16string& part : *parts) (name += name.empty() ? u"" : u".") += part;
    return name;
}

}  // namespace

std::u16string vxQueryCriteriaToWhere(VX_INSTANCE& instance, const RowSet& criteria, std::u16string_view select,
                                      const Database& database, std::vector<DatabaseParameter>& values) {
    const SelectedColumns columns(instance, select, database);
    ConditionWriter writer(instance, columns, values);
    const QueryState& state = *instance.data->query;
    const bool wereTypedHere = &criteria == state.aside.set.get(), hasSortRow = state.sorts && wereTypedHere;
    // Criteria that were entered in a dialog, and not in the cells of this report, can be for any column.
    const bool areForAllColumns = !wereTypedHere && !isNestedChild(instance);
    for (const RowId row : criteria.rows().subspan(hasSortRow ? 1 : 0)) {
        writer.beginRow();
        for (int column = 1; column <= std::min(criteria.columnCount(), instance.table->columnCount()); ++column) {
            const Text text = criteria.text(row, column);
            if (text.empty() || (!areForAllColumns && !columns.isShown(column))) continue;
            const auto criterion = criterionFor(instance, column, text, isNestedChild(instance));
            if (criterion) writer.add(*criterion, column);
        }
    }
    if (writer.conditions.empty()) return {};
    writer.end();
    return isSelectNotation(select) ? inNotation(writer.conditions) : inSql(writer.conditions);
}

std::u16string vxQuerySortToOrder(VX_INSTANCE& instance, std::u16string_view select, const Database& database) {
    const QueryState& state = *instance.data->query;
    if (!state.sorts || !state.aside.set || state.aside.set->count() == 0) return {};
    const SelectedColumns columns(instance, select, database);
    const std::vector<Text> choices = sortChoices();
    const RowSet& criteria = *state.aside.set;
    std::u16string order;
    for (const int column : columnsInOrder(instance)) {
        const Text choice = criteria.text(criteria.rows().front(), column);
        if (choice.empty() || choice == choices.back() || !columns.isShown(column)) continue;
        const bool isAscending = choice == choices.front();
        std::u16string name;
        // The select may leave pictures out, so they are sorted by name.
        if (state.sortsByName || isLargeObject(instance.table->column(column).type))
            name = columns.expressionOf(column);
        else
            appendNumber(name, columns.placeOf(column));
        if (isSelectNotation(select)) {
            order += u" ORDER(NAME = \"";
            appendEscapedSql(order, nameInNotation(name));
            order += isAscending ? u"\" ASC = yes)" : u"\" ASC = no)";
        } else {
            if (!order.empty()) order += u", ";
            (order += name) += isAscending ? u" asc" : u" desc";
        }
    }
    return order;
}
