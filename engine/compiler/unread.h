// What a definition says in vain. An expression that names something unknown or is broken is no error: the report works
// without it. People who write definitions want to hear of it all the same.
#pragma once

#include "engine/model/instance.h"

#include <string>
#include <vector>

struct UnreadValue {
    std::u16string attribute;  // as Describe names it: "price.color"
    Text reason;
    Text value;  // as it stands there; not given: the reason says it
};
std::vector<UnreadValue> unreadValues(VX_INSTANCE& instance);
