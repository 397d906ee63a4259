// Rows as they were when changes carried them, which is how both sides knew them then. By it either side tells what it
// did with a row since, and does that again on top of what the other one says.
#pragma once

#include "engine/rows/rows.h"

#include <optional>
#include <unordered_map>
#include <vector>

struct ItemChange {
    int column;
    Value value;
    std::optional<LargeObject> object;
};
void editAgain(RowSet& rows, RowId row, const std::vector<ItemChange>& changes);

class TravelledRows {
public:
    explicit TravelledRows(const RowSet& rows);  // none of them yet

    void note(const RowSet& rows, RowId row, RowBuffer buffer);  // as it is now, in place of what was known
    bool has(RowId row) const { return rows_.contains(row); }

    // Of a row that is here
    RowMarks marks(RowId row) const { return values_.marks(rows_.at(row).copy); }
    bool wasDeleted(RowId row) const { return rows_.at(row).buffer == RowBuffer::deleted; }
    bool hadSameBefore(const RowSet& rows, RowId row) const;                 // its changes begin with the same values
    std::vector<ItemChange> changesOf(const RowSet& rows, RowId row) const;  // since then
    void giveBack(RowSet& rows, RowId row) const { giveBack(rows, row, row); }  // all that it had, where it is now
    void giveBack(RowSet& rows, RowId row, RowId to) const;

private:
    struct Row {
        RowId copy;
        RowBuffer buffer;
    };
    RowSet values_;
    std::unordered_map<RowId, Row> rows_;
};
