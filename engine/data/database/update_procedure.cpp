#include "engine/data/database/update_procedure.h"

#include "engine/data/database/update_statement.h"
#include "engine/expr/attr_value.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <cmath>
#include <limits>
#include <utility>

namespace {

// Whether the report shows `exact`, a value of the database, as `value`, because its column cannot hold all of it. If
// not, `exact` is an older value that a web page has shown (see RowSet::unrounded()).
bool isRounded(const Value& value, const Value& exact, ColumnType type) {
    if (holdsTexts(type) || isNull(exact)) return false;
    if (std::holds_alternative<Text>(exact)) return true;  // for example the date "infinity"
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&exact)) {
        const VX_DATETIME* shown = std::get_if<VX_DATETIME>(&value);
        return shown && dateTimeText(*shown, fetchedAs(type)) == dateTimeText(*moment, fetchedAs(type));
    }
    if (isNull(value)) return false;
    const double number = numberIn(value);
    const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value);
    const double precision =
        type == ColumnType::real ? std::numeric_limits<float>::epsilon() : std::numeric_limits<double>::epsilon();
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

// Returns the value of an expression or computed field. It is evaluated for the row that is being sent, whatever buffer
// the row is in now.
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
