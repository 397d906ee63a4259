#include "engine/data/database/update_procedure.h"

#include "engine/data/database/update_statement.h"
#include "engine/expr/attr_value.h"
#include "engine/messages/messages.h"
#include "engine/model/names.h"
#include "platform/text/unicode.h"

#include <utility>

namespace {

DatabaseParameter columnArgument(const MethodArgument& argument, const RowSet& rows, RowId row) {
    if (argument.column < 1 || argument.column > rows.columnCount())
        throw DatabaseError(foundByEngine,
                            vxFormatMessage(MessageName::noColumnForArgument, {argument.name, argument.sourceName}));
    const Value value = argument.originalValue
                            ? rows.unrounded(row, argument.column).value_or(rows.valueBefore(row, argument.column))
                            : rows.value(row, argument.column);
    return databaseValue(rows.type(argument.column), value);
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
