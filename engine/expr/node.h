// Compiled expressions.
//
// An expression is compiled once into a tree and evaluated as often as needed. A tree never changes, so it can be
// shared. To change a column number, a row offset or a text, make new nodes from the root down to the changed one.
//
// A tree does not refer to anything that belongs to one instance. A column is a number, and a computed field is a name.
// An aggregate is a position among the aggregates of the expression; its registered entry is at this position in
// VX_ATTR_EXPR::aggregates.
//
// Several operands that are joined by `and`, by `or` or by + are one node. Its value is the same as if the operators
// were applied from left to right.
//
// A number is null if it equals nullNumber, even if a calculation happens to have this result. A text is null if it is
// not given(); an empty text is not null. A date is null if it has no date part, a time if it has no time part.
#pragma once

#include "engine/expr/kinds.h"
#include "engine/model/attr.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// The form of a node follows from its kind, and says which members of VX_EXPR_NODE the node uses. The comments beside
// the forms name these members and what they contain. `one` to `four` say how many operands the node can have. Optional
// operands come last, and `operands` is shorter if they were left out.
enum class ExprForm : std::uint8_t {
    none,
    one,
    two,
    three,
    four,
    chain,          // `operands`: two or more
    in,             // `operands`: the tested value, then the items
    choice,         // `operands`: the selector; for each clause, its list (`items`) and its value; any ELSE value
    items,          // `operands`: the items after WHEN, which are values or nodes such as whenRange
    number,         // `number`; also `text`, with all the digits, if there are more than 15
    text,           // `text`: the literal
    datetime,       // `datetime`: the literal
    column,         // refers to a column; uses `column`, `original` and `rowOffset`
    rowNumber,      // uses `rowOffset`
    field,          // `text`: the lower-case name of the computed field
    argument,       // `column`: the index of the retrieval argument, from 0
    crosstab,       // `column`: the number of the value in the crosstab, from 1; also `rowOffset`
    crosstabOfKey,  // like `crosstab`; also uses `keyLevel` and `text`: the level and the text of a column key
    call,           // `text`: the lower-case name of a function of the program; `operands`: its arguments
    aggregate,      // `range`, `place` and `distinct`; `operands`: the argument, then the DISTINCT keys
    ordered,        // like `aggregate`, but `operands`: value to return, value to sort by, which row, DISTINCT keys
};

// The rows from which an aggregate is computed. Numbers from 0 on are levels of groups, beginning with the outermost.
// Stored definitions contain these numbers.
enum AggregateRange : std::int16_t { allRows = -1, pageRows = -2, objectRows = -3 };

// The sorted items of a list after IN. Only made if the list has several items, and all of them are literal texts or
// short literal numbers.
struct ListedItems {
    std::vector<double> numbers;
    std::vector<Text> texts;
};

struct VX_EXPR_NODE {
    ExprKind kind{};
    ResultType result = ResultType::none;
    bool original = false;  // refers to the value that the column had before it was changed
    // Whether DISTINCT is set: of several rows with equal keys, only one counts. If there are no DISTINCT keys, the
    // value to aggregate is the key, or for LARGE and SMALL the value to sort by. Keys that are null are not equal to
    // each other.
    bool distinct = false;
    std::uint16_t depth = 1;  // number of levels of the tree that begins here
    std::int16_t range = allRows;
    std::uint32_t place = 0;     // position of an aggregate among those of the expression
    std::int32_t column = 0;     // the column, counted from 1; some forms use it for something else (see ExprForm)
    std::int32_t rowOffset = 0;  // added to the number of the evaluated row
    std::int32_t keyLevel = 0;
    double number = 0;
    VX_DATETIME datetime = nullDateTime;
    Text text;
    std::vector<ExprTree> operands;
    std::shared_ptr<const ListedItems> listed;  // for IN; avoids comparing each row with each item

    // Returns an operand, or null if it is optional and was left out.
    const VX_EXPR_NODE* operand(std::size_t index) const {
        return index < operands.size() ? operands[index].get() : nullptr;
    }
    std::size_t argumentCount() const;  // for an aggregate, the number of operands before the DISTINCT keys
};

struct ExprKindFacts {
    ExprKind kind;
    std::string_view name;
    ExprForm form;
    ResultType result;
};
inline constexpr ExprKindFacts exprKinds[] = {
#define ORVEX_KIND(number, name, form, result) {ExprKind::name, #name, ExprForm::form, ResultType::result},
    ORVEX_EXPR_KINDS(ORVEX_KIND)
#undef ORVEX_KIND
};
const ExprKindFacts* factsOf(ExprKind kind);  // null if there is no kind with this number
inline ExprForm formOf(ExprKind kind) { return factsOf(kind)->form; }
inline bool isAggregate(ExprKind kind) {
    return formOf(kind) == ExprForm::aggregate || formOf(kind) == ExprForm::ordered;
}

// Makes a node and sets its result type and depth. You can change the node until it is part of a tree.
std::shared_ptr<VX_EXPR_NODE> vxNewExprNode(ExprKind kind, std::vector<ExprTree> operands = {});

void listItems(VX_EXPR_NODE& node);  // updates VX_EXPR_NODE::listed; call it when an item after IN has changed

// Turns a reference to a yes-or-no field into a number, 1 or 0. Call this where a number is needed, because such a
// reference is otherwise a condition.
void countAsNumber(VX_EXPR_NODE* node);

// Whether the node compares a text column with a literal by <>.
bool isColumnUnlikeText(const VX_EXPR_NODE& node);

ResultType vxExprResultType(const VX_EXPR_NODE* node);  // `none` if there is no node
// Returns the type of the values; for a list, that of its first item. Returns `none` for some roots, such as
// Root::whole.
ResultType vxExprResultType(const VX_ATTR_EXPR* value);

// Returns the size of a node in stored definitions, in bytes. `kind` is an ExprKind or a Root. `count` only matters if
// the size depends on it. It is the number of clauses in a CASE, of items in a list, or of operands.
int vxExprNodeSize(int kind, int count = 0);
