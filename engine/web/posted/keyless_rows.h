// What a report remembers of the rows on its pages, since these come back at any time.
//
// Rows that the next update gives a key, or another one, are known to a page by their places, but on the server they
// may stand elsewhere by then. And a page that was made before a row was deleted shows it.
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
        RowMarks marks;       // when the page was made
        std::u16string sent;  // the sign of the values that came for it
    };
    using Rows = std::shared_ptr<const std::vector<Row>>;  // pages between two changes have the same
    std::deque<std::pair<std::int64_t, Rows>> byPage;      // the last ones that have any, by their numbers

    struct Deleted {  // by somebody on a page
        static constexpr std::size_t today = static_cast<std::size_t>(-1);
        KeyedRow row;  // it may have come back, and been read again with the others since
        int place;
        std::size_t from, until = today;  // the pages without it, as they were made
    };
    std::vector<Deleted> deleted;

    // What the last look at all rows found holds for further pages, as long as nothing changes.
    Rows found;
    std::weak_ptr<const RowSet> lookedAt;
    std::uint64_t changes = 0;
};

bool getsNewKey(const VX_INSTANCE& owner, RowId row);
void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber);
struct KeylessRow {
    int place;
    RowId row;
    bool isStored;  // since, by the program itself; or one was that came from there before
    std::u16string sent;
};
std::vector<KeylessRow> keylessRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber);
// What people have entered there: others, once the first one is stored.
void noteSentRows(VX_INSTANCE& instance, std::int64_t pageNumber, const std::vector<KeylessRow>& sent);
// The places of those that nobody had filled: all that is known of a page that doesn't say what is on it.
std::vector<int> emptyRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber);

void noteDeletedRow(VX_INSTANCE& instance, int place);  // that is about to go
// Somebody goes on with an older page: what was deleted since comes back, and what was deleted there goes again.
void deleteRowsAsOn(VX_INSTANCE& instance, std::int64_t pageNumber);
