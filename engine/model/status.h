// How an operation ended, and what it found.
//
// From the bottom to the door an outcome has a name. The number that hosts know is written once, where exported
// functions answer (engine/api/entry.h).
#pragma once

#include <utility>

enum class [[nodiscard]] Status : int{
    ok = 0,
    failed = -1,
    badArgument = -5,
    cancelled = -9,  // the host or a person did not want it
    refused = -5,    // not with this report, or not now
    noInstance = -13,

    // Rows and items
    badRow = -1,
    badColumn = -2,
    noCurrentItem = -3,
    wrongType = -4,
    notEditable = -4,
    isNull = -6,
    notCompiled = -7,
    badIndex = -15,
    editRefused = -1,  // what a person typed is not taken, so they have to stay there
    nothingRuns = -3,

    // Rows from outside
    changesDamaged = -1,
    mustSendFirst = -2,
    otherColumns = -3,
    blockOfOtherTypes = -10,
    blockOfOtherColumns = -11,
    noDate = -12,
    storageFailed = -8,
    notSaved = -2,  // a person cancelled, or nobody can be asked where to

    // Imports
    noMoreRows = -1,
    noSource = -2,
    badRange = -3,
    valueRefused = -4,
    noFile = -5,
    fileDamaged = -7,
    unknownEnding = -8,
    noDbaseFile = -10,
    noXml = -11,
    badTemplate = -12,
    badValue = -2,
    notInserted = -4,
    noRowsForCrosstab = -13,
    noChild = -14,

    noGraph = -14,
};

// A value, or why there is none.
template <class Value>
class Expected {
public:
    Expected(Value value) : value_(std::move(value)) {}
    Expected(Status status) : status_(status) {}

    explicit operator bool() const { return status_ == Status::ok; }
    const Value& operator*() const { return value_; }
    const Value* operator->() const { return &value_; }
    Status status() const { return status_; }

    bool operator==(const Expected&) const = default;

private:
    Status status_ = Status::ok;
    Value value_{};
};
