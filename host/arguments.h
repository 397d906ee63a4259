// What a report asks before its rows come, answered by the words behind -a.
#pragma once

#include "orvex/transaction.h"
#include "orvex/values.h"

#include <deque>
#include <string>
#include <vector>

struct ReportArgument {
    std::string name, type;
    bool isList() const { return type.ends_with("list"); }
};

// From the answer to "orvex.table.arguments"
std::vector<ReportArgument> argumentsIn(const std::string& answer);

// The values, as the report takes them. Throws a Problem for a word that does not suit.
class ArgumentValues {
public:
    ArgumentValues(const std::vector<ReportArgument>& wanted, const std::vector<std::string>& words);
    ArgumentValues(const ArgumentValues&) = delete;
    ArgumentValues& operator=(const ArgumentValues&) = delete;

    const VX_ARG_VALUES* given() const { return &given_; }

private:
    const void* keep(const ReportArgument& argument, const std::string& word);

    // These stay where they are while more come.
    std::deque<std::u16string> texts_;
    std::deque<double> numbers_;
    std::deque<VX_DATETIME> moments_;
    std::deque<std::vector<const void*>> lists_;
    std::vector<VX_ARG_VALUE> values_;
    VX_ARG_VALUES given_ = {};
};
