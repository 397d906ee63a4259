/*
 * Builds and looks up the names that expressions of an instance can use. A change of the
 * definition only sets a flag, and symbolsOf() reads the definition again when the names are next
 * needed. The table stays the same object and is refilled in place, while the group count and the
 * host functions are set on each call. The state itself is created on first use by exprState().
 */
#include "engine/expr/symbols.h"

#include "engine/expr/node.h"
#include "engine/model/column_object.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <atomic>

namespace {

// All instances share these defaults, so the delegates in a new ExprState are not null even before
// a higher subsystem sets its own.
ExprDataDelegate noAggregates;
ExprEditDelegate noEdit;
ExprPropsDelegate noDescribe;
ExprCrosstabDelegate noCrosstab;
ExprLayoutDelegate noPages;
std::atomic<ExprHostDelegate*> hostFunctions = nullptr;

// Returns the type that a computed field in VX_SYMBOL_TABLE::declaredFields has in expressions.
ResultType resultOf(ColumnType type) {
    switch (type) {
        case ColumnType::text:
            return ResultType::text;
        case ColumnType::datetime:
        case ColumnType::date:
            return ResultType::date;
        case ColumnType::time:
            return ResultType::time;
        default:
            return ResultType::number;
    }
}

void readDefinition(VX_SYMBOL_TABLE& symbols, const VX_INSTANCE& instance) {
    // Both are cleared together, because columnNumbers holds positions in `columns`.
    symbols.columns.clear();
    symbols.columnNumbers.clear();
    symbols.objects = &instance.objectNames;
    symbols.arguments = nullptr;
    if (!instance.table) return;
    symbols.arguments = &instance.table->arguments;
    for (const VX_COLUMN_DESC& column : instance.table->columns) {
        // Computed columns get neither a name nor a type here, because expressions use the computed fields that replace
        // them.
        const bool holdsValues = !column.isDestroyed && !column.compute;
        // A column without values still takes a place, so that the later ones keep their numbers.
        // If the second of three columns is destroyed, the third is still number 3.
        symbols.addColumn(holdsValues ? column.name : Text(), holdsValues ? column.type : ColumnType::unknown,
                          column.length);
    }
}

}  // namespace

ExprState::ExprState()
    : aggregates(&noAggregates),
      edit(&noEdit),
      describe(&noDescribe),
      crosstab(&noCrosstab),
      pages(&noPages),
      hostFunctions(::hostFunctions) {}

void VX_SYMBOL_TABLE::addColumn(const Text& name, ColumnType type, int length) {
    columns.push_back({lowerCase(name), type, length});
    // The size after push_back is the number, so the first column gets 1. If two columns have the
    // same name, emplace() keeps the first, and the second can be found only by its number.
    if (!name.empty()) columnNumbers.emplace(columns.back().name, static_cast<int>(columns.size()));
}

std::optional<ResultType> VX_SYMBOL_TABLE::fieldType(const Text& name) const {
    if (objects) {
        const auto found = objects->find(name);
        const auto* field = found == objects->end() ? nullptr : as<VX_GOB_COMPUTE>(found->second);
        const VX_ATTR_EXPR* expression = field ? field->expression.get() : nullptr;
        if (!expression || expression->pending || expression == beingChanged) return {};
        return vxExprResultType(expression);
    }
    const auto declared = declaredFields.find(name);
    if (declared == declaredFields.end()) return {};
    return resultOf(declared->second);
}

bool canBeNamed(std::u16string_view column) {
    // A name that began with a digit would be read as a number, as ColumnList does in sort texts.
    return !column.empty() && !isDigit(column[0]) && std::ranges::all_of(column, isInName);
}

int findColumn(const VX_SYMBOL_TABLE& symbols, std::u16string_view name) {
    const auto found = symbols.columnNumbers.find(name);
    return found == symbols.columnNumbers.end() ? 0 : found->second;
}

ExprState& exprState(VX_INSTANCE& instance) {
    return instance.expressions ? *instance.expressions : instance.expressions.make();
}

void useHostFunctions(ExprHostDelegate* functions) { hostFunctions = functions; }

void vxBuildColumnNameTable(VX_INSTANCE& instance) { exprState(instance).namesAreOld = true; }

VX_SYMBOL_TABLE& symbolsOf(VX_INSTANCE& instance) {
    ExprState& state = exprState(instance);
    // A new state starts with the flag set, so the first call fills the table too.
    if (std::exchange(state.namesAreOld, false)) readDefinition(state.names, instance);
    // Groups are counted each time, so a change of the groups alone does not need
    // vxBuildColumnNameTable().
    state.names.groupCount = static_cast<int>(instance.groups.size());
    state.names.hostFunctions = state.hostFunctions;
    return state.names;
}
