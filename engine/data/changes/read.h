// What changes from another report say, before any of it is taken over.
#pragma once

#include "engine/data/changes/exchange.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

struct IncomingItem {
    Value value;
    std::optional<Value> original;
    std::optional<Value> held;  // by the database, where that is more than the value, or than the original, can be
    std::optional<std::vector<std::byte>> content;  // of a large object; without it the one that is here stays,
    bool isTakenAway = false;                       // unless it was taken away
    bool isUnchanged = false;                       // it travels with its row all the same
    std::optional<LargeBytes> contentBefore;        // as far as the sender knows
};

struct IncomingRow {
    RowBuffer buffer = RowBuffer::primary;
    ExchangedRow name;  // as it is known here
    RowMarks marks;
    bool isStored = false;            // in the database, as this report sent it
    bool isEcho = false;              // waits there as this report asked, and that is all
    std::vector<IncomingItem> items;  // by column, from 0

    bool isWaiting() const { return !isStored && (marks.isNew || marks.modified || buffer == RowBuffer::deleted); }
};

struct IncomingChanges {
    JoinedExchange joined;
    std::uint32_t number = 0;                        // which tells them from others of the same sender
    std::uint32_t numbersFrom = 0, numberCount = 0;  // of the rows that were made there
    std::optional<std::uint32_t>
        answers;  // the number of those that it took last from here; senders of before tell none
    std::vector<std::uint32_t> askerNames;  // the names that the sender has had: see askerOf
    std::vector<IncomingRow> rows;
};
Status readChanges(VX_INSTANCE& owner, std::span<const std::byte> blob, IncomingChanges& changes);
