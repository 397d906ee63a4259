// Compiles the text of an expression into a tree.
//
// Only the first mistake is reported. An expression that consists of spaces is not a mistake: the result has neither a
// value nor an error.
#pragma once

#include "engine/expr/symbols.h"
#include "engine/model/attr.h"

// What the text of a value can contain.
enum class Written : std::uint8_t {
    expression,  // only an expression, as in filters, validation rules, keys and computed fields
    // A literal. After it there can be a tab and an expression, as in the `color` of a text. With Root::number, the
    // text can also be an expression without a literal.
    value,
};

struct CompiledExpr {
    Attr value;  // empty if the text contains a mistake, or if its expression consists of spaces
    Text error;  // at most 255 characters
    // Type of the result: text (also for booleans and pictures), number, datetime or time.
    ColumnType type = ColumnType::text;
    int displayLength = 0;  // how many characters to allow for the result, see vxExprDisplayLength()
};

CompiledExpr vxCompileExpr(const VX_SYMBOL_TABLE& symbols, std::u16string_view text, Root root, Written written);

// Compiles a text that can use the names of an instance. With Root::whole and Root::format, the text is compiled as
// Written::value, otherwise as Written::expression. If it contains a mistake, returns an empty value and shows the
// mistake in a message box. The message box is left out if the instance suppresses messages, and while DESCRIBE
// evaluates an expression.
Attr vxCompileExprForInstance(VX_INSTANCE& instance, std::u16string_view text, Root root, bool alwaysTell = false);

// Checks an expression that the user has entered as a filter. Returns why it is refused: it is not a condition, or it
// contains an aggregate. Otherwise returns null. Filters that the program sets can contain aggregates.
Text mistakeInFilter(const Attr& expression);

// If a text uses names that do not exist yet, vxNewAttrRecord() makes a pending value for it. completeExpression()
// compiles the text later and stores the result in the same value, so that all objects that share it get the
// expression. It returns an empty CompiledExpr::value if the text still cannot be compiled.
CompiledExpr vxNewAttrRecord(std::u16string_view text, Root root, Written written);
CompiledExpr completeExpression(const VX_SYMBOL_TABLE& symbols, const Attr& pending);

// The type in which a computed field shows its value: text (also for booleans and pictures), number, datetime or time.
ColumnType columnTypeOf(const Attr& expression);

// Makes a value from a tree and the text from which the tree was compiled. Returns an empty value if there is no tree.
Attr valueOfTree(ExprTree tree, const Text& source);

// Makes an expression that consists of one column. Returns an empty value if there is no such column, or if expressions
// cannot use it, because it contains large objects, for example.
Attr vxCompileColumnKey(const VX_SYMBOL_TABLE& symbols, int column);

// Returns how many characters to allow for the result of an expression.
int vxExprDisplayLength(const VX_SYMBOL_TABLE& symbols, const VX_EXPR_NODE* tree);
