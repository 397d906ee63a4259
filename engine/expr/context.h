// What an evaluation is given: the instance, the rows and the row, and what it remembers on the way.
//
// Make one on the stack, and moveTo() the next row when walking rows. Computed fields are evaluated once for each row;
// a field that is met while it is being evaluated is null, and so is everything nested deeper than the limit.
#pragma once

#include "engine/model/instance.h"

#include <cstdint>
#include <memory>
#include <vector>

struct AggregateEntry;
enum class RowBuffer : std::uint8_t;     // engine/rows/rows.h
int levelsOf(const VX_EXPR_NODE* tree);  // 0 for none
using AggregatePlaces = std::vector<std::shared_ptr<AggregateEntry>>;

struct VX_EVAL_CONTEXT {
    static constexpr int maxDepth = 4000;  // levels of all trees that are being evaluated within each other

    explicit VX_EVAL_CONTEXT(VX_INSTANCE& ofInstance) : VX_EVAL_CONTEXT(ofInstance, ofInstance.evaluationRow()) {}
    VX_EVAL_CONTEXT(VX_INSTANCE& ofInstance, int ofRow) : instance(ofInstance), rows(&ofInstance.rows), row(ofRow) {}

    void moveTo(int newRow) {
        row = newRow;
        fields.clear();
    }

    VX_INSTANCE& instance;
    const ShownRows* rows;  // read again after every call out
    RowBuffer buffer{};     // the primary one unless told otherwise
    int row = 0;            // from 0 in the buffer; may lie outside, columns are null there
    bool rowAlone = false;  // keys of a sort: the row is number 1 and has no neighbours

    // While a filter runs: the ids of the rows behind this one that stay, the nearest last. The others are gone for the
    // expression, though not moved yet.
    const std::vector<std::uint32_t>* rowsBehind = nullptr;

    // Of the expression being evaluated; see ExpressionScope.
    const AggregatePlaces* aggregates = nullptr;
    int depth = 0;

    struct Field {
        const VX_GOB* object;
        bool isKnown = false;  // false while it is being evaluated
        Value value;
    };
    std::vector<Field> fields;  // computed fields met for this row
};

// Evaluates an expression within a context: with its own aggregates, and kept while the host's code may replace it.
// Without canEnter() it would be nested too deeply.
class ExpressionScope {
public:
    ExpressionScope(VX_EVAL_CONTEXT& context, const Attr& value)
        : ExpressionScope(context, value->tree.get(), value->aggregates) {
        kept_ = value;
    }
    // For a tree and aggregates that the caller keeps.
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
