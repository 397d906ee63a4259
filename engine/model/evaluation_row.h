// The row that attributes are evaluated for, for a time. Nothing else sets it, so a question leaves no other row
// behind.
#pragma once

#include "engine/model/instance.h"

class EvaluationRow {
public:
    EvaluationRow(VX_INSTANCE& instance, int row) : instance_(instance), before_(instance.evaluationRow_) {
        moveTo(row);
    }
    ~EvaluationRow() { instance_.evaluationRow_ = before_; }
    EvaluationRow(const EvaluationRow&) = delete;
    EvaluationRow& operator=(const EvaluationRow&) = delete;

    void moveTo(int row) { instance_.evaluationRow_ = row; }  // when walking rows

private:
    VX_INSTANCE& instance_;
    const int before_;
};
