#include "orvex/testing.h"

#include "engine/api/functions.h"
#include "engine/expr/compile.h"

#include <algorithm>

namespace {

int check(VX_INSTANCE& instance, const char16_t* expression, char16_t* error, int size) {
    const Text message = vxCompileExpr(symbolsOf(instance), expression, Root::any, Written::expression).error;
    const std::size_t length = std::min(message.size(), static_cast<std::size_t>(size - 1));
    std::copy_n(message.c_str(), length, error);
    error[length] = 0;
    return 0;
}

}  // namespace

ORVEX_FUNCTION(int, orvexCheckExpression, -5, check, (const char16_t* expression, char16_t* error, int size),
               (expression, error, size))
