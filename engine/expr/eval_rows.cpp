#include "engine/expr/eval_rows.h"

#include "engine/expr/compare.h"
#include "engine/expr/like.h"
#include "engine/expr/operands.h"

#include <algorithm>
#include <memory>
#include <type_traits>
#include <vector>

namespace {

constexpr std::size_t blockSize = 1024;
// A tree with more levels is evaluated row by row, because each level can need a block of values on the stack.
constexpr int maxLevels = 50;

// A block of rows for which an expression is evaluated. If isTogether() returns true for the expression, each of its
// nodes is evaluated for the whole block at once. Otherwise the whole expression is evaluated row by row.
class Block {
public:
    Block(VX_EVAL_CONTEXT& context, int firstRow, std::size_t count)
        : context_(context), firstRow_(firstRow), count_(count) {
        if (const RowSet* set = context.rows->set.get()) {
            const auto rows = set->rows(static_cast<RowBuffer>(context.buffer));
            if (firstRow >= 0 && static_cast<std::size_t>(firstRow) + count <= rows.size())
                rows_ = rows.subspan(firstRow, count);
        }
    }

    void evaluate(const VX_EXPR_NODE& node, std::span<double> results) {
        if (!isTogether(node, ResultType::number))
            return oneByOne(results, [&] { return vxEvalNumber(&node, context_); });
        switch (node.kind) {
            case ExprKind::numberLiteral:
                std::ranges::fill(results, node.number);
                break;
            case ExprKind::numberColumn:
                context_.rows->set->read(node.column, rows_, results);
                break;
            case ExprKind::multiply:
                combine(node, results, [](double x, double y) { return x * y; });
                break;
            case ExprKind::add:
                combine(node, results, sumOfAmounts);
                break;
            case ExprKind::subtract:
                combine(node, results, [](double x, double y) { return sumOfAmounts(x, -y); });
                break;
            case ExprKind::divide:
                combine(node, results, [](double x, double y) { return y == 0 ? nullNumber : x / y; });
                break;
            default:  // negative
                evaluate(*node.operand(0), results);
                for (double& result : results) result = result == nullNumber ? nullNumber : -result;
        }
    }

    void evaluate(const VX_EXPR_NODE& node, std::span<Text> results) {
        if (!isTogether(node, ResultType::text))
            return oneByOne(results, [&] { return vxEvalString(&node, context_); });
        if (node.kind == ExprKind::textLiteral)
            std::ranges::fill(results, node.text);
        else
            context_.rows->set->read(node.column, rows_, results);
    }

    void evaluate(const VX_EXPR_NODE& node, std::span<VX_DATETIME> results) {
        if (!isTogether(node, ResultType::date) && !isTogether(node, ResultType::time))
            return oneByOne(results, [&] { return vxEvalDateTime(&node, context_); });
        context_.rows->set->read(node.column, rows_, results);
    }

    void evaluate(const VX_EXPR_NODE& node, std::span<Truth> results) {
        if (!isTogether(node, ResultType::boolean))
            return oneByOne(results, [&] { return vxEvalBoolean(&node, context_); });
        switch (node.kind) {
            case ExprKind::logicalAnd:
                chain(node, results, Truth::yes);
                break;
            case ExprKind::logicalOr:
                chain(node, results, Truth::no);
                break;
            case ExprKind::logicalNot:
                evaluate(*node.operand(0), results);
                for (Truth& result : results)
                    if (result != Truth::failed) result = result == Truth::no ? Truth::yes : Truth::no;
                break;
            case ExprKind::like:
                matchPattern(node, results);
                break;
            case ExprKind::columnIsText: {
                const std::u16string_view literal = node.operand(1)->text;
                test<Text>(*node.operand(0), results,
                           [&](const Text& text) { return text.given() && equalButForBlanks(text, literal); });
                break;
            }
            default:
                compareNumbers(node, results);
        }
    }

private:
    // Whether a node can be evaluated for all rows of the block at once. This is not possible if the node has another
    // type than requested, such as the condition in count(a = b). Such a node is left to the functions for single rows.
    bool isTogether(const VX_EXPR_NODE& node, ResultType type) const { return node.result == type && isTogether(node); }

