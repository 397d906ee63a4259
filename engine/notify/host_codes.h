// The result codes that programs get from functions and in events.
#pragma once

#include "engine/model/status.h"

#include <type_traits>

// Programs count rows from 1 and use 0 for no row. Here rows count from 0, and -1 is no row.
constexpr int rowFromHost(int row) { return row > 0 ? row - 1 : -1; }

constexpr int codeOf(Status status) {
    using enum Status;
    switch (status) {
        case ok:
            return 0;
        case failed:
        case badRow:
        case editRefused:
        case changesDamaged:
        case noMoreRows:
            return -1;
        case badColumn:
        case mustSendFirst:
        case notSaved:
        case noSource:
        case badChart:
        case badCount:
        case noClipboard:
        case badValue:
            return -2;
        case noCurrentItem:
        case nothingRuns:
        case otherColumns:
        case badRange:
        case badFirstValue:
        case noFileChosen:
            return -3;
        case wrongType:
        case notEditable:
        case valueRefused:
        case badSecondValue:
        case notInserted:
            return -4;
        case badArgument:
        case refused:
        case noFile:
            return -5;
        case isNull:
            return -6;
        case notCompiled:
        case fileDamaged:
            return -7;
        case storageFailed:
        case unknownEnding:
            return -8;
        case cancelled:
            return -9;
        case nobodySends:
        case blockOfOtherTypes:
        case noDbaseFile:
            return -10;
        case serverIncomplete:
        case blockOfOtherColumns:
        case noXml:
            return -11;
        case serverRefuses:
        case noDate:
        case badTemplate:
            return -12;
        case noInstance:
        case noRowsForCrosstab:
            return -13;
        case noChild:
        case noGraph:
            return -14;
        case badIndex:
            return -15;
    }
    return codeOf(failed);
}

// Converts the result of a function to the type that the program gets. A number stays as it is. A status becomes its
// code if the type is a signed integer. Other types, such as pointers, have no codes, so every status becomes null, 0
// or false.
template <class Result, class Answer>
constexpr Result toHost(Answer answer) {
    return static_cast<Result>(answer);
}
template <class Result>
constexpr Result toHost(Status status) {
    if constexpr (std::is_same_v<Result, Status>)
        return status;  // for calls within the engine
    else if constexpr (std::is_integral_v<Result> && std::is_signed_v<Result>)
        return codeOf(status);
    else
        return Result{};
}
template <class Result, class Value>
constexpr Result toHost(Expected<Value> outcome) {
    return outcome ? static_cast<Result>(*outcome) : toHost<Result>(outcome.status());
}
