// From the text of an expression to its tree.
//
// Only the first thing wrong is told. A text of blanks is no mistake: it gives no value and an empty message.
#pragma once

#include "engine/expr/symbols.h"
#include "engine/model/attr.h"

// How the text of a value is written.
enum class Written : std::uint8_t {
    expression,  // filters, rules, keys, computed fields: an expression alone
    value,       // attributes: a literal, or literal, TAB, expression. A number may also be an expression alone.
};

struct CompiledExpr {
    Attr value;                          // empty when the text was wrong or blank
    Text error;                          // at most 255 characters
    ColumnType type = ColumnType::text;  // of the result: text (also for booleans and pictures), number, datetime, time
    int displayLength = 0;               // characters
};

CompiledExpr vxCompileExpr(const VX_SYMBOL_TABLE& symbols, std::u16string_view text, Root root, Written written);

// Compiles with the names of an instance. A failure is shown in a message box unless the instance shows none; the
// answer is then empty. Whole numbers and formats are read as values, all else as expressions.
Attr vxCompileExprForInstance(VX_INSTANCE& instance, std::u16string_view text, Root root, bool alwaysTell = false);

// What is wrong with an expression that chooses rows; not given for a good one.
Text mistakeInFilter(const Attr& expression);

// A value that stands in for a text that could not be compiled yet. Completing it gives the expression to everyone who
// holds it; the answer of completeExpression has no value when it has to wait on.
CompiledExpr vxNewAttrRecord(std::u16string_view text, Root root, Written written);
CompiledExpr completeExpression(const VX_SYMBOL_TABLE& symbols, const Attr& pending);

// What a computed field shows: text (also for booleans and pictures), number, datetime or time.
ColumnType columnTypeOf(const Attr& expression);

// A value of the tree's own type, with the text that it came from. There is none for an absent tree.
Attr valueOfTree(ExprTree tree, const Text& source);

// A column itself as the expression. Empty for columns that hold neither text, number, date nor time.
Attr vxCompileColumnKey(const VX_SYMBOL_TABLE& symbols, int column);

// How many characters the result may take.
int vxExprDisplayLength(const VX_SYMBOL_TABLE& symbols, const VX_EXPR_NODE* tree);
