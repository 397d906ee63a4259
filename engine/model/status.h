// How an operation ended, and what it found.
//
// From the bottom to the door an outcome has a name. Hosts know numbers, and some of them have several meanings: they
// stand in engine/notify/host_codes.h, and nothing else casts a Status.
#pragma once

#include <cstdint>
#include <utility>

enum class [[nodiscard]] Status : std::uint8_t{
    ok,
    failed,
    badArgument,
    cancelled,  // the host or a person did not want it
    refused,    // not with this report, or not now
    noInstance,

    // Rows and items
    badRow,
    badColumn,
    noCurrentItem,
    wrongType,
    notEditable,
    isNull,
    notCompiled,
    badIndex,
    editRefused,  // what a person typed is not taken, so they have to stay there
    nothingRuns,
    nobodySends,
    serverIncomplete,
    serverRefuses,

    // Rows from outside
    changesDamaged,
    mustSendFirst,
    otherColumns,
    blockOfOtherTypes,
    blockOfOtherColumns,
    noDate,
    storageFailed,
    notSaved,  // a person cancelled, or nobody can be asked where to

    // Imports
    noMoreRows,
    noSource,
    badRange,
    valueRefused,
    noFile,
    fileDamaged,
    unknownEnding,
    noDbaseFile,
    noXml,
    badTemplate,
    noRowsForCrosstab,
    noChild,

    // Charts
    noGraph,
    badChart,
    badCount,
    badFirstValue,
    badSecondValue,
    noClipboard,
    badValue,
    notInserted,
    noFileChosen,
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
