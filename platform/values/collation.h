// The order of texts, for sorting, grouping and comparing. Everything that orders texts for people uses this one
// service, so that rows which sort as equal also fall into one group.
//
// The order is that of a dictionary: "a" before "A" before "B", accents after the bare letter. Its language is that of
// the regional settings when texts are first compared, and stays until the program ends, since sorted rows rely on it.
#pragma once

#include <string>
#include <string_view>

// Another one, for tests: a language or a locale such as "sv" or "de_AT"; an empty text is the common order that suits
// most languages. False: not known, and the old order stays.
bool setTextOrder(std::string_view locale);

int compareTexts(std::u16string_view a, std::u16string_view b);  // -1, 0 or 1

// Appends bytes whose order (as by memcmp) is that of compareTexts. Made once per row, they pay when most texts go
// beyond ASCII; ASCII texts are compared faster than their keys are made.
void appendSortKey(std::string& to, std::u16string_view text);
