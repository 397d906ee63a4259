/*
 * Marks new instances as having no row, and aborts when a check finds that mark.
 */
#include "engine/model/evaluation_row.h"

#ifdef __SANITIZE_ADDRESS__

#include <sanitizer/common_interface_defs.h>

#include <cstdio>
#include <cstdlib>
#include <limits>

constexpr int noRow = std::numeric_limits<int>::min();

// The outermost EvaluationRow restores this mark, so checks after its block fail too.
void EvaluationRow::begin(VX_INSTANCE& instance) { instance.evaluationRow_ = noRow; }

void EvaluationRow::mustBeThere(const VX_INSTANCE& instance) {
    if (instance.evaluationRow_ != noRow) return;
    std::fputs("An attribute is evaluated, and no EvaluationRow says for which row:\n", stderr);
    __sanitizer_print_stack_trace();
    std::abort();
}

#endif
