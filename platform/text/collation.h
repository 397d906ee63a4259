// The order of texts, for sorting, grouping and comparing. Everything that orders texts for people uses this one
// service, so that rows which sort as equal also fall into one group.
//
// The order is that of a language, not of a process: "a" before "A" before "B", accents after the bare letter. Without
// setTextOrder it is the common order that suits most languages.
#pragma once

#include <string>
#include <string_view>

// A language or a locale such as "sv" or "de_AT"; an empty text is the common order. Call it before rows are sorted.
// False: not known, and the old order stays.
bool setTextOrder(std::string_view locale);

int compareTexts(std::u16string_view a, std::u16string_view b);  // -1, 0 or 1

// Appends bytes whose order (as by memcmp) is that of compareTexts. Made once per row, they pay when most texts go
// beyond ASCII; ASCII texts are compared faster than their keys are made.
void appendSortKey(std::string& to, std::u16string_view text);
