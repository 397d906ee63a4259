// Describe: reads the attributes of a live report.
//
// A request is a list of items, separated by spaces: `orvex.zoom`, `evaluate("price * 2", 3)`, `price.color`,
// `#2.coltype`. Each result begins a new line, except for some, such as documents. "?" usually means that there is no
// value. If an item fails, the text ends with "!", and the items after it are not read.
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <string_view>

// Carries out a request, and returns the results of all its items as one text. The text is null if the report is nested
// and one of its parents has no rows.
Text vxDescribeInstance(VX_INSTANCE& instance, std::u16string_view request);

// The result of vxDescribeForAutomation(), which scripts use to read an attribute by its path. A request consists of
// one or more items, separated by spaces: `price.color price.width` has two. If an item fails for the definition of a
// crosstab, the whole request is read again for the crosstab itself, and only the second result is returned. `failed`
// is true if an item has failed in the returned result. `object` and `column` are those that the request named last.
struct Described {
    Text answer;
    bool failed = false;
    VX_GOB* object = nullptr;
    int column = 0;
};
Described vxDescribeForAutomation(VX_INSTANCE& instance, std::u16string_view request);

// Call it for each new report, so that its expressions can use describe().
void startProperties(VX_INSTANCE& instance);