    // Whether the functions of this class can evaluate the node, and all nodes below it, for all rows of the block at
    // once.
    bool isTogether(const VX_EXPR_NODE& node) const {
        if (node.depth > maxLevels) return false;
        switch (node.kind) {
            case ExprKind::numberLiteral:
                // `text` has the digits of a number that is too long for a double. Such a number is compared row by
                // row, because all its digits can count.
                return !node.text.given();
            case ExprKind::textLiteral:
                return true;
            case ExprKind::numberColumn:
            case ExprKind::textColumn:
            case ExprKind::dateColumn:
            case ExprKind::timeColumn:
            case ExprKind::datetimeColumn:
                return !node.original && node.rowOffset == 0 && rows_.size() == count_ &&
                       node.column <= context_.rows->set->columnCount();
            case ExprKind::like:
                return node.operand(1)->kind == ExprKind::textLiteral && node.operands.size() == 2 &&
                       isTogether(*node.operand(0));
            case ExprKind::multiply:
            case ExprKind::add:
            case ExprKind::subtract:
            case ExprKind::divide:
            case ExprKind::negative:
            case ExprKind::logicalAnd:
            case ExprKind::logicalOr:
            case ExprKind::logicalNot:
            case ExprKind::columnIsText:
            case ExprKind::numberLess:
            case ExprKind::numberLessEqual:
            case ExprKind::numberNotEqual:
            case ExprKind::numberEqual:
            case ExprKind::numberGreater:
            case ExprKind::numberGreaterEqual:
                return std::ranges::all_of(node.operands,
                                           [&](const ExprTree& operand) { return isTogether(*operand); });
            default:
                return false;
        }
    }

    template <class Result, class Evaluate>
    void oneByOne(std::span<Result> results, Evaluate evaluate) {
        for (std::size_t i = 0; i < results.size(); ++i) {
            context_.moveTo(firstRow_ + static_cast<int>(i));
            results[i] = evaluate();
        }
    }

    template <class Function>
    void combine(const VX_EXPR_NODE& node, std::span<double> results, Function function) {
        evaluate(*node.operand(0), results);
        double others[blockSize];
        for (std::size_t operand = 1; operand < node.operands.size(); ++operand) {
            evaluate(*node.operand(operand), std::span(others, results.size()));
            for (std::size_t i = 0; i < results.size(); ++i)
                results[i] =
                    results[i] == nullNumber || others[i] == nullNumber ? nullNumber : function(results[i], others[i]);
        }
    }

    // Evaluates AND and OR. `goesOn` is Truth::yes for AND: the next operand only counts for rows whose result is yes
    // so far. For OR, it only counts for rows whose result is not yes.
    void chain(const VX_EXPR_NODE& node, std::span<Truth> results, Truth goesOn) {
        evaluate(*node.operand(0), results);
        Truth others[blockSize];
        const auto continues = [&](Truth result) { return (result == Truth::yes) == (goesOn == Truth::yes); };
        for (std::size_t operand = 1; operand < node.operands.size(); ++operand) {
            if (std::ranges::none_of(results, continues)) return;
            evaluate(*node.operand(operand), std::span(others, results.size()));
            for (std::size_t i = 0; i < results.size(); ++i)
                if (continues(results[i])) results[i] = others[i];
        }
    }

    void compareNumbers(const VX_EXPR_NODE& node, std::span<Truth> results) {
        double a[blockSize], b[blockSize];
        evaluate(*node.operand(0), std::span(a, results.size()));
        evaluate(*node.operand(1), std::span(b, results.size()));
        const auto comparison = static_cast<Comparison>(node.kind);
        const auto set = [&](auto holds) {
            for (std::size_t i = 0; i < results.size(); ++i)
                results[i] = a[i] != nullNumber && b[i] != nullNumber && holds(a[i], b[i]) ? Truth::yes : Truth::no;
        };
        // Comparisons with < and > have code of their own, so that the kind of comparison is not tested for each row.
        if (comparison == Comparison::less)
            set([](double x, double y) { return holdsForNumbers(Comparison::less, x, y); });
        else if (comparison == Comparison::greater)
            set([](double x, double y) { return holdsForNumbers(Comparison::greater, x, y); });
        else
            set([&](double x, double y) { return holdsForNumbers(comparison, x, y); });
    }

