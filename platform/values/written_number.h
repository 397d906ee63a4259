// Reads numbers as people write them on paper, in mails and in bank statements.
#pragma once

#include <string>
#include <string_view>

// Returns the number in neutral form (number_text.h), or an empty text if the text is not a number. Accepts a currency
// on either side, and parentheses or a minus at the end for numbers below zero. Thousands may be separated by spaces or
// apostrophes in any region.
std::string writtenNumber(std::u16string_view text);
