// Reads texts that describe a sort order. They contain columns with their order, such as "2D, name A", or any
// expressions, such as "upper(name) desc, x * 12".
#pragma once

#include "engine/expr/symbols.h"
#include "engine/model/band.h"

// Reads a sort text into the keys of a table or a group. An empty text removes the keys. Returns false and leaves the
// keys as they were if not even the first key can be read.
bool vxTableSetSortKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText, VX_SORT_KEYS& keys);

// Reads keys that can be any expressions, up to the first one that cannot be read. `unread` returns the rest of the
// text from there on.
std::vector<SortKey> vxParseSortSpec(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText,
                                     std::u16string_view* unread = nullptr);

// Returns the part of a sort text that has no effect: everything from the first key on that cannot be read.
std::u16string_view unreadKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText);
