/*
 * Links the function rows into a list while they are constructed, newest first, and searches it by
 * exact name.
 */
#include "engine/api/functions.h"

#include <utility>

namespace {

const FunctionRow*& firstRow() {
    // Being local to a function, it is ready for whichever file's static rows are constructed
    // first.
    static const FunctionRow* first = nullptr;
    return first;
}

}  // namespace

FunctionRow::FunctionRow(std::string_view ofName, VX_CALL_VALUE (*withCall)(CallArguments&))
    : name(ofName), call(withCall), next(std::exchange(firstRow(), this)) {}

const FunctionRow* FunctionRow::first() { return firstRow(); }

const FunctionRow* FunctionRow::find(std::string_view name) {
    const FunctionRow* row = firstRow();
    while (row && row->name != name) row = row->next;
    return row;
}
