// The functions of the expression language as people choose them from a list, with names in place of the arguments.
#pragma once

#include "platform/text/text.h"

#include <vector>

// Sorted by name. An argument that has to be replaced begins with "#", or stands between the parentheses.
std::vector<Text> vxInfoFunctions(std::u16string_view range = u"all");  // of the aggregates: "page", "group 2" ...
