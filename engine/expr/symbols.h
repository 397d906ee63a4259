// The names an expression may use: columns, computed fields, retrieval arguments, groups, functions of the host.
//
// Columns are looked up in a table that is made from the definition. Whoever changes columns or their names calls
// vxBuildColumnNameTable; the table is then made again when the next expression is compiled.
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
        int length = 0;  // of a text
    };

    std::vector<Column> columns;  // see column(): numbers count from 1
    std::unordered_map<Text, int, NameHash, SameName> columnNumbers;
    const std::unordered_map<Text, VX_GOB*>* objects = nullptr;  // the computed fields among them can be named
    std::unordered_map<Text, ColumnType> declaredFields;         // computed fields that no object stands for yet
    const std::vector<RetrievalArgument>* arguments = nullptr;
    int groupCount = 0;
    ExprHostDelegate* hostFunctions = nullptr;
    const VX_ATTR_EXPR* beingChanged = nullptr;  // the expression of a computed field that may not name itself

    bool hasColumn(int number) const { return number >= 1 && number <= static_cast<int>(columns.size()); }
    Column& column(int number) { return columns[number - 1]; }
    const Column& column(int number) const { return columns[number - 1]; }
    void addColumn(const Text& name, ColumnType type, int length);
    std::optional<ResultType> fieldType(const Text& name) const;  // of a computed field that can be named
};

// What the expression room keeps with an instance.
struct ExprState {
    VX_SYMBOL_TABLE names;
    bool namesAreOld = true;
    int requestDepth = 0;                            // DESCRIBE in an expression that a request evaluates, and so on
    std::shared_ptr<AggregateLists> aggregateLists;  // see aggregates.h

    // Answered by higher rooms; never null.
    ExprDataDelegate* aggregates;
    ExprEditDelegate* edit;
    ExprPropsDelegate* describe;
    ExprCrosstabDelegate* crosstab;
    ExprLayoutDelegate* pages;
    ExprHostDelegate* hostFunctions;  // null: the host registered none

    ExprState();
};
ExprState& exprState(VX_INSTANCE& instance);

void useHostFunctions(ExprHostDelegate* functions);  // by all reports that are made from now on

void vxBuildColumnNameTable(VX_INSTANCE& instance);
VX_SYMBOL_TABLE& symbolsOf(VX_INSTANCE& instance);  // up to date

// In an expression. A select may call a column "unit price"; such a one has only its number there.
bool canBeNamed(std::u16string_view column);

// The column of a name in any case, 0 for none.
int findColumn(const VX_SYMBOL_TABLE& symbols, std::u16string_view name);