    template <class Operand, class Test>
    void test(const VX_EXPR_NODE& node, std::span<Truth> results, Test holds) {
        std::vector<Operand> values(results.size());
        evaluate(node, std::span<Operand>(values));
        for (std::size_t i = 0; i < results.size(); ++i) results[i] = holds(values[i]) ? Truth::yes : Truth::no;
    }

    void matchPattern(const VX_EXPR_NODE& node, std::span<Truth> results) {
        const LikePattern pattern(node.operand(1)->text, 0);
        test<Text>(*node.operand(0), results, [&](const Text& text) { return text.given() && pattern.matches(text); });
    }

    VX_EVAL_CONTEXT& context_;
    const int firstRow_;
    const std::size_t count_;
    std::span<const RowId> rows_;
};

// Evaluates rows on disk one by one, in the order in which they are stored. Returns false, and evaluates nothing, if
// that would not be faster, or if some of the rows do not exist.
template <class Result>
bool evaluateAsTheyLie(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Result> results) {
    const RowSet* const set = context.rows->set.get();
    if (!set || !set->isOnDisk()) return false;
    const auto rows = set->rows(static_cast<RowBuffer>(context.buffer));
    if (firstRow < 0 || static_cast<std::size_t>(firstRow) + results.size() > rows.size()) return false;
    const std::vector<std::uint32_t> places = set->asTheyLie(rows.subspan(firstRow, results.size()));
    for (const std::uint32_t place : places) {
        Result& result = results[place];
        Block(context, firstRow + static_cast<int>(place), 1).evaluate(node, std::span(&result, 1));
        // Copies the text. Otherwise it could keep a large piece of the memory pool in use.
        if constexpr (std::is_same_v<Result, Text>)
            if (result.given()) result = Text(result.view());
    }
    return !places.empty();
}

template <class Result>
void evaluateRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Result> results) {
    if (evaluateAsTheyLie(node, context, firstRow, results)) return;
    for (std::size_t done = 0; done < results.size(); done += blockSize) {
        const std::size_t count = std::min(blockSize, results.size() - done);
        Block(context, firstRow + static_cast<int>(done), count).evaluate(node, results.subspan(done, count));
    }
}

template <class Result, class Fallback>
void evaluateValue(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Result> results, Result null,
                   Fallback replaceNull) {
    std::ranges::fill(results, null);
    if (!value) return;
    const ExpressionScope scope(context, value);
    if (scope.canEnter() && value->tree) evaluateRows(*value->tree, context, firstRow, results);
    for (Result& result : results) replaceNull(result);
}

}  // namespace

// Returns how many rows to evaluate at once: few if they are in memory, and many if they are on disk. There they can be
// stored in another order than in the buffer. Then each block of rows needs nearly all pages of the file, so there
// should be few blocks.
int rowsAtOnce(const VX_EVAL_CONTEXT& context, int count) {
    constexpr int parts = 4, few = static_cast<int>(blockSize);
    const bool isOnDisk = context.rows->set && context.rows->set->isOnDisk();
    return std::min(count, isOnDisk ? std::max(64 * few, count / parts + 1) : few);
}

void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results) {
    evaluateRows(node, context, firstRow, results);
}
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results) {
    evaluateRows(node, context, firstRow, results);
}
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results) {
    evaluateRows(node, context, firstRow, results);
}
void evalRows(const VX_EXPR_NODE& node, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results) {
    evaluateRows(node, context, firstRow, results);
}

void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Truth> results) {
    evaluateValue(value, context, firstRow, results, Truth::no, [](Truth&) {});
}
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<double> results) {
    const double literal = value ? numberIn(value->literal) : nullNumber;
    evaluateValue(value, context, firstRow, results, nullNumber, [&](double& result) {
        if (result == nullNumber) result = literal;
    });
}
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<Text> results) {
    const Text literal = value ? textIn(value->literal) : Text();
    evaluateValue(value, context, firstRow, results, Text(), [&](Text& result) {
        if (!result.given()) result = literal;
    });
}
void evalRows(const Attr& value, VX_EVAL_CONTEXT& context, int firstRow, std::span<VX_DATETIME> results) {
    evaluateValue(value, context, firstRow, results, nullDateTime, [](VX_DATETIME&) {});
}
