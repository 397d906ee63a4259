// Which rows DISTINCT lets an aggregate see: the first one of each combination of key values.
#pragma once

#include "engine/expr/eval.h"

#include <string>
#include <unordered_set>

class DistinctRows {
public:
    // Keys are the operands behind the arguments of the aggregate, or else the value that it aggregates.
    explicit DistinctRows(const VX_EXPR_NODE& aggregate);

    bool isRepeated(VX_EVAL_CONTEXT& context);  // the context's row; a row with a null key never is
    void startRange() { seen_.clear(); }

private:
    std::vector<const VX_EXPR_NODE*> keys_;
    std::unordered_set<std::string> seen_;
    std::string key_;
};
