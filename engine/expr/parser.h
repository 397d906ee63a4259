// Parses the text of one expression. This is an operator-precedence parser, which checks types while it builds the
// tree.
//
// Functions such as columnReference() return null if the text is not an operand of their kind. Then the next function
// tries it. The first mistake ends the parsing: it is thrown as a Mistake, and the compiler returns its message.
#pragma once

#include "engine/expr/functions.h"
#include "engine/expr/symbols.h"
#include "engine/messages/messages.h"
#include "platform/text/scanner.h"

#include <memory>
#include <optional>
#include <vector>

using Mistake = MessageName;

Mistake wanted(ResultType type);  // the mistake if a value should have this type, but has another one

double numberOf(const Token& token);  // nullNumber if the number does not fit into a double
// Whether a number has more than 15 digits, so that a double may not hold them all. Such a number may be a key, so the
// expression also keeps its text.
bool hasLongNumber(const Token& token);
// Returns the kind of a node that reads a column of this type. Returns std::nullopt if expressions cannot use such
// columns, for example for large objects.
std::optional<ExprKind> columnKind(ColumnType type);

class ExprParser {
public:
    // Deeper nesting is refused, so that neither the parser nor the evaluation runs out of stack.
    static constexpr int maxNesting = 250;  // levels of parentheses, arguments and clauses within each other
    static constexpr int maxDepth = 1000;   // levels of a tree

    ExprParser(const VX_SYMBOL_TABLE& symbols, Scanner& scanner) : symbols_(symbols), scanner_(scanner) {}

    using Node = std::shared_ptr<VX_EXPR_NODE>;
    Node expression();  // one complete expression; null if no expression begins here
    void end();         // throws a Mistake if anything follows the expression

private:
    struct Operator {
        std::string_view word;  // lower case
        ExprKind kind;
        int precedence;
    };
    static const Operator operators[];

    // parser.cpp: operators and their grouping
    const Operator* nextOperator();
    const Operator* takeOperator();
    const Operator* takeNegated(std::size_t outer, const Operator& negation);
    void operatorAndOperand(const Operator& sign, std::size_t outer);
    void like();
    void in();
    void between();
    void nothingTighter();
    void reduce(std::size_t outer, int precedence);
    Node joined(ExprKind kind, Node left, Node right);
    Node compared(ExprKind kind, Node left, Node right);
    Node operand();
    Node primary();
    Node parenthesis();
    Node named(const Token& word);
    Node made(ExprKind kind, std::vector<ExprTree> operands = {});
    Node checked(Node node);
    Node popOperand();

    // parser_names.cpp: columns, computed fields, retrieval arguments
    Node literal(const Token& token);
    Node columnReference(const Token& token);
    Node columnByNumber(const Token& token);
    Node column(int number, bool original);
    int rowOffset();
    Node fieldReference(const Token& word);
    Node argumentReference(const Token& word);

    // parser_functions.cpp: functions with their arguments
    Node functionCall(const Token& name);
    Node hostCall(const Text& name);
    Node builtInCall(const ExprFunction& function);
    Node plainCall(const ExprFunction& function);
    Node lookup(const ExprFunction& function);
    Node conditional(const ExprFunction& function);
    Node dateCall();
    Node datetimeCall();
    Node timeCall();
    Node crosstabCall(const ExprFunction& function);
    Node choice(const ExprFunction& function);
    Node whenItems();
    Node whenItem();
    ExprKind whenComparison();
    Node argument(Argument type);
    Node nextArgument(Argument type);
    void comma();

    // parser_aggregates.cpp: aggregates, with the range after FOR and the DISTINCT keys
    Node aggregate(const ExprFunction& function);
    Node percent(CallForm form);
    std::int16_t range(bool* isCrosstab = nullptr);
    void distinctKeys(VX_EXPR_NODE& node);
    Node aggregateNode(ExprKind kind, std::vector<ExprTree> arguments, std::int16_t range);

    const VX_SYMBOL_TABLE& symbols_;
    Scanner& scanner_;
    // The operands of all expressions that are being parsed. Those of the innermost expression are at the end.
    std::vector<Node> operands_;
    std::vector<const Operator*> operators_;
    int nesting_ = 0;
    std::uint32_t aggregates_ = 0;
};
