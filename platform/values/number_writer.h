// Digits in the places of a format section.
#pragma once

#include "platform/values/number_digits.h"
#include "platform/values/prepared_format.h"
#include "platform/values/text_output.h"

// A number below zero gets its "-" when the section is not one for such numbers, and when anything but zeros shows.
void writeNumber(TextOutput& text, const FormatSection& section, const NumberSigns& signs, const NumberDigits& number,
                 int goodDigits, bool withSign);
