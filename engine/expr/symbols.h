// The names that an expression can use: columns, computed fields, retrieval arguments, groups, functions of the
// program.
//
// Columns are looked up in a table that is made from the definition. Code that changes columns or their names must call
// vxBuildColumnNameTable(). The table is then made again before its next use.
#pragma once

#include "engine/expr/delegates.h"
#include "engine/model/instance.h"
#include "platform/text/unicode.h"

#include <unordered_map>
#include <vector>

struct AggregateLists;

struct VX_SYMBOL_TABLE {
    struct Column {
        Text name;  // lower case
        ColumnType type = ColumnType::unknown;
        int length = 0;  // of a text column, in characters
    };

    std::vector<Column> columns;  // use column() to read them, because column numbers count from 1
    std::unordered_map<Text, int, NameHash, SameName> columnNumbers;
    // The objects of the report by name. Expressions can use the computed fields among them.
    const std::unordered_map<Text, VX_GOB*>* objects = nullptr;
    // The types of computed fields, if `objects` is null.
    std::unordered_map<Text, ColumnType> declaredFields;
    const std::vector<RetrievalArgument>* arguments = nullptr;
    int groupCount = 0;
    ExprHostDelegate* hostFunctions = nullptr;
    // The old expression of a computed field, while a new one is compiled for it. The new one must not use the field
    // itself.
    const VX_ATTR_EXPR* beingChanged = nullptr;

    bool hasColumn(int number) const { return number >= 1 && number <= static_cast<int>(columns.size()); }
    Column& column(int number) { return columns[number - 1]; }
    const Column& column(int number) const { return columns[number - 1]; }
    void addColumn(const Text& name, ColumnType type, int length);
    // Returns the result type of a computed field. Returns std::nullopt if there is no such field, or if expressions
    // cannot use it at the moment.
    std::optional<ResultType> fieldType(const Text& name) const;
};

// What engine/expr stores with each instance.
struct ExprState {
    VX_SYMBOL_TABLE names;
    bool namesAreOld = true;
    // Number of DESCRIBE functions that are being evaluated, one within another.
    int requestDepth = 0;
    std::shared_ptr<AggregateLists> aggregateLists;  // see aggregates.h

    // Implemented by higher subsystems. Only hostFunctions can be null.
    ExprDataDelegate* aggregates;
    ExprEditDelegate* edit;
    ExprPropsDelegate* describe;
    ExprCrosstabDelegate* crosstab;
    ExprLayoutDelegate* pages;
    ExprHostDelegate* hostFunctions;  // null if none were registered when the report was created

    ExprState();
};
ExprState& exprState(VX_INSTANCE& instance);

void useHostFunctions(ExprHostDelegate* functions);  // applies to all reports that are created after this call

void vxBuildColumnNameTable(VX_INSTANCE& instance);
VX_SYMBOL_TABLE& symbolsOf(VX_INSTANCE& instance);  // updates the names first, if the definition has changed

// Whether expressions can refer to a column by its name. If a select statement calls a column "unit price", they can
// only use its number.
bool canBeNamed(std::u16string_view column);

// Finds a column by its name, ignoring case. Returns 0 if there is none.
int findColumn(const VX_SYMBOL_TABLE& symbols, std::u16string_view name);
