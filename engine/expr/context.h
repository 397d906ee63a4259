// The context in which an expression is evaluated: the instance, its rows, the evaluated row, and the values of
// computed fields that were already evaluated for this row.
//
// Make a context on the stack, and call moveTo() for each row. Computed fields are evaluated once for each row. If a
// field needs its own value, that value is null. Expressions that are nested too deeply are null or false.
#pragma once

#include "engine/model/instance.h"

#include <cstdint>
#include <memory>
#include <vector>

struct AggregateEntry;
enum class RowBuffer : std::uint8_t;     // engine/rows/rows.h
int levelsOf(const VX_EXPR_NODE* tree);  // 0 if there is no tree
using AggregatePlaces = std::vector<std::shared_ptr<AggregateEntry>>;

struct VX_EVAL_CONTEXT {
    // The highest `depth` at which expressions are still evaluated.
    static constexpr int maxDepth = 4000;

    explicit VX_EVAL_CONTEXT(VX_INSTANCE& ofInstance) : VX_EVAL_CONTEXT(ofInstance, ofInstance.evaluationRow()) {}
    VX_EVAL_CONTEXT(VX_INSTANCE& ofInstance, int ofRow) : instance(ofInstance), rows(&ofInstance.rows), row(ofRow) {}

    void moveTo(int newRow) {
        row = newRow;
        fields.clear();
    }

    VX_INSTANCE& instance;
    const ShownRows* rows;  // Code of the program can replace the rows, so read them from here again after it has run.
    RowBuffer buffer{};     // the primary buffer, unless the caller sets another one
    int row = 0;            // position in the buffer, from 0. If there is no such row, columns are null.
    // Set while sort keys are evaluated: the row has number 1, and columns of other rows are null.
    bool rowAlone = false;

    // Set while a filter is applied whose expression can use rows after the evaluated one. The rows are then tested
    // from the last to the first. This list has the ids of the later rows that have passed, with the nearest one last.
    // The expression reads columns of later rows only from these rows, although the others are still in the buffer.
    const std::vector<std::uint32_t>* rowsBehind = nullptr;

    // Set by ExpressionScope. `aggregates` are those of the expression that is being evaluated. This expression may
    // belong to a computed field that another expression uses, and so on. `depth` grows with the levels in the trees of
    // all these expressions.
    const AggregatePlaces* aggregates = nullptr;
    int depth = 0;

    struct Field {
        const VX_GOB* object;
        bool isKnown = false;  // false while the value is still being computed
        Value value;
    };
    std::vector<Field> fields;  // the computed fields that were evaluated, or are being evaluated, for this row
};

// Create this object before you evaluate the tree of an expression in a context. Functions that take an Attr, such as
// evalValue(), do so themselves. While it exists, VX_EVAL_CONTEXT::aggregates refers to the aggregates of the
// expression, and the expression is kept in memory even if code of the program replaces it. If canEnter() returns
// false, the expression is nested too deeply and must not be evaluated.
class ExpressionScope {
public:
    ExpressionScope(VX_EVAL_CONTEXT& context, const Attr& value)
        : ExpressionScope(context, value->tree.get(), value->aggregates) {
        kept_ = value;
    }
    // Does not keep the tree and the aggregates in memory, so the caller has to do that.
    ExpressionScope(VX_EVAL_CONTEXT& context, const VX_EXPR_NODE* tree, const AggregatePlaces& aggregates)
        : context_(context), outer_(context.aggregates), levels_(levelsOf(tree)) {
        context_.aggregates = &aggregates;
        context_.depth += levels_;
    }
    ExpressionScope(const ExpressionScope&) = delete;
    ExpressionScope& operator=(const ExpressionScope&) = delete;
    ~ExpressionScope() {
        context_.aggregates = outer_;
        context_.depth -= levels_;
    }

    bool canEnter() const { return context_.depth <= VX_EVAL_CONTEXT::maxDepth; }

private:
    VX_EVAL_CONTEXT& context_;
    const AggregatePlaces* outer_;
    int levels_;
    Attr kept_;
};
