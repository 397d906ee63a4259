// The row that attributes are evaluated for, for a time.
#pragma once

#include "engine/model/instance.h"

class EvaluationRow {
public:
    EvaluationRow(VX_INSTANCE& instance, int row) : instance_(instance), before_(instance.evaluationRow) {
        instance.evaluationRow = row;
    }
    ~EvaluationRow() { instance_.evaluationRow = before_; }
    EvaluationRow(const EvaluationRow&) = delete;
    EvaluationRow& operator=(const EvaluationRow&) = delete;

private:
    VX_INSTANCE& instance_;
    const int before_;
};
