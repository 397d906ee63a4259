// Describe: reads the attributes of a live report.
//
// A request is a list of items, separated by spaces: `orvex.zoom`, `evaluate("price * 2", 3)`, `price.color`,
// `#2.coltype`. There is a line for each result. "?" means that there is no value. If an item fails, the text ends with
// "!", and the other items are not read.
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <string_view>

// Returns the results. Not given if the report is nested and has no rows now.
Text vxDescribeInstance(VX_INSTANCE& instance, std::u16string_view request);

// The same for paths in scripts. Also returns whether an item has failed, and the object and column of the last one.
struct Described {
    Text answer;
    bool failed = false;
    VX_GOB* object = nullptr;
    int column = 0;
};
Described vxDescribeForAutomation(VX_INSTANCE& instance, std::u16string_view request);

// Call it for each new report, so that its expressions can use describe().
void startProperties(VX_INSTANCE& instance);
