// Sets the row for which attributes are evaluated. At the end of the block, the destructor sets the previous row again.
// Set the row only with this class, so that the previous one is always restored.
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

    void moveTo(int row) { instance_.evaluationRow_ = row; }  // for loops that go through rows

    // If no row is set, attributes have their values for the first row, so the mistake is easily missed. To find it,
    // the sanitizer build begins without a row, and stops if the expression of an attribute is evaluated then.
#ifdef __SANITIZE_ADDRESS__
    static void begin(VX_INSTANCE& instance);
    static void mustBeThere(const VX_INSTANCE& instance);
#else
    static void begin(VX_INSTANCE&) {}
    static void mustBeThere(const VX_INSTANCE&) {}
#endif

private:
    VX_INSTANCE& instance_;
    const int before_;
};
