// Numbers as people write them on paper, in mails and in bank statements.
#pragma once

#include <string>
#include <string_view>

// Also with a currency on either side, below zero in parentheses or with the sign behind, and with blanks or
// apostrophes between thousands, whatever the region has there. The number in its neutral form; empty when the text is
// none.
std::string writtenNumber(std::u16string_view text);
