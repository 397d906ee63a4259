// Reads changes from another report, but does not apply them yet.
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
    // What an update expects in the database, if that is neither `value` nor `original` (see RowSet::unrounded()).
    // Timestamps are only here, and not in `value`.
    std::optional<Value> held;
    // The bytes of the large object. std::nullopt if they were not sent, for example because there is no object, or
    // because the row is deleted.
    std::optional<std::vector<std::byte>> content;
    bool isTakenAway = false;                 // the item was changed, but arrived without an object
    bool isUnchanged = false;                 // the large object was sent with its row, but was not changed
    std::optional<LargeBytes> contentBefore;  // what the database had for a changed object, as far as the sender knows
};

struct IncomingRow {
    RowBuffer buffer = RowBuffer::primary;
    ExchangedRow name;  // the name that the row has in this report, or would get
    RowMarks marks;
    bool isStored = false;  // the row is only reported as stored or gone, and has no items
    // The row waits for an update in the sending report only because this report has asked for it.
    bool isEcho = false;
    std::vector<IncomingItem> items;  // by column, from 0

    bool isWaiting() const { return !isStored && (marks.isNew || marks.modified || buffer == RowBuffer::deleted); }
};

struct IncomingChanges {
    JoinedExchange joined;
    std::uint32_t number = 0;                        // identifies these changes among those of the same sender
    std::uint32_t numbersFrom = 0, numberCount = 0;  // numbers of the rows that the sender has created
    std::optional<std::uint32_t>
        answers;  // identifies the last changes of this report that the sender has taken; old versions do not send it
    // The numbers with which the sender has identified itself so far (see askerOf()), the latest one last. If its rows
    // were replaced, for example by a retrieve, it gets a new number when it exchanges changes again.
    std::vector<std::uint32_t> askerNames;
    std::vector<IncomingRow> rows;
};
Status readChanges(VX_INSTANCE& owner, std::span<const std::byte> blob, IncomingChanges& changes);
