// Finds parts of a definition that have no effect, such as expressions that cannot be compiled. They are not errors,
// because the report works without them. But the author of the definition should be told.
#pragma once

#include "engine/model/instance.h"

#include <string>
#include <vector>

struct UnreadValue {
    std::u16string attribute;  // such as "price.color" or "group 1.sort"
    Text reason;
    Text value;  // as written; not given if the reason contains it
};
std::vector<UnreadValue> unreadValues(VX_INSTANCE& instance);
