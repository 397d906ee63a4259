// Finds everything in a definition that has no effect. An expression that is not valid, or uses an unknown name, is not
// an error: the report works without it. But authors of definitions should be told.
#pragma once

#include "engine/model/instance.h"

#include <string>
#include <vector>

struct UnreadValue {
    std::u16string attribute;  // as in Describe, such as "price.color"
    Text reason;
    Text value;  // as written; not given if the reason contains it
};
std::vector<UnreadValue> unreadValues(VX_INSTANCE& instance);
