// The order of texts that people expect. Rows are sorted and grouped by the same order, so rows that are sorted as
// equal also fall into one group. Some sort orders and functions of expressions compare character codes instead.
//
// The order is that of a dictionary. In most languages, "a" comes before "A" and "A" before "B", and a letter with an
// accent after the same letter without one. The language is that of the regional settings when the order is first used.
// It stays the same until the process ends, because sorted rows rely on it. Only setTextOrder() changes it.
#pragma once

#include <string>
#include <string_view>

// Changes the sort order of texts, for tests. The locale is a language, perhaps with a country, such as "sv" or
// "de_AT". An empty text selects the common order that suits most languages. Returns false and keeps the old order if
// the locale is unknown.
bool setTextOrder(std::string_view locale);

int compareTexts(std::u16string_view a, std::u16string_view b);  // returns -1, 0 or 1

// Appends a sort key for the text. memcmp() puts these keys into the same order as compareTexts() puts the texts. If
// many texts are to be sorted and most of them are not ASCII, making keys can be faster than comparing the texts.
void appendSortKey(std::string& to, std::u16string_view text);
