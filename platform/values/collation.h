// The order of texts, for sorting, grouping and comparing. Everything that orders texts for people uses this one
// service, so that rows which sort as equal also fall into one group.
//
// The order is that of a dictionary: "a" before "A" before "B", accents after the bare letter. Its language is that of
// the regional settings when texts are first compared, and stays until the program ends, since sorted rows rely on it.
#pragma once

#include <string>
#include <string_view>

// Changes the order, for tests. The locale is a language, perhaps with a country, such as "sv" or "de_AT". An empty
// text selects the common order that suits most languages. Returns false and keeps the old order if the locale is
// unknown.
bool setTextOrder(std::string_view locale);

int compareTexts(std::u16string_view a, std::u16string_view b);  // returns -1, 0 or 1

// Appends bytes that memcmp() puts into the same order as compareTexts() does the texts. Such keys are worth their time
// if many texts are to be sorted and most are not ASCII. ASCII texts are compared faster than their keys are made.
void appendSortKey(std::string& to, std::u16string_view text);
