// The functions of the expression language as people choose them from a list, with names in place of the arguments.
#pragma once

#include "platform/text/text.h"

#include <vector>

// Sorted by name. An argument that has to be replaced begins with "#", or stands between the parentheses.
// The range of the aggregates is "page", "group 2" ...; "%s" leaves its place open.
std::vector<Text> functionTemplates(std::u16string_view range = u"all");
