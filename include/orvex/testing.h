/* What tests need beside the functions of the library. This header is not installed. */
#ifndef ORVEX_TESTING_H
#define ORVEX_TESTING_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Compiles an expression against a report; `error` takes what is wrong with it, an empty text when nothing is. */
ORVEX_API int orvexCheckExpression(VX_HANDLE report, const char16_t *expression, char16_t *error, int size);

#endif
