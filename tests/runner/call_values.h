// The words of a command as values: numbers stand bare, texts in double quotes, dates as 2003-01-31, null as null.
#pragma once

#include "orvex/calls.h"
#include "tests/runner/session.h"

#include <deque>
#include <string>
#include <vector>

// With the memory that the texts lie in
struct CallValues {
    std::vector<VX_CALL_VALUE> values;
    std::deque<std::u16string> texts;

    void add(const Session& session, const std::string& word);
    void addText(const std::string& text);
};
