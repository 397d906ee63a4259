// Compiled expressions.
//
// An expression is compiled once into a tree and evaluated as often as needed. A tree never changes and is shared
// freely; another column number, a row offset or a replaced text make new nodes on the way to the place of the change.
// So a tree names nothing that belongs to one instance: a column by its number, a computed field by its name, an
// aggregate by its place among the aggregates of the expression (the registered one stands at that place in
// VX_ATTR_EXPR::aggregates).
//
// A chain of `and`, of `or`, or of + is one node with all its operands. Its value is that of grouping to the left.
//
// Null: a number is null when it equals nullNumber, also when a calculation happens to reach it. A text is null when it
// was not given(), an empty one is not null. A date is null without a date part, a time without a time part.
#pragma once

#include "engine/expr/kinds.h"
#include "engine/model/attr.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// Which members of a node a kind uses, besides its operands.
enum class ExprForm : std::uint8_t {
    none,
    one,
    two,
    three,
    four,           // up to so many operands: optional ones that were not given are missing at the end
    chain,          // two or more
    in,             // the tested value, then the items
    choice,         // the selector; whenItems and value for each clause; the ELSE value, if there is one, at the end
    items,          // values, whenRange, whenEqual ...
    number,         // number
    text,           // text
    datetime,       // datetime
    column,         // column, original, rowOffset
    rowNumber,      // rowOffset
    field,          // text: the lower-case name of the computed field
    argument,       // column: the retrieval argument, from 0
    crosstab,       // column: which value of the crosstab, from 1; rowOffset
    crosstabOfKey,  // the same; keyLevel; text: the key
    call,           // text: the lower-case name of the host's function
    aggregate,      // range, place, distinct; the argument, then the DISTINCT keys
    ordered,        // the same; value, order and position, then the DISTINCT keys
};

// The rows an aggregate runs over. 0 and above are group levels, 0 the outermost. The codes stand in stored
// definitions.
enum AggregateRange : std::int16_t { allRows = -1, pageRows = -2, objectRows = -3 };

// The items of a long list behind IN, sorted, where all of them are plain numbers or texts.
struct ListedItems {
    std::vector<double> numbers;
    std::vector<Text> texts;
};

struct VX_EXPR_NODE {
    ExprKind kind{};
    ResultType result = ResultType::none;
    bool original = false;    // a column's value before it was changed
    bool distinct = false;    // equal keys count once; without keys, equal values
    std::uint16_t depth = 1;  // levels of the tree that begins here
    std::int16_t range = allRows;
    std::uint32_t place = 0;     // among the aggregates of the expression
    std::int32_t column = 0;     // from 1
    std::int32_t rowOffset = 0;  // from the evaluated row
    std::int32_t keyLevel = 0;
    double number = 0;
    VX_DATETIME datetime = nullDateTime;
    Text text;
    std::vector<ExprTree> operands;
    std::shared_ptr<const ListedItems> listed;  // so that not each row is compared with each item

    // Null for an optional operand that was not given.
    const VX_EXPR_NODE* operand(std::size_t index) const {
        return index < operands.size() ? operands[index].get() : nullptr;
    }
    std::size_t argumentCount() const;  // of an aggregate: operands before the DISTINCT keys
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
const ExprKindFacts* factsOf(ExprKind kind);  // null for a number that is no kind
inline ExprForm formOf(ExprKind kind) { return factsOf(kind)->form; }
inline bool isAggregate(ExprKind kind) {
    return formOf(kind) == ExprForm::aggregate || formOf(kind) == ExprForm::ordered;
}

// A node with its result type and depth. It may be completed until it becomes part of a tree.
std::shared_ptr<VX_EXPR_NODE> vxNewExprNode(ExprKind kind, std::vector<ExprTree> operands = {});

void listItems(VX_EXPR_NODE& node);  // again when an item has changed

// The name of a yes-or-no field is a condition. Where a number is wanted, it counts as 1 or 0.
void countAsNumber(VX_EXPR_NODE* node);

// A text column that is compared by <> with a text that stands in the expression.
bool isColumnUnlikeText(const VX_EXPR_NODE& node);

ResultType vxExprResultType(const VX_EXPR_NODE* node);   // none for an absent node
ResultType vxExprResultType(const VX_ATTR_EXPR* value);  // of an attribute, by its root

// The bytes that a node takes in stored definitions; `count` is that of its items, for kinds that have any number.
int vxExprNodeSize(int kind, int count = 0);
