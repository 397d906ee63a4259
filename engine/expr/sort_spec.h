// Texts that tell how to sort: columns with their order ("2D, name A"), or any expressions ("upper(name) desc, x *
// 12").
#pragma once

#include "engine/expr/symbols.h"
#include "engine/model/band.h"

// Reads such a text into the keys of a table or a group; an empty one leaves them without keys. False when not
// even the first key could be read: the keys stay as they were.
bool vxTableSetSortKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText, VX_SORT_KEYS& keys);

// Keys that are expressions. The first one that cannot be read ends the list, and `unread` begins with it.
std::vector<SortKey> vxParseSortSpec(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText,
                                     std::u16string_view* unread = nullptr);

// What such a text says in vain: the keys from the first one on that cannot be read
std::u16string_view unreadKeys(const VX_SYMBOL_TABLE& symbols, std::u16string_view sortText);
