// What a report remembers of the rows on its pages, because browsers can send back a page at any time.
//
// A page normally identifies a row by its key in the database. But a new row has no key there yet, and the key of
// another row may have been changed and not stored yet. The page identifies such rows by their position. By the time
// the page is sent back, they may have another position on the server. And a page that was made before a row was
// deleted still shows this row.
#pragma once

#include "engine/data/row_key.h"
#include "engine/model/instance.h"

#include <cstdint>
#include <deque>
#include <memory>
#include <utility>
#include <vector>

struct KeylessRows {
    struct Row {
        int place;
        RememberedRow row;
        RowMarks marks;       // the status of the row when the page was made
        std::u16string sent;  // a hash of the values that the browser has sent back for the row
    };
    using Rows = std::shared_ptr<const std::vector<Row>>;  // shared by the pages that were made between two changes
    // For each of the most recent pages: its number, and the rows of the report that were new or had a changed key when
    // the page was made. Pages without such rows are left out. If the user goes back to a page and enters another new
    // row in the position of one of these rows, the new row is added to the rows of this page.
    std::deque<std::pair<std::int64_t, Rows>> byPage;

    struct Deleted {  // a row that the user has deleted on a page
        // The value of `until` as long as the row is deleted
        static constexpr std::size_t today = static_cast<std::size_t>(-1);
        KeyedRow row;  // also finds the row after it was restored and all rows were retrieved again
        int place;
        // The pages that were made while the row was deleted, as indexes of WebPage::generations: from `from` up to,
        // but not including, `until`.
        std::size_t from, until = today;
    };
    std::vector<Deleted> deleted;

    // The result of the last search through all rows for new rows, and for rows whose key was changed. Web pages that
    // are made later use the same result until a row changes.
    Rows found;
    std::weak_ptr<const RowSet> lookedAt;
    std::uint64_t changes = 0;
};

bool getsNewKey(const VX_INSTANCE& owner, RowId row);
void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber);
struct KeylessRow {
    int place;
    RowId row;
    // True if the row was new when the page was made and has been stored since, or if it was entered in the position of
    // an earlier new row. The user may have entered yet another new row in this position since. To find out, compare
    // the hash of the values on the page with `sent`.
    bool isStored;
    std::u16string sent;
    bool wasEmpty = false;  // nothing had been entered in the row when the page was made
};
std::vector<KeylessRow> keylessRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber);
// Notes which rows the user has entered in which positions. One position can have several rows, because after the first
// one is stored, the user can enter another one there.
void noteSentRows(VX_INSTANCE& instance, std::int64_t pageNumber, const std::vector<KeylessRow>& sent);
// Returns the positions of the new rows in which nothing had been entered when the page was made. If a page does not
// contain the state of its rows, the server needs these positions to create such rows again.
std::vector<int> emptyRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber);

void noteDeletedRow(VX_INSTANCE& instance, int place);  // call this before the row is deleted
// Restores the rows that the user has deleted since a page was made, unless the deletions have been saved. Rows that
// were already deleted then, but have been restored since, are deleted again. Call this if the user continues with an
// older page.
void deleteRowsAsOn(VX_INSTANCE& instance, std::int64_t pageNumber);
