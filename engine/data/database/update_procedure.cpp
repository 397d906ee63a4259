#include "engine/data/database/update_procedure.h"

#include "engine/data/database/update_statement.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/compare.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <cmath>
#include <limits>
#include <optional>
#include <utility>

namespace {

// Whether `value` is what a column of the report can hold of `exact`, the value in the database. For example, 8.93 can
// be a rounded 8.925. If the result is false, `exact` is an older value that a web page has shown (see
// RowSet::unrounded()).
bool isRounded(const Value& value, const Value& exact, ColumnType type) {
    if (holdsTexts(type) || isNull(exact)) return false;
    if (std::holds_alternative<Text>(exact)) return true;  // for example the date "infinity"
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&exact)) {
        const VX_DATETIME* shown = std::get_if<VX_DATETIME>(&value);
        // A datetime without a date becomes null when the row is copied for the update.
        if (!shown) return type == ColumnType::datetime && !hasDate(*moment);
        return dateTimeText(*shown, fetchedAs(type)) == dateTimeText(*moment, fetchedAs(type));
    }
    if (isNull(value)) return false;
    const double number = numberIn(value);
    const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value);
    // A double is shown with 15 digits, so 8.924999999999997 counts as 8.925 and is rounded to 8.93.
    constexpr double ofDouble = 1e-14;
    const double precision = type == ColumnType::real ? std::numeric_limits<float>::epsilon() : ofDouble;
    const double halfOfLastDigit = decimal ? std::pow(10, -scaleOf(*decimal)) / 2 : 0;
    return std::abs(numberIn(exact) - number) <= halfOfLastDigit + std::abs(number) * precision;
}

// If a value was not changed in the report, the procedure gets the value of the database, and not the rounded one that
// the report shows. Otherwise saving another column of the row would round this one.
DatabaseParameter columnArgument(const MethodArgument& argument, const RowSet& rows, RowId row) {
    if (argument.column < 1 || argument.column > rows.columnCount())
        throw DatabaseError(foundByEngine,
                            vxFormatMessage(MessageName::noColumnForArgument, {argument.name, argument.sourceName}));
    const ColumnType type = rows.type(argument.column);
    const Value before = rows.valueBefore(row, argument.column);
    const std::optional<Value> unrounded = rows.unrounded(row, argument.column);
    const bool isChanged = rows.marks(row).isNew || rows.original(row, argument.column);
    if (unrounded && (argument.originalValue || !isChanged) && isRounded(before, *unrounded, type))
        return unroundedParameter(*unrounded);
    return databaseValue(type, argument.originalValue ? unrounded.value_or(before) : rows.value(row, argument.column));
}

DatabaseParameter textArgument(const Text& text) {
    return {DatabaseType::text, text.given() ? DatabaseValue(text) : DatabaseValue()};
}

// Returns the value of an expression as a text, or the formatted text of a computed field. Both are evaluated for the
// row that is being sent, whatever buffer the row is in now.
DatabaseParameter computedArgument(const MethodArgument& argument, VX_INSTANCE& owner, SentRows::Place place) {
    if (place.row == 0) return textArgument({});
    VX_EVAL_CONTEXT context(owner, place.row - 1);
    context.buffer = place.buffer;
    if (argument.source == MethodArgument::Source::expression)
        return textArgument(vxEvalExprText(argument.expression, context));
    const VX_GOB* field = objectNamed(owner, lowerCase(argument.sourceName));
    return textArgument(field ? vxComputeDisplayText(*field, context).text : Text());
}

DatabaseParameter valueOf(const MethodArgument& argument, VX_INSTANCE& owner, const RowSet& rows, RowId row,
                          SentRows::Place place) {
    switch (argument.source) {
        case MethodArgument::Source::column:
            return columnArgument(argument, rows, row);
        case MethodArgument::Source::compute:
        case MethodArgument::Source::expression:
            return computedArgument(argument, owner, place);
        case MethodArgument::Source::unused:
            break;
    }
    return {DatabaseType::unsignedNumber, {}};
}

// Converts an output of the procedure to the type of its column. If the report could not hold the old value, for
// example the date "infinity", a date or number is returned as a text. The result is std::nullopt if this text may
// stand for another such value: drivers return 9999-12-31 for "infinity", and can leave out the "BC" of a date.
std::optional<Value> readAs(ColumnType type, const Value& output) {
    const Text* const text = std::get_if<Text>(&output);
    if (!text || holdsTexts(type)) return output;
    if (holdsNumbers(type)) {
        VX_DECIMAL number;
        return readDecimal(toUtf8(*text), 0, number) ? std::optional<Value>(number) : std::nullopt;
    }
    constexpr int first = 1000 - 1900, infinite = 9999 - 1900;  // years, which count from 1900
    VX_DATETIME moment;
    const bool isRead = readDateTime(toUtf8(*text), DatabaseType::datetime, moment);
    const bool isClear = isRead && (!hasDate(moment) || (moment.year >= first && moment.year < infinite));
    return isClear ? std::optional<Value>(moment) : std::nullopt;
}

}  // namespace

std::vector<ProcedureArgument> vxProcBuildArgs(VX_INSTANCE& owner, const UpdateMethod& method, const RowSet& rows,
                                               RowId row, SentRows::Place place) {
    std::vector<ProcedureArgument> arguments;
    for (const MethodArgument& argument : method.arguments) {
        using Direction = MethodArgument::Direction;
        ProcedureArgument& built = arguments.emplace_back();
        static_cast<DatabaseParameter&>(built) = valueOf(argument, owner, rows, row, place);
        built.name = argument.name;
        built.isInput = argument.direction != Direction::out;
        built.isOutput = argument.direction != Direction::in;
    }
    return arguments;
}

void vxProcStoreOutputs(const UpdateMethod& method, const std::vector<ProcedureArgument>& sent,
                        const std::vector<ProcedureArgument>& returned, SentRows& rows, const SentRow& row) {
    for (std::size_t i = 0; i < returned.size(); ++i) {
        const MethodArgument& argument = method.arguments[i];
        if (!returned[i].isOutput || argument.source != MethodArgument::Source::column) continue;
        const Value output = columnValue(returned[i].value);
        // If the procedure returns the value that was sent for the row, the row keeps its own value. The row may have a
        // rounded value, although the exact one was sent (see columnArgument()).
        const bool isOfRow = !argument.originalValue || !rows.values().original(row.copy, argument.column);
        if (sent[i].isInput && isOfRow && areSameValues(output, columnValue(sent[i].value))) continue;
        const std::optional<Value> exact = readAs(rows.values().type(argument.column), output);
        if (!exact) continue;
        rows.receive(row, argument.column, *exact);
        const Value held = rows.values().value(row.copy, argument.column);
        if (!areSameValues(held, *exact)) rows.receive(row, argument.column, held, exact);  // it was rounded
    }
}
