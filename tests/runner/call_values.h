// The arguments of a command in a file of cases, as values for vxCallByName(). Numbers, null and dates such as
// 2003-01-31 are written as they are. Texts can be in double quotes. @NAME is an open report.
#pragma once

#include "orvex/calls.h"
#include "tests/runner/session.h"

#include <deque>
#include <string>
#include <vector>

// The arguments of a call, and the memory of their texts.
struct CallValues {
    std::vector<VX_CALL_VALUE> values;
    std::deque<std::u16string> texts;

    void add(const Session& session, const std::string& word);
    void addText(const std::string& text);
};
