// Describe: reads the attributes of a live report.
//
// A request is a list of items with blanks between them: `orvex.zoom`, `price.color`, `#2.coltype`,
// `evaluate("price * 2", 3)`. Their answers stand one below the other. "?" is the answer for what has no value. The
// first item that cannot be answered ends the text with "!".
#pragma once

#include "engine/model/instance.h"
#include "platform/text/text.h"

#include <string_view>

// Not given when the report is the child of a nested one and has no rows now.
Text vxDescribeInstance(VX_INSTANCE& instance, std::u16string_view request);

// For paths of scripts: also says whether all items were answered, and what the last one named.
struct Described {
    Text answer;
    bool failed = false;
    VX_GOB* object = nullptr;
    int column = 0;
};
Described vxDescribeForAutomation(VX_INSTANCE& instance, std::u16string_view request);

// To be called for every new report: lets its expressions describe.
void startProperties(VX_INSTANCE& instance);
