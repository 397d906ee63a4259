// Writes a number as a section of a display format shows it.
#pragma once

#include "platform/values/number_digits.h"
#include "platform/values/prepared_format.h"
#include "platform/values/text_output.h"

// Writes the number, rounded to the digits that the section shows. With `withSign`, a number below zero gets a "-",
// unless the section shows only zeros or fixed text. `withSign` must be false for a section for numbers below zero,
// because such a section contains its own sign, if any. `goodDigits` is the number of reliable digits, to which
// [GENERAL] rounds fractions and very large numbers.
void writeNumber(TextOutput& text, const FormatSection& section, const NumberSigns& signs, const NumberDigits& number,
                 int goodDigits, bool withSign);
