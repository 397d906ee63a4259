// How an operation ended, and its result.
//
// Within the engine, every outcome has a name. Programs get numbers, some of which have several meanings. They are
// listed in engine/notify/host_codes.h, and no other code converts a Status to a number.
#pragma once

#include <cstdint>
#include <utility>

enum class [[nodiscard]] Status : std::uint8_t{
    ok,
    failed,
    badArgument,
    cancelled,  // by the program or the user
    refused,    // not possible for this report, or not now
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
    editRefused,  // the typed text was refused, so the user has to stay in the item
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
    notSaved,  // the user has cancelled, or cannot be asked for a file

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
