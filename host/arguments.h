// The retrieval arguments of a report, read from the options -a of the command line.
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

// Reads the arguments of a report from its attribute "orvex.table.arguments", which has a line "name<TAB>type" for
// each.
std::vector<ReportArgument> argumentsIn(const std::string& answer);

// The values of the arguments, for vxRetrieve(). `words` has what the user has written after each -a. The constructor
// throws a Problem if a word does not fit its argument, or if there are too many or too few words.
class ArgumentValues {
public:
    ArgumentValues(const std::vector<ReportArgument>& wanted, const std::vector<std::string>& words);
    ArgumentValues(const ArgumentValues&) = delete;
    ArgumentValues& operator=(const ArgumentValues&) = delete;

    const VX_ARG_VALUES* given() const { return &given_; }

private:
    const void* keep(const ReportArgument& argument, const std::string& word);

    // The memory that values_ refers to. The elements of a deque stay where they are when elements are added.
    std::deque<std::u16string> texts_;
    std::deque<double> numbers_;
    std::deque<VX_DATETIME> moments_;
    std::deque<std::vector<const void*>> lists_;
    std::vector<VX_ARG_VALUE> values_;
    VX_ARG_VALUES given_ = {};
};
