// Parses texts that describe a sort order. Some list columns by number or name, each with A for ascending or D for
// descending order, such as "2D, name A". Others list any expressions, such as "upper(name) desc, x * 12".
#pragma once

#include "engine/expr/symbols.h"
#include "engine/model/band.h"

// Parses a sort text and stores its keys in `keys`. An empty text removes the keys. Returns false, and leaves the keys
// as they were, if the first key contains a mistake.
bool vxTableSetSortKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText, VX_SORT_KEYS& keys);

// Parses keys that can be any expressions, up to the first key that contains a mistake. `unread` receives the rest of
// the text, which begins with that key.
std::vector<SortKey> vxParseSortSpec(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText,
                                     std::u16string_view* unread = nullptr);

// Returns the part of a sort text that has no effect: the first key that contains a mistake, and everything after it.
std::u16string_view unreadKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText);
