// Reads the text of one expression: an operator-precedence parser that checks types while it puts the tree together.
//
// A routine that finds no operand of its kind takes nothing and answers null, so that the next one can try. The first
// thing wrong ends the reading: it is thrown as a Mistake and becomes the compiler's message.
#pragma once

#include "engine/expr/functions.h"
#include "engine/expr/symbols.h"
#include "engine/messages/messages.h"
#include "platform/text/scanner.h"

#include <memory>
#include <optional>
#include <vector>

using Mistake = MessageName;

Mistake wanted(ResultType type);  // something else was found where a value of this type must stand

double numberOf(const Token& token);                  // null when no number can hold it
bool hasLongNumber(const Token& token);               // of more digits than a double is good for: it may be a key
std::optional<ExprKind> columnKind(ColumnType type);  // of a reference to such a column; none for large objects

class ExprParser {
public:
    // Deeper nesting is refused, so that neither reading nor evaluating runs out of stack.
    static constexpr int maxNesting = 250;  // parentheses, arguments, clauses within each other
    static constexpr int maxDepth = 1000;   // levels of the tree

    ExprParser(const VX_SYMBOL_TABLE& symbols, Scanner& scanner) : symbols_(symbols), scanner_(scanner) {}

    using Node = std::shared_ptr<VX_EXPR_NODE>;
    Node expression();  // one complete expression; null when none begins here
    void end();         // nothing may follow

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

    // parser_aggregates.cpp: aggregates with their rows and DISTINCT keys
    Node aggregate(const ExprFunction& function);
    Node percent(CallForm form);
    std::int16_t range(bool* isCrosstab = nullptr);
    void distinctKeys(VX_EXPR_NODE& node);
    Node aggregateNode(ExprKind kind, std::vector<ExprTree> arguments, std::int16_t range);

    const VX_SYMBOL_TABLE& symbols_;
    Scanner& scanner_;
    std::vector<Node> operands_;  // of all expressions that are being read within each other
    std::vector<const Operator*> operators_;
    int nesting_ = 0;
    std::uint32_t aggregates_ = 0;
};
